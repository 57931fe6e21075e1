// What the jobs of the read channel run, in which order, and what they make of given counts.
#include "tests/capi/channel/playing_core.h"

#include <array>
#include <deque>

namespace test {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pointwise;

constexpr std::uint32_t kInvalid = 0x80001003, kNoResults = 0x80001005, kNoThreshold = 0x80001102,
                        kInaccurate = 0x80001118, kFault = 0x80001100;
const std::string kBand = "@-2 erase @-1 erase @0 erase @1 erase @2 erase";

/// With sector results and a histogram that are the same for each read, and an optimisation of two runs.
class ChannelCore : public PlayingCore {
public:
    using PlayingCore::PlayingCore;

    void berDataLoggingModeQ(uint16_t* on, int16_t*) override { *on = logsSectors; }
    void wavePoinQ(uint32_t, uint32_t, uint32_t, int32_t* count, int16_t* length) override {
        *count = sectors;
        *length = 5;
    }
    int32_t waveQ(uint32_t, uint32_t, uint32_t, double* values) override {
        for (int sector = 0; sector < sectors; ++sector)
            values = std::ranges::copy(std::array<double, 5>{9, 1, 1.0 * sector, 7, 2}, values).out;
        return 0;
    }
    void bertHistogramSupportQ(uint16_t* has) override { *has = 1; }
    int32_t errLengHistQ(uint32_t, int32_t* classes) override {
        std::fill_n(classes, 10, 3);
        return 0;
    }

    void channelIcRegisterQ(int32_t, int32_t, int32_t, int32_t* value) override { *value = 5; }
    void adjustChannelQualityLevel(uint16_t* adjusted) override { *adjusted = adjustments-- > 0; }
    void channelIcOptimizeSequenceTypeQ(int16_t category, int16_t* type) override { *type = category > 2 ? 1 : 2; }
    void initChannelIcOptimize(int16_t count, const int16_t* categories) override {
        initialised.assign(categories, categories + count);
    }
    void defineBertChanOptHndl(int16_t category, uint32_t, uint32_t, uint32_t* handle) override { *handle = category; }
    void execBertChanOpt(uint32_t, uint32_t, uint16_t* more) override { *more = ++evaluations_ % 2; }

    bool logsSectors = true;
    int sectors = 2, adjustments = 0;
    std::vector<int16_t> initialised;

private:
    int evaluations_ = 0;
};

class CapiErrorRateSteps : public PlayingSession<ChannelCore> {
protected:
    using Reading = PlayingCore::Reading;
    using Place = PlayingCore::Place;

    /// The reads of the channel find these, the last one again and again. The compensation pattern is in its place.
    void find(std::deque<Reading> readings) {
        player->onRead = [readings](const Place& at) mutable {
            if (at.option == tkr7300_OPTION_TAA) {
                const double level = std::exp(-std::pow(at.micrometres - (at.gateDelay < 5e-4 ? 1 : -1), 2));
                return Reading{{level, level}};
            }
            const Reading next = readings.front();
            if (readings.size() > 1) readings.pop_front();
            return next;
        };
    }
    static Reading rate(double bitErrorRate, std::uint32_t status = 0) {
        return {{1e6, 0, bitErrorRate * 8 * 1024e6, 0, 0}, status};
    }
    void findAcross(std::map<double, Reading> byMicrometres) {
        player->onRead = [=](const Place& at) { return byMicrometres.at(at.micrometres); };
    }
    void failRun(const std::string& word) {
        player->onRun = [word](const std::string& line) {
            if (line.find(word) != std::string::npos) fail(kFault);
        };
    }
    void compensate() {
        ASSERT_STATUS(tkr7300_trackOffsetCompProfile(session, 3, 1e-6), 0);
        ASSERT_STATUS(tkr7300_trackOffsetCompPatternState(session, 1), 0);
    }

