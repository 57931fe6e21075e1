// The drive through the function interface, on the rig: loads, and what a program can do to a head by a wrong setting
// or after a fault of the machine. The rig fails each test in which head or disk come to harm.
#include "rig/built_in_bench.h"
#include "rig/motion/motion_controller.h"
#include "rig/signal/signal_model.h"
#include "tests/capi/fixture.h"

namespace test {
namespace {

using testing::ElementsAre;

constexpr std::uint32_t kInvalid = 0x80001003, kDriveCondition = 0x80001009;

class CapiDrive : public SessionTest {
protected:
    CapiDrive() { environment.bench(rig::kBuiltInBench); } // instruments of its own, whatever ran before

    void start(const std::vector<const char*>& resources = {kHeadInterface, kSpinstand}) {
        open(resources);
        machine = rig::instrument<rig::MotionController>(kSpinstand);
        mountHead();
    }
    void mountHead() {
        const double* hga = kBenchHga;
        ASSERT_STATUS(tkr7300_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]), 0);
        ASSERT_STATUS(tkr7300_hgaCassette(session, kBenchCassette), 0);
    }
    void expectOnAndSeekToWork() {
        ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
        ASSERT_STATUS(tkr7300_track(session, 1000), 0);
        EXPECT_NEAR(radius(), 0.0425, 1e-6);
        EXPECT_NEAR(machine->value("M595"), 5400, 100);
        EXPECT_EQ(machine->value("M4"), 1);
        EXPECT_EQ(read(tkr7300_outputState_Q), 1);
    }
    static double radius() { return rig::signalModel().headPositionMetres(); }

    std::shared_ptr<rig::MotionController> machine;
};

struct CapiDriveOnRoute : CapiDrive, testing::WithParamInterface<std::string> {
    void SetUp() override {
        if (GetParam() != "adapter") usePlugInSpinstand((GetParam() + "_32.dll").c_str());
        start();
    }
};
INSTANTIATE_TEST_SUITE_P(, CapiDriveOnRoute, testing::Values("adapter", "vspsim", "vspsimseq"),
                         [](const auto& route) { return route.param; });

TEST_P(CapiDriveOnRoute, NoHeadIsLoadedForATrackBeyondASmallerDisk) {
    ASSERT_STATUS(tkr7300_diskSize(session, 0.065), 0);
    machine->startLog();
    EXPECT_STATUS(tkr7300_driveState(session, 1), kInvalid);
    EXPECT_THAT(machine->log("&1B2R"), ElementsAre());
    EXPECT_THAT(machine->log("vsp_headLoad 1"), ElementsAre());
    EXPECT_THAT(machine->log("vsp_headLoadSequence"), ElementsAre());
    EXPECT_EQ(read(tkr7300_motorState_Q), 0);

    ASSERT_STATUS(tkr7300_dataArea(session, 0.0215, 1000, 1e-5), 0);
    EXPECT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_NEAR(radius(), 0.0315, 1e-6);
}

TEST_P(CapiDriveOnRoute, ATrackAtTheEdgeIsOnTheDisk) {
    ASSERT_STATUS(tkr7300_diskSize(session, 0.065), 0);
    ASSERT_STATUS(tkr7300_dataArea(session, 0.0215, 1000, (0.0325 - 0.0215) / 1000), 0);
    machine->missTargetBy(-3);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_STATUS(tkr7300_track(session, 500), 0);
    EXPECT_NEAR(radius(), 0.027, 1e-6);
}

