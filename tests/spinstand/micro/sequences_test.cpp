// The micro spinstand through its plug-in interfaces: the packets of each sequence, and the drive state that it leaves.
#include "rig/signal/signal_model.h"
#include "tests/spinstand/micro/micro_fixture.h"

#include <limits>

using namespace test;
using testing::EndsWith;
using testing::StartsWith;

namespace {

constexpr double kInner = 0.020225, kOuter = 0.043997, kNotGiven = 9.91e37;
constexpr double kOnePulse = 7e-5; // metres
const std::string kClamp = "04, E2 03, 49, 46, 48, 4A 10, 03 01", kRelease = "04, 03 00, 4A 20, E2 02, E3 02 20";

class MicroSequences : public MicroComponent {
protected:
    /// Events stand in `trace` with the packets before them.
    void listen(SsEventType refused = {}) {
        sink->onEvent = [this, refused](SsEventType event) {
            trace += sent() + ", event " + std::to_string(event) + ", ";
            return event == refused ? platform::status(0x80071234) : S_OK;
        };
        EXPECT_EQ(get(&ISpinstand::Advise, sink.get()), 1);
    }
    std::string traced() { return std::exchange(trace, "") + sent(); }

    HRESULT configure(SsLoadConfigType type, double radius, double skew = kNotGiven, std::int32_t rpm = -1) {
        const SsRadiusSkew place = {radius, skew};
        return as<ILoadConfig>()->SetLoadConfig(type, &place, rpm);
    }
    HRESULT setArea(SsDataArea area) { return stand->SetDataArea(&area); }
    void expectAt(std::int32_t track, double radius) {
        std::int32_t there = 77;
        EXPECT_NEAR(get(&ISpinstand::GetPosition, &there).Radius, radius, 1e-6);
        EXPECT_EQ(there, track);
        sent();
    }

    Ref<EventSink> sink = make<EventSink>();
    std::string trace;
};

} // namespace

TEST_F(MicroSequences, OpensInitializesLoadsSeeksUnloadsAndCloses) {
    EXPECT_EQ(state(), 0x1000);
    ASSERT_STATUS(stand->Open("any name"), 0);
    EXPECT_EQ(sent(), "00, 11 01");
    EXPECT_EQ(state(), 0x2100);
    listen();

    ASSERT_STATUS(stand->Initialize(), 0);
    EXPECT_THAT(sent(), testing::AllOf(StartsWith("0D 01 00 40, 0D 01 40 22, 4A 10, 0D 00 C0 3C, 44, "),
                                       EndsWith("07 08 34, 45, 05 02, 3C 04 20, " + kRelease)));
    EXPECT_EQ(state(), 0x2211);
    expectAt(-1, 0.1);

    ASSERT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(traced(), "38, 11 01, " + kClamp + ", 49, 03 02, event 258, 13 00 00, 4A 20");
    EXPECT_EQ(state(), 0x2220);
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(sent(), "");
    expectAt(0, 0.03);
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.03, kOnePulse);

    ASSERT_STATUS(seek(0.025), 0);
    EXPECT_EQ(sent(), "06, 06, 39 00 4B, 05 05");
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.025, 2 * kOnePulse);

    ASSERT_STATUS(stand->UnloadHead(), 0);
    EXPECT_EQ(traced(), "06, 06, 39 FF B5, 05 05, 4A 10, 05 02, event 257, E2 03, 03 00, " + kRelease);
    EXPECT_EQ(state(), 0x2211);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_STATUS(stand->Close(), 0);
    EXPECT_EQ(sent(), "02");
    EXPECT_EQ(state(), 0x1000);
}