    const std::string reference = "@-1 taa taa @0 taa taa @1 taa taa", correction = "@0 taa taa";
    std::int32_t handle = 0;
    std::array<double, 5> offsets{}, rates{};
    std::array<std::int32_t, 5> first{}, second{}, third{};
};

TEST_F(CapiErrorRateSteps, CountsBecomeARate) {
    const struct {
        std::deque<Reading> points;
        double bitsPerByte;
        std::tuple<double, std::int32_t, std::int32_t, std::int32_t, std::int32_t> expected;
    } cases[] = {
        {{{{100, 4, 48, 0, 0}}}, 1, {6.103515625e-05, 48, 0, 100, 4}},
        {{{{100, 100, 48, 0, 0}}}, 1, {1.0, 48, 0, 100, 100}},
        {{{{60, 1, 39.5, 0, 2}}, {{40, 3, 7.5, 0, 5}}}, 4, {4 * 6.103515625e-05, 48, 7, 100, 4}},
        {{{{2e9, 0, 2e9, 0, 0}}, {{2e9, 0, 2e9, 0, 0}}}, 1, {1.0 / 8 / 1024, 2147483647, 0, 2147483647, 0}},
    };
    for (const auto& each : cases) {
        find(each.points);
        ASSERT_STATUS(tkr7300_BER_errorBitPerByte(session, each.bitsPerByte), 0);
        ASSERT_STATUS(tkr7300_BER_measureBer(session, 2, static_cast<std::int16_t>(each.points.size())), 0);
        EXPECT_EQ(read(tkr7300_BER_berEx_Q), each.expected);
    }
}

TEST_F(CapiErrorRateSteps, AConditionOfTheMeasurementComesAfterItsNumbers) {
    find({{{10, 1, 20, 0, 3}}, {{10, 2, 30, 0, 4}, kInaccurate}});
    ASSERT_STATUS(tkr7300_BER_measureBer(session, 2, 2), 0);
    EXPECT_EQ(read(tkr7300_BER_berDataSize_Q), 2);
    EXPECT_STATUS(tkr7300_BER_berDataEx_Q(session, first.data(), second.data(), third.data()), kInaccurate);
    EXPECT_THAT((std::array{first, second, third}),
                ElementsAre(ElementsAre(20, 30, 0, 0, 0), ElementsAre(3, 4, 0, 0, 0), ElementsAre(1, 2, 0, 0, 0)));
    EXPECT_STATUS(tkr7300_BER_channelQuality_Q(session, &rates[0], &first[0], &first[1], &first[2]), kNoResults);

    ASSERT_STATUS(tkr7300_BER_writeMultiple(session, 1e-6, 2), 0);
    EXPECT_EQ(player->takeRuns().back(), "@1 write write");
    EXPECT_STATUS(tkr7300_BER_berDataSize_Q(session, &first[0]), kNoResults);
}

TEST_F(CapiErrorRateSteps, ASetUpFollowsTheNeighboursAndTheByteCount) {
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1e-7), 0);
    ASSERT_STATUS(tkr7300_BER_setupBer(session, 0, 1, &handle), 0);
    const auto runs = [&] {
        EXPECT_STATUS(tkr7300_measure(session, handle), 0);
        return player->takeRuns();
    };
    const std::string prepare = "@0 write @0.1 adapt ";
    EXPECT_THAT(runs(), ElementsAre(kBand, prepare + "@0 write @0.1 errors"));

    ASSERT_STATUS(tkr7300_BER_adjacentTrackPattern(session, 3, 33, 1e-6, 2, 34, 2e-6), 0);
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 2049), 0);
    EXPECT_EQ(runs().back(), prepare + "@1 write33 @-1 write33 @0 write @-2 write34 @0.1 errors*3");

    ASSERT_STATUS(tkr7300_BER_adjacentTrackPattern(session, 3, 33, 3e-6, 2, 34, 4e-6), 0);
    player->takeCalls();
    EXPECT_EQ(runs().back(), prepare + "@3 write33 @-3 write33 @0 write @-4 write34 @0.1 errors*3");
    EXPECT_THAT(takeCalls("setupSequence"), IsEmpty());

    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1024e6 + 1), 0);
    EXPECT_ERROR(tkr7300_measure(session, handle), 0x80001001, "Exceeds the limit of BER number of measurement byte.");
    EXPECT_STATUS(tkr7300_BER_berData_Q(session, first.data(), second.data()), kNoResults);

    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 1), 0);
    player->takeRuns();
    ASSERT_STATUS(tkr7300_BER_measureChannelQuality(session, 2), 0);
    EXPECT_THAT(player->takeRuns(), ElementsAre("@0.1 adapt @0.1 quality"));
}

