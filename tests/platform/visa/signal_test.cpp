#include "tests/platform/visa/visa_fixture.h"

#include "rig/bus/vxi_module.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace {

class Signals : public Visa {
protected:
    Signals() {
        openManager();
        session = open("VXI0::6::INSTR");
        module = rig::instrument<rig::VxiModule>("VXI0::6::INSTR");
    }

    void waitForCalls(int count) {
        std::unique_lock lock(mutex);
        called.wait(lock, [&] { return calls >= count; });
    }

    ViStatus install(ViHndlr handler) { return viInstallHandler(session, VI_EVENT_VXI_SIGP, handler, this); }
    ViStatus uninstall(ViHndlr handler) { return viUninstallHandler(session, VI_EVENT_VXI_SIGP, handler, this); }
    ViStatus enable() { return viEnableEvent(session, VI_EVENT_VXI_SIGP, VI_HNDLR, VI_NULL); }
    ViStatus disable() { return viDisableEvent(session, VI_EVENT_VXI_SIGP, VI_HNDLR); }

    static ViStatus record(ViSession session, ViEventType type, ViEvent context, ViAddr self) {
        auto& test = *static_cast<Signals*>(self);
        EXPECT_EQ(session, test.session);
        EXPECT_EQ(type, VI_EVENT_VXI_SIGP);
        EXPECT_TRUE(test.isAllowed);
        ViUInt16 statusId = 0;
        EXPECT_EQ(viGetAttribute(context, VI_ATTR_SIGP_STATUS_ID, &statusId), VI_SUCCESS);
        std::this_thread::yield();
        EXPECT_TRUE(test.isAllowed);
        std::lock_guard lock(test.mutex);
        test.last = statusId;
        test.thread = std::this_thread::get_id();
        ++test.calls;
        test.called.notify_all();
        return VI_SUCCESS;
    }

    static ViStatus closeSession(ViSession session, ViEventType type, ViEvent context, ViAddr self) {
        EXPECT_EQ(viDisableEvent(session, VI_EVENT_VXI_SIGP, VI_HNDLR), VI_SUCCESS);
        EXPECT_EQ(viUninstallHandler(session, VI_EVENT_VXI_SIGP, closeSession, self), VI_SUCCESS);
        EXPECT_EQ(viClose(session), VI_SUCCESS);
        return record(session, type, context, self);
    }

    ViSession session = VI_NULL;
    std::shared_ptr<rig::VxiModule> module;
    std::atomic<bool> isAllowed = true;
    std::mutex mutex; // guards the rest
    std::condition_variable called;
    int calls = 0;
    ViUInt16 last = 0;
    std::thread::id thread;
};

TEST_F(Signals, TheHandlerLearnsTheStatusWordOnAnotherThread) {
    EXPECT_EQ(enable(), VI_ERROR_HNDLR_NINSTALLED);
    ASSERT_EQ(install(record), VI_SUCCESS);
    module->signal(0x02); // nobody listens yet
    ASSERT_EQ(enable(), VI_SUCCESS);
    module->signal(0x01);
    waitForCalls(1);
    std::lock_guard lock(mutex);
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(last, 0x0106);
    EXPECT_NE(thread, std::this_thread::get_id());
}

TEST_F(Signals, NoCallRunsAfterDisablingOrUninstalling) {
    for (int round = 0; round < 200; ++round) {
        ASSERT_EQ(install(record), VI_SUCCESS);
        ASSERT_EQ(enable(), VI_SUCCESS);
        for (int i = 0; i < 3; ++i)
            module->signal(0x01);
        const bool disablesFirst = round % 2 == 0;
        ASSERT_EQ(disablesFirst ? disable() : uninstall(record), VI_SUCCESS);
        isAllowed = false;
        ASSERT_EQ(disablesFirst ? uninstall(record) : disable(), VI_SUCCESS);
        isAllowed = true;
    }
}

TEST_F(Signals, AHandlerMayCloseItsOwnSession) {
    ASSERT_EQ(install(closeSession), VI_SUCCESS);
    ASSERT_EQ(enable(), VI_SUCCESS);
    module->signal(0x01);
    waitForCalls(1);
    EXPECT_EQ(viClose(session), VI_ERROR_INV_OBJECT);
}

} // namespace