TEST_F(MicroSequences, EachStateRefusesWhatItMust) {
    constexpr std::uint32_t kClosed = 0x80040403, kRaw = 0x80040404, kWrong = 0x80040405;
    std::string text;
    double limit = 0;
    const std::function<HRESULT()> calls[] = {
        [&] { return stand->Open(""); },          [&] { return stand->GetSerialNum(&text); },
        [&] { return stand->Initialize(); },      [&] { return stand->GetFinePosLimit(&limit); },
        [&] { return stand->SeekTrack(100000); }, [&] { return as<IClamp>()->SetDiskClamp(true); }};
    constexpr std::uint32_t kSkip = 1; // allowed, and leads to another state
    const auto expect = [&](SsDriveState in, std::vector<std::uint32_t> results) {
        ASSERT_EQ(state(), in);
        for (std::size_t i = 0; i < results.size(); ++i) {
            if (results[i] == kSkip) continue;
            sent();
            EXPECT_STATUS(calls[i](), results[i]) << std::hex << in << " call " << i;
            EXPECT_TRUE(results[i] == 0 || sent().empty());
            EXPECT_EQ(state(), in);
        }
    };
    expect(0x1000, {kSkip, kClosed, kClosed, kClosed, kClosed, kClosed});
    EXPECT_STATUS(stand->Close(), kClosed);
    EXPECT_EQ(errorText(), "K7849A: Spinstand not opened");
    open();
    expect(0x2100, {kWrong, 0, kSkip, kRaw, kRaw, kRaw});
    EXPECT_STATUS(stand->Reset(), kRaw);
    stand->Initialize();
    expect(0x2211, {kWrong, 0, kWrong, 0, kWrong, kSkip});
    stand->SetStateAtHome(SSSPINDLE_STANDBY);
    expect(0x2212, {kWrong, 0, kWrong, 0, kWrong, 0});
    stand->SetStateAtHome(SSSPINDLE_RUN);
    expect(0x2214, {kWrong, 0, kWrong, 0, kWrong, kWrong});
    stand->LoadHead();
    expect(0x2220, {kWrong, 0, kWrong, 0, 0, kWrong});
    as<IHeadLoader>()->SetHeadLoader(false);
    expect(0x2242, {kWrong, 0, kWrong, 0, kWrong, kWrong});
    as<IDiskSizeRestriction>()->SetDiskSizeRestriction(false);
    EXPECT_STATUS(stand->Reset(), 0);
    EXPECT_TRUE(get(&IDiskSizeRestriction::GetDiskSizeRestriction));
    EXPECT_EQ(state(), 0x2211);
}

TEST_F(MicroSequences, MotorLoaderAndClampByHandMoveTheState) {
    initialize();
    const auto motor = [&](bool on) { return as<ISpindle>()->SetMotorState(on); };
    const auto lower = [&](bool down) { return as<IHeadLoader>()->SetHeadLoader(down); };
    const auto expect = [&](HRESULT result, const std::string& packets, SsDriveState after) {
        EXPECT_STATUS(result, 0);
        EXPECT_EQ(sent(), packets);
        EXPECT_EQ(state(), after) << packets;
    };
    expect(as<IClamp>()->SetDiskClamp(true), kClamp, 0x2212);
    EXPECT_TRUE(get(&IClamp::GetDiskClamp));
    EXPECT_EQ(sent(), "E2 03, 04");
    expect(motor(true), "03 02", 0x2214);
    expect(motor(false), "03 01", 0x2212);
    expect(as<IClamp>()->SetDiskClamp(false), kRelease, 0x2211);
    EXPECT_FALSE(get(&IClamp::GetDiskClamp));
    EXPECT_EQ(sent(), "E2 03, 04, 49, E2 02, E2 03");
    expect(lower(false), "4A 10", 0x2211);
    EXPECT_TRUE(get(&IClamp::GetDiskClamp));

    succeed(stand->LoadHead());
    expect(motor(true), "03 02", 0x2220);
    const std::string onStandingDisk = ", harm: the lowered head is on a disk that stands ";
    expect(motor(false), "03 01" + onStandingDisk + "(03 01)", 0x2241);
    expect(lower(false), "06, 4A 10", 0x2244);
    expect(lower(true), "06, 4A 20" + onStandingDisk + "(4A 20)", 0x2241);
    expect(motor(true), "03 02", 0x2220);
    expect(lower(false), "06, 4A 10", 0x2242);
    expect(motor(false), "03 01", 0x2244);
    EXPECT_FALSE(get(&IHeadLoader::GetHeadLoader) || get(&ISpindle::GetMotorState));
    sent();
    expect(motor(true), "03 02", 0x2242);
    expect(lower(true), "06, 4A 20", 0x2220);
    EXPECT_TRUE(get(&IHeadLoader::GetHeadLoader) && get(&ISpindle::GetMotorState));

    // The way back does not slide the head over the disk that was stopped under it.
    succeed(seek(0.025));
    succeed(motor(false));
    EXPECT_EQ(environment.takeHarm().size(), 3u);
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_THAT(sent(), testing::AllOf(testing::HasSubstr("4A 10, 05 02"), EndsWith("13 00 00, 4A 20")));
    EXPECT_EQ(state(), 0x2220);
}

