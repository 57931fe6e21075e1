// The load sequences of the driver component, step by step, and the states that switching by hand leads to.
#include "tests/spinstand/component/component_fixture.h"

#include <vector>

namespace test {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

const std::string kLoadBegins = "event 257, event 258, headLoad 0, ";
const std::string kSpinUp = "spindleDirection 0, diskClamp 1, spindleMotor 1";
const std::string kStop = "spindleMotor 0, diskClamp 0";
const std::string kStandby = "spindleMotor 0, diskClamp 1";
// The sequence parks the spindle, and the drive does so again at the target speed.
const std::string kGoesHome = "headLoad 0, homePosition, " + kStop + ", RPM 5400, " + kStop;

class ComponentLoading : public ComponentTest {
protected:
    void configure(SsLoadConfigType type, SsRadiusSkew position, std::int32_t rpm) {
        ASSERT_STATUS(as<ILoadConfig>()->SetLoadConfig(type, &position, rpm), 0);
    }
    void prepareRamp() {
        prepare("", "h");
        ASSERT_STATUS(stand->SetLoadType(1), 0);
        ASSERT_STATUS(as<IStageSpeed>()->SetStageSpeed(0.2), 0);
        spy.take();
    }
};

TEST_F(ComponentLoading, LoadsOntoTheTurningDiskSeeksAndUnloads) {
    prepare();
    configure(SSLOADCONF_LOAD, {0.03, 1}, 3600);
    configure(SSLOADCONF_UNLOAD, {0.04, 2}, 4200);
    ASSERT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(spy.take(), kLoadBegins + "RPM 3600, " + kSpinUp + ", seekPosition 0.03 1 1, headLoad 1, RPM 5400");
    EXPECT_EQ(state(), 0x2220);
    EXPECT_STATUS(stand->LoadHead(), 0);

    ASSERT_STATUS(stand->SeekTrack(0), 0);
    std::int32_t track = -1;
    SsRadiusSkew position{};
    EXPECT_STATUS(stand->GetPosition(&track, &position), 0);
    EXPECT_EQ(track, 0);
    EXPECT_NEAR(position.Radius, 0.0455, 2e-7);
    EXPECT_NEAR(position.Skew, 12.576963, 1e-3);

    ASSERT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "event 257, seekPosition 0.04 2 1, RPM 4200, " + kGoesHome);
    EXPECT_EQ(state(), 0x2211);
}

TEST_F(ComponentLoading, SpeedZeroLoadsAndUnloadsOnTheStandingDisk) {
    prepare();
    configure(SSLOADCONF_LOAD, {0.03, 0}, 0);
    configure(SSLOADCONF_UNLOAD, {0.04, 0}, 0);
    ASSERT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(spy.take(), kLoadBegins + kStandby + ", seekPosition 0.03 0 1, headLoad 1, RPM 5400, " + kSpinUp);
    ASSERT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "event 257, seekPosition 0.04 0 1, " + kStandby + ", " + kGoesHome);
}

TEST_F(ComponentLoading, TheRampLoadSlidesSlowlyAndItsUnloadEndsAtHome) {
    prepareRamp();
    ASSERT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(spy.take(), kLoadBegins + "RPM 5400, " + kSpinUp +
                              ", moveHeadToRampLoadPosition, headLoad 1, stageVelocity 0.04, "
                              "moveHeadToMediaLoadPosition, stageVelocity 0.2");
    ASSERT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "event 257, moveHeadToMediaLoadPosition, stageVelocity 0.04, moveHeadToRampLoadPosition, "
                          "stageVelocity 0.2, " +
                              kGoesHome);
}

