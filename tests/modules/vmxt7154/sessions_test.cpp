// Several sessions on one module, and all ways out of a free run.
#include "tests/modules/vmxt7154/fixture.h"

#include <future>
#include <thread>
#include <tuple>

namespace {

constexpr std::uint16_t kControl = 2, kMeasure = 6, kStopHigh = 26, kStopLow = 30, kAttenuator = 66;

struct K7154TwoSessions : K7154 {
    K7154TwoSessions() { EXPECT_STATUS(vmxt7154_init(kResource, 1, 0, &other), 0); }
    ~K7154TwoSessions() override { vmxt7154_close(other); }

    static std::int32_t measure(std::uint32_t own) {
        std::int32_t first = 0, second = 0;
        const std::int32_t status = vmxt7154_initImmSeq(own);
        return status != 0 ? status : vmxt7154_fetch_Q(own, &first, &second);
    }
    /// It runs until it is aborted.
    static void startEndless(std::uint32_t own) {
        module().fail(rig::Fault::timeOut, "measure");
        ASSERT_STATUS(vmxt7154_initImmSeq(own), 0);
    }
    std::tuple<int, int> armFieldAndStopCount() const {
        return {peek(kControl) & 0xF0, peek(kStopHigh) << 16 | peek(kStopLow)};
    }

    std::uint32_t other = 0;
};

} // namespace

TEST_F(K7154TwoSessions, TheLastOneSwitchesTheInterrupterOff) {
    module().startLog();
    ASSERT_STATUS(vmxt7154_close(session), 0);
    EXPECT_TRUE(module().log("out").empty());
    EXPECT_STATUS(measure(other), 0);

    ASSERT_STATUS(vmxt7154_init("VXI0::5::INSTR", 0, 0, &session), 0); // keeps the bench
    ASSERT_STATUS(vmxt7154_close(other), 0);
    EXPECT_EQ(module().log("out").back(), "out A16 0x00001C 0xFF80");
    ASSERT_STATUS(vmxt7154_init(kResource, 1, 0, &other), 0);
    EXPECT_STATUS(measure(other), 0) << "also without a reset";
}

TEST_F(K7154TwoSessions, AnIdleOneLeavesTheMeasurementAlone) {
    ASSERT_STATUS(measure(session), 0); // its signal reaches both
    startEndless(session);
    module().startLog();
    module().signal(1);
    EXPECT_STATUS(vmxt7154_initImmSeq(other), 0xBFFC0D10);
    EXPECT_STATUS(vmxt7154_abor(other), 0);
    EXPECT_STATUS(vmxt7154_initFrun(other), 0xBFFC0D10);
    EXPECT_STATUS(vmxt7154_aborFrun(other), 0);
    EXPECT_STATUS(vmxt7154_close(other), 0);
    EXPECT_TRUE(module().log("out").empty());
    EXPECT_EQ(peek(kAttenuator), 0x18) << "25 dB";
}

TEST_F(K7154TwoSessions, AResetEndsTheWaitsOfBothAlsoWhenItFails) {
    for (std::uint32_t measuring : {session, other}) {
        startEndless(measuring);
        auto waiting = std::async(std::launch::async, vmxt7154_wai, measuring);
        module().fail(rig::Fault::refuse, "configure");
        EXPECT_STATUS(vmxt7154_reset(session), 0xBFFC0D34);
        EXPECT_STATUS(waiting.get(), 0);
    }
}

TEST_F(K7154TwoSessions, SettingsMadeDuringAFreeRunOutlastIt) {
    ASSERT_STATUS(vmxt7154_initFrun(session), 0);
    ASSERT_STATUS(vmxt7154_aper(session, 1e-3), 0);
    ASSERT_STATUS(vmxt7154_trigDel(session, 2e-3), 0);
    EXPECT_EQ(armFieldAndStopCount(), std::tuple(0xA0, 0x1FFFFF));
    ASSERT_STATUS(vmxt7154_armSour(session, 3), 0);
    ASSERT_STATUS(vmxt7154_aborFrun(session), 0);
    EXPECT_EQ(armFieldAndStopCount(), std::tuple(0x30, 119995));
}

