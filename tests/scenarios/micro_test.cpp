// Drive on, seek, off and reset on the micro spinstand, with each kind of exchange failing once.
#include "rig/k7849.h"
#include "tests/scenarios/drive_cycle.h"

using namespace test;

namespace {

rig::K7849::State device() { return rig::instrument<rig::K7849>(rig::kMicroSpinstand)->state(); }

/// The opcode; for spindle, stage and loader with its argument, which says where they go.
std::string kindOf(std::string_view packet) {
    const std::string_view opcode = packet.substr(0, 2);
    return std::string(opcode == "03" || opcode == "05" || opcode == "4A" ? packet : opcode);
}

std::vector<Reading> observe() {
    const rig::K7849::State now = device();
    std::vector<Reading> readings = observeDrive();
    readings.insert(readings.end(), {{"the spindle's motor", 1.0 * now.motor},
                                     {"the code of its speed", 1.0 * now.speedCode},
                                     {"the head's loader", 1.0 * now.loader},
                                     {"the arm's angle", now.degreesFromHome, 1e-6}});
    return readings;
}

/// Whatever has become of this session, the next one finds the way home.
void closeAndOpenAgain() {
    closeSession();
    openSession({kSpinstand});
    EXPECT_EQ(device().degreesFromHome, 0);
    EXPECT_EQ(device().motor, 0u);
    closeSession();
}

} // namespace

TEST(MicroScenarios, OnSeekOffAndReset) {
    failThenGoOn({
        .prepare =
            [](Environment&) {
                useComponentSpinstand("vmxt7849_32", "Vmxt7849.CoDriver");
                openSession({kHeadInterface, kSpinstand});
            },
        .resources = {rig::kMicroSpinstand},
        .steps = {STEP(driveState, 1), STEP(track, 60000), STEP(spindleSpeed, 5400), STEP(track, 0),
                  STEP(track, 180000), STEP(driveState, 0), STEP(driveState, 1), STEP(reset, statuses)},
        .observe = observe,
        .finish = closeAndOpenAgain,
        // A refusal and a lost answer are hardware faults, after which the driver does little. A status that means
        // nothing is none, and the calls go on.
        .faults = {rig::Fault::refuse, rig::Fault::lost, rig::Fault::garbage},
        .kindOf = kindOf,
    });
}
