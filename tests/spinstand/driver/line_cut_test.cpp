// The cable is pulled in the middle of each step of a session, as the controller gets the line that a row names. The
// call tells so in bounded time, the session can be closed, and a new one opens once the cable is back.
#include "tests/spinstand/driver/driver_fixture.h"

#include "platform/clock.h"

#include <ostream>

namespace {

using namespace std::chrono_literals;
using platform::Clock;
using test::kLine;

constexpr Clock::duration kLongestWait = 2min;

struct Step {
    const char* name;
    const char* lastLine;
    std::int32_t (*run)(std::uint32_t session);
};

void PrintTo(const Step& step, std::ostream* out) { *out << step.name; }

std::int32_t startSpindle(std::uint32_t session) { return tkr7840_spindleMotor(session, 1); }
std::int32_t loadHead(std::uint32_t session) { return tkr7840_headLoad(session, 1); }
std::int32_t seek(std::uint32_t session) { return tkr7840_seekTrack(session, 1000); }

constexpr Step kSteps[] = {
    {"ResetHomes", "P900=9", tkr7840_reset},
    {"ResetPutsSettingsBack", "P104=", tkr7840_reset_nohoming},
    {"SpindleStarts", "P2=1", startSpindle},
    {"HeadLoads", "M4=1", loadHead},
    {"SeekMeasures", "#3P", seek},
    {"SeekSetsItsTarget", "P103=", seek},
    {"SeekMoves", "&1B2R", seek},
    {"SeekLocks", "P10=0P30=0", seek},
    {"StageGoesHome", "&1B2R", tkr7840_homePosition},
};

class CutLine : public test::DriverTest {
protected:
    template <typename Operation, typename... Arguments>
    std::int32_t inBoundedTime(Operation operation, Arguments... arguments) {
        const auto start = Clock::now();
        const std::int32_t result = operation(arguments...);
        EXPECT_LT(Clock::now() - start, kLongestWait);
        return result;
    }

    void openAnew() {
        machine->plugCable();
        EXPECT_EQ(tkr7840_init(kLine, 1, 1, &session), 0);
        EXPECT_EQ(tkr7840_headLoad(session, 0), 0);
    }
};

class CutStep : public CutLine, public testing::WithParamInterface<Step> {};

TEST_P(CutStep, FailsAndTheNextSessionWorks) {
    openDriver();
    selectCassette();
    ASSERT_EQ(tkr7840_seekTrack(session, 0), 0);
    ASSERT_EQ(tkr7840_headLoad(session, 0), 0);
    machine->pullCableAt(GetParam().lastLine);
    EXPECT_NE(inBoundedTime(GetParam().run, session), 0);
    EXPECT_NE(error().first, 0);
    EXPECT_EQ(inBoundedTime(tkr7840_close, session), 0);
    openAnew();
}

INSTANTIATE_TEST_SUITE_P(Steps, CutStep, testing::ValuesIn(kSteps), [](const auto& info) { return info.param.name; });

TEST_F(CutLine, AStartThatFailsLeavesNoSession) {
    spinstand();
    for (const char* line : {"I3=2", "M955", "$$$", "P900=9", "&1B2R", "M954"}) {
        machine->pullCableAt(line);
        EXPECT_NE(inBoundedTime(tkr7840_init, kLine, std::int16_t{1}, std::int16_t{1}, &session), 0) << line;
        EXPECT_EQ(session, 0u);
        machine->plugCable();
    }
    openAnew();
}

TEST_F(CutLine, ACloseEndsTheSessionAllTheSame) {
    openDriver();
    for (const char* line : {"M4=0", "&1B2R", "M2=0"}) {
        ASSERT_EQ(tkr7840_XYCounter(session, 120000, 5000), 0);
        machine->startLog();
        machine->pullCableAt(line);
        EXPECT_EQ(inBoundedTime(tkr7840_close, session), 0);
        EXPECT_FALSE(machine->log(line).empty()) << line;
        openAnew();
    }
}

} // namespace
