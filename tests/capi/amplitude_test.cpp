// Amplitudes, and what is made of them, on the simulated bench. The expected answers follow from its head and disk:
// Lorentzian pulses of 1 mV and 2 ns whose halves differ by 3 %, on a disk that 20 mA saturate to 86.5 %.
#include "rig/instrument.h"
#include "tests/capi/answers.h"
#include "tests/capi/measuring.h"

#include <algorithm>
#include <functional>
#include <numbers>
#include <numeric>

namespace test {
namespace {

using std::numbers::pi;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::Gt;
using testing::Lt;

constexpr double kBitRate = 4e8, kPulseWidth = 2e-9;
constexpr std::int16_t kHfPeriod = 1, kLfPeriod = 4, kIsolatedPeriod = 20;

/// Of transitions that are so many bits apart.
double amplitudeOf(int period, double bitRate = kBitRate) {
    const double crowding = pi / 2 * kPulseWidth * bitRate / period;
    return kTrackVolts * crowding / std::sinh(crowding);
}

/// Their fundamental, in volts rms.
double fundamentalOf(int period, double bitRate = kBitRate) {
    const double frequency = bitRate / (2 * period);
    return kTrackVolts * pi * kPulseWidth * frequency * std::exp(-pi * kPulseWidth * frequency) / std::sqrt(2);
}

class CapiAmplitude : public MeasuringSession {
protected:
    void SetUp() override {
        MeasuringSession::SetUp();
        ASSERT_STATUS(tkr7300_channelBitRate(session, kBitRate), 0);
        ASSERT_STATUS(tkr7300_hfPattern(session, kHfPeriod), 0);
        ASSERT_STATUS(tkr7300_lfPattern(session, kLfPeriod), 0);
        ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, kIsolatedPeriod), 0);
    }

    /// The four queries of a pair that is a part of a measurement tell of the same readings. Gives their mean.
    double meanOfPart(decltype(&tkr7300_taa_Q) summary, decltype(&tkr7300_taaDataSize_Q) size,
                      decltype(&tkr7300_taaData_Q) data, decltype(&tkr7300_taaStatistic_Q) statistic,
                      std::int16_t dataType, std::int32_t averages) const {
        EXPECT_EQ(read(size), averages);
        const std::vector<double> values = array(averages, data, dataType);
        const double mean = std::reduce(values.begin(), values.end()) / averages;
        EXPECT_THAT(values, Each(near(mean)));
        EXPECT_THAT(std::get<0>(read(summary)), near(mean, 1e-9));
        EXPECT_THAT(answersOf(statistic, session, 1, dataType),
                    ElementsAre(near(mean, 1e-9), std::ranges::min(values), std::ranges::max(values), Gt(0)));
        return mean;
    }
#define PART(name) tkr7300_##name##_Q, tkr7300_##name##DataSize_Q, tkr7300_##name##Data_Q, tkr7300_##name##Statistic_Q
};

/// With the analyser module, which keeps a trace, in place of the analyser on the GPIB.
class CapiAnalyserTrace : public MeasuringSession {
protected:
    void SetUp() override {
        rig::signalModel().reset();
        open({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, "VXI0::7::INSTR", kSpinstand});
        driveOn();
    }
};

