// Noise and instability on the simulated bench, whose head is given the fault that a measurement is to find. It has
// 4 uV of noise over 500 MHz.
#include "rig/instrument.h"
#include "rig/signal/signal_model.h"
#include "tests/capi/measuring.h"

#include <algorithm>
#include <numeric>

namespace test {
namespace {

using testing::_;
using testing::Each;
using testing::ElementsAre;
using testing::FieldsAre;
using List = std::vector<double>;

/// In the 10 kHz of a narrow-band reading.
const double kNarrowNoise = 4e-6 * std::sqrt(1e4 / 5e8);

class CapiNoise : public MeasuringSession {
protected:
    ~CapiNoise() override { giveHead({}); }
    static void giveHead(const rig::Instability& faults) { rig::signalModel().setInstability(faults); }

    /// Mean, minimum, maximum and deviation.
    template <typename Query, typename... Arguments>
    List statistics(Query query, Arguments... arguments) const {
        List four(4);
        EXPECT_STATUS(query(session, arguments..., &four[0], &four[1], &four[2], &four[3]), 0);
        return four;
    }
    double writtenTaa() const {
        EXPECT_STATUS(tkr7300_measureTaa(session, 0, 5), 0);
        return std::get<0>(read(tkr7300_taa_Q));
    }
};

TEST_F(CapiNoise, TheSignalToNoiseRatioIsThatOfTheWrittenToTheErasedTrack) {
    ASSERT_STATUS(tkr7300_channelBitRate(session, 5e8), 0); // more than the oscilloscope can follow
    const double taa = writtenTaa(), decibels = 20 * std::log10(taa / 4e-6);
    ASSERT_STATUS(tkr7300_measureSnr(session, 3), 0) << nextError().text;
    EXPECT_THAT(read(tkr7300_snr_Q), FieldsAre(near(taa), near(4e-6, 0.04), near(decibels), near(2.8, 0.1)));
    EXPECT_EQ(read(tkr7300_snrDataSize_Q), 3);
    EXPECT_EQ(read(tkr7300_crestFactorDataSize_Q), 3);
    EXPECT_THAT(array(3, tkr7300_snrData_Q), Each(near(decibels, 0.02)));
    const List crests = array(3, tkr7300_crestFactorData_Q);
    EXPECT_NE(crests[0], crests[1]); // each average has a record of its own
    EXPECT_EQ(statistics(tkr7300_crestFactorStatistic_Q)[2], std::ranges::max(crests));
    EXPECT_THAT(statistics(tkr7300_snrStatistic_Q), ElementsAre(near(decibels), _, _, testing::Gt(0.5))); // of ratios
}

TEST_F(CapiNoise, TheInputRangeFollowsTheNoiseReferenceAndIsPutBackOnEveryPath) {
    const auto scope = rig::instrument(kOscilloscope);
    for (std::int16_t mode : {0, 1}) {
        ASSERT_STATUS(tkr7300_inputRange(session, 2e-3), 0);
        ASSERT_STATUS(tkr7300_measurementMode(session, mode), 0);
        const auto state = [&] {
            return std::tuple(read(tkr7300_measurementMode_Q), read(tkr7300_inputRange_Q), read(tkr7300_ampGain_Q));
        };
        const auto before = state();

        // Far too wide a range leaves nothing of the noise.
        ASSERT_STATUS(tkr7300_noiseReference(session, 0.1), 0);
        ASSERT_STATUS(tkr7300_measureSnr(session, 2), 0) << nextError().text;
        EXPECT_THAT(read(tkr7300_snr_Q), FieldsAre(testing::Gt(1e-4), 0, 9.91e37, 9.91e37));
        EXPECT_EQ(state(), before);

        scope->fail(rig::Fault::refuse, "digitize");
        EXPECT_LT(tkr7300_measureSnr(session, 2), 0);
        EXPECT_EQ(state(), before);
        double values[2];
        EXPECT_ERROR(tkr7300_snrData_Q(session, values), 0x80001005, "");
    }
}

TEST_F(CapiNoise, PopcornNoiseCountsTheSpikesBeyondTheThresholdOfTheMoment) {
    ASSERT_STATUS(tkr7300_measurePopcornNoise(session, 1000), 0) << nextError().text;
    EXPECT_EQ(read(tkr7300_popcornNoise_Q), 0);

    giveHead({.everyWrites = 40, .popcornVolts = -2.5e-4});
    ASSERT_STATUS(tkr7300_measurePopcornNoise(session, 1000), 0);
    EXPECT_EQ(read(tkr7300_popcornNoise_Q), 25);
    List levels(256);
    std::vector<std::int32_t> counts(256);
    ASSERT_STATUS(tkr7300_popcornNoiseHistogram_Q(session, levels.data(), counts.data()), 0);
    EXPECT_EQ(std::accumulate(counts.begin(), counts.end(), 0), 1000);
    EXPECT_THAT(levels[std::ranges::find(counts, 25) - counts.begin()], near(-2.5e-4, 0.02));

    ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 3e-4, 1e-5, 0, 1e-6), 0);
    EXPECT_EQ(read(tkr7300_popcornNoise_Q), 0);
}

