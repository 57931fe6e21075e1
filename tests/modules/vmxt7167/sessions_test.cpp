// Several sessions on one module, sessions without a reset, and what goes on beside a call.
#include "tests/modules/vmxt7167/fixture.h"

#include <gmock/gmock.h>

#include <future>
#include <numeric>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Beside the session that has reset the module, one that has not.
struct K7167TwoSessions : K7167 {
    K7167TwoSessions() {
        EXPECT_STATUS(vmxt7167_segPran(session, &segment, 3, 1), 0);
        module->startLog();
        EXPECT_STATUS(vmxt7167_init(kResource, 1, 0, &other), 0);
    }
    ~K7167TwoSessions() override { vmxt7167_close(other); }

    std::vector<std::string> sent() const { return test::takeLog(*module, "dsp "); }

    std::int16_t segment = 0;
    std::uint32_t other = 0;
};

} // namespace

TEST_F(K7167TwoSessions, AStartIsRefusedWhileTheOtherMeasuresAndNotForItsCommands) {
    ASSERT_STATUS(vmxt7167_frunRead(session, segment), 0);
    sent();
    EXPECT_STATUS(vmxt7167_execWrit(other, segment), 0xBFFC0D28);
    EXPECT_THAT(sent(), IsEmpty()) << "not even the selection, which the running one uses";
    ASSERT_STATUS(vmxt7167_abor(session), 0);

    module->setCommandTime(std::chrono::milliseconds(5));
    std::jthread commanding([this](std::stop_token stop) {
        while (!stop.stop_requested()) {
            EXPECT_STATUS(vmxt7167_trigSour(session, 0), 0);
            std::this_thread::yield();
        }
    });
    for (int round = 0; round < 20; ++round) {
        ASSERT_STATUS(vmxt7167_execWrit(other, segment), 0);
        ASSERT_STATUS(vmxt7167_wai(other), 0);
    }
}

TEST_F(K7167TwoSessions, NeitherFetchesTheOthersResults) {
    std::int32_t size = 0;
    for (const auto& [first, second] : {std::pair(session, other), {other, session}}) {
        for (const std::uint32_t own : {first, second}) {
            ASSERT_STATUS(vmxt7167_execRead(own, segment), 0);
            ASSERT_STATUS(vmxt7167_fetchRawDataSize_Q(own, &size), 0);
        }
        EXPECT_STATUS(vmxt7167_fetchRawDataSize_Q(first, &size), 0xBFFC0D40);
    }
}

TEST_F(K7167TwoSessions, AMeasurementThatEndsWithTheOthersHangingCommandHasNoResults) {
    ASSERT_STATUS(vmxt7167_frunRead(session, segment), 0);
    module->fail(rig::Fault::timeOut, "dsp");
    EXPECT_STATUS(vmxt7167_trigSour(other, 0), 0xBFFC0D20);
    EXPECT_STATUS(vmxt7167_trigSour(other, 0), 0);
    std::int32_t size = 0;
    EXPECT_STATUS(vmxt7167_fetchRawDataSize_Q(session, &size), 0xBFFC0D40);
}

TEST_F(K7167TwoSessions, CallsOfSeveralExchangesDoNotMix) {
    auto work = [](std::uint32_t own, std::int32_t first) {
        std::vector<std::int32_t> addresses(8), values(8), read(8);
        std::iota(addresses.begin(), addresses.end(), first);
        const std::vector<std::uint8_t> block(16, static_cast<std::uint8_t>(first));
        std::vector<std::uint8_t> shown(16);
        std::int16_t data = 0;
        std::int32_t bits = 0;
        ASSERT_STATUS(vmxt7167_segBloc(own, &data, 128, block.data()), 0);
        for (std::int32_t round = 0; round < 300; ++round) {
            std::iota(values.begin(), values.end(), first + round);
            ASSERT_STATUS(vmxt7167_readChanMultReg(own, 8, addresses.data(), values.data()), 0);
            ASSERT_STATUS(vmxt7167_readChanMultReg_Q(own, 8, addresses.data(), read.data()), 0);
            ASSERT_EQ(read, values);
            ASSERT_STATUS(vmxt7167_segBloc_Q(own, data, &bits, shown.data()), 0);
            ASSERT_EQ(shown, block);
            ASSERT_STATUS(vmxt7167_sectUserData_Q(own, data, 0, std::vector<std::int32_t>(12).data()), 0);
        }
    };
    std::jthread beside(work, other, 1100);
    work(session, 2200);
}

