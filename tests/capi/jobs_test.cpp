// Jobs in the background: what waits for them, what ends them, and where their errors go.
#include "tests/capi/scripted_core.h"
#include "tkr7300/app.h"

#include <limits>
#include <thread>

namespace test {
namespace {

class CapiJobs : public ScriptedSession {
protected:
    void SetUp() override { open(); }

    void startInBackground() {
        ASSERT_STATUS(tkr7300_executionMode(session, 0), 0);
        ASSERT_STATUS(tkr7300_executeSeq(session, 1), 0);
    }
    void onError(std::function<void(std::int32_t)> function) {
        callback = std::move(function);
        const auto hear = [](std::uint32_t, std::int32_t status, void* test) {
            static_cast<CapiJobs*>(test)->callback(status);
            heard.release();
        };
        ASSERT_STATUS(tkr7300_set_error_callback(session, hear, this), 0);
    }

    std::function<void(std::int32_t)> callback;
    static inline std::counting_semaphore<> heard{0};
};

TEST_F(CapiJobs, SomeFunctionsLeaveARunningJobAlone) {
    startInBackground();
    EXPECT_STATUS(tkr7300_BER_udsState(session, 5), 0);
    EXPECT_EQ(read(tkr7300_BER_udsState_Q), 1);
    EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(0, 1.0));
    EXPECT_STATUS(tkr7300opt_checkId(session), 0);
    EXPECT_STATUS(tkr7300_wai(session, 0), 0xBFFF0015);
    EXPECT_EQ(read(tkr7300_executeState_Q), 1);

    script->sequenceMayEnd.release();
    EXPECT_STATUS(tkr7300_wai(session, -1), 0);
    EXPECT_EQ(read(tkr7300_executeState_Q), 0);
    EXPECT_EQ(read(tkr7300_lastMeasureState_Q), 0);
    EXPECT_THAT(nextError().text, testing::HasSubstr("wai() timeout."));
}

TEST_F(CapiJobs, AllOthersAbortItFirst) {
    const std::function<std::int32_t()> calls[] = {
        [&] { return tkr7300_abort(session); },
        [&] { return tkr7300_abortFreeRunWrite(session); },
        [&] { return tkr7300_hfPattern(session, 1); },
        [&] { return tkr7300_rbw_Q(session, nullptr); },
    };
    for (const auto& call : calls) {
        startInBackground();
        EXPECT_STATUS(call(), 0);
        EXPECT_EQ(read(tkr7300_executeState_Q), 0);
        EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0xBFFF0030);
        EXPECT_THAT(nextError().text, testing::StartsWith(messageOf(0xBFFF0030) + "Aborted @"));
        EXPECT_EQ(nextError().code, 0u);
    }
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_EQ(read(tkr7300_lastMeasureState_Q), 0);
}

TEST_F(CapiJobs, AnOldAbortDoesNotEndTheNextHistogram) {
    startInBackground();
    ASSERT_STATUS(tkr7300_abort(session), 0);
    core->takeCalls();
    std::int32_t sections = 0;
    EXPECT_STATUS(tkr7300_execHistSample(session, 100, 1, 2, 3, 4, 5, 1, 2, &sections), 0);
    EXPECT_THAT(
        core->takeCalls(),
        testing::ElementsAre("selectPatternQ(*)", "execHistSample(100, 0, 1, 2, 3, 4, 5, 1, 2, *, 1)", "wai(-1)"));
}

TEST_F(CapiJobs, AnAbortEndsAHistogram) {
    core->onCall = [&](const std::string& operation) {
        if (operation == "execHistSample") core->awaitHardware();
    };
    const std::jthread other([&] {
        script->sequenceStarted.acquire();
        EXPECT_STATUS(tkr7300_abort(session), 0);
        script->sequenceMayEnd.release(); // so that a histogram that goes on fails the test, and does not hang it
    });
    std::int32_t sections = 0;
    EXPECT_ERROR(tkr7300_execHistSample(session, 100, 1, 2, 3, 4, 5, 1, 2, &sections), 0xBFFF0030, "Aborted");
}

TEST_F(CapiJobs, AUsersJobMayTakeAHistogram) {
    const auto takeHistogram = [](ITkr7300App*, intptr_t session) {
        std::int32_t sections = 0;
        return tkr7300_execHistSample(static_cast<std::uint32_t>(session), 100, 1, 2, 3, 4, 5, 1, 2, &sections);
    };
    const auto nothing = [](auto...) { return 0; };
    ITkr7300App& app = *tkr7300opt_app(session);
    app.registerUserMeasurement("noise", 0, nothing, nothing, takeHistogram, nothing);
    app.createUserMeasurement("noise", session);
    app.measureUserMeasurement();
    EXPECT_THAT(core->takeCalls(), testing::Contains(testing::StartsWith("execHistSample(100")));
}