TEST_F(CapiNoise, PopcornNoiseReachesBeyondItsThresholdWhateverTheGainAndPutsThatBack) {
    const auto state = [&] {
        return std::tuple(read(tkr7300_measurementMode_Q), read(tkr7300_inputRange_Q), read(tkr7300_ampGain_Q));
    };
    for (const auto& [threshold, filterGain] : {std::pair{3e-3, 15}, {3e-3, 32}, {3e-5, 0}}) {
        ASSERT_STATUS(tkr7300_filterGain(session, filterGain), 0);
        const auto before = state();
        ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, threshold, 1e-5, 0, 1e-6), 0);
        giveHead({.everyWrites = 10, .popcornVolts = 2 * threshold});
        ASSERT_STATUS(tkr7300_measurePopcornNoise(session, 1000), 0) << nextError().text;
        EXPECT_EQ(read(tkr7300_popcornNoise_Q), 100) << threshold;
        EXPECT_EQ(state(), before);

        rig::instrument(kDataGenerator)->fail(rig::Fault::refuse, "dsp");
        EXPECT_LT(tkr7300_measurePopcornNoise(session, 1000), 0);
        EXPECT_EQ(state(), before);
    }

    // No gain is low enough for this threshold, so the spikes at the end of the histogram may lie on either side of it.
    std::int32_t count = 0;
    ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 0.1, 1e-5, 0, 1e-6), 0);
    for (const auto& [volts, status] : {std::pair{0.2, 0x80001107}, {-0.2, 0x80001107}, {3e-3, 0}}) {
        giveHead({.everyWrites = 10, .popcornVolts = volts});
        ASSERT_STATUS(tkr7300_measurePopcornNoise(session, 1000), 0);
        EXPECT_STATUS(tkr7300_popcornNoise_Q(session, &count), status) << volts;
    }
    EXPECT_EQ(count, 0);
}

TEST_F(CapiNoise, TheDualCounterTellsTheSpikesOfEachSignApart) {
    ASSERT_STATUS(tkr7300_erase(session, 0), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseCtWritePatternConfig(session, 101), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseCtConfig(session, 1e-4, -3e-4, 1e-5, 1e-7, 1e-6), 0);
    for (const auto& [volts, positive, negative] : {std::tuple{2e-4, 10, 0}, {-2e-4, 0, 0}, {-4e-4, 0, 10}}) {
        giveHead({.everyWrites = 50, .popcornVolts = volts});
        ASSERT_STATUS(tkr7300_measurePopcornNoiseCt(session, 500), 0) << nextError().text;
        EXPECT_THAT(read(tkr7300_popcornNoiseCt_Q), FieldsAre(positive, negative)) << volts;
    }
}

TEST_F(CapiNoise, TheDualCounterHearsOnlyWhatLiesBehindItsWrites) {
    ASSERT_STATUS(tkr7300_erase(session, 0), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseCtConfig(session, 1e-4, -1e-4, 1e-4, 1e-6, 2e-5), 0);
    ASSERT_STATUS(tkr7300_measurePopcornNoiseCt(session, 1000), 0) << nextError().text;
    EXPECT_THAT(read(tkr7300_popcornNoiseCt_Q), FieldsAre(0, 0));

    // Isolated pulses: 2.5e6 of each sign in a second.
    ASSERT_STATUS(tkr7300_write(session, 0), 0);
    ASSERT_STATUS(tkr7300_measurePopcornNoiseCt(session, 10), 0);
    EXPECT_THAT(1.0 * std::get<0>(read(tkr7300_popcornNoiseCt_Q)), near(10 * 2e-5 * 2.5e6));
}

