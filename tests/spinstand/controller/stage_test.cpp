// Moves of the stage: what the controller is told, in which order, and what happens when it does not get there.
#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using namespace spinstand;
using test::statusThrownBy;
using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

class Stage : public test::SpinstandTest {
protected:
    std::pair<double, double> position() {
        double x = NAN;
        double y = NAN;
        control->XYCounter_Q(&x, &y);
        return {x, y};
    }
};

TEST_F(Stage, MovesEachTypeByItsOwnVariables) {
    const struct {
        const char* type;
        double x, y; // counts
        Lines lines;
    } cases[] = {
        {"k", 600000, -20000, {"P101=50.000000", "P103=-2.000000", "P11=0", "P100=0", "&1B2R"}},
        {"g", 600000, 700000, {"P103=50.000000", "P101=70.000000", "P11=0", "P100=0", "&1B2R"}},
        {"h", -1000, 20000, {"P101=0.000000", "P102=2.000000", "P801=0", "P800=0", "&1B3R"}},
        {"n", 20000, 1000001, {"P101=2.000000", "P102=100.000000", "P801=0", "P800=0", "&1B3R"}},
    };
    for (const auto& [type, x, y, lines] : cases) {
        SCOPED_TRACE(type);
        open(type);
        control->stageLimitation(false);
        control->XYCounter(x, y, kBothAxes);
        EXPECT_EQ(sent(), lines);
    }
}

TEST_F(Stage, TellsTheProgramWhichAxisGoesFirst) {
    open("k");
    const char* const orders[] = {"P11=0", "P11=2", "P11=1", "P11=4", "P11=3"};
    for (std::int32_t mode = kBothAxes; mode <= kYThenX; ++mode) {
        machine->startLog();
        control->XYCounter(1000 * mode, 0, mode);
        EXPECT_EQ(machine->log("P11="), Lines{orders[mode]});
    }
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(0, 0, 5); }), kInvalidParameter);
    EXPECT_THAT(machine->log(), IsEmpty());
}

TEST_F(Stage, HeadPositionsFollowTheSpindleCentreAndTheFace) {
    const struct {
        const char* type;
        std::int16_t face;
        double x, y; // counts for a head at (0.001, 0.002)
    } cases[] = {
        {"k", 1, 390000, -20000}, {"k", 0, 390000, 20000},  {"g", 1, 390000, -20000},
        {"h", 1, 890000, 520000}, {"h", 0, 890000, 480000},
    };
    for (const auto& [type, face, x, y] : cases) {
        SCOPED_TRACE(std::string(type) + std::to_string(face));
        open(type);
        control->driveFace(face);
        control->XYPosition(0.001, 0.002, kBothAxes);
        EXPECT_EQ(position(), std::pair(x, y));
        double headX = 0;
        double headY = 0;
        control->XYPosition_Q(&headX, &headY);
        EXPECT_NEAR(headX, 0.001, 1e-12);
        EXPECT_NEAR(headY, 0.002, 1e-12);
    }
}

TEST_F(Stage, RefusesWhatLiesOutsideTheLimits) {
    open("k");
    control->stageLimitPos(-1000, 200000, -30000, 30000);
    machine->startLog();
    for (auto [x, y] : {std::pair(200001.0, 0.0), {0.0, -30001.0}, {NAN, 0.0}, {0.0, INFINITY}})
        EXPECT_NE(statusThrownBy([&] { control->XYCounter(x, y, kBothAxes); }), 0);
    EXPECT_THAT(sent(), IsEmpty());
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(200000, -30000, kBothAxes); }), 0);
}

TEST_F(Stage, ASecondMoveToTheSamePlaceOnlyChecks) {
    open("k");
    control->XYCounter(5000, 6000, kBothAxes);
    machine->startLog();
    control->XYCounter(5000.4, 6000, kBothAxes);
    EXPECT_EQ(sent(), Lines{"P11=0"});
    EXPECT_THAT(machine->log("M130"), testing::SizeIs(1));
}

TEST_F(Stage, NeverTakesAnOldTargetForTheTruth) {
    open("k");
    control->XYCounter(50000, 60000, kBothAxes);
    control->reset(false);
    control->XYCounter(0, 0, kBothAxes); // 0 is where a stage that nobody moved would be
    EXPECT_EQ(position(), std::pair(0.0, 0.0));

    control->sendCommand("P101=7P103=0P100=0");
    control->sendCommand("&1B2R");
    while (machine->value("P100") != 1)
        platform::sleepFor(std::chrono::milliseconds(10));
    control->jogX(-1000);
    control->jogY(500);
    EXPECT_EQ(position(), std::pair(69000.0, 500.0));
}

