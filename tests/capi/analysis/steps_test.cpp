// What the bench can't show of sweeps and noise measurements, on a core that answers what the test says: exact numbers,
// the statuses of points, and the settings that are handed down.
#include "tests/capi/channel/playing_core.h"

#include <cstring>
#include <deque>

namespace test {
namespace {

using testing::ElementsAre;

class SweepingCore : public PlayingCore {
public:
    using PlayingCore::PlayingCore;

    void channelBitRateRangeQ(double* low, double* high) override { *low = 1e7, *high = 1e9; }
    void spindleSpeed_Q(int32_t* rpm) override { *rpm = 6000; }
    void selectPatternQ(int16_t* number) override { *number = 3; }
    void patternDataQ(int16_t, int16_t, int32_t* bits, char* text) override {
        *bits = 10;
        std::strcpy(text, "1000000000");
    }
    void waveAverageQ(int32_t* periods) override { *periods = 3; }
    void eraseTypeQ(int16_t* type) override { *type = 2; }
    void writeDataPolarityModeSupportQ(int16_t, uint16_t* supported) override { *supported = 1; }
    void senseCurrentPolarityModeSupportQ(int16_t, uint16_t* supported) override { *supported = 1; }

    void measurementMode(int16_t mode) override { rangeMode = mode; }
    void measurementModeQ(int16_t* mode) override { *mode = rangeMode; }
    void inputRange(double volts) override { range = volts; }
    void inputRangeQ(double* volts) override { *volts = range; }
    void waveOverSampleRateQ(int32_t* samples) override { *samples = 4; }
    void executeSequence(uint32_t sequence, uint16_t wait) override {
        if (--runsUntilOneHangs == 0) return ScriptedCore::executeSequence(sequence, wait);
        PlayingCore::executeSequence(sequence, wait);
    }

    int16_t rangeMode = 0;
    double range = 0.1;
    int runsUntilOneHangs = 0;
};

class CapiAnalysisSteps : public PlayingSession<SweepingCore> {
protected:
    void willRead(std::deque<PlayingCore::Reading> readings) {
        player->onRead = [readings](const PlayingCore::Place&) mutable {
            const PlayingCore::Reading next = readings.at(0);
            readings.pop_front();
            return next;
        };
    }