TEST_F(ComponentLoading, AFailedSlidePutsTheStageSpeedBack) {
    prepareRamp();
    spy.failing = "moveHeadToMedia";
    EXPECT_STATUS(stand->LoadHead(), 0x80040481);
    EXPECT_EQ(get(&IStageSpeed::GetStageSpeed), 0.2);
    spy.failing = "";
    load();
    spy.failing = "moveHeadToRamp";
    EXPECT_STATUS(stand->UnloadHead(), 0x80040481);
    EXPECT_EQ(get(&IStageSpeed::GetStageSpeed), 0.2);
    EXPECT_THAT(spy.take(), EndsWith("stageVelocity 0.2, " + kGoesHome));
    EXPECT_EQ(state(), 0x2211);
}

TEST_F(ComponentLoading, LoadTypesFollowTheLoaderThatIsBuiltIn) {
    std::vector<std::int16_t> ids = {7};
    std::vector<std::string> names;
    initialize();
    EXPECT_STATUS(stand->GetLoadTypeList(&ids, &names), 0);
    EXPECT_THAT(ids, ElementsAre(0, 1));
    EXPECT_THAT(names, ElementsAre("Normal Load", "Ramp Load"));
    EXPECT_STATUS(stand->SetLoadType(1), 0);
    EXPECT_STATUS(stand->SetLoadType(0x1010), 0x80040486);
    EXPECT_EQ(get(&ISpinstand::GetLoadType), 1);

    prepare("M56=0");
    EXPECT_STATUS(stand->GetLoadTypeList(&ids, &names), 0);
    EXPECT_THAT(ids, ElementsAre(0, 0x1010));
    EXPECT_THAT(names, ElementsAre("Normal Load", "Tilt Load"));
    ASSERT_STATUS(stand->SetLoadType(0x1010), 0);
    machine->startLog();
    load();
    EXPECT_THAT(sent(), testing::Contains(StartsWith("M44=")));
    EXPECT_THAT(sent(), testing::Not(testing::Contains(StartsWith("M4="))));
}

TEST_F(ComponentLoading, OnlyTheLoadEventCanBeRefused) {
    prepare();
    listener->refused = SSEVENT_LOAD;
    EXPECT_STATUS(stand->LoadHead(), 0x8004048A);
    EXPECT_THAT(errorText(), HasSubstr("Head amp power control failed"));
    EXPECT_EQ(spy.take(), "event 257, event 258");
    EXPECT_EQ(state(), 0x2211);
    listener->refused = SSEVENT_UNLOAD;
    EXPECT_STATUS(stand->LoadHead(), 0);
}

TEST_F(ComponentLoading, AHeadThatAFailedLoadLeftOnTheDiskCanBeUnloaded) {
    prepare();
    configure(SSLOADCONF_LOAD, {0.03, 0}, 3600);
    spy.failing = "RPM 5400";
    EXPECT_STATUS(stand->LoadHead(), 0x80040481);
    EXPECT_EQ(state(), 0x2240);
    spy = {};
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STOP), 0);
    EXPECT_EQ(spy.take(), "");
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_THAT(spy.take(), EndsWith(kGoesHome));
}

TEST_F(ComponentLoading, ALoadThatFailsBeforeTheHeadIsLoweredTellsTheClientAndIsNotAtHome) {
    prepare();
    spy.failing = "seekPosition";
    EXPECT_STATUS(stand->LoadHead(), 0x80040481);
    EXPECT_THAT(spy.take(), EndsWith("seekPosition 0.02 0 1, event 257"));
    EXPECT_EQ(state(), 0x2240);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "event 257, " + kGoesHome);
}

TEST_F(ComponentLoading, ADiskThatMayBeRunningDownIsStartedAgain) {
    prepare();
    ASSERT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    spy.failing = "spindleMotor 0";
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STOP), 0x80040481);
    spy = {};
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_THAT(spy.take(), HasSubstr(kSpinUp + ", seekPosition"));
}