TEST_F(MicroSequences, ModeAtHomeActsAtOnceOrWithTheNextUnload) {
    initialize();
    EXPECT_STATUS(stand->SetStateAtHome(SsSpindleMode{3}), 0x80070057);
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STANDBY), 0);
    EXPECT_EQ(sent(), "E2 03, 03 01, " + kClamp);
    EXPECT_STATUS(stand->LoadHead(), 0);
    EXPECT_EQ(sent(), "38, 11 01, 49, 03 02, 13 00 00, 4A 20");

    EXPECT_STATUS(stand->SetStateAtHome(SsSpindleMode{0}), 0x80070057);
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    EXPECT_EQ(sent(), "");
    EXPECT_EQ(state(), 0x2220);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_THAT(sent(), EndsWith("05 02, E2 03, 03 02"));
    EXPECT_EQ(state(), 0x2214);
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STOP), 0);
    EXPECT_EQ(sent(), "E2 03, 03 00, " + kRelease);
    EXPECT_EQ(state(), 0x2211);
}

TEST_F(MicroSequences, FailedLoadsLeaveTheStateThatFitsTheirCause) {
    const struct {
        std::function<void(DeviceState&)> cause;
        std::uint8_t refusal; // of the move to the load position
        std::uint32_t result;
        const char *text, *lastPackets;
        SsDriveState after;
    } cases[] = {
        {[](DeviceState& s) { s.registers[0] &= 0x7F; }, 0, 0x80040482, "Outer cover timeout", "38, 11 03", 0x2211},
        {[](DeviceState& s) { s.registers[3] &= 0xF7; }, 0, 0x80040486, "Spindle cable not connected", "E2 03", 0x2211},
        {[](DeviceState& s) { s.registers[0] &= 0xBF; }, 0, 0x80040483, "Spindle not set", "49, 46", 0x2240},
        {[](DeviceState& s) { s.driverUp = 1; }, 0, 0x8004050E, "Spindle driver up/down mismatch", "48", 0x2100},
        {[](DeviceState& s) { s.registers[0] |= 0x20; }, 0, 0x8004050A, "Emergency switch on", "03 02", 0x2100},
        {{}, 0x50, 0x80040480, "Load to prohibited area", "13 00 00", 0x2240},
        {{}, 0x52, 0x80040487, "Argument is invalid", "13 00 00", 0x2240},
        {{}, 0x35, 0x8004050C, "Vacuum lost", "13 00 00", 0x2100},
        {{}, 0x11, 0x80040502, "OUTER", "13 00 00", 0x2100},
        {{}, 0x99, 0x80040619, "", "13 00 00", 0x2240},
    };
    const DeviceState fresh = device->state();
    for (const auto& each : cases) {
        initialize();
        each.cause ? device->change(each.cause) : device->refuse(each.refusal, "13");
        EXPECT_STATUS(stand->LoadHead(), each.result);
        EXPECT_EQ(errorText(), std::string("K7849A: ") + each.text);
        EXPECT_THAT(sent(), EndsWith(each.lastPackets));
        EXPECT_EQ(state(), each.after) << each.text;
        stand->Close();
        device->change([&](DeviceState& now) { now = fresh; });
    }
}

TEST_F(MicroSequences, RefusalOverTheDiskNeverCountsAsHome) {
    initialize();
    std::string message;
    bool passed = false;
    const std::pair<const char*, std::function<HRESULT()>> sequences[] = {
        {"4A 20", [&] { return stand->LoadHead(); }}, {"05 02", [&] { return stand->SelfTest(&message, &passed); }}};
    for (const auto& [refused, sequence] : sequences)
        for (std::uint8_t status : {0x15, 0x22, 0x52}) {
            device->refuse(status, refused);
            EXPECT_TRUE(failed(sequence()));
            EXPECT_EQ(state(), 0x2240) << refused << " with " << int{status};
            succeed(stand->SetStateAtHome(SSSPINDLE_STOP));
            succeed(stand->UnloadHead());
            EXPECT_EQ(device->state().degreesFromHome, 0);
        }
}

TEST_F(MicroSequences, SpindleThatFailsItsChecksIsSwitchedOff) {
    namespace bit = spinstand::micro::bit;
    initialize();
    device->change([](DeviceState& now) { now.set(bit::kSpindleSet, false); });
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0x80040483);
    EXPECT_EQ(device->state().motor, 0u);

    // Nor does a mode that was only noted, away from home, get past them.
    EXPECT_STATUS(stand->LoadHead(), 0x80040483);
    succeed(stand->SetStateAtHome(SSSPINDLE_RUN));
    EXPECT_STATUS(stand->LoadHead(), 0x80040483);
    EXPECT_EQ(device->state().motor, 0u);

    device->change([](DeviceState& now) { now.set(bit::kSpindleSet, true), now.driverUp = 1; });
    succeed(stand->Reset());
    EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0x8004050E);
    EXPECT_EQ(device->state().motor, 0u);
}