TEST_F(CapiAmplitude, EachMeasurementWithOneValueAnswersWhatHeadAndDiskImply) {
    using Measure = std::function<std::int32_t(std::uint32_t, std::int16_t)>;
    using Setup = std::function<std::int32_t(std::uint32_t, std::int16_t, std::int32_t*)>;
    using namespace std::placeholders;
    const struct Row {
        Measure measure;
        Setup setup;
        decltype(&tkr7300_overwrite_Q) mean, data;
        decltype(&tkr7300_overwriteDataSize_Q) size;
        decltype(&tkr7300_overwriteStatistic_Q) statistic;
        const char* name;
        std::int16_t mostAverages;
        testing::Matcher<double> expected;
    } rows[] = {
#define QUERIES(name)                                                                                                  \
    tkr7300_##name##_Q, tkr7300_##name##Data_Q, tkr7300_##name##DataSize_Q, tkr7300_##name##Statistic_Q, #name
        {std::bind(tkr7300_measureNarrowBandTaa, _1, 0, _2), std::bind(tkr7300_setupNarrowBandTaa, _1, 0, _2, _3),
         QUERIES(narrowBandTaa), 50, near(fundamentalOf(kIsolatedPeriod))},
        {tkr7300_measureResolution, tkr7300_setupResolution, QUERIES(resolution), 50,
         near(amplitudeOf(kHfPeriod) / amplitudeOf(kLfPeriod))},
        {tkr7300_measureOverwrite, tkr7300_setupOverwrite, QUERIES(overwrite), 25, DoubleNear(-31.0, 0.2)},
        {std::bind(tkr7300_measureSectoredOverwrite, _1, 10, 4, _2),
         std::bind(tkr7300_setupSectoredOverwrite, _1, 10, 4, _2, _3), QUERIES(sectoredOverwrite), 25,
         DoubleNear(-31.0, 0.3)},
        {tkr7300_measureNlts5th, tkr7300_setupNlts5th, QUERIES(nlts5th), 25, near(50e-12 * kBitRate, 0.03)},
        {tkr7300_measurePartialErasure, tkr7300_setupPartialErasure, QUERIES(partialErasure), 25, DoubleNear(0, 0.002)},
        // On the edge of the track the reader hears half of it, and a write there takes half.
        {std::bind(tkr7300_measureSideReading, _1, _2, 0.25e-6),
         std::bind(tkr7300_setupSideReading, _1, _2, 0.25e-6, _3), QUERIES(sideReading), 50, near(0.51)},
        {std::bind(tkr7300_measureSideErase, _1, _2, 0.25e-6), std::bind(tkr7300_setupSideErase, _1, _2, 0.25e-6, _3),
         QUERIES(sideErase), 50, near(std::hypot(0.5, 0.51))},
#undef QUERIES
    };
    const Row* before = nullptr;
    for (const Row& row : rows) {
        SCOPED_TRACE(row.name);
        double unused = 0;
        EXPECT_ERROR(row.measure(session, 0), 0x80001003, "ave");
        EXPECT_ERROR(row.measure(session, row.mostAverages + 1), 0x80001003, "ave");
        ASSERT_STATUS(row.measure(session, row.mostAverages), 0) << nextError().text;
        if (before) EXPECT_ERROR(before->mean(session, &unused), 0x80001005, "");
        EXPECT_THAT(read(row.mean), row.expected);
        EXPECT_EQ(read(row.size), row.mostAverages);

        std::int32_t handle = 0;
        ASSERT_STATUS(row.setup(session, 3, &handle), 0);
        ASSERT_STATUS(tkr7300_measure(session, handle), 0);
        const std::vector<double> values = array(3, row.data);
        EXPECT_THAT(values, Each(row.expected));
        const auto [lowest, highest] = std::ranges::minmax(values);
        EXPECT_THAT(read(row.statistic), FieldsAre(read(row.mean), near(lowest, 1e-9), near(highest, 1e-9), Gt(0)));
        before = &row;
    }
}

