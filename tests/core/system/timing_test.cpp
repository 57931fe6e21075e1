// Gates and triggers in the time of a revolution, which is 10 ms after opening.
#include "tests/core/system/fake_machine.h"

#include <cmath>

using namespace core;
using test::Calls;
using CoreSystemTiming = test::FakeMachine;
using GateMode = CSysModule::GateMode;
using DelayMode = CSysModule::MainTrigDelayMode;

TEST_F(CoreSystemTiming, GatesAreTimedForASpeedThatTheModulesCanServe) {
    open({kHeadInterface, kGenerator});
    system.updateSpindleSpeedInfo(1000);
    EXPECT_EQ(system.qryRpm(), 1000);
    EXPECT_EQ(system.qryGateRpm(), 2400);
    EXPECT_EQ(sent("trackTime"), 0.025);
    EXPECT_NEAR(system.convTimeToLen(0.03, 0.06), 0.188496, 1e-6); // one revolution

    system.updateSpindleSpeedInfo(7500);
    system.setTriggerDelay(0.002);
    EXPECT_DOUBLE_EQ(system.qryGateTime(4), 0.0015);
    EXPECT_DOUBLE_EQ(system.qryGateTime(0), 0.006);
    EXPECT_ERROR(system.updateSpindleSpeedInfo(60000001), 0x80001003, "RPM");
    EXPECT_EQ(system.qryRpm(), 7500);
}

TEST_F(CoreSystemTiming, SpindleGoesBackToItsSpeedWhenTheGatesCannotFollow) {
    open({kHeadInterface, kAdapter});
    driver.statuses["trackTime"] = 0xBFFC0D13;
    EXPECT_LT(test::errorOf([&] { system.setRpm(7200); }).qryCode(), 0);
    EXPECT_EQ(calls({"rpm"}), (Calls{"rpm 0 7200", "rpm 0 6000"}));
    EXPECT_EQ(system.qryRpm(), 6000);
}

TEST_F(CoreSystemTiming, FitsAGateIntoItsSector) {
    open({});
    const struct {
        int sectors;
        double start, length, delay, aperture;
    } cases[] = {
        {1, 0, 1, 2e-4, 0.00939}, {1, 0.5, 0.25, 0.005, 0.0025}, {1, 0, 0.1, 2e-4, 0.0008}, {1, 0, -1, 2e-4, 0.01001},
        {2, 0, -1, 2e-4, 0},      {1, 0, 0.01, 2e-4, 0},         {20, 0, 1, 2e-4, 0},
    };
    for (const auto& c : cases) {
        double delay = -1, aperture = -1;
        system.calcGateTiming(c.sectors, 2e-4, 1e-5, c.start, c.length, delay, aperture);
        EXPECT_NEAR(delay, c.delay, 1e-12) << &c - cases;
        EXPECT_NEAR(aperture, c.aperture, 1e-12) << &c - cases;
    }
}

