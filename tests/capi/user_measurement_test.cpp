// Measurements of the user's own, and through them the current job, the set-ups and the last executed job.
#include "tests/capi/fixture.h"

#include "core/errors/error_info.h"
#include "core/interface/core.h"
#include "tkr7300/app.h"

#include <functional>
#include <semaphore>
#include <stdexcept>
#include <thread>
#include <utility>

namespace test {
namespace {

using testing::ElementsAre;

class CapiUserMeasurement : public BareSession {
protected:
    void SetUp() override {
        open();
        present = this;
        ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
        app = tkr7300opt_app(session);
        enrol("mine");
    }
    void TearDown() override { tkr7300_close(session, nullptr); }

    void enrol(const char* name) {
        app->registerUserMeasurement(
            name, kWide, [](ITkr7300App*) { return present->note("init"); },
            [](ITkr7300App*) { return present->note("close"); },
            [](ITkr7300App* proxy, intptr_t data) {
                EXPECT_EQ(proxy, present->app->proxyQ());
                present->inJob();
                return present->note("execute " + std::to_string(data));
            },
            [](ITkr7300App*, intptr_t data) { return present->note("release " + std::to_string(data)); });
    }
    std::int32_t note(const std::string& event) {
        log.push_back(event);
        return handlerStatus;
    }
    std::vector<std::string> events() { return std::exchange(log, {}); }
    std::int32_t setup(intptr_t data) {
        std::int32_t handle = -1;
        app->setupUserMeasurement("mine", data, &handle);
        return handle;
    }
    /// The user data of the last executed job; -1 when there is none.
    intptr_t last() {
        intptr_t data = -1;
        const std::int32_t status = statusThrownBy([&] { app->lastUserMeasurementDataQ("mine", &data); });
        EXPECT_STATUS(status, data == -1 ? 0x80001005 : 0);
        return data;
    }