TEST_F(K7154TwoSessions, NoWayOutOfAFreeRunSpoilsTheNextMeasurement) {
    ASSERT_STATUS(vmxt7154_aper(session, 1e-3), 0);
    const auto before = armFieldAndStopCount();
    for (const char* access : {"out A24 0x000006", "out A24 0x00001E", "out A24 0x000002", "out A16 0x000024"}) {
        SCOPED_TRACE(access);
        module().fail(rig::Fault::timeOut, access);
        EXPECT_STATUS(vmxt7154_initFrun(session), 0xBFFF0015);
        EXPECT_STATUS(measure(session), 0);

        ASSERT_STATUS(vmxt7154_initFrun(session), 0);
        module().fail(rig::Fault::timeOut, access);
        EXPECT_STATUS(vmxt7154_aborFrun(session), 0xBFFF0015);
        EXPECT_STATUS(measure(session), 0);
        EXPECT_EQ(armFieldAndStopCount(), before);
    }
    ASSERT_STATUS(vmxt7154_initFrun(other), 0);
    ASSERT_STATUS(vmxt7154_close(other), 0);
    EXPECT_EQ(armFieldAndStopCount(), before);
    EXPECT_EQ(peek(kMeasure) & 0xB, 2) << "neither ready nor measuring";
    EXPECT_STATUS(measure(session), 0);
}

TEST_F(K7154TwoSessions, AFreeRunThatOutlastsItsSessionSpoilsNoMeasurement) {
    ASSERT_STATUS(vmxt7154_close(session), 0);
    ASSERT_STATUS(vmxt7154_init("VXI0::5::INSTR", 0, 0, &session), 0); // keeps the bench
    ASSERT_STATUS(vmxt7154_aper(other, 1e-3), 0);
    for (const int timeOuts : {1, 2}) {
        ASSERT_STATUS(vmxt7154_initFrun(other), 0);
        module().fail(rig::Fault::timeOut, "out A24 0x000006", timeOuts);
        ASSERT_STATUS(vmxt7154_close(other), 0);
        ASSERT_STATUS(vmxt7154_init(kResource, 1, 0, &other), 0);
        ASSERT_STATUS(vmxt7154_initImmSeq(other), 0);
        std::uint16_t stopCount = 0;
        ASSERT_STATUS(vmxt7154_peek(other, 2, kStopLow, &stopCount), 0);
        ASSERT_EQ(stopCount, timeOuts == 1 ? 39999 : 0) << "the former window, or else the new session's own";
        EXPECT_STATUS(vmxt7154_wai(other), 0);
    }
}

TEST_F(K7154TwoSessions, NeitherFetchesTheOthersCounts) {
    std::int32_t count = 0;
    ASSERT_STATUS(measure(session), 0);
    ASSERT_STATUS(measure(other), 0);
    EXPECT_STATUS(vmxt7154_fetch_Q(session, &count, &count), 0xBFFC0D36);
    EXPECT_STATUS(measure(session), 0);
}

TEST_F(K7154TwoSessions, AMeasurementStartsOnlyWhenTheFreeRunIsWhollyOver) {
    // The host hears of a failure in the middle of putting back, and measures at once.
    std::int32_t measured = -1;
    auto measureNow = [](std::uint32_t own, std::int32_t, void* measured) {
        *static_cast<std::int32_t*>(measured) = std::async(std::launch::async, measure, own).get();
    };
    ASSERT_STATUS(vmxt7154_initFrun(session), 0);
    vmxt7154_set_error_callback(session, measureNow, &measured);
    module().fail(rig::Fault::refuse, "out A24 0x00001A");
    EXPECT_NE(vmxt7154_aborFrun(session), 0);
    vmxt7154_set_error_callback(session, nullptr, nullptr);
    EXPECT_STATUS(measured, 0);

    for (int round = 0; round < 100; ++round) {
        ASSERT_STATUS(vmxt7154_initFrun(session), 0);
        std::jthread aborting([this] { EXPECT_STATUS(vmxt7154_aborFrun(session), 0); });
        while (vmxt7154_initImmSeq(session) != 0) {
        }
        ASSERT_STATUS(vmxt7154_wai(session), 0);
    }
}

TEST_F(K7154TwoSessions, AWindowThatFailsHalfWayChangesNothing) {
    module().fail(rig::Fault::timeOut, "out A24 0x00001E");
    EXPECT_STATUS(vmxt7154_trigDel(session, 0.02), 0xBFFF0015);
    double kept = 0;
    vmxt7154_trigDel_Q(session, &kept);
    EXPECT_EQ(kept, 1e-7);
    for (std::uint16_t offset : {18, 22, 26, 30})
        EXPECT_EQ(peek(offset), 0) << offset;
}
