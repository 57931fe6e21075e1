// The settings of the measurements: their defaults, their limits, and the names by which they refuse.
#include "tests/capi/fixture.h"

#include "tkr7300/app.h"

#include <cmath>
#include <functional>
#include <limits>
#include <utility>

namespace test {
namespace {

using Values = std::vector<double>;

/// One argument of a setting.
struct Argument {
    double initial;
    /// Each is accepted while the others have their defaults; what lies beyond is refused by this name, if it has one.
    double lowest, highest;
    const char* name;
};

struct Setting {
    const char* name;
    std::function<std::int32_t(std::uint32_t, const Values&)> set;
    std::function<Values(std::uint32_t)> get;
    std::vector<bool> whole; // which arguments are integers
    std::vector<Argument> arguments;
};

template <typename... Types>
Setting describe(const char* name, std::int32_t (*set)(std::uint32_t, Types...),
                 std::int32_t (*get)(std::uint32_t, Types*...), std::vector<Argument> arguments) {
    const auto setAll = [=](std::uint32_t session, const Values& values) {
        auto next = values.begin();
        return std::apply(set, std::tuple<std::uint32_t, Types...>{session, static_cast<Types>(*next++)...});
    };
    const auto getAll = [=](std::uint32_t session) {
        const auto ask = [&](Types... values) {
            EXPECT_STATUS(get(session, &values...), 0) << name;
            return Values{static_cast<double>(values)...};
        };
        return ask(Types{}...);
    };
    return {name, setAll, getAll, {std::is_integral_v<Types>...}, std::move(arguments)};
}
#define SETTING(name, ...) describe(#name, tkr7300_##name, tkr7300_##name##_Q, {__VA_ARGS__})

std::vector<Setting> allSettings(double reach, double lowestFrequency, double highestFrequency) {
    const Argument range{3e-6, 0, reach, "range"}, pitch{3e-7, 5e-8, 6e-6, "pitch"};
    const Argument anyMode{1, 0, 7, nullptr}, writeMode{0, 0, 1, nullptr}, sequence{0, 0, 2, ""};
    const Argument writeTime{1e-5, 1e-5, 0.01, "write time"}, readTime{1e-6, 1e-6, 0.01, "read time"};
    const Argument frequency{25e6, lowestFrequency, highestFrequency, "freq"};
    const Argument squeeze{3e-6, -reach, reach, "squeezePos"}, otrcWrite{0.65, 0, 1, "otrcWrPos"};
    const Argument size{0.75, 0, 1, "winSize"}, high{1, 0.75, 1, nullptr}, low{0, 0, 0.25, nullptr};
    const Argument neighbours{101, 0, 104, nullptr}, ownPattern{-1, 0, 23, nullptr};
    const Argument ng{1, 0, 10, "ngCost"}, ni{1, 0, 10, "niConst"};
    const Argument filterOn{0, 0, 1, nullptr}, factor{31, 1, 31, "filterFactor"};
    const Argument start{lowestFrequency, lowestFrequency, 1e8, nullptr},
        stop{highestFrequency, 1e8, highestFrequency, nullptr};
    const Argument optStart{0, 0, 1e9, nullptr}, optStop{1.8e9, 1, 1.8e9, nullptr};
    const Argument optRbw{1e4, 1e4, 3e6, "rbw"}, optVbw{1e4, 30, 1e4, nullptr};
    return {
        SETTING(executionMode, {1, 0, 1, ""}),
        SETTING(autoConfigEraseBand, range, pitch),
        SETTING(autoConfigTrackProfile, {2e-6, 0, reach, "range"}, {101, 1, 201, "points"}),
        SETTING(isolatedPulseReferenceTaaAuto, {0, 0, 1, nullptr}),
        SETTING(narrowBandTaaFrequencyMode, {0, 0, 1, ""}),
        SETTING(narrowBandTaaBandWidth, {1e4, 3e3, 1e5, "bw"}),
        SETTING(narrowBandTaaOptSaBandWidth, {1e4, 1e4, 3e6, "bw"}),
        SETTING(overwriteEraseOffset, {5e-8, 0, reach, "eraseOffset"}),
        SETTING(absolutePolarityPatternMode, {0, 0, 1, ""}),
        SETTING(spectrumFrequency, start, stop),
        SETTING(spectralSnrFrequency, start, stop),
        SETTING(spectrumOptSaFrequency, optStart, optStop),
        SETTING(spectralSnrOptSaFrequency, optStart, optStop),
        SETTING(spectrumOptSaBandWidth, optRbw, optVbw),
        SETTING(spectralSnrOptSaBandWidth, optRbw, optVbw),
        SETTING(noiseReference, {1e-4, 0, 0.1, "Noise Reference"}),
        SETTING(baselinePoppingConfig, frequency),
        SETTING(popcornNoiseConfig, {1e-4, 0, 0.1, "threshold"}, writeTime, {0, 0, 0.01, "delay"}, readTime),
        SETTING(popcornNoiseWriteModeConfig, writeMode),
        SETTING(popcornNoiseWritePatternConfig, {-1, -1, 104, ""}),
        SETTING(popcornNoiseCtConfig, {1e-4, 1e-5, 0.01, "threshold+"}, {-1e-4, -0.01, -1e-5, "threshold-"}, writeTime,
                {1e-7, 1e-7, 0.01, "delay"}, readTime),
        SETTING(popcornNoiseCtWriteModeConfig, writeMode),
        SETTING(popcornNoiseCtWritePatternConfig, {-1, -1, 10, ""}),
        SETTING(popcornNoiseCtHysteresisConfig, {1, 0, 2, "hystLevel"}),
        SETTING(stabilityWritePatternConfig, ownPattern),
        SETTING(stabilityWriteModeConfig, writeMode),
        SETTING(stabilitySequenceConfig, sequence),
        SETTING(stabilityAbsWritePatternConfig, ownPattern),
        SETTING(stabilityAbsWriteModeConfig, writeMode),
        SETTING(stabilityAbsSequenceConfig, sequence),
        SETTING(shnrConfig, frequency, {0.001, 0.001, 0.01, "wrTime"}, {0, 0, 0.01, "delay"},
                {0.0008, 0.0008, 0.01, "rdTime"}),
        SETTING(shnrWritePatternConfig, ownPattern),
        SETTING(shnrWriteModeConfig, writeMode),
        SETTING(burstPatternConfig, {0, 0, 1e-4, "start"}, {0, 0, 1e-4, "length"}),
        SETTING(burstFrequencyConfig, {1e8, 6e7, 2e8, nullptr}),
        SETTING(burstGateConfig, {0, 0, 0.01, "gateDelay"}, {1e-6, 1e-6, 1e-4, "gateAper"}),
        SETTING(microTrackConfig, {0.5 * reach, 0, reach, "start"}, {0.1 * reach, 1e-9, reach, "step"},
                {0.1, 0.01, 1, "ratio"}),
        SETTING(tripleTrackWindowConfig, anyMode, size, high, low),
        SETTING(tripleTrackPositionConfig, squeeze, otrcWrite),
        SETTING(tripleTrackAdjacentTrackConfig, neighbours),
        SETTING(snrTripleTrackWindowConfig, anyMode, size, high, low),
        SETTING(snrTripleTrackPositionConfig, squeeze, otrcWrite),
        SETTING(snrTripleTrackAdjacentTrackConfig, neighbours),
        SETTING(snrTripleTrackEraseBandConfig, range, pitch),
        SETTING(snrTripleTrackSnrThresholdConfig, {0, 0, 50, "threshold"}),
        SETTING(snrTripleTrackNoiseThresholdConfig, {0, 0, 1, "threshold"}),
        SETTING(snrTripleTrackNoiseConstantConfig, anyMode, ng, ni),
        SETTING(snrTripleTrackFilterConfig, filterOn, factor),
        SETTING(snrTripleTrackSectorNormalizeConfig, {0, 0, 7, nullptr}),
        SETTING(snrTripleTrackNsWindowConfig, anyMode, size, high, low),
        SETTING(snrTripleTrackNsPositionConfig, squeeze, otrcWrite),
        SETTING(snrTripleTrackNsAdjacentTrackConfig, neighbours),
        SETTING(snrTripleTrackNsEraseBandConfig, range, pitch),
        SETTING(snrTripleTrackNsSnrThresholdConfig, {0, 0, 50, "threshold"}),
        SETTING(snrTripleTrackNsNoiseThresholdConfig, {0, 0, 1, "threshold"}),
        SETTING(snrTripleTrackNsNoiseConstantConfig, anyMode, ng, ni),
        SETTING(snrTripleTrackNsFilterConfig, filterOn, factor),
        SETTING(snrTripleTrackNsOtrcWritePositionBaseConfig, {1, 1, 2, "otrcBase"}),
        SETTING(snrTripleTrackNsEraseOffsetConfig, {5e-8, 0, reach, "eraseOffset"}),
        SETTING(trackOffsetCompProfile, {51, 1, 201, "size"}, range),
        SETTING(trackOffsetCompPattern, {1e8, 6e7, 2e8, nullptr}, {1e-6, 0, reach, "offset"},
                {0.001, 0.001, 0.005, nullptr}),
        SETTING(trackOffsetCompPatternPosition, {0, -reach, reach, "compPos"}),
        SETTING(trackOffsetCompRevolution, {1, 1, 50, "rev"}),
        SETTING(writeMultiplePositionControlState, anyMode),
        SETTING(positionControlMarkPattern, {0, 0, 23, ""}),
        SETTING(positionControlMarkPitch, {1e-6, 0, reach, "pitch"}),
        SETTING(positionControlMarkProfile, {5, 2, 10, "size"}, {0.4, 0, 1, "rang"}),
        SETTING(positionControlMarkGateConfig, {0, 0, 0.005, "writeDelay"}, {1e-4, 1e-6, 0.005, "writeAper"},
                {1e-5, 0, 0.005, "readDelay"}, {8e-5, 1e-6, 0.005, "readAper"}),
        SETTING(trackProfilePositionControlMarkGateConfig, {0, 0, 0.005, "writeDelay"},
                {0.002, 1e-6, 0.005, "writeAper"}, {0.0002, 0, 0.005, "readDelay"}, {0.00179, 1e-6, 0.005, "readAper"}),
        SETTING(BER_trackOffsetCompInterval, {100, 1, 10000, "interval"}),
        SETTING(BER_berMeasByteCount, {1, 1, 1e15, nullptr}),
        SETTING(BER_errorBitPerByte, {1, 1, 18, "bit"}),
        SETTING(BER_otcThreshold, {0.001, 0, 1, "otcThreshold"}),
        SETTING(BER_errorThreshold, {0, 0, 1, "errThrehold"}),
        SETTING(BER_errorThresholdMode, {1, 0, 1, ""}),
        SETTING(BER_747Config, {32, 31, 34, "old_pat"}, {1e-6, -reach, reach, "old_pos"}, {32, 31, 34, "adj_pat"},
                {21, 1, 201, "trk_prof_size"}, {3e-6, 5e-324, reach, "trk_prof_range"}, {1, 1, 100, "trk_prof_ave"}),
        SETTING(BER_adjacentTrackPattern, {0, 0, 3, ""}, {32, 31, 34, "backAdjPat"}, {1e-6, 0, reach, "backAdjPos"},
                {0, 0, 3, ""}, {32, 31, 34, "foreAdjPat"}, {1e-6, 0, reach, "foreAdjPos"}),
    };
}

Values defaultsOf(const Setting& setting) {
    Values values;
    for (const Argument& argument : setting.arguments)
        values.push_back(argument.initial);
    return values;
}

class CapiSettings : public BenchSession {
protected:
    std::vector<Setting> settings() const {
        const auto [lowest, highest] = read(tkr7300_spectrumFrequencyRange_Q);
        return allSettings(std::get<1>(read(tkr7300_trackOffsetRange_Q)), lowest, highest);
    }

