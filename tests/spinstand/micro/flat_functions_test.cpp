// The functions of vmxt7849.h on the simulated device: the exact packets and blocks, the settings memory, and what a
// device that refuses or answers badly leads to.
#include "platform/library.h"
#include "rig/signal/signal_model.h"
#include "tests/spinstand/micro/micro_fixture.h"
#include "vmxt7849.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <ctime>
#include <limits>

using namespace test;
using std::int16_t, std::int32_t, std::uint32_t;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;
using Bytes = rig::K7849::Bytes;

namespace {

constexpr uint32_t kUnknownSession = 0xBFFC0D30;

class MicroFunctions : public MicroDevice {
protected:
    void SetUp() override {
        ASSERT_STATUS(vmxt7849_init(rig::kMicroSpinstand, 1, 1, &vi), 0);
        liftHead();
        sent();
    }
    void TearDown() override { vmxt7849_close(vi); }

    /// All that a query gives.
    template <typename... Values>
    auto read(int32_t (*query)(uint32_t, Values*...)) {
        std::tuple<Values...> values;
        EXPECT_STATUS(std::apply([&](auto&... value) { return query(vi, &value...); }, values), 0);
        if constexpr (sizeof...(Values) == 1)
            return std::get<0>(values);
        else
            return values;
    }
    template <typename Value = std::uint8_t>
    std::vector<Value> stored(int address, std::size_t count) {
        std::vector<Value> values(count);
        std::memcpy(values.data(), device->state().memory.data() + address, count * sizeof(Value));
        return values;
    }

    uint32_t vi = 0;
};

Bytes padded(Bytes bytes, std::size_t size) {
    bytes.resize(size);
    return bytes;
}

} // namespace

TEST_F(MicroFunctions, SendTheirPackets) {
    const int32_t adjustment[] = {1, 2, 3, 4, 5, 0x106, 0x100};
    const std::pair<std::function<int32_t()>, const char*> rows[] = {
        {[&] { return vmxt7849_spindleMotor(vi, 0x102); }, "03 02"},
        {[&] { return vmxt7849_stagePosition(vi, 1); }, "05 01"},
        {[&] { return vmxt7849_spindleRotation(vi, -1); }, "0B 01"},
        {[&] { return vmxt7849_loadAtPulseCnt(vi, 0x0123); }, "13 01 23"},
        {[&] { return vmxt7849_lockDown(vi, 2); }, "20 01"},
        {[&] { return vmxt7849_stopper(vi, 0); }, "22 00"},
        {[&] { return vmxt7849_stageMotor(vi, 3); }, "24 03"},
        {[&] { return vmxt7849_stageJog(vi, 5, 3600); }, "28 01 0E 10"},
        {[&] { return vmxt7849_stageJog(vi, 0, -1); }, "28 00 FF FF"},
        {[&] { return vmxt7849_spinstandType(vi, 0x100); }, "3B 00"},
        {[&] { return vmxt7849_loadPositionPulseCnt(vi, -1); }, "3C FF FF"},
        {[&] { return vmxt7849_stageFace(vi, 7); }, "3E 01"},
        {[&] { return vmxt7849_refClock(vi, 3, 8e6); }, "40 03"},
        {[&] { return vmxt7849_spindleDriver(vi, 2, 12, 1, 6); }, "42 01 06"},
        {[&] { return vmxt7849_pokeCpldReg(vi, 7, 0x1AB); }, "E3 07 AB"},
        {[&] { return vmxt7849_piezoCtrlAdjust(vi, adjustment); },
         "E4 00 01, E4 01 02, E4 02 03, E4 03 04, E4 04 05, E4 05 06, E5 01"},
    };
    for (const auto& [call, packets] : rows) {
        EXPECT_STATUS(call(), 0) << packets;
        EXPECT_EQ(sent(), packets);
    }
    EXPECT_STATUS(vmxt7849_stageJog(vi, 0, 3601), 82);

    const auto expect = [&](auto query, auto value, const char* packets) {
        EXPECT_EQ(read(query), value) << packets;
        EXPECT_EQ(sent(), packets);
    };
    expect(vmxt7849_spindleMotor_Q, 2, "04");
    expect(vmxt7849_stagePosition_Q, 4, "06");
    expect(vmxt7849_spindleRotation_Q, 1, "0C");
    expect(vmxt7849_lockDown_Q, 1, "21");
    expect(vmxt7849_stopper_Q, 0, "23");
    expect(vmxt7849_stageMotor_Q, 3, "25");
    expect(vmxt7849_lockDownSense_Q, 1, "26");
    expect(vmxt7849_stopperSense_Q, 0, "27");
    expect(vmxt7849_emergencySense_Q, 0, "37");
    expect(vmxt7849_outerCvrOpenSense_Q, 0, "38");
    expect(vmxt7849_loadPositionPulseCnt_Q, 0xFFFF, "3D");
    expect(vmxt7849_refClock_Q, std::tuple(3, 8e6), "41");
    expect(vmxt7849_spindleDriver_Q, std::tuple(2, 12, 1, 6), "43");
    expect(vmxt7849_spindleSpeedRange_Q, std::tuple(4000.0, 15000.0), "45");
    expect(vmxt7849_spindleSetSense_Q, 1, "46");
    expect(vmxt7849_spinstandType_Q, 0x100, "");
    expect(vmxt7849_stageFace_Q, 1, "");
    std::uint8_t value = 0;
    EXPECT_STATUS(vmxt7849_peekCpldReg(vi, 7, &value), 0);
    EXPECT_EQ(value, 0xAB);
    int32_t kept[7];
    EXPECT_STATUS(vmxt7849_piezoCtrlAdjust_Q(vi, kept), 0);
    EXPECT_THAT(kept, ElementsAre(1, 2, 3, 4, 5, 6, 0));
}

