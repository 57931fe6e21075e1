// The service interface of the micro spinstand, as its set-up tool uses it.
#include "tests/spinstand/micro/micro_fixture.h"
#include "vmxt7849.h"

#include <cstring>
#include <latch>
#include <limits>
#include <thread>
#include <vector>

using namespace test;
using std::int16_t, std::int32_t;
using Svc = IVmxK7849SvcEx;

namespace {

constexpr std::uint32_t kFailed = 0x80004005;

class MicroService : public MicroComponent {
protected:
    void begin() {
        open();
        succeed(service->SvcInit());
    }
    template <typename Value>
    void store(int address, const Value& value) {
        device->change([&](DeviceState& now) { std::memcpy(&now.memory[address], &value, sizeof value); });
    }
};

} // namespace

TEST_F(MicroService, NeedsTheDeviceOnlyForWhatItSends) {
    EXPECT_STATUS(service->SetSerialNumber("S"), 0);
    EXPECT_EQ(get(&Svc::GetSerialNumber), "S");
    EXPECT_STATUS(service->SvcInit(), kFailed);
    EXPECT_EQ(errorText(), "K7849A: Failure");
    EXPECT_STATUS(service->GetSerialNumber(nullptr), 0x80004003);
    begin();
    EXPECT_EQ(get(&Svc::GetSerialNumber), "JP00007849");
    device->refuse(0x35, "01");
    EXPECT_STATUS(service->SvcReset(), 0x8004050C);
    EXPECT_EQ(takeErrorInfo().value().guid, "{F777B082-3EBB-4691-8A1D-A3800998E4A3}");
    stand->Close();
    EXPECT_STATUS(service->SvcInit(), 0x80040520);
    EXPECT_STATUS(service->put_PiezoLoop(true), 0x80040520);
    EXPECT_EQ(get(&Svc::GetDriverRevision), "C.01.00.01");
}

TEST_F(MicroService, SharesItsSessionWithTheFlatFunctions) {
    initialize();
    const std::uint32_t session = get(&ICoDriver::get_ViHandle);
    EXPECT_EQ(get(&Svc::GetViSession), static_cast<int32_t>(session));
    EXPECT_STATUS(vmxt7849_close(session), 0xBFFC0D30);
    EXPECT_STATUS(vmxt7849_spindleSpeed(session, 5400), 0);
    EXPECT_EQ(get(&ISpinstand::GetSpindleRpm), 5400);

    const auto other = require<ISpinstand>(*createInstance("Vmxt7849.CoDriver.1"));
    EXPECT_STATUS(other->Open(""), 0x80040401);
    stand->Close();
    EXPECT_STATUS(vmxt7849_reset(session), 0xBFFC0D30);
    device->refuse(0x31, "11");
    EXPECT_STATUS(stand->Open(""), 0x80040401);
    EXPECT_STATUS(vmxt7849_reset(session), 0xBFFC0D30) << "a failed open leaves nothing open";
    open();
    apartment.reset();
    EXPECT_EQ(sent(), "02");
    EXPECT_STATUS(vmxt7849_reset(session), 0xBFFC0D30);
    EXPECT_STATUS(other->Open(""), 0);
}

TEST_F(MicroService, ClosingWaitsForTheFunctionsThatUseItsSession) {
    open();
    const std::uint32_t session = get(&ICoDriver::get_ViHandle);
    std::latch busy(4);
    std::vector<std::jthread> users;
    for (int user = 0; user < 4; ++user)
        users.emplace_back([&] {
            std::int32_t status = vmxt7849_reset(session);
            busy.count_down();
            for (int round = 0; round < 20 && status == 0; ++round)
                status = vmxt7849_reset(session);
            EXPECT_THAT(status, testing::AnyOf(0, platform::status(0xBFFC0D30)));
        });
    busy.wait();
    EXPECT_STATUS(stand->Close(), 0);
    users.clear();
    EXPECT_THAT(sent(), testing::EndsWith("07 08 34, 02")); // the end of a reset
}

