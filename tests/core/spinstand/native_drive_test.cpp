// The native drive step by step: the order in which its sequences move the spinstand, and what a failure leaves behind.
#include "core/spinstand/drive.h"
#include "core/spinstand/route.h"
#include "tests/core/system/fake_machine.h"

#include <cmath>

using namespace core;
using test::Calls;

namespace {

constexpr std::uint32_t kMotorFault = 0xBFFC0D40, kTimeOut = 0xBFFC0D34; // 0x8000110A, 0xBFFF0015

struct Drive : Ck7300DrvBridge {
    using Ck7300DrvBridge::checkHomePos;
    using Ck7300DrvBridge::setDriveDefault;
};

struct CoreNativeDrive : test::FakeMachine {
    void start(Instrument spinstand = kAdapter) {
        open({kHeadInterface, spinstand});
        drive.CreateDrv(CSsProgId::of(records));
        drive.init(&system, nullptr);
        drive.setDriveDefault(&inputRange, &pwReference);
        steps();
    }
    void startAndSwitchOn() {
        start();
        drive.driveState(1);
        steps();
    }
    /// What moves, and the currents through the head.
    Calls steps() {
        return calls({"currStat", "diskClamp", "motor", "rpm", "spindleAccel", "driveFace", "pos", "track", "homePos",
                      "headLoad", "headLoaderSelect", "stageVelocity", "moveHeadToRampLoadPosition",
                      "moveHeadToMediaLoadPosition", "spinstandStatus_Q", "spindleMotor", "headLoadSequence",
                      "headUnloadSequence"});
    }
    /// Calls that read like this fail; others of their function work.
    void fail(const std::string& failing, std::uint32_t status) {
        const std::string function = failing.substr(0, failing.find(' '));
        during = [=, this, before = during](const std::string& call) {
            if (call.substr(0, call.find(' ')) == function) driver.statuses[function] = 0;
            before(call);
            if (call == failing) driver.statuses[function] = status;
        };
    }

    Drive drive;
    double inputRange = 0, pwReference = 0;
};

} // namespace

TEST_F(CoreNativeDrive, LoadsOntoTheSpinningDiskAndComesBack) {
    start();
    drive.driveState(1);
    EXPECT_EQ(steps(), (Calls{"diskClamp 1", "motor 1", "currStat 1", "pos 0.02 0 1", "headLoad 1", "track 0"}));
    EXPECT_EQ(system.qryHeadRadius(), 0.045);
    EXPECT_ERROR(drive.checkHomePos(), 0x80001009, "No Home Pos");
    driver.answers["currStat_Q"] = {1};
    drive.driveState(1);
    EXPECT_EQ(steps(), Calls{});

    drive.driveState(0);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "pos 0.02 0 1", "headLoad 0", "homePos", "motor 0", "diskClamp 0"}));
    EXPECT_EQ(system.qryHeadRadius(), 1.0);
    drive.checkHomePos();
}

TEST_F(CoreNativeDrive, LoadsOntoTheStandingDisk) {
    start();
    drive.headLoadConfig(1, 0.03, 100);
    drive.driveState(1);
    EXPECT_EQ(steps(), (Calls{"currStat 1", "diskClamp 1", "pos 0.03 0 1", "headLoad 1", "motor 1", "track 100"}));
    drive.headLoad(0, 0);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "pos 0.03 0 1", "motor 0", "headLoad 0", "homePos", "diskClamp 0"}));
    EXPECT_EQ(drive.driveState_Q(), 0);
}

TEST_F(CoreNativeDrive, LoadsAndUnloadsAtSpeedsAndPlacesOfTheirOwn) {
    start();
    drive.headLoadConfig(3000, 0.025, 5, 0.035, -5, 4000, 0.04, 10);
    drive.motorState(1);
    steps();
    drive.headLoad(1, 0);
    EXPECT_EQ(steps(),
              (Calls{"currStat 1", "pos 0.025 5 1", "rpm 0 3000", "headLoad 1", "rpm 0 5400", "pos 0.035 -5 1"}));
    EXPECT_EQ(drive.trackMode_Q(), 1);
    drive.headLoad(0, 0);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "pos 0.04 10 1", "rpm 0 4000", "headLoad 0", "rpm 0 5400", "homePos"}));

    fail("headLoad 1", kMotorFault);
    EXPECT_ERROR(drive.headLoad(1, 0), 0x8000110A, "");
    EXPECT_EQ(steps(), (Calls{"currStat 1", "pos 0.025 5 1", "rpm 0 3000", "headLoad 1", "rpm 0 5400", "currStat 0",
                              "homePos"}));
}