TEST_F(CoreSystemTiming, RefusesAGateThatDoesNotFit) {
    open({});
    const struct {
        int sectors;
        GateMode mode;
        double first, second;
        bool strict;
        std::string refusal;
        double delay = 0, aperture = 0;
    } cases[] = {
        {2, GateMode::wholeSector, 0, 0, true, "", 2e-4, 0.0044},
        {2, GateMode::fractions, 0.2, 0.5, true, "", 0.001, 0.0025},
        {2, GateMode::delayAndGap, 0.001, 0.001, true, "", 0.001, 0.003},
        {1, GateMode::delayAndAperture, 0.02, 0.02, false, "", 0.02, 0.02},
        {1, GateMode::delayAndAperture, 0.02, 0.001, true, "Trigger Delay"},
        {1, GateMode::delayAndAperture, 1e-4, 0.001, false, "Trigger Delay"},
        {1, GateMode::delayAndAperture, NAN, 0.001, false, "Trigger Delay"},
        {1, GateMode::delayAndAperture, 1e-4, 1e-6, false, "Aperture Time"},
        {2, GateMode::delayAndAperture, 0.001, 0.0047, false, "Aperture Time"},
        {2, GateMode::delayAndAperture, 0.001, 0.004, false, "Trigger Delay + Aperture Time"},
        {20, GateMode::wholeSector, 0, 0, false, "Aperture Time"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        double delay = 0, aperture = 0;
        const CTestErrorInfo error = test::errorOf([&] {
            system.calcGateTiming(c.sectors, c.mode, 2e-4, 4e-4, 1e-5, c.first, c.second, delay, aperture, c.strict);
        });
        EXPECT_EQ(error.qryDesc(), c.refusal);
        EXPECT_EQ(error.qryCode(), c.refusal.empty() ? 0 : tkr7300_ERROR_INV_PARAMETER);
        if (!c.refusal.empty()) continue;
        EXPECT_NEAR(delay, c.delay, 1e-12);
        EXPECT_NEAR(aperture, c.aperture, 1e-12);
    }
}

TEST_F(CoreSystemTiming, WholeSectorFitsHoweverItIsRounded) {
    open({});
    double delay = 0, aperture = 0;
    for (std::int32_t rpm = 2400; rpm <= 15000; rpm += 7) {
        system.updateSpindleSpeedInfo(rpm);
        ASSERT_NO_THROW(system.calcGateTiming(2, GateMode::wholeSector, 2e-4, 4e-4, 1e-5, 0, 0, delay, aperture, true))
            << rpm;
    }
}

TEST_F(CoreSystemTiming, TriggerDelaysAddUp) {
    open({kHeadInterface});
    system.setTriggerDelay(0.001);
    system.setIndexTriggerDelay(0.002);
    EXPECT_EQ(sent("indTrigDel"), 0.003);
    system.setTriggerDelay(0.004);
    EXPECT_EQ(sent("indTrigDel"), 0.006);
    EXPECT_ERROR(system.setTriggerDelay(0.009), 0x80001003, "sectTime out of range");
    EXPECT_EQ(system.qryTriggerDelay(), 0.004);
}

TEST_F(CoreSystemTiming, ADelayThatFailsHalfWayIsTakenBack) {
    open({kHeadInterface});
    system.setTriggerDelay(0.001);
    driver.statuses["sectTime"] = 0xBFFC0D13;
    EXPECT_THROW(system.setTriggerDelay(0.004), CTestErrorInfo);
    EXPECT_EQ(sent("indTrigDel"), 0.001);
    EXPECT_THROW(system.setIndexTriggerDelay(0.002), CTestErrorInfo);
    EXPECT_EQ(sent("indTrigDel"), 0.001);
    EXPECT_EQ(system.qryTriggerDelay(), 0.001);
}

TEST_F(CoreSystemTiming, OneCorrectionAtATimeComesBeforeTheTriggers) {
    open({kHeadInterface});
    const double least = system.qryTriggerDelayMin();
    system.setPositionControlGateTime(0.003);
    EXPECT_EQ(system.qrySysTrigDelay(DelayMode::automatic), least);
    EXPECT_EQ(system.qrySysTrigDelay(DelayMode::trackOffsetCompensation), least + 0.001);
    system.setPositionControlState(1);
    EXPECT_EQ(system.qrySysTrigDelay(DelayMode::automatic), least + 0.003);
    EXPECT_EQ(system.qrySysTrigDelay(DelayMode::minimum), least);
    system.setTrackOffsetCompPatternState(1);
    EXPECT_EQ(system.qryPositionControlState(), 0);
    EXPECT_DOUBLE_EQ(system.qryGateTime(3, DelayMode::automatic), (0.009 - least) / 3);
}

TEST_F(CoreSystemTiming, TriggerPatternHasTheLinesOfThoseWhoTakePart) {
    open({kHeadInterface, kGenerator, kReadChannel});
    system.setTriggerPort(InstrType::dataGenerator, ModuleTrigLineType{0});
    system.setTriggerPort(InstrType::readChannel, ModuleTrigLineType{2});
    system.setTriggerPort(InstrType::spectrumAnalyser, ModuleTrigLineType{3});
    system.setTriggerPort(InstrType::oscilloscope, ModuleTrigLineType::bnc1);
    const auto pattern = [&](const TriggerUse& use) { return static_cast<std::uint16_t>(system.qryTrigPat(use)); };
    EXPECT_EQ(pattern({}), 0);
    EXPECT_EQ(pattern({.move = true}), 0x4000);
    EXPECT_EQ(pattern({.write = true, .dataGenerator = true}), 0x1001);
    EXPECT_EQ(pattern({.read = true, .parametric = true, .oscilloscope = true}), 0x2400);
    EXPECT_EQ(pattern({.spectrumAnalyser = true}), 0x0808);
    EXPECT_EQ(pattern({.readChannel = true}), 0x0004);
    system.setMeasTriggerPort(ModuleTrigLineType{7});
    EXPECT_EQ(pattern({.readChannel = true}), 0x8004);
    EXPECT_EQ(calls({"armSour", "trigSour"}), (Calls{"trigSour 0", "armSour 2", "trigSour 7"}));

    // A line that the module refuses is not triggered either.
    EXPECT_ERROR(system.setTriggerPort(InstrType::dataGenerator, ModuleTrigLineType{12}), 0x80001003, "");
    EXPECT_EQ(pattern({.dataGenerator = true}), 0x0001);
    EXPECT_ERROR(system.setTriggerPort(InstrType::spinstand, ModuleTrigLineType{1}), 0x80001003, "");
    EXPECT_ERROR(system.qryVxiTriggerSupport(InstrType::headInterface), 0x80001003, "");
}
