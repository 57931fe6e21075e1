#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

namespace {

using namespace spinstand;
using test::statusThrownBy;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

class Heads : public test::SpinstandTest {};

constexpr char kTiltLoader[] = "M56=0";

TEST_F(Heads, LoadAndUnload) {
    open("k", "", false);
    control->reset(true);
    machine->startLog();
    control->headLoad(false);
    EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 0);
    control->headLoad(true);
    EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 1);
    EXPECT_EQ(sent(), (Lines{"M4=0", "M4=1"}));

    machine->set("M55", 1); // the unloaded sensor sticks
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->headLoad(true); }), kHeadLoad);
    EXPECT_EQ(sent(), (Lines{"M4=1", "M4=0"}));
    machine->set("M11", 1);
    EXPECT_EQ(statusThrownBy([&] { control->headLoad(true); }), kInterlock);
}

TEST_F(Heads, SettleOnlyAfterARealLoad) {
    using platform::Clock;
    using namespace std::chrono_literals;
    open("k");
    control->headLoad(true);
    control->settlingTime(kSettleHead, 60);
    control->headLoad(true);
    const auto start = Clock::now();
    control->wai();
    EXPECT_LT(Clock::now() - start, 50s);

    control->settlingTime(kSettleHead, 20);
    control->headLoad(false);
    control->headLoad(true);
    const auto loaded = Clock::now();
    control->wai();
    EXPECT_GE(Clock::now() - loaded, 10s);
}

TEST_F(Heads, TheTiltLoaderIsAChoiceWhereItIsFitted) {
    open("k");
    EXPECT_EQ(control->tiltLoadSupport_Q(), 0);
    EXPECT_EQ(statusThrownBy([&] { control->headLoaderSelect(1); }), kInvalidParameter);
    EXPECT_EQ(control->headLoaderSelect_Q(), 0);

    open("k", kTiltLoader);
    EXPECT_EQ(control->tiltLoadSupport_Q(), 1);
    control->headLoaderSelect(1);
    EXPECT_EQ(control->headLoaderSelect_Q(), 1);
    EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 1);
    control->headLoad(false);
    EXPECT_EQ(ask<std::int16_t>(&CControl::headLoad_Q), 0);
    EXPECT_EQ(sent(), (Lines{"M44=1", "M45=0"}));
    machine->set("M57", 0);
    EXPECT_EQ(statusThrownBy([&] { ask<std::int16_t>(&CControl::headLoad_Q); }), kTilt);
    EXPECT_EQ(statusThrownBy([&] { control->headLoaderSelect(2); }), kInvalidParameter);
}

TEST_F(Heads, RampMovesOnlyWhenItMust) {
    open("k");
    control->rampIn(true);
    EXPECT_EQ(control->rampIn_Q(), 1);
    control->rampIn(true);
    EXPECT_EQ(sent(), (Lines{"M44=1", "M45=0"}));
    machine->set("M45", 1);
    EXPECT_EQ(statusThrownBy([&] { control->rampIn_Q(); }), kRamp);

    open("k", kTiltLoader);
    EXPECT_EQ(statusThrownBy([&] { control->rampIn(true); }), kRamp);
    EXPECT_EQ(statusThrownBy([&] { control->rampIn_Q(); }), kRamp);
    EXPECT_THAT(sent(), IsEmpty());
}

TEST_F(Heads, TheFaceComesFromTwoSensors) {
    open("k");
    const struct {
        int m50, m51;
        Status status;
        std::int16_t face;
    } cases[] = {{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, kCassetteNotFound, -1}, {1, 1, kHeadLoaderNotFound, -1}};
    for (const auto& row : cases) {
        machine->set("M50", row.m50);
        machine->set("M51", row.m51);
        std::int16_t face = -1;
        EXPECT_EQ(statusThrownBy([&] { control->headFaceDir_Q(&face); }), row.status);
        EXPECT_EQ(face, row.face);
    }
}

TEST_F(Heads, LoadPositionsBelongToTheFaceAndNeedTheirChecksums) {
    open("k");
    control->moveHeadToMediaLoadPosition();
    EXPECT_EQ(sent(), (Lines{"P101=5.000000", "P103=10.000000", "P11=0", "P100=0", "&1B2R", "P30=0", "P10=0"}));

    control->rampLoadPosition(-1000, 2000); // not stored yet
    EXPECT_EQ(machine->value("P667"), -1000);
    EXPECT_EQ(machine->value("P767"), 2000);
    EXPECT_EQ(control->ramploadSupport_Q(), 0);
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->moveHeadToRampLoadPosition(); }), kChecksum);
    EXPECT_THAT(sent(), IsEmpty());

    control->storeRamploadData();
    EXPECT_EQ(sent(), (Lines{"P671=49001", "P771=36465", "SAVE"})); // 1 - 1000 + 50000, and 1 + 2000 + 100000 - 65536
    EXPECT_EQ(control->ramploadSupport_Q(), 1);
    control->moveHeadToRampLoadPosition();
    EXPECT_EQ(control->rampIn_Q(), 1);
    std::int32_t x = 0;
    std::int32_t y = 0;
    control->rampLoadPosition_Q(&x, &y);
    EXPECT_EQ(std::pair(x, y), std::pair(-1000, 2000));
}

TEST_F(Heads, RampSupportWithoutACassetteAsksBothFaces) {
    open("k");
    machine->set("M50", 0);
    for (auto [face1, face0, support] : {std::tuple(0, 0, 0), {0, 1, 1}, {1, 0, 1}}) {
        machine->set("P671", face1 ? 50001 : 0);
        machine->set("P670", face0 ? 50001 : 0);
        EXPECT_EQ(control->ramploadSupport_Q(), support);
    }
    machine->set("M50", 1);
    machine->set("M51", 1);
    EXPECT_EQ(statusThrownBy([&] { control->ramploadSupport_Q(); }), kHeadLoaderNotFound);
    machine->set("M56", 0);
    EXPECT_EQ(control->ramploadSupport_Q(), 0);
}

TEST_F(Heads, TtlLines) {
    open("k");
    machine->set("M53", 1);
    std::int32_t level = -1;
    control->ttlInput_Q(5, &level);
    EXPECT_EQ(level, 1);
    control->ttlOutput(15, 1);
    control->ttlOutput(16, 0);
    EXPECT_EQ(sent(), (Lines{"M40=1", "M41=0"}));
    control->ttlOutput_Q(15, &level);
    EXPECT_EQ(level, 1);
    EXPECT_EQ(statusThrownBy([&] { control->ttlOutput(14, 1); }), kPinNotAvailable);
    EXPECT_EQ(statusThrownBy([&] { control->ttlOutput(15, 2); }), kInvalidParameter);
    EXPECT_EQ(statusThrownBy([&] { control->ttlInput_Q(15, &level); }), kPinNotAvailable);
}

TEST_F(Heads, ALoaderThatDidNotMoveIsAFailureAndTheStageWaits) {
    open("k");
    machine->fail(rig::Fault::refuse, "M44=");
    EXPECT_EQ(statusThrownBy([&] { control->moveHeadToRampLoadPosition(); }), kRamp);
    EXPECT_THAT(machine->log("&1B"), IsEmpty());

    open("k", kTiltLoader);
    control->headLoaderSelect(1);
    machine->fail(rig::Fault::refuse, "M44=");
    EXPECT_EQ(statusThrownBy([&] { control->headLoad(false); }), kTilt);
}

} // namespace