TEST_F(MicroFunctions, SpeedCodeFollowsTheMotorsDriver) {
    vmxt7849_spindleMotor(vi, 2);
    const struct {
        int32_t driver, source;
        const char* packets;
        double readBack;
    } rows[] = {{4, 0, "07 08 34", 7200},   {4, 1, "07 02 0D", 7200},   {3, 2, "04, 03 00, 07 03 4A, 03 02", 7200},
                {0, 0, "07 00 05", 7087.5}, {1, 0, "07 00 05", 7087.5}, {2, 0, "07 18 9C", 7200}};
    for (const auto& [driver, source, packets, readBack] : rows) {
        vmxt7849_spindleDriver(vi, driver, 8, 0, 4);
        vmxt7849_refClock(vi, source, 12.096e6);
        sent();
        EXPECT_STATUS(vmxt7849_spindleSpeed(vi, 7200), 0);
        EXPECT_EQ(sent(), packets);
        EXPECT_DOUBLE_EQ(read(vmxt7849_spindleSpeed_Q), readBack);
    }

    vmxt7849_spindleDriver(vi, 3, 8, 0, 4);
    device->refuse(0x32, "07");
    EXPECT_STATUS(vmxt7849_spindleSpeed(vi, 7200), 0x32);
    EXPECT_EQ(read(vmxt7849_spindleMotor_Q), 2) << "the motor that had to rest turns again";
}

TEST_F(MicroFunctions, SpeedWithoutACodeIsRefusedAndCodeWithoutASpeedReadsAsZero) {
    constexpr double kClock = 12.096e6, kNoNumber = std::numeric_limits<double>::quiet_NaN();
    for (const auto& [driver, poles, clock, rpm] : {std::tuple(4, 8, kClock, 200.0),
                                                    {4, 8, kClock, 0},
                                                    {4, 8, kClock, -7200},
                                                    {4, 8, kClock, kNoNumber},
                                                    {4, 8, 0, 7200},
                                                    {3, 8, 0, 7200},
                                                    {3, 8, kClock, 90},
                                                    {0, 0, kClock, 7200},
                                                    {5, 8, kClock, 7200}}) {
        EXPECT_STATUS(vmxt7849_spindleDriver(vi, driver, poles, 0, 4), 0);
        EXPECT_STATUS(vmxt7849_refClock(vi, 0, clock), 0);
        sent();
        EXPECT_STATUS(vmxt7849_spindleSpeed(vi, rpm), 82) << driver << " " << rpm;
        EXPECT_EQ(sent(), "");
    }
    for (const auto& [driver, poles, code] : {std::tuple(4, 8, 0), {3, 8, 2}, {3, 8, 1}, {0, 0, 5}}) {
        vmxt7849_spindleDriver(vi, driver, poles, 0, 4);
        device->change([code](DeviceState& now) { now.speedCode = code; });
        EXPECT_EQ(read(vmxt7849_spindleSpeed_Q), 0) << driver;
    }
}