TEST_F(CoreNativeDrive, LoadsOverTheRampAtItsVelocity) {
    driver.answers["ramploadSupport_Q"] = {1};
    start();
    drive.headLoadType(1);
    drive.headLoadRampConfig(0.01, 0.04, 2);
    drive.driveState(1);
    EXPECT_EQ(steps(),
              (Calls{"diskClamp 1", "motor 1", "currStat 1", "moveHeadToRampLoadPosition", "headLoad 1",
                     "stageVelocity 0.01", "moveHeadToMediaLoadPosition", "stageVelocity 0.3", "pos 0.04 2 1"}));
    drive.headLoad(0, 0);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "moveHeadToMediaLoadPosition", "stageVelocity 0.01",
                              "moveHeadToRampLoadPosition", "stageVelocity 0.3", "headLoad 0", "homePos"}));

    fail("moveHeadToMediaLoadPosition", kTimeOut);
    EXPECT_ERROR(drive.headLoad(1, 0), 0xBFFF0015, "");
    EXPECT_EQ(drive.headPositionVelocity_Q(), 0.3);
    EXPECT_EQ(drive.headLoad_Q(1), 0);
}

TEST_F(CoreNativeDrive, OffersTheLoadTypesOfItsSpinstand) {
    driver.answers["spinstandType_Q"] = {11};
    driver.answers["tiltLoadSupport_Q"] = {1};
    start();
    std::int16_t count = 0, types[3] = {};
    drive.headLoadTypeList_Q(&count, types);
    EXPECT_THAT(std::vector(types, types + count), testing::ElementsAre(0, 0x1010));
    char name[256];
    drive.headLoadTypeName_Q(0x1010, name);
    EXPECT_STREQ(name, "Tilt");
    EXPECT_ERROR(drive.headLoadTypeName_Q(1, name), 0x80001003, "loadType");
    EXPECT_ERROR(drive.headLoadTypeName_Q(0, nullptr), 0x80001003, "Null Pointer: typeName");
    EXPECT_ERROR(drive.headLoadType(2), 0x80001003, "loadType");
    EXPECT_ERROR(drive.headLoadType(1), 0x8000111B, "Rampload is not supported in this configuration");

    drive.headLoad(1, 1);
    drive.headLoadType(0x1010);
    drive.headLoad(1, 1);
    EXPECT_EQ(calls({"headLoaderSelect", "headLoad"}),
              (Calls{"headLoaderSelect 0", "headLoad 1", "headLoaderSelect 1", "headLoad 1"}));
}

TEST_F(CoreNativeDrive, FailedStartEndsSwitchedOffWithTheFirstError) {
    start();
    fail("track 0", kTimeOut);
    fail("diskClamp 0", kMotorFault);
    EXPECT_ERROR(drive.driveState(1), 0xBFFF0015, "");
    EXPECT_EQ(steps(),
              (Calls{"diskClamp 1", "motor 1", "currStat 1", "pos 0.02 0 1", "headLoad 1", "track 0", "currStat 0",
                     "pos 0.02 0 1", "headLoad 0", "homePos", "currStat 0", "motor 0", "diskClamp 0"}));
    EXPECT_EQ(drive.driveState_Q(), 0);
}

TEST_F(CoreNativeDrive, SpinstandThatStopsAnsweringLeavesTheDriveOffAndTheHeadWithoutCurrent) {
    start();
    during = [&, before = during](const std::string& call) {
        before(call);
        if (call == "track 0") driver.statuses["track"] = driver.statuses["motor_Q"] = kTimeOut;
    };
    EXPECT_ERROR(drive.driveState(1), 0xBFFF0015, "");
    EXPECT_EQ(drive.driveState_Q(), 0);
    EXPECT_EQ(calls({"currStat"}).back(), "currStat 0");
}