TEST_F(MicroSequences, StateSaysOffOnlyWhenTheDiskHasStopped) {
    initialize();
    for (const auto& [refused, times] : {std::pair("E2 03", 1), {"03 00", 1}, {"03 00", 2}}) {
        succeed(stand->LoadHead());
        device->refuse(0x21, refused, times);
        EXPECT_STATUS(stand->UnloadHead(), 0x80040481);
        EXPECT_EQ(device->state().motor, times == 1 ? 0u : 2u) << refused;
        EXPECT_EQ(state(), 0x2240);
        EXPECT_STATUS(stand->UnloadHead(), 0);
        EXPECT_EQ(device->state().motor, 0u);
    }
}

TEST_F(MicroSequences, ResetLiftsTheHeadOrMovesNothing) {
    load();
    const double onDisk = device->state().degreesFromHome;
    device->refuse(0x21, "4A 10");
    EXPECT_STATUS(stand->Reset(), 0x80040481);
    EXPECT_EQ(device->state().degreesFromHome, onDisk);
    EXPECT_EQ(device->state().motor, 2u);

    succeed(stand->Close());
    load();
    EXPECT_STATUS(stand->Reset(), 0);
    EXPECT_EQ(device->state().degreesFromHome, 0);
}

TEST_F(MicroSequences, NewLoadRadiusCountsFromTheNextLoadOn) {
    load();
    succeed(configure(SSLOADCONF_LOAD, 0.045));
    expectAt(0, 0.03);
    succeed(seek(0.0233));
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.0233, 2 * kOnePulse);

    device->refuse(0x32, "3C");
    EXPECT_STATUS(configure(SSLOADCONF_LOAD, 0.025), 0x80040485);
    succeed(service->put_Position(STAGEPOS_LOAD));
    expectAt(0, 0.045);
    succeed(stand->UnloadHead());
    succeed(stand->LoadHead());
    expectAt(0, 0.045);
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.045, kOnePulse);
}

TEST_F(MicroSequences, SmallSeeksAddUpAndEndWhereTheTrackWasSaidToBe) {
    load();
    const auto expectToReach = [&](std::int32_t track) {
        const SsRadiusSkew told = get(&ISpinstand::Track2RadiusSkew, track);
        EXPECT_NEAR(told.Radius, kOuter - track * 1e-7, 1e-6);
        succeed(stand->SeekTrack(track));
        std::int32_t there = 0;
        EXPECT_EQ(get(&ISpinstand::GetPosition, &there).Skew, told.Skew);
        EXPECT_NEAR(rig::signalModel().headPositionMetres(), told.Radius, 2 * kOnePulse) << track;
    };
    for (std::int32_t track = 40000; track <= 200000 && !HasFailure(); track += 500) // less than a pulse each
        expectToReach(track);
    expectToReach(40000);
}

TEST_F(MicroSequences, UnloadFromHomeLiftsTheHeadFirst) {
    initialize();
    std::string message;
    EXPECT_TRUE(get(&ISpinstand::SelfTest, &message));
    EXPECT_EQ(message, "Pass.");
    EXPECT_THAT(sent(), StartsWith("06, 4A 10, 06, 39 04 20, 05 05, 4A 10, 05 02, "));
    EXPECT_EQ(state(), 0x2211);

    device->refuse(0x33, "46");
    EXPECT_STATUS(stand->LoadHead(), 0x80040483);
    EXPECT_STATUS(stand->LoadHead(), 0);
}

TEST_F(MicroSequences, NothingMovesFromAnUnknownPosition) {
    load();
    device->change([](DeviceState& now) { now.position = 3; });
    EXPECT_STATUS(stand->UnloadHead(), 0x80040487);
    EXPECT_STATUS(seek(0.025), 0x80040487);
    EXPECT_EQ(sent(), "06, 06");
    EXPECT_EQ(state(), 0x2220);
}

TEST_F(MicroSequences, SeekThatFailsAfterItsMoveKnowsWhereTheHeadIs) {
    load();
    for (double start : {0.0, 0.035, kInner, kOuter}) { // at first it is at the load position
        if (start != 0) succeed(seek(start));
        device->refuse(0x32, "05");
        EXPECT_STATUS(seek(0.025), 0x80040485);
        EXPECT_STATUS(seek(0.03), 0);
        EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.03, 4 * kOnePulse) << start;
    }
}

