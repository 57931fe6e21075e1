#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

namespace {

using namespace spinstand;
using test::statusThrownBy;
using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

class Spindle : public test::SpinstandTest {};

TEST_F(Spindle, RunsAtTheWantedSpeedAndStops) {
    for (const char* type : {"k", "h", "n", "g"}) {
        SCOPED_TRACE(type);
        open(type);
        control->RPM(5400);
        control->spindleDirection(true);
        control->spindleMotor(true);
        EXPECT_EQ(sent(), (Lines{"P4=5400.000000", "P3=1", "M2=1", "P2=1"})); // clamped before it turns
        EXPECT_NEAR(ask<double>(&CControl::RPM_Q), 5400, 54);
        EXPECT_EQ(ask<std::int16_t>(&CControl::spindleMotor_Q), 1);
        EXPECT_EQ(ask<std::int16_t>(&CControl::spindleDirection_Q), 1);
        control->RPM(7200);
        EXPECT_NEAR(ask<double>(&CControl::RPM_Q), 7200, 72);

        machine->startLog();
        control->diskClamp(false, false);
        EXPECT_THAT(sent(), IsEmpty()) << "a turning disk stays clamped";
        control->unclampOnStop(true);
        control->spindleMotor(false);
        EXPECT_EQ(sent(), (Lines{"P2=0", "M2=0"}));
        EXPECT_LT(ask<double>(&CControl::RPM_Q), 10);
    }
}

TEST_F(Spindle, TurnsOnlyWhenHomedButCanAlwaysBeStopped) {
    open("k", "", false);
    control->spindleMotor(true);
    EXPECT_THAT(machine->log("P2="), IsEmpty());

    machine->set("I522", 100);
    control->sendCommand("#5J+");
    platform::sleepFor(std::chrono::seconds(1));
    machine->startLog();
    control->spindleMotor(false);
    EXPECT_EQ(sent(), (Lines{"#5J/", "#5K"}));
}

TEST_F(Spindle, StopsForAReset) {
    for (const char* type : {"k", "h", "n", "g"}) {
        for (bool homing : {true, false}) {
            SCOPED_TRACE(type);
            open(type);
            control->spindleMotor(true);
            EXPECT_EQ(statusThrownBy([&] { control->reset(homing); }), 0);
            EXPECT_EQ(ask<std::int16_t>(&CControl::spindleMotor_Q), 0);
            EXPECT_EQ(machine->value("M2"), 0); // and the disk is free
        }
    }
}

TEST_F(Spindle, WorksAgainWhenAResetFollowsAnInterlock) {
    for (const char* type : {"k", "h"}) {
        SCOPED_TRACE(type);
        open(type);
        control->spindleMotor(true);
        machine->set("M11", 1);
        while (ask<double>(&CControl::RPM_Q) > 0)
            platform::sleepFor(std::chrono::milliseconds(100));
        EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), kInterlock);
        machine->set("M11", 0);
        EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), 0);
        EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), 0);
    }
}

TEST_F(Spindle, NeedsAClosedShroudADiskAndAir) {
    open("k");
    machine->set("M13", 0);
    EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kShroudOpen);
    EXPECT_EQ(ask<std::int16_t>(&CControl::spindleShroud_Q), 0);
    machine->set("M13", 1);

    control->diskClamp(false, false);
    machine->set("M12", 0);
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kMissingMedia);
    EXPECT_EQ(sent(), Lines{"M2=1"});
    EXPECT_EQ(statusThrownBy([&] { control->diskClamp(true, true); }), 0); // ends released
    EXPECT_EQ(machine->value("M2"), 0);
    machine->release("M12");

    control->spindleMotor(true);
    machine->set("M11", 1);
    EXPECT_EQ(statusThrownBy([&] { control->RPM(2000); }), kInterlock);
    machine->set("M11", 0);
    EXPECT_EQ(ask<std::int16_t>(&CControl::interlock_Q), 1); // the controller remembers it in P2
}

TEST_F(Spindle, ASpeedThatIsNeverReached) {
    open("k");
    control->timeOutSpindle(2000.7);
    EXPECT_EQ(ask<double>(&CControl::timeOutSpindle_Q), 2000);
    control->diskClamp(true, false);
    machine->set("M574", 0);
    EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kTimeout);
}