TEST_F(CapiAmplitude, PairsGiveTheirWholeTheirHalvesAndHowTheyDiffer) {
    const double taa = amplitudeOf(kIsolatedPeriod), noise = 4e-6;
    const struct {
        decltype(&tkr7300_measureTaa) measure;
        decltype(&tkr7300_taa_Q) summary;
        decltype(&tkr7300_taaData_Q) data;
        decltype(&tkr7300_taaDataSize_Q) size;
        decltype(&tkr7300_taaStatistic_Q) statistic;
        std::int16_t firstType;
        testing::Matcher<double> expected[4];
    } rows[] = {
#define QUERIES(name)                                                                                                  \
    tkr7300_##name##_Q, tkr7300_##name##Data_Q, tkr7300_##name##DataSize_Q, tkr7300_##name##Statistic_Q
        {tkr7300_measureTaa, QUERIES(taa), 1, {near(taa), near(taa * 0.515), near(taa * 0.485), near(0.03, 0.1)}},
        {tkr7300_measurePw, QUERIES(pw), 5, {near(2e-9), near(1.94e-9), near(2.06e-9), near(-0.03, 0.1)}},
        {tkr7300_measureBaseline,
         QUERIES(baseline),
         9,
         {DoubleNear(0, noise / 100), near(noise), near(-noise), near(2 * noise)}},
#undef QUERIES
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.firstType);
        EXPECT_ERROR(row.measure(session, 5, 0), 0x80001003, "ave");
        EXPECT_ERROR(row.measure(session, 0, 101), 0x80001003, "ave");
        EXPECT_ERROR(row.measure(session, 3, 1), 0x80001003, "seqType");
        ASSERT_STATUS(row.measure(session, 0, 100), 0) << nextError().text;
        EXPECT_THAT(read(row.summary), FieldsAre(row.expected[0], row.expected[1], row.expected[2], row.expected[3]));
        EXPECT_EQ(read(row.size), 100);
        double mean = 0, lowest = 0, highest = 0, deviation = 0;
        for (std::int16_t i = 0; i < 4; ++i) {
            const std::vector<double> values = array(100, row.data, row.firstType + i);
            EXPECT_THAT(values, Each(row.expected[i]));
            ASSERT_STATUS(row.statistic(session, row.firstType + i, &mean, &lowest, &highest, &deviation), 0);
            EXPECT_DOUBLE_EQ(mean, std::accumulate(values.begin(), values.end(), 0.0) / 100);
        }
        EXPECT_ERROR(row.data(session, row.firstType - 1, &mean), 0x80001003, "dataType");
        EXPECT_ERROR(row.data(session, row.firstType + 4, &mean), 0x80001003, "dataType");
    }
}

TEST_F(CapiAmplitude, TheSequenceTypeSaysWhatIsDoneAndTheOffsetsWhere) {
    const auto taaAfter = [&](std::int16_t seqType) {
        EXPECT_STATUS(tkr7300_measureTaa(session, seqType, 3), 0) << nextError().text;
        return std::get<0>(read(tkr7300_taa_Q));
    };
    EXPECT_LT(taaAfter(2), kBlankVolts);
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 2e-6), 0);
    EXPECT_LT(taaAfter(1), kBlankVolts) << "the reader is elsewhere";
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 2e-6), 0);
    EXPECT_THAT(taaAfter(2), near(amplitudeOf(kIsolatedPeriod)));

    ASSERT_STATUS(tkr7300_writeCurrent(session, 0), 0);
    EXPECT_THAT(taaAfter(1), near(amplitudeOf(kIsolatedPeriod))) << "nothing has erased it";
    EXPECT_LT(taaAfter(0), kBlankVolts);
}

