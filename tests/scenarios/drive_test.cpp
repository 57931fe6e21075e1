// Drive on, seek, off and reset on the routes whose sequences the core runs, with each kind of exchange failing once.
#include "tests/scenarios/drive_cycle.h"

using namespace test;

namespace {

void throughTheAdapter(std::vector<Step> settings, std::vector<Step> steps, const char* failing = kSpinstand) {
    failThenGoOn({.prepare = opening(settings),
                  .resources = {failing},
                  .steps = steps,
                  .observe = observeK7840,
                  .finish = closeSession,
                  .kindOf = kindOfLine});
}

void onAPlugIn(const char* library, std::vector<Step> settings = {}) {
    failThenGoOn({
        .prepare =
            [=](Environment& environment) {
                usePlugInSpinstand(library);
                opening(settings)(environment);
            },
        .resources = {kSpinstand},
        .steps = driveCycle(),
        .observe =
            [] {
                std::vector<Reading> readings = observeDrive();
                // At home a plug-in knows no radius.
                const bool isLoaded = readings.back().value != 0;
                readings.push_back({"the head's radius", isLoaded ? rig::signalModel().headPositionMetres() : 0, 1e-9});
                return readings;
            },
        .finish = closeSession,
    });
}

} // namespace

TEST(DriveScenarios, ThroughTheAdapter) {
    throughTheAdapter({},
                      {STEP(driveState, 1), STEP(track, 1000), STEP(driveState, 0), undisturbed(STEP(driveState, 1))});
}

TEST(DriveScenarios, AResetWithTheHeadOnTheDisk) {
    throughTheAdapter({STEP(driveState, 1)}, {STEP(reset, statuses), undisturbed({"mount the head", mountHead}),
                                              undisturbed(STEP(driveState, 1))});
}

TEST(DriveScenarios, OverTheRamp) {
    throughTheAdapter({STEP(headLoadType, 1), STEP(headLoadRampConfig, 0.05, 0.04, 3)}, onAndOff());
}

TEST(DriveScenarios, AtRest) { throughTheAdapter({STEP(headLoadConfig, 1, 0.03, 500)}, onAndOff()); }

TEST(DriveScenarios, AtSpeedsOfTheirOwn) {
    throughTheAdapter({STEP(headLoadConfigEx, 3000, 0.025, 5, 0.035, -5, 4000, 0.04, 10)}, onAndOff());
}

TEST(DriveScenarios, StepByStep) {
    throughTheAdapter({}, {STEP(motorState, 1), STEP(spindleSpeed, 7200), STEP(headPosition, 0.03, 0),
                           STEP(headLoad, 1), STEP(headPosition, 0.04, 5), STEP(homePos), STEP(motorState, 0)});
}

TEST(DriveScenarios, WhileTheHeadInterfaceFails) {
    throughTheAdapter({}, {STEP(driveState, 1), STEP(track, 1000), STEP(driveState, 0)}, kHeadInterface);
}

TEST(DriveScenarios, OnAPlugIn) { onAPlugIn("vspsim_32.dll"); }
TEST(DriveScenarios, OnAPlugInAtRest) { onAPlugIn("vspsim_32.dll", {STEP(headLoadConfig, 1, 0.03, 500)}); }
TEST(DriveScenarios, OnAPlugInWithSequences) { onAPlugIn("vspsimseq_32.dll"); }
