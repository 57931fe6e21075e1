// Sessions, their errors and the functions by number.
#include "tests/spinstand/driver/driver_fixture.h"

#include <gmock/gmock.h>

#include <array>
#include <cstdlib>

namespace {

using test::kLine;
using test::status;
using testing::Contains;
using testing::IsEmpty;
using testing::Pair;

class Session : public test::DriverTest {};

TEST_F(Session, ErrorsAreQueuedOldestFirstAndAnOverflowStandsBehindThem) {
    openDriver();
    EXPECT_EQ(tkr7840_RPM(session, 1), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_propParamNum_Q(session, 99, &std::array<std::int32_t, 1>{}[0]), status(0xBFFC0D71));
    EXPECT_THAT(error(), Pair(status(0xBFFC0D70), "Invalid parameter(s);tkr7840_RPM()"));
    EXPECT_THAT(error(), Pair(status(0xBFFC0D71), "Not support specified property(s);tkr7840_propParamNum_Q()"));
    EXPECT_THAT(error(), Pair(0, "No Error;"));

    for (int i = 0; i < 130; ++i)
        EXPECT_EQ(i == 0 ? tkr7840_driveFace(session, 2) : tkr7840_settlingTime(session, 1, 120.5), status(0xBFFC0D70));
    EXPECT_EQ(error().second, "Invalid parameter(s);tkr7840_driveFace()");
    for (int i = 1; i < 127; ++i)
        EXPECT_EQ(error().second, "Invalid parameter(s);tkr7300_settlingTime()");
    EXPECT_THAT(error(), Pair(status(0xBFFC0DB5), "Queue overflow;QueueIn()"));
    EXPECT_THAT(error(), Pair(0, "No Error;"));
}

TEST_F(Session, TheErrorCallbackMayCloseTheSession) {
    struct Seen {
        std::vector<std::int32_t> statuses;
        bool closes = false;
    } first, second;
    const auto callback = [](std::uint32_t session, std::int32_t status, void* userData) {
        auto& seen = *static_cast<Seen*>(userData);
        seen.statuses.push_back(status);
        if (seen.closes) tkr7840_close(session);
    };
    openDriver();
    ASSERT_EQ(tkr7840_set_error_callback(session, callback, &first), 0);
    ASSERT_EQ(tkr7840_set_error_callback(session, callback, &second), 0); // the same function keeps its user data
    tkr7840_RPM(session, 1);
    EXPECT_THAT(first.statuses, testing::ElementsAre(status(0xBFFC0D70)));

    ASSERT_EQ(tkr7840_reset_nohoming(session), 0); // silences it
    tkr7840_RPM(session, 1);
    EXPECT_EQ(first.statuses.size(), 1u);

    ASSERT_EQ(tkr7840_set_error_callback(session, callback, nullptr), 0);
    first.closes = true;
    EXPECT_EQ(tkr7840_RPM(session, 1), status(0xBFFC0D70));
    EXPECT_EQ(first.statuses.size(), 2u);
    EXPECT_EQ(tkr7840_RPM(session, 5000), status(0xBFFC0D81));
    EXPECT_TRUE(second.statuses.empty());
}

TEST_F(Session, AClosedHandleIsInvalidAndNeverRecorded) {
    char message[256];
    for (std::uint32_t handle : {0u, 12345u}) {
        EXPECT_EQ(tkr7840_wai(handle), status(0xBFFC0D81));
        EXPECT_EQ(tkr7840_close(handle), 0);
        EXPECT_EQ(tkr7840_error_message(handle, status(0xBFFC0D70), message), 0);
        EXPECT_STREQ(message, "Invalid parameter(s)");
    }
    openDriver();
    EXPECT_EQ(tkr7840_wai(session + 1), status(0xBFFC0D81));
    EXPECT_THAT(error(), Pair(0, "No Error;"));
    const std::uint32_t closed = session;
    tkr7840_close(session);
    EXPECT_EQ(tkr7840_wai(closed), status(0xBFFC0D81));
    ASSERT_EQ(tkr7840_init(kLine, 0, 0, &session), 0);
    EXPECT_NE(session, closed);
    EXPECT_EQ(tkr7840_wai(closed), status(0xBFFC0D81));
}

TEST_F(Session, ASecondOneOnTheSameLineSendsNothing) {
    openDriver();
    machine->startLog();
    std::uint32_t second = 1;
    EXPECT_EQ(tkr7840_init("asrl1", 0, 1, &second), status(0xBFFC0D31));
    EXPECT_EQ(second, 0u);
    EXPECT_THAT(machine->log(), IsEmpty());
    EXPECT_EQ(tkr7840_wai(session), 0);
}

TEST_F(Session, SpinstandsOnSeveralLinesWorkSideBySide) {
    environment_.bench("ASRL1::INSTR K7840 type=k\nASRL2::INSTR K7840 type=h");
    std::uint32_t second = 0;
    ASSERT_EQ(tkr7840_init("ASRL1::INSTR", 0, 0, &session), 0);
    ASSERT_EQ(tkr7840_init("ASRL2::INSTR", 0, 0, &second), 0);
    EXPECT_EQ(read(tkr7840_spinstandType_Q), 14);
    std::int16_t type = 0;
    EXPECT_EQ(tkr7840_spinstandType_Q(second, &type), 0);
    EXPECT_EQ(type, 17);
    EXPECT_EQ(tkr7840_close(second), 0);
    std::uint32_t failing = 0;
    EXPECT_EQ(tkr7840_init("ASRL3::INSTR", 0, 0, &failing), status(0xBFFC0D31));
    EXPECT_EQ(read(tkr7840_spinstandType_Q), 14); // untouched by the failure beside it
}

TEST_F(Session, OnlyAStageThatWasHomedGoesHomeAtTheEnd) {
    const auto movesAtClose = [this] {
        machine->startLog();
        tkr7840_close(session);
        return machine->log("&1B2R").size();
    };
    openDriver();
    ASSERT_EQ(tkr7840_XYCounter(session, 120000, 5000), 0);
    EXPECT_EQ(movesAtClose(), 1u);

    ASSERT_EQ(tkr7840_init(kLine, 0, 0, &session), 0);
    ASSERT_EQ(tkr7840_reset_nohoming(session), 0);
    EXPECT_EQ(movesAtClose(), 0u);
}

TEST_F(Session, AProcessMayEndWithoutAClose) {
    openDriver();
    ASSERT_EQ(tkr7840_hgaCassette(session, "K7846-88137"), 0);
    EXPECT_EXIT(std::exit(0), testing::ExitedWithCode(0), "");
}

TEST_F(Session, IdentifiesLibraryDriverAndFirmware) {
    openDriver();
    std::array<std::array<char, 256>, 4> texts{};
    ASSERT_EQ(tkr7840_idn_Q(session, texts[0].data(), texts[1].data(), texts[2].data(), texts[3].data()), 0);
    EXPECT_STREQ(texts[0].data(), "K.01.00");
    EXPECT_STREQ(texts[1].data(), "C.01.00.01");
    EXPECT_STREQ(texts[2].data(), "C.01.00.01");
    EXPECT_STREQ(texts[3].data(), "");
    EXPECT_EQ(tkr7840_idn_Q(session, texts[0].data(), nullptr, nullptr, nullptr), status(0xBFFC0D70));
}

TEST_F(Session, FunctionsAreFoundByNumber) {
    const auto library = platform::Library::load("TKR7840_32.dll");
    for (std::uint32_t number = 1; number <= 159; ++number)
        EXPECT_EQ(library->find(number) != nullptr, number != 125) << number;
    EXPECT_EQ(library->find(1), reinterpret_cast<void*>(&tkr7840_init));
    EXPECT_EQ(library->find(29), reinterpret_cast<void*>(&tkr7840_seekTrack));
    EXPECT_EQ(library->find(99), reinterpret_cast<void*>(&tkr7840_close));
    EXPECT_EQ(library->find(159), reinterpret_cast<void*>(&tkr7840_tiltLoadSupport_Q));
}

TEST_F(Session, TheCallbackHearsOfACloseThatFailed) {
    openDriver();
    std::vector<std::int32_t> heard;
    const auto note = [](std::uint32_t, std::int32_t code, void* list) {
        static_cast<std::vector<std::int32_t>*>(list)->push_back(code);
    };
    ASSERT_EQ(tkr7840_set_error_callback(session, note, &heard), 0);
    machine->set("M54", 1); // the head stays down
    EXPECT_EQ(tkr7840_close(session), 0);
    EXPECT_EQ(heard, std::vector{spinstand::kHeadLoad});
    EXPECT_EQ(tkr7840_wai(session), spinstand::kInvalidId);
}

} // namespace
