// What a program does with its drive, the same on every route to a spinstand, and how a K7840 stands meanwhile.
#pragma once

#include "rig/motion/motion_controller.h"
#include "rig/signal/signal_model.h"
#include "tests/scenarios/session.h"

namespace test {

/// `settings` say how the head is loaded.
inline std::function<void(Environment&)> opening(std::vector<Step> settings = {}) {
    return [=](Environment&) {
        openSession({kHeadInterface, kSpinstand});
        ASSERT_STATUS(mountHead(), 0);
        for (const Step& setting : settings)
            ASSERT_STATUS(setting.call(), 0) << setting.name;
    };
}

/// The flags of the motors and the calibration are read in rows, and one of a row fails like another.
inline std::string kindOfLine(std::string_view line) {
    const bool isQuery = line.size() == 4 && line.find('=') == line.npos;
    if (isQuery && (line[0] == 'M' || (line[0] == 'P' && line[1] >= '6')))
        return std::string(line.substr(0, 1)) + "row";
    return Scenario::usualKind(line);
}

/// A step that only shows what an earlier failure has left behind.
inline Step undisturbed(Step step) {
    return {step.name, [=] {
                rig::instrument(kSpinstand)->failAs(nullptr);
                return step.call();
            }};
}

inline std::vector<Step> onAndOff() {
    return {STEP(driveState, 1), STEP(driveState, 0), undisturbed(STEP(driveState, 1))};
}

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