TEST_F(MicroService, EachGroupLastsOnlyWhenItIsSaved) {
    // A setting of each block in the group, as numbers.
    const struct {
        std::function<void(int16_t)> set;
        std::function<Reals()> show;
        HRESULT (Svc::*save)(), (Svc::*recall)();
    } groups[] = {
        {[&](int16_t n) {
             service->SetHardwareRevision(std::string(n, 'h')), service->SetSerialNumber(std::string(n, 's'));
         },
         [&] {
             return Reals{1.0 * get(&Svc::GetHardwareRevision).size(), 1.0 * get(&Svc::GetSerialNumber).size()};
         },
         &Svc::SaveSystemInfo, &Svc::RecallSystemInfo},
        {[&](int16_t n) { service->SetSpinstandType(n), service->SetDiskSizeConfig(0, n); },
         [&] {
             double min;
             return Reals{1.0 * get(&Svc::GetSpinstandType), get(&Svc::GetDiskSizeConfig, &min)};
         },
         &Svc::SaveSpinstandConfig, &Svc::RecallSpinstandConfig},
        {[&](int16_t n) {
             service->SetStopperPosition(STOPPERPOS_OD, n), service->SetStageConfiguration(STAGECONF_OFFSET, n);
         },
         [&] {
             return Reals{get(&Svc::GetStopperPosition, STOPPERPOS_OD),
                          get(&Svc::GetStageConfiguration, STAGECONF_OFFSET)};
         },
         &Svc::SaveCustomerConfig, &Svc::RecallCustomerConfig},
        {[&](int16_t n) { service->SetStageProperty(11, n); },
         [&] { return Reals{1.0 * std::get<int32_t>(get(&Svc::GetStageProperty, 11))}; }, &Svc::SaveStageProperty,
         &Svc::RecallStageProperty},
        {[&](int16_t n) { service->SetSpindleProperty(3, n), service->SetSpindleSpeedRangeConfig(0, n); },
         [&] {
             int32_t min;
             return Reals{std::get<double>(get(&Svc::GetSpindleProperty, 3)),
                          1.0 * get(&Svc::GetSpindleSpeedRangeConfig, &min)};
         },
         &Svc::SaveSpindleProperty, &Svc::RecallSpindleProperty},
        {[&](int16_t n) {
             const Reals all(5, n), none(2);
             service->SetPiezoSerialNumber(std::string(n, 'p'));
             service->SetPiezoAdjust(5, n);
             service->SetPiezoCalCoef(0, 0, 0, n, all);
             service->SetPiezoControlData(none, none, none, none, all);
         },
         [&] {
             double unused, most;
             Reals other;
             const double coefficient = get(&Svc::GetPiezoCalCoef, &unused, &unused, &unused, &most).at(4);
             return Reals{1.0 * get(&Svc::GetPiezoSerialNumber).size(), 1.0 * get(&Svc::GetPiezoAdjust, 5), coefficient,
                          most, get(&Svc::GetPiezoControlData, &other, &other, &other, &other).at(1)};
         },
         &Svc::SavePiezoData, &Svc::RecallPiezoData},
        {[&](int16_t n) { service->SetBacklashCompen(4, n); },
         [&] { return Reals{1.0 * get(&Svc::GetBacklashCompen, 4)}; }, &Svc::SaveBacklashCompenData,
         &Svc::RecallBacklashCompenData},
    };
    begin();
    for (const auto& [set, show, save, recall] : groups) {
        set(17);
        EXPECT_STATUS((*service.*save)(), 0);
        set(3);
        EXPECT_THAT(show(), testing::Each(3));
        EXPECT_STATUS((*service.*recall)(), 0);
        EXPECT_THAT(show(), testing::Each(17));
        set(5);
    }
    EXPECT_STATUS(service->SvcInit(), 0);
    for (const auto& group : groups)
        EXPECT_THAT(group.show(), testing::Each(17));
}