TEST_F(CapiErrorRateSteps, WithCompensationALongReadIsCutUpAndItsPartsAreAdded) {
    compensate();
    find({{{50, 1, 4, 0, 2}}});
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 3 * 250 * 1024), 0);
    ASSERT_STATUS(tkr7300_BER_measureBer(session, 0, 3), 0) << nextError().text;

    std::vector<std::string> expected{reference, kBand, correction, "@0 write @0 adapt"};
    for (int point = 0; point < 3; ++point)
        for (const char* run : {"@0 write", "@0 errors*50", "@0 errors*100", "@0 errors*100"})
            expected.insert(expected.end(), {correction, run});
    EXPECT_EQ(player->takeRuns(), expected);
    EXPECT_EQ(takeCalls("trackOffsetCompValue").size(), 2 * 13u); // each correction reads and sets it

    EXPECT_EQ(read(tkr7300_BER_berEx_Q), std::tuple(36 / 8.0 / (441 * 1024), 36, 18, 450, 9));
    ASSERT_STATUS(tkr7300_BER_sectorErrorCountEx_Q(session, first.data(), second.data(), third.data()), 0);
    EXPECT_THAT((std::array{first, second, third}),
                ElementsAre(ElementsAre(0, 9, 0, 0, 0), ElementsAre(18, 18, 0, 0, 0), ElementsAre(9, 9, 0, 0, 0)));
    std::array<std::int32_t, 10> histogram{};
    ASSERT_STATUS(tkr7300_BER_errorLengthHistogram_Q(session, histogram.data()), 0);
    EXPECT_THAT(histogram, testing::Each(27));
}

TEST_F(CapiErrorRateSteps, TheCompensatedQualityIsTheMeanOfTheRunThatWasMade) {
    compensate();
    find({{{1, 0, 0, 10, 0}}, {{1, 0, 0, 20, 0}}});
    player->sectors = 1030;
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 200 * 1024), 0);
    EXPECT_STATUS(tkr7300_BER_measureChannelQuality(session, 1), 0x8000111E) << "there is no reference yet";
    ASSERT_STATUS(tkr7300_BER_measureChannelQuality(session, 0), 0);
    ASSERT_STATUS(tkr7300_BER_trackOffsetCompInterval(session, 1), 0);
    EXPECT_EQ(read(tkr7300_BER_channelQuality_Q), std::tuple(15, 0, 2, 0));

    ASSERT_EQ(read(tkr7300_BER_channelQualityRawDataSize_Q), 1024);
    std::vector<double> qualities(1025);
    std::vector<std::int32_t> errors(1025);
    ASSERT_STATUS(tkr7300_BER_channelQualityRawData_Q(session, qualities.data(), errors.data()), 0);
    EXPECT_EQ(std::tuple(qualities[1023], errors[1023], qualities[1024]), std::tuple(7, 2046, 0));
}

TEST_F(CapiErrorRateSteps, AChangeOfFormThatFailsLeavesTheJobUsable) {
    const double offset = 1e-6;
    find({rate(1e-3)});
    std::int32_t squeeze = 0;
    ASSERT_STATUS(tkr7300_BER_setupBer(session, 0, 1, &handle), 0);
    ASSERT_STATUS(tkr7300_BER_setupAdjacentTrackSqueeze(session, 0, 31, 0, 1, 32, 1, &offset, 1, &squeeze), 0);
    const std::size_t plainSequences = player->sequences();
    for (const std::int32_t job : {handle, squeeze}) {
        compensate();
        player->onCall = [](const std::string& name) {
            if (name == "setupSequence") fail(kFault);
        };
        EXPECT_STATUS(tkr7300_measure(session, job), kFault);
        player->onCall = {};
        EXPECT_EQ(player->sequences(), plainSequences);
        ASSERT_STATUS(tkr7300_trackOffsetCompPatternState(session, 0), 0);
        EXPECT_STATUS(tkr7300_measure(session, job), 0);
        EXPECT_EQ(player->takeRuns().size(), 2u);
    }
    compensate();
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_EQ(player->takeRuns().size(), 8u);
    ASSERT_STATUS(tkr7300_trackOffsetCompPatternState(session, 0), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_EQ(player->takeRuns().size(), 2u);
}

TEST_F(CapiErrorRateSteps, AProfileIsReadFromItsMiddleOutwardAroundTheReadOffset) {
    ASSERT_STATUS(tkr7300_BER_adjacentTrackPattern(session, 1, 33, 1e-6, 3, 34, 2e-6), 0);
    ASSERT_STATUS(tkr7300_BER_setupTrackProfile(session, 0, 11, 5, 2e-6, 1, &handle), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 9e-6), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_THAT(player->takeRuns(), ElementsAre(kBand, "@1 write33 @0 write @2 write34 @-2 write34",
                                                "@10 errors @10 errors", "@9 errors @8 errors @7 errors"));
    EXPECT_STATUS(tkr7300_BER_trackProfileData_Q(session, 15, offsets.data(), rates.data()), kInvalid);
    ASSERT_STATUS(tkr7300_BER_trackProfileData_Q(session, 16, offsets.data(), rates.data()), 0);
    EXPECT_THAT(offsets, Pointwise(DoubleNear(1e-15), {7e-6, 8e-6, 9e-6, 10e-6, 10e-6}));
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 0), 0);
    EXPECT_STATUS(tkr7300_BER_trackProfileData_Q(session, 16, offsets.data(), rates.data()), kNoResults);

    for (const auto& [points, runs] : {std::pair{1, "@0 errors"}, {2, "@1 errors @-1 errors"}}) {
        ASSERT_STATUS(tkr7300_BER_measureTrackProfile(session, 2, 11, points, 1e-6, 1), 0);
        EXPECT_THAT(player->takeRuns(), ElementsAre(runs));
    }
}

