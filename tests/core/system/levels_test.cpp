// Gains, references and input ranges follow each other, the head amplifier and the cable.
#include "tests/core/system/fake_machine.h"

#include <cmath>

using namespace core;
using test::Calls;

namespace {

double decibels(double gain) { return 20 * std::log10(gain); }

struct CoreSystemLevels : test::FakeMachine {
    CoreSystemLevels() {
        ssifK7161BFunctionSlots.set_update_headamp_callback = [](std::uint32_t, auto callback, void* user) {
            announce = [=](std::int32_t changes) { callback(0, changes, user); };
            return 0;
        };
    }
    /// Tells the aggregate of a change, as the head interface's driver does.
    static inline std::function<void(std::int32_t)> announce;
};

} // namespace

TEST_F(CoreSystemLevels, FilterMakesUpWhatTheHeadAmplifierLacks) {
    open({kHeadInterface, kFilter, kParametric});
    EXPECT_DOUBLE_EQ(system.qryHeadAmpGain(), 40);
    const std::pair<double, double> wishes[] = {{48.5, 8}, {30, 0}, {90, 32}};
    for (auto [wish, filter] : wishes) {
        system.setAmpGain(std::pow(10, wish / 20));
        EXPECT_EQ(sent("gain"), filter);
        EXPECT_NEAR(decibels(system.qryAmpGain()), 40 + filter, 1e-9);
    }
    system.setIsolatedPulseReference(0.001, 1e-7); // 0.45 V takes 53.06 dB
    EXPECT_EQ(sent("gain"), 13);
    system.setInputRange(0.002); // counts only without auto range
    EXPECT_EQ(sent("gain"), 13);
    system.setAutoRangeMode(false);
    system.setInputRange(0.002);
    EXPECT_EQ(sent("gain"), 7);
    EXPECT_EQ(system.qryInputRange(), 0.002);
}

TEST_F(CoreSystemLevels, ReferencesAreAmplifiedAndClippedOnTheirWay) {
    open({kHeadInterface, kFilter, kParametric});
    system.setFilterGain(0);
    system.setTaaReference(0.002);
    system.setBaselineReference(0.0001);
    EXPECT_DOUBLE_EQ(sent("taaRef"), 0.1); // the driver takes the peak
    system.setFilterGain(6);
    EXPECT_NEAR(sent("taaRef"), 0.199526, 1e-6);
    EXPECT_NEAR(sent("baseRef"), 0.0199526, 1e-7);

    double min = 0, max = 0;
    system.qryParamTaaRefMinMax(min, max);
    system.setTaaReference(1);
    EXPECT_EQ(sent("taaRef"), max / 2);
    EXPECT_EQ(system.qryTaaReference(), 1);

    system.setAutoRangeMode(false);
    system.qryPwReferenceRange(min, max);
    system.setPwReference(min / 2);
    EXPECT_EQ(system.qryPwReference(), min);
    EXPECT_ERROR(system.setCalibrateOutputPort(7), 0x80001003, "Filter Matrix Output Port");
    system.setCalibrateOutputPort(6);
    system.qryFilterGain();
    EXPECT_EQ(driver.takeCalls().back(), "outpGainVal_Q 6");
}

TEST_F(CoreSystemLevels, AutoRangeExpectsLessOfDensePatterns) {
    open({});
    system.setIsolatedPulseReference(0.4, 1e-7);
    system.updateHeadPositionInfo(0.02, 0, 1);
    EXPECT_NEAR(system.qryPwReference(), 7.9577e-9, 1e-13);
    EXPECT_NEAR(system.qryInputRange(), 0.4 * 0.09375 / std::sinh(0.09375), 1e-12);
    system.setRepPer(1);
    EXPECT_NEAR(system.qryInputRange(), 0.4 * 0.9375 / std::sinh(0.9375), 1e-12);
    system.setBitRate(2e8);
    EXPECT_NEAR(system.qryInputRange(), 0.4 * 1.875 / std::sinh(1.875), 1e-12);
    EXPECT_NEAR(system.qryParamRang(1e8, 1), 0.4 * 0.9375 / std::sinh(0.9375), 1e-12);

    system.setBitRate(1e10);
    EXPECT_EQ(system.qryInputRange(), 2e-6);       // twice the noise
    EXPECT_EQ(system.qryParamRang(1e10, 1), 0.08); // the module's smallest range
}