    static constexpr intptr_t kWide = intptr_t{1} << 40;
    static inline CapiUserMeasurement* present = nullptr;
    ITkr7300App* app = nullptr;
    std::function<void()> inJob = [] {};
    std::int32_t handlerStatus = 0;
    std::vector<std::string> log;
};

TEST_F(CapiUserMeasurement, ARegistrationHasANameAndAllHandlersOrNone) {
    intptr_t value = 0;
    app->userMeasurementValueQ("mine", &value);
    EXPECT_EQ(value, kWide);
    const auto noop = [](ITkr7300App*) { return 0; };
    const std::function<void()> refused[] = {
        [&] { enrol(""); },
        [&] { enrol(std::string(512, 'n').c_str()); },
        [&] { app->registerUserMeasurement("half", 0, noop, noop, nullptr, nullptr); },
        [&] { app->userMeasurementValueQ("other", &value); },
        [&] { app->createUserMeasurement("other", 1); },
        [&] { app->userMeasurementDataQ("mine", &value); },
        [&] { app->measureUserMeasurement(); },
    };
    for (const auto& call : refused)
        EXPECT_STATUS(statusThrownBy(call), 0x80001003) << &call - refused;
}

TEST_F(CapiUserMeasurement, ANewCurrentJobReleasesTheOldOneButNoSetup) {
    app->createUserMeasurement("mine", 1);
    app->measureUserMeasurement();
    EXPECT_EQ(last(), 1);
    app->createUserMeasurement("mine", kWide);
    EXPECT_EQ(last(), -1);
    intptr_t data = 0;
    app->userMeasurementDataQ("mine", &data);
    EXPECT_EQ(data, kWide);
    EXPECT_THAT(events(), ElementsAre("execute 1", "release 1"));

    const std::int32_t handle = setup(3);
    EXPECT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_STATUS(tkr7300_measure(session, handle), 0);
    app->releaseUserMeasurement();
    EXPECT_EQ(last(), 3);
    EXPECT_STATUS(tkr7300_executeSeq(session, 0), 0x80001201);
    EXPECT_EQ(last(), -1);
    EXPECT_THAT(events(), ElementsAre("execute 3", "execute 3", "release " + std::to_string(kWide)));
}

TEST_F(CapiUserMeasurement, ThereAreFiveHundredSetupsAndAHandleIsItsWholeValue) {
    for (int i = 1; i <= 500; ++i)
        ASSERT_EQ(setup(i), i);
    std::int32_t handle = -1;
    EXPECT_STATUS(statusThrownBy([&] { app->setupUserMeasurement("mine", 0, &handle); }), 0x80000002);
    EXPECT_EQ(handle, 0);
    for (const std::int32_t bad : {0, 501, -1, 65537}) {
        EXPECT_STATUS(tkr7300_measure(session, bad), 0x80001003);
        EXPECT_STATUS(tkr7300_releaseSetup(session, bad), 0x80001003);
        EXPECT_STATUS(tkr7300_printTestHndl(session, 1, bad), 0x80001003);
    }

    ASSERT_STATUS(tkr7300_measure(session, 7), 0);
    ASSERT_STATUS(tkr7300_releaseSetup(session, 7), 0);
    EXPECT_EQ(last(), -1);
    EXPECT_STATUS(tkr7300_measure(session, 7), 0x80001003);
    EXPECT_EQ(setup(77), 7);
    intptr_t data = 0;
    app->setupUserMeasurementDataQ("mine", 7, &data);
    EXPECT_EQ(data, 77);
}

TEST_F(CapiUserMeasurement, AFailingHandlerIsReportedAndStillEverythingIsReleased) {
    setup(1);
    setup(2);
    handlerStatus = 5; // a warning is no failure
    EXPECT_STATUS(tkr7300_measure(session, 1), 0);
    handlerStatus = tkr7300_ERROR_HARD;
    EXPECT_ERROR(tkr7300_measure(session, 1), 0x80001111, "");
    inJob = [] { throw std::logic_error("the user's own"); };
    EXPECT_ERROR(tkr7300_measure(session, 1), 0x80001100, "");
    events();
    EXPECT_ERROR(tkr7300_releaseSetupAll(session), 0x80001111, "");
    EXPECT_THAT(events(), ElementsAre("release 1", "release 2"));
    EXPECT_EQ(setup(3), 1);
    EXPECT_STATUS(tkr7300_close(session, nullptr), 0);
    EXPECT_THAT(events(), ElementsAre("release 3", "close"));
}

TEST_F(CapiUserMeasurement, HandlersFollowTheLifeOfTheSession) {
    setup(1);
    app->createUserMeasurement("mine", 2);
    enrol("mine");
    EXPECT_THAT(events(), testing::IsEmpty());
    ASSERT_STATUS(tkr7300_reset(session, nullptr), 0);
    EXPECT_THAT(events(), ElementsAre("release 1", "release 2", "init"));
    setup(3);
    enrol("another");
    EXPECT_THAT(events(), ElementsAre("release 3"));
}

TEST_F(CapiUserMeasurement, AJobMayUseItsSessionButNotPullItAway) {
    inJob = [&] {
        app->lock();
        app->selectPattern(3);
        app->unlock();
        EXPECT_STATUS(tkr7300_hfPattern(session, 9), 0);
        EXPECT_STATUS(tkr7300_abort(session), 0);
        EXPECT_STATUS(tkr7300_wai(session, -1), 0);
        EXPECT_STATUS(tkr7300_measure(session, 1), 0x80001100);
        EXPECT_STATUS(tkr7300_releaseSetup(session, 1), 0x80001100);
        EXPECT_STATUS(tkr7300_reset(session, nullptr), 0x80001100);
        EXPECT_STATUS(tkr7300_close(session, nullptr), 0x80001100);
    };
    EXPECT_STATUS(tkr7300_measure(session, setup(1)), 0);
    EXPECT_EQ(read(tkr7300_selectPattern_Q), 3);
    EXPECT_EQ(read(tkr7300_hfPattern_Q), 9);
    EXPECT_EQ(last(), 1);
}

TEST_F(CapiUserMeasurement, ACallThatFailsInsideAJobCallsBackWhenTheSessionIsFree) {
    static std::binary_semaphore heard{0};
    const auto hear = [](std::uint32_t handle, std::int32_t status, void*) {
        EXPECT_STATUS(status, 0x80001003);
        std::int16_t running = 1;
        EXPECT_STATUS(tkr7300_executeState_Q(handle, &running), 0);
        EXPECT_EQ(running, 0);
        if (!running) std::jthread([&] { EXPECT_STATUS(tkr7300_hfPattern(handle, 9), 0); }).join();
        heard.release();
    };
    ASSERT_STATUS(tkr7300_set_error_callback(session, hear, nullptr), 0);
    inJob = [&] { EXPECT_STATUS(tkr7300_hfPattern(session, 51), 0x80001003); };
    EXPECT_STATUS(tkr7300_measure(session, setup(1)), 0);
    heard.acquire();
    EXPECT_EQ(nextError().code, 0x80001003);
}

TEST_F(CapiUserMeasurement, AnAbortReachesAJobAtItsNextSequence) {
    std::jthread aborter;
    inJob = [&] {
        aborter = std::jthread([&] { EXPECT_STATUS(tkr7300_abort(session), 0); });
        while (statusThrownBy([&] { app->runSequence(0); }) != platform::status(0xBFFF0030))
            std::this_thread::yield();
    };
    EXPECT_ERROR(tkr7300_measure(session, setup(1)), 0xBFFF0030, "Aborted");
}

TEST_F(CapiUserMeasurement, ItHasPatternsOfItsOwnOnTheSessionsCore) {
    std::int16_t number = 0, period = 0;
    app->createOptDataPattern(&number);
    app->optRepetitivePattern(number, 6);
    app->selectPattern(number);
    core::ITkr7300Core* core = nullptr;
    app->coreQ(&core);
    core->optRepetitivePatternQ(number, &period);
    EXPECT_EQ(period, 6);
    EXPECT_EQ(read(tkr7300_selectPattern_Q), number);
    EXPECT_ERROR(tkr7300_selectPattern(session, number), 0x80001003, "Data Pattern");
}

} // namespace
} // namespace test