TEST_F(CoreNativeDrive, FailedUnloadStillLiftsTheHead) {
    startAndSwitchOn();
    fail("pos 0.02 0 1", kTimeOut);
    EXPECT_ERROR(drive.headLoad(0, 0), 0xBFFF0015, "");
    EXPECT_EQ(steps(), (Calls{"currStat 0", "pos 0.02 0 1", "currStat 0", "headLoad 0", "homePos"}));
}

TEST_F(CoreNativeDrive, HeadThatWillNotLiftStaysOverTheSpinningDisk) {
    startAndSwitchOn();
    fail("headLoad 0", kTimeOut);
    EXPECT_ERROR(drive.driveState(0), 0xBFFF0015, "");
    EXPECT_EQ(calls({"homePos", "motor"}), Calls{});
}

TEST_F(CoreNativeDrive, FailedImmediateLoadUnloadsAndSaysSo) {
    start();
    fail("headLoad 1", kMotorFault);
    fail("headLoad 0", kTimeOut);
    EXPECT_ERROR(drive.headLoad(1, 1), 0x8000110A, "");
    EXPECT_EQ(steps(), (Calls{"currStat 1", "headLoad 1", "currStat 0", "headLoad 0"}));
}

TEST_F(CoreNativeDrive, KeepsALoadedHeadOnTheDisk) {
    start();
    drive.track(5); // at home and without the spindle
    EXPECT_EQ(steps(), Calls{});
    drive.headLoad(1, 1);
    steps();
    drive.headPosition(0.03, 0, 0, 1);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "headLoad 0", "pos 0.03 0 1"}));

    drive.diskSizeRestriction(0);
    drive.headPosition(0.06, 0, 0, 1);
    drive.diskSizeRestriction(1);
    steps();
    EXPECT_ERROR(drive.headLoad(1, 1), 0x8000110C, "");
    EXPECT_EQ(steps(), Calls{});
}

TEST_F(CoreNativeDrive, TurnsTheDiskRoundForAHeadOnTheOtherFace) {
    start();
    drive.motorState(1);
    steps();
    EXPECT_EQ(sent("headPosFineContPol"), 0);
    driver.answers["headFaceDir_Q"] = {0};
    EXPECT_EQ(drive.hgaFace_Q(), 1);
    drive.headLoad(1, 0);
    EXPECT_EQ(steps(), (Calls{"currStat 1", "motor 0", "driveFace 1", "rpm 1 5400", "spindleAccel 3000", "motor 1",
                              "pos 0.02 0 1", "headLoad 1", "track 0"}));
    EXPECT_EQ(sent("headPosFineContPol"), 1);
}

TEST_F(CoreNativeDrive, FaceIsASettingOnlyWhereNothingSensesIt) {
    start();
    EXPECT_ERROR(drive.hgaFace(1), 0x8000111F, "");
    driver.answers["spinstandType_Q"] = {4};
    EXPECT_ERROR(drive.hgaFace(2), 0x80001003, "");
    drive.hgaFace(1);
    drive.driveState(1);
    EXPECT_EQ(calls({"driveFace"}), Calls{"driveFace 1"});
    EXPECT_ERROR(drive.hgaFace(0), 0x80001009, "Drive Off");
}

TEST_F(CoreNativeDrive, StopsTheSpindleUnderALoadedHeadOnlyWhenToldSo) {
    startAndSwitchOn();
    drive.motorState(1);
    EXPECT_ERROR(drive.motorState(0), 0x80001009, "");
    EXPECT_ERROR(drive.motorStateEx(3), 0x80001003, "motorState");
    drive.motorStateEx(2);
    EXPECT_EQ(steps(), (Calls{"motor 0", "diskClamp 1"}));
    EXPECT_EQ(drive.driveState_Q(), 0);
}