TEST_F(CapiAmplitude, RawDataShowWhereTheTrackIsAndModulationHowUnevenly) {
    ASSERT_STATUS(tkr7300_burstGateConfig(session, 0, 1e-4), 0);
    ASSERT_STATUS(tkr7300_writeBurst(session, 32, 0), 0) << nextError().text;
    ASSERT_STATUS(tkr7300_measureTaa(session, 2, 1), 0);
    const std::vector<double> raw = array(read(tkr7300_taaRawDataSize_Q), tkr7300_taaRawData_Q, 1);
    double mean = 0, lowest = 0, highest = 0, deviation = 0;
    ASSERT_STATUS(tkr7300_taaRawStatistic_Q(session, 1, &mean, &lowest, &highest, &deviation), 0);
    EXPECT_THAT(highest, near(amplitudeOf(1, 1e8)));
    EXPECT_LT(lowest, kBlankVolts);
    EXPECT_THAT(mean / highest, near(32 * 1e-4 * 5400 / 60, 0.05)) << "the share of the turn that the gates cover";
    const auto burstBegins = [&](double before, double now) { return before < highest / 2 && now >= highest / 2; };
    EXPECT_NEAR(std::inner_product(raw.begin(), raw.end() - 1, raw.begin() + 1, 0, std::plus(), burstBegins), 31, 1);
    EXPECT_THAT(read(tkr7300_taaModulation_Q),
                FieldsAre((highest - lowest) / mean, (highest - mean) / mean, (lowest - mean) / mean));

    ASSERT_STATUS(tkr7300_measurePw(session, 0, 1), 0);
    EXPECT_THAT(array(read(tkr7300_pwRawDataSize_Q), tkr7300_pwRawData_Q, 6), Each(near(1.94e-9)));
    EXPECT_THAT(answersOf(tkr7300_pwRawStatistic_Q, session, 1, 7),
                ElementsAre(near(2.06e-9), near(2.06e-9), near(2.06e-9), Lt(2e-11)));
    EXPECT_ERROR(tkr7300_taaRawData_Q(session, 1, &mean), 0x80001005, "");
}

TEST_F(CapiAmplitude, TheBaselinesHistogramHoldsEverySampleAroundZero) {
    std::vector<double> levels(256);
    std::vector<std::int32_t> first(256), second(256);
    ASSERT_STATUS(tkr7300_measureBaseline(session, 0, 1), 0);
    ASSERT_STATUS(tkr7300_baselineHistogram_Q(session, levels.data(), first.data(), second.data()), 0);
    EXPECT_TRUE(std::ranges::is_sorted(levels));
    EXPECT_EQ(std::reduce(first.begin(), first.end()) + std::reduce(second.begin(), second.end()), 65536);
    EXPECT_NEAR(levels[std::ranges::max_element(first) - first.begin()], 0, levels[1] - levels[0]);

    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    EXPECT_ERROR(tkr7300_baselineHistogram_Q(session, levels.data(), first.data(), second.data()), 0x80001005, "");
}

TEST_F(CapiAmplitude, ParametricMeasuresThreePatternsInOneRun) {
    double hf = 0, lf = 0, isolated = 0, width = 0, ratio = 0;
    EXPECT_ERROR(tkr7300_parametric_Q(session, &hf, &lf, &isolated, &width, nullptr, &ratio), 0x80001005, "");
    EXPECT_EQ(ratio, 9.91e37);
    EXPECT_ERROR(tkr7300_measureParametric(session, 51), 0x80001003, "ave");

    ASSERT_STATUS(tkr7300_measureParametric(session, 50), 0) << nextError().text;
    ASSERT_STATUS(tkr7300_parametric_Q(session, &hf, &lf, &isolated, &width, nullptr, &ratio), 0);
    EXPECT_THAT(std::tuple(hf, lf, isolated, width, ratio),
                FieldsAre(near(amplitudeOf(kHfPeriod)), near(amplitudeOf(kLfPeriod)),
                          near(amplitudeOf(kIsolatedPeriod)), near(kPulseWidth), hf / lf));
    EXPECT_THAT(meanOfPart(PART(parametricHfTaa), 1, 50), near(hf, 1e-9));
    EXPECT_THAT(meanOfPart(PART(parametricLfTaa), 1, 50), near(lf, 1e-9));
    EXPECT_THAT(meanOfPart(PART(parametricIsolatedPulseTaa), 1, 50), near(isolated, 1e-9));
    EXPECT_THAT(meanOfPart(PART(parametricPw), 5, 50), near(width, 1e-9));
    EXPECT_ERROR(tkr7300_parametricPwData_Q(session, 1, &width), 0x80001003, "dataType");
}

