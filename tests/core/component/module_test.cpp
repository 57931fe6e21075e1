// The route through a component: bringing the driver up and down, its data for the system, and its call-backs.
#include "tests/core/component/route_fixture.h"

#include "interfaces/positioning.h"
#include "interfaces/spindle.h"
#include "tests/core/module/fake_driver.h"

namespace test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using ComponentRouteModule = RouteTest;

TEST_F(ComponentRouteModule, OpensIdentifiesAndCloses) {
    script().outputs["GetHwRevision"] = {std::string(300, 'h')};
    script().outputs["GetFwRevision"] = {std::string("firmware")};
    script().outputs["GetFinePosLimit"] = {4e-6};
    script().outputs["SelfTest"] = {std::string("worn"), false};
    create();
    system->ssInit(record, 0, "");
    EXPECT_EQ(script().take(), "Open ASRL1::INSTR, Initialize, Advise, SetSensorCallback");
    EXPECT_EQ(record.status, 0);
    EXPECT_EQ(record.hardwareRevision, std::string(255, 'h'));
    EXPECT_STREQ(record.instrRevision, "firmware");
    double min = 0, max = 0;
    system->qrySsMicroPosRange(&min, &max);
    EXPECT_EQ(min, -4e-6);
    system->ssSelftest(record);
    EXPECT_EQ(record.selfTestResult, 1);
    EXPECT_STREQ(record.selfTestMessage, "worn");

    script().take();
    script().results["Unadvise"] = 0x80040402;
    EXPECT_ERROR(system->ssClose(record), "BFFF003E Unadvise");
    EXPECT_EQ(script().take(), "Unadvise 7, ReleaseSensorCallback, Close");
}

TEST_F(ComponentRouteModule, AFailedStartStandsInTheRecordAndLeavesStandardAnswers) {
    create("Test.Unknown");
    EXPECT_ERROR(system->ssInit(record, 0, ""), "80001000 The spinstand driver was not loaded.");
    EXPECT_STATUS(record.status, 0x80001000);
    EXPECT_EQ(manager.qryDriveState(), 0x1000);

    create();
    script().results["Open"] = 0x80040401;
    state(SSDRIVE_CLOSED);
    EXPECT_ERROR(system->ssInit(record, 0, ""), "BFFF0011 Open");
    EXPECT_STATUS(record.status, 0xBFFF0011);
    double diameter = 0, inner = 0, outer = 0;
    system->qrySsDiskSize(&diameter, &inner, &outer);
    EXPECT_THAT((Doubles{diameter, inner, outer}), ElementsAre(0.095, 0.0125, 0.0475));
    EXPECT_EQ(system->qrySsHeadCassStat(), 0);
    system->ssReset(record);
    system->ssClose(record);
    EXPECT_EQ(script().take(), "Open ASRL1::INSTR");
}

TEST_F(ComponentRouteModule, PiezoArraysAreCheckedAndCut) {
    open();
    std::int16_t count = 0;
    double voltages[4] = {}, positions[4] = {};
    script().outputs["GetCalibrationData"] = {Doubles{1, 2, 3, 4, 5}, Doubles{6, 7, 8, 9, 10}};
    system->qrySsMicroPosCalData(&count, voltages, positions, 3);
    EXPECT_EQ(count, 3);
    EXPECT_THAT(positions, ElementsAre(6, 7, 8, 0));
    script().outputs["GetCalibrationData"][1] = Doubles{6};
    EXPECT_ERROR(system->qrySsMicroPosCalData(&count, voltages, positions, 3), "80001150");

    std::int32_t strategy = 0, used = 0;
    double values[6] = {};
    auto& control = script().outputs["GetControlData"];
    control = {Doubles{1, 2}, Doubles{3, 4}, Doubles{5, 6}, Doubles{7, 8}, Doubles{9, 10}};
    system->qrySsMicroPosStrategyData(&strategy, &used, values);
    EXPECT_THAT(values, ElementsAre(9, 7, 3, 4, 6, 2));
    control = {Doubles{1}, Doubles{3}, Doubles{5}, Doubles{7}, Doubles{9}};
    EXPECT_ERROR(system->qrySsMicroPosStrategyData(&strategy, &used, values), "80001150");
    system->qrySsMicroPosContData(values, values + 1, values + 2);
    EXPECT_THAT(Doubles(values, values + 3), ElementsAre(9, 7, 3));
    control = {};
    EXPECT_ERROR(system->qrySsMicroPosContData(values, values + 1, values + 2), "80001150");

    script().lack<IFinePosPiezo>();
    system->qrySsMicroPosStrategyData(&strategy, &used, values);
    EXPECT_THAT(values, ElementsAre(0.0003, 4e-8, 0.005, 0.0062, 666.67, 1e-7));
    script().refusals[IFinePosPiezo::kGuid] = E_OUTOFMEMORY; // which is not "not offered"
    EXPECT_ERROR(system->qrySsMicroPosStrategyData(&strategy, &used, values), "80000002");
}