TEST_P(CapiDriveOnRoute, OffStopsTheSpindleHoweverTheHeadIsLoaded) {
    ASSERT_STATUS(tkr7300_headLoadConfigEx(session, 0, 0.03, 0, 0.04, 0, -1, 0.03, 0), 0);
    ASSERT_STATUS(tkr7300_motorState(session, 1), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_EQ(read(tkr7300_motorState_Q), 0);
}

TEST_P(CapiDriveOnRoute, TheHeadIsNotDraggedOverADiskThatStands) {
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    ASSERT_STATUS(tkr7300_motorStateEx(session, 2), 0);
    EXPECT_STATUS(tkr7300_headPosition(session, 0.03, 0), GetParam() == "vspsimseq" ? 0x8000111F : 0);
    EXPECT_THAT(environment.takeHarm(), ElementsAre());
}

TEST_P(CapiDriveOnRoute, OnBringsBackTheCurrentsOfAHeadThatWasNotLifted) {
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    const bool hasLoader = GetParam() != "vspsimseq";
    for (const std::uint16_t load : {0, 1}) {
        SCOPED_TRACE(load);
        if (hasLoader) machine->fail(rig::Fault::timeOut, GetParam() == "adapter" ? "M4=" : "vsp_headLoad ", 1 + load);
        EXPECT_EQ(tkr7300_headLoadImmediate(session, load) < 0, hasLoader);
        EXPECT_STATUS(tkr7300_driveState(session, 1), 0);
        EXPECT_EQ(read(tkr7300_outputState_Q), 1);
    }
}

TEST_F(CapiDrive, ASeekBeyondASmallerDiskIsRefusedWhileTheRestrictionIsOn) {
    start();
    ASSERT_STATUS(tkr7300_diskSize(session, 0.065), 0);
    ASSERT_STATUS(tkr7300_headLoadConfig(session, 0, 0.02, 7000), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_STATUS(tkr7300_track(session, 4333), kInvalid);
    EXPECT_NEAR(radius(), 0.0245, 1e-6);
    EXPECT_STATUS(tkr7300_track(session, 4334), 0);
    ASSERT_STATUS(tkr7300_diskSizeRestriction(session, 0), 0);
    EXPECT_STATUS(tkr7300_track(session, 0), 0); // the rig's disk is as large as ever
}

TEST_F(CapiDrive, ARampThatEndsBesideASmallerDiskCarriesNoHead) {
    environment.bench("VXI0::1::INSTR K7161\nASRL1::INSTR K7840 disk=60\n");
    start();
    ASSERT_STATUS(tkr7300_diskSize(session, 0.06), 0);
    ASSERT_STATUS(tkr7300_headLoadType(session, 1), 0);
    ASSERT_STATUS(tkr7300_headLoadRampConfig(session, 0.05, 0.028, 0), 0);
    EXPECT_STATUS(tkr7300_driveState(session, 1), 0x8000110C);
    EXPECT_GT(radius(), 0.0475);

    ASSERT_STATUS(tkr7300_dataArea(session, 0.0215, 500, 1e-5), 0);
    ASSERT_STATUS(tkr7300_headLoadType(session, 0), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    ASSERT_STATUS(tkr7300_headLoadType(session, 1), 0);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_GT(radius(), 0.0475);
}

TEST_F(CapiDrive, ARampThatHasLoadedOntoASmallerDiskUnloadsToo) {
    start();
    ASSERT_STATUS(tkr7300_diskSize(session, 0.094), 0);
    ASSERT_STATUS(tkr7300_headLoadType(session, 1), 0);
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    machine->startLog();
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_THAT(machine->log("M44="), ElementsAre("M44=1", "M44=0"));
}

TEST_F(CapiDrive, ARampThatSticksAtHomeLeavesTheHeadUpAndTheDiskStopped) {
    start();
    expectOnAndSeekToWork();
    machine->set("M57", 0);
    for (int attempt = 0; attempt < 2; ++attempt) {
        EXPECT_LT(tkr7300_driveState(session, 0), 0);
        EXPECT_EQ(machine->value("M4"), 0);
        EXPECT_EQ(read(tkr7300_motorState_Q), 0);
    }
    machine->release("M57");
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, AfterAMoveThatFailedTheHeadIsNotTakenToBeWhereItWas) {
    start();
    ASSERT_STATUS(tkr7300_motorState(session, 1), 0);
    machine->pullCableAt("P10=0"); // the stage has arrived
    EXPECT_LT(tkr7300_headPosition(session, 0.03, 0), 0);
    machine->plugCable();
    EXPECT_STATUS(tkr7300_track(session, 1000), kDriveCondition);
    EXPECT_STATUS(tkr7300_headLoadImmediate(session, 1), 0x8000110C);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_GT(radius(), 0.0475);
}

TEST_F(CapiDrive, AResetThatFailsBehindItsHomingDoesNotLeaveTheHeadAtHome) {
    start();
    machine->fail(rig::Fault::timeOut, "P100=0");
    EXPECT_LT(tkr7300_reset(session, statuses), 0);
    ASSERT_TRUE(machine->head().isOverDisk);
    EXPECT_STATUS(tkr7300_hgaCassette(session, kBenchCassette), kDriveCondition);
    EXPECT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_FALSE(machine->head().isOverDisk);
}

TEST_F(CapiDrive, AMoveWithoutACassetteLeavesTheHeadAtHome) {
    open({kHeadInterface, kSpinstand});
    EXPECT_STATUS(tkr7300_headPosition(session, 0.03, 0), 0x8000110D);
    mountHead();
}

TEST_F(CapiDrive, ALoadAtRestFailsWhenTheDiskDoesNotStart) {
    start();
    machine->fail(rig::Fault::timeOut, "P900=9");
    ASSERT_LT(tkr7300_reset(session, statuses), 0); // without homing the controller ignores a start
    ASSERT_STATUS(tkr7300_homePos(session), 0);
    mountHead();
    ASSERT_STATUS(tkr7300_headLoadConfig(session, 1, 0.03, 500), 0);
    EXPECT_STATUS(tkr7300_driveState(session, 1), kDriveCondition);
    EXPECT_STATUS(tkr7300_motorState(session, 1), kDriveCondition);
    EXPECT_EQ(read(tkr7300_driveState_Q), 0);
}

TEST_F(CapiDrive, ASpindleThatNeverStartsGetsNoHeadAtTheSecondTryEither) {
    start();
    machine->set("M574", 0); // its speed
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_LT(tkr7300_driveState(session, 1), 0);
    EXPECT_EQ(machine->restsOnDisk(), 0);
    machine->release("M574");
}

TEST_F(CapiDrive, TheHeadIsLiftedAlsoWithoutAHeadInterface) {
    start({kSpinstand});
    ASSERT_EQ(machine->value("M4"), 1);
    EXPECT_STATUS(tkr7300_headPosition(session, 0.03, 0), 0);
    EXPECT_EQ(machine->value("M4"), 0);
}

TEST_F(CapiDrive, TheHeadIsLiftedAlsoWhenTheSpindleCannotTakeItsSpeedForThat) {
    start();
    ASSERT_STATUS(tkr7300_headLoadConfigEx(session, -1, 0.03, 0, 0.04, 0, 4000, 0.03, 0), 0);
    expectOnAndSeekToWork();
    machine->fail(rig::Fault::timeOut, "P4=", 4);
    EXPECT_LT(tkr7300_driveState(session, 0), 0);
    EXPECT_GT(radius(), 0.0475);
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, OnBringsBackTheCurrentsThatAFailedOffHasTaken) {
    start();
    expectOnAndSeekToWork();
    for (const auto off : {tkr7300_driveState, tkr7300_headLoad})
        for (const auto on : {tkr7300_driveState, tkr7300_headLoad}) {
            machine->pullCableAfter(0);
            EXPECT_LT(off(session, 0), 0);
            machine->plugCable();
            EXPECT_STATUS(on(session, 1), 0);
            EXPECT_EQ(read(tkr7300_outputState_Q), 1);
            EXPECT_STATUS(tkr7300_track(session, 1000), 0);
        }
}

TEST_F(CapiDrive, ASpindleThatTakesNeitherTheNewSpeedNorTheFormerLosesItsHead) {
    start();
    expectOnAndSeekToWork();
    machine->set("M13", 0); // the shroud
    EXPECT_STATUS(tkr7300_spindleSpeed(session, 7200), 0x8000110F);
    EXPECT_FALSE(machine->head().isLowered && machine->head().isOverDisk);
    machine->set("M13", 1);
    EXPECT_STATUS(tkr7300_track(session, 2000), kDriveCondition);

    ASSERT_STATUS(tkr7300_motorState(session, 1), 0); // and a head at home does not come down on it
    machine->set("M13", 0);
    EXPECT_STATUS(tkr7300_spindleSpeed(session, 7200), 0x8000110F);
    machine->set("M13", 1);
    ASSERT_TRUE(platform::pollUntil(std::chrono::hours(1), [&] { return machine->value("M595") == 0; }));
    EXPECT_STATUS(tkr7300_headLoad(session, 1), 0);
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, AfterAnInterlockADiskThatRunsDownDoesNotPassForOn) {
    start();
    expectOnAndSeekToWork();
    machine->set("M574", machine->value("M574")); // however long the test takes, it still turns
    machine->set("M11", 1);
    machine->set("M11", 0);
    machine->set("M957", 1);
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 1), 0);
    ASSERT_TRUE(platform::pollUntil(std::chrono::hours(1), [&] { return nextError().code == 0x8000110B; }));
    EXPECT_STATUS(tkr7300_driveState(session, 1), 0x8000110B);
    EXPECT_EQ(read(tkr7300_outputState_Q), 0);
    machine->release("M574");
}

TEST_F(CapiDrive, OffStopsTheSpindleUnderAnOpenShroudAndWithAStageThatCannotMove) {
    start();
    for (const auto& [variable, fault] : {std::pair("M13", 0), {"M130", 1}, {"M143", 1}}) { // shroud, limit, amplifier
        SCOPED_TRACE(variable);
        expectOnAndSeekToWork();
        machine->set(variable, fault);
        EXPECT_LT(tkr7300_driveState(session, 0), 0);
        EXPECT_EQ(read(tkr7300_headLoad_Q), 0);
        EXPECT_EQ(machine->value("P2"), 0);
        machine->set(variable, !fault);
    }
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, NoHeadIsLoadedOntoADiskThatRunsDownAfterAFailedStop) {
    start();
    ASSERT_STATUS(tkr7300_spindleAcceleration(session, std::get<0>(read(tkr7300_spindleAccelerationRange_Q))), 0);
    expectOnAndSeekToWork();
    machine->fail(rig::Fault::lost, "P2=0");
    EXPECT_LT(tkr7300_driveState(session, 0), 0);
    tkr7300_driveState(session, 1); // may time out while the disk still turns
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, AResetRecoversFromAnInterlockThatHasGone) {
    start();
    expectOnAndSeekToWork();
    machine->set("M11", 1);
    machine->set("M11", 0);
    EXPECT_LT(tkr7300_reset(session, statuses), 0); // it tells that switching off has failed
    EXPECT_STATUS(tkr7300_reset(session, statuses), 0);
    mountHead();
    expectOnAndSeekToWork();
}

TEST_F(CapiDrive, AResetThatDoesNotReachTheSpinstandKeepsTheSenseOfRotation) {
    start();
    expectOnAndSeekToWork();
    machine->pullCableAfter(0);
    EXPECT_LT(tkr7300_reset(session, statuses), 0);
    machine->plugCable();
    tkr7300_spindleSpeed(session, 7200);
    EXPECT_GT(machine->head().rpm, 5000);
}

TEST_F(CapiDrive, AJobThatADriveFaultEndsNeitherSwitchesOnNorMoves) {
    start(kWholeBench);
    double amplitude = 0, width = 0;
    const std::function<std::int32_t()> jobs[] = {[&] { return tkr7300_autoConfig(session, &amplitude, &width); },
                                                  [&] { return tkr7300_eraseWideBand(session, 1e-4, 1e-6); }};
    const auto generator = rig::instrument(kDataGenerator);
    ASSERT_STATUS(tkr7300_driveCheckMode(session, 1, 1), 0);
    for (const auto& job : jobs) {
        ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
        ASSERT_STATUS(tkr7300_headPosition(session, 0.04, 0), 0);
        double atFault = 0;
        // When the job has left its place. It is held up until the drive check has seen the fault.
        generator->beforeCommands([&] {
            if (atFault != 0 || std::abs(radius() - 0.04) < 2e-5) return;
            atFault = radius();
            machine->set("M957", 1);
            EXPECT_TRUE(platform::pollUntil(std::chrono::hours(1), [&] { return machine->value("M957") == 0; }));
        });
        EXPECT_NE(job(), 0);
        generator->beforeCommands(nullptr);
        EXPECT_EQ(read(tkr7300_driveState_Q), 0);
        EXPECT_NEAR(radius(), atFault, 1e-5);
    }
}

TEST_F(CapiDrive, ARefusedOutlineLeavesTheFormerOffset) {
    start();
    const double x[] = {0.01, 0.02}, falling[] = {0.02, 0.01}, rising[] = {0.01, 0.02};
    ASSERT_STATUS(tkr7300_hgaCassetteDimension(session, 0.03, 0.04, 2, x, falling), 0);
    EXPECT_STATUS(tkr7300_hgaCassetteDimension(session, 0.035, 0.045, 2, x, rising), kInvalid);
    EXPECT_STATUS(tkr7300_hgaCassetteDimension(session, 0.035, 0.045, 2, falling, falling), kInvalid);
    double offsetX = 0, offsetY = 0, keptX[256], keptY[256];
    std::int16_t points = 0;
    ASSERT_STATUS(tkr7300_hgaCassetteDimension_Q(session, &offsetX, &offsetY, &points, keptX, keptY), 0);
    EXPECT_EQ(std::tuple(offsetX, offsetY, keptY[0]), std::tuple(0.03, 0.04, 0.02));
}

TEST_F(CapiDrive, LoadsAndUnloadsOverTheRamp) {
    start();
    ASSERT_STATUS(tkr7300_headLoadType(session, 1), 0);
    ASSERT_STATUS(tkr7300_headPositionSpeed(session, 0.3), 0);
    ASSERT_STATUS(tkr7300_headLoadRampConfig(session, 0.02, 0.036, -7), 0);
    constexpr auto kToRamp = "P103=40.000000", kToMedia = "P103=10.000000", kHome = "P103=0.000000";
    // Loader, ramp, velocity and the target in Y of each move, in millimetres.
    const auto steps = [&] {
        std::vector<std::string> lines = machine->log();
        std::erase_if(lines, [](const std::string& line) {
            return !testing::Value(line, testing::ContainsRegex("^(M4|M44|P104|P103)="));
        });
        machine->startLog();
        return lines;
    };
    ASSERT_STATUS(tkr7300_motorState(session, 1), 0);
    steps();
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_THAT(steps(), ElementsAre("M4=0", "M44=1", kToRamp, "M4=1", "P104=20.000000", kToMedia, "M44=0",
                                     "P104=300.000000", testing::StartsWith("P103=")));
    EXPECT_NEAR(radius(), 0.036, 1e-6);
    EXPECT_NEAR(std::get<1>(read(tkr7300_headPosition_Q)), -7, 0.01);
    ASSERT_STATUS(tkr7300_driveState(session, 0), 0);
    EXPECT_THAT(steps(), ElementsAre(kToMedia, "P104=20.000000", "M44=1", kToRamp, "P104=300.000000", "M4=0", kHome,
                                     "M4=1", "M44=0"));
}

} // namespace
} // namespace test