TEST_F(CapiAmplitude, ThePolarityTurnsWithTheSenseCurrent) {
    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupAbsolutePolarity(session, 5, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0) << nextError().text;
    const auto [polarity, isolated] = read(tkr7300_absolutePolarity_Q);
    EXPECT_THAT(isolated, near(amplitudeOf(kIsolatedPeriod)));
    // The outer pulses of the tribit lose 14 % to the middle one and get 4 % back from each other.
    EXPECT_THAT(std::abs(polarity), near((1 - 0.9) / (1 + 0.9), 0.15));
    const auto [tribit, first, second, asymmetry] = read(tkr7300_absolutePolarityTribitTaa_Q);
    EXPECT_THAT(asymmetry, DoubleNear(polarity + 0.03, 0.003)) << "with the head's own";
    EXPECT_THAT(meanOfPart(PART(absolutePolarityTribitTaa), 1, 5), near(tribit, 1e-9));
    EXPECT_THAT(meanOfPart(PART(absolutePolarityIsolatedPulseTaa), 1, 5), near(isolated, 1e-9));

    ASSERT_STATUS(tkr7300_senseCurrent(session, -0.005), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_THAT(std::get<0>(read(tkr7300_absolutePolarity_Q)), near(-polarity, 0.05));
}

TEST_F(CapiAmplitude, ASetUpFollowsBitRatePatternAndWriteOffset) {
    std::int32_t narrowBand = 0, overwrite = 0;
    ASSERT_STATUS(tkr7300_setupNarrowBandTaa(session, 0, 1, &narrowBand), 0);
    ASSERT_STATUS(tkr7300_setupOverwrite(session, 1, &overwrite), 0);
    ASSERT_STATUS(tkr7300_channelBitRate(session, 2e8), 0);
    ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_LF), 0);
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_measure(session, narrowBand), 0);
    EXPECT_THAT(read(tkr7300_narrowBandTaa_Q), near(fundamentalOf(kLfPeriod, 2e8)));

    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_writeCurrent(session, 0.04), 0);
    ASSERT_STATUS(tkr7300_measure(session, overwrite), 0);
    EXPECT_NEAR(read(tkr7300_overwrite_Q), -39.7, 0.3);
    EXPECT_GT(taaAt(0), kTrackVolts / 2) << "it has not erased where the track was before";
}

TEST_F(CapiAmplitude, RefusedArgumentsEndTheLastResultsButAFailingGuardDoesNot) {
    double unused = 0;
    ASSERT_STATUS(tkr7300_measureResolution(session, 1), 0);
    EXPECT_ERROR(tkr7300_measureTaa(session, 0, 0), 0x80001003, "ave");
    EXPECT_ERROR(tkr7300_resolution_Q(session, &unused), 0x80001005, "");

    ASSERT_STATUS(tkr7300_measureResolution(session, 1), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_STATUS(tkr7300_measureTaa(session, 0, 1), 0x80001009);
    std::int32_t handle = 0;
    EXPECT_STATUS(tkr7300_setupPw(session, 0, 1, &handle), 0) << nextError().text;
    EXPECT_THAT(read(tkr7300_resolution_Q), near(amplitudeOf(kHfPeriod) / amplitudeOf(kLfPeriod)));
}

TEST_F(CapiAmplitude, SectoredOverwriteChecksItsSectorsAndNeedsNoTrace) {
    EXPECT_ERROR(tkr7300_measureSectoredOverwrite(session, 81, 2, 1), 0x80001003, "sectors");
    EXPECT_ERROR(tkr7300_measureSectoredOverwrite(session, 10, 10, 1), 0x80001003, "gapSectors");
    EXPECT_ERROR(tkr7300_measureSectoredOverwrite(session, 10, 2, 1), 0x8000111C,
                 "\"sectors mod (gapSectors + 1)\" is not 0");
    // The analyser's mean includes the noise of the gaps, in its 10 kHz. Its gate leaves out 5.5 % of the turn.
    const double noise = 4e-6 * std::sqrt(1e4 / 5e8) / fundamentalOf(read(tkr7300_overwriteLfPattern_Q));
    for (const auto& [sectors, gap] : {std::pair{2, 1}, {80, 1}, {78, 2}, {40, 39}, {80, 79}}) {
        ASSERT_STATUS(tkr7300_measureSectoredOverwrite(session, sectors, gap, 1), 0) << nextError().text;
        EXPECT_NEAR(read(tkr7300_sectoredOverwrite_Q),
                    20 * std::log10(std::pow(10, -31.0 / 20) + (gap - 0.055 * sectors) * noise), 0.3)
            << sectors << ' ' << gap;
    }
    // The middle sector would end too late for the data generator.
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 10000), 0);
    ASSERT_STATUS(tkr7300_measureSectoredOverwrite(session, 78, 2, 1), 0) << nextError().text;
    EXPECT_NEAR(read(tkr7300_sectoredOverwrite_Q), -31.0, 0.3);
    std::int32_t size = 0;
    EXPECT_ERROR(tkr7300_sectoredOverwriteRawDataSize_Q(session, &size), 0x8000111F, "");
}