TEST_F(Stage, RepeatsAMoveThatFailed) {
    open("k");
    machine->missTargetBy(100);
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), kTooManyRetries);
    EXPECT_THAT(machine->log("&1B2R"), testing::SizeIs(5));
    EXPECT_THAT(machine->log("P10="), ElementsAre("P10=0P30=0\n"));

    machine->missTargetBy(0);
    control->XYCounter(5000, 6000, kBothAxes);
    EXPECT_EQ(position(), std::pair(5000.0, 6000.0));
}

TEST_F(Stage, TypeHTriesOnceMore) {
    open("h");
    machine->missTargetBy(100);
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), kTooManyRetries);
    EXPECT_THAT(machine->log("&1B3R"), testing::SizeIs(6));
}

TEST_F(Stage, StopsForTheFirstReasonNotToMove) {
    open("k");
    const struct {
        const char* sensor;
        Status status;
    } reasons[] = {{"M543", kAmplifierFault}, {"M318", kEncoderFault}, {"M130", kOutOfLimit}, {"M11", kInterlock}};
    for (const auto& [sensor, status] : reasons) { // each one comes before those that are there already
        machine->set(sensor, 1);
        EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), status);
    }
    EXPECT_THAT(machine->log("&1B2R"), IsEmpty());
    machine->set("M11", 2);
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), kInvalidAnswer);
}

TEST_F(Stage, AProgramThatNeverEnds) {
    open("k");
    machine->fail(rig::Fault::refuse, "&1B2R", rig::Instrument::kAlways);
    EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), kMotionProgram);
    EXPECT_THAT(machine->log("P10="), ElementsAre("P10=0P30=0\n"));
}

TEST_F(Stage, VelocitiesThatWouldMeanAnEndlessWaitAreRefused) {
    open("k");
    EXPECT_EQ(ask<double>(&CControl::timeOutXYStage_Q), 10000);
    control->stageVelocity(0.0004);
    control->XYCounter(100010, 0, kBothAxes);
    EXPECT_NEAR(ask<double>(&CControl::timeOutXYStage_Q), 750200, 1); // 2 * (0.15 / 0.0004 + 0.1)
    for (double velocity : {0.0, -0.1, 1e-6}) {
        control->stageVelocity(velocity);
        EXPECT_EQ(statusThrownBy([&] { control->XYCounter(5000, 6000, kBothAxes); }), kInvalidAnswer) << velocity;
    }
}

TEST_F(Stage, LocksEachAxisInItsOrder) {
    const struct {
        const char* type;
        bool lock;
        std::int32_t mode;
        Lines lines;
    } cases[] = {
        {"k", false, kBothAxes, {"P10=1P30=1\n"}},
        {"k", true, kXAxis, {"P10=0"}},
        {"k", true, kYAxis, {"P30=0"}},
        {"k", false, kXThenY, {"P10=1", "P30=1"}},
        {"k", true, kYThenX, {"P30=0", "P10=0"}},
        {"g", false, kBothAxes, {"P30=1P10=1\n"}},
        {"g", true, kXAxis, {"P30=0"}},
        {"g", true, kYThenX, {"P10=0", "P30=0"}},
        {"h", true, kXThenY, {"P11=0", "P10=0"}},
        {"h", false, kYAxis, {"P10=1"}},
        {"k", true, 5, {}},
        {"h", true, -1, {}},
    };
    std::string type;
    for (const auto& row : cases) {
        SCOPED_TRACE(std::string(row.type) + " mode " + std::to_string(row.mode));
        if (type != row.type) open(type = row.type, "", false);
        machine->startLog();
        const bool isValid = !row.lines.empty();
        EXPECT_EQ(statusThrownBy([&] { control->stageLock(row.lock, row.mode); }), isValid ? 0 : kInvalidParameter);
        EXPECT_EQ(sent(), row.lines);
        std::int16_t locked = -1;
        if (isValid) control->stageLock_Q(&locked, row.mode);
        EXPECT_EQ(locked, isValid ? row.lock : -1);
    }
}

TEST_F(Stage, ALockThatSticks) {
    open("k", "", false);
    control->stageLock(false, kXAxis);
    std::int16_t locked = -1;
    control->stageLock_Q(&locked, kBothAxes);
    EXPECT_EQ(locked, 2);

    machine->set("M15", 1);
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->stageLock(true, kBothAxes); }), kTimeout);
    EXPECT_EQ(sent(), (Lines{"P10=0P30=0\n", "M5=0", "M6=0"}));
}