TEST_F(MicroSequences, UnloadThatDoesNotGetHomeLeavesTheDiskTurningAndCanBeRepeated) {
    initialize();
    listen();
    succeed(configure(SSLOADCONF_UNLOAD, 0.035));
    for (const auto& [refused, last] : {std::pair("39", "39 FF B5"),
                                        {"05 05", "05 05"},
                                        {"4A 10", "4A 10, event 257, "},
                                        {"05 02", "4A 10, 05 02, event 257, "}}) {
        SCOPED_TRACE(refused);
        succeed(stand->LoadHead());
        device->refuse(0x21, refused);
        EXPECT_STATUS(stand->UnloadHead(), 0x80040481);
        EXPECT_THAT(traced(), EndsWith(last));
        EXPECT_EQ(state(), 0x2240);
        EXPECT_STATUS(stand->SetStateAtHome(SSSPINDLE_STOP), 0);
        EXPECT_TRUE(get(&ISpindle::GetMotorState));

        // The second try lifts the head where the first one should have.
        device->refuse(0x21, "4A 10");
        EXPECT_STATUS(stand->UnloadHead(), 0x80040481);
        EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.035, 2 * kOnePulse);
        EXPECT_STATUS(stand->UnloadHead(), 0);
        EXPECT_EQ(state(), 0x2211);
        EXPECT_EQ(device->state().degreesFromHome, 0);
    }

    succeed(stand->LoadHead());
    device->refuse(0x10, "05 02");
    EXPECT_STATUS(stand->UnloadHead(), 0x80040501);
    EXPECT_THAT(traced(), EndsWith("4A 10, 05 02"));
    EXPECT_EQ(state(), 0x2100);
}

TEST_F(MicroSequences, SelfTestThatStopsOverTheDiskIsNotAtHome) {
    initialize();
    std::string message;
    bool passed = true;
    for (const char* refused : {"05 05", "05 02"}) {
        device->refuse(0x32, refused);
        EXPECT_STATUS(stand->SelfTest(&message, &passed), 0x80040485);
        EXPECT_FALSE(passed);
        EXPECT_EQ(state(), 0x2240);
        EXPECT_FALSE(get(&IHeadLoader::GetHeadLoader));
        sent();
        EXPECT_STATUS(stand->UnloadHead(), 0);
        EXPECT_THAT(sent(), testing::HasSubstr("39 00 00, 05 05, 4A 10, 05 02")) << refused;
    }
}

TEST_F(MicroSequences, SinkCanStopASequence) {
    initialize();
    listen(SSEVENT_LOAD);
    EXPECT_STATUS(stand->Unadvise(2), 0);
    EXPECT_STATUS(stand->LoadHead(), 0x80071234);
    EXPECT_THAT(traced(), EndsWith("03 02, event 258, "));
    EXPECT_EQ(state(), 0x2240);
    listen(SSEVENT_UNLOAD);
    EXPECT_STATUS(stand->LoadHead(), 0x80071234);
    EXPECT_THAT(traced(), EndsWith("05 02, event 257, E2 03, 03 00, " + kRelease));
    EXPECT_EQ(state(), 0x2211);

    sink->onEvent = [&](SsEventType) { return stand->Close(); };
    EXPECT_STATUS(stand->LoadHead(), 0x80040520);
    EXPECT_EQ(state(), 0x1000);
    initialize();
    EXPECT_STATUS(stand->Unadvise(1), 0);
    EXPECT_STATUS(stand->LoadHead(), 0);
}

TEST_F(MicroSequences, EveryCallFailsWhenTheDeviceVanishesAndItOpensAgain) {
    const std::function<HRESULT()> steps[] = {[&] { return stand->Open(""); },     [&] { return stand->Initialize(); },
                                              [&] { return stand->LoadHead(); },   [&] { return seek(0.025); },
                                              [&] { return stand->UnloadHead(); }, [&] { return stand->Close(); }};
    int transfers = 0;
    for (bool vanished = true; vanished; ++transfers) {
        SCOPED_TRACE(transfers);
        device->vanishAfter(transfers);
        const auto failing = std::ranges::find_if(steps, [](const auto& step) { return step() != S_OK; });
        if (failing != std::end(steps)) {
            EXPECT_EQ(errorText(), failing == steps ? "K7849A: Resource Not Found" : "K7849A: Communication failure");
            EXPECT_TRUE(std::all_of(failing + 1, std::end(steps), [](const auto& step) { return failed(step()); }));
        }
        if (state() != 0x1000) {
            EXPECT_STATUS(stand->Close(), 0);
        }
        vanished = device->plugIn();
        ASSERT_EQ(vanished, failing != std::end(steps));
        ASSERT_STATUS(stand->Open(""), 0);
        ASSERT_STATUS(stand->Close(), 0);
    }
    EXPECT_GT(transfers, 200);
}