TEST_F(CapiNoise, TheDualCounterHearsNothingOnAnErasedTrackThatHeldDataUpToTheIndex) {
    ASSERT_STATUS(tkr7300_popcornNoiseCtWritePatternConfig(session, tkr7300_PATTERN_ERASE), 0);
    const auto spikesAfter = [&](auto erase, auto... arguments) {
        EXPECT_STATUS(tkr7300_BER_write(session, 0), 0);
        EXPECT_STATUS(erase(session, arguments...), 0);
        EXPECT_STATUS(tkr7300_measurePopcornNoiseCt(session, 1000), 0) << nextError().text;
        return read(tkr7300_popcornNoiseCt_Q);
    };
    EXPECT_THAT(spikesAfter(tkr7300_erase, 0), FieldsAre(0, 0));
    EXPECT_THAT(spikesAfter(tkr7300_eraseBand, 1e-6, 0.25e-6), FieldsAre(0, 0));
}

TEST_F(CapiNoise, SpikesAreTakenByTheCalibrationThatIsInForce) {
    constexpr double kSpike = 2e-4;
    platform::writeRegDouble(std::string(platform::kProductKey) + "Calibration", "coef", -1e-4);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    ASSERT_STATUS(tkr7300_erase(session, 0), 0);
    ASSERT_STATUS(tkr7300_systemCalEnable(session, 0), 0);
    giveHead({.everyWrites = 10, .popcornVolts = kSpike});

    std::int32_t sections = 0;
    List levels(256);
    std::vector<std::int32_t> counts(256);
    ASSERT_STATUS(tkr7300_execHistSample(session, 100, 0, 1e-5, 0, 1e-6, 4 * kSpike, 0, 0, &sections), 0);
    ASSERT_STATUS(tkr7300_histSample_Q(session, levels.data(), counts.data()), 0);
    EXPECT_THAT(levels.at(std::ranges::find(counts, 10) - counts.begin()), near(kSpike, 0.02));

    ASSERT_STATUS(tkr7300_popcornNoiseCtWritePatternConfig(session, tkr7300_PATTERN_ERASE), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseCtConfig(session, 1.04 * kSpike, -kSpike, 1e-5, 1e-7, 1e-6), 0);
    ASSERT_STATUS(tkr7300_measurePopcornNoiseCt(session, 100), 0);
    EXPECT_THAT(read(tkr7300_popcornNoiseCt_Q), FieldsAre(0, 0));
}

TEST_F(CapiNoise, PopcornTimesAreHeldAgainstTheRevolutionWhenTheyRun) {
    std::int32_t histogram = 0, counter = 0, count = 0;
    ASSERT_STATUS(tkr7300_setupPopcornNoise(session, 3, &histogram), 0);
    ASSERT_STATUS(tkr7300_setupPopcornNoiseCt(session, 3, &counter), 0);
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 6000), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 0, 0.005, 0.002, 0.002), 0);
    ASSERT_STATUS(tkr7300_measure(session, histogram), 0) << nextError().text;
    EXPECT_EQ(read(tkr7300_popcornNoise_Q), 3);

    ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 0, 0.005, 0.002, 0.00295), 0);
    EXPECT_ERROR(tkr7300_measure(session, histogram), 0x80001003, "Total Time");
    EXPECT_ERROR(tkr7300_popcornNoise_Q(session, &count), 0x80001005, "");
    ASSERT_STATUS(tkr7300_popcornNoiseCtConfig(session, 1e-4, -1e-4, 0.005, 0.002, 0.00295), 0);
    EXPECT_ERROR(tkr7300_measure(session, counter), 0x80001003, "Total Time");
}