TEST_F(CoreSystemLevels, StandstillAndEmptyPatternsGiveNumbers) {
    setCableCoefficient(1e-4);
    open({kHeadInterface, kFilter, kParametric});
    const std::function<void()> oddities[] = {
        [&] { system.setBitRate(0); },
        [&] { system.setRepPer(0); },
        [&] { system.setBitRate(1e8); },
        [&] { system.updateHeadPositionInfo(0, 0, 1); },
        [&] { system.updateHeadPositionInfo(0.02, 0, 1), system.updateSpindleSpeedInfo(0); },
    };
    for (const auto& oddity : oddities) {
        oddity();
        system.updateHeadAmpGain();
        for (double value : {system.qryInputRange(), system.qryPwReference(), system.qryAmpGain(),
                             system.qryCalData(1e6), system.qryGateTime(1), system.convLenToTime(0, 1)})
            EXPECT_TRUE(std::isfinite(value)) << &oddity - oddities;
    }
}

TEST_F(CoreSystemLevels, CableCountsWithTheRootOfTheFrequency) {
    setCableCoefficient(1e-4);
    driver.answers["calDataOnsGain_Q"] = {1, 1e6, 10}; // the buffer has 20 dB
    open({kHeadInterface});
    system.setAutoRangeMode(false);
    system.setPwReference(1e-8);
    EXPECT_NEAR(system.qryCalData(1e6), 20.5774, 1e-4); // no less than at 33 MHz
    EXPECT_NEAR(system.qryCalData(1e8), 21, 1e-6);
    EXPECT_NEAR(system.qryHeadAmpGain(), 60.7071, 1e-4);

    std::int16_t count = -1;
    double gains[2] = {}, rates[] = {1e8, 4e8};
    system.calData().qryCalDataTable(&count, gains);
    EXPECT_EQ(count, 0);
    system.calData().setChanBitRateTable(2, rates);
    system.calData().qryCalDataTable(&count, gains);
    EXPECT_EQ(count, 2);
    EXPECT_NEAR(gains[1], 22, 1e-6);

    system.calData().setCalDataEnable(0);
    system.updateHeadAmpGain();
    EXPECT_DOUBLE_EQ(system.qryHeadAmpGain(), 60);
}

TEST_F(CoreSystemLevels, GainTableThatIsTooLongIsCut) {
    ssifK7161BFunctionSlots.calDataOnsGain_Q = [](std::uint32_t, std::int16_t* count, double* hertz, double* gains) {
        *count = 100;
        for (int i = 0; i < *count; ++i)
            std::tie(hertz[i], gains[i]) = std::pair(1e5 * (i + 1), i < 51 ? 10 : 1000);
        return 0;
    };
    open({kHeadInterface});
    EXPECT_DOUBLE_EQ(system.qryCalData(5e7), 20);
}

TEST(CoreCableCalibration, Interpolates) {
    const struct {
        std::vector<CCalData::gain_t> table;
        double frequency, gain;
    } cases[] = {
        {{}, 5e7, 0},
        {{{1e6, 3}}, 5e7, 3},
        {{{1e6, 1}, {1e7, 2}}, 5e7, 1 + 49.0 / 9},
        {{{10, 1}, {20, 2}, {40, 0}}, 5, 0.5},
        {{{10, 1}, {20, 2}, {40, 0}}, 15, 1.5},
        {{{10, 1}, {20, 2}, {40, 0}}, 30, 1},
        {{{10, 1}, {20, 2}, {20, 4}}, 30, 4},
        {{{10, 1}, {10, 2}}, 10, 1},
    };
    for (const auto& c : cases)
        EXPECT_DOUBLE_EQ(CCalData::interpolation(c.table, c.frequency), c.gain) << &c - cases;
}