TEST_F(MicroSequences, InitializeRefusesSettingsThatCannotWork) {
    open();
    succeed(service->SvcInit());
    service->SetSettingUnknownFlag(true);
    succeed(service->SaveSpinstandConfig());
    EXPECT_STATUS(stand->Initialize(), 0x80040509);
    service->SetSettingUnknownFlag(false);
    for (const auto& [min, max, innerAngle] : {std::tuple(10.0, 32.5, 70.28), {21, 47.5, 70.28}, {12.5, 47.5, 50.8}}) {
        service->SetDiskSizeConfig(min, max);
        service->SetStopperPosition(STOPPERPOS_ID, innerAngle);
        service->SaveSpinstandConfig();
        service->SaveCustomerConfig();
        EXPECT_STATUS(stand->Initialize(), 0x80040510);
    }
    service->SetStopperPosition(STOPPERPOS_ID, 51);
    service->SaveCustomerConfig();
    EXPECT_STATUS(stand->Initialize(), 0);
    device->change([](DeviceState& now) { now.memory[0x200] = 1; });
    EXPECT_STATUS(stand->Reset(), 0x80040508);
    EXPECT_EQ(state(), 0x2100);
}

TEST_F(MicroSequences, SeeksNearAStopperGoToIt) {
    load();
    const SsDataArea area = get(&ISpinstand::GetDataArea);
    EXPECT_EQ(std::pair(area.MaxTrack, area.Pitch), std::pair(237720, 1e-7));
    EXPECT_NEAR(area.InnerRadius, kInner, 1e-6);
    EXPECT_NEAR(get(&ISpinstand::Track2RadiusSkew, 0).Skew, 14.152, 1e-3);

    EXPECT_STATUS(stand->SeekTrack(237720), 0);
    EXPECT_EQ(sent(), "06, 05 00");
    expectAt(237720, kInner);
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), area.InnerRadius, 1e-9);
    EXPECT_NEAR(get(&IFinePosPiezo::GetResolutionCoef), 1.02253, 1e-5);
    sent();
    EXPECT_STATUS(seek(kOuter - 0.003), 0);
    EXPECT_EQ(sent(), "06, 05 01");
    EXPECT_STATUS(seek(kOuter - 0.00302), 0);
    EXPECT_EQ(sent(), "06, 06, 39 00 2E, 05 05");
    EXPECT_EQ(get(&IFinePosPiezo::GetResolutionCoef), 1);
    sent();
    for (std::int32_t track : {-1, 237721})
        EXPECT_STATUS(stand->SeekTrack(track), 0x80070057);
    EXPECT_EQ(sent(), "");
}

TEST_F(MicroSequences, MovesFromAStopperTakeUpTheBacklash) {
    load();
    succeed(service->SvcInit());
    for (std::int16_t id = 0; id < 5; ++id)
        service->SetBacklashCompen(id, 0x1000 * (id + 1));
    liftHead(); // the simulated arm has no play, and makes all these pulses
    const auto moveFrom = [&](double stopper, double radius) {
        succeed(seek(stopper));
        EXPECT_STATUS(seek(radius), 0);
        return device->log("39").at(0);
    };
    EXPECT_EQ(moveFrom(kInner, 0.025), "39 EF B8");  // -72
    EXPECT_EQ(moveFrom(kInner, 0.017), "39 20 32");  // 50
    EXPECT_EQ(moveFrom(kOuter, 0.04), "39 30 3D");   // 61
    EXPECT_EQ(moveFrom(kOuter, 0.0475), "39 BF CA"); // -54
    sent();
    EXPECT_STATUS(configure(SSLOADCONF_LOAD, 0.03), 0);
    EXPECT_EQ(sent(), "3C 54 20");

    // A move of no pulses, to an unload position on the stopper itself.
    for (const auto& [stopper, packet] : {std::pair(kInner, "39 20 00"), {kOuter, "39 C0 00"}}) {
        configure(SSLOADCONF_UNLOAD, stopper);
        stand->LoadHead();
        liftHead();
        succeed(seek(stopper));
        EXPECT_STATUS(stand->UnloadHead(), 0);
        EXPECT_EQ(device->log("39").at(0), packet);
    }
}

