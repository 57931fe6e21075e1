#include "rig/signal/signal_model.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

namespace {

using rig::Pattern;
using rig::SignalModel;

constexpr double kMicrometre = 1e-6;

/// A square wave whose magnetisation changes after `bits` channel bits.
Pattern squareWave(double bitRateHz, int bits) {
    Pattern pattern{bitRateHz, std::vector<bool>(2 * bits)};
    std::fill_n(pattern.magnetisation.begin(), bits, true);
    return pattern;
}

TEST(SignalModel, AmplitudeFallsWithDistanceAndFrequency) {
    SignalModel model;
    double onTrack = model.readAmplitudeVolts();
    EXPECT_GT(onTrack, 0.2);
    EXPECT_LT(onTrack, 0.8);
    double last = onTrack;
    for (double micrometres : {0.1, 0.2, 0.4, 0.8}) {
        model.setHeadOffset(-micrometres * kMicrometre);
        double amplitude = model.readAmplitudeVolts();
        EXPECT_LT(amplitude, 0.97 * last) << micrometres;
        last = amplitude;
    }

    model.setHeadOffset(0);
    last = 1;
    for (double bitRateHz : {1e8, 5e8, 1e9}) {
        model.write(squareWave(bitRateHz, 1));
        double amplitude = model.readAmplitudeVolts();
        EXPECT_LT(amplitude, 0.97 * last) << bitRateHz;
        EXPECT_NEAR(model.readPulseWidthSeconds(), 2e-9, 2e-11);
        last = amplitude;
    }
}

TEST(SignalModel, ErrorsRiseTenfoldForEachQuarterMicrometre) {
    SignalModel model;
    double onTrack = model.readBitErrorRate();
    for (int quarters = 1; quarters <= 4; ++quarters) {
        model.setHeadOffset(quarters * 0.25 * kMicrometre);
        EXPECT_NEAR(std::log10(model.readBitErrorRate() / onTrack), quarters, 0.01);
    }
    model.setHeadRadius(0.03);
    EXPECT_DOUBLE_EQ(model.readBitErrorRate(), 0.5);
}

TEST(SignalModel, ErrorsAreThoseOfThePatternThatIsReadAndItsNeighboursAddToThem) {
    SignalModel model;
    const Pattern own = squareWave(1e8, 2), other = squareWave(1e8, 3);
    model.setHeadRadius(0.03);
    model.write(own);
    double last = model.readBitErrorRate(own);
    EXPECT_NEAR(last, 1e-6, 1e-8);
    EXPECT_DOUBLE_EQ(model.readBitErrorRate(other), 0.5);
    for (double micrometres : {0.75, 0.5, 0.4}) {
        model.setHeadOffset(micrometres * kMicrometre);
        model.write(other);
        model.setHeadOffset(0);
        const double rate = model.readBitErrorRate(own);
        EXPECT_GT(rate, 1.9 * last) << micrometres;
        last = rate;
    }
}

TEST(SignalModel, LevelsShowTheLinesOfThePattern) {
    SignalModel model;
    double fundamental = model.readLevelDbm(10e6, 1e4);
    EXPECT_GT(fundamental, model.readLevelDbm(30e6, 1e4));
    EXPECT_GT(model.readLevelDbm(30e6, 1e4), model.readLevelDbm(20e6, 1e4) + 40) << "a square wave has odd lines only";
    EXPECT_LT(model.readLevelDbm(12e6, 1e4), fundamental - 40);
    EXPECT_NEAR(model.readLevelDbm(12e6, 1e5), model.readLevelDbm(12e6, 1e4) + 10, 0.1) << "noise grows with bandwidth";

    model.write(squareWave(5e8, 1)); // pulses this close together make a sine
    EXPECT_NEAR(model.readLevelDbm(250e6, 1e4), 20 * std::log10(model.readAmplitudeVolts() / 2 / std::sqrt(0.1)), 1);
}

TEST(SignalModel, AWriteReplacesWhatItCoversAndNothingElse) {
    SignalModel model;
    double first = model.readAmplitudeVolts();
    model.setHeadOffset(2 * kMicrometre);
    EXPECT_LT(model.readAmplitudeVolts(), first / 10);
    model.write(squareWave(1e8, 5));
    EXPECT_NEAR(model.readAmplitudeVolts(), first, 0.01 * first);
    model.write(Pattern{1e8, {true}});
    EXPECT_LT(model.readAmplitudeVolts(), first / 10) << "erased";
    EXPECT_DOUBLE_EQ(model.readBitErrorRate(), 0.5);
    model.setHeadOffset(0);
    EXPECT_NEAR(model.readAmplitudeVolts(), first, 0.01 * first) << "the neighbour stays";

    model.setWriteCurrent(0.005);
    model.write(squareWave(1e8, 5));
    EXPECT_LT(model.readAmplitudeVolts(), first / 2) << "a weak write current saturates less";
    model.setFilterGain(32);
    EXPECT_GT(model.readAmplitudeVolts(), first);
}

TEST(SignalModel, AWriteTakesTheWidthOfTheHeadAndThePartOfTheTurnThatItsGateNames) {
    SignalModel model;
    const double whole = model.readAmplitudeVolts();
    const Pattern erase{1e8, {true}};
    model.write(erase, {0.9, 0.3}); // passes the index
    EXPECT_LT(model.readAmplitudeVolts({0.95, 0.2}), whole / 100);
    EXPECT_NEAR(model.readAmplitudeVolts({0.1, 0.2}) / whole, 0.5, 0.01);
    EXPECT_NEAR(model.readAmplitudeVolts(rig::kWholeTurn) / whole, 0.7, 0.01);

    model.setHeadOffset(0.25 * kMicrometre);
    model.write(erase);
    model.setHeadOffset(0);
    EXPECT_NEAR(model.readAmplitudeVolts() / whole, 0.5, 0.01) << "half of the track is gone";
    model.setHeadOffset(-0.25 * kMicrometre);
    EXPECT_NEAR(model.readAmplitudeVolts() / whole, 0.5, 0.01) << "its other edge is not";
}

TEST(SignalModel, AWriteLeavesMoreOfWhatItCoversTheWeakerItIs) {
    for (const auto& [amperes, decibels] : {std::pair{0.04, -39.7}, {0.02, -31.0}, {0.01, -16.8}}) {
        SignalModel model;
        const double before = model.readLevelDbm(10e6, 1e4);
        model.setWriteCurrent(amperes);
        model.write(squareWave(1e8, 1));
        EXPECT_NEAR(model.readLevelDbm(10e6, 1e4) - before, decibels, 0.1) << amperes;
    }
}

TEST(SignalModel, NoiseIsTheSameInEveryRun) {
    SignalModel model;
    double first = model.readAmplitudeVolts();
    double second = model.readAmplitudeVolts();
    EXPECT_NE(first, second);
    model.reset();
    EXPECT_EQ(model.readAmplitudeVolts(), first);
    EXPECT_EQ(model.readAmplitudeVolts(), second);
}

TEST(SignalModel, InstrumentsUseItFromTheirOwnThreads) {
    SignalModel& model = rig::signalModel();
    std::jthread writer([&] {
        for (int i = 0; i < 1000; ++i) {
            model.setHeadOffset((i % 5) * kMicrometre);
            model.write(squareWave(1e8, 5));
        }
    });
    for (int i = 0; i < 1000; ++i)
        EXPECT_GT(model.readAmplitudeVolts(), 0);
}

} // namespace