TEST_F(CapiErrorRateSteps, TheCapabilityIsWhereTheProfileCrossesTheThreshold) {
    const struct {
        std::array<double, 5> rates;
        std::optional<std::array<double, 3>> micrometres;
    } cases[] = {
        {{1e-1, 1e-4, 1e-6, 1e-4, 1e-2}, {{2.833333, 1.5, 1.333333}}},
        {{1e-1, 1e-2, 0, 1e-2, 1e-1}, {{2, 1, 1}}},
        {{1e-1, 1e-2, 1e-2, 1e-4, 1e-2}, {{1, 1.5, -0.5}}},
        {{1e-1, 1e-2, 1e-2, 1e-2, 1e-1}, {}},
        {{1e-1, 1e-2, 1e-2, 1e-2, 1e-3}, {}},
        {{1e-4, 1e-5, 1e-6, 1e-4, 1e-1}, {}},
    };
    for (const auto& each : cases) {
        player->onRead = [&](const Place& at) { return rate(each.rates.at(std::lround(at.micrometres) + 2)); };
        ASSERT_STATUS(tkr7300_BER_measureTrackProfile(session, 2, 11, 5, 2e-6, 2), 0);
        double otc = 0, plus = 0, minus = 0;
        EXPECT_STATUS(tkr7300_BER_calculateOtc_Q(session, &otc, &plus, &minus), each.micrometres ? 0 : kNoThreshold);
        if (!each.micrometres) continue;
        EXPECT_THAT((std::array{otc * 1e6, plus * 1e6, minus * 1e6}), Pointwise(DoubleNear(1e-5), *each.micrometres));
    }
}

TEST_F(CapiErrorRateSteps, OnlyTheConditionAtTheBestRateIsThatOfAProfile) {
    for (const std::uint32_t atBest : {0u, kInaccurate}) {
        findAcross({{-1, rate(1e-2, 0x80001109)}, {0, rate(1e-3)}, {1, rate(1e-5, atBest)}});
        ASSERT_STATUS(tkr7300_BER_measureTrackProfile(session, 2, 11, 3, 1e-6, 2), 0);
        EXPECT_STATUS(tkr7300_BER_trackProfileDataEx_Q(session, 16, offsets.data(), rates.data(), first.data(),
                                                       second.data(), third.data()),
                      atBest);
        EXPECT_THAT(rates, Pointwise(DoubleNear(1e-12), {1e-2, 1e-3, 1e-5, 0.0, 0.0}));
        EXPECT_THAT(second, ElementsAre(2000000, 2000000, 2000000, 0, 0));
    }
}