TEST_F(CoreNativeDrive, StatusCheckReportsAFaultAndMovesNothing) {
    startAndSwitchOn();
    driver.answers["spinstandStatus_Q"] = {0x1A};
    driver.statuses["spinstandStatus_Q"] = kTimeOut;
    drive.chkDrvStat(); // a status that can't be read is none
    EXPECT_EQ(drive.driveState_Q(), 1);

    driver.statuses.clear();
    EXPECT_ERROR(drive.chkDrvStat(), 0x8000110B, "Spinstand Status = 1A\n");
    EXPECT_EQ(drive.driveState_Q(), 0);
    EXPECT_EQ(drive.trackMode_Q(), 1);
    EXPECT_EQ(commands(), Calls{});
}

TEST_F(CoreNativeDrive, StatusIsReadOnceMoreAfterSwitchingOffButNotAfterClosing) {
    const auto reads = [&] {
        steps();
        for (int i = 0; i < 3; ++i)
            drive.chkDrvStat();
        return steps().size();
    };
    start();
    EXPECT_EQ(reads(), 0u);
    drive.driveState(1);
    EXPECT_EQ(reads(), 3u);
    drive.driveState(0);
    steps();
    drive.driveState(1); // an old fault must not stop the new start
    EXPECT_EQ(steps().front(), "spinstandStatus_Q");
    drive.driveState(0);
    EXPECT_EQ(reads(), 1u);
    drive.driveState(1);
    drive.chkDrvStat();
    drive.close();
    EXPECT_EQ(reads(), 0u);
}

TEST_F(CoreNativeDrive, PlugInWithItsOwnSequencesLoadsByThem) {
    vspFunctionSlots.headLoad = nullptr;
    vspFunctionSlots.headLoad_Q = nullptr;
    driver.answers["dat_indexDelay_Q"] = {1e-4};
    start(kPlugIn);
    EXPECT_ERROR(drive.headLoad(1, 0), 0x80001009, "headLoadSeq");
    steps();
    drive.driveState(1);
    EXPECT_EQ(steps(), (Calls{"diskClamp 1", "spindleMotor 1", "currStat 1", "headLoadSequence"}));
    EXPECT_EQ(drive.headLoad_Q(0), 1);
    EXPECT_EQ(sent("indTrigDel"), 1e-4);
    drive.driveState(0);
    EXPECT_EQ(steps(), (Calls{"currStat 0", "headUnloadSequence", "spindleMotor 0", "diskClamp 0"}));
    EXPECT_EQ(drive.headLoad_Q(1), 0);
}

TEST_F(CoreNativeDrive, HeadStackIsNotLoadedWithoutItsComb) {
    driver.answers["dutType_Q"] = {1};
    driver.answers["stackComb_Q"] = {0};
    start(kPlugIn);
    EXPECT_ERROR(drive.driveState(1), 0x80001009, "Head Not Loadable");
    EXPECT_EQ(drive.driveState_Q(), 0);
    EXPECT_EQ(drive.motorState_Q(), 0);
}

TEST_F(CoreNativeDrive, DefaultsFollowTheDisk) {
    const struct {
        double diameter;
        std::string dataArea;
        double loadRadius, inputRange, pwReference;
    } disks[] = {{0.0476, "dataArea 0.0145 2500 3e-06", 0.0135, 0.0023169, 3.5e-8},
                 {0.065, "dataArea 0.0185 4000 3e-06", 0.0175, 0.002322, 2.9e-8},
                 {0.095, "dataArea 0.0215 8000 3e-06", 0.02, 0.0023282, 1.94e-8},
                 {0.13, "dataArea 0.029 11000 3e-06", 0.0275, 0.0023306, 1.42e-8}};
    start();
    for (const auto& disk : disks) {
        driver.answers["diskSize_Q"] = {disk.diameter, 0.01, disk.diameter / 2};
        drive.setDriveDefault(&inputRange, &pwReference);
        EXPECT_EQ(calls({"rpm", "drvConfigPivot", "dataArea"}),
                  (Calls{"rpm 0 5400", "drvConfigPivot 0.1 0.1", disk.dataArea}));
        std::int16_t isStatic = -1;
        std::int32_t track = -1;
        double radius = 0;
        drive.headLoadConfig_Q(&isStatic, &radius, &track);
        EXPECT_EQ(std::tuple(isStatic, radius, track), std::tuple(0, disk.loadRadius, 0));
        EXPECT_EQ(std::pair(inputRange, pwReference), std::pair(disk.inputRange, disk.pwReference));
    }
    driver.answers["diskSize_Q"] = {0.07, 0.01, 0.035};
    EXPECT_ERROR(drive.setDriveDefault(&inputRange, &pwReference), 0x80001003, "");
}

