// Each measurement has two forms. What the one that runs at once gives is tested with its subject; here the one that is
// set up must do the same. The rig's noise is the same in every run, so two sessions can be compared.
#include "rig/instrument.h"
#include "tests/capi/answers.h"
#include "tests/capi/channel/bench.h"

#include <cstdio>
#include <functional>

namespace test {
namespace {

struct Forms {
    const char* name;
    std::function<std::int32_t(std::uint32_t)> measure;
    std::function<std::int32_t(std::uint32_t, std::int32_t*)> setup;
    std::function<Values(std::uint32_t)> results; // without any, the disk is looked at
};

constexpr std::size_t kMostValues = 801;
constexpr double kOffsets[] = {-0.3e-6, 0.1e-6, 0.2e-6}, kDistances[] = {1e-6, 0.6e-6, 0.5e-6};
constexpr double kCurrents[] = {0.004, 0.008, 0.006}, kBitRates[] = {1e8, 4e8, 2e8}, kDelays[] = {-1e-9, 0, 1e-9};
constexpr std::int32_t kAddresses[] = {0x10, 0x11}, kMsbs[] = {3, 2}, kLsbs[] = {0, 1}, kFields[] = {6, 1, 9, 2, 12, 3};

// clang-format off
#define FORMS(measure, setup, results, ...) \
    {#setup, [](std::uint32_t s) { return tkr7300_##measure(s, __VA_ARGS__); }, \
     [](std::uint32_t s, std::int32_t* handle) { return tkr7300_##setup(s, __VA_ARGS__, handle); }, results}
#define BOTH(Name, results, ...) FORMS(measure##Name, setup##Name, results, __VA_ARGS__)
#define BER(Name, results, ...) FORMS(BER_measure##Name, BER_setup##Name, results, __VA_ARGS__)
#define ASK(query, ...) \
    [](std::uint32_t s) { return answersOf(tkr7300_##query##_Q, s, kMostValues __VA_OPT__(,) __VA_ARGS__); }

// No two arguments of a row are equal, so none can take the place of another unseen.
const Forms kForms[] = {
    FORMS(writeMultiple, setupWriteMultiple, nullptr, 0.4e-6, 3),
    FORMS(eraseMultiple, setupEraseMultiple, nullptr, 0.5e-6, 2),
    FORMS(writeBurst, setupWriteBurst, nullptr, 16, -0.2e-6),
    FORMS(eraseBand, setupEraseBand, nullptr, 0.6e-6, 0.2e-6),
    FORMS(writeMultiplePositionControl, setupWriteMultiplePositionControl, nullptr, 0.1e-6, 5, 2),
    FORMS(eraseMultiplePositionControl, setupEraseMultiplePositionControl, nullptr, -0.1e-6, 7, 3),
    FORMS(eraseBandEx, setupEraseBandEx, nullptr, 0.9e-6, -0.3e-6, 0.4e-6),

    BOTH(Taa, ASK(taaData, 1), 1, 2),
    BOTH(Pw, ASK(pwData, 5), 1, 2),
    BOTH(Baseline, ASK(baselineData, 10), 1, 2),
    BOTH(Parametric, ASK(parametricLfTaaData, 1), 2),
    BOTH(AbsolutePolarity, ASK(absolutePolarityTribitTaaData, 1), 2),
    BOTH(Wave, ASK(waveTaa), 1),
    BOTH(Spectrum, ASK(spectrumDataAll), 1, 2),
    BOTH(SpectrumOptSa, ASK(spectrumOptSaDataAll), 1, 2),
    BOTH(SpectralSnr, ASK(spectralSnr), 1),
    BOTH(SpectralSnrOptSa, ASK(spectralSnrOptSa), 1),

    BOTH(Snr, ASK(snrData), 2),
    BOTH(Stability, ASK(stabilityData, 3, 1), 1, 4, 2),
    BOTH(StabilityAbs, ASK(stabilityAbsData, 0, 1), 1, 2e-3, 1e-3, 3e-3, 4),
    BOTH(BaselinePopping, ASK(baselinePoppingData), 3, kCurrents),
    BOTH(Shnr, ASK(shnrData, 1), 2, kCurrents, 3, kOffsets, 4),

    BOTH(WriteCurrentSweep, ASK(writeCurrentSweepData, 1), 1, 3, kCurrents),
    BOTH(SenseStimulusSweep, ASK(senseStimulusSweepData, 1), 1, 3, kCurrents),
    BOTH(SenseCurrentSweep, ASK(senseCurrentSweepData, 1), 1, 3, kCurrents),
    BOTH(ChannelBitRateSweep, ASK(channelBitRateSweepData, 1), 1, 3, kBitRates),
    BOTH(ChannelBitRateSweepOptSa, ASK(channelBitRateSweepOptSaData, 15), 5, 3, kBitRates),
    BOTH(RollOff, ASK(rollOffData, 1), 1, 3, kBitRates),
    BOTH(RollOffOptSa, ASK(rollOffOptSaData, 15), 5, 3, kBitRates),
    BOTH(PrecompSweep, ASK(precompSweepData, 14), 4, 3, kDelays),

    BOTH(TrackProfile, ASK(trackProfileData, 3, 15), 1, 2, 5, 3, kOffsets),
    BOTH(TrackProfilePositionControl, ASK(trackProfilePositionControlMarkData, 3, 101), 0, 2, 5, 3, kOffsets, 1),
    BOTH(MicroTrackProfile, ASK(microTrackProfileData, 1), 0, 1, 2, 0.4e-6, 3, kOffsets),
    BOTH(TripleTrack, ASK(tripleTrackProfile, 1, 2), 0, 1, 1e-6, -0.9e-6, 21),
    BOTH(TripleTrackPositionControl, ASK(tripleTrackPositionControlMarkData, 101, 2), 0, 5, 1e-6, -0.9e-6, 21, 1),
    BOTH(SnrTripleTrack, ASK(snrTripleTrackProfile, 1, 2), 0, 1, 1e-6, -0.9e-6, 21),
    BOTH(SnrTripleTrackNs, ASK(snrTripleTrackNsProfile, 1, 2), 0, 1, 1e-6, -0.9e-6, 21),

    FORMS(BER_writeMultiple, BER_setupWriteMultiple, nullptr, 0.3e-6, 2),
    BER(Ber, ASK(BER_berDataEx), 1, 2),
    BER(ChannelQuality, ASK(BER_channelQuality), 1),
    BER(TrackProfile, ASK(BER_trackProfileData, 16), 1, 11, 3, 0.5e-6, 2),
    BER(747, ASK(BER_747Data), 3, kDistances),
    BER(ChannelIcRegisterSweep, ASK(BER_channelIcRegisterSweepData), 1, 0x10, 3, 0, 5, kFields),
    BER(ChannelIcMultipleRegisterSweep, ASK(BER_channelIcMultipleRegisterSweepData), 1, 2, kAddresses, kMsbs, kLsbs, 3,
        kFields),
    BER(AdjacentTrackSqueeze, ASK(BER_adjacentTrackSqueezeData), 2, 32, 0.7e-6, 1, 33, 3, kDistances, 4),

    // These write until the computer stops them, so what they leave on the disk is not the same in every run.
    BOTH(PopcornNoise, ASK(popcornNoiseHistogram), 30),
    BOTH(PopcornNoiseCt, ASK(popcornNoiseCt), 30),
};
// clang-format on

class CapiSetups : public ChannelBench {
protected:
    struct Outcome {
        std::vector<std::string> lists, starts; // of the data generator: its gates and patterns, its numbers of writes
        Values results;
    };

    std::vector<Outcome> runAll(bool asSetups) {
        prepareChannel();
        EXPECT_STATUS(tkr7300_BER_berMeasByteCount(session, 1e6), 0);
        EXPECT_STATUS(tkr7300_BER_747Config(session, kOtherData, 2.5e-6, kOtherData, 11, 1e-6, 1), 0);
        EXPECT_STATUS(tkr7300_positionControlMarkPitch(session, 0.3e-6), 0);
        EXPECT_STATUS(tkr7300_burstGateConfig(session, 0, 1e-4), 0);
        const auto generator = rig::instrument(kDataGenerator);
        std::vector<Outcome> outcomes;
        for (const Forms& forms : kForms) {
            SCOPED_TRACE(forms.name);
            std::int32_t handle = 0;
            generator->startLog();
            if (asSetups) {
                EXPECT_STATUS(forms.setup(session, &handle), 0) << nextError().text;
            }
            EXPECT_STATUS(asSetups ? tkr7300_measure(session, handle) : forms.measure(session), 0) << nextError().text;
            outcomes.push_back({generator->log("dsp 511 "), generator->log("dsp 1070 "),
                                forms.results ? forms.results(session) : acrossTheTrack()});
            EXPECT_STATUS(tkr7300_releaseSetupAll(session), 0);
        }
        return outcomes;
    }

    Values acrossTheTrack() const {
        EXPECT_STATUS(tkr7300_measureTrackProfile(session, 2, 1, 1, 3, kOffsets), 0) << nextError().text;
        return array(3, tkr7300_trackProfileData_Q, 1, 1);
    }
};

TEST_F(CapiSetups, EachDoesWhatItsMeasurementDoes) {
    const std::vector<Outcome> atOnce = runAll(false);
    ASSERT_STATUS(tkr7300_close(session, statuses), 0);
    ASSERT_NO_FATAL_FAILURE(MeasuringSession::SetUp());
    const std::vector<Outcome> setUp = runAll(true);
    for (std::size_t row = 0; row < std::size(kForms); ++row) {
        SCOPED_TRACE(kForms[row].name);
        ASSERT_EQ(setUp[row].lists, atOnce[row].lists);
        ASSERT_EQ(setUp[row].starts, atOnce[row].starts);
        ASSERT_EQ(setUp[row].results, atOnce[row].results);
    }
}

TEST_F(CapiSetups, OnePrintsItsOwnSequence) {
    std::int32_t other = 0, handle = 0;
    ASSERT_STATUS(tkr7300_setupTaa(session, 2, 3, &other), 0);
    ASSERT_STATUS(tkr7300_setupTaa(session, 2, 7, &handle), 0);
    std::FILE* file = std::tmpfile();
    EXPECT_STATUS(tkr7300_printTestHndl(session, fileno(file), handle), 0);
    std::rewind(file);
    char text[4096] = "";
    EXPECT_GT(std::fread(text, 1, sizeof text - 1, file), 0U);
    std::fclose(file);
    EXPECT_THAT(text, testing::HasSubstr(" loopCoun=7 "));
}

} // namespace
} // namespace test