TEST_F(CapiNoise, StabilityFindsTheSectorsAndRevolutionsOfTheUpsettingWrites) {
    const double good = writtenTaa(), bad = good / 2;
    ASSERT_STATUS(tkr7300_stabilitySequenceConfig(session, 2), 0);
    giveHead({.everyWrites = 4, .signalFactor = 0.5});
    ASSERT_STATUS(tkr7300_measureStability(session, 1, 2, 3), 0) << nextError().text;
    EXPECT_THAT(array(3, tkr7300_stabilityData_Q, 0, 1), Each(near(good)));
    EXPECT_THAT(array(3, tkr7300_stabilityData_Q, 1, 1), ElementsAre(near(good), near(bad), near(good)));
    EXPECT_THAT(statistics(tkr7300_stability_Q, 1, 1),
                ElementsAre(near(good * 5 / 6), near(bad), near(good), near(bad / std::sqrt(3), 0.02)));
    EXPECT_THAT(statistics(tkr7300_stabilityStatistic_Q, 1)[0], near(good * 11 / 12));

    double values[4] = {1, 1, 1, 1};
    EXPECT_ERROR(tkr7300_stabilityData_Q(session, 0, 5, values), 0x80001003, "dataType");
    EXPECT_ERROR(tkr7300_stability_Q(session, 2, 1, values, values + 1, values + 2, values + 3), 0x80001003,
                 "segment_no");
    EXPECT_THAT(values, Each(0));
}

TEST_F(CapiNoise, AFlawlessHeadIsStableUpToTheLastSectorOfAFreshTrack) {
    const auto steady = ElementsAre(near(kTrackVolts), near(kTrackVolts), near(kTrackVolts), _);
    std::int32_t track = 1000;
    for (const std::int16_t sectors : {10, 16, 32}) {
        ASSERT_STATUS(tkr7300_track(session, track += 100), 0);
        ASSERT_STATUS(tkr7300_measureStability(session, 1, sectors, 2), 0) << nextError().text;
        EXPECT_THAT(statistics(tkr7300_stabilityStatistic_Q, 1), steady) << sectors;
    }
    ASSERT_STATUS(tkr7300_track(session, track + 100), 0);
    ASSERT_STATUS(tkr7300_measureStabilityAbs(session, 1, 2e-5, 1e-5, 4e-5, 120), 0) << nextError().text;
    EXPECT_THAT(statistics(tkr7300_stabilityAbsStatistic_Q, 1), steady);
}

TEST_F(CapiNoise, StabilityReadsTheTrackBehindWhatItWrites) {
    ASSERT_STATUS(tkr7300_measureNarrowBandTaa(session, 0, 1), 0);
    const double level = value(tkr7300_narrowBandTaa_Q);
    ASSERT_STATUS(tkr7300_erase(session, 0), 0);
    ASSERT_STATUS(tkr7300_stabilityWritePatternConfig(session, 101), 0);
    ASSERT_STATUS(tkr7300_stabilityAbsWritePatternConfig(session, 101), 0);

    ASSERT_STATUS(tkr7300_measureStability(session, 5, 1, 2), 0) << nextError().text;
    EXPECT_THAT(array(2, tkr7300_stabilityData_Q, 0, 15), Each(near(level)));
    ASSERT_STATUS(tkr7300_measureStabilityAbs(session, 5, 0.002, 0.001, 0.001, 2), 0) << nextError().text;
    EXPECT_THAT(array(2, tkr7300_stabilityAbsData_Q, 0, 15), Each(near(level)));

    // The beginning of the turn has been erased.
    ASSERT_STATUS(tkr7300_stabilityAbsSequenceConfig(session, 2), 0);
    ASSERT_STATUS(tkr7300_measureStabilityAbs(session, 5, 1e-4, 0, 0.001, 1), 0);
    EXPECT_LT(value(tkr7300_stabilityAbsData_Q, 0, 15), level / 100);
}

