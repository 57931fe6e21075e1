#include "modules/common/trig_sys.h"
#include "platform/failure.h"

#include <gtest/gtest.h>

#include <atomic>
#include <future>
#include <thread>

using namespace modules;

namespace {

/// A module that measures until it is told otherwise.
struct ModuleTriggerSystem : testing::Test {
    ModuleTriggerSystem() {
        trigger.setSeq([this] {
            ++starts;
            measuring = true;
            return 0;
        });
        trigger.setAbort([this] { measuring = false; });
        trigger.setMeasuring([this] { return measuring.load(); });
    }
    void end() {
        measuring = false;
        trigger.operationComplete();
    }

    std::atomic<int> starts = 0;
    std::atomic<bool> measuring = false;
    CTrigSys trigger;
};

} // namespace

TEST_F(ModuleTriggerSystem, AWaitReturnsAtTheEndOrAtAnAbortFromAnotherThread) {
    trigger.wai();
    for (auto finish : {std::function<void()>([this] { end(); }), std::function<void()>([this] { trigger.abor(); }),
                        std::function<void()>([this] { trigger.close(); })}) {
        ASSERT_EQ(trigger.initImm(), 0);
        EXPECT_THROW(trigger.initImm(), CTrigSys::xInitIgnored);
        auto waiting = std::async(std::launch::async, [this] { trigger.wai(); });
        finish();
        waiting.get();
    }
}

TEST_F(ModuleTriggerSystem, AnEndCountsBeforeItsSignalComes) {
    trigger.initImm();
    measuring = false;
    trigger.wai();
    trigger.initImm();
    measuring = false;
    EXPECT_EQ(trigger.initImm(), 0);
}

TEST_F(ModuleTriggerSystem, ALateSignalOfAnAbortedMeasurementDoesNotEndTheNextOne) {
    trigger.initImm();
    trigger.abor();
    trigger.initImm();
    trigger.operationComplete();
    EXPECT_THROW(trigger.initImm(), CTrigSys::xInitIgnored);
    end();
    EXPECT_EQ(trigger.initImm(), 0);
}

TEST_F(ModuleTriggerSystem, AnAbortDuringTheStartStopsTheModule) {
    trigger.setSeq([this] {
        trigger.abor();
        measuring = true; // the abort came before the module had started
        return 0;
    });
    trigger.initImm();
    EXPECT_FALSE(measuring);
    trigger.wai();
}

TEST_F(ModuleTriggerSystem, AFailedStartLeavesNothingRunning) {
    trigger.setSeq([] { return 5; });
    EXPECT_EQ(trigger.initImm(), 5);
    trigger.setSeq([]() -> platform::Status { throw platform::Failure{6}; });
    EXPECT_THROW(trigger.initImm(), platform::Failure);
    EXPECT_EQ(trigger.initCont(true), 6);
    EXPECT_FALSE(trigger.initCont_Q());
    trigger.wai();
}

TEST_F(ModuleTriggerSystem, ContinuousInitiationStartsAgainAfterEachEnd) {
    trigger.initCont(true);
    end();
    end();
    EXPECT_EQ(starts, 3);
    trigger.initCont(false);
    EXPECT_TRUE(measuring);
    end();
    EXPECT_EQ(starts, 3);
}