    void expectLimits(const Setting& setting, std::size_t index) {
        const Argument& argument = setting.arguments[index];
        Values values = defaultsOf(setting);
        for (const double limit : {argument.lowest, argument.highest}) {
            values[index] = limit;
            EXPECT_STATUS(setting.set(session, values), 0) << limit << ' ' << nextError().text;
            EXPECT_EQ(setting.get(session), values);
        }
        if (!argument.name) return;

        const Values kept = values;
        const auto margin = [&](double limit) { return setting.whole[index] ? 1 : std::abs(limit) * 1e-6 + 1e-15; };
        Values refused = {argument.lowest - margin(argument.lowest), argument.highest + margin(argument.highest)};
        if (!setting.whole[index]) refused.push_back(std::numeric_limits<double>::quiet_NaN());
        for (const double beyond : refused) {
            values[index] = beyond;
            EXPECT_ERROR(setting.set(session, values), 0x80001003, argument.name);
            EXPECT_EQ(setting.get(session), kept) << beyond;
        }
    }

    std::string polarityPattern(std::int16_t format) const {
        std::string text(200, '\0');
        std::int32_t bits = 0;
        EXPECT_STATUS(tkr7300_absolutePolarityPattern_Q(session, format, &bits, text.data()), 0);
        return std::to_string(bits) + ' ' + text.c_str();
    }
};

// A setting that has its default when its turn comes was changed by none before it.
TEST_F(CapiSettings, EachHasItsOwnDefaultAndLimitsAndAResetBringsTheDefaultBack) {
    for (const Setting& setting : settings()) {
        SCOPED_TRACE(setting.name);
        EXPECT_EQ(setting.get(session), defaultsOf(setting));
        for (std::size_t index = 0; index < setting.arguments.size(); ++index)
            expectLimits(setting, index);
    }
    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    for (const Setting& setting : settings())
        EXPECT_EQ(setting.get(session), defaultsOf(setting)) << setting.name;
}

TEST_F(CapiSettings, ArgumentsMustAlsoFitEachOther) {
    EXPECT_ERROR(tkr7300_stabilityConfig(session, 3, 0.4, 0.4), 0x80001003, "");
    EXPECT_ERROR(tkr7300_stabilityConfig(session, 0, 0.009, 0.4), 0x80001003, "writeRatio");
    EXPECT_ERROR(tkr7300_stabilityConfig(session, 0, 0.4, 0.981), 0x80001003, "readRatio");
    EXPECT_ERROR(tkr7300_stabilityConfig(session, 0, 0.5, 0.5), 0x80001003, "readRatio + writeRatio");
    EXPECT_STATUS(tkr7300_stabilityConfig(session, 1, 0.3, 0.6), 0);
    EXPECT_EQ(read(tkr7300_stabilityConfig_Q), std::tuple(1, 0.3, 0.6));
    EXPECT_ERROR(tkr7300_stabilitySequenceConfig(session, 1), 0x80001003, "");
    EXPECT_ERROR(tkr7300_burstPatternConfig(session, 6e-5, 5e-5), 0x80001003, "total size");
    EXPECT_ERROR(tkr7300_tripleTrackWindowConfig(session, 1, 0.5, 1.1, 0), 0x80001003, "high");
    EXPECT_ERROR(tkr7300_tripleTrackWindowConfig(session, 1, 0.5, 1, -0.1), 0x80001003, "low");
    EXPECT_ERROR(tkr7300_tripleTrackWindowConfig(session, 1, 0.5, 0.2, 0.6), 0x80001003, "high - low");
    EXPECT_ERROR(tkr7300_tripleTrackWindowConfig(session, 1, 0.5, 0.6, 0.2), 0x80001003, "winSize");
    EXPECT_STATUS(tkr7300_tripleTrackWindowConfig(session, 0, 0.5, 0.6, 0.2), 0);
    EXPECT_ERROR(tkr7300_tripleTrackAdjacentTrackConfig(session, -1), 0x80001003, "Invalid Pattern");
    EXPECT_ERROR(tkr7300_spectrumFrequency(session, -1, 1e8), 0x80001003, "startFreq");
    EXPECT_ERROR(tkr7300_spectrumFrequency(session, 1e8, 1e8), 0x80001003, "stopFreq");
    EXPECT_ERROR(tkr7300_spectrumOptSaFrequency(session, 0, 1.81e9), 0x80001003, "stopFreq");
    EXPECT_ERROR(tkr7300_spectrumOptSaBandWidth(session, 1e4, 29), 0x80001003, "vbw");
    EXPECT_ERROR(tkr7300_positionControlMarkPattern(session, 101), 0x80001003, "");
    EXPECT_ERROR(tkr7300_BER_berMeasByteCount(session, 0.999), 0x80001003, "byteNum");

    EXPECT_ERROR(tkr7300_trackOffsetCompPattern(session, 1e3, 1e-6, 0.001), 0x80001003, "freq");
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 7200), 0);
    EXPECT_ERROR(tkr7300_trackOffsetCompPattern(session, 1e8, 1e-6, 0.007), 0x80001003, "aper");
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 3600), 0);
    EXPECT_STATUS(tkr7300_trackOffsetCompPattern(session, 1e8, 1e-6, 0.01), 0);
    EXPECT_ERROR(tkr7300_trackOffsetCompPattern(session, 1e8, 1e-6, 0.011), 0x80001003, "aper");
}

