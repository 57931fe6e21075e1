// Drive on, seek, off and reset, with each kind of exchange failing once.
#include "rig/motion/motion_controller.h"
#include "rig/signal/signal_model.h"
#include "tests/scenarios/session.h"

using namespace test;

TEST(DriveScenarios, OnSeekOffAndResetThroughTheAdapter) {
    failThenGoOn({
        .prepare =
            [](Environment&) {
                openSession({kHeadInterface, kSpinstand});
            },
        .resources = {kSpinstand},
        .steps = {{"mount the head", mountHead},
                  STEP(driveState, 1),
                  STEP(track, 1000),
                  STEP(driveState, 0),
                  STEP(reset, statuses)},
        .observe =
            [] {
                const auto controller = rig::instrument<rig::MotionController>(kSpinstand);
                return std::vector<Reading>{{"the spindle's speed", controller->value("M595"), 20},
                                            {"the head's loader", controller->value("M4")},
                                            {"the head's radius", rig::signalModel().headPositionMetres(), 1e-6}};
            },
        .finish = closeSession,
    });
}
