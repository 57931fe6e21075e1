#include "tests/core/recording_core.h"

#include <gmock/gmock.h>

namespace {

TEST(CoreInterface, HasAllItsOperations) {
    int operations = 0, unlocked = 0;
#define CALL(...) ++operations;
#define QUERY CALL
#define FETCH CALL
#define UNLOCKED_CALL(...) ++operations, ++unlocked;
#define UNLOCKED_QUERY UNLOCKED_CALL
#include "core/interface/operations.def"
    EXPECT_EQ(operations, 485);
    EXPECT_EQ(unlocked, 15);
}

TEST(CoreInterface, ForwardingKeepsTheOrderOfTheShortestAndLongestLists) {
    test::RecordingCore recorder;
    core::ITkr7300Core& system = recorder;
    std::int32_t sections = 0;
    system.abort();
    system.hgaCassette("K7846");
    system.execDualCounComptrEx(1, 2, 3.5, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, &sections, 16);
    EXPECT_THAT(recorder.takeCalls(),
                testing::ElementsAre("abort()", "hgaCassette(\"K7846\")",
                                     "execDualCounComptrEx(1, 2, 3.5, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, *, 16)"));
}

} // namespace