TEST_F(CapiSettings, SomeAreRounded) {
    ASSERT_STATUS(tkr7300_spectralSnrBandWidth(session, 2e5, 5e4), 0);
    ASSERT_STATUS(tkr7300_spectrumBandWidth(session, 2e6, 2e5), 0);
    EXPECT_EQ(read(tkr7300_spectralSnrBandWidth_Q), std::tuple(1e5, 3e4));
    EXPECT_EQ(read(tkr7300_spectrumBandWidth_Q), std::tuple(1e6, 1e5));
    for (const auto& [given, kept] : {std::pair{7000.0, 5000.0}, {4999.9, 3000.0}, {100000.00000001, 1e5}}) {
        ASSERT_STATUS(tkr7300_narrowBandTaaBandWidth(session, given), 0);
        EXPECT_EQ(read(tkr7300_narrowBandTaaBandWidth_Q), kept);
    }
    ASSERT_STATUS(tkr7300_narrowBandTaaOptSaBandWidth(session, 5e5), 0);
    EXPECT_EQ(read(tkr7300_narrowBandTaaOptSaBandWidth_Q), 3e5);
    ASSERT_STATUS(tkr7300_spectrumOptSaBandWidth(session, 29999, 3e6), 0);
    EXPECT_EQ(read(tkr7300_spectrumOptSaBandWidth_Q), std::tuple(1e4, 1e4));
    ASSERT_STATUS(tkr7300_spectrumOptSaBandWidth(session, 3e6, 30), 0);
    EXPECT_EQ(read(tkr7300_spectrumOptSaBandWidth_Q), std::tuple(3e6, 1e4));
    ASSERT_STATUS(tkr7300_isolatedPulseReferenceTaaAuto(session, 5), 0);
    EXPECT_EQ(read(tkr7300_isolatedPulseReferenceTaaAuto_Q), 1);
}

