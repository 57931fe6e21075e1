// Sweeps and roll-offs on the simulated bench.
#include "tests/capi/measuring.h"

#include <numbers>

namespace test {
namespace {

using testing::ElementsAre;
using List = std::vector<double>;

struct Sweep {
    const char* name;
    decltype(&tkr7300_measureRollOff) measure;
    decltype(&tkr7300_setupRollOff) setup;
    decltype(&tkr7300_rollOffData_Q) data;
};
#define SWEEP(Name, name)                                                                                              \
    Sweep { #Name, tkr7300_measure##Name, tkr7300_setup##Name, tkr7300_##name##Data_Q }
const Sweep kWriteCurrent = SWEEP(WriteCurrentSweep, writeCurrentSweep);
const Sweep kStimulus = SWEEP(SenseStimulusSweep, senseStimulusSweep);
const Sweep kSenseCurrent = SWEEP(SenseCurrentSweep, senseCurrentSweep);
const Sweep kBitRate = SWEEP(ChannelBitRateSweep, channelBitRateSweep);
const Sweep kBitRateOptSa = SWEEP(ChannelBitRateSweepOptSa, channelBitRateSweepOptSa);
const Sweep kRollOff = SWEEP(RollOff, rollOff);
const Sweep kRollOffOptSa = SWEEP(RollOffOptSa, rollOffOptSa);
const Sweep kPrecomp = SWEEP(PrecompSweep, precompSweep);

class CapiSweep : public MeasuringSession {
protected:
    std::int32_t start(const Sweep& sweep, std::int16_t measFunc, const List& list) const {
        return sweep.measure(session, measFunc, static_cast<std::int16_t>(list.size()), list.data());
    }
    List measured(const Sweep& sweep, std::int16_t measFunc, const List& list) const {
        constexpr std::int16_t kFirstDataTypes[] = {0, 1, 5, 13, 14, 15};
        EXPECT_STATUS(start(sweep, measFunc, list), 0) << sweep.name << ' ' << measFunc << nextError().text;
        return array(list.size(), sweep.data, kFirstDataTypes[measFunc]);
    }
};

/// What the bench's head gives of a transition in each bit, written with 20 mA: peak to peak, and its first harmonic.
double crowdingAt(double bitRate) { return std::numbers::pi / 2 * 2e-9 * bitRate; }
double peakToPeakAt(double bitRate) { return 0.865e-3 * crowdingAt(bitRate) / std::sinh(crowdingAt(bitRate)); }
double rmsAt(double bitRate) { return 0.865e-3 * crowdingAt(bitRate) * std::exp(-crowdingAt(bitRate)) / std::sqrt(2); }

TEST_F(CapiSweep, TheRollOffFallsAsThePulsesCrowdAndHasItsD50InAnyOrder) {
    const List rates{7.5e8, 4e6, 3e8, 6.5e8};
    const List amplitudes = measured(kRollOff, 1, rates);
    for (std::size_t i = 0; i < rates.size(); ++i)
        EXPECT_THAT(amplitudes[i], near(peakToPeakAt(rates[i]), 0.02)) << rates[i];
    EXPECT_THAT(value(tkr7300_calculateD50_Q, 1), near(6.94e8));

    double d50 = 0;
    EXPECT_ERROR(tkr7300_calculateD50_Q(session, 15, &d50), 0x80001003, "");
    EXPECT_ERROR(tkr7300_calculateD50OptSa_Q(session, 1, &d50), 0x80001005, "");
    measured(kRollOff, 1, {3e8, 1e8});
    EXPECT_ERROR(tkr7300_calculateD50_Q(session, 1, &d50), 0x80001007, "");
}

TEST_F(CapiSweep, ARollOffByLevelTunesEitherAnalyserToHalfOfEachRate) {
    for (const Sweep& sweep : {kRollOff, kRollOffOptSa})
        EXPECT_THAT(measured(sweep, 5, {3e8, 2e7, 1e8}),
                    ElementsAre(near(rmsAt(3e8), 0.02), near(rmsAt(2e7), 0.02), near(rmsAt(1e8), 0.02)))
            << sweep.name;
    // The largest value is that of the highest rate.
    double d50 = 0;
    EXPECT_ERROR(tkr7300_calculateD50OptSa_Q(session, 15, &d50), 0x80001007, "");
    EXPECT_ERROR(tkr7300_calculateD50_Q(session, 15, &d50), 0x80001005, "");
    measured(kRollOffOptSa, 5, {3.2e8, 8e8, 9e8});
    EXPECT_THAT(rmsAt(value(tkr7300_calculateD50OptSa_Q, 15)), near(rmsAt(3.2e8) / 2, 0.02));
}

TEST_F(CapiSweep, EachPointIsWhatTheSessionMeasuresWithThatSetting) {
    const struct {
        Sweep sweep;
        std::int32_t (*set)(std::uint32_t, double);
        List list; // the last value is the session's own
    } cases[] = {
        {kWriteCurrent, tkr7300_writeCurrent, {0.008, 0.02}},
        {kStimulus, tkr7300_senseCurrent, {0.002, 0.005}},
        {kBitRate, tkr7300_channelBitRate, {3e8, read(tkr7300_channelBitRate_Q)}},
    };
    const auto single = [&](std::int16_t measFunc) {
        switch (measFunc) {
        case 1:
            tkr7300_measureTaa(session, 0, 1);
            return value(tkr7300_taaData_Q, 1);
        case 2:
            tkr7300_measurePw(session, 0, 1);
            return value(tkr7300_pwData_Q, 5);
        case 3:
            tkr7300_measureOverwrite(session, 1);
            return value(tkr7300_overwrite_Q);
        case 4:
            tkr7300_measureNlts5th(session, 1);
            return value(tkr7300_nlts5th_Q);
        default:
            tkr7300_measureNarrowBandTaa(session, 0, 1);
            return value(tkr7300_narrowBandTaa_Q);
        }
    };
    for (const auto& [sweep, set, list] : cases)
        for (std::int16_t measFunc = 1; measFunc <= 5; ++measFunc) {
            const List swept = measured(sweep, measFunc, list);
            for (std::size_t i = 0; i < list.size(); ++i) {
                ASSERT_STATUS(set(session, list[i]), 0);
                EXPECT_THAT(swept[i], near(single(measFunc), 0.02)) << sweep.name << ' ' << measFunc << ' ' << list[i];
            }
        }
}

TEST_F(CapiSweep, OnlyTheFirstAnalyserKeepsToAFixedFrequency) {
    ASSERT_STATUS(tkr7300_selectPattern(session, 0), 0);
    ASSERT_STATUS(tkr7300_hfPattern(session, 1), 0);
    ASSERT_STATUS(tkr7300_narrowBandTaaFrequencyMode(session, 1), 0);
    ASSERT_STATUS(tkr7300_narrowBandTaaFrequency(session, 5e7), 0);
    EXPECT_THAT(measured(kBitRate, 5, {1e8, 2e8}), ElementsAre(near(rmsAt(1e8), 0.02), testing::Lt(1e-6)));
    EXPECT_THAT(measured(kBitRateOptSa, 5, {1e8, 2e8}), ElementsAre(near(rmsAt(1e8), 0.02), near(rmsAt(2e8), 0.02)));
}

// The bench's head writes a transition 50 ps early, and its data generator can't make up for that.
TEST_F(CapiSweep, ThePrecompensationSweepIsFlat) {
    const double shift = 5e-11 * read(tkr7300_channelBitRate_Q);
    EXPECT_THAT(measured(kPrecomp, 4, {-1.9e-9, 0, 1.9e-9}), testing::Each(near(shift, 0.1)));
}

TEST_F(CapiSweep, ArgumentsAreRefusedByName) {
    const struct {
        Sweep sweep;
        std::int16_t measFunc;
        List list;
        const char* description;
    } cases[] = {
        {kWriteCurrent, 0, {0.02}, ""},
        {kWriteCurrent, 6, {0.02}, ""},
        {kRollOff, 2, {1e8}, ""},
        {kBitRateOptSa, 1, {1e8}, ""},
        {kRollOffOptSa, 1, {1e8}, ""},
        {kPrecomp, 1, {0}, ""},
        {kWriteCurrent, 1, List(102, 0.02), "points"},
        {kWriteCurrent, 1, {0.02, 1}, "sweep list[]"},
        {kStimulus, 1, {1}, "sweep list[]"},
        {kBitRate, 1, {4e6}, "sweep list[]"},
        {kRollOff, 1, {3999999}, "sweep list[]"},
        {kRollOff, 1, {NAN}, "sweep list[]"},
        {kPrecomp, 4, {2e-9}, "sweep list[]"},
    };
    for (const auto& [sweep, measFunc, list, description] : cases) {
        SCOPED_TRACE(sweep.name);
        EXPECT_ERROR(start(sweep, measFunc, list), 0x80001003, description);
    }
}

TEST_F(CapiSweep, TheLongestListFitsIntoTheInstruments) {
    EXPECT_THAT(measured(kWriteCurrent, 3, List(101, 0.02)), testing::Each(testing::Lt(-10)));
    EXPECT_THAT(measured(kWriteCurrent, 4, List(101, 0.02)), testing::Each(testing::Gt(0)));
}

TEST_F(CapiSweep, ASetUpKeepsItsListAndItsUnit) {
    List currents{0.002, 0.004};
    std::int32_t handle = 0;
    ASSERT_STATUS(kSenseCurrent.setup(session, 1, 2, currents.data(), &handle), 0);
    currents = {0.001, 0.001};
    for (int run = 0; run < 2; ++run) {
        ASSERT_STATUS(tkr7300_measure(session, handle), 0) << nextError().text;
        const List amplitudes = array(2, kStimulus.data, 1);
        EXPECT_THAT(amplitudes[1], near(2 * amplitudes[0]));
        EXPECT_EQ(array(2, kSenseCurrent.data, 1), amplitudes);
    }

    ASSERT_STATUS(tkr7300_senseStimulusMode(session, 1), 0) << nextError().text;
    EXPECT_ERROR(start(kSenseCurrent, 1, currents), 0x8000111C, "");
    EXPECT_ERROR(tkr7300_measure(session, handle), 0x8000111C, "Sense Stimulus Mode");
    EXPECT_ERROR(kStimulus.data(session, 1, currents.data()), 0x80001005, "");
    const List amplitudes = measured(kStimulus, 1, {0.1, 0.2}); // volts
    EXPECT_THAT(amplitudes[1], near(2 * amplitudes[0]));
}

} // namespace
} // namespace test
