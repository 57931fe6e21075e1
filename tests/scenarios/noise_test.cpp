// A measurement that borrows the input range, with each kind of exchange failing once.
#include "rig/signal/signal_model.h"
#include "tests/scenarios/session.h"

#include <cmath>

using namespace test;

namespace {

std::int32_t spikes = 0;

std::vector<Reading> observe() {
    const double gainOfPath = 20 * std::log10(rig::signalModel().readNoiseVolts() / 4e-6);
    std::int16_t mode = -1;
    double range = 0;
    tkr7300_measurementMode_Q(session, &mode);
    tkr7300_inputRange_Q(session, &range);
    return {{"the gain in dB", gainOfPath, 0.1},
            {"the measurement mode", static_cast<double>(mode)},
            {"the input range", range, 1e-9},
            {"the spikes", static_cast<double>(spikes)}};
}

} // namespace

TEST(NoiseScenarios, PopcornNoiseGivesRangeAndGainBack) {
    failThenGoOn({
        .prepare =
            [](Environment&) {
                openSession({kHeadInterface, kFilterMatrix, kDataGenerator, kParametric, kSpinstand});
                driveOn();
                ASSERT_STATUS(tkr7300_filterGain(session, 20), 0);
                ASSERT_STATUS(tkr7300_popcornNoiseConfig(session, 3e-3, 1e-5, 0, 1e-6), 0);
                rig::signalModel().setInstability({.everyWrites = 10, .popcornVolts = 6e-3});
            },
        .resources = {kHeadInterface, kDataGenerator},
        .steps = {STEP(measurePopcornNoise, 1000), STEP(popcornNoise_Q, &spikes)},
        .observe = observe,
        .finish = closeSession,
    });
}
