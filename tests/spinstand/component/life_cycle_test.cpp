// The driver component from its making to its end: states, preconditions, the client's sinks, and how failures are
// told.
#include "tests/spinstand/component/component_fixture.h"

#include <latch>
#include <thread>
#include <vector>

namespace test {
namespace {

using ComponentLifeCycle = ComponentTest;

TEST_F(ComponentLifeCycle, OffersItsInterfacesAndNoOthers) {
    const auto count = [&]<typename... Interfaces>() { return (static_cast<bool>(query<Interfaces>(*stand)) + ...); };
    EXPECT_EQ(
        (count.operator()<ISpinstand, IFinePosPiezo, IPosition, ILoadConfig, IRamploadConfig, IStageSpeed,
                          ISpindleAccel, IDriveConfig, ICassetteType, ICassetteDimension, IHgaDimension,
                          ICassetteInhibitMargin, IShroudAvoidanceCheck, IDiskSizeRestriction, IFaceSense, IInterlock,
                          IExtIO, ISpindleShroud, ISsIfModSensor, IHeadLoader, ISpindle, IAdditionalWaiting>()),
        22);
    EXPECT_EQ((count.operator()<IFinePosDigital16, IDatExt, IRamp, IClamp, ISpindleIndex, IXYStage, ILockdownXYStage,
                                ISsEvent, ISsIfModSensorCallback>()),
              0);
}

TEST_F(ComponentLifeCycle, EachStateAllowsMore) {
    bench("k");
    std::int32_t number = 0;
    std::string text;
    EXPECT_EQ(state(), 0x1000);
    EXPECT_EQ(get(&ISpinstand::GetFinePosLimit), 6e-6);
    EXPECT_STATUS(stand->Advise(listener.get(), &number), 0x80040403);
    EXPECT_THAT(errorText(), testing::StartsWith("Desc: 'Spinstand is not opened' File: '.\\CoDriver' Line: "));
    EXPECT_STATUS(stand->GetFwRevision(&text), 0x80040403);
    EXPECT_STATUS(stand->Initialize(), 0);
    EXPECT_EQ(state(), 0x1000);

    ASSERT_STATUS(stand->Open(kLine), 0);
    EXPECT_STATUS(stand->Open("ASRL9::INSTR"), 0);
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_STATUS(stand->Reset(), 0);
    EXPECT_EQ(state(), 0x2100);
    EXPECT_EQ(get(&ISpinstand::GetDrvRevision), "C.01.00.01");
    EXPECT_STATUS(as<ISsIfModSensor>()->SetSensorCallback(listener.get()), 0x80040404);
    EXPECT_STATUS(stand->GetSpindleRpm(nullptr), 0x80040404); // the state comes before the pointers

    ASSERT_STATUS(stand->Initialize(), 0);
    EXPECT_EQ(state(), 0x2211);
    EXPECT_STATUS(stand->GetSpindleRpm(nullptr), 0x80004003);
    EXPECT_STATUS(stand->SeekTrack(0), 0x80040405);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(spy.take(), "");

    EXPECT_STATUS(stand->Close(), 0);
    EXPECT_EQ(state(), 0x1000);
}

TEST_F(ComponentLifeCycle, InitializeTakesTheDefaultsOfTheDisk) {
    struct Case {
        const char* hub;
        double park, inner;
        std::int32_t tracks;
    };
    for (const Case& disk : {Case{"M954=25", 0.02, 0.0215, 8000}, {"M954=20", 0.0175, 0.0185, 4000}}) {
        initialize(disk.hub);
        const SsDataArea area = get(&ISpinstand::GetDataArea);
        EXPECT_EQ(area.InnerRadius, disk.inner);
        EXPECT_EQ(area.MaxTrack, disk.tracks);
        EXPECT_EQ(area.Pitch, 3e-6);
        for (auto type : {SSLOADCONF_LOAD, SSLOADCONF_UNLOAD}) {
            SsRadiusSkew position{};
            std::int32_t rpm = 0;
            EXPECT_STATUS(as<ILoadConfig>()->GetLoadConfig(type, &position, &rpm), 0);
            EXPECT_EQ(position.Radius, disk.park);
            EXPECT_EQ(rpm, -1);
        }
        EXPECT_EQ(get(&ISpinstand::GetSpindleRpm), 5400);
    }
}

TEST_F(ComponentLifeCycle, ResetKeepsTheSettingsButNotTheCassette) {
    prepare();
    ASSERT_STATUS(stand->SetSpindleRpm(7200), 0);
    load();
    ASSERT_STATUS(stand->Reset(), 0);
    EXPECT_EQ(state(), 0x2211);
    EXPECT_EQ(get(&ISpinstand::GetSpindleRpm), 7200);
    EXPECT_STATUS(stand->LoadHead(), 0x80040584);
    EXPECT_EQ(state(), 0x2211);
    mountCassette();
    EXPECT_STATUS(stand->LoadHead(), 0);
}

// A controller that is not homed would ignore the start, and say nothing.
TEST_F(ComponentLifeCycle, AfterAFailedResetNothingStartsUntilTheNextOne) {
    prepare();
    rig::instrument(kLine)->fail(rig::Fault::timeOut, "P900=9");
    ASSERT_NE(stand->Reset(), 0);
    spy.take();
    EXPECT_STATUS(as<ISpindle>()->SetMotorState(true), 0x80040404);
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0x80040404);
    EXPECT_STATUS(stand->LoadHead(), 0x80040404);
    EXPECT_EQ(spy.take(), "");

