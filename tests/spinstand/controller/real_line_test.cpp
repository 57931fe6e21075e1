// The same controller library on a tty device: the spinstand answers at the other end of a real serial line.
#include "rig/bus/pseudo_terminal.h"
#include "tests/spinstand/controller/spinstand_fixture.h"

#include <cstdlib>

namespace {

// Bytes need time of their own here, so time runs less fast than in other tests.
[[gnu::constructor(101)]] void slowDown() { setenv("K7300_TIME_SCALE", "0.1", 0); }

class RealLine : public test::SpinstandTest {};

TEST_F(RealLine, ResetsMovesAndCloses) {
    auto spinstand = std::make_shared<rig::MotionController>(
        platform::visa::BenchEntry{.resource = "ASRL1::INSTR", .model = "K7840", .options = {{"type", "k"}}});
    rig::PseudoTerminal terminal(spinstand);
    environment_.bench("ASRL1::INSTR tty=" + terminal.name());

    ASSERT_EQ(get("k"), 0);
    home();
    control->XYPosition(0.03, 0.01, kBothAxes);
    control->stageLock(true, kBothAxes);
    double x = 0;
    double y = 0;
    control->XYPosition_Q(&x, &y);
    EXPECT_NEAR(x, 0.03, 1e-6);
    EXPECT_NEAR(y, 0.01, 1e-6);
    control->close(true);
    release();
}

} // namespace
