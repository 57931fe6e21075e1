// A session on the driver component when a part of the spinstand sticks or a line to it is lost: what the failing call
// leaves behind, and the calls that a program makes next. The rig watches for harm.
#include "rig/motion/motion_controller.h"
#include "tests/capi/fixture.h"
#include "tests/support/bench.h"

namespace test {
namespace {

using rig::Fault;

class ComponentRecovery : public SessionTest {
protected:
    void SetUp() override {
        useComponentSpinstand();
        ASSERT_NO_FATAL_FAILURE(open({kHeadInterface, kSpinstand}));
        machine = rig::instrument<rig::MotionController>(kSpinstand);
        ASSERT_NO_FATAL_FAILURE(driveOn());
    }

    bool isOnDisk() { return machine->head().isLowered && machine->head().isOverDisk; }
    double rpm() { return machine->value("M595"); }
    bool hasCurrent() { return read(tkr7300_outputState_Q); }

    /// It comes and goes, and the disk runs down under the head.
    void tripInterlock() {
        machine->set("M11", 1);
        machine->set("M11", 0);
        ASSERT_TRUE(platform::pollUntil(std::chrono::seconds(60), [&] { return rpm() == 0; }));
    }

    void expectWorksAgain() {
        ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
        ASSERT_STATUS(tkr7300_track(session, 1234), 0);
        EXPECT_NEAR(std::get<0>(read(tkr7300_headPosition_Q)), 0.041798, 1e-6);
        EXPECT_NEAR(rpm(), 5400, 54);
        EXPECT_TRUE(isOnDisk());
        EXPECT_TRUE(hasCurrent());
    }

    std::shared_ptr<rig::MotionController> machine;
};

TEST_F(ComponentRecovery, AClampThatSticksLeavesTheHeadAtHome) {
    machine->set("M12", 1);
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    machine->release("M12");
    EXPECT_EQ(read(tkr7300_headLoad_Q), 0);
    EXPECT_EQ(read(tkr7300_driveState_Q), 0);
    expectWorksAgain();
}

TEST_F(ComponentRecovery, ARampThatSticksAtHomeDoesNotLeaveTheHeadOnTheDisk) {
    machine->set("M57", 0);
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    EXPECT_LT(rpm(), 10);
    machine->release("M57");
    EXPECT_STATUS(tkr7300_track(session, 1234), 0x80001009);
    expectWorksAgain();
}

TEST_F(ComponentRecovery, OffLiftsTheHeadAndStopsAlsoWhenTheWayIsBarred) {
    // A limit switch, an amplifier's fault, the shroud.
    for (const auto& [sensor, barred] : {std::pair{"M130", 1}, {"M143", 1}, {"M13", 0}}) {
        SCOPED_TRACE(sensor);
        machine->set(sensor, barred);
        EXPECT_NE(tkr7300_driveState(session, 0), 0);
        EXPECT_FALSE(hasCurrent());
        EXPECT_FALSE(isOnDisk());
        EXPECT_LT(rpm(), 10);
        machine->set(sensor, !barred);
        expectWorksAgain();
    }
}

TEST_F(ComponentRecovery, TheDiskGoesOnTurningUnderAHeadThatWillNotLift) {
    machine->failAs([](std::string_view line) { return line == "M4=0" ? Fault::timeOut : Fault::none; });
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    EXPECT_FALSE(hasCurrent());
    EXPECT_STATUS(tkr7300_motorState(session, 0), 0x80001009);
    EXPECT_NEAR(rpm(), 5400, 54);
    machine->failAs([](std::string_view) { return Fault::none; });
    expectWorksAgain();
}

TEST_F(ComponentRecovery, AfterAnInterlockNothingLoadsUntilAReset) {
    tripInterlock();
    EXPECT_NE(tkr7300_driveState(session, 1), 0);
    EXPECT_FALSE(hasCurrent());
    tkr7300_reset(session, statuses); // tells that it could not unload first
    ASSERT_NO_FATAL_FAILURE(driveOn());
    expectWorksAgain();
}

TEST_F(ComponentRecovery, ADiskThatRunsDownAfterAnInterlockDoesNotPassForOn) {
    machine->set("M574", machine->value("M574")); // however long the test takes, it still turns
    tripInterlock();
    EXPECT_NE(tkr7300_driveState(session, 1), 0);
    EXPECT_FALSE(hasCurrent());
    machine->release("M574");
}

TEST_F(ComponentRecovery, ASpindleThatTakesNeitherTheNewSpeedNorTheFormerLosesItsHead) {
    machine->set("M13", 0); // the shroud
    EXPECT_NE(tkr7300_spindleSpeed(session, 7200), 0);
    EXPECT_FALSE(isOnDisk());
    machine->set("M13", 1);
    EXPECT_STATUS(tkr7300_track(session, 2000), 0x80001009);
    expectWorksAgain();
}

TEST_F(ComponentRecovery, AHeadThatIsLeftOverTheDiskIsNotReportedAsUnloadedNorItsDiskAsStarted) {
    machine->set("M130", 1); // a limit switch
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    EXPECT_STATUS(tkr7300_motorState(session, 1), 0x80001009);
    EXPECT_NE(tkr7300_reset(session, statuses), 0);
    machine->set("M130", 0);
    ASSERT_TRUE(machine->head().isOverDisk);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0x80001009);
    EXPECT_STATUS(tkr7300_homePos(session), 0x80001009);

    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    ASSERT_NO_FATAL_FAILURE(driveOn());
}

// The disk may be running down, which the spinstand can't tell from turning.
TEST_F(ComponentRecovery, AfterAFaultTheDriveCountsAsOffAndNothingMovesUntilItIsSwitchedOn) {
    machine->set("M957", 1); // the status bits
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 1), 0);
    ASSERT_TRUE(platform::pollUntil(std::chrono::hours(1), [&] { return nextError().code == 0x8000110B; }));
    EXPECT_EQ(read(tkr7300_driveState_Q), 0);
    EXPECT_EQ(read(tkr7300_motorState_Q), 1);
    EXPECT_STATUS(tkr7300_track(session, 1234), 0x80001009);
    EXPECT_STATUS(tkr7300_headPosition(session, 0.03, 0), 0x80001009);
    expectWorksAgain();
}