TEST_F(MicroService, ShowsWhatASaveWouldStoreAfterAResetOrARefusal) {
    const auto show = [&] {
        double unused;
        Reals other;
        return std::vector<Variant>{get(&Svc::GetStopperPosition, STOPPERPOS_ID),
                                    get(&Svc::GetDiskSizeConfig, &unused),
                                    get(&Svc::GetStageProperty, 9),
                                    get(&Svc::GetSpindleProperty, 1),
                                    get(&Svc::GetSpindleProperty, 7),
                                    get(&Svc::GetPiezoAdjust, 2),
                                    get(&Svc::GetPiezoControlData, &other, &other, &other, &other).at(0)};
    };
    const auto change = [&] {
        const Reals two = {1, 2};
        service->SetStopperPosition(STOPPERPOS_ID, 65);
        service->SetDiskSizeConfig(12, 46);
        service->SetStageProperty(9, 77);
        service->SetSpindleProperty(1, 78);
        service->SetSpindleProperty(7, 12);
        service->SetPiezoAdjust(2, 79);
        service->SetPiezoControlData(two, two, two, two, two);
    };
    begin();
    const auto stored = show();
    const std::function<HRESULT()> resets[] = {[&] { return stand->Initialize(); }, [&] { return stand->Reset(); },
                                               [&] { return service->SvcReset(); },
                                               [&] { return device->refuse(0x32, "01"), stand->Reset(); }};
    for (const auto& reset : resets) {
        change();
        reset();
        EXPECT_EQ(show(), stored) << "reset " << &reset - resets;
    }

    for (const auto& [refused, times] : {std::pair("33", 1), {"44", 2}, {"E4 02", 1}})
        device->refuse(0x32, refused, times);
    change();
    const auto shown = show();
    for (auto save : {&Svc::SaveCustomerConfig, &Svc::SaveSpinstandConfig, &Svc::SaveStageProperty,
                      &Svc::SaveSpindleProperty, &Svc::SavePiezoData, &Svc::SvcInit})
        EXPECT_STATUS((*service.*save)(), 0);
    EXPECT_EQ(show(), shown);
}

TEST_F(MicroService, RefusesNumbersThatTheDeviceHasNoRoomFor) {
    begin();
    succeed(service->put_HeadLoader(true));
    const struct {
        std::function<HRESULT(int32_t)> set;
        int32_t fits, wraps;
    } rows[] = {{[&](int32_t n) { return service->SetPiezoAdjust(3, n); }, 255, 256},
                {[&](int32_t n) { return service->SetPiezoAdjust(3, n); }, 0, -1},
                {[&](int32_t n) { return service->SetStageProperty(9, n); }, 65535, 65536},
                {[&](int32_t n) { return service->SetStageProperty(1, n); }, 0, -1},
                {[&](int32_t n) { return service->SetSpindleProperty(1, n); }, 65535, 65536},
                {[&](int32_t n) { return service->SetSpindleProperty(5, n); }, 255, 256},
                {[&](int32_t n) { return service->SetSpindleProperty(12, n); }, 0, -1},
                {[&](int32_t n) { return service->SetSpinstandType(static_cast<int16_t>(n)); }, 255, 256},
                {[&](int32_t n) { return service->SetBacklashCompen(0, n); }, 32767, 32768},
                {[&](int32_t n) { return service->StageJogControl(true, n); }, -1, -65000},
                {[&](int32_t n) { return service->put_StageMotor(StageMotorStateType{n}); }, 1, 258}};
    for (const auto& [set, fits, wraps] : rows) {
        succeed(set(fits));
        EXPECT_STATUS(set(wraps), 0x80070057) << wraps;
        EXPECT_EQ(sent(), "");
    }
    EXPECT_EQ(get(&Svc::GetPiezoAdjust, 3), 0);
    EXPECT_EQ(get(&Svc::GetStageProperty, 9), Variant(65535));
}