TEST_F(K7167TwoSessions, TheHostHearsOfAnErrorWhenTheModuleIsFreeAgain) {
    auto useOther = [](std::uint32_t, std::int32_t, void* other) {
        std::jthread([other] { EXPECT_STATUS(vmxt7167_sectCoun(*static_cast<std::uint32_t*>(other), 5), 0); });
    };
    vmxt7167_set_error_callback(session, useOther, &other);
    const std::int32_t one[] = {1};
    module->fail(rig::Fault::refuse, "dsp 808");
    EXPECT_STATUS(vmxt7167_readChanMultReg(session, 1, one, one), 0xBFFC0D4A);
    EXPECT_THAT(sent(), ElementsAre("dsp 808 1", "dsp 300 5", "dsp 300 5")) << "two records";
}

TEST_F(K7167TwoSessions, AFetchLeavesTheModuleFreeWhileItWaitsAndEndsWithItsSession) {
    ASSERT_STATUS(vmxt7167_frunRead(session, segment), 0);
    module->startLog();
    std::int32_t records = -1;
    auto fetching = std::async(std::launch::async, vmxt7167_fetchRawDataSize_Q, session, &records);
    test::awaitLog(*module, "in A16"); // it looks whether the measurement runs
    EXPECT_STATUS(vmxt7167_trigSour(other, 0), 0);
    EXPECT_STATUS(vmxt7167_close(session), 0);
    EXPECT_STATUS(fetching.get(), 0xBFFC0D30);
    EXPECT_EQ(records, -1);
}

TEST_F(K7167TwoSessions, ClosingFreesOnlyTheSessionsOwnRegisterLists) {
    ASSERT_STATUS(vmxt7167_close(other), 0);
    EXPECT_THAT(sent(), IsEmpty()) << "neither has opening sent anything";

    ASSERT_STATUS(vmxt7167_init(kResource, 1, 0, &other), 0);
    module->fail(rig::Fault::refuse, "dsp 610 1");
    ASSERT_STATUS(vmxt7167_readChanInfoFileName(other, "rc6004"), 0xBFFC0D4A);
    sent();
    ASSERT_STATUS(vmxt7167_close(session), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 611 1", "dsp 611 2"));
    ASSERT_STATUS(vmxt7167_close(other), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 615", "dsp 613 0", "dsp 613 1", "dsp 611 0"));
}

TEST_F(K7167TwoSessions, WithoutAResetTheByteLengthComesFromTheModule) {
    ASSERT_STATUS(vmxt7167_byteLeng(session, 10), 0);
    sent();
    ASSERT_STATUS(vmxt7167_prePatt(other, 1), 0);
    ASSERT_STATUS(vmxt7167_prePatt(other, 2), 0);
    EXPECT_THAT(sent(), ElementsAre("dsp 621", "dsp 175 10 4194304", "dsp 175 10 8388608"));

    ASSERT_STATUS(vmxt7167_byteLeng(session, 9), 0);
    std::uint32_t pattern = 0;
    EXPECT_STATUS(vmxt7167_prePatt_Q(other, &pattern), 0xBFFC0D13);
    EXPECT_EQ(test::nextError(vmxt7167_error_query, other).status, 0u) << "a misfit leaves no record";
}

TEST_F(K7167TwoSessions, SavingKeepsWhatTheSessionDoesNotKnow) {
    ASSERT_STATUS(vmxt7167_cpldRev(other, "B02"), 0);
    ASSERT_STATUS(vmxt7167_saveProdInfo(other), 0);
    ASSERT_STATUS(vmxt7167_readChanBdInfo(other, 5000, 2), 0);
    ASSERT_STATUS(vmxt7167_saveReadChanBdInfo(other), 0);
    ASSERT_STATUS(vmxt7167_reset(session), 0) << "the name of the definition is still there";
    char texts[5][16];
    vmxt7167_subIdn_Q(session, texts[0], texts[1], texts[2], texts[3], texts[4]);
    EXPECT_THAT(std::vector<std::string>(texts, texts + 5),
                ElementsAre("RC8011", "K7167-21004", "C01", "B02", "JP00000001"));

    open(0);
    ASSERT_STATUS(vmxt7167_readChanInfoFileName(session, "rc6004"), 0);
    ASSERT_STATUS(vmxt7167_saveReadChanBdInfo(session), 0);
    ASSERT_STATUS(vmxt7167_reset(other), 0);
    std::int32_t words = 0;
    double clock = 0;
    vmxt7167_readChanBdInfo_Q(other, &words, &clock);
    EXPECT_EQ(std::pair(words, clock), std::pair(5000, 2.0));
}
