// Handles, the error list and the guards, on a session without instruments.
#include "tests/capi/fixture.h"

#include "tkr7300/app.h"

#include <atomic>
#include <thread>

namespace test {
namespace {

using CapiSession = BareSession;

TEST_F(CapiSession, AFailedOpeningLeavesNoHandle) {
    const std::vector<const char*> names(11, "VXI0::1::INSTR");
    std::int32_t each[11] = {};
    std::uint32_t other = 5;
    EXPECT_STATUS(tkr7300_init(11, names.data(), each, &other), 0x80001003);
    EXPECT_EQ(other, 0u);
    EXPECT_STATUS(tkr7300_init(1, nullptr, each, &other), 0x80001003);
    EXPECT_STATUS(tkr7300_init(0, nullptr, nullptr, nullptr), 0x80001003);
    const char* unnamed[] = {"VXI0::2::INSTR", nullptr};
    EXPECT_STATUS(tkr7300_init(2, unnamed, each, &other), 0x80001003);

    const char* missing[] = {"VXI0::2::INSTR", "VXI0::99::INSTR"};
    EXPECT_LT(tkr7300_init(2, missing, each, &other), 0);
    EXPECT_EQ(other, 0u);
    EXPECT_LT(each[1], 0);
}

TEST_F(CapiSession, SessionsKeepApartAndAClosedHandleStaysDead) {
    std::uint32_t other = 0, third = 0;
    ASSERT_STATUS(tkr7300_init(0, nullptr, nullptr, &other), 0);
    EXPECT_STATUS(tkr7300_hfPattern(other, 7), 0);
    EXPECT_STATUS(tkr7300_hfPattern(other, 51), 0x80001003);
    EXPECT_NE(read(tkr7300_hfPattern_Q), 7);
    EXPECT_EQ(nextError().code, 0u);

    ASSERT_STATUS(tkr7300_close(other, nullptr), 0);
    ASSERT_STATUS(tkr7300_init(0, nullptr, nullptr, &third), 0);
    EXPECT_STATUS(tkr7300_hfPattern(other, 7), 0x80000001);
    EXPECT_EQ(tkr7300opt_app(other), nullptr);
    EXPECT_STATUS(tkr7300_close(third, nullptr), 0);
}

TEST_F(CapiSession, ErrorsReadAsUsersKnowThem) {
    EXPECT_EQ(messageOf(0), "VI_SUCCESS: No error. ");
    EXPECT_EQ(messageOf(0xBFFF0030), "The operation was aborted. ");
    EXPECT_STATUS(tkr7300_executeSeq(session, 0), 0x80001009);
    EXPECT_EQ(nextError().text,
              "tkr7300_ERROR_INV_DRIVE_CONDITION: Invalid Drive Condition.  @  ..\\ctkr7300app:Line 10815");
    EXPECT_EQ(nextError().text, "VI_SUCCESS: No error. ");
    EXPECT_ERROR(tkr7300_headLoadTypeName_Q(session, 0, nullptr), 0x80001003, "Null Pointer: typeName");
    EXPECT_STATUS(tkr7300_error_message(0, 0, nullptr), 0x80001003);
}

TEST_F(CapiSession, AFullErrorListNotesTheLossButTheCallbackHearsAll) {
    std::vector<std::pair<std::uint32_t, std::int32_t>> heard, expected;
    const auto hear = [](std::uint32_t from, std::int32_t status, void* list) {
        static_cast<decltype(heard)*>(list)->emplace_back(from, status);
    };
    ASSERT_STATUS(tkr7300_set_error_callback(session, hear, &heard), 0);
    for (int i = 0; i < 2050; ++i)
        expected.emplace_back(session, i % 3 == 1 ? tkr7300_executeSeq(session, 0) : tkr7300_hfPattern(session, 0));
    EXPECT_EQ(heard, expected);

    for (int i = 0; i < 2047; ++i)
        ASSERT_STATUS(expected[i].second, nextError().code) << i;
    EXPECT_EQ(nextError().text, messageOf(0x80000007) + " @  ..\\ctkr7300app:Line 10815");
    EXPECT_EQ(nextError().code, 0u);

    ASSERT_STATUS(tkr7300_set_error_callback(session, nullptr, nullptr), 0);
    EXPECT_ERROR(tkr7300_moduleInit(session, 5), 0x80001003, "moduleInit");
    EXPECT_EQ(heard.size(), 2050u);
}

TEST_F(CapiSession, ModuleInitOpensOneGuardForGood) {
    std::int32_t periods = 0;
    double bytes = 0;
    ASSERT_STATUS(tkr7300_moduleInit(session, 8), 0);
    ASSERT_STATUS(tkr7300_reset(session, nullptr), 0);
    EXPECT_STATUS(tkr7300_BER_berMeasByteCount_Q(session, &bytes), 0);
    EXPECT_STATUS(tkr7300_waveAverage_Q(session, &periods), 0x8000100E);
}

TEST_F(CapiSession, OptionalPatternsBelongToTheMeasurements) {
    std::uint32_t step = 0;
    std::int16_t on = 0;
    EXPECT_ERROR(tkr7300_selectPattern(session, 51), 0x80001003, "Data Pattern");
    EXPECT_ERROR(tkr7300_precompState_Q(session, 63, &on), 0x80001003, "Data Pattern");
    EXPECT_ERROR(tkr7300_shnrWritePatternConfig(session, 52), 0x80001003, "Data Pattern");
    EXPECT_ERROR(tkr7300_createSeqBaseSegWriteRead(session, 0, 0, 2, 0.3, 51, 3, 1, 0.3, &step), 0x80001003,
                 "Data Pattern");
    EXPECT_ERROR(tkr7300_selectPattern(session, 64), 0x80001003, ""); // does not exist
}

TEST_F(CapiSession, TheUdsStateKeepsTheReadChannelOutOfUserSequences) {
    std::uint32_t sequence = 0, step = 0;
    double value = 0;
    ASSERT_STATUS(tkr7300_createSeq(session, 1, &sequence), 0);
    ASSERT_STATUS(tkr7300_BER_udsState(session, 0), 0);
    EXPECT_ERROR(tkr7300_seqConfiguration(session, sequence, 1000, 5), 0x80001003, "config");
    EXPECT_ERROR(tkr7300_seqConfiguration_Q(session, sequence, 1000, &value), 0x80001003, "config");
    EXPECT_ERROR(tkr7300_createSeqBaseSegWrite(session, 51, 0, 8, &step), 0x80001003, "config");
    EXPECT_ERROR(tkr7300_createSeqBaseSegRead(session, -1, 0, 8, 11, &step), 0x80001003, "config");
    EXPECT_ERROR(tkr7300_createSeqBaseSegWriteRead(session, 0, 0, 2, 0.3, 0, 8, 1, 0.3, &step), 0x80001003, "config");
    EXPECT_STATUS(tkr7300_seqConfiguration(session, sequence, 200, 1), 0);

    ASSERT_STATUS(tkr7300_BER_udsState(session, 1), 0);
    EXPECT_STATUS(tkr7300_seqConfiguration(session, sequence, 1000, 5), 0);
    EXPECT_ERROR(tkr7300_seqConfiguration(session, sequence, 0, 1e12), 0x80001003, "SA center frequency");
}

TEST_F(CapiSession, TheDriveStateDecidesWhatMayBeDone) {
    EXPECT_ERROR(tkr7300_measure(session, 1), 0x80001009, "");
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_ERROR(tkr7300_measure(session, 1), 0x80001003, "");
    EXPECT_ERROR(tkr7300_headAmpInfoFile(session, "any.xml"), 0x80001009, "");
    EXPECT_ERROR(tkr7300_self_test(session, nullptr, nullptr, nullptr), 0x80001009, "");
    EXPECT_STATUS(tkr7300_executeSeq(session, 0), 0x80001201);
}

// Two threads keep closing and opening a session each, while six call all three.
TEST_F(CapiSession, TheSkewPassesThroughTheTwoPlacesThatWereNamed) {
    ASSERT_NO_FATAL_FAILURE(open(kWholeBench));
    ASSERT_STATUS(tkr7300_driveConfigRadiusSkew(session, 0.0215, -8, 0.0455, 14), 0);
    EXPECT_EQ(read(tkr7300_driveConfigRadiusSkew_Q), std::tuple(0.0215, -8.0, 0.0455, 14.0));
    ASSERT_NO_FATAL_FAILURE(driveOn());
    ASSERT_STATUS(tkr7300_track(session, 8000), 0);
    const auto [radius, skew] = read(tkr7300_headPosition_Q);
    EXPECT_NEAR(skew, radius < 0.03 ? -8 : 14, 0.01);
}

TEST_F(CapiSession, EightThreadsShareThreeSessions) {
    std::atomic<std::uint32_t> handles[3] = {session, 0, 0};
    std::atomic<int> openers = 2;
    std::vector<std::jthread> threads;
    for (int i = 1; i <= 2; ++i)
        threads.emplace_back([&, i] {
            for (int round = 0; round < 10; ++round) {
                std::uint32_t fresh = 0;
                EXPECT_STATUS(tkr7300_init(0, nullptr, nullptr, &fresh), 0);
                EXPECT_STATUS(tkr7300_close(handles[i].exchange(fresh), nullptr), round == 0 ? 0x80000001 : 0);
            }
            EXPECT_STATUS(tkr7300_close(handles[i], nullptr), 0);
            --openers;
        });
    for (int i = 0; i < 6; ++i)
        threads.emplace_back([&, i] {
            const auto orClosed = [](std::uint32_t status) {
                return testing::AnyOf(platform::status(status), tkr7300_ERROR_INV_ID);
            };
            for (int round = i; openers > 0; ++round) {
                const std::uint32_t any = handles[round % 3];
                double range = 0, pitch = 0;
                std::int32_t code = 0;
                char text[tkr7300_TEXT_SIZE];
                EXPECT_THAT(tkr7300_autoConfigEraseBand(any, (i + 1) * 1e-7, (i + 1) * 1e-7), orClosed(0));
                EXPECT_THAT(tkr7300_autoConfigEraseBand_Q(any, &range, &pitch), orClosed(0));
                EXPECT_EQ(range, pitch) << "both of one caller";
                EXPECT_THAT(tkr7300_driveCheckMode(any, round % 2, 0.01), orClosed(0));
                EXPECT_THAT(tkr7300_driveState(any, 1), orClosed(0));
                EXPECT_LT(tkr7300_executeSeq(any, 0), 0);
                EXPECT_THAT(tkr7300_abort(any), orClosed(0));
                EXPECT_THAT(tkr7300_wai(any, -1), orClosed(0));
                EXPECT_THAT(tkr7300_error_query(any, &code, text), orClosed(0));
            }
        });
}

} // namespace
} // namespace test
