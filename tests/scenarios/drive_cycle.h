// What a program does with its drive, the same on every route to a spinstand, and how a K7840 stands meanwhile.
#pragma once

#include "rig/motion/motion_controller.h"
#include "rig/signal/signal_model.h"
#include "tests/scenarios/session.h"

namespace test {

/// On, seek and off, and a reset with the head on the disk. The head must have been mounted.
inline std::vector<Step> driveCycle() {
    return {STEP(driveState, 1), STEP(track, 1000), STEP(driveState, 0), STEP(driveState, 1), STEP(reset, statuses)};
}

/// What the session says of its drive.
inline std::vector<Reading> observeDrive() {
    std::uint16_t on = 2, spinning = 2, loaded = 2;
    tkr7300_driveState_Q(session, &on);
    tkr7300_motorState_Q(session, &spinning);
    tkr7300_headLoad_Q(session, &loaded);
    return {{"driveState_Q", 1.0 * on}, {"motorState_Q", 1.0 * spinning}, {"headLoad_Q", 1.0 * loaded}};
}

/// That, and what the machine shows.
inline std::vector<Reading> observeK7840() {
    const auto controller = rig::instrument<rig::MotionController>(kSpinstand);
    const double radius = rig::signalModel().headPositionMetres();
    const bool isOverDisk = radius <= 0.0475; // at home the head may be up or down
    std::vector<Reading> readings = {{"the spindle's speed", controller->value("M595"), 100},
                                     {"the clamp", controller->value("M2")},
                                     {"the loader over the disk", isOverDisk ? controller->value("M4") : 0},
                                     {"the ramp", controller->value("M44")},
                                     {"the stage's velocity", controller->value("P104"), 1e-3},
                                     {"the head's radius", radius, 1e-6}};
    for (const Reading& reading : observeDrive())
        readings.push_back(reading);
    return readings;
}

} // namespace test