TEST_F(MicroService, MovesThePartsInItsOwnTerms) {
    begin();
    const auto expect = [&](HRESULT result, const char* packets) {
        EXPECT_STATUS(result, 0) << packets;
        EXPECT_EQ(sent(), packets);
    };
    const auto setsAndReads = [&](auto set, auto query, auto value, const char* packets) {
        expect((*service.*set)(value), packets);
        EXPECT_EQ(get(query), value) << packets;
        sent();
    };
    setsAndReads(&Svc::put_HeadLoader, &Svc::get_HeadLoader, true, "4A 10");
    setsAndReads(&Svc::put_Stopper, &Svc::get_Stopper, true, "22 00");
    setsAndReads(&Svc::put_Stopper, &Svc::get_Stopper, false, "22 01");
    setsAndReads(&Svc::put_Lockdown, &Svc::get_Lockdown, true, "20 01");
    setsAndReads(&Svc::put_Position, &Svc::get_Position, STAGEPOS_INNER, "05 00");
    setsAndReads(&Svc::put_Position, &Svc::get_Position, STAGEPOS_OUTER, "05 01");
    setsAndReads(&Svc::put_Position, &Svc::get_Position, STAGEPOS_LOAD, "05 04");
    setsAndReads(&Svc::put_Position, &Svc::get_Position, STAGEPOS_HOME, "05 02");
    setsAndReads(&Svc::put_StageMotor, &Svc::get_StageMotor, STAGEMOTOR_CCW, "24 03");
    setsAndReads(&Svc::put_SpindleState, &Svc::get_SpindleState, SPINDLESTATE_RUN, "03 02");
    setsAndReads(&Svc::SetHeadFace, &Svc::GetHeadFace, SSHEADFACE_DOWNFACE, "3E 01");
    setsAndReads(&Svc::SetHeadFace, &Svc::GetHeadFace, SsHeadFaceType{2}, "3E 00");
    setsAndReads(&Svc::put_PiezoLoop, &Svc::get_PiezoLoop, true,
                 "E4 00 00, E4 01 00, E4 02 00, E4 03 00, E4 04 00, E4 05 00, E5 01");
    expect(service->StageJogControl(true, 10), "28 01 00 0A");
    expect(service->PokeCpldRegister(7, 0x5A), "E3 07 5A");
    expect(service->put_SpindleState(SPINDLESTATE_UNLOCK), "");
    expect(service->put_Position(STAGEPOS_UNKNOWN), "");
    EXPECT_EQ(get(&Svc::PeekCpldRegister, 7), 0x5A);
    EXPECT_EQ(state(), 0x2100);

    device->change([](DeviceState& now) { now.position = 5, now.motor = now.stageMotor = 4; });
    EXPECT_EQ(get(&Svc::get_Position), STAGEPOS_UNKNOWN);
    EXPECT_EQ(get(&Svc::get_SpindleState), SPINDLESTATE_UNKNOWN);
    EXPECT_EQ(get(&Svc::get_StageMotor), STAGEMOTOR_UNKNOWN);
}

TEST_F(MicroService, SpeedMayLieAThousandBeyondTheRange) {
    begin();
    service->SetSpindleSpeedRangeConfig(3600, 7200);
    for (const auto& [rpm, result] : {std::pair(2599, 0x80070057u), {2600, 0}, {8200, 0}, {8201, 0x80070057}})
        EXPECT_STATUS(service->SetSpindleSpeed(rpm), result);
    EXPECT_EQ(get(&Svc::GetSpindleSpeed), 8204); // code 1843 is 8204.02 rpm
    service->SetSpindleSpeedRangeConfig(1000, 7200);
    EXPECT_STATUS(service->SetSpindleSpeed(200), 0x80040487);
}

TEST_F(MicroService, EachSensorIsItsBit) {
    begin();
    const struct {
        HRESULT (Svc::*sense)(bool*);
        int address;
        std::uint8_t active;
    } rows[] = {{&Svc::get_SenseSpindleSet, 0, 0x40}, {&Svc::get_SenseVacuum, 0, 0xFB},
                {&Svc::get_SenseOuterCover, 0, 0x7F}, {&Svc::get_SenseEmergency, 0, 0x20},
                {&Svc::get_PiezoBalanced, 6, 0xF7},   {&Svc::get_SenseLockdown, 5, 0x80}};
    for (const auto& [sense, address, active] : rows) {
        setRegister(address, active);
        EXPECT_TRUE(get(sense)) << int{active};
        setRegister(address, ~active);
        EXPECT_FALSE(get(sense)) << int{active};
    }
    for (const auto& [value, wanted] : {std::pair(0xDF, "100"), {0xBF, "010"}, {0x7F, "001"}}) {
        bool home = false, outer = false;
        setRegister(4, value);
        const bool inner = get(&Svc::SensePosition, &home, &outer);
        EXPECT_EQ(std::to_string(home) + std::to_string(outer) + std::to_string(inner), wanted);
    }
    for (const auto& [value, region] : {std::pair(0x10, "X"), {0x12, "Y"}, {0x25, "Z"}, {0x26, "Unknown"}}) {
        bool up = false;
        setRegister(6, value);
        EXPECT_EQ(get(&Svc::get_SenseStagePosRegion), region);
        EXPECT_EQ(get(&Svc::SenseStopper, &up), value > 0x20);
        EXPECT_EQ(up, value < 0x20);
    }
    for (const auto& [value, rotation, size] : {std::tuple(0x10, 1, 0), {0x0C, 0, 1}, {0xE5, 0, -1}}) {
        setRegister(3, value);
        EXPECT_EQ(std::get<int16_t>(get(&Svc::GetSpindleDriverProperty, 0)), rotation);
        EXPECT_EQ(std::get<int16_t>(get(&Svc::GetSpindleDriverProperty, 1)), size);
    }
    for (const auto& [value, volts, overheat] : {std::tuple(0x10, 24.0, true), {0x08, 12.0, false}}) {
        setRegister(0, value);
        EXPECT_EQ(get(&Svc::GetInternalStatus, 0), Variant(volts));
        EXPECT_EQ(get(&Svc::GetInternalStatus, 1), Variant(overheat));
    }
}