TEST_F(CapiSettings, TheNarrowBandFollowsTheSelectedPatternUntilItIsFixed) {
    ASSERT_STATUS(tkr7300_channelBitRate(session, 2e8), 0);
    ASSERT_STATUS(tkr7300_hfPattern(session, 2), 0);
    ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_HF), 0);
    EXPECT_EQ(read(tkr7300_narrowBandTaaFrequency_Q), 5e7);
    ASSERT_STATUS(tkr7300_userPattern(session, tkr7300_FORMAT_BINARY, 10, "1000100000"), 0);
    ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_USER), 0);
    EXPECT_EQ(read(tkr7300_narrowBandTaaFrequency_Q), 2e7);

    ASSERT_STATUS(tkr7300_narrowBandTaaFrequencyMode(session, 1), 0);
    ASSERT_STATUS(tkr7300_channelBitRate(session, 1e8), 0);
    EXPECT_EQ(read(tkr7300_narrowBandTaaFrequency_Q), 2e7);
    EXPECT_ERROR(tkr7300_narrowBandTaaFrequency(session, 1e12), 0x80001003, "center");
    ASSERT_STATUS(tkr7300_narrowBandTaaFrequency(session, 3e7), 0);
    EXPECT_EQ(read(tkr7300_narrowBandTaaFrequency_Q), 3e7);
}