TEST_F(MicroSequences, DataAreaNumbersTheTracksFromOutside) {
    load();
    service->SvcInit();
    service->SetStopperPosition(STOPPERPOS_ID, 78); // out of the way
    ASSERT_STATUS(setArea({0.020, 100000, 1e-7}), 0);
    for (const auto& [radius, track] :
         {std::pair(0.030, 0), {0.025, 50000}, {0.01999995, 100000}, {0.01999994, -1}, {0.03000005, -1}}) {
        succeed(seek(radius));
        expectAt(track, radius);
    }
    ASSERT_STATUS(setArea({0.030, 10, 1e-3}), 0);
    expectAt(10, 0.03);
    for (const SsDataArea& wrong : {SsDataArea{0.02, 10, 0},
                                    {0.02, -1, 1e-7},
                                    {0.012, 10, 1e-3},
                                    {0.04, 8, 1e-3},
                                    {std::numeric_limits<double>::quiet_NaN(), 1, 1e-7}})
        EXPECT_STATUS(setArea(wrong), 0x80070057);
    EXPECT_EQ(get(&ISpinstand::GetDataArea).MaxTrack, 10);
}

TEST_F(MicroSequences, HeadStaysWithinTheDiskOrTheArmsReach) {
    load();
    for (double radius : {0.0124, 0.0476, std::numeric_limits<double>::quiet_NaN()})
        EXPECT_STATUS(seek(radius), 0x80070057);
    as<IDiskSizeRestriction>()->SetDiskSizeRestriction(false);
    EXPECT_STATUS(seek(0.0841), 0x80070057);
    EXPECT_EQ(sent(), "");
    environment.expectHarm("crosses the disk's edge");
    EXPECT_STATUS(seek(0.084), 0);
    succeed(configure(SSLOADCONF_UNLOAD, 0.06));
    as<IDiskSizeRestriction>()->SetDiskSizeRestriction(true);
    EXPECT_STATUS(as<IHeadLoader>()->SetHeadLoader(true), 0x80070057);
    EXPECT_STATUS(stand->UnloadHead(), 0x80070057);
    EXPECT_EQ(sent(), "06");
    EXPECT_EQ(state(), 0x2220);

    service->SetDiskSizeConfig(1, 47.5); // the arm gets no nearer than 7.66 mm
    EXPECT_STATUS(seek(0.005), 0x80040487);
    EXPECT_STATUS(configure(SSLOADCONF_LOAD, 0.005), 0x80040487);
    EXPECT_EQ(sent(), "06");
}

TEST_F(MicroSequences, LoadConfigurationTakesOnlyTheRadius) {
    initialize();
    EXPECT_STATUS(configure(SSLOADCONF_UNLOAD, 0.035, 0), 0x80048401);
    EXPECT_EQ(errorText(), "K7849A: Argument is ignored");
    EXPECT_STATUS(configure(SSLOADCONF_LOAD, 0.025, kNotGiven, 7200), 0x80048401);
    EXPECT_STATUS(configure(SsLoadConfigType{3}, 0.03), 0x80070057);
    EXPECT_EQ(sent(), "3C 04 6B");
    SsRadiusSkew place = {};
    EXPECT_EQ(get(&ILoadConfig::GetLoadConfig, SSLOADCONF_UNLOAD, &place), -1);
    EXPECT_EQ(place.Radius, 0.035);
    EXPECT_NEAR(place.Skew, 6.206, 1e-3);
    succeed(stand->LoadHead());
    expectAt(0, 0.025);
    EXPECT_STATUS(stand->UnloadHead(), 0);
    EXPECT_THAT(sent(), StartsWith("06, 06, 39 FF 6A"));
}

TEST_F(MicroSequences, SpeedIsKeptAndToldWithinTheRange) {
    initialize();
    for (std::int32_t rpm : {4000, 15000, 5400, 11813, 11822, 7197}) { // the odd ones are rounded up
        EXPECT_STATUS(as<ISpindle>()->SetSpeed(rpm), 0);
        EXPECT_EQ(get(&ISpinstand::GetSpindleRpm), rpm);
    }
    for (std::int32_t rpm : {3999, 15001})
        EXPECT_STATUS(stand->SetSpindleRpm(rpm), 0x80070057);
    for (const auto& [code, rpm] : {std::pair(0, 4000), {1, 15000}, {2101, 7197}}) {
        device->change([code](DeviceState& now) { now.speedCode = code; });
        EXPECT_EQ(get(&ISpindle::GetSpeed), rpm);
    }
}