TEST_F(CoreSystemLevels, NewHeadAmplifierChangesTheFilterAndIsPassedOn) {
    open({kHeadInterface, kFilter, kParametric});
    system.setIsolatedPulseReference(0.001, 1e-7);
    std::vector<std::int32_t> heard;
    system.setUpdateHeadAmpInfoCallback(
        [](std::int32_t flags, void* list) { static_cast<std::vector<std::int32_t>*>(list)->push_back(flags); },
        &heard);
    driver.answers["readGain_Q"] = {200};
    driver.answers["bufBdWritDataFflStat_Q"] = {1};

    announce(0x20); // nothing of the amplifier itself
    EXPECT_DOUBLE_EQ(system.qryHeadAmpGain(), 40);
    EXPECT_EQ(system.qryOutpFlipFlop(), 0);
    announce(0x11);
    EXPECT_NEAR(system.qryHeadAmpGain(), 46.02, 0.01);
    EXPECT_EQ(sent("gain"), 7);
    EXPECT_EQ(system.qryOutpFlipFlop(), 1);

    reset();
    announce(0x01);
    EXPECT_THAT(heard, testing::ElementsAre(0x20, 0x11));
}

TEST_F(CoreSystemLevels, OnlyTheNewerReadChannelIsToldOfItsGates) {
    for (const auto& [channel, told] :
         {std::pair{kOldReadChannel, Calls{}},
          {kReadChannel, {"writGateDel 2e-07", "writGateAper 3e-06", "readGateDel 4e-07", "readGateAper 5e-06"}}}) {
        open({channel});
        system.setBertWritGate(2e-7, 3e-6);
        system.setBertReadGate(4e-7, 5e-6);
        EXPECT_EQ(commands(), told);
        double delay = 0, aperture = 0;
        system.qryBertWritGate(&delay, &aperture);
        EXPECT_EQ(std::pair(delay, aperture), std::pair(2e-7, 3e-6));
        system.close(count(), records.data());
    }
}

TEST_F(CoreSystemLevels, OlderReadChannelGetsAnInputRangeAndSaysHowLongItsDataTake) {
    open({kOldReadChannel});
    system.setAutoRangeMode(false);
    system.setInputRange(0.3);
    EXPECT_EQ(sent("inpRang"), 0.3);
    commands();

    const std::pair<std::function<void()>, Calls> changes[] = {
        {[&] { system.setBertTrackFormat(1, 2, 3); }, {"gapLeng 3", "tracPrePattLeng 1", "sectCoun 2"}},
        {[&] { system.setBertSectorFormat(4, 5); }, {"sectPrePattLeng 4", "sectDataLeng 5"}},
        {[&] { system.setBertTracGatePer(0.006); }, {"tracGatePer 0.006"}},
        {[&] { system.setBertUserDataRate(7e7); }, {"userDataRate 7e+07", "inpRang 0.3"}},
        {[&] { system.setBertReadChanRefCloc(8e6); }, {"refCloc 8e+06", "inpRang 0.3"}},
        {[&] { system.updateBertState(); }, {"updateState"}},
    };
    double time = 0.004;
    for (const auto& [change, sent] : changes) {
        driver.answers["tracGatePer_Q"] = {time += 1e-4};
        change();
        EXPECT_EQ(commands(), sent);
        EXPECT_EQ(system.qryBertAperTime(), time) << sent[0];
    }

    driver.statuses["trigDel"] = 0xBFFC0D13;
    EXPECT_ERROR(system.setBertTrigDel(1), 0x80001003, "");
    EXPECT_EQ(system.qryBertTrigDel(), 2e-4);
}
