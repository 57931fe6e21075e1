// Which adapter serves a spinstand, and which session is the current one.
#include "tests/adapters/spinstand/adapter_fixture.h"
#include "tests/support/library_directory.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

namespace {

using test::kLine;
using test::status;
using testing::IsEmpty;

class Dispatcher : public test::AdapterTest {};

TEST_F(Dispatcher, TakesTheFirstAdapterThatAcceptsTheSpinstand) {
    spinstand();
    test::LibraryDirectory libraries(environment_.directory());
    const struct {
        const char* first; // in the place of the first adapter
        const char* second;
        const char* answerOfFakes;
        std::int32_t result;
    } cases[] = {
        {"fake/librefusing_ss_adapter.so", "libtkr7300ss01_32.so", "BFFC0D38", 0},
        {"fake/librefusing_ss_adapter.so", "libtkr7300ss01_32.so", "BFFC0D31", status(0xBFFC0D31)},
        {"fake/librefusing_ss_adapter.so", nullptr, "BFFC0D38", status(0xBFFC0D38)},
        {"fake/libincomplete_ss_adapter.so", nullptr, "0", status(0xBFFC0D39)},
        {"libk7840k.so", "libtkr7300ss01_32.so", "0", 0}, // no adapter at all
    };
    for (const auto& row : cases) {
        libraries.install("libtkr7300ss01_32.so", row.first);
        libraries.remove("libtkr7300ss02_32.so");
        if (row.second) libraries.install("libtkr7300ss02_32.so", row.second);
        setenv("FAKE_ADAPTER_INIT", row.answerOfFakes, 1);
        adapter = 1;
        EXPECT_EQ(tkr7300ss_init(kLine, 1, 0, &adapter), row.result) << row.first << row.answerOfFakes;
        EXPECT_EQ(adapter != 0, row.result == 0);
        EXPECT_EQ(tkr7300ss_close(adapter), row.result == 0 ? 0 : status(0xBFFC0D81));
    }
}

TEST_F(Dispatcher, OnlyTheCurrentSessionIsValid) {
    openAdapter();
    const std::uint32_t first = adapter;
    EXPECT_EQ(tkr7300ss_wai(0), status(0xBFFC0D81));
    EXPECT_EQ(tkr7300ss_close(0), status(0xBFFC0D81));

    // The line is the same, so the first session must end before anybody looks at the controller again.
    ASSERT_EQ(tkr7300ss_init("asrl1", 1, 0, &adapter), 0);
    EXPECT_EQ(tkr7300ss_wai(first), status(0xBFFC0D81));
    EXPECT_EQ(tkr7300ss_close(first), status(0xBFFC0D81));
    EXPECT_EQ(tkr7300ss_wai(adapter), 0);
    EXPECT_EQ(tkr7300ss_close(adapter), 0);
    EXPECT_EQ(tkr7300ss_close(adapter), status(0xBFFC0D81));
}

TEST_F(Dispatcher, ASessionOnAnotherLineStaysUntilItsSuccessorIsReady) {
    environment_.bench("ASRL1::INSTR K7840 type=k\nASRL2::INSTR K7840 type=h\nASRL3::INSTR K7840 set=M955=99");
    ASSERT_EQ(tkr7300ss_init("ASRL1::INSTR", 1, 0, &adapter), 0);
    const std::uint32_t first = adapter;
    std::uint32_t next = 0;
    EXPECT_EQ(tkr7300ss_init("ASRL3::INSTR", 1, 1, &next), status(0xBFFC0D38));
    EXPECT_EQ(answer(tkr7300ss_spinstandType_Q), 11);

    ASSERT_EQ(tkr7300ss_init("ASRL2::INSTR", 1, 0, &adapter), 0);
    EXPECT_EQ(answer(tkr7300ss_spinstandType_Q), 15);
    EXPECT_EQ(tkr7300ss_wai(first), status(0xBFFC0D81));
    std::uint32_t direct = 0;
    EXPECT_EQ(tkr7840_init("ASRL1::INSTR", 0, 0, &direct), 0); // the line of the first one is free
    tkr7840_close(direct);
}

TEST_F(Dispatcher, ACloseWaitsForTheCallThatRuns) {
    openAdapter();
    machine->set("M54", 0); // the head never arrives, so the load takes its 3 s
    std::atomic<std::int32_t> result = 0;
    std::thread load([&] { result = tkr7300ss_headLoad(adapter, 1); });
    while (machine->log("M4=1").empty())
        std::this_thread::yield();
    EXPECT_EQ(tkr7300ss_close(adapter), 0);
    load.join();
    EXPECT_EQ(result, status(0xBFFC0DB6));
}

TEST_F(Dispatcher, TheMotorGetsDirectionAndSpeedEachTime) {
    openAdapter();
    ASSERT_EQ(tkr7300ss_headLoad(adapter, 0), 0);
    const auto sentBy = [this](std::int16_t on) {
        machine->startLog();
        EXPECT_EQ(tkr7300ss_motor(adapter, on), 0);
        return sent();
    };
    EXPECT_THAT(sentBy(0), testing::ElementsAre("P3=0", "P4=5400.000000"));
    ASSERT_EQ(tkr7300ss_rpm(adapter, 1, 7200), 0);
    EXPECT_THAT(sentBy(1), testing::IsSupersetOf({"P3=1", "P4=7200.000000", "P2=1"}));
    EXPECT_EQ(tkr7300ss_rpm(adapter, 0, 99999), status(0xBFFC0D70));
    EXPECT_THAT(sentBy(0), testing::ElementsAre("P3=1", "P4=7200.000000", "P2=0"));
}

} // namespace
