// An engineer's visit to the motion controller through rigcom, with each kind of exchange failing once.
#include "rig/motion/motion_controller.h"
#include "rigcom.h"
#include "tests/support/fail_then_go_on.h"

#include <gtest/gtest.h>

using namespace test;

namespace {

constexpr const char* kSpinstand = "ASRL1::INSTR";
std::uint32_t session;
std::string data, program;

void prepare(Environment& environment) {
    environment.bench("ASRL1::INSTR K7840");
    data = environment.write("some.dat", "I179=120\nI569=321\nM954=20\n");
    program = environment.write("homing.pmc", "OPEN PLC 14 CLEAR\nP1=1\nP5=2\nCLOSE\n");
    ASSERT_EQ(rigcomSerialOpen(kSpinstand, &session), 0);
}

std::vector<Reading> observe() {
    const auto machine = rig::instrument<rig::MotionController>(kSpinstand);
    std::vector<Reading> readings = {{"the program's length", 1.0 * machine->execute("LIST PLC14").size()}};
    for (const char* variable : {"I5", "I179", "I329", "I522", "I569", "M2", "M954", "M960"})
        readings.push_back({variable, machine->value(variable)});
    return readings;
}

} // namespace

TEST(ServiceScenarios, RestoreDownloadAdjustAndTurn) {
    failThenGoOn({
        .prepare = prepare,
        .resources = {kSpinstand},
        .steps = {{"restore", [] { return rigcomRestoreData(session, data.c_str()); }},
                  {"download", [] { return rigcomDownloadProgramEx(session, 14, program.c_str(), 0); }},
                  {"bias", [] { return rigcomDACBias(session, 1, 1, -75); }},
                  {"start", [] { return rigcomSpindleStatus(session, 0, 5400, 1); }},
                  {"stop", [] { return rigcomSpindleStatus(session, 0, 0, 0); }},
                  {"save", [] { return rigcomSaveDACBias(session); }},
                  {"reset", [] { return rigcomPmacReset(session); }}},
        .observe = observe,
        .finish = [] { rigcomSerialClose(session); },
        // A reset has no answer that could tell of a refusal.
        .kindOf = [](std::string_view line) { return line == "$$$" ? "" : Scenario::usualKind(line); },
    });
}