TEST_F(CapiSettings, ThePolarityPatternFollowsTheIsolatedPulseUnlessItIsTheUsers) {
    ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 20), 0);
    EXPECT_EQ(polarityPattern(0), "40 80001C0000");
    ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 1), 0);
    EXPECT_EQ(polarityPattern(1), "2 11");
    ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 8), 0);
    ASSERT_STATUS(tkr7300_absolutePolarityPattern(session, 1, 4, "1010"), 0);
    ASSERT_STATUS(tkr7300_absolutePolarityPatternMode(session, 1), 0);
    EXPECT_EQ(polarityPattern(1), "16 1000000111000000") << "what is loaded in mode 0 is not kept";

    ASSERT_STATUS(tkr7300_absolutePolarityPattern(session, 0, 12, "a0c"), 0);
    EXPECT_ERROR(tkr7300_absolutePolarityPattern(session, 2, 4, "1"), 0x80001003, "dataForm");
    EXPECT_ERROR(tkr7300_absolutePolarityPattern(session, 0, 130049, "1"), 0x80001003, "bitLength");
    EXPECT_EQ(polarityPattern(1), "12 101000001100");
    ASSERT_STATUS(tkr7300_absolutePolarityPatternMode(session, 0), 0);
    EXPECT_EQ(polarityPattern(1), "16 1000000111000000");
}

TEST_F(CapiSettings, TheLongestPatternIsNotCut) {
    std::string bits(130048, '0'), back(130049, 'x');
    bits.front() = bits.back() = '1';
    std::int32_t length = 0;
    ASSERT_STATUS(tkr7300_absolutePolarityPatternMode(session, 1), 0);
    ASSERT_STATUS(tkr7300_absolutePolarityPattern(session, 1, 130048, bits.c_str()), 0);
    ASSERT_STATUS(tkr7300_absolutePolarityPattern_Q(session, 1, &length, back.data()), 0);
    EXPECT_TRUE(back == bits + '\0');
}