TEST_F(ComponentLoading, ALoadDoesOnlyWhatIsMissing) {
    prepare();
    load();
    ASSERT_STATUS(as<IHeadLoader>()->SetHeadLoader(false), 0);
    ASSERT_STATUS(as<IHeadLoader>()->SetHeadLoader(true), 0);
    ASSERT_EQ(state(), 0x2240);
    spy.take();
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(spy.take(), "");
    EXPECT_EQ(state(), 0x2220);

    ASSERT_STATUS(as<IHeadLoader>()->SetHeadLoader(false), 0);
    spy.take();
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(spy.take(), kLoadBegins + "RPM 5400, seekPosition 0.02 0 1, headLoad 1, RPM 5400");
}

TEST_F(ComponentLoading, AHeadOfTheOtherFaceGoesHomeBeforeTheDiskIsReversed) {
    prepare();
    load();
    ASSERT_STATUS(as<IHeadLoader>()->SetHeadLoader(false), 0);
    machine->set("M50", 0);
    machine->set("M51", 1);
    spy.take();
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_THAT(spy.take(), StartsWith("event 257, headLoad 0, homePosition, " + kStandby +
                                       ", event 258, headLoad 0, RPM 5400, spindleDirection 1, "));
    EXPECT_EQ(get(&IFaceSense::SenseFace), SSHEADFACE_DOWNFACE);
}

TEST_F(ComponentLoading, AHeadIsNotDraggedOverAStoppedDiskOrWithoutItsCassette) {
    prepare();
    load();
    ASSERT_STATUS(as<ISpindle>()->SetMotorState(false), 0);
    spy.take();
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "event 257, " + kGoesHome);

    load();
    machine->set("M50", 0); // no face is sensed
    EXPECT_STATUS(stand->UnloadHead(), 0x80040407);
    EXPECT_EQ(spy.take(), "event 257, headLoad 0, homePosition, " + kStop); // the way home depends on the face
    EXPECT_EQ(state(), 0x2240);
}

TEST_F(ComponentLoading, ASpindleThatTakesNeitherTheNewSpeedNorTheFormerLosesItsHead) {
    prepare();
    ASSERT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    load();
    EXPECT_STATUS(stand->SetSpindleRpm(1), 0x80070057);
    EXPECT_EQ(spy.take(), "");
    machine->set("M13", 0); // the shroud
    EXPECT_STATUS(stand->SetSpindleRpm(7200), 0x80040582);
    machine->set("M13", 1);
    EXPECT_EQ(spy.take(), "RPM 7200, RPM 5400, event 257, " + kGoesHome);
    EXPECT_STATUS(stand->SeekTrack(0), 0x80040405);
    EXPECT_EQ(state(), 0x2211);
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_STATUS(stand->SeekTrack(0), 0);
}

TEST_F(ComponentLoading, AHeadBeyondTheRadiiOfTheDiskIsFetchedOnlyWithoutTheRestriction) {
    prepare();
    environment_.expectHarm("crosses the edge"); // the program has asked for it
    const SsRadiusSkew beyond = {0.048, 25};
    for (bool restricted : {false, true}) {
        load();
        ASSERT_STATUS(as<IDiskSizeRestriction>()->SetDiskSizeRestriction(false), 0);
        ASSERT_STATUS(as<IPosition>()->SeekPosition(&beyond), 0);
        ASSERT_STATUS(as<IDiskSizeRestriction>()->SetDiskSizeRestriction(restricted), 0);
        spy.take();
        EXPECT_STATUS(stand->UnloadHead(), 0);
        EXPECT_EQ(spy.take(),
                  (restricted ? "event 257, " : "event 257, seekPosition 0.02 0 1, RPM 5400, ") + kGoesHome);
    }
}

TEST_F(ComponentLoading, ADiskThatTurnsTheWrongWayIsStoppedFirst) {
    initialize();
    ASSERT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    machine->set("M50", 0);
    machine->set("M51", 1);
    spy.take();
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    EXPECT_EQ(spy.take(), "RPM 5400, spindleMotor 0, spindleDirection 1, diskClamp 1, spindleMotor 1");
}