    const double rates[3] = {300e6, 100e6, 200e6};
    double values[3] = {};
};

TEST_F(CapiAnalysisSteps, D50IsInterpolatedBetweenTheRatesAboveThePeak) {
    willRead({{{0.1, 0.1}}, {{0.5, 0.5}}, {{0.4, 0.4}}});
    ASSERT_STATUS(tkr7300_measureRollOff(session, 1, 3, rates), 0);
    ASSERT_STATUS(tkr7300_calculateD50_Q(session, 1, values), 0);
    EXPECT_DOUBLE_EQ(values[0], 250e6);
}

TEST_F(CapiAnalysisSteps, TheStatusOfAPointOutlivesTheRunsOfThoseAfterIt) {
    willRead({{{-20}, 0x80001107}, {{-40}, 0x1120}, {{-20}}});
    ASSERT_STATUS(tkr7300_measureRollOff(session, 5, 3, rates), 0);
    EXPECT_STATUS(tkr7300_rollOffData_Q(session, 15, values), 0x80001107);
    EXPECT_THAT(values, testing::Pointwise(testing::DoubleNear(1e-10), {0.0223606798, 0.00223606798, 0.0223606798}));
}

TEST_F(CapiAnalysisSteps, ASweepThatBreaksOffHasNoPoints) {
    std::int32_t handle = 0;
    ASSERT_STATUS(tkr7300_setupRollOff(session, 5, 3, rates, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    player->onRun = [runs = 0](const std::string&) mutable {
        if (++runs == 2) fail(0x80001100);
    };
    EXPECT_STATUS(tkr7300_measure(session, handle), 0x80001100);
    EXPECT_STATUS(tkr7300_rollOffData_Q(session, 15, values), 0x80001005);
}

// The bench's oscilloscope always fills its memory, so it would forgive a record that was asked for too short.
TEST_F(CapiAnalysisSteps, AWaveformAsksForOnePeriodMoreThanItAverages) {
    player->onRun = [](const std::string&) { fail(0x80001100); };
    EXPECT_STATUS(tkr7300_measureWave(session, 2), 0x80001100);
    // Four periods of 20 bits, in three parts.
    EXPECT_THAT(takeCalls("seqConfig"), testing::Contains(testing::StartsWith("seqConfig(0, 3, 27,")));
}

TEST_F(CapiAnalysisSteps, ASignalToNoiseRunThatIsAbortedInItsNoisePutsTheInputRangeBack) {
    ASSERT_STATUS(tkr7300_executionMode(session, 0), 0);
    player->runsUntilOneHangs = 3; // after the signal and the erasure
    ASSERT_STATUS(tkr7300_measureSnr(session, 2), 0);
    script->sequenceStarted.acquire();
    EXPECT_EQ(player->rangeMode, 1);
    EXPECT_DOUBLE_EQ(player->range, 2.01e-4);

    ASSERT_STATUS(tkr7300_abort(session), 0);
    EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0xBFFF0030);
    EXPECT_EQ(player->rangeMode, 0);
    EXPECT_EQ(player->range, 0.1);
    EXPECT_STATUS(tkr7300_snrData_Q(session, values), 0x80001005);
}

TEST_F(CapiAnalysisSteps, ATripleTrackAnswersWithTheErrorOfItsPart) {
    double width = 0, peak = 0, other = 0;
    const auto results = [&] {
        return tkr7300_tripleTrack_Q(session, 1, 0, &width, &other, &other, &peak, &other, &other, &other);
    };
    // An overflow leaves no flanks.
    player->onRead = [](const PlayingCore::Place&) { return PlayingCore::Reading{{0.5, 0.5}, 0x80001107}; };
    ASSERT_STATUS(tkr7300_measureTripleTrack(session, 1, 1, -1e-6, 1e-6, 21), 0);
    EXPECT_STATUS(results(), 0x80001107);

    player->onRead = [](const PlayingCore::Place& at) {
        return PlayingCore::Reading{{1 - std::abs(at.micrometres), 0}};
    };
    player->onRun = [runs = 0](const std::string&) mutable {
        if (++runs == 2) fail(0x80001100);
    };
    EXPECT_STATUS(tkr7300_measureTripleTrack(session, 1, 1, -1e-6, 1e-6, 21), 0x80001100);
    EXPECT_STATUS(results(), 0x80001100);
    EXPECT_NEAR(width, 1e-6, 1e-12) << "of the part before";
    EXPECT_EQ(peak, 1);
}

TEST_F(CapiAnalysisSteps, PopcornNoiseNamesItsPatternToTheCore) {
    ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 1e-4, 0.001, 0.002, 0.003), 0);
    ASSERT_STATUS(tkr7300_popcornNoiseWriteModeConfig(session, 1), 0);
    for (const auto& [pattern, named] : {std::pair{-1, "3"}, {101, "104"}, {102, "102"}, {20, "20"}}) {
        ASSERT_STATUS(tkr7300_popcornNoiseWritePatternConfig(session, static_cast<std::int16_t>(pattern)), 0);
        ASSERT_STATUS(tkr7300_measurePopcornNoise(session, 7), 0);
        EXPECT_THAT(takeCalls("exec"), ElementsAre(std::string("execHistSample(7, ") + named +
                                                   ", 0, 0.001, 0.002, 0.003, 0.0008, 1, 2, *, 1)"));
    }
}

TEST_F(CapiAnalysisSteps, EachStabilityHasPolarityModesOfItsOwn) {
    ASSERT_STATUS(tkr7300_stabilityConfig(session, 1, 0.4, 0.4), 0);
    ASSERT_STATUS(tkr7300_stabilityAbsWriteModeConfig(session, 1), 0);
    const auto item = [](const char* numbers) { return testing::StartsWith(std::string("seqConfig(0, ") + numbers); };
    ASSERT_STATUS(tkr7300_measureStability(session, 1, 1, 1), 0);
    EXPECT_THAT(takeCalls("seqConfig"), ElementsAre(item("4, 1,"), item("24, 0,")));
    ASSERT_STATUS(tkr7300_measureStabilityAbs(session, 1, 1e-3, 0, 1e-3, 1), 0);
    EXPECT_THAT(takeCalls("seqConfig"), ElementsAre(item("4, 2,"), item("24, 1,")));
}

} // namespace
} // namespace test