TEST_F(CapiAmplitude, SectoredOverwriteDoesNotHearAnOldTrackInItsGaps) {
    ASSERT_STATUS(tkr7300_overwriteEraseOffset(session, 1e-6), 0); // clear of the track
    ASSERT_STATUS(tkr7300_selectPattern(session, 7), 0);
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_measureSectoredOverwrite(session, 8, 3, 1), 0);
    EXPECT_NEAR(read(tkr7300_sectoredOverwrite_Q), -31.0, 1);
}

TEST_F(CapiAmplitude, BothOverwritesEraseBesideTheWriteOffsetAndReadAtTheReadOffset) {
    const double gap = -1.5e-6, track = 2e-6, aside = 0.8e-6;
    rig::signalModel().setReaderGap(gap, 0);
    std::int32_t whole = 0, sectors = 0; // set up before the offsets, which they follow
    ASSERT_STATUS(tkr7300_setupOverwrite(session, 1, &whole), 0);
    ASSERT_STATUS(tkr7300_setupSectoredOverwrite(session, 12, 2, 1, &sectors), 0);
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, track), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, track + gap), 0);
    ASSERT_STATUS(tkr7300_overwriteEraseOffset(session, aside), 0);
    for (const bool sectored : {false, true}) {
        for (const double old : {0.0, track - aside, track + aside})
            ASSERT_STATUS(tkr7300_write(session, old), 0);
        ASSERT_STATUS(tkr7300_measure(session, sectored ? sectors : whole), 0);
        EXPECT_NEAR(read(sectored ? tkr7300_sectoredOverwrite_Q : tkr7300_overwrite_Q), -31.0, 0.3);
        EXPECT_THAT(std::tuple(taaAt(gap), taaAt(track - aside + gap), taaAt(track + aside + gap)),
                    FieldsAre(near(amplitudeOf(kIsolatedPeriod)), Lt(kBlankVolts), Lt(kBlankVolts)))
            << sectored;
    }
}

TEST_F(CapiAmplitude, SideEffectsAreTakenAtTheirOffsetWhateverLayThere) {
    ASSERT_STATUS(tkr7300_writeTrackOffset(session, 1e-6), 0);
    ASSERT_STATUS(tkr7300_readTrackOffset(session, 1.05e-6), 0);
    const double whole = heard(0.05e-6, -0.25e-6, 0.25e-6);
    for (const double distance : {0.35e-6, -0.3e-6}) {
        ASSERT_STATUS(tkr7300_write(session, 1e-6 + distance), 0);
        ASSERT_STATUS(tkr7300_measureSideReading(session, 2, 1e-6 + distance), 0);
        EXPECT_THAT(read(tkr7300_sideReading_Q), near(heard(distance, -0.25e-6, 0.25e-6) / whole));

        // What is left of the track, and the new one.
        ASSERT_STATUS(tkr7300_measureSideErase(session, 2, 1e-6 + distance), 0);
        const double left = heard(0.05e-6, distance > 0 ? -0.25e-6 : -0.05e-6, distance > 0 ? 0.1e-6 : 0.25e-6);
        const double fresh = heard(0.05e-6, distance - 0.25e-6, distance + 0.25e-6);
        EXPECT_THAT(read(tkr7300_sideErase_Q), near(std::hypot(left, fresh) / whole));
    }
}