TEST_F(CapiNoise, AbsoluteStabilitySpreadsAllItsReadsOverTheSectorsThatFit) {
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 6000), 0);
    const struct {
        double time; // of the write, the delay and the read each
        std::int16_t count, sectors;
    } cases[] = {{5e-6, 1000, 50}, {5e-6, 80, 40}, {5e-6, 997, 1}, {1e-3, 12, 3}, {3e-3, 4, 1}};
    for (const auto& [time, count, sectors] : cases) {
        ASSERT_STATUS(tkr7300_measureStabilityAbs(session, 2, time, time, time, count), 0) << count << nextError().text;
        EXPECT_THAT(read(tkr7300_stabilityAbsDataSize_Q), FieldsAre(sectors, count / sectors));
        EXPECT_THAT(array(count / sectors, tkr7300_stabilityAbsData_Q, sectors - 1, 5), Each(near(2e-9)));
    }
    EXPECT_THAT(statistics(tkr7300_stabilityAbs_Q, 0, 6)[0], near(1.94e-9));
    EXPECT_THAT(statistics(tkr7300_stabilityAbsStatistic_Q, 7)[0], near(2.06e-9));
    EXPECT_STATUS(tkr7300_measureStabilityAbs(session, 1, 0.004, 0.004, 0.004, 1), 0x80001003);
}

TEST_F(CapiNoise, BaselinePoppingShowsTheStimulusThatUpsetsTheHead) {
    ASSERT_STATUS(tkr7300_baselinePoppingConfig(session, 1.234e6), 0);
    giveHead({.aboveSenseAmperes = 0.006, .noiseFactor = 3});
    const double currents[] = {0.002, 0.008, 0.005};
    ASSERT_STATUS(tkr7300_measureBaselinePopping(session, 3, currents), 0) << nextError().text;
    const List ratios = array(3, tkr7300_baselinePoppingData_Q);
    EXPECT_THAT(ratios, ElementsAre(near(1), near(3), near(1)));
    EXPECT_EQ(value(tkr7300_baselinePoppingMax_Q), ratios[1]);
}

TEST_F(CapiNoise, ShnrSetsTheLevelAfterAWriteAgainstThatWithout) {
    ASSERT_STATUS(tkr7300_shnrConfig(session, 1.234e6, 0.001, 0, 0.0008), 0);
    ASSERT_STATUS(tkr7300_shnrWriteCurrentConfig(session, 0.02), 0);
    const double currents[] = {0.008, 0.004}, offsets[] = {-1e-6, 0, 1e-6};
    // The first current upsets the head by itself. Of the 12 writes, the 9th is the first at the second current's
    // second offset.
    giveHead({.everyWrites = 9, .aboveSenseAmperes = 0.006, .noiseFactor = 3});
    ASSERT_STATUS(tkr7300_measureShnr(session, 2, currents, 3, offsets, 2), 0) << nextError().text;
    EXPECT_THAT(read(tkr7300_shnr_Q), FieldsAre(near(2 * kNarrowNoise), near(kNarrowNoise), near(6.02)));

    double levels[3], reference = 0, decibels[3];
    const auto level = testing::DoubleNear(0, 0.05);
    ASSERT_STATUS(tkr7300_shnrData_Q(session, 0, levels, &reference, decibels), 0);
    EXPECT_THAT(reference, near(3 * kNarrowNoise));
    EXPECT_THAT(decibels, Each(level));
    ASSERT_STATUS(tkr7300_shnrData_Q(session, 1, levels, &reference, decibels), 0);
    EXPECT_THAT(levels, ElementsAre(near(kNarrowNoise), near(2 * kNarrowNoise), near(kNarrowNoise)));
    EXPECT_THAT(decibels, ElementsAre(level, near(6.02), level));
    EXPECT_ERROR(tkr7300_shnrData_Q(session, 2, levels, &reference, decibels), 0x80001003, "ib_index");
}

TEST_F(CapiNoise, ShnrListensAtEachOffset) {
    ASSERT_STATUS(tkr7300_measureNarrowBandTaa(session, 0, 1), 0);
    ASSERT_STATUS(tkr7300_shnrConfig(session, read(tkr7300_narrowBandTaaFrequency_Q), 0.001, 0, 0.0008), 0);
    const double currents[] = {0.002, 0.004}, offsets[] = {0, 4e-6};
    ASSERT_STATUS(tkr7300_measureShnr(session, 2, currents, 2, offsets, 2), 0) << nextError().text;
    double levels[2], reference = 0, decibels[2];
    ASSERT_STATUS(tkr7300_shnrData_Q(session, 1, levels, &reference, decibels), 0);
    EXPECT_GT(reference, 100 * kNarrowNoise);
    EXPECT_THAT(levels, ElementsAre(near(reference), near(kNarrowNoise)));
}

