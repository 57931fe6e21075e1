// Drive on, seek, off and reset where the driver component runs the sequences, with each kind of exchange failing once.
#include "tests/scenarios/drive_cycle.h"

using namespace test;

namespace {

std::vector<Reading> observeWithCurrents() {
    std::vector<Reading> readings = observeK7840();
    std::uint16_t on = 2;
    tkr7300_outputState_Q(session, &on);
    readings.push_back({"outputState_Q", 1.0 * on});
    return readings;
}

void throughTheComponent(std::vector<Step> settings, std::vector<Step> steps, const char* failing = kSpinstand) {
    const auto prepare = [=](Environment& environment) {
        useComponentSpinstand();
        opening(settings)(environment);
    };
    failThenGoOn({.prepare = prepare,
                  .resources = {failing},
                  .steps = steps,
                  .observe = observeWithCurrents,
                  .finish = closeSession,
                  .kindOf = kindOfLine});
}

} // namespace

TEST(ComponentScenarios, OnTheTurningDisk) {
    throughTheComponent(
        {}, {STEP(driveState, 1), STEP(track, 1000), STEP(driveState, 0), undisturbed(STEP(driveState, 1))});
}

TEST(ComponentScenarios, AResetWithTheHeadOnTheDisk) {
    throughTheComponent({STEP(driveState, 1)}, {STEP(reset, statuses), undisturbed({"mount the head", mountHead}),
                                                undisturbed(STEP(driveState, 1)), undisturbed(STEP(track, 1234))});
}

TEST(ComponentScenarios, OverTheRamp) {
    throughTheComponent({STEP(headLoadType, 1), STEP(headLoadRampConfig, 0.05, 0.04, 3)}, onAndOff());
}

TEST(ComponentScenarios, AtRest) { throughTheComponent({STEP(headLoadConfig, 1, 0.03, 500)}, onAndOff()); }

TEST(ComponentScenarios, StepByStep) {
    throughTheComponent({STEP(headLoadConfigEx, 3000, 0.025, 5, 0.035, -5, 4000, 0.04, 10)},
                        {STEP(motorState, 1), STEP(headLoad, 1), STEP(spindleSpeed, 7200), STEP(headPosition, 0.04, 5),
                         STEP(homePos), STEP(motorState, 0)});
}

TEST(ComponentScenarios, WhileTheHeadInterfaceFails) {
    throughTheComponent({}, {STEP(driveState, 1), STEP(spindleSpeed, 7200), STEP(track, 1000), STEP(driveState, 0)},
                        kHeadInterface);
}