TEST_F(Spindle, TheAccelerationFitsTheType) {
    const struct {
        const char* type;
        double min, max, refused; // rpm/s
        Lines lines;              // for 5000 rpm/s, or 2000 where that is too much
    } cases[] = {
        {"k", 0.02 / 2048 * 6e7, 0.375 / 2048 * 6e7, 0.0199 / 2048 * 6e7, {"I517=0.170667", "I519=0.170667"}},
        {"h", 1465, 7500, 1464, {"I317=0.341333", "I319=0.341333", "P5=5000.000000"}},
        {"n", 1465, 6006, 6007, {"I317=0.341333", "I319=0.341333", "P5=5000.000000"}},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.type);
        open(row.type);
        double min = 0;
        double max = 0;
        control->spindleAccelRange_Q(&min, &max);
        EXPECT_EQ(min, row.min);
        EXPECT_EQ(max, row.max);
        EXPECT_EQ(statusThrownBy([&] { control->spindleAccel(row.refused); }), kInvalidParameter);
        control->spindleAccel(5000);
        EXPECT_EQ(sent(), row.lines);
        EXPECT_EQ(ask<double>(&CControl::spindleAccel_Q), 5000);
        EXPECT_EQ(statusThrownBy([&] { control->spindleAccel(max); }), 0); // also where the range was rounded up
    }
}

TEST_F(Spindle, ControllerValuesThatMakeNoSense) {
    open("k", "I10=0");
    EXPECT_EQ(ask<double>(&CControl::RPM_Q), 0);
    machine->set("M524", 0);
    EXPECT_EQ(statusThrownBy([&] { control->spindleAccel(5000); }), kInvalidAnswer);
    EXPECT_EQ(statusThrownBy([&] { ask<double>(&CControl::spindleAccel_Q); }), kInvalidAnswer);
    machine->set("P2", -1);
    EXPECT_EQ(statusThrownBy([&] { ask<std::int16_t>(&CControl::spindleMotor_Q); }), kInvalidAnswer);
    open("h", "P2=-1", false);
    machine->set("P2", -1);
    EXPECT_EQ(ask<std::int16_t>(&CControl::spindleMotor_Q), 0); // this type says why it stands still

    bench("k", "M524=0");
    EXPECT_EQ(get("k"), kInvalidAnswer);
}

TEST_F(Spindle, StatusBitsAreTakenOnce) {
    open("h");
    machine->set("P857", 0x1A);
    EXPECT_EQ(ask<std::int32_t>(&CControl::spinstandStatus_Q), 0xA);
    EXPECT_EQ(ask<std::int32_t>(&CControl::spinstandStatus_Q), 0);
}

TEST_F(Spindle, AStartThatFailedFailsAgainWhileTheDiskStandsStill) {
    open("k");
    control->timeOutSpindle(1000);
    machine->set("M574", 0); // the speed that the controller sees
    EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kTimeout);
    EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kTimeout);
    machine->release("M574");
    control->timeOutSpindle(40000);
    control->spindleMotor(true);
    machine->startLog();
    control->spindleMotor(true);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Spindle, AStartFromStandstillThatFailsSwitchesOffAgain) {
    for (const char* type : {"k", "h"}) {
        open(type);
        control->RPM(15000);
        control->timeOutSpindle(20000);
        machine->setAfter("P2=1", "M13", 0); // the shroud is opened while the disk runs up
        EXPECT_EQ(statusThrownBy([&] { control->spindleMotor(true); }), kShroudOpen);
        EXPECT_EQ(ask<std::int16_t>(&CControl::spindleMotor_Q), 0) << type;
    }
}

TEST_F(Spindle, TurnsAtTheSpeedThatItTellsAfterALostLine) {
    open("k");
    control->spindleMotor(true);
    machine->fail(rig::Fault::lost, "P4=");
    EXPECT_EQ(statusThrownBy([&] { control->RPM(15000); }), kCommunication);
    EXPECT_EQ(machine->value("P4"), ask<double>(&CControl::TargetRPM_Q));

    control->RPM(15000);
    machine->fail(rig::Fault::refuse, "P4=", 2);
    EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), kInvalidAnswer);
    control->spindleMotor(true);
    EXPECT_EQ(machine->value("P4"), ask<double>(&CControl::TargetRPM_Q));
}

TEST_F(Spindle, TheClampStaysShutWhileTheSpeedIsInDoubt) {
    open("k");
    control->RPM(7200);
    control->spindleMotor(true);
    machine->damageAnswers("M574", 1);
    control->diskClamp(false, false); // asked once more, the controller tells the speed
    machine->damageAnswers("M574", 2);
    EXPECT_EQ(statusThrownBy([&] { control->diskClamp(false, false); }), kInvalidAnswer);
    EXPECT_EQ(machine->value("M2"), 1);

    open("k", "I10=0", false);
    control->diskClamp(true, false);
    machine->set("M574", 500);
    EXPECT_EQ(statusThrownBy([&] { control->diskClamp(false, false); }), kInvalidAnswer);
    EXPECT_EQ(machine->value("M2"), 1);
}

} // namespace
