// Sessions from their opening to their end, when the core fails or hangs on the way.
#include "tests/capi/scripted_core.h"

#include <limits>
#include <stdexcept>
#include <thread>

namespace test {
namespace {

using testing::StartsWith;

class CapiLifetime : public ScriptedSession {
protected:
    /// From now on; also for the calls that open the session.
    void failIn(const std::string& operation, std::function<void()> failure) {
        script->onCall = [=](const std::string& called) {
            if (called == operation) failure();
        };
        if (core) core->onCall = script->onCall;
    }
};

TEST_F(CapiLifetime, AFailedOpeningGivesEverythingBack) {
    for (const char* step :
         {"optRepetitivePattern", "rollOffPattern", "prmGateConfig", "segSweepParam", "instrSessionQ"}) {
        core = nullptr;
        script->closed = false;
        failIn(step, [] { fail(0x80001111); });
        session = 77;
        EXPECT_STATUS(tkr7300_init(0, nullptr, nullptr, &session), 0x80001111) << step;
        EXPECT_EQ(session, 0u);
        EXPECT_EQ(script->liveObjects, 0) << step;
        EXPECT_TRUE(script->closed);
        EXPECT_TRUE(script->destroyed.try_acquire());
    }
}

TEST_F(CapiLifetime, ASessionWhoseOptionCheckFailsStaysOpen) {
    failIn("subIdnQ", [] { fail(0x80001111); });
    EXPECT_STATUS(tkr7300_init(0, nullptr, nullptr, &session), 0x80001111);
    EXPECT_STATUS(tkr7300opt_checkId(session), 0);
    EXPECT_EQ(nextError().code, 0u);
}

TEST_F(CapiLifetime, ClosingEndsTheSessionEvenWhenTheCoreFails) {
    open();
    failIn("close", [] { fail(0x80000004); });
    EXPECT_STATUS(tkr7300_close(session, statuses), 0x80000004);
    EXPECT_STATUS(tkr7300_close(session, statuses), 0x80000001);
    EXPECT_EQ(script->liveObjects, 0);
    EXPECT_TRUE(script->destroyed.try_acquire());
}

TEST_F(CapiLifetime, TheSessionOpenedLastDecidesOnTheOptionForAll) {
    openWithOption();
    const std::pair<std::vector<std::string>, std::uint32_t> cases[] = {
        {{"K7161B", "K7163D"}, 0x8000100D},           {{"K7164B", "K7163C", "K7161B"}, 0},
        {{"K7161A", "K7163D", "K7164B"}, 0x8000100D}, {{"K7161B", "K7163B", "K7164B"}, 0x8000100D},
        {{"K7161B", "K7163D", "K7164B"}, 0},
    };
    for (const auto& [models, status] : cases) {
        script->models = models;
        const char* names[] = {"a", "b", "c"};
        std::uint32_t other = 0;
        ASSERT_STATUS(tkr7300_init(3, names, statuses, &other), 0);
        ASSERT_STATUS(tkr7300_close(other, nullptr), 0);
        EXPECT_STATUS(tkr7300_positionControlMarkPitch(session, 1e-6), status) << testing::PrintToString(models);
    }
    EXPECT_EQ(nextError().code, 0u);
}

TEST_F(CapiLifetime, AfterAFailedResetTheSessionHasItsDefaultsAndItsWatch) {
    open();
    const int objects = script->liveObjects;
    ASSERT_STATUS(tkr7300_noiseReference(session, 0.05), 0);
    failIn("reset", [&] {
        EXPECT_EQ(script->liveObjects, 0) << "their handles will mean nothing";
        fail(0x80000005);
    });
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0x80000005);
    EXPECT_EQ(script->liveObjects, objects);
    EXPECT_EQ(read(tkr7300_noiseReference_Q), 1e-4);
    EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(1, 1.0));
}

TEST_F(CapiLifetime, AResetThatCannotMakeThePrimitivesIsMendedByTheNext) {
    open();
    failIn("prmGateConfig", [] { fail(0x80001111); });
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0x80001111);
    core->onCall = nullptr;
    EXPECT_STATUS(tkr7300_burstFrequencyConfig(session, 2e8), 0x8000100E);
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_STATUS(tkr7300_burstFrequencyConfig(session, 2e8), 0);
}

TEST_F(CapiLifetime, SelfTestMessagesFitTheirBuffers) {
    open({"a"});
    std::int16_t result = 0;
    std::string message(300, '.');
    char* messages[] = {message.data()};
    EXPECT_ERROR(tkr7300_self_test(session, &result, messages, statuses), 0x80001009, "");
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_STATUS(tkr7300_self_test(session, &result, messages, statuses), 0);
    EXPECT_EQ(message, std::string(255, 'x') + '\0' + std::string(44, '.'));
    EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(0, 1.0));
}

TEST_F(CapiLifetime, ForeignExceptionsBecomeRecordedStatuses) {
    open();
    failIn("hfPattern", [] { throw std::bad_alloc(); });
    EXPECT_ERROR(tkr7300_hfPattern(session, 1), 0x80000002, "");
    failIn("hfPattern", [] { throw std::runtime_error("odd"); });
    EXPECT_ERROR(tkr7300_hfPattern(session, 1), 0x80001100, "");
    failIn("hfPattern", [] { fail(0); });
    EXPECT_STATUS(tkr7300_hfPattern(session, 1), 0);
    EXPECT_THAT(nextError().text, StartsWith("VI_SUCCESS"));
}

