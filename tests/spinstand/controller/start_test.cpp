#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

namespace {

using namespace spinstand;
using test::statusThrownBy;
using testing::ElementsAre;

class Start : public test::SpinstandTest {};

TEST_F(Start, EachLibraryServesItsOwnTypeOnly) {
    const std::string types[] = {"k", "h", "n", "g"};
    for (const std::string& spinstand : types) {
        bench(spinstand);
        const char* foreignMode = spinstand == "k" || spinstand == "g" ? "I5=3" : "I5=2";
        machine->fail(rig::Fault::refuse, foreignMode, rig::Instrument::kAlways);
        for (const std::string& library : types) {
            SCOPED_TRACE("k7840" + library + " on type " + spinstand);
            EXPECT_EQ(get(library), library == spinstand ? 0 : kLibraryMismatch);
            EXPECT_EQ(control != nullptr, library == spinstand);
        }
    }
}

TEST_F(Start, StopsTheSpindleAndStartsTheControllerAnew) {
    bench("k");
    machine->startLog();
    ASSERT_EQ(get("k"), 0);
    EXPECT_THAT(sent(), ElementsAre("I3=2", "I5=2", "I9=0", "M99=0",                         //
                                    "I3=2", "I5=2", "I9=0", "M99=0", "M4=0", "M2=1", "#5J/", //
                                    "$$$", "I3=2",                                           //
                                    "I3=2", "I5=2", "I9=0", "M99=0", "P104=400.000000", "P105=50.000000", "M957=0"));
}

TEST_F(Start, TellsWhoItIs) {
    const struct {
        const char* type;
        const char* library;
        std::int16_t code;
        std::size_t questions;
    } cases[] = {{"k", "K.01.00", 14, 4}, {"g", "G.01.00", 13, 4}, {"h", "H.01.00", 17, 4}, {"n", "N.01.00", 18, 0}};
    for (const auto& row : cases) {
        open(row.type, "", false);
        char library[256] = "";
        char firmware[256] = "";
        char extra[256] = "x";
        control->idn_Q(library, firmware, extra);
        EXPECT_STREQ(library, row.library);
        EXPECT_STREQ(firmware, "C.01.00.01");
        EXPECT_STREQ(extra, "");
        EXPECT_EQ(machine->log().size(), row.questions);
        EXPECT_EQ(ask<std::int16_t>(&CControl::spinstandType_Q), row.code);
    }
}

TEST_F(Start, OnlyAHomingResetAsksForTheRightFirmware) {
    open("k", "P899=3", false); // D.01.00.01
    EXPECT_EQ(statusThrownBy([&] { control->reset(false); }), 0);
    EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), kFirmwareRevision);
    open("n", "P899=3", false);
    EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), 0);
}

TEST_F(Start, WithoutALineOrAStoppedSpindle) {
    environment_.bench("GPIB0::7::INSTR 611");
    EXPECT_EQ(get("k"), kResourceNotFound);
    EXPECT_EQ(control, nullptr);
    bench("k");
    machine->set("M574", 1e6); // turns for ever
    EXPECT_EQ(get("k"), kTimeout);
    EXPECT_EQ(control, nullptr);
}

TEST_F(Start, AHomingResetWorksOnEveryType) {
    for (const char* type : {"k", "h", "n", "g"}) {
        SCOPED_TRACE(type);
        open(type, "", false);
        control->reset(true);
        EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 1);
        EXPECT_EQ(ask<std::int16_t>(&CControl::diskClamp_Q), 0);
        release();
    }
}

TEST_F(Start, ACloseThatFailsLeavesTheMachineAsSafeAsItCan) {
    const struct {
        const char* why;
        const char* refused; // command
        int times;
        const char* variable; // that reads `value`
        double value;
        Status status;
        bool turnsOn;
    } cases[] = {
        {"the unload works the second time", "M4=0", 2, "M50", 1, 0, false},
        {"the stop works the second time", "P2=0", 1, "M50", 1, 0, false},
        {"the head stays on the disk", "none", 1, "M54", 1, kHeadLoad, true},
        {"the spindle does not stop", "P2=0", 2, "M50", 1, kTimeout, true},
        {"no cassette, so the ramp can't move", "none", 1, "M50", 0, kCassetteNotFound, false},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.why);
        open("k");
        control->spindleMotor(true);
        control->XYCounter(200000, 0, kBothAxes);
        control->headLoad(true);
        control->timeOutSpindle(5000);
        machine->fail(rig::Fault::refuse, row.refused, row.times);
        machine->set(row.variable, row.value);
        EXPECT_EQ(statusThrownBy([&] { control->close(true); }), row.status);
        EXPECT_EQ(machine->value("P2"), row.turnsOn);
        EXPECT_EQ(machine->value("M2"), row.turnsOn) << "the clamp";
        EXPECT_EQ(machine->value("M15") + machine->value("M16"), 0) << "the locks";
        machine->release(row.variable);
    }
}

} // namespace