TEST_F(CapiErrorRateSteps, TheErrorThresholdOfAProfileIsAShareOfBytes) {
    ASSERT_STATUS(tkr7300_BER_errorThreshold(session, 0.05), 0);
    for (const auto& [mode, otcThreshold, share] :
         {std::tuple{1, 1e-3, "0.4"}, {0, 1e-3, "0.08"}, {0, 2e-4, "0.08"}, {0, 0.0, "0"}, {0, 0.1, "1"}}) {
        ASSERT_STATUS(tkr7300_BER_errorThresholdMode(session, mode), 0);
        ASSERT_STATUS(tkr7300_BER_otcThreshold(session, otcThreshold), 0);
        ASSERT_STATUS(tkr7300_BER_measureTrackProfile(session, 2, 11, 3, 1e-6, 1), 0);
        const auto threshold = testing::StartsWith("seqConfig(0, 1001, " + std::string(share) + ",");
        EXPECT_THAT(takeCalls("seqConfig"), testing::Contains(threshold).Times(2));
    }
}

TEST_F(CapiErrorRateSteps, The747CurveEndsWhereTheCapabilityDoes) {
    const double distances[] = {5e-6, 5e-6, 3e-6, 2e-6, 1e-6};
    ASSERT_STATUS(tkr7300_BER_setup747(session, 5, distances, &handle), 0);
    const std::size_t sequences = player->sequences();
    std::int32_t other = 0;
    ASSERT_STATUS(tkr7300_BER_setup747(session, 1, distances, &other), 0);
    EXPECT_EQ(player->sequences(), sequences);
    ASSERT_STATUS(tkr7300_releaseSetup(session, other), 0);

    ASSERT_STATUS(tkr7300_BER_747Config(session, 33, 4e-6, 34, 3, 1e-6, 1), 0);
    const Reading bad = rate(1e-1), good = rate(1e-5);
    find({bad, good, bad, bad, good, bad, bad});
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    const std::string far = "@0 write @-5 write34 @5 write34", up = "@1 errors", down = "@0 errors @-1 errors";
    EXPECT_THAT(player->takeRuns(), ElementsAre(kBand, "@-4 write33 @4 write33", far, up, down, far, up, down,
                                                "@0 write @-3 write34 @3 write34", up, down));
    EXPECT_EQ(read(tkr7300_BER_747DataSize_Q), 5);
    rates.fill(-1);
    ASSERT_STATUS(tkr7300_BER_747Data_Q(session, rates.data()), 0);
    EXPECT_THAT(rates, Pointwise(DoubleNear(1e-12), {1e-6, 1e-6, 0.0, 0.0, 0.0}));

    EXPECT_STATUS(tkr7300_measure(session, handle), kNoThreshold);
    EXPECT_STATUS(tkr7300_BER_747Data_Q(session, rates.data()), kNoResults);
    ASSERT_STATUS(tkr7300_releaseSetup(session, handle), 0);
    EXPECT_EQ(player->sequences(), 0u);
    first[0] = 7;
    EXPECT_STATUS(tkr7300_BER_747DataSize_Q(session, &first[0]), kNoResults);
    EXPECT_EQ(first[0], 0);
}

TEST_F(CapiErrorRateSteps, ASqueezeWritesAtEachDistanceAndSumsItsRepetitions) {
    const double distances[] = {1e-6, 2e-6};
    find({{{10, 0, 8, 0, 0}}, {{10, 10, 0, 0, 0}}, {{10, 4, 24, 0, 0}}, {{10, 10, 0, 0, 0}}});
    ASSERT_STATUS(tkr7300_BER_measureAdjacentTrackSqueeze(session, 2, 33, 3e-6, 3, 34, 2, distances, 2), 0);
    const std::string once = "@-3 write33 @0 write @1 write34 @-1 write34 @0 errors @2 write34 @-2 write34 @0 errors";
    const std::string erasure = kBand + " @-3 erase @1 erase @-1 erase @2 erase @-2 erase";
    EXPECT_THAT(player->takeRuns(), ElementsAre(erasure, once, erasure, once));
    ASSERT_STATUS(tkr7300_BER_adjacentTrackSqueezeDataEx_Q(session, rates.data(), &first[0], &second[0], &third[0]), 0);
    EXPECT_THAT(rates, ElementsAre(32 / 8.0 / (16 * 1024), 1, 0, 0, 0));
    EXPECT_EQ(std::tuple(first[0], second[0], third[0]), std::tuple(32, 20, 4));

    compensate();
    find({{{10, 0, 8, 0, 0}}});
    ASSERT_STATUS(tkr7300_BER_berMeasByteCount(session, 150 * 1024), 0);
    ASSERT_STATUS(tkr7300_BER_measureAdjacentTrackSqueeze(session, 0, 33, 0, 2, 34, 2, distances, 1), 0);
    std::vector<std::string> expected{reference, kBand + " @-1 erase @-2 erase"};
    for (const char* run :
         {"@0 write", "@-1 write34", "@0 errors*50", "@0 errors*100", "@-2 write34", "@0 errors*50", "@0 errors*100"})
        expected.insert(expected.end(), {correction, run});
    EXPECT_EQ(player->takeRuns(), expected);
    ASSERT_STATUS(tkr7300_BER_adjacentTrackSqueezeDataEx_Q(session, rates.data(), &first[0], &second[0], &third[0]), 0);
    EXPECT_THAT(second, ElementsAre(20, 20, 0, 0, 0));
}