TEST_F(CapiAmplitude, FinishedResultsKeepTheCalibrationOfTheirRun) {
    platform::writeRegDouble(std::string(platform::kProductKey) + "Calibration", "coef", -1e-4);
    ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_HF), 0);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 2), 0);
    const auto results = [&] {
        return std::tuple(read(tkr7300_taa_Q), array(read(tkr7300_taaRawDataSize_Q), tkr7300_taaRawData_Q, 1));
    };
    const auto ofTheRun = results();
    // The rig's cable loses nothing, so making up for its loss at 400 MHz adds 2 dB.
    EXPECT_THAT(std::get<0>(read(tkr7300_taa_Q)), near(amplitudeOf(kHfPeriod) * std::pow(10, 2.0 / 20)));
    ASSERT_STATUS(tkr7300_systemCalEnable(session, 0), 0);
    EXPECT_EQ(results(), ofTheRun);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 2), 0);
    EXPECT_THAT(std::get<0>(read(tkr7300_taa_Q)), near(amplitudeOf(kHfPeriod)));
}

TEST_F(CapiAmplitude, ASetUpThatFailsBeforeItsSequenceDoesNotGiveTheRunBefore) {
    std::int32_t handle = 0;
    double amplitude = 0;
    ASSERT_STATUS(tkr7300_setupNarrowBandTaa(session, 0, 1, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    const double before = read(tkr7300_narrowBandTaa_Q);
    rig::instrument(kDataGenerator)->fail(rig::Fault::refuse, "dsp"); // when it is asked for the pattern to tune to
    EXPECT_LT(tkr7300_measure(session, handle), 0);
    EXPECT_ERROR(tkr7300_narrowBandTaa_Q(session, &amplitude), 0x80001005, "");
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_THAT(read(tkr7300_narrowBandTaa_Q), near(before));
}

TEST_F(CapiAnalyserTrace, ShowsTheNarrowBandAmplitudeAndTheOverwrittenSectors) {
    ASSERT_STATUS(tkr7300_measureNarrowBandTaa(session, 0, 2), 0) << nextError().text;
    std::vector<double> times(read(tkr7300_narrowBandTaaRawDataSize_Q));
    const double amplitude = read(tkr7300_narrowBandTaa_Q);
    EXPECT_THAT(array(times.size(), tkr7300_narrowBandTaaRawData_Q, times.data()), Each(near(amplitude)));
    EXPECT_THAT(times.back(), near(60.0 / 5400, 0.1));
    EXPECT_THAT(std::get<0>(read(tkr7300_narrowBandTaaRawStatistic_Q)), near(amplitude));

    ASSERT_STATUS(tkr7300_measureSectoredOverwrite(session, 8, 3, 2), 0) << nextError().text;
    const std::size_t size = read(tkr7300_sectoredOverwriteRawDataSize_Q);
    const std::vector<double> before = array(size, tkr7300_sectoredOverwriteReferenceRawData_Q);
    const std::vector<double> after = array(size, tkr7300_sectoredOverwriteResidualRawData_Q, 1);
    for (std::size_t sector = 0; sector < 8; ++sector) {
        const std::size_t middle = size * (2 * sector + 1) / 16;
        EXPECT_NEAR(after[middle] - before[middle], sector % 4 == 1 ? -31.0 : 0, 0.3) << sector;
    }
    EXPECT_ERROR(tkr7300_sectoredOverwriteResidualRawData_Q(session, 2, times.data()), 0x80001003, "rev");
}

} // namespace
} // namespace test
