// Head moves, by the lines that the motion controller receives.
#include "tests/spinstand/driver/driver_fixture.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>
#include <limits>

namespace {

using test::status;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::IsSupersetOf;

class Seek : public test::DriverTest {
protected:
    void SetUp() override {
        openDriver();
        selectCassette();
        ASSERT_EQ(tkr7840_seekingParam(session, 0.03, 0.03, 1000000, 1.75e-8, 0), 0);
        machine->startLog();
    }

    std::vector<std::string> sentBy(std::int32_t result) {
        EXPECT_EQ(result, 0);
        std::vector<std::string> lines = sent();
        machine->startLog();
        return lines;
    }
};

TEST_F(Seek, ATrackSeekMeasuresMovesAndLocks) {
    ASSERT_EQ(tkr7840_seekTrack(session, 0), 0);
    const std::vector<std::string> lines = machine->log();
    const auto position = std::find(lines.begin(), lines.end(), "#1P");
    const auto target = std::find(lines.begin(), lines.end(), "P101=-15.251413");
    EXPECT_LT(position, target);
    EXPECT_THAT(sent(), ElementsAre("P101=-15.251413", "P103=-10.819277", "P11=0", "P100=0", "&1B2R", "P10=0P30=0\n"));
    EXPECT_EQ(read(tkr7840_seekTrack_Q), 0);
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.0475, 1e-7);
    EXPECT_NEAR(read(tkr7840_seekSkewAngle_Q), 13.166068, 1e-4);
}

TEST_F(Seek, EveryKindOfSeekTellsWhereItWent) {
    ASSERT_EQ(tkr7840_seekRadius(session, 0.03875), 0);
    EXPECT_EQ(read(tkr7840_seekTrack_Q), 500000);

    double skew = 0, radius = 0;
    ASSERT_EQ(tkr7840_track2RadiusSkew(session, 250000, &radius, &skew), 0);
    ASSERT_EQ(tkr7840_seekSkewAngle(session, skew), 0);
    EXPECT_NEAR(read(tkr7840_seekTrack_Q), 250000, 1);
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), radius, 1e-7);

    ASSERT_EQ(tkr7840_seekPosition(session, 0.04, -3.5, 0), 0);
    EXPECT_EQ(read(tkr7840_seekTrack_Q), -1);
    ASSERT_EQ(tkr7840_seekPosition_Q(session, &radius, &skew), 0);
    EXPECT_EQ(radius, 0.04);
    EXPECT_DOUBLE_EQ(skew, -3.5);

    ASSERT_EQ(tkr7840_homePosition(session), 0);
    EXPECT_EQ(read(tkr7840_seekTrack_Q), -1);
    EXPECT_EQ(read(tkr7840_seekRadius_Q), 0);
}

TEST_F(Seek, WhatIsOutOfReachMovesNothing) {
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(tkr7840_seekTrack(session, 1000001), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_seekTrack(session, -1), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_seekRadius(session, 0.048), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_seekRadius(session, nan), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_seekSkewAngle(session, 31), status(0xBFFC0D70));
    EXPECT_THAT(sent(), IsEmpty());

    EXPECT_EQ(tkr7840_seekPosition(session, 0.04, 40, 0), status(0xBFFC0D70));
    EXPECT_THAT(sent(), ElementsAre("P10=0P30=0\n")); // a failure leaves the stage locked

    ASSERT_EQ(tkr7840_diskSizeLimitation(session, 0), 0);
    EXPECT_EQ(tkr7840_seekPosition(session, 0.048, 5, 1), 0);
    EXPECT_EQ(tkr7840_seekRadius(session, 0.048), status(0xBFFC0D70));
}

TEST_F(Seek, AMoveOfOneAxisLeavesTheOtherWhereItStands) {
    ASSERT_EQ(tkr7840_XYCounter(session, 150000, 20000), 0);
    machine->startLog();
    EXPECT_THAT(sentBy(tkr7840_XCounter(session, 160000)),
                IsSupersetOf({"P101=16.000000", "P103=2.000000", "P11=2", "P10=0"}));
    EXPECT_THAT(sentBy(tkr7840_YCounter(session, 30000)),
                IsSupersetOf({"P101=16.000000", "P103=3.000000", "P11=1", "P30=0"}));
    EXPECT_THAT(sentBy(tkr7840_XPosition(session, 0.02)), IsSupersetOf({"P101=20.000000", "P103=3.000000", "P11=2"}));
    EXPECT_THAT(sentBy(tkr7840_YPosition(session, 0.001)), IsSupersetOf({"P101=20.000000", "P103=-1.000000", "P11=1"}));
    EXPECT_THAT(sentBy(tkr7840_jogX(session, -50000)), IsSupersetOf({"P101=15.000000", "P11=2"}));
}

TEST_F(Seek, TheHeadMayStandStraightAboveTheSpindleCentre) {
    // A head X of 0 is a stage X of 0.009 m, with the centre at 400000 counts.
    ASSERT_EQ(tkr7840_XYCounter(session, 310000, -200000), 0);
    ASSERT_EQ(tkr7840_seekTrack(session, 0), 0);
    ASSERT_EQ(tkr7840_XYCounter(session, 310000, -200000), 0);
    EXPECT_NEAR(read(tkr7840_seekSkewAngle_Q), 90, 1e-9);
    EXPECT_EQ(tkr7840_seekTrack(session, 0), 0);
    ASSERT_EQ(tkr7840_XYCounter(session, 310000, 0), 0);
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0, 1e-12);
}