TEST_F(CapiErrorRateSteps, WhatAJobChangedInTheChannelIsPutBackAfterAFailure) {
    const double distance = 1e-6;
    const std::int32_t value = 3;
    const std::string store = "storeChannelIcAdaptiveRegister()", resume = "resumeChannelIcAdaptiveRegister()";
    failRun("errors");
    EXPECT_STATUS(tkr7300_BER_measureTrackProfile(session, 1, 11, 3, 1e-6, 1), kFault);
    EXPECT_THAT(takeCalls("ChannelIc"), ElementsAre(store, resume));
    EXPECT_STATUS(tkr7300_BER_measureAdjacentTrackSqueeze(session, 0, 31, 0, 1, 32, 1, &distance, 1), kFault);
    EXPECT_THAT(takeCalls("ChannelIc"), ElementsAre(store, resume));
    EXPECT_STATUS(tkr7300_BER_adjacentTrackSqueezeData_Q(session, rates.data()), kNoResults);

    failRun("quality");
    player->onCall = [](const std::string& name) {
        if (name == "channelIcRegister") fail(kInvalid);
    };
    EXPECT_STATUS(tkr7300_BER_measureChannelIcRegisterSweep(session, 2, 16, 3, 1, 1, &value), kFault);
    const std::string putBack = "channelIcRegister(16, 3, 1, 5)"; // and once more, since it fails
    EXPECT_THAT(takeCalls("hannelIc"), ElementsAre(store, putBack, putBack, resume));

    failRun("write @0 quality");
    EXPECT_STATUS(tkr7300_BER_optimize(session), kFault);
    EXPECT_THAT(takeCalls("OptHndl"), ElementsAre("deleteBertChanOptHndl(3)"));
}

TEST_F(CapiErrorRateSteps, TheOptimisationTakesItsCategoriesInTheirOrder) {
    const std::string level = "@0 write @0 adapt quality", writing = "@0 write @0 quality", reading = "quality";
    player->adjustments = 1;
    ASSERT_STATUS(tkr7300_BER_optimize(session), 0);
    EXPECT_THAT(player->takeRuns(), ElementsAre("@0 erase", level, level, writing, writing, level, reading, reading,
                                                writing, writing, level, reading, reading, level));
    EXPECT_THAT(player->initialised, ElementsAre(3, 1, 2));
    EXPECT_THAT(takeCalls("OptHndl"), ElementsAre("deleteBertChanOptHndl(3)", "deleteBertChanOptHndl(1)",
                                                  "deleteBertChanOptHndl(4)", "deleteBertChanOptHndl(2)"));

    player->adjustments = 10;
    EXPECT_STATUS(tkr7300_BER_optimize(session), 0x80001116);
    player->adjustments = 10;
    EXPECT_STATUS(tkr7300_BER_autoRangeChannelQuality(session), 0x80001114);
    EXPECT_EQ(player->takeRuns().size(), 2 * 11u);

    ASSERT_STATUS(tkr7300_BER_optimizeSequenceConfig(session, 2), 0);
    ASSERT_STATUS(tkr7300_BER_optimizeState(session, 3, 0), 0);
    EXPECT_STATUS(tkr7300_BER_optimize(session), 0x8000111C);
    for (const std::int16_t category : {1, 2, 4})
        ASSERT_STATUS(tkr7300_BER_optimizeState(session, category, 0), 0);
    EXPECT_STATUS(tkr7300_BER_optimize(session), 0);
    EXPECT_THAT(player->takeRuns(), IsEmpty());
    EXPECT_STATUS(tkr7300_BER_autoRangeChannelQuality(session), 0);
    EXPECT_THAT(player->takeRuns(), ElementsAre("@0 erase", level));
}