TEST_F(CapiLifetime, ResultQueriesFillTheirArraysAndPassOnTheStatusEachInItsWay) {
    openWithOption();
    for (const std::uint32_t status : {0x00001120u, 0x80001107u}) {
        script->resultStatus = platform::status(status);
        double value = 0;
        std::int32_t count = 0;
        EXPECT_ERROR(tkr7300_result_Q(session, 1, 1, 1, &value), status, "");
        EXPECT_EQ(value, 42);
        EXPECT_STATUS(tkr7300_subsegResult_Q(session, 1, 1, 1, 0, &value), 0);
        EXPECT_STATUS(tkr7300_BER_errorHistogram_Q(session, 1, &count), status == 0x1120 ? 0 : status);
        EXPECT_EQ(count, 42);
    }
}

class CapiDriveCheck : public ScriptedSession {
protected:
    void SetUp() override {
        open();
        ASSERT_STATUS(tkr7300_set_error_callback(session, hear, this), 0);
    }

    static void hear(std::uint32_t, std::int32_t status, void* test) {
        auto& self = *static_cast<CapiDriveCheck*>(test);
        if (status != tkr7300_ERROR_INTERLOCK) return;
        self.onFault();
        self.faultHeard.release();
    }

    std::function<void()> onFault = [] {};
    static inline std::counting_semaphore<> faultHeard{0};
};

TEST_F(CapiDriveCheck, TheIntervalIsClampedAndAResetBringsBackTheDefault) {
    const std::tuple<std::int16_t, double, int, double> cases[] = {{7, 0.5, 1, 0.5}, {0, -3, 0, 0}, {1, 100, 1, 60}};
    for (const auto& [on, interval, keptOn, keptInterval] : cases) {
        EXPECT_STATUS(tkr7300_driveCheckMode(session, on, interval), 0);
        EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(keptOn, keptInterval));
    }
    EXPECT_ERROR(tkr7300_driveCheckMode(session, 0, std::numeric_limits<double>::quiet_NaN()), 0x80001003, "");
    EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(1, 60.0));
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    EXPECT_EQ(read(tkr7300_driveCheckMode_Q), std::tuple(1, 1.0));
}

TEST_F(CapiDriveCheck, AFaultAbortsTheWaitingCallAndSwitchesTheOutputsOff) {
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 0.1), 0);
    const std::jthread spinstand([&] {
        script->sequenceStarted.acquire();
        script->driveFault = 0x8000110B;
    });
    EXPECT_STATUS(tkr7300_executeSeq(session, 1), 0xBFFF0030);
    EXPECT_STATUS(tkr7300_hfPattern(session, 1), 0);
    EXPECT_EQ(script->outputsSwitchedOff, 1) << "no call gets in before they are off";
    faultHeard.acquire();
    EXPECT_THAT((std::vector{nextError().code, nextError().code}),
                testing::UnorderedElementsAre(0x8000110B, 0xBFFF0030));

    script->driveFault = 0x8000110B;
    faultHeard.acquire(); // the check goes on
}

TEST_F(CapiDriveCheck, AJobThatWasBeingBuiltAtAFaultDoesNotGetAheadOfTheSwitchingOff) {
    static std::binary_semaphore switchingOff{0}, callEnded{0};
    core->onCall = [&](const std::string& operation) {
        if (operation == "createSequence") {
            script->driveFault = 0x8000110B;
            switchingOff.acquire();
        } else if (operation == "outputState") {
            switchingOff.release();
            callEnded.acquire();
        }
    };
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 0.1), 0);
    script->sequenceMayEnd.release();
    EXPECT_STATUS(tkr7300_write(session, 0), 0xBFFF0030);
    EXPECT_FALSE(script->sequenceStarted.try_acquire());
    callEnded.release();
    faultHeard.acquire();

    EXPECT_STATUS(tkr7300_executeSeq(session, 1), 0) << "later jobs run again";
}

TEST_F(CapiDriveCheck, AResetSwitchesItOnAgain) {
    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    script->driveFault = 0x8000110B;
    faultHeard.acquire();
    EXPECT_EQ(nextError().code, 0x8000110B);
}

TEST_F(CapiDriveCheck, TheCallbackMayCloseTheSession) {
    onFault = [&] { EXPECT_STATUS(tkr7300_close(session, nullptr), 0); };
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 0.1), 0);
    script->driveFault = 0x8000110B;
    faultHeard.acquire();
    EXPECT_TRUE(script->closed);
    script->destroyed.acquire();
}

TEST_F(CapiDriveCheck, ACheckThatHangsIsLeftBehindAndClosesTheCoreLater) {
    script->driveCheckHangs = true;
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 0), 0);
    script->checkHangs.acquire();
    EXPECT_STATUS(tkr7300_driveCheckMode(session, 0, 5), 0);
    EXPECT_STATUS(tkr7300_close(session, statuses), 0);
    EXPECT_STATUS(tkr7300opt_checkId(session), 0x80000001);
    EXPECT_FALSE(script->closed) << "not under the running check";
    EXPECT_EQ(script->outputsSwitchedOff, 1);

    script->driveFault = 0x8000110B;
    script->checkMayEnd.release();
    script->destroyed.acquire();
    EXPECT_TRUE(script->closed);
    EXPECT_FALSE(faultHeard.try_acquire()) << "no call-back after the end of the session";
}

} // namespace
} // namespace test