TEST_F(CapiNoise, AnShnrSetUpKeepsItsReferencesWhileAMicroTrackIsMade) {
    const double current = 0.005, offset = 0;
    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupShnr(session, 1, &current, 1, &offset, 1, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    const auto results = read(tkr7300_shnr_Q);
    ASSERT_STATUS(tkr7300_microTrackConfig(session, 0.3e-6, 0.1e-6, 0.9), 0);
    ASSERT_STATUS(tkr7300_createMicroTrack(session), 0);
    EXPECT_EQ(read(tkr7300_shnr_Q), results);
}

TEST_F(CapiNoise, TheLargestMeasurementsFitIntoTheInstruments) {
    const List currents(101, 0.005), offsets(10, 0);
    EXPECT_STATUS(tkr7300_measureShnr(session, 10, currents.data(), 10, offsets.data(), 5), 0) << nextError().text;
    EXPECT_STATUS(tkr7300_measureShnr(session, 10, currents.data(), 1, offsets.data(), 50), 0) << nextError().text;
    EXPECT_STATUS(tkr7300_measureBaselinePopping(session, 101, currents.data()), 0) << nextError().text;
    EXPECT_STATUS(tkr7300_measureStability(session, 1, 10, 100), 0) << nextError().text;
    EXPECT_STATUS(tkr7300_measurePopcornNoise(session, 1000000), 0) << nextError().text;
}

TEST_F(CapiNoise, ArgumentsAreRefusedByName) {
    const List currents(102, 0.005), offsets(102, 0), tooMuch{1};
    const double *ib = currents.data(), *at = offsets.data();
#define EXPECT_REFUSED(name, call) EXPECT_ERROR(tkr7300_measure##call, 0x80001003, name)
    EXPECT_REFUSED("ave", Snr(session, 0));
    EXPECT_REFUSED("ave", Snr(session, 51));
    EXPECT_REFUSED("counts", PopcornNoise(session, 1000001));
    EXPECT_REFUSED("counts", PopcornNoiseCt(session, 0));
    EXPECT_REFUSED("", Stability(session, 3, 0, 0));
    EXPECT_REFUSED("segment", Stability(session, 5, 2, 1));
    EXPECT_REFUSED("segment", Stability(session, 1, 81, 1));
    EXPECT_REFUSED("rev", Stability(session, 1, 1, 101));
    EXPECT_REFUSED("total count", Stability(session, 1, 80, 13));
    EXPECT_REFUSED("", StabilityAbs(session, 4, 0, 0, 0, 0));
    EXPECT_REFUSED("writeTime", StabilityAbs(session, 1, 9e-7, 0, 1e-3, 1));
    EXPECT_REFUSED("delay", StabilityAbs(session, 1, 1e-3, NAN, 1e-3, 1));
    EXPECT_REFUSED("readTime", StabilityAbs(session, 5, 1e-3, 0, 7e-4, 1));
    EXPECT_REFUSED("counts", StabilityAbs(session, 5, 1e-3, 0, 1e-3, 101));
    EXPECT_REFUSED("points", BaselinePopping(session, 102, ib));
    EXPECT_REFUSED("ib[]", BaselinePopping(session, 1, tooMuch.data()));
    EXPECT_REFUSED("offtrk_pos_points", Shnr(session, 0, ib, 102, at, 0));
    EXPECT_REFUSED("offtrk_pos[]", Shnr(session, 0, ib, 1, tooMuch.data(), 0));
    EXPECT_REFUSED("ib_points", Shnr(session, 0, ib, 1, at, 0));
    EXPECT_REFUSED("ib[]", Shnr(session, 1, tooMuch.data(), 1, at, 0));
    EXPECT_REFUSED("aveerage", Shnr(session, 1, ib, 1, at, 51));
    EXPECT_REFUSED("total counts", Shnr(session, 10, ib, 10, at, 6));
}

} // namespace
} // namespace test