TEST_F(CapiErrorRateSteps, ArgumentsAreRefusedByName) {
    const std::vector<std::int32_t> zeros(600), big{0x40000};
    const std::int32_t *z = zeros.data(), one = 1;
    const double rising[] = {3e-6, 5e-6}, negative = -1e-9, far = 2e-5;
    const auto sweep = tkr7300_BER_measureChannelIcRegisterSweep;
    const auto sweeps = tkr7300_BER_measureChannelIcMultipleRegisterSweep;
    const auto squeeze = tkr7300_BER_measureAdjacentTrackSqueeze;
    const auto profile = tkr7300_BER_measureTrackProfile;

    EXPECT_ERROR(tkr7300_BER_write(session, far), kInvalid, "offset");
    EXPECT_ERROR(tkr7300_BER_writeMultiple(session, 0, 1025), kInvalid, "counts");
    EXPECT_ERROR(tkr7300_BER_measureBer(session, 3, 0), kInvalid, "seqType");
    EXPECT_ERROR(tkr7300_BER_measureBer(session, 2, 65), kInvalid, "ave");
    EXPECT_ERROR(profile(session, 0, 12, 0, 0, 0), kInvalid, "");
    EXPECT_ERROR(profile(session, 0, 11, 202, 0, 0), kInvalid, "points");
    EXPECT_ERROR(profile(session, 0, 11, 201, 0, 0), kInvalid, "range");
    EXPECT_ERROR(profile(session, 0, 11, 201, 1e-5, 101), kInvalid, "ave");
    EXPECT_ERROR(tkr7300_BER_measure747(session, 202, rising), kInvalid, "points");
    EXPECT_ERROR(tkr7300_BER_measure747(session, 2, rising), kInvalid, "offset[]");
    EXPECT_ERROR(tkr7300_BER_measure747(session, 1, &negative), kInvalid, "offset[]");
    EXPECT_ERROR(sweep(session, 0, 0, 0, 0, 1, z), kInvalid, "seqType");
    EXPECT_ERROR(sweep(session, 1, -1, 0, 0, 129, z), kInvalid, "points");
    EXPECT_ERROR(sweep(session, 1, 0x40000, 0, 0, 1, z), kInvalid, "addr");
    EXPECT_ERROR(sweep(session, 1, 0, 16, 0, 1, z), kInvalid, "upperBitPos");
    EXPECT_ERROR(sweep(session, 1, 0, 3, 4, 1, z), kInvalid, "lowerBitPos");
    EXPECT_ERROR(sweep(session, 1, 0, 3, 3, 1, big.data()), kInvalid, "reg_list[]");
    EXPECT_ERROR(sweeps(session, 1, 17, z, z, z, 1, z), kInvalid, "regPoints");
    EXPECT_ERROR(sweeps(session, 1, 1, z, z, z, 129, z), kInvalid, "sweepPoints");
    EXPECT_ERROR(sweeps(session, 1, 6, z, z, z, 100, z), kInvalid, "regPoints * sweepPoints");
    EXPECT_ERROR(sweeps(session, 1, 1, z, z, &one, 1, z), kInvalid, "lowerBitPos[i]");
    EXPECT_ERROR(squeeze(session, 4, 31, 0, 1, 31, 1, rising, 1), kInvalid, "backAdjType");
    EXPECT_ERROR(squeeze(session, 3, 30, 0, 1, 31, 1, rising, 1), kInvalid, "backAdjPat");
    EXPECT_ERROR(squeeze(session, 3, 36, negative, 1, 31, 1, rising, 1), kInvalid, "backAdjPos");
    EXPECT_ERROR(squeeze(session, 0, 31, 0, 0, 31, 1, rising, 1), kInvalid, "foreAdjType");
    EXPECT_ERROR(squeeze(session, 0, 31, 0, 3, 37, 1, rising, 1), kInvalid, "foreAdjPat");
    EXPECT_ERROR(squeeze(session, 0, 31, 0, 3, 31, 102, rising, 1), kInvalid, "points");
    EXPECT_ERROR(squeeze(session, 0, 31, 0, 3, 31, 1, &far, 1), kInvalid, "offset[]");
    EXPECT_ERROR(squeeze(session, 0, 31, 0, 3, 31, 1, rising, 65), kInvalid, "ave");
    EXPECT_EQ(player->sequences(), 0u);
}

} // namespace
} // namespace test