TEST_F(CapiJobs, AnotherThreadAbortsAWaitingCall) {
    const std::jthread other([&] {
        script->sequenceStarted.acquire();
        EXPECT_STATUS(tkr7300_abort(session), 0);
    });
    EXPECT_ERROR(tkr7300_executeSeq(session, 1), 0xBFFF0030, "Aborted");
    EXPECT_EQ(nextError().code, 0u) << "recorded once";
}

TEST_F(CapiJobs, ASequenceThatEndedBadlyFailsItsJob) {
    core->onCall = [](const std::string& operation) {
        if (operation == "checkLastSequenceStatus") fail(0x80001112, "amplifier");
    };
    script->sequenceMayEnd.release();
    EXPECT_ERROR(tkr7300_executeSeq(session, 1), 0x80001112, "amplifier");
}

TEST_F(CapiJobs, TheWaitTakesUpToFourMillionSecondsOrNoLimit) {
    for (double seconds : {0.0, 4e6, -1.0, -1.0000005})
        EXPECT_STATUS(tkr7300_wai(session, seconds), 0) << seconds;
    for (double seconds : {4000001.0, -2.0, -0.5, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_ERROR(tkr7300_wai(session, seconds), 0x80001003, "timeout");
}

TEST_F(CapiJobs, ALateFailureIsInTheListWhenTheWaitReturns) {
    startInBackground();
    script->sequenceFailure = 0x80001111;
    script->sequenceMayEnd.release();
    EXPECT_STATUS(tkr7300_wai(session, -1), 0);
    EXPECT_EQ(nextError().code, 0x80001111);
    EXPECT_STATUS(read(tkr7300_lastMeasureState_Q), 0x80001111);
    EXPECT_EQ(nextError().code, 0u);
}

TEST_F(CapiJobs, TheCallbackFindsTheJobEndedAndMayAskFromAnyThread) {
    onError([&](std::int32_t status) {
        EXPECT_EQ(read(tkr7300_executeState_Q), 0);
        std::jthread([&] { EXPECT_STATUS(status, nextError().code); }).join();
    });
    startInBackground();
    script->sequenceFailure = 0x80001111;
    script->sequenceMayEnd.release();
    heard.acquire();

    EXPECT_STATUS(tkr7300_executionMode(session, 2), 0x80001003);
    EXPECT_TRUE(heard.try_acquire()) << "that of a failed call comes before the call returns";
}

// The second start holds the lock while it aborts the first job and needs the job thread for its own.
TEST_F(CapiJobs, ACallbackThatWaitsForTheLockHoldsUpNoJob) {
    onError([&](std::int32_t) { EXPECT_STATUS(tkr7300_rbw(session, 0), 0); });
    startInBackground();
    EXPECT_STATUS(tkr7300_executeSeq(session, 1), 0);
    heard.acquire();
    heard.acquire(); // of the second job, which the call-back aborted
    EXPECT_STATUS(tkr7300_close(session, nullptr), 0);
}

TEST_F(CapiJobs, ACallbackThatReadsItsErrorLeavesTheNextJobAlone) {
    static std::binary_semaphore nextJobRuns{0};
    onError([&](std::int32_t) {
        nextJobRuns.acquire();
        EXPECT_EQ(nextError().code, 0xBFFF0030);
    });
    startInBackground();
    EXPECT_STATUS(tkr7300_abort(session), 0);
    startInBackground();
    nextJobRuns.release();
    heard.acquire();
    ASSERT_EQ(read(tkr7300_executeState_Q), 1);
    script->sequenceMayEnd.release();
    EXPECT_STATUS(tkr7300_wai(session, -1), 0);
    EXPECT_EQ(read(tkr7300_lastMeasureState_Q), 0);
}

TEST_F(CapiJobs, TheCallbackMayCloseTheSession) {
    onError([&](std::int32_t) { EXPECT_STATUS(tkr7300_close(session, nullptr), 0); });
    startInBackground();
    script->sequenceFailure = 0x80001111;
    script->sequenceMayEnd.release();
    heard.acquire();
    script->destroyed.acquire();
}

TEST_F(CapiJobs, ClosingAbortsTheJobAndWaitsForACallUnderWay) {
    std::jthread caller([&] { EXPECT_STATUS(tkr7300_executeSeq(session, 1), 0); });
    script->sequenceStarted.acquire();
    std::jthread closer([&] { EXPECT_STATUS(tkr7300_close(session, nullptr), 0); });
    EXPECT_STATUS(tkr7300_wai(session, 1), 0xBFFF0015);
    EXPECT_FALSE(script->closed);
    script->sequenceMayEnd.release();
    caller.join();
    closer.join();

    open();
    startInBackground();
    EXPECT_STATUS(tkr7300_close(session, nullptr), 0);
    EXPECT_EQ(script->liveObjects, 0);
}

} // namespace
} // namespace test