TEST_F(MicroFunctions, PropertyBlocksTravelAndAreStoredEachInItsForm) {
    const auto spindle = std::tuple(1, 0x0203, 1, 8e6, 0, 5, 2, 12, 3600.0, 9000.0, 0x0607, 8, 9, 10, 0xFFFF);
    const auto stage = std::tuple(int16_t{1}, 0x0102, 3, 4, 5, 6, 7, 8, 9, 10, 11, 0xFF0C);
    EXPECT_STATUS(std::apply(vmxt7849_spindleProp, std::tuple_cat(std::tuple(vi), spindle)), 0);
    EXPECT_STATUS(std::apply(vmxt7849_stageProp, std::tuple_cat(std::tuple(vi), stage)), 0);
    EXPECT_EQ(sent(), "45, 44, 33");
    EXPECT_THAT(device->state().spindleBlock,
                testing::ElementsAreArray(padded({1, 2, 3, 1, 0, 5, 6, 7, 0, 8, 0, 9, 0, 10, 255, 255}, 60)));
    EXPECT_THAT(device->state().stageBlock,
                testing::ElementsAreArray(
                    padded({1, 1, 2, 0, 3, 0, 4, 0, 5, 0, 6, 0, 7, 0, 8, 0, 9, 0, 10, 0, 11, 255, 12}, 48)));

    EXPECT_STATUS(vmxt7849_spindlePropSave(vi), 0);
    EXPECT_STATUS(vmxt7849_stagePropSave(vi), 0);
    EXPECT_THAT(stored<int32_t>(0x10, 12), ElementsAre(1, 0x0102, 3, 4, 5, 6, 7, 8, 9, 10, 11, 0xFF0C));
    EXPECT_THAT(stored<int32_t>(0xC0, 15),
                ElementsAre(1, 0x0203, 1, std::bit_cast<int32_t>(8e6f), 0, 5, 2, 12, std::bit_cast<int32_t>(3600.f),
                            std::bit_cast<int32_t>(9000.f), 0x0607, 8, 9, 10, 0xFFFF));

    vmxt7849_spindleProp(vi, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    vmxt7849_stageProp(vi, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    EXPECT_STATUS(vmxt7849_spindlePropRecall(vi), 0);
    EXPECT_STATUS(vmxt7849_stagePropRecall(vi), 0);
    EXPECT_EQ(read(vmxt7849_spindleProp_Q), spindle);
    EXPECT_EQ(read(vmxt7849_stageProp_Q), stage);
}

TEST_F(MicroFunctions, SavedSettingsLieAtTheirAddressesAndComeBackInTheNextSession) {
    const int32_t backlash[] = {1, -2, 3, 4, 7}, adjustment[] = {1, 2, 3, 4, 5, 6, 1};
    const double c[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    vmxt7849_stageBacklashCompen(vi, backlash);
    vmxt7849_piezoCtrlAdjust(vi, adjustment);
    vmxt7849_calDataPiezo(vi, -2, 2, -8, 8, c);
    vmxt7849_piezoCtrlParam(vi, c, c + 2, c + 4, c + 6, c + 8);
    vmxt7849_spinstandConfig(vi, 60, 50, 1, 70, 40);
    vmxt7849_diskSize(vi, 8, 24);
    vmxt7849_stageFace(vi, 1);
    for (auto save : {vmxt7849_stageBacklashCompenSave, vmxt7849_piezoCtrlAdjustSave, vmxt7849_calDataPiezoSave,
                      vmxt7849_piezoCtrlParamSave, vmxt7849_spinstandConfigSave, vmxt7849_spinstandFactorySave})
        EXPECT_STATUS(save(vi), 0);
    EXPECT_THAT(stored<int32_t>(0x040, 5), testing::ElementsAreArray(backlash));
    EXPECT_THAT(stored<int32_t>(0x300, 7), testing::ElementsAreArray(adjustment));
    EXPECT_THAT(stored<float>(0x400, 11), ElementsAre(-3e-6f, 3e-6f, -2, 2, -8, 8, 1, 2, 3, 4, 5));
    EXPECT_THAT(stored<float>(0x480, 10), testing::ElementsAreArray(c));
    EXPECT_THAT(stored<float>(0x600, 5), ElementsAre(60, 50, 1, 70, 40));
    EXPECT_THAT(stored<float>(0x684, 2), ElementsAre(8, 24));
    EXPECT_THAT(stored<int32_t>(0x680, 4), ElementsAre(1, testing::_, testing::_, 1));

    vmxt7849_close(vi);
    ASSERT_STATUS(vmxt7849_init(rig::kMicroSpinstand, 0, 0, &vi), 0);
    EXPECT_EQ(read(vmxt7849_diskSize_Q), std::tuple(10.0, 32.5));
    for (auto recall : {vmxt7849_stageBacklashCompenRecall, vmxt7849_piezoCtrlAdjustRecall, vmxt7849_calDataPiezoRecall,
                        vmxt7849_piezoCtrlParamRecall, vmxt7849_spinstandConfigRecall, vmxt7849_spinstandFactoryRecall})
        EXPECT_STATUS(recall(vi), 0);
    EXPECT_THAT(sent(), EndsWith("E4 05 06, E5 01, 0D 04 00 2C, 0D 04 80 28, 0D 06 00 14, 0D 06 80 10, 3B 01, 3E 01"));
    EXPECT_EQ(read(vmxt7849_diskSize_Q), std::tuple(8.0, 24.0));
    EXPECT_EQ(read(vmxt7849_spinstandConfig_Q), std::tuple(60.0, 50.0, 1.0, 70.0, 40.0));
    double d[10] = {};
    EXPECT_STATUS(vmxt7849_piezoCtrlParam_Q(vi, d, d + 2, d + 4, d + 6, d + 8), 0);
    EXPECT_THAT(d, testing::ElementsAreArray(c));
    EXPECT_STATUS(vmxt7849_calDataPiezo_Q(vi, d, d + 1, d + 2, d + 3, d + 4), 0);
    EXPECT_THAT(d, ElementsAre(-2, 2, -8, 8, 1, 2, 3, 4, 5, 10));
    EXPECT_STATUS(vmxt7849_piezoCalTbl_Q(vi, 3, d, d + 3), 0);
    EXPECT_STATUS(vmxt7849_piezoCalTbl_Q(vi, 0, d + 6, d + 8), 0);
    EXPECT_THAT(d, ElementsAre(-2, 0, 2, 57, 1, 8, 2, 4, 8, 10));
    vmxt7849_loadPositionPulseCnt(vi, 100);
    EXPECT_EQ(read(vmxt7849_loadPositionPulseCnt_Q), 107);
}

TEST_F(MicroFunctions, GeometryGivesThePlacesOfTheStoppers) {
    double radius = 0, skew = 0, coefficient = 0;
    for (const auto& [stopper, wantedRadius, wantedSkew] :
         {std::tuple(0, 0.020225, -12.049), {1, 0.043997, 14.152}, {5, 0.043997, 14.152}}) {
        EXPECT_STATUS(vmxt7849_posProp_Q(vi, stopper, nullptr, &radius, &skew), 0);
        EXPECT_NEAR(radius, wantedRadius, 1e-6);
        EXPECT_NEAR(skew, wantedSkew, 1e-3);
    }
    EXPECT_STATUS(vmxt7849_position2ResolutionCoef_Q(vi, -1, &coefficient), 0);
    EXPECT_EQ(coefficient, 1);
    EXPECT_EQ(sent(), "");

    // With the head beside the arm's line, the simulated arm still arrives where the driver reckons.
    vmxt7849_spinstandConfig(vi, 58.62, 50.96, 4, 70.28, 43.3);
    vmxt7849_spinstandConfigSave(vi);
    vmxt7849_stagePosition(vi, 1);
    vmxt7849_posProp_Q(vi, 1, nullptr, &radius, &skew);
    EXPECT_NEAR(radius, rig::signalModel().headPositionMetres(), 1e-9);
    EXPECT_NEAR(read(vmxt7849_resolutionCoef_Q), 1 / std::cos(skew * 3.1415927 / 180), 1e-7);
}

TEST_F(MicroFunctions, BacklashIsStampedWithItsDate) {
    char date[256];
    const auto storedDate = [&] {
        EXPECT_STATUS(vmxt7849_stageBacklashCompenRecall(vi), 0);
        EXPECT_STATUS(vmxt7849_stageBacklashCompenDate_Q(vi, date), 0);
        return std::string(date);
    };
    EXPECT_EQ(storedDate(), "1/1/1601");
    constexpr std::int64_t k1970 = 116444736000000000, kSecond = 10'000'000;
    const std::int64_t lastSecondOfLeapDay = k1970 + 1078099199 * kSecond;
    vmxt7849_eepromData(vi, 0x54, 8, &lastSecondOfLeapDay);
    EXPECT_EQ(storedDate(), "2/29/2004");

    const int32_t pulses[5] = {};
    vmxt7849_stageBacklashCompen(vi, pulses);
    vmxt7849_stageBacklashCompenSave(vi);
    EXPECT_NEAR((stored<std::int64_t>(0x54, 1)[0] - k1970) / kSecond, std::time(nullptr), 120);
}

TEST_F(MicroFunctions, TextsAreTakenUpToTheirEndOrThirtyTwoCharacters) {
    const auto full = std::make_unique<std::array<char, 32>>(); // no terminator, and nothing behind it
    full->fill('x');
    EXPECT_STATUS(vmxt7849_serNum(vi, full->data()), 0);
    EXPECT_THAT(sent(), testing::AllOf(StartsWith("0D 01 00 40, 0D 01 40 22, 0E 01 00 40, 0E 01 40 22, 0D 00 00 40"),
                                       EndsWith("0D 06 C0 3F, 0E 1F FE 02")));
    vmxt7849_hwRevision(vi, "B");
    vmxt7849_piezoSerNum(vi, std::string(40, 'p').c_str());
    vmxt7849_ssSettingsUnknown(vi, 0x0102);
    const std::string expected = "B" + std::string(31, '\0') + std::string(32, 'x') + std::string(32, 'p') + "\2\1";
    EXPECT_THAT(stored<char>(0x100, 98), testing::ElementsAreArray(expected));

    std::string texts(97, '?');
    vmxt7849_piezoSerNum_Q(vi, &texts[64]);
    vmxt7849_serNum_Q(vi, &texts[32]);
    vmxt7849_hwRevision_Q(vi, &texts[0]);
    EXPECT_EQ(texts, expected.substr(0, 96) + "?");
    EXPECT_EQ(read(vmxt7849_ssSettingsUnknown_Q), 0x0102);
}

TEST_F(MicroFunctions, ChecksumCoversTheSettingsAndIsExaminedLast) {
    std::uint8_t bytes[65] = {9};
    for (const auto& [address, length] : {std::pair(0, 65), {0, 0}, {0, -1}, {-1, 1}, {0x1FFF, 2}, {0x7FFFFFFF, 64}}) {
        EXPECT_STATUS(vmxt7849_eepromData(vi, address, length, bytes), 82);
        EXPECT_STATUS(vmxt7849_eepromData_Q(vi, address, length, bytes), 82);
    }
    EXPECT_STATUS(vmxt7849_eepromData(vi, 0x6FF, 64, bytes), 0);
    EXPECT_EQ(sent(), "0E 06 FF 40");
    EXPECT_STATUS(vmxt7849_reset(vi), 0);
    EXPECT_STATUS(vmxt7849_eepromData(vi, 0x680, 1, bytes), 0);
    EXPECT_STATUS(vmxt7849_reset(vi), 54);
    EXPECT_EQ(device->state().type, 9u);

    device->change([](DeviceState& now) { std::fill_n(now.memory.begin(), 0x6FF, 0xFF); });
    EXPECT_STATUS(vmxt7849_eepromUpdateChecksum(vi), 0);
    EXPECT_STATUS(vmxt7849_eepromData_Q(vi, 0x1FFE, 2, bytes), 0);
    EXPECT_EQ(Bytes(bytes, bytes + 2), (Bytes{0xF8, 0x01}));
}

TEST_F(MicroFunctions, EveryRefusalAndEveryShortAnswerIsAFailure) {
    for (const char* opcode : {"0D", "44", "33", "E4", "E5", "3B", "3E", "01", "07"}) {
        device->refuse(0x31, opcode);
        EXPECT_STATUS(vmxt7849_reset(vi), 0x31) << opcode;
    }
    double rpm = 0, most = 0;
    device->refuse(0x34, "45");
    EXPECT_STATUS(vmxt7849_spindleSpeedRange_Q(vi, &rpm, &most), 0x34);
    EXPECT_STATUS(vmxt7849_reset(vi), 0) << "the refused block was left in the pipe";

    for (const char* opcode : {"0D", "01"}) {
        device->fail(Fault::cut, opcode);
        EXPECT_STATUS(vmxt7849_reset(vi), 56);
    }
    device->fail(Fault::cut, "08");
    EXPECT_STATUS(vmxt7849_spindleSpeed_Q(vi, &rpm), 56);
    EXPECT_EQ(rpm, 0);

    // What these leave out is not used.
    device->fail(Fault::cut, "", 3);
    EXPECT_STATUS(vmxt7849_pokeCpldReg(vi, 7, 1), 0);
    EXPECT_EQ(std::get<1>(read(vmxt7849_spindleProp_Q)), 100);
    EXPECT_EQ(std::get<10>(read(vmxt7849_stageProp_Q)), 1000);
}

TEST_F(MicroFunctions, SessionHoldsTheDeviceUntilItIsClosedHoweverThatEnds) {
    uint32_t second = 7;
    EXPECT_STATUS(vmxt7849_init(rig::kMicroSpinstand, 0, 0, &second), 56);
    EXPECT_STATUS(vmxt7849_init("/dev/null", 0, 0, &second), 56);
    EXPECT_EQ(second, 0u);
    EXPECT_STATUS(vmxt7849_reset(0), kUnknownSession);
    EXPECT_STATUS(vmxt7849_init(nullptr, 0, 0, &second), 82);
    EXPECT_STATUS(vmxt7849_spindleMotor_Q(vi, nullptr), 82);
    EXPECT_STATUS(vmxt7849_diskSize_Q(vi, nullptr, nullptr), 82);
    EXPECT_STATUS(vmxt7849_eepromData(vi, 0, 1, nullptr), 82);

    device->refuse(0x16, "02");
    EXPECT_STATUS(vmxt7849_close(vi), 0x16);
    EXPECT_STATUS(vmxt7849_close(vi), kUnknownSession);
    EXPECT_EQ(sent(), "02");
    for (const auto& [opcode, packets] : {std::pair("00", "00"), {"11", "00, 11 01, 02"}}) {
        device->refuse(0x16, opcode);
        EXPECT_STATUS(vmxt7849_init(rig::kMicroSpinstand, 0, 0, &vi), 0x16);
        EXPECT_EQ(sent(), packets);
    }
    EXPECT_STATUS(vmxt7849_init(rig::kMicroSpinstand, 0, 0, &vi), 0);
}

TEST(MicroExports, EachOrdinalLeadsToAFunction) {
    const auto library = platform::Library::load("vmxt7849_32.dll");
    for (uint32_t ordinal = 10; ordinal <= 104; ++ordinal) {
        const bool isFree = (36 <= ordinal && ordinal <= 41) || (57 <= ordinal && ordinal <= 59) || ordinal == 104;
        EXPECT_EQ(library->find(ordinal) == nullptr, isFree) << ordinal;
    }
    EXPECT_EQ(library->find(71), library->find("vmxt7849_position2ResolutionCoef_Q"));
}