TEST_F(CapiSettings, TheAlignmentStaysInTheDataAreaAndKeepsItsSkewsInPairs) {
    ASSERT_STATUS(tkr7300_dataArea(session, 0.03, 1000, 2e-6), 0);
    EXPECT_STATUS(tkr7300_autoAlignmentAssumeRadius(session, 0.03), 0);
    EXPECT_ERROR(tkr7300_autoAlignmentAssumeRadius(session, 0.0299), 0x80001003, "radius");
    EXPECT_ERROR(tkr7300_autoAlignmentAssumeRadius(session, 0.0321), 0x80001003, "radius");

    const auto skews = [&] {
        std::int16_t count = 0;
        Values positive(10), negative(10);
        EXPECT_STATUS(tkr7300_autoAlignmentFineTuneSkew_Q(session, &count, positive.data(), negative.data()), 0);
        positive.resize(count);
        negative.resize(count);
        return std::pair(positive, negative);
    };
    const Values positive = {3, 30, 20, 2.9}, negative = {-60, -3, -2, -5};
    EXPECT_ERROR(tkr7300_autoAlignmentFineTuneSkew(session, 11, positive.data(), negative.data()), 0x80001003,
                 "numSkews");
    EXPECT_ERROR(tkr7300_autoAlignmentFineTuneSkew(session, 4, positive.data(), negative.data()), 0x80001003,
                 "skewList2[i]");
    EXPECT_ERROR(tkr7300_autoAlignmentFineTuneSkew(session, 1, &positive[3], &negative[3]), 0x80001003, "skewList1[i]");
    EXPECT_EQ(skews(), std::pair(Values{10, 20}, Values{-10, -20}));
    EXPECT_STATUS(tkr7300_autoAlignmentFineTuneSkew(session, 2, positive.data(), negative.data()), 0);
    EXPECT_EQ(skews(), std::pair(Values{3, 30}, Values{-60, -3}));
}

TEST_F(CapiSettings, AUserMeasurementIsToldLengthAndFrequencyOfPatterns) {
    ITkr7300App& app = *tkr7300opt_app(session);
    ASSERT_STATUS(tkr7300_lfPattern(session, 5), 0);
    ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 20), 0);
    std::int32_t bits = 0;
    app.patternBitLengthQ(&bits);
    EXPECT_EQ(bits, 40);
    for (const auto& [pattern, expected] : {std::pair{1, 2e7}, {-1, 5e6}, {5, 5e6}, {6, -1}, {-2, -1}}) {
        double frequency = 0;
        app.patternFrequencyQ(static_cast<std::int16_t>(pattern), 2e8, &frequency);
        EXPECT_EQ(frequency, expected) << pattern;
    }
}

using CapiBerSettings = SessionTest;

TEST_F(CapiBerSettings, EachCategoryOfTheOptimisationHasItsOwnState) {
    open({kOlderReadChannel});
    ASSERT_STATUS(tkr7300_BER_optimizeState(session, 4, 0), 0);
    std::int16_t states[5] = {};
    for (std::int16_t category = 0; category < 5; ++category)
        EXPECT_STATUS(tkr7300_BER_optimizeState_Q(session, category, &states[category]), 0);
    EXPECT_THAT(states, testing::ElementsAre(1, 1, 1, 1, 0));
    EXPECT_ERROR(tkr7300_BER_optimizeState(session, 5, 0), 0x80001003, "category");
    EXPECT_ERROR(tkr7300_BER_optimizeState_Q(session, -1, states), 0x80001003, "category");
    EXPECT_STATUS(tkr7300_BER_optimizeSequenceConfig(session, 2), 0);
    EXPECT_ERROR(tkr7300_BER_optimizeSequenceConfig(session, 3), 0x80001003, "seqType");
    EXPECT_EQ(read(tkr7300_BER_optimizeSequenceConfig_Q), 2);
}

TEST_F(CapiSettings, TheShnrWriteCurrentLivesInTheCore) {
    EXPECT_STATUS(tkr7300_shnrWriteCurrentConfig(session, 0.015), 0);
    EXPECT_STATUS(tkr7300_shnrWriteCurrentConfig(session, 10), 0x80001003);
    EXPECT_EQ(read(tkr7300_shnrWriteCurrentConfig_Q), 0.015);
}

} // namespace
} // namespace test
