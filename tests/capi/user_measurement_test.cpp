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

/// Erases the band, writes a pattern of its own and reads the amplitude: in a revolution each, and then in one.
std::int32_t writeAndRead(ITkr7300App* app, intptr_t results) {
    constexpr std::int16_t kWriter = tkr7300_MODULE_DATA_GENERATOR, kReader = tkr7300_MODULE_PARAMETRIC;
    core::ITkr7300Core* core = nullptr;
    app->coreQ(&core);
    std::int16_t pattern = 0;
    app->createOptDataPattern(&pattern);
    app->optRepetitivePattern(pattern, 1);

    std::uint32_t steps[4] = {}, ids[4] = {}, segment = 0, segmentId = 0, sequence = 0, end = 0;
    core->createPrimitiveMoveWriteOffset(tkr7300_MODULE_HEAD_INTERFACE, &steps[0]);
    app->createPrimitiveWrite(pattern, 0, kWriter, &steps[1]);
    app->createPrimitiveRead(pattern, 0, kReader, tkr7300_OPTION_TAA, &steps[2]);
    app->createPrimitiveWriteRead(0, tkr7300_PATTERN_LF, kWriter, 0.2, pattern, kReader, tkr7300_OPTION_PW, 0.5,
                                  &steps[3]);
    core->createSegment(1, &segment);
    app->addStandardPrimitives(segment);
    for (std::size_t i = 0; i < std::size(steps); ++i)
        core->addPrimitive(segment, steps[i], &ids[i]);
    core->addPrimitive(segment, 0, &end);
    core->createSequence(1, &sequence);
    core->addSegment(sequence, segment, &segmentId);
    core->addSegment(sequence, 0, &end);
    core->setupSequence(sequence);

    app->runSequence(sequence);
    auto* pairs = reinterpret_cast<double*>(results);
    return core->prmResultQ(sequence, segmentId, ids[2], pairs) |
           core->prmResultQ(sequence, segmentId, ids[3], pairs + 2);
}

using CapiUserMeasurementOnTheBench = BenchSession;

TEST_F(CapiUserMeasurementOnTheBench, ItWritesAndReadsLikeABuiltInOne) {
    ASSERT_NO_FATAL_FAILURE(driveOn());
    ASSERT_STATUS(tkr7300_channelBitRate(session, 4e8), 0);
    ITkr7300App& app = *tkr7300opt_app(session);
    const auto nothing = [](ITkr7300App*, auto...) -> std::int32_t { return 0; };
    app.registerUserMeasurement("mine", 0, nothing, nothing, writeAndRead, nothing);
    double pairs[4] = {};
    std::int32_t handle = 0;
    app.setupUserMeasurement("mine", reinterpret_cast<intptr_t>(pairs), &handle);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0) << nextError().text;

    ASSERT_STATUS(tkr7300_hfPattern(session, 1), 0);
    ASSERT_STATUS(tkr7300_selectPattern(session, tkr7300_PATTERN_HF), 0);
    ASSERT_STATUS(tkr7300_measureTaa(session, 0, 1), 0);
    const double taa = std::get<0>(read(tkr7300_taa_Q));
    EXPECT_NEAR(pairs[0] + pairs[1], taa, 0.01 * taa);
    EXPECT_NEAR((pairs[2] + pairs[3]) / 2, 2e-9, 2e-11);

    ASSERT_STATUS(tkr7300_writeCurrent(session, 0), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    EXPECT_LT(pairs[0] + pairs[1], taa / 50) << "it has erased the track of the other";
}

} // namespace
} // namespace test