TEST_F(MicroService, PropertiesTakeWhatCanBeConvertedToTheirType) {
    begin();
    for (const auto& [given, kept] :
         {std::pair<Variant, int16_t>(" +1 ", 1), {2.5, 2}, {3.5, 4}, {true, -1}, {Variant(), 0}, {32767, 32767}}) {
        EXPECT_STATUS(service->SetStageProperty(0, given), 0);
        EXPECT_EQ(sent(), "33");
        EXPECT_EQ(get(&Svc::GetStageProperty, 0), Variant(kept));
        EXPECT_EQ(device->state().stageBlock[0], kept == 1);
    }
    for (const Variant& wrong : {Variant("one"), Variant(""), Variant("1x"), Variant("nan"), Variant(32768)})
        EXPECT_STATUS(service->SetStageProperty(0, wrong), kFailed);
    EXPECT_STATUS(service->SetSpindleProperty(1, 3e9), kFailed);
    EXPECT_EQ(sent(), "");

    for (int16_t id = 0; id <= 13; ++id)
        EXPECT_STATUS(service->SetSpindleProperty(id, id + 10), 0);
    service->SaveSpindleProperty();
    int32_t block[15];
    std::memcpy(block, device->state().memory.data() + 0xC0, sizeof block);
    using testing::_;
    EXPECT_THAT(block, testing::ElementsAre(10, 11, 12, _, 14, 15, 16, 17, _, _, 18, 19, 20, 21, 22));
    std::string types;
    for (int16_t id = -1; id <= 13; ++id)
        types += "-sld"[get(&Svc::GetSpindleProperty, id).index()];
    EXPECT_EQ(types, "-slsdslsllllll-");
}

TEST_F(MicroService, ListsComeInTheirOrder) {
    Ids ids;
    Names names;
    EXPECT_EQ(get(&Svc::GetSpinstandTypeList, &ids), (Names{"7200rpm 2.5inch Vertical", "7200rpm 3.5inch Vertical"}));
    EXPECT_EQ(get(&Svc::GetBacklashCompenList, &ids), (Names{"A", "B", "C", "D", "E"}));
    EXPECT_EQ(ids, (Ids{0, 1, 2, 3, 4}));
    EXPECT_EQ(get(&Svc::GetPiezoAdjustList, &ids).back(), "DAC #5");
    EXPECT_EQ(get(&Svc::GetPiezoCalCoefList, &ids).back(), "Coef #4");
    EXPECT_EQ(get(&Svc::GetStagePropertyList, &ids, &names).at(0), "  ");
    EXPECT_EQ(names.at(11), "nBacklash");
    EXPECT_EQ(get(&Svc::GetSpindlePropertyList, &ids, &names).at(3), "Hz");
    EXPECT_EQ(get(&Svc::GetSpindleDriverPropertyList, &ids, &names), (Names{"", ""}));
    EXPECT_EQ(get(&Svc::GetInternalStatusList, &ids, &names), (Names{"V", ""}));
    EXPECT_EQ(get(&Svc::GetStagePropertyEnumList, 0, &ids), (Names{"Non-Inverted", "Inverted"}));
    EXPECT_EQ(get(&Svc::GetSpindlePropertyEnumList, 6, &ids), Names{"K7849-47306"});
    EXPECT_EQ(ids, Ids{4});
    EXPECT_EQ(get(&Svc::GetSpindleDriverPropertyEnumList, 0, &ids), (Names{"CW", "CCW"}));
    EXPECT_EQ(ids, (Ids{1, 0}));
    for (int16_t withoutChoices : {1, 2, -1}) {
        EXPECT_EQ(get(&Svc::GetInternalStatusEnumList, withoutChoices, &ids), Names{""});
        EXPECT_EQ(ids, Ids{0});
    }
}