TEST_F(ComponentRecovery, AfterAResetThatFailedNothingLoadsUntilTheNextOne) {
    machine->fail(Fault::timeOut, "P900=9");
    EXPECT_NE(tkr7300_reset(session, statuses), 0);
    const double* hga = kBenchHga;
    tkr7300_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]);
    tkr7300_hgaCassette(session, kBenchCassette);
    machine->startLog();
    EXPECT_NE(tkr7300_driveState(session, 1), 0);
    EXPECT_NE(tkr7300_motorState(session, 1), 0);
    EXPECT_THAT(machine->log("M4=1"), testing::IsEmpty());
    EXPECT_THAT(machine->log("P101="), testing::IsEmpty()) << "a stage that is not homed has no place to go to";

    ASSERT_STATUS(tkr7300_reset(session, statuses), 0);
    ASSERT_NO_FATAL_FAILURE(driveOn());
    expectWorksAgain();
}

TEST_F(ComponentRecovery, ALoadThatFailsOnItsWayLeavesNoCurrentAndCanBeUndone) {
    for (const auto load : {tkr7300_driveState, tkr7300_headLoad}) {
        ASSERT_STATUS(tkr7300_headLoad(session, 0), 0);
        machine->fail(Fault::timeOut, "P100=0");
        EXPECT_NE(load(session, 1), 0);
        EXPECT_FALSE(hasCurrent());
        expectWorksAgain();
    }
}

TEST_F(ComponentRecovery, AFailedLoadOrUnloadDoesNotLeaveTheDiskAtItsOwnSpeed) {
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    ASSERT_STATUS(tkr7300_headLoadConfigEx(session, 3000, 0.03, 0, 0.04, 0, 4000, 0.03, 0), 0);
    expectWorksAgain();
    for (const auto& [load, line] : {std::pair{0, "M4=0"}, {1, "M4=1"}}) {
        SCOPED_TRACE(line);
        machine->fail(Fault::timeOut, line);
        EXPECT_NE(tkr7300_headLoad(session, load), 0);
        EXPECT_STATUS(tkr7300_motorState(session, 1), 0);
        EXPECT_NEAR(rpm(), 5400, 54);
    }
    expectWorksAgain();
}

TEST_F(ComponentRecovery, OffTellsOfCurrentsThatStayOn) {
    const auto headInterface = rig::instrument(kHeadInterface);
    headInterface->failAs([](std::string_view line) { return line.starts_with("dsp") ? Fault::refuse : Fault::none; });
    EXPECT_NE(tkr7300_driveState(session, 0), 0);
    EXPECT_LT(rpm(), 10);
    headInterface->failAs([](std::string_view) { return Fault::none; });
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_FALSE(hasCurrent());
}

TEST_F(ComponentRecovery, ARefusedSpeedIsTakenBack) {
    ASSERT_STATUS(tkr7300_spinStandInterface_indexTriggerDelay(session, 0.005), 0); // more than the faster turn takes
    EXPECT_STATUS(tkr7300_spindleSpeed(session, 15000), 0x80001003);
    EXPECT_EQ(read(tkr7300_spindleSpeed_Q), 5400);
    EXPECT_NEAR(rpm(), 5400, 54);

    machine->fail(Fault::lost, "P4=");
    EXPECT_NE(tkr7300_spindleSpeed(session, 7200), 0);
    EXPECT_EQ(read(tkr7300_spindleSpeed_Q), 5400);
    EXPECT_EQ(machine->value("P4"), 5400);
}

} // namespace
} // namespace test
