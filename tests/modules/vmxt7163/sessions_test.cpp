// Aborts and continuous output, beside other commands and other sessions.
#include "tests/modules/vmxt7163/fixture.h"

#include <thread>
#include <utility>

namespace {

struct K7163TwoSessions : K7163 {
    K7163TwoSessions() { EXPECT_STATUS(vmxt7163_init(kResource, 1, 0, &other), 0); }
    ~K7163TwoSessions() override { vmxt7163_close(other); }

    /// The module refuses a start while it puts something out.
    static bool isPuttingOut(std::uint32_t idle) {
        const bool isRefused = static_cast<std::uint32_t>(vmxt7163_initFrun(idle)) == 0xBFFC0D43;
        vmxt7163_abor(idle);
        return isRefused;
    }

    std::uint32_t other = 0;
};

} // namespace

TEST_F(K7163TwoSessions, AnAbortThatFailedCanBeRepeated) {
    ASSERT_STATUS(vmxt7163_trigCoun(session, -1), 0);
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    module->fail(rig::Fault::timeOut, "out A16");
    EXPECT_STATUS(vmxt7163_abor(session), 0xBFFF0015);
    EXPECT_EQ(test::nextError(vmxt7163_error_query, session).status, 0xBFFF0015) << "VISA's failure is recorded";
    EXPECT_TRUE(isPuttingOut(other));
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_FALSE(isPuttingOut(other));
}

TEST_F(K7163TwoSessions, AStartWhoseAnswerIsLostLeavesNothingRunning) {
    ASSERT_STATUS(vmxt7163_trigCoun(session, -1), 0);
    for (const auto& [start, command] : {std::pair(&vmxt7163_initImm, "dsp 1070"), {&vmxt7163_initFrun, "dsp 1072"}}) {
        SCOPED_TRACE(command);
        module->startLog();
        module->beforeCommands([this, command, isLost = false]() mutable {
            if (!module->log(command).empty() && !std::exchange(isLost, true))
                module->fail(rig::Fault::timeOut, "in A32");
        });
        EXPECT_STATUS(start(session), 0xBFFF0015);
        module->beforeCommands(nullptr);
        EXPECT_FALSE(isPuttingOut(other));
    }
}

TEST_F(K7163TwoSessions, AStartThatCouldNotBeTakenBackStaysTheSessionsOwn) {
    ASSERT_STATUS(vmxt7163_trigCoun(session, -1), 0);
    for (const auto& [start, command] : {std::pair(&vmxt7163_initImm, "dsp 1070"), {&vmxt7163_initFrun, "dsp 1072"}}) {
        for (const bool startsAgain : {false, true}) {
            SCOPED_TRACE(command);
            module->startLog();
            module->beforeCommands([this, command] {
                if (!module->log(command).empty()) module->fail(rig::Fault::timeOut);
            });
            EXPECT_STATUS(start(session), 0xBFFF0015);
            EXPECT_STATUS(vmxt7163_abor(session), 0xBFFF0015) << "the bus is still silent";
            module->beforeCommands(nullptr);
            if (startsAgain) {
                EXPECT_STATUS(start(session), 0);
            }
            EXPECT_STATUS(vmxt7163_abor(session), 0);
            EXPECT_FALSE(isPuttingOut(other));
        }
    }
}

TEST_F(K7163TwoSessions, ASessionWhoseOutputHasEndedStopsNoOther) {
    ASSERT_STATUS(vmxt7163_initImm(session), 0);
    ASSERT_STATUS(vmxt7163_wai(session), 0);
    ASSERT_STATUS(vmxt7163_initFrun(other), 0);
    EXPECT_STATUS(vmxt7163_abor(session), 0);
    EXPECT_TRUE(isPuttingOut(session));

    // The free run of `other` is ended for it, and then it closes.
    ASSERT_STATUS(vmxt7163_aborFrun(session), 0);
    ASSERT_STATUS(vmxt7163_initFrun(session), 0);
    ASSERT_STATUS(vmxt7163_close(other), 0);
    ASSERT_STATUS(vmxt7163_init(kResource, 1, 0, &other), 0);
    EXPECT_TRUE(isPuttingOut(other));
}

TEST_F(K7163TwoSessions, ContinuousOutputGoesOnThoughACommandIsAtWorkAsAnOutputEnds) {
    ASSERT_STATUS(vmxt7163_trigCoun(session, 20), 0); // 167 ms
    ASSERT_STATUS(vmxt7163_initCont(session, 1), 0);
    module->setCommandTime(std::chrono::seconds(1));
    ASSERT_STATUS(vmxt7163_gateDest(other, 0), 0);
    module->startLog();
    test::awaitLog(*module, "dsp 1070", 2);
}

TEST_F(K7163TwoSessions, ARefusedRestartIsRecordedAndEndsContinuousOutput) {
    int heard = 0;
    auto count = [](std::uint32_t, std::int32_t, void* heard) { ++*static_cast<int*>(heard); };
    vmxt7163_set_error_callback(session, count, &heard);
    ASSERT_STATUS(vmxt7163_initCont(session, 1), 0);
    refuse(-23, "dsp 1074");
    for (std::uint16_t on = 1; on != 0; std::this_thread::yield())
        ASSERT_STATUS(vmxt7163_initCont_Q(session, &on), 0);
    const test::RecordedError error = test::nextError(vmxt7163_error_query, session);
    EXPECT_EQ(std::pair(error.status, error.text), std::pair(0xBFFC0D54, std::string("init_cont();")));
    EXPECT_EQ(heard, 1);
}
