// The cable is pulled at any moment: every call ends with a failure, the object can be released, and as soon as the
// cable is back a new one works.
#include "tests/spinstand/controller/spinstand_fixture.h"

namespace {

using test::statusThrownBy;

class BrokenLine : public test::SpinstandTest {
protected:
    static constexpr int kStep = 17; // lines between two moments; each failure takes a time-out

    /// Runs `call` with the cable pulled after 0, 17, 34 ... lines, until it is through before that.
    template <typename Call>
    void pullDuring(Call call) {
        for (int lines = 0;; lines += kStep) {
            SCOPED_TRACE(lines);
            const int before = machine->linesReceived();
            machine->pullCableAfter(lines);
            const std::int32_t status = call();
            const bool wasThrough = machine->linesReceived() - before <= lines;
            EXPECT_EQ(status == 0, wasThrough);
            machine->plugCable();
            if (wasThrough || status == 0) return;
            ASSERT_EQ(get("k"), 0);
            if (isHomed_) home();
        }
    }

    bool isHomed_ = false;
};

TEST_F(BrokenLine, DuringTheStart) {
    bench("k");
    pullDuring([this] {
        const std::int32_t status = get("k");
        EXPECT_EQ(control == nullptr, status != 0);
        return status;
    });
}

TEST_F(BrokenLine, DuringAReset) {
    open("k", "", false);
    pullDuring([this] { return statusThrownBy([this] { control->reset(true); }); });
}

TEST_F(BrokenLine, DuringAMoveAndTheClose) {
    open("k");
    isHomed_ = true;
    pullDuring([this] { return statusThrownBy([this] { control->XYPosition(0.03, 0.01, kBothAxes); }); });
    pullDuring([this] { return statusThrownBy([this] { control->close(true); }); });
}

} // namespace