TEST_F(Seek, TheOtherFaceMirrorsTheStage) {
    ASSERT_EQ(tkr7840_driveFace(session, 0), 0);
    machine->startLog();
    ASSERT_EQ(tkr7840_seekTrack(session, 0), 0);
    EXPECT_THAT(sent(), IsSupersetOf({"P101=-15.251413", "P103=10.819277"}));
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.0475, 1e-7);
}

TEST_F(Seek, WithoutACassetteOnlyTheStageMoves) {
    ASSERT_EQ(tkr7840_reset_nohoming(session), 0); // unloads it
    machine->startLog();
    double value = 0;
    for (auto move : {tkr7840_seekRadius, tkr7840_seekSkewAngle, tkr7840_XPosition, tkr7840_YPosition})
        EXPECT_EQ(move(session, 0.022), status(0xBFFC0D36));
    for (auto query : {tkr7840_seekRadius_Q, tkr7840_seekSkewAngle_Q, tkr7840_XPosition_Q, tkr7840_YPosition_Q})
        EXPECT_EQ(query(session, &value), status(0xBFFC0D36));
    EXPECT_EQ(tkr7840_seekTrack(session, 0), status(0xBFFC0D36));
    EXPECT_EQ(tkr7840_cal(session, 0, 10, 10, 0, 0, -10), status(0xBFFC0D36));
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_EQ(tkr7840_XYPosition(session, 0.01, 0), 0);
}

TEST_F(Seek, AMoveThatBreaksOffIsMeasured) {
    ASSERT_EQ(tkr7840_seekPosition(session, 0.04, -3.5, 1), 0);
    EXPECT_EQ(tkr7840_seekPosition(session, 0.03, 90, 1), status(0xBFFC0D70)); // refused, so nothing has moved
    EXPECT_EQ(read(tkr7840_seekRadius_Q), 0.04);

    machine->missTargetBy(1000);
    EXPECT_EQ(tkr7840_seekTrack(session, 1000000), status(0xBFFC0D63));
    EXPECT_EQ(read(tkr7840_seekTrack_Q), -1);
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.03, 0.0002);
    machine->missTargetBy(0);
    EXPECT_EQ(tkr7840_seekTrack(session, 1000000), 0); // moves again
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.03, 1e-7);
}

TEST_F(Seek, AHeadThatMovedOtherwiseIsMeasured) {
    const std::function<std::int32_t()> moves[] = {
        [&] { return tkr7840_jogX(session, 20000); },
        [&] { return tkr7840_XYPosition(session, 0.05, 0.001); },
        [&] { return tkr7840_sendCommand(session, "P101=16P103=2"); },
        [&] { return tkr7840_moveHeadToMediaLoadPosition(session); },
    };
    for (const auto& move : moves) {
        ASSERT_EQ(tkr7840_seekPosition(session, 0.04, -3.5, 1), 0);
        EXPECT_EQ(move(), 0);
        EXPECT_DOUBLE_EQ(read(tkr7840_seekRadius_Q), std::hypot(read(tkr7840_XPosition_Q), read(tkr7840_YPosition_Q)));
    }
    ASSERT_EQ(tkr7840_seekPosition(session, 0.04, -3.5, 1), 0);
    machine->missTargetBy(1000);
    EXPECT_EQ(tkr7840_homePosition(session), status(0xBFFC0D63));
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.021, 0.0002);
}

TEST_F(Seek, ADataAreaMayBeginAtTheHub) {
    ASSERT_EQ(tkr7840_seekingParam(session, 0.0125, 0.03, 1000000, 3.5e-8, 0), 0);
    EXPECT_EQ(tkr7840_seekTrack(session, 1000000), 0);
    EXPECT_NEAR(read(tkr7840_seekRadius_Q), 0.0125, 1e-7);
}

TEST_F(Seek, NothingIsInReachBeforeAReset) {
    tkr7840_close(session);
    ASSERT_EQ(tkr7840_init(test::kLine, 0, 0, &session), 0);
    selectCassette();
    ASSERT_EQ(tkr7840_diskSizeLimitation(session, 0), 0);
    EXPECT_EQ(tkr7840_seekPosition(session, 0.04, 0, 1), status(0xBFFC0D70));
    double unused = 0;
    ASSERT_EQ(tkr7840_diskSize_Q(session, &unused, &unused, &unused, &unused, &unused), 0);
    EXPECT_EQ(tkr7840_seekTrack(session, 0), status(0xBFFC0D70)); // the drive is not known
}

TEST_F(Seek, AFailedResetLeavesNoHeadMoves) {
    machine->fail(rig::Fault::timeOut, "P900=9");
    EXPECT_EQ(tkr7840_reset(session), status(0xBFFC0D30));
    machine->startLog();
    EXPECT_EQ(tkr7840_seekTrack(session, 0), status(0xBFFC0D36)); // the stage is not where it says
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Seek, ThreePointsOnACircleGiveTheSpindleCentre) {
    // Type 14 on face 1 adds the head's offset in X, 0.009 m, and takes off the one in Y, 0.
    ASSERT_EQ(tkr7840_cal(session, 1000, 2000 + 500, 1000 + 500, 2000, 1000, 2000 - 500), 0);
    double x = 0, y = 0;
    ASSERT_EQ(tkr7840_calData_Q(session, &x, &y), 0);
    EXPECT_NEAR(x, 1000 + 90000, 1e-6);
    EXPECT_NEAR(y, 2000, 1e-6);

    EXPECT_EQ(tkr7840_cal(session, 0, 0, 1, 1, 2, 2), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_cal(session, 5, 5, 5, 5, 5, 5), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_cal(session, 1e200, 0, 0, 1e200, -1e200, 1), status(0xBFFC0D70));
    EXPECT_EQ(tkr7840_calData_Q(session, &x, &y), 0);
    EXPECT_NEAR(x, 1000 + 90000, 1e-6);
}

} // namespace