TEST_F(ComponentLoading, TheStateAtHomeAppliesAtOnceOrAfterTheUnload) {
    prepare();
    EXPECT_STATUS(stand->SetStateAtHome(SsSpindleMode{3}), 0x80070057);
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STANDBY), 0);
    EXPECT_EQ(spy.take(), "RPM 5400, " + kStandby);
    EXPECT_EQ(state(), 0x2212);
    load();
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    EXPECT_EQ(state(), 0x2220);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_THAT(spy.take(), EndsWith("homePosition, RPM 5400"));
    EXPECT_EQ(state(), 0x2214);
}

TEST_F(ComponentLoading, SwitchingTheMotorAtHome) {
    struct Case {
        SsSpindleMode mode;
        bool on;
        SsDriveState state;
        SsSpindleMode modeAfter;
    };
    for (const Case& each : {Case{SSSPINDLE_STOP, false, 0x2211, SSSPINDLE_STOP},
                             {SSSPINDLE_STOP, true, 0x2240, SSSPINDLE_STOP},
                             {SSSPINDLE_STANDBY, false, 0x2212, SSSPINDLE_STANDBY},
                             {SSSPINDLE_STANDBY, true, 0x2214, SSSPINDLE_RUN},
                             {SSSPINDLE_RUN, false, 0x2212, SSSPINDLE_STANDBY},
                             {SSSPINDLE_RUN, true, 0x2214, SSSPINDLE_RUN}}) {
        initialize();
        ASSERT_STATUS(stand->SetStateAtHome(each.mode), 0);
        EXPECT_STATUS(as<ISpindle>()->SetMotorState(each.on), 0);
        EXPECT_EQ(state(), each.state) << each.mode << each.on;
        EXPECT_EQ(get(&ISpinstand::GetStateAtHome), each.modeAfter);
        EXPECT_EQ(get(&ISpindle::GetMotorState), each.on);
    }
}

TEST_F(ComponentLoading, TheLoaderRestsAtHomeAsItsTypeSays) {
    for (auto [type, restsLowered] : {std::pair{14, true}, {7, false}}) {
        spy.type = type;
        initialize();
        EXPECT_STATUS(as<IHeadLoader>()->SetHeadLoader(restsLowered), 0);
        EXPECT_EQ(state(), 0x2211);
        EXPECT_STATUS(as<IHeadLoader>()->SetHeadLoader(!restsLowered), 0);
        EXPECT_EQ(state(), 0x2240);
        EXPECT_EQ(get(&IHeadLoader::GetHeadLoader), !restsLowered);
    }
}

TEST_F(ComponentLoading, ASpinstandWithoutSensorsBorrowsThoseOfTheClient) {
    spy.type = 3;
    prepare();
    EXPECT_STATUS(stand->LoadHead(), 0x80040489);
    ASSERT_STATUS(as<ISsIfModSensor>()->SetSensorCallback(listener.get()), 0);
    listener->faceResult = E_NOTIMPL;
    EXPECT_STATUS(stand->LoadHead(), 0x80004001);
    EXPECT_EQ(spy.take(), "");

    listener->faceResult = S_OK;
    listener->face = SSHEADFACE_UPFACE;
    EXPECT_STATUS(stand->LoadHead(), 0x80040481); // the sensor never sees the head
    listener->loadSensor = [&] { return machine->value("M54") == 1; };
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_GT(get(&IFinePosPiezo::GetResolutionCoef), 0);
    listener->face = SSHEADFACE_DOWNFACE;
    EXPECT_EQ(get(&IFaceSense::SenseFace), SSHEADFACE_DOWNFACE);
    EXPECT_LT(get(&IFinePosPiezo::GetResolutionCoef), 0);

    EXPECT_STATUS(as<ISsIfModSensor>()->ReleaseSensorCallback(), 0);
    EXPECT_STATUS(stand->UnloadHead(), 0x80040489);
}

} // namespace
} // namespace test
