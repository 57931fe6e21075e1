// The cable is pulled in the middle of each step of a session. Whatever the step, the call tells so in bounded time,
// the session can be closed, and a new one opens once the cable is back.
#include "tests/spinstand/driver/driver_fixture.h"

#include "platform/clock.h"

#include <functional>

namespace {

using namespace std::chrono_literals;
using platform::Clock;
using test::kLine;

constexpr Clock::duration kLongestWait = 2min;

using Operation = std::function<std::int32_t(std::uint32_t session)>;

struct Step {
    const char* name;
    Operation before; // puts the spinstand where the step has something to do
    Operation run;
};

std::int32_t nothing(std::uint32_t) { return 0; }

const Step kSteps[] = {
    {"Reset", nothing, tkr7840_reset},
    {"ResetWithoutHoming", nothing, tkr7840_reset_nohoming},
    {"SpindleOn", [](std::uint32_t session) { return tkr7840_spindleMotor(session, 0); },
     [](std::uint32_t session) { return tkr7840_spindleMotor(session, 1); }},
    {"HeadLoad", [](std::uint32_t session) { return tkr7840_headLoad(session, 0); },
     [](std::uint32_t session) { return tkr7840_headLoad(session, 1); }},
    {"Seek", [](std::uint32_t session) { return tkr7840_seekTrack(session, 0); },
     [](std::uint32_t session) { return tkr7840_seekTrack(session, 900000); }},
    {"Home", [](std::uint32_t session) { return tkr7840_seekTrack(session, 0); }, tkr7840_homePosition},
};

void PrintTo(const Step& step, std::ostream* out) { *out << step.name; }

class CutLine : public test::DriverTest {
protected:
    /// Runs an operation once whole, to learn how much it says to the controller, and again with the cable pulled after
    /// half of that.
    template <typename Prepare, typename Run>
    std::int32_t cutInTheMiddle(Prepare prepare, Run run) {
        prepare();
        const int linesBefore = machine->linesReceived();
        EXPECT_EQ(run(), 0);
        const int lines = machine->linesReceived() - linesBefore;
        prepare();
        machine->pullCableAfter(lines / 2);
        const auto start = Clock::now();
        const std::int32_t result = run();
        EXPECT_LT(Clock::now() - start, kLongestWait);
        return result;
    }

    void closeAndOpenAnew() {
        const auto start = Clock::now();
        EXPECT_EQ(tkr7840_close(session), 0);
        EXPECT_LT(Clock::now() - start, kLongestWait);
        machine->plugCable();
        EXPECT_EQ(tkr7840_init(kLine, 1, 1, &session), 0);
    }
};

class CutStep : public CutLine, public testing::WithParamInterface<Step> {};

TEST_P(CutStep, FailsAndTheNextSessionWorks) {
    openDriver();
    selectCassette();
    const auto prepare = [this] { EXPECT_EQ(GetParam().before(session), 0); };
    EXPECT_NE(cutInTheMiddle(prepare, [this] { return GetParam().run(session); }), 0);
    EXPECT_NE(error().first, 0);
    closeAndOpenAnew();
}

INSTANTIATE_TEST_SUITE_P(Steps, CutStep, testing::ValuesIn(kSteps), [](const auto& info) { return info.param.name; });

TEST_F(CutLine, InTheMiddleOfAStartLeavesNoSession) {
    spinstand();
    EXPECT_NE(
        cutInTheMiddle([this] { tkr7840_close(session); }, [this] { return tkr7840_init(kLine, 1, 1, &session); }), 0);
    EXPECT_EQ(session, 0u);
    closeAndOpenAnew();
}

TEST_F(CutLine, InTheMiddleOfACloseStillClosesTheSession) {
    spinstand();
    EXPECT_EQ(cutInTheMiddle([this] { EXPECT_EQ(tkr7840_init(kLine, 1, 1, &session), 0); },
                             [this] { return tkr7840_close(session); }),
              0);
    closeAndOpenAnew();
}

} // namespace
