// The tour of the drivers moves the head on the simulated spinstand and, as the same program, on one at the end of a
// tty device.
#include "rig/bus/pseudo_terminal.h"
#include "rig/motion/motion_controller.h"
#include "tests/support/environment.h"
#include "tests/support/program.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <memory>
#include <string>

namespace {

// Bytes need time of their own on a tty, so time runs less fast than in other tests.
[[gnu::constructor(101)]] void slowDown() { setenv("K7300_TIME_SCALE", "0.1", 0); }

std::string outputOfTour() { return test::runProgram(TOUR, {"spinstand"}).output; }

TEST(DriversTour, SeeksTheSameTracksOnARealLine) {
    test::Environment environment;
    environment.bench("ASRL1::INSTR K7840 type=k");
    const std::string simulated = outputOfTour();
    EXPECT_THAT(simulated, testing::HasSubstr("track 1000000  radius 30.0000 mm  skew 8.054 degrees"));

    auto spinstand = std::make_shared<rig::MotionController>(
        platform::visa::BenchEntry{.resource = "ASRL1::INSTR", .model = "K7840", .options = {{"type", "k"}}});
    rig::PseudoTerminal line(spinstand);
    environment.bench("ASRL1::INSTR tty=" + line.name());
    EXPECT_EQ(outputOfTour(), simulated);
    EXPECT_GT(spinstand->linesReceived(), 100);
}

} // namespace
