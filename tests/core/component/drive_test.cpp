// The drive over a component: which calls each operation makes in each state, and what it does when one fails.
#include "tests/core/component/route_fixture.h"

#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/spindle.h"

#include <cmath>
#include <tuple>

namespace test {
namespace {

using ComponentRouteDrive = RouteTest;

const std::string kDriveOff = "SetStateAtHome 1, UnloadHead";

TEST_F(ComponentRouteDrive, WithoutADriverEverythingIsTaken) {
    create();
    initDrive();
    drive.driveState(1);
    drive.hgaFace(1);
    drive.spinStandSendCommand("A");
    drive.spindleSpeed(20000);
    EXPECT_EQ(drive.spindleSpeed_Q(), 20000);
    EXPECT_EQ(drive.diskSizeRestriction_Q(), 1);
    EXPECT_EQ(drive.headLoadConfig(2, 9.0, -1), 0);
    EXPECT_EQ(drive.spinStandObject_Q(), nullptr);
    EXPECT_ERROR(drive.checkDriveOn(), "80001009 Drive On");
    EXPECT_ERROR(drive.checkDriveOff(), "");
    EXPECT_ERROR(drive.checkHomePos(), "80001009 No Home Pos");
}

TEST_F(ComponentRouteDrive, RefusesBeforeItCallsTheDriver) {
    open();
    const double outline[257] = {};
    EXPECT_ERROR(drive.headPosition(0.03, 30.0001, 0, 0), "80001003");
    EXPECT_ERROR(drive.headPosition(0.051, 0, 0, 0), "80001003");
    EXPECT_ERROR(drive.headPosition(NAN, 0, 0, 0), "80001003");
    EXPECT_ERROR(drive.spindleSpeed(20000), "80001003");
    EXPECT_ERROR(drive.headPositionVelocity(0.1), "8000111F");
    EXPECT_ERROR(drive.hgaCassetteDimension(0, 0, 257, outline, outline), "80001003");
    EXPECT_ERROR(drive.spinStandTtlOutput(15, 2), "80001003 TTL level");
    EXPECT_ERROR(drive.rampPosition(2), "80001003 ramp position");
    EXPECT_ERROR(drive.motorStateEx(3), "80001003 motorState");
    EXPECT_ERROR(drive.headLoadType(2), "80001003 loadType");
    EXPECT_ERROR(drive.headLoadType(0x1010), "8000111B Specified load type is not supported in this configuration");
    EXPECT_ERROR(drive.headLoadConfig(2, 0.03, 0), "80001003 method");
    EXPECT_ERROR(drive.headLoadConfig(0, 0.03, 1001), "80001003");
    EXPECT_ERROR(drive.headLoadConfig(1, 0.03, 0, 0.03, 0, -1, 0.03, 0), "80001003");
    EXPECT_ERROR(drive.headLoad(1, 0), "80001009"); // the spindle stands
    EXPECT_ERROR(drive.hgaFace(1), "8000111F");
    EXPECT_ERROR(drive.spinStandSendCommand("A"), "8000111B not supported on VSP");
    EXPECT_EQ(script().take(), "");

    script().outputs["GetDiskSizeRestriction"] = {false};
    drive.headPosition(9, -60, 0, 0);
    EXPECT_EQ(script().take(), "SeekPosition 9 -60");
    script().results["SeekTrack"] = 0x80040405;
    EXPECT_ERROR(drive.track(1), "80001009");
    EXPECT_DOUBLE_EQ(drive.calculateTimeToLength_Q(0.001), 0.02261946710584651);
}

TEST_F(ComponentRouteDrive, AfterALoadTheHeadGoesWhereTheLastConfigurationSays) {
    open();
    const auto load = [&] {
        state(SSDRIVE_SSRUN);
        script().take();
        drive.headLoad(1, 0);
        return script().take();
    };
    const std::string driveOn = "SetStateAtHome 4, LoadHead, SeekPosition 0.03 0";
    script().outputs["GetMotorState"] = {true};
    drive.driveState(1);
    drive.driveState(1);
    EXPECT_EQ(script().take(), driveOn);
    script().outputs["GetMotorState"] = {false}; // stopped by a fault
    drive.driveState(1);
    EXPECT_EQ(script().take(), kDriveOff + ", " + driveOn);

    EXPECT_EQ(drive.headLoadConfig(1, 0.02, 77), 0);
    EXPECT_EQ(script().take(), "SetLoadConfig 1 0.02 0 0, SetLoadConfig 2 0.02 0 0");
    EXPECT_EQ(load(), "LoadHead, SeekTrack 77");
    EXPECT_EQ(drive.trackMode_Q(), 0);

    EXPECT_EQ(drive.headLoadConfig(3000, 9.91e37, 1, 0.04, 2, -1, 0.025, 3), 0);
    EXPECT_EQ(script().take(), "SetLoadConfig 1 9.91e+37 1 3000, SetLoadConfig 2 0.025 3 -1");
    EXPECT_EQ(load(), "LoadHead, SeekPosition 0.04 2");
    EXPECT_EQ(drive.trackMode_Q(), 1);

    drive.headLoadRampConfig(0.01, 0.045, 5);
    drive.headLoadType(1);
    EXPECT_EQ(load(), "LoadHead, SeekPosition 0.045 5");
    script().lack<IPosition>();
    EXPECT_EQ(load(), "LoadHead");
}

TEST_F(ComponentRouteDrive, AFailedMoveAfterALoadUnloads) {
    open();
    script().results["SeekPosition"] = 0x80040420;
    EXPECT_ERROR(drive.driveState(1), "80001111 SeekPosition");
    EXPECT_EQ(script().take(), "SetStateAtHome 4, LoadHead, SeekPosition 0.03 0, " + kDriveOff);

    state(SSDRIVE_SSRUN);
    script().results["UnloadHead"] = 0x80040481;
    EXPECT_ERROR(drive.headLoad(1, 0), "80001150 UnloadHead"); // the head is still on the disk

    state(SSDRIVE_SSRUN);
    script().take();
    script().results["LoadHead"] = 0x80040407;
    EXPECT_ERROR(drive.headLoad(1, 0), "80001106 LoadHead");
    EXPECT_EQ(script().take(), "LoadHead");
}

TEST_F(ComponentRouteDrive, AnUnloadLeavesTheSpindleAsItIs) {
    open();
    const auto unload = [&](bool motor, bool clamp) {
        state(SSDRIVE_OTHER);
        script().outputs["GetMotorState"] = {motor};
        script().outputs["GetDiskClamp"] = {clamp};
        drive.headLoad(0, 0);
        drive.headLoad(0, 0); // at home by now
        return script().take();
    };
    EXPECT_EQ(unload(true, true), "SetStateAtHome 4, UnloadHead");
    EXPECT_EQ(unload(false, true), "SetStateAtHome 2, UnloadHead");
    EXPECT_EQ(unload(false, false), kDriveOff);
    script().lack<IClamp>();
    EXPECT_EQ(unload(false, true), kDriveOff);
    script().lack<ISpindle>();
    EXPECT_EQ(unload(false, true), "SetStateAtHome 4, UnloadHead");
}

TEST_F(ComponentRouteDrive, TheMotorInEachState) {
    open();
    struct Case {
        SsDriveState state;
        std::int16_t mode;
        const char* calls;
        std::uint16_t running;
    };
    script().outputs["GetMotorState"] = {true};
    for (const Case& each : {Case{SSDRIVE_SSSTOP, 0, "SetStateAtHome 4", 0},
                             {SSDRIVE_SSRUN, 1, "SetStateAtHome 1", 1},
                             {SSDRIVE_SSSTANDBY, 2, "SetStateAtHome 2", 0},
                             {SSDRIVE_HEADONDISK, 0, "", 1},
                             {SSDRIVE_HEADONDISK, 1, "SetMotorState 0, SetDiskClamp 0", 1},
                             {SSDRIVE_OTHER, 2, "SetMotorState 0, SetDiskClamp 1", 1},
                             {SSDRIVE_OTHER, 0, "SetDiskClamp 1, SetStateAtHome 4", 1}}) {
        state(each.state);
        EXPECT_EQ(drive.motorState_Q(), each.running) << each.state;
        drive.motorStateEx(each.mode);
        EXPECT_EQ(script().take(), each.calls);
    }
    script().lack<ISpindle>();
    EXPECT_EQ(drive.motorState_Q(), 0);
    EXPECT_ERROR(drive.motorStateEx(0), "8000111F");
    state(SSDRIVE_HEADONDISK);
    EXPECT_ERROR(drive.motorState(0), "80001009");
}

TEST_F(ComponentRouteDrive, ADriverThatIgnoresLoadSpeedsWarnsOrRefuses) {
    script().results["SetLoadConfig"] = 0x80048401;
    open();
    EXPECT_EQ(drive.headLoadConfig(-1, 0.03, 0, 0.03, 0, -1, 0.03, 0), 0x1003);
    EXPECT_ERROR(drive.headLoadConfig(0, 0.03, 0), "8000111F");

    script().results["SetLoadConfig"] = 0x80048402; // another part is ignored
    initDrive();
    EXPECT_STATUS(drive.headLoadConfig(0, 0.03, 0), 0x80001150);
    script().lack<ILoadConfig>();
    initDrive();
    EXPECT_ERROR(drive.headLoadConfig(-1, 0.03, 0, 0.03, 0, -1, 0.03, 0), "8000111F");
}

TEST_F(ComponentRouteDrive, TheShortLoadConfigurationIsReadFromTheLongOne) {
    open();
    struct Case {
        SsRadiusSkew position;
        std::int32_t rpm;
        std::int16_t method;
        double radius;
    };
    for (const Case& each : {Case{{0.02, 0}, 7200, 0, 0.02}, {{0.02, 1}, 0, 1, 9.91e37}, {{0.02, 0}, 3000, -1, 0.02}}) {
        script().outputs["GetLoadConfig"] = {each.position, each.rpm};
        std::int16_t method = 9;
        double radius = 0;
        std::int32_t track = 9;
        drive.headLoadConfig_Q(&method, &radius, &track);
        EXPECT_EQ(method, each.method);
        EXPECT_EQ(radius, each.radius);
        EXPECT_EQ(track, -1);
    }
}

TEST_F(ComponentRouteDrive, ListsAndTextsFitTheCallersBuffers) {
    open();
    std::int16_t count = 0;
    std::vector<std::int16_t> ids(128);
    std::vector<char> text(256, 'x');
    auto& list = script().outputs["GetLoadTypeList"];
    list = {std::vector<std::int16_t>(200, 1), std::vector<std::string>(199)};
    EXPECT_ERROR(drive.headLoadTypeList_Q(&count, ids.data()), "80001150");
    list[1] = std::vector(200, std::string(300, 'n'));
    drive.headLoadTypeList_Q(&count, ids.data());
    EXPECT_EQ(count, 128);
    drive.headLoadTypeName_Q(1, text.data());
    EXPECT_EQ(text.data(), std::string(255, 'n'));
    EXPECT_ERROR(drive.headLoadTypeName_Q(0, text.data()), "80001003 load type id");

    drive.hgaCassette_Q(text.data());
    EXPECT_EQ(text[0], 'n');
    script().outputs["GetCassetteType"] = {std::string(70, 'c')};
    drive.hgaCassette_Q(text.data());
    EXPECT_EQ(text.data(), std::string(64, 'c'));

    double offset = 0;
    Doubles x(256), y(256);
    const auto readOutline = [&](std::size_t xs, std::size_t ys) {
        script().outputs["GetCassetteDimension"] = {0.0, 0.0, Doubles(xs, 1), Doubles(ys, 2)};
        drive.hgaCassetteDimension_Q(&offset, &offset, &count, x.data(), y.data());
    };
    EXPECT_ERROR(readOutline(257, 257), "80001003 Invalid Spinstand Driver's return value");
    EXPECT_ERROR(readOutline(2, 300), "80001150");
    readOutline(2, 2);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(y[1], 2);
}

TEST_F(ComponentRouteDrive, AnInterlockIsReportedOnceEachTime) {
    open();
    const auto check = [&](bool active) {
        script().outputs["GetInterlock"] = {active};
        return errorOf([&] { drive.chkDrvStat(); });
    };
    drive.track(1);
    EXPECT_EQ(check(true), "8000110B");
    EXPECT_EQ(drive.trackMode_Q(), 1);
    EXPECT_EQ(check(true), "");
    EXPECT_EQ(check(false), "");
    EXPECT_EQ(check(true), "8000110B");
    EXPECT_EQ(check(false), "");
    drive.setDrvAborStat();
    EXPECT_EQ(check(true), "");
}

// Pairs of a kind are what gets mixed up on the way through two layers.
TEST_F(ComponentRouteDrive, SettingsReachTheDriverComponentAndComeBack) {
    ASSERT_STATUS(registerLibrary("vmxt784x"), 0);
    open("Vmxt784x.CoDriver");
    double v[5] = {};
    const auto values = [&](int count) { return Doubles(v, v + count); };

    drive.hgaDimension(0.06, 0.001, 0.002, 0.003, 0.005);
    drive.hgaDimension_Q(v, v + 1, v + 2, v + 3, v + 4);
    EXPECT_EQ(values(5), (Doubles{0.06, 0.001, 0.002, 0.003, 0.005}));
    drive.driveConfigPivot(0.055, 0.052);
    drive.driveConfigPivot_Q(v, v + 1);
    EXPECT_EQ(values(2), (Doubles{0.055, 0.052}));
    drive.driveConfigRadiusSkew(0.02, 0.045, -8, 14);
    drive.driveConfigRadiusSkew_Q(v, v + 1, v + 2, v + 3);
    EXPECT_THAT(values(4), testing::Pointwise(testing::DoubleNear(1e-9), Doubles{0.02, 0.045, -8, 14}));
    drive.shroudForm(0.05, 0.01);
    drive.shroudForm_Q(v, v + 1);
    EXPECT_EQ(values(2), (Doubles{0.05, 0.01}));
    drive.headLoadRampConfig(0.02, 0.04, 3);
    drive.headLoadRampConfig_Q(v, v + 1, v + 2);
    EXPECT_EQ(values(3), (Doubles{0.02, 0.04, 3}));

    std::int32_t loadRpm = 0, unloadRpm = 0;
    double unloadSkew = 0;
    drive.headLoadConfig(3000, 0.021, 1, 0.022, 2, 4000, 0.023, 3);
    drive.headLoadConfig_Q(&loadRpm, v, v + 1, v + 2, v + 3, &unloadRpm, v + 4, &unloadSkew);
    EXPECT_EQ(values(5), (Doubles{0.021, 1, 0.022, 2, 0.023}));
    EXPECT_EQ(std::tuple(loadRpm, unloadRpm, unloadSkew), std::tuple(3000, 4000, 3));

    drive.inhibitMargin(0.002);
    EXPECT_EQ(drive.inhibitMargin_Q(), 0.002);
    drive.headPositionVelocity(0.1);
    EXPECT_EQ(drive.headPositionVelocity_Q(), 0.1);
    system->setSsSettlingTime(2, 0.25);
    EXPECT_EQ(system->qrySsSettlingTime(2), 0.25);
    std::int32_t level = 0;
    drive.spinStandTtlOutput(15, 1);
    drive.spinStandTtlOutput_Q(15, &level);
    EXPECT_EQ(level, 1);
    EXPECT_THAT(errorOf([&] { drive.inhibitMargin(-1); }),
                testing::StartsWith("80001003 Desc: 'Invalid parameter(s)'"));
}

} // namespace
} // namespace test