TEST_F(MicroSequences, HeadIsLiftedWhileTheMotorRestsForANewSpeed) {
    load();
    EXPECT_STATUS(stand->SetSpindleRpm(5400), 0);
    EXPECT_EQ(sent(), "45, 07 0A F0");

    succeed(service->SetSpindleProperty(6, std::int16_t{3})); // the type of the motor's driver
    EXPECT_STATUS(stand->SetSpindleRpm(3999), 0x80070057);
    EXPECT_EQ(sent(), "45");
    EXPECT_STATUS(as<ISpindle>()->SetSpeed(6000), 0);
    EXPECT_EQ(sent(), "45, 4A 10, 04, 03 00, 07 03 F2, 03 02, 4A 20");
    EXPECT_EQ(state(), 0x2220);

    device->refuse(0x21, "03 02");
    EXPECT_STATUS(stand->SetSpindleRpm(5400), 0x80040481);
    EXPECT_EQ(state(), 0x2242);
    succeed(stand->LoadHead());

    device->refuse(0x21, "4A 10");
    EXPECT_STATUS(stand->UnloadHead(), 0x80040481);
    EXPECT_STATUS(stand->SetSpindleRpm(6000), 0);
    EXPECT_THAT(sent(), EndsWith("45, 4A 10, 04, 03 00, 07 03 F2, 03 02"));
}

TEST_F(MicroSequences, InterlockIsTheSwitchOrOneOfNineteenStatuses) {
    initialize();
    std::vector<int> active;
    for (int status = 0; status < 256; ++status) {
        device->change([&](DeviceState& now) { now.deviceStatus = status; });
        if (get(&IInterlock::GetInterlock)) active.push_back(status);
    }
    EXPECT_EQ(active, (std::vector{0x01, 0x10, 0x11, 0x12, 0x13, 0x14, 0x16, 0x20, 0x30, 0x31, 0x33, 0x34, 0x35, 0x36,
                                   0x37, 0x39, 0x3A, 0x3B, 0x51}));
    setRegister(0, 0xFF);
    EXPECT_TRUE(get(&IInterlock::GetInterlock));
    bool on = false;
    device->fail(Fault::timeOut);
    EXPECT_STATUS(as<IInterlock>()->GetInterlock(&on), 0x80040520);
    EXPECT_EQ(state(), 0x2211);
}

TEST_F(MicroSequences, TellsWhatItIsAndWhatItCannotDo) {
    EXPECT_STATUS(as<ISpindle>()->GetSpeed(nullptr), 0x80004003); // before the state
    const ErrorInfo error = takeErrorInfo().value();
    EXPECT_EQ(error.guid + error.source, "{853DA840-0FF3-4283-8ACB-06E3E0B6A37A}");
    EXPECT_EQ(error.description, "K7849A: NULL pointer argument");
    EXPECT_STATUS(as<ISpindle>()->SetAccel(1000), 0x80004001);
    EXPECT_FALSE(takeErrorInfo());
    EXPECT_FALSE(query<IStageSpeed>(*stand));

    initialize();
    EXPECT_EQ(get(&ISpinstand::GetHwRevision) + get(&ISpinstand::GetSerialNum), "A.01JP00007849");
    EXPECT_EQ(get(&ISpinstand::GetFwRevision) + get(&ISpinstand::GetDrvRevision), "K7849 1.00C.01.00.01");
    Ids ids = {1, 2};
    EXPECT_EQ(get(&ISpinstand::GetLoadTypeList, &ids), Names{"Vertical Load"});
    EXPECT_EQ(ids, Ids{0x1002});
    EXPECT_STATUS(stand->SetLoadType(get(&ISpinstand::GetLoadType)), 0);
    EXPECT_STATUS(stand->SetLoadType(1), 0x80070057);
    EXPECT_EQ(get(&ISpinstand::GetFinePosLimit), 4e-6);
    Reals volts, lth, ta, ks, lstep;
    EXPECT_NEAR(get(&IFinePosPiezo::GetCalibrationData, &volts).at(30), 2.25e-6, 1e-12);
    EXPECT_EQ(volts.size(), 41u);
    EXPECT_EQ(get(&IFinePosPiezo::GetControlData, &lth, &ta, &ks, &lstep), (Reals{0.0003f, 0}));
    EXPECT_EQ((std::vector{lth, ta, ks, lstep}),
              (std::vector<Reals>{{0, 1e-7f}, {0.005f, 0.0062f}, {0, 666.67f}, {4e-8f, 0}}));
}