TEST_F(Stage, HomingThatNeverEnds) {
    open("k", "", false);
    machine->fail(rig::Fault::refuse, "P900=9", rig::Instrument::kAlways);
    EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), kTimeout);
    const Lines lines = sent();
    EXPECT_EQ(Lines(lines.end() - 3, lines.end()), (Lines{"P1=1", "P900=0", "P10=0P30=0\n"}));
}

TEST_F(Stage, AResetThatFailsLeavesItLockedAndAtRest) {
    const auto expectLocked = [&](const std::string& why) {
        EXPECT_NE(statusThrownBy([&] { control->reset(true); }), 0) << why;
        EXPECT_EQ(ask<double>(&CControl::RPM_Q) + machine->value("P900"), 0) << why;
        EXPECT_EQ(machine->value("M15") + machine->value("M16"), 0) << why;
    };
    for (const char* type : {"k", "h"}) {
        open(type, "", false);
        for (const char* line : {"P900=9", "P101=", "M2=0"}) {
            machine->fail(rig::Fault::lost, line);
            expectLocked(line);
        }
        machine->set("M54", 0);
        expectLocked("the loader sticks");
    }
}

TEST_F(Stage, EachAxisIsLockedWhateverBecomesOfTheLineBefore) {
    for (const auto& [type, line] : {std::pair("k", "P30=0"), {"h", "P11=0"}}) {
        open(type);
        machine->fail(rig::Fault::lost, line);
        EXPECT_EQ(statusThrownBy([&] { control->stageLock(true, kYThenX); }), kCommunication);
        EXPECT_EQ(machine->value("P10"), 0) << type;
    }
}

TEST_F(Stage, SettlesAfterAMove) {
    using platform::Clock;
    using namespace std::chrono_literals;
    open("k");
    control->wai();
    control->settlingTime(kSettleStage, 20);
    EXPECT_EQ(statusThrownBy([&] { control->settlingTime(3, 1); }), kInvalidParameter);
    control->XYCounter(1000, 0, kBothAxes);
    const auto moved = Clock::now();
    control->wai();
    EXPECT_GE(Clock::now() - moved, 10s);
}

TEST_F(Stage, KeepsItsSettings) {
    open("g");
    control->XBand(20);
    control->YBand(30);
    control->homePosDef(1000, 2000);
    EXPECT_EQ(sent(), (Lines{"I328=320.000000", "I128=160.000000", "I328=320.000000", "I128=480.000000",
                             "M315=1000.000000", "M115=2000.000000"}));
    EXPECT_EQ(ask<double>(&CControl::XBand_Q), 20);
    EXPECT_EQ(ask<double>(&CControl::YBand_Q), 30);
    control->stageAccelTime(0.2);
    EXPECT_DOUBLE_EQ(ask<double>(&CControl::stageAccelTime_Q), 0.2);
    EXPECT_EQ(machine->value("P105"), 100);
}

TEST_F(Stage, NothingMovesWhenTheControllerRefusedATargetOrTheOrder) {
    for (const char* refused : {"P101=", "P103=", "P11="}) {
        SCOPED_TRACE(refused);
        open("k");
        const auto before = position();
        machine->fail(rig::Fault::refuse, refused);
        EXPECT_EQ(statusThrownBy([&] { control->XYCounter(200000, 300000, kYThenX); }), kInvalidAnswer);
        EXPECT_THAT(machine->log("&1B"), IsEmpty());
        EXPECT_EQ(position(), before);
        control->XYCounter(200000, 300000, kYThenX);
        EXPECT_EQ(position(), std::pair(200000.0, 300000.0));
    }
}

TEST_F(Stage, AFaultOnTheWayLeavesItLocked) {
    for (auto [flag, status] : {std::pair{"M11", kInterlock}, {"M130", kOutOfLimit}, {"M343", kAmplifierFault}}) {
        SCOPED_TRACE(flag);
        open("k");
        const auto before = position();
        machine->setAfter("&1B", flag, 1);
        EXPECT_EQ(statusThrownBy([&] { control->XYCounter(200000, 300000, kBothAxes); }), status);
        EXPECT_EQ(machine->value("M15") + machine->value("M16"), 0);
        EXPECT_EQ(position(), before);
        machine->set(flag, 0);
    }
}

} // namespace