TEST_F(CoreNativeDrive, RefusesWhatIsOutOfRangeBeforeTheSpinstandHearsOfIt) {
    start();
    drive.headLoadConfig(0, 0.02, 50);
    const std::vector<double> near(257, 0.5), far{0.5, 1.5};
    const std::function<void()> refused[] = {
        [&] { drive.track(-1); },
        [&] { drive.track(8001); },
        [&] { drive.headPosition(0.0476, 0, 0, 1); },
        [&] { drive.headPosition(NAN, 0, 0, 1); },
        [&] { drive.headPosition(0.03, -60.000001, 0, 1); },
        [&] { drive.headPosition(0.03, 30.1, 0, 1); },
        [&] { drive.diskSize(0.1301); },
        [&] { drive.diskSize(0.0249); },
        [&] { drive.dataArea(0.012, 100, 1e-6); },
        [&] { drive.dataArea(0.02, 1000001, 0); },
        [&] { drive.dataArea(0.02, 10000, 2.76e-6); },
        [&] { drive.dataArea(0.02, 49, 1e-6); }, // the track after loading is 50
        [&] { drive.hgaDimension(0.06, 0.011, 0.002, 0, 0.005); },
        [&] { drive.hgaDimension(0.06, 0.001, 0.002, 0, 0.0009); },
        [&] { drive.inhibitMargin(0.011); },
        [&] { drive.hgaCassetteDimension(0, 0, 1, near.data(), near.data()); },
        [&] { drive.hgaCassetteDimension(0, 0, 257, near.data(), near.data()); },
        [&] { drive.hgaCassetteDimension(0, 0, 2, near.data(), far.data()); },
        [&] { drive.spindleSpeed(2399); },
        [&] { drive.spindleAcceleration(10001); },
        [&] { drive.headPositionVelocity(0.41); },
        [&] { drive.headLoadConfig(2, 0.02, 0); },
        [&] { drive.headLoadConfig(0, 0.02, 8001); },
        [&] { drive.headLoadConfig(100, 0.02, 0, 0.02, 0, -1, 0.02, 0); },
        [&] { drive.headLoadConfig(-1, 0.02, 0, 0.05, 0, -1, 0.02, 0); },
        [&] { drive.headLoadConfig(-1, 0.02, 0, 0.02, 0, -1, 0.02, 31); },
        [&] { drive.headLoadRampConfig(0.0009, 0.03, 0); },
        [&] { drive.rampPosition(2); },
        [&] { drive.trackOffsetUserSettlingTime(1.1); },
    };
    for (const auto& call : refused) {
        SCOPED_TRACE(&call - refused);
        EXPECT_ERROR(call(), 0x80001003, "");
        EXPECT_EQ(commands(), Calls{});
    }
    drive.headPosition(0.0475, -60, 0, 1);
    drive.headPosition(0.0125, 30, 0, 1);
    drive.diskSize(0.13);
    EXPECT_EQ(drive.diskSize_Q(), 0.13);
}

TEST_F(CoreNativeDrive, ShortLoadQuerySaysWhatItCannotExpress) {
    start();
    const auto shortForm = [&] {
        std::tuple<std::int16_t, double, std::int32_t> answer;
        drive.headLoadConfig_Q(&std::get<0>(answer), &std::get<1>(answer), &std::get<2>(answer));
        return answer;
    };
    drive.headLoadConfig(0, 0.03, 0, 0.04, 1, 0, 0.03, 0);
    EXPECT_EQ(shortForm(), std::tuple(1, 0.03, -1));
    drive.headLoadConfig(0, 0.03, 0, 0.04, 1, -1, 0.031, 0);
    EXPECT_EQ(shortForm(), std::tuple(-1, 9.91e37, -1));
    drive.headLoadConfig(3000, 0.03, 1, 0.04, 1, 3000, 0.03, 1);
    EXPECT_EQ(shortForm(), std::tuple(-1, 9.91e37, -1));
}