    ASSERT_STATUS(stand->Reset(), 0);
    mountCassette();
    EXPECT_STATUS(stand->LoadHead(), 0);
}

// The driver lets only one session have the line, so the last Open shows that none was left behind.
TEST_F(ComponentLifeCycle, AFailedOpenLeavesNothingOpen) {
    bench("k");
    EXPECT_STATUS(stand->Open("ASRL9::INSTR"), 0x80040401);
    EXPECT_EQ(errorText(), "Desc: 'Specified resource is not found' File: '' Line: 0");
    for (auto [call, result] : {std::pair{"reset_nohoming", 0x80040401},
                                {"spinstandType_Q", 0x80040481},
                                {"ramploadSupport_Q", 0x80020009}}) {
        spy.failing = call;
        EXPECT_STATUS(stand->Open(kLine), result) << call;
    }
    spy = {};
    spy.type = 5;
    EXPECT_STATUS(stand->Open(kLine), 0x80004005);
    EXPECT_EQ(state(), 0x1000);
    spy = {};
    EXPECT_STATUS(stand->Open(kLine), 0);
}

TEST_F(ComponentLifeCycle, HoldsOneSinkAndOneCallbackAndLetsThemGo) {
    initialize();
    auto second = make<Listener>();
    auto sensor = as<ISsIfModSensor>();
    std::int32_t cookie = 0;
    EXPECT_STATUS(sensor->ReleaseSensorCallback(), 0);
    for (Listener* each : {listener.get(), second.get()}) {
        EXPECT_STATUS(stand->Advise(each, &cookie), 0);
        EXPECT_STATUS(sensor->SetSensorCallback(each), 0);
    }
    EXPECT_EQ(cookie, 1);
    EXPECT_EQ(listener->references(), 1u);
    EXPECT_STATUS(stand->Unadvise(2), 0);
    EXPECT_EQ(second->references(), 3u);
    EXPECT_STATUS(stand->Unadvise(1), 0);
    EXPECT_EQ(second->references(), 2u);
    EXPECT_TRUE(get(&ISsIfModSensor::HasSensorCallback));
    apartment.reset();
    EXPECT_EQ(second->references(), 1u);
}

TEST_F(ComponentLifeCycle, DriverStatusesBecomeResultsWithTexts) {
    initialize();
    spy.failing = "wai";
    struct Case {
        std::uint32_t status, result;
        std::string text;
    };
    for (const Case& each : {Case{0xBFFC0D70, 0x80070057, "Invalid parameter(s)"},
                             {0xBFFF0015, 0x80040481, "Time out"},
                             {0xBFFC0D90, 0x80040420, "Hardware failure"},
                             {0xBFFC0D33, 0x80040582, "Shroud is open"},
                             {0xBFFC0D96, 0x80040580, "Ramp operation failed"}}) {
        spy.failure = each.status;
        EXPECT_STATUS(as<IAdditionalWaiting>()->Wait(), each.result);
        const ErrorInfo info = takeErrorInfo().value();
        EXPECT_THAT(info.description, testing::StartsWith("Desc: '" + each.text + "' File: '.\\Vaq' Line: "));
        EXPECT_EQ(info.guid, "{2507B4EF-306F-4B32-A789-C3D90FE621BB}");
        EXPECT_EQ(info.source, "Vmxt784x.CoDriver.1");
    }
    EXPECT_STATUS(as<ISpindle>()->SetSpeed(1), 0x80070057);
    EXPECT_EQ(takeErrorInfo().value().guid, ISpinstand::kGuid); // that of the method that it forwards to
}

TEST_F(ComponentLifeCycle, EightThreadsShareOneObject) {
    prepare();
    load();
    std::vector<std::jthread> clients;
    for (std::int32_t client = 0; client < 8; ++client)
        clients.emplace_back([this, client] {
            for (int round = 0; round < 3; ++round) {
                EXPECT_STATUS(stand->SeekTrack(1000 * client), 0);
                EXPECT_FALSE(get(&IInterlock::GetInterlock));
                EXPECT_STATUS(client % 2 ? stand->SetLoadType(9) : stand->SetSpindleRpm(1),
                              client % 2 ? 0x80040486 : 0x80070057);
                EXPECT_THAT(errorText(), HasSubstr(client % 2 ? "LoadManager" : "Controller"));
            }
        });
    clients.clear();
    std::int32_t track = -1;
    SsRadiusSkew position{};
    EXPECT_STATUS(stand->GetPosition(&track, &position), 0);
    EXPECT_EQ(track % 1000, 0);
}

// Without an apartment to line the calls up, a second load would cut into the first.
TEST_F(ComponentLifeCycle, EightThreadsOnTheObjectItselfLoadAndUnloadOnce) {
    stand = require<ISpinstand>(*createInstance("Vmxt784x.CoDriver"));
    prepare();
    for (auto sequence : {&ISpinstand::LoadHead, &ISpinstand::UnloadHead}) {
        std::latch start(8);
        std::vector<std::jthread> clients;
        for (int client = 0; client < 8; ++client)
            clients.emplace_back([&] {
                start.arrive_and_wait();
                EXPECT_STATUS((*stand.*sequence)(), 0);
            });
        clients.clear();
        const std::string calls = spy.take();
        EXPECT_EQ(calls.rfind("event 257"), 0u) << calls;
    }
    EXPECT_EQ(state(), 0x2211);
}

} // namespace
} // namespace test