TEST_F(ComponentRouteModule, WhatOutlivesTheSystemFindsNobody) {
    open();
    const auto object = Ref<IUnknown>::adopt(drive.spinStandObject_Q());
    const auto spinstand = require<ISpinstand>(*object);
    system.reset();
    EXPECT_FALSE(manager.getSpinstand());
    EXPECT_STATUS(spinstand->LoadHead(), 0x80010108);
    EXPECT_STATUS(script().events->OnSsEvent(nullptr, SSEVENT_LOAD), 0x80004005);
    bool loaded = false;
    EXPECT_STATUS(script().sensors->QueryHeadLoad(&loaded), 0x80004005);
    EXPECT_ERROR(drive.chkDrvStat(), "");
}

TEST_F(ComponentRouteModule, TheSmallestComponentLoadsAndSeeks) {
    ASSERT_STATUS(registerLibrary("smallest_spinstand"), 0);
    open("Example.Spinstand");
    drive.driveState(1);
    drive.track(8000);
    EXPECT_EQ(system->qryHeadRadius(), 0.0215);
    EXPECT_ERROR(drive.track(8001), "80001003 No such track");
    EXPECT_ERROR(drive.headPosition(0.03, 0, 0, 0), "8000111F");
    drive.headLoad(0, 0);
    EXPECT_EQ(drive.headLoad_Q(0), 0);
    EXPECT_EQ(drive.motorState_Q(), 1);
    drive.close();
    system->ssClose(record);
    EXPECT_FALSE(system->checkSsMod());
}

/// With a head interface of the revision that has the sensors.
class ComponentRouteSinks : public RouteTest {
protected:
    void SetUp() override {
        RouteTest::SetUp();
        headRecord.revision = 'A';
        system->ssIfInit(headRecord, 0, "");
        open();
        head.takeCalls();
    }

    FakeDriver head{core::ssifFunctionSlots};
    core::RsrcType headRecord;
};

TEST_F(ComponentRouteSinks, EventsSwitchTheCurrentsWhileTheCallerWaits) {
    HRESULT answer = 1;
    state(SSDRIVE_HEADONDISK); // from a head at home the drive itself takes the currents
    const auto send = [&](SsEventType event) {
        script().effects["UnloadHead"] = [&, event] { answer = script().events->OnSsEvent(nullptr, event); };
        drive.close();
        return head.takeCalls();
    };
    head.during = [&](const std::string&) { EXPECT_TRUE(system->checkSsMod()); }; // back into the component
    EXPECT_THAT(send(SSEVENT_LOAD), ElementsAre("currStat_Q", "currStat 1"));
    EXPECT_THAT(send(SSEVENT_UNLOAD), ElementsAre("currStat_Q"));
    EXPECT_THAT(send(SsEventType{259}), IsEmpty());
    EXPECT_EQ(answer, 0);
    head.statuses["currStat"] = 0xBFFC0D13;
    EXPECT_NE(errorOf([&] { send(SSEVENT_LOAD); }), ""); // they may have come on, and will not go off
    EXPECT_STATUS(answer, 0x80004005);
    EXPECT_THAT(head.takeCalls(), ElementsAre("currStat_Q", "currStat 1", "currStat 0", "currStat 0"));
}

TEST_F(ComponentRouteSinks, TheSensorsAreThoseOfTheHeadInterface) {
    SsHeadFaceType face{};
    bool loaded = false;
    head.answers = {{"headFaceDir_Q", {0}}, {"headLoad_Q", {1}}};
    EXPECT_EQ(script().sensors->QueryHeadFace(&face), 0);
    EXPECT_EQ(face, SSHEADFACE_DOWNFACE);
    EXPECT_EQ(script().sensors->QueryHeadLoad(&loaded), 0);
    EXPECT_TRUE(loaded);

    struct Case {
        std::int32_t error;
        std::uint32_t faceResult, loadResult;
    };
    for (const Case& each : {Case{tkr7300_ERROR_HARD, 0x80004005, 0x80040420},
                             {tkr7300_ERROR_INTERNAL, 0x80004005, 0x80004005},
                             {tkr7300_ERROR_HARD_MISS, 0, 0}}) {
        head.during = [&](const std::string&) { core::ErrorSource{"test"}.raise(each.error); };
        face = SSHEADFACE_UPFACE;
        EXPECT_STATUS(script().sensors->QueryHeadFace(&face), each.faceResult);
        EXPECT_STATUS(script().sensors->QueryHeadLoad(&loaded), each.loadResult);
    }
    EXPECT_EQ(face, SSHEADFACE_DOWNFACE);
    EXPECT_FALSE(loaded);
    head.during = [](const std::string&) {};
}

TEST_F(ComponentRouteSinks, AMoveTellsTheHeadInterfaceTheFinePositionersFactor) {
    state(SSDRIVE_HEADONDISK);
    script().outputs["GetResolutionCoef"] = {-2.5};
    script().outputs["GetIndexDelay"] = {1e-5};
    script().lack<IFinePosPiezo>();
    drive.track(5);
    EXPECT_THAT(head.takeCalls(), testing::IsSupersetOf({"headPosContPol 1", "headPosFineCoef 2.5"}));
    EXPECT_EQ(system->qryHeadRadius(), 0.03);
    EXPECT_EQ(system->qryIndexTriggerDelay(), 1e-5);
    script().lack<IFinePosDigital16>();
    EXPECT_ERROR(drive.track(5), "8000111F");
}

} // namespace
} // namespace test
