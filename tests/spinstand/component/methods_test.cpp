// The settings and queries of the driver component: what reaches the spinstand, in which order, and what is refused.
#include "tests/spinstand/component/component_fixture.h"

#include <cmath>
#include <vector>

namespace test {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;
using Doubles = std::vector<double>;
using ComponentMethods = ComponentTest;

TEST_F(ComponentMethods, TheTargetSpeedReachesOnlyATurningSpindle) {
    initialize();
    std::int32_t slowest = 0, fastest = 0;
    ASSERT_STATUS(as<ISpindle>()->GetSpeedRange(&slowest, &fastest), 0);
    EXPECT_STATUS(stand->SetSpindleRpm(fastest + 1), 0x80070057);
    EXPECT_STATUS(stand->SetSpindleRpm(slowest - 1), 0x80070057);
    EXPECT_EQ(get(&ISpindle::GetSpeed), 5400);
    EXPECT_STATUS(stand->SetSpindleRpm(slowest), 0);
    EXPECT_STATUS(as<ISpindle>()->SetDirection(SsSpindleDirection{5}), 0);
    EXPECT_EQ(get(&ISpindle::GetDirection), 1);
    EXPECT_EQ(spy.take(), "spindleDirection 1");

    ASSERT_STATUS(stand->SetStateAtHome(SSSPINDLE_RUN), 0);
    spy.take();
    EXPECT_STATUS(stand->SetSpindleRpm(7200), 0);
    EXPECT_STATUS(as<ISpindle>()->SetDirection(SsSpindleDirection{1}), 0x80040405);
    EXPECT_EQ(spy.take(), "RPM 7200");
    EXPECT_STATUS(as<ISpindle>()->SetAccel(1500), 0);
    EXPECT_NEAR(get(&ISpindleAccel::GetSpindleAccel), 1500, 1);
}

TEST_F(ComponentMethods, WrongValuesChangeNothing) {
    initialize();
    auto ramp = as<IRamploadConfig>();
    EXPECT_STATUS(ramp->SetRampLoadSpeed(0), 0x80004003);
    EXPECT_STATUS(ramp->SetRampLoadSpeed(NAN), 0x80004003);
    EXPECT_STATUS(ramp->SetRampLoadSpeed(5), 0x80070057);
    EXPECT_EQ(get(&IRamploadConfig::GetRampLoadSpeed), 0.04);
    const SsRadiusSkew position = {0.03, 0};
    EXPECT_STATUS(as<ILoadConfig>()->SetLoadConfig(SsLoadConfigType{3}, &position, 0), 0x80070057);
    EXPECT_STATUS(as<IExtIO>()->SetTtlOutput(15, SsTtlLevel{2}), 0x80070057);
    EXPECT_STATUS(as<IExtIO>()->SetTtlOutput(3, SSTTL_HIGH), 0x8004058D);
}

TEST_F(ComponentMethods, LinesAndSensorsShowTheMachine) {
    initialize("M53=1");
    SsTtlLevel level = SSTTL_LOW;
    EXPECT_STATUS(as<IExtIO>()->SetTtlOutput(16, SSTTL_HIGH), 0);
    EXPECT_EQ(machine->value("M41"), 1);
    EXPECT_STATUS(as<IExtIO>()->GetTtlOutput(15, &level), 0);
    EXPECT_EQ(level, SSTTL_LOW);
    EXPECT_STATUS(as<IExtIO>()->GetTtlInput(5, &level), 0);
    EXPECT_EQ(level, SSTTL_HIGH);
    EXPECT_TRUE(get(&ISpindleShroud::GetSpindleShroud));
    EXPECT_FALSE(get(&IInterlock::GetInterlock));
    machine->set("M957", 4);
    EXPECT_TRUE(get(&IInterlock::GetInterlock));
}

TEST_F(ComponentMethods, TheActuatorsTwoPointsKeepTheirPairs) {
    initialize();
    const SsRadiusSkew inner = {0.02, -8}, outer = {0.045, 14};
    ASSERT_STATUS(as<IDriveConfig>()->SetDriveRadiusSkew(&inner, &outer), 0);
    SsRadiusSkew first{}, second{};
    EXPECT_STATUS(as<IDriveConfig>()->GetDriveRadiusSkew(&first, &second), 0);
    EXPECT_EQ(first.Radius, 0.02);
    EXPECT_NEAR(first.Skew, -8, 1e-9);
    EXPECT_EQ(second.Radius, 0.045);

    const SsDataArea area = {0.02, 5000, 5e-6};
    ASSERT_STATUS(stand->SetDataArea(&area), 0);
    EXPECT_STATUS(stand->Track2RadiusSkew(0, &first), 0);
    EXPECT_NEAR(first.Radius, 0.045, 1e-12);
    EXPECT_NEAR(first.Skew, 14, 1e-6);
}

TEST_F(ComponentMethods, CassettesGoByTheirWholeNameOrByAnOutline) {
    environment_.write("home/config/cassette/long.xml", R"(<Cassettes>
  <Cassette BaseType="K7840_Conventional" RefPoint="HGA_END">
    <CassetteNames><CassetteName>A-rather-long-name</CassetteName></CassetteNames>
    <PosOffset><PosXY X="0.01" Y="-0.005"/></PosOffset>
    <PosInnerForm><PosXY X="0.005" Y="-0.005"/><PosXY X="0.005" Y="-0.035"/></PosInnerForm>
  </Cassette>
</Cassettes>)");
    initialize();
    EXPECT_STATUS(as<ICassetteType>()->SetCassetteType("A-rather-long-name"), 0);
    EXPECT_EQ(get(&ICassetteType::GetCassetteType), "A-rather-long-name");

    auto cassette = as<ICassetteDimension>();
    ASSERT_STATUS(cassette->SetCassetteDimension(0.01, 0.02, {0.1, 0.2, 0.3}, {0.6, 0.5, 0.4}), 0);
    EXPECT_STATUS(cassette->SetCassetteDimension(0, 0, {0.1, 0.2, 0.3}, {0.4, 0.5}), 0x80070057);
    EXPECT_STATUS(cassette->SetCassetteDimension(0, 0, Doubles(257), Doubles(257)), 0x80070057);
    double offsetX = 0, offsetY = 0;
    Doubles x, y(9);
    EXPECT_STATUS(cassette->GetCassetteDimension(&offsetX, &offsetY, &x, &y), 0);
    EXPECT_EQ(offsetX, 0.01);
    EXPECT_EQ(offsetY, 0.02);
    EXPECT_THAT(x, ElementsAre(0.1, 0.2, 0.3));
    EXPECT_THAT(y, ElementsAre(0.6, 0.5, 0.4));
}

TEST_F(ComponentMethods, PiezoDataComeAsColumns) {
    Doubles lth, ta, ks, lstep, tstep;
    const auto read = [&] { return as<IFinePosPiezo>()->GetControlData(&lth, &ta, &ks, &lstep, &tstep); };
    const std::string values = ",P831=1,P832=0,P833=2,P834=0,P835=3,P836=0,P837=4,P838=0,P839=5,P840=0,P841=6,P842=0";
    for (std::string strategy : {"P829=1,P830=6", "P829=2,P830=5"}) {
        initialize(strategy + values);
        EXPECT_STATUS(read(), 0x80004005) << strategy;
    }
    initialize("P829=2,P830=6" + values);
    ASSERT_STATUS(read(), 0);
    EXPECT_THAT(lth, ElementsAre(0, 6));
    EXPECT_THAT(ta, ElementsAre(3, 4));
    EXPECT_THAT(ks, ElementsAre(0, 5));
    EXPECT_THAT(lstep, ElementsAre(2, 0));
    EXPECT_THAT(tstep, ElementsAre(1, 0));

    spy.type = 7; // has one band: step time, step and settling time
    initialize("M990=3,M991=5,M992=7");
    ASSERT_STATUS(read(), 0);
    EXPECT_THAT(tstep, ElementsAre(DoubleEq(3e-6)));
    EXPECT_THAT(lstep, ElementsAre(DoubleEq(5e-9)));
    EXPECT_THAT(ta, ElementsAre(DoubleEq(7e-6)));

    Doubles voltages, positions;
    EXPECT_STATUS(as<IFinePosPiezo>()->GetCalibrationData(&voltages, &positions), 0);
    EXPECT_EQ(voltages.size(), 2u);
    EXPECT_EQ(positions.size(), 2u);
}

TEST_F(ComponentMethods, TheResolutionGrowsWithTheSkew) {
    prepare();
    load();
    const SsRadiusSkew position = {0.04, -20};
    ASSERT_STATUS(as<IPosition>()->SeekPosition(&position), 0);
    EXPECT_NEAR(get(&IFinePosPiezo::GetResolutionCoef), 1.064178, 1e-5);
}

} // namespace
} // namespace test