TEST_F(MicroService, UnknownIdsAndShortArraysChangeNothing) {
    begin();
    const Reals two = {1, 2}, one = {1};
    EXPECT_STATUS(service->SetPiezoCalCoef(1, 2, 3, 4, {1, 2, 3, 4}), kFailed);
    EXPECT_STATUS(service->SetPiezoControlData(two, two, two, two, one), kFailed);
    EXPECT_STATUS(service->SetBacklashCompen(5, 10), 0);
    EXPECT_STATUS(service->SetStopperPosition(StopperPositionType{2}, 1), 0);
    EXPECT_STATUS(service->SetStageConfiguration(StageConfigType{-1}, 1), 0);
    EXPECT_STATUS(service->SetPiezoAdjust(6, 1), 0);
    EXPECT_EQ(get(&Svc::GetBacklashCompenDate), "1/1/1601");
    int32_t untouched = 7;
    EXPECT_STATUS(service->GetPiezoAdjust(-1, &untouched), 0);
    EXPECT_STATUS(service->GetBacklashCompen(5, &untouched), 0);
    EXPECT_EQ(untouched, 7);

    double number = 0;
    Reals lth, other;
    get(&Svc::GetPiezoCalCoef, &number, &number, &number, &number);
    EXPECT_EQ(number, 4.5e-6f);
    get(&Svc::GetPiezoControlData, &lth, &other, &other, &other);
    EXPECT_EQ(lth, (Reals{0, 1e-7f}));
    const auto before = device->state().memory;
    EXPECT_STATUS(service->SavePiezoData(), 0);
    EXPECT_STATUS(service->SaveCustomerConfig(), 0);
    EXPECT_TRUE(device->state().memory == before);
}

TEST_F(MicroService, ShowsAndRepairsABlankOrForeignMemory) {
    device->change([](DeviceState& now) { now.memory.fill(0xFF); });
    store(0x100, "AB\nC");
    store(0x120, "0123456789012345678901234567890123456789");
    store(0x688, 1e31f);
    begin();
    EXPECT_EQ(get(&Svc::GetHardwareRevision), "AB");
    EXPECT_EQ(get(&Svc::GetSerialNumber).size(), 32u);
    EXPECT_EQ(get(&ISpinstand::GetSerialNum).size(), 32u);
    double min = 0;
    EXPECT_EQ(get(&Svc::GetDiskSizeConfig, &min), 1e30);
    EXPECT_EQ(min, -1e30);
    EXPECT_EQ(get(&Svc::GetSpindleProperty, 6), Variant(int16_t{-1}));
    EXPECT_TRUE(get(&Svc::GetSettingUnknownFlag));
    EXPECT_NE(get(&Svc::GetBacklashCompenDate), "");
    EXPECT_STATUS(stand->Initialize(), 0x80040509);

    service->SetSettingUnknownFlag(false);
    service->SetDiskSizeConfig(12.5, 47.5);
    service->SetSpindleProperty(3, 12.096e6);
    service->SetSpindleProperty(6, 4);
    for (const auto& [kind, millimetres] : {std::pair(0, 58.62), {1, 50.96}, {2, 0}})
        service->SetStageConfiguration(StageConfigType{kind}, millimetres);
    service->SetStopperPosition(STOPPERPOS_ID, 70.28);
    service->SetStopperPosition(STOPPERPOS_OD, 43.3);
    for (auto save : {&Svc::SaveSpinstandConfig, &Svc::SaveCustomerConfig, &Svc::SaveSpindleProperty})
        EXPECT_STATUS((*service.*save)(), 0);
    EXPECT_STATUS(stand->Initialize(), 0);
    EXPECT_NEAR(get(&Svc::Stopper2RadiusSkew, STOPPERPOS_OD, &min), 14.152, 1e-3);
}
