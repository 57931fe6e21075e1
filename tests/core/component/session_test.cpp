// A test program's session on the whole bench, with a component as its spinstand.
#include "interfaces/spinstand.h"
#include "tests/capi/fixture.h"
#include "tests/support/bench.h"

#include <thread>

namespace test {
namespace {

using namespace interfaces;
using ComponentSession = SessionTest;

TEST_F(ComponentSession, HandsOutItsSpinstandToAnyThreadUntilItCloses) {
    useComponentSpinstand();
    ASSERT_NO_FATAL_FAILURE(open(kWholeBench));
    EXPECT_EQ(read(tkr7300_outputState_Q), 0);
    ASSERT_NO_FATAL_FAILURE(driveOn());
    EXPECT_EQ(read(tkr7300_outputState_Q), 1); // the component's event has switched it

    const auto object = Ref<IUnknown>::adopt(static_cast<IUnknown*>(read(tkr7300_spinStand_object_Q)));
    const auto spinstand = require<ISpinstand>(*object);
    std::jthread([&] { EXPECT_STATUS(spinstand->SeekTrack(1234), 0); }).join();
    EXPECT_EQ(read(tkr7300_track_Q), 1234);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_EQ(read(tkr7300_outputState_Q), 0);

    EXPECT_STATUS(tkr7300_close(session, statuses), 0);
    EXPECT_STATUS(spinstand->LoadHead(), 0x80010108);
    ASSERT_NO_FATAL_FAILURE(open(kWholeBench)); // the line is free again
}

TEST_F(ComponentSession, TheSmallestComponentServesASession) {
    useComponentSpinstand("smallest_spinstand", "Example.Spinstand");
    ASSERT_NO_FATAL_FAILURE(open({kHeadInterface, "VSP::Simulated::INSTR"}));
    EXPECT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_STATUS(tkr7300_track(session, 77), 0);
    EXPECT_EQ(read(tkr7300_track_Q), 77);
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_EQ(read(tkr7300_driveState_Q), 0);
}

} // namespace
} // namespace test
