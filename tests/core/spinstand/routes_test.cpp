// What a user of the core sees of the drive, the same on every route to a spinstand: the real drivers on the simulated
// bench. Another route or spinstand joins with a row in kRoutes.
#include "platform/component/classes.h"
#include "rig/k7849.h"
#include "rig/motion/motion_controller.h"
#include "tests/core/facade/fixture.h"
#include "tests/support/bench.h"
#include "vsputil.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <thread>

using test::Core;
using test::kHeadInterface;
using test::kSpinstand;

namespace {

using test::kHeadInterface, test::kSpinstand;

struct Stop {
    std::int32_t track;
    double radius;
};

/// What a spinstand has after a reset.
struct Numbers {
    std::int32_t rpm;
    Stop stops[3]; // the last track first
};
constexpr Numbers kStandard = {5400, {{8000, 0.0215}, {1234, 0.041798}, {0, 0.0455}}};
constexpr Numbers kMicro = {7200, {{237720, 0.020225}, {100000, 0.033997}, {0, 0.043997}}};

struct Route {
    const char* name;
    std::int16_t kind;  // as vsputil_type() takes it
    const char* driver; // a library or a component
    const char* componentLibrary;
    bool isK7840;        // which needs to know the head's cassette
    bool movesToARadius; // and a skew, not only to tracks
    const Numbers* numbers = &kStandard;

    /// Only a component has defaults and a load sequence of its own.
    bool hasNativeDrive() const { return !componentLibrary; }
};
const Route kRoutes[] = {
    {"Adapter", 0, nullptr, nullptr, true, true},
    {"PlugIn", 1, "vspsim_32.dll", nullptr, false, true},
    {"PlugInWithSequences", 1, "vspsimseq_32.dll", nullptr, false, false},
    {"Component", 2, "Vmxt784x.CoDriver", "vmxt784x", true, true},
    {"MicroSpinstand", 2, "Vmxt7849.CoDriver", "vmxt7849_32", false, false, &kMicro},
};
void PrintTo(const Route& route, std::ostream* out) { *out << route.name; }

constexpr double kNear = 1e-6; // metres; a stage moves in steps

class OnRoute : public testing::Test {
protected:
    void open(const Route& route) {
        test::prepareInstallation();
        if (route.componentLibrary) {
            ASSERT_STATUS(platform::component::registerLibrary(route.componentLibrary), 0);
        }
        if (route.driver) {
            ASSERT_STATUS(vsputil_installDriver(route.name, route.driver), 0);
            ASSERT_STATUS(vsputil_type(route.kind), 0);
        }
        ASSERT_STATUS(opened_.open({kHeadInterface, kSpinstand}), 0);
        system = &*opened_;
        takesCassettes = route.numbers != &kMicro;
    }
    void mountHead() {
        if (!takesCassettes) return;
        const auto [a, b, c, d, e] = test::kBenchHga;
        system->hgaDimension(a, b, c, d, e);
        system->hgaCassette(test::kBenchCassette);
    }
    void switchOn() {
        mountHead();
        system->driveState(1);
    }

    template <typename... Arguments>
    auto ask(Arguments... arguments) {
        return opened_.ask(arguments...);
    }
    /// The status of a run that moves the head.
    std::int32_t run() {
        const test::Sequence sequence(opened_, {ask(&Core::createPrimitiveMove, core::instrument::kHeadInterface)});
        return test::statusThrownBy([&] { sequence.run(); });
    }
    double radius() {
        double radius = 0, skew = 0;
        system->headPosition_Q(&radius, &skew);
        return radius;
    }
    /// "on spinning loaded", as far as each is so.
    std::string state() {
        return std::string(ask(&Core::driveState_Q) ? "on" : "off") + (ask(&Core::motorState_Q) ? " spinning" : "") +
               (ask(&Core::headLoad_Q) ? " loaded" : "");
    }

    test::Environment environment;
    Core* system = nullptr;
    bool takesCassettes = true;

private:
    test::OpenCore opened_;
};

struct CoreDrive : OnRoute, testing::WithParamInterface<Route> {
    void SetUp() override { open(GetParam()); }
};
struct CoreDriveDefaults : CoreDrive {};
struct CoreDriveToRadius : CoreDrive {};
struct CoreDriveOnK7840 : CoreDrive {};

/// It has passed when the drive is switched on again.
struct PassingFault {
    const char* name;
    const Route& route;
    std::uint32_t status; // of the check that meets it
    void (*set)(bool present);
};
void setStatusBits(bool present) { rig::instrument<rig::MotionController>(kSpinstand)->set("M957", present); }
void loseAnswer(bool present) {
    if (present) rig::instrument(kSpinstand)->fail(rig::Fault::timeOut);
}
void pressEmergencyStop(bool present) {
    rig::instrument<rig::K7849>(rig::kMicroSpinstand)->change([=](auto& now) {
        now.set(spinstand::micro::bit::kEmergency, present);
    });
}
const PassingFault kPassingFaults[] = {
    {"StatusOnAdapter", kRoutes[0], 0x8000110B, setStatusBits},
    {"StatusOnComponent", kRoutes[3], 0x8000110B, setStatusBits},
    {"LostAnswerOnComponent", kRoutes[3], 0xBFFF003E, loseAnswer},
    {"EmergencyStopOnMicroSpinstand", kRoutes[4], 0x8000110B, pressEmergencyStop},
};
void PrintTo(const PassingFault& fault, std::ostream* out) { *out << fault.name; }

struct CoreDriveAfterAFault : OnRoute, testing::WithParamInterface<PassingFault> {
    void SetUp() override {
        open(GetParam().route);
        switchOn();
    }
    /// `program` calls between a failed check and the session, which then switches the output off. On the adapter's
    /// route a drive that is off has no faults.
    void haveFault(const std::function<void()>& program = [] {}) {
        GetParam().set(true);
        const std::uint32_t status = test::statusThrownBy([&] { system->chkDrvStat(); });
        GetParam().set(false);
        program();
        if (status != 0) system->outputState(0);
        EXPECT_THAT(status, testing::AnyOf(0, GetParam().status));
        system->chkDrvStat();
    }
};

auto routesWhere(auto holds) {
    std::vector<Route> routes;
    std::ranges::copy_if(kRoutes, std::back_inserter(routes), holds);
    return testing::ValuesIn(routes);
}

} // namespace

INSTANTIATE_TEST_SUITE_P(, CoreDrive, testing::ValuesIn(kRoutes), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, CoreDriveDefaults, routesWhere(&Route::hasNativeDrive), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, CoreDriveToRadius, routesWhere(&Route::movesToARadius), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, CoreDriveOnK7840, routesWhere(&Route::isK7840), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, CoreDriveAfterAFault, testing::ValuesIn(kPassingFaults), testing::PrintToStringParamName());

TEST_P(CoreDriveDefaults, FollowTheDisk) {
    EXPECT_EQ(state(), "off");
    EXPECT_DOUBLE_EQ(ask(&Core::diskSize_Q), 0.095);
    EXPECT_EQ(ask(&Core::spindleSpeed_Q), 5400);
    double innerRadius = 0, pitch = 0, loadRadius = 0;
    std::int32_t lastTrack = 0, firstTrack = -1;
    std::int16_t isStatic = -1;
    system->dataArea_Q(&innerRadius, &lastTrack, &pitch);
    EXPECT_EQ(std::tuple(innerRadius, lastTrack, pitch), std::tuple(0.0215, 8000, 3e-6));
    EXPECT_NEAR(ask(&Core::dataAreaOuterRadius_Q), 0.0455, 1e-12);
    system->headLoadConfig_Q(&isStatic, &loadRadius, &firstTrack);
    EXPECT_EQ(std::tuple(isStatic, loadRadius, firstTrack), std::tuple(0, 0.02, 0));
}

TEST_P(CoreDrive, SwitchesOnReachesAllTracksAndSwitchesOff) {
    EXPECT_EQ(state(), "off");
    EXPECT_FAILS(system->track(0), 0x80001009);
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
    const auto& [rpm, stops] = *GetParam().numbers;
    for (const auto& [track, trackRadius] : stops) {
        system->track(track);
        EXPECT_EQ(ask(&Core::track_Q), track);
        EXPECT_EQ(ask(&Core::trackMode_Q), 0);
        EXPECT_NEAR(radius(), trackRadius, kNear);
        // One revolution: the modules have heard of the move.
        EXPECT_NEAR(ask(&Core::calculateTimeToLengthQ, 60.0 / rpm), 6.283185307 * radius(), 1e-9);
    }
    EXPECT_INVALID(system->track(stops[0].track + 1));
    EXPECT_FAILS(system->motorState(0), 0x80001009);
    EXPECT_FAILS(system->dataArea(0.03, 100, 1e-6), 0x80001009);
    EXPECT_FAILS(system->hgaCassette(test::kBenchCassette), 0x80001009);

    system->driveState(0);
    EXPECT_EQ(state(), "off");
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
}

TEST_P(CoreDrive, HeadComesAndGoesOverTheSpinningDisk) {
    mountHead();
    EXPECT_FAILS(system->headLoad(1), 0x80001009);
    EXPECT_EQ(state(), "off");
    system->motorState(1);
    system->headLoad(1);
    EXPECT_EQ(state(), "on spinning loaded");
    system->homePosition();
    EXPECT_EQ(state(), "on spinning");
    system->motorState(0);
    EXPECT_EQ(state(), "off");
}

TEST_P(CoreDrive, SpeedChangesWithinTheSpinstandsRange) {
    switchOn();
    std::int32_t min = 0, max = 0;
    system->spindleSpeedRange_Q(&min, &max);
    EXPECT_INVALID(system->spindleSpeed(max + 1));
    EXPECT_INVALID(system->spindleSpeed(min - 1));
    const double before = ask(&Core::triggerGateTimeQ, 1);
    system->spindleSpeed(6000);
    EXPECT_EQ(ask(&Core::spindleSpeed_Q), 6000);
    EXPECT_NEAR(before - ask(&Core::triggerGateTimeQ, 1), 60.0 / GetParam().numbers->rpm - 60.0 / 6000, 1e-9);
}

TEST_P(CoreDrive, TheDataAreaComesBackAtAReset) {
    system->dataArea(0.03, 100, 1e-5);
    std::int32_t statuses[2];
    system->reset(statuses);
    switchOn();
    const auto [track, trackRadius] = GetParam().numbers->stops[1];
    system->track(track);
    EXPECT_NEAR(radius(), trackRadius, kNear);
}

TEST_P(CoreDriveDefaults, ComeBackAtAReset) {
    system->dataArea(0.03, 100, 1e-5);
    system->spindleSpeed(4200);
    switchOn();
    EXPECT_NEAR(radius(), 0.031, kNear);
    std::int32_t statuses[2] = {-1, -1};
    system->reset(statuses);
    EXPECT_THAT(statuses, testing::Each(0));
    EXPECT_EQ(state(), "off");
    EXPECT_EQ(ask(&Core::spindleSpeed_Q), 5400);
    switchOn();
    EXPECT_NEAR(radius(), 0.0455, kNear);
}

TEST_P(CoreDrive, StatusIsCheckedFromAnotherThreadAtAnyTime) {
    std::atomic<int> faults = 0;
    std::jthread checker([&](std::stop_token stop) {
        for (; !stop.stop_requested(); platform::sleepFor(std::chrono::milliseconds(100)))
            faults += test::statusThrownBy([&] { system->chkDrvStat(); }) != 0;
    });
    std::int32_t statuses[2];
    switchOn();
    system->track(100);
    system->settlingTime(0x00200002, 0.01);
    system->reset(statuses);
    EXPECT_EQ(state(), "off");
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
    EXPECT_EQ(faults, 0);
}

TEST_P(CoreDrive, OffTakesTheCurrentsAlsoFromAHeadAtHome) {
    for (const auto off : {&Core::driveState, &Core::headLoad}) {
        system->outputState(1);
        (system->*off)(0);
        EXPECT_EQ(ask(&Core::outputStateQ), 0);
    }
    system->outputState(1);
    rig::instrument(kHeadInterface)->fail(rig::Fault::refuse, "dsp 250 0");
    EXPECT_NE(test::statusThrownBy([&] { system->driveState(0); }), 0);
    switchOn();
    EXPECT_STATUS(run(), 0);
}

TEST_P(CoreDriveToRadius, LoadsAndMovesWhereItIsTold) {
    system->headLoadConfigEx(3600, 0.04, 0, 0.035, 5, -1, 0.042, 0);
    switchOn();
    EXPECT_NEAR(radius(), 0.035, kNear);
    EXPECT_EQ(ask(&Core::spindleSpeed_Q), 5400);
    system->headPosition(0.03, -10);
    double there = 0, skew = 0;
    system->headPosition_Q(&there, &skew);
    EXPECT_NEAR(there, 0.03, kNear);
    EXPECT_NEAR(skew, -10, 0.01);
    EXPECT_EQ(ask(&Core::trackMode_Q), 1);
    EXPECT_INVALID(system->headPosition(0.048, 0));
    EXPECT_EQ(state(), "on spinning loaded");
}

TEST_P(CoreDriveToRadius, LoadsOntoAStandingDisk) {
    system->headLoadConfig(1, 0.03, 500);
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
    EXPECT_EQ(ask(&Core::track_Q), 500);
    system->driveState(0);
    EXPECT_EQ(state(), "off");
}

TEST_P(CoreDriveOnK7840, TellsWhetherTheShroudIsOpen) {
    EXPECT_EQ(ask(&Core::spindleShroud_Q), 0);
    const auto machine = rig::instrument<rig::MotionController>(kSpinstand);
    machine->set("M13", 0);
    EXPECT_EQ(ask(&Core::spindleShroud_Q), 1);
    machine->set("M13", 1);
    EXPECT_EQ(ask(&Core::spindleShroud_Q), 0);
}

TEST_P(CoreDriveOnK7840, DoesNotLoadWithoutKnowingTheHead) {
    EXPECT_FAILS(system->driveState(1), GetParam().hasNativeDrive() ? 0x8000110Du : 0x80001150u);
    EXPECT_EQ(state(), "off");
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
}

TEST_P(CoreDriveAfterAFault, NothingIsMeasuredUntilOnBringsBackTheCurrents) {
    const std::function<void()> once = [&] { haveFault(); }, twice = [&] { haveFault(), haveFault(); };
    const std::function<void()> overtaken = [&] { haveFault([&] { system->driveState(1); }); };
    for (const auto& have : {once, twice, overtaken})
        for (const auto on : {&Core::driveState, &Core::headLoad}) {
            have();
            EXPECT_NE(run(), 0);
            (system->*on)(1);
            EXPECT_EQ(ask(&Core::outputStateQ), 1);
            EXPECT_STATUS(run(), 0);
        }
}

TEST_P(CoreDriveAfterAFault, AnOutputThatTheUserSwitchesOffStaysOffWhileTheDriveIsOn) {
    haveFault([&] { system->outputState(0); });
    EXPECT_NE(static_cast<std::uint32_t>(run()), 0x80001112);
    const bool wasOn = ask(&Core::driveState_Q);
    system->driveState(1);
    EXPECT_EQ(ask(&Core::outputStateQ), !wasOn);
    system->outputState(0);
    EXPECT_STATUS(run(), 0);
    system->driveState(1);
    EXPECT_EQ(ask(&Core::outputStateQ), 0);
}

using CoreDriveOnAdapter = OnRoute;

TEST_F(CoreDriveOnAdapter, FaultOfTheSpinstandMarksTheDriveOffAndMovesNothing) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[0]));
    switchOn();
    system->chkDrvStat();
    rig::instrument<rig::MotionController>(kSpinstand)->set("M957", 0xA); // the status bits
    const core::CTestErrorInfo error = test::errorOf([&] { system->chkDrvStat(); });
    EXPECT_STATUS(error.qryCode(), 0x8000110B);
    EXPECT_STREQ(error.qryDesc(), "Spinstand Status = A\n");
    EXPECT_EQ(state(), "off spinning loaded");
    EXPECT_NEAR(radius(), 0.0455, kNear);
}

TEST_F(CoreDriveOnAdapter, AHeadWhoseCurrentsWillNotGoOffIsLiftedFromADiskThatRunsDown) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[0]));
    switchOn();
    const auto controller = rig::instrument<rig::MotionController>(kSpinstand);
    controller->set("M13", 0); // the shroud
    rig::instrument(kHeadInterface)->fail(rig::Fault::timeOut, "dsp 250 0");
    EXPECT_NE(test::statusThrownBy([&] { system->spindleSpeed(7200); }), 0);
    EXPECT_FALSE(controller->head().isLowered && controller->head().isOverDisk);
}

using CoreDriveOnPlugIn = OnRoute;

TEST_F(CoreDriveOnPlugIn, TellsItsOwnErrorsInItsOwnWords) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[1]));
    switchOn();
    system->diskSizeRestriction(0);
    environment.expectHarm("across the disk's edge"); // the program has given up the protection
    const core::CTestErrorInfo error = test::errorOf([&] { system->headPosition(0.05, 0); });
    EXPECT_STATUS(error.qryCode(), 0x80001150);
    EXPECT_STREQ(error.qryDesc(), "The head would leave the disk;");
    EXPECT_FAILS(system->spinStandSendCommand("P1"), 0x8000111F);
    EXPECT_EQ(state(), "on spinning loaded");
}

TEST_F(CoreDriveOnPlugIn, RefusesAPlaceWhenItKnowsOnlyTracks) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[2]));
    EXPECT_FAILS(system->headPosition(0.035, 0), 0x8000111F);
    switchOn(); // its cassette is taken only at home
    system->track(1234);
    EXPECT_FAILS(system->headPosition(0.035, 0), 0x8000111F);
    EXPECT_EQ(ask(&Core::trackMode_Q), 0);
    EXPECT_STATUS(run(), 0);
}

using CoreDriveOnMicroSpinstand = OnRoute;

TEST_F(CoreDriveOnMicroSpinstand, ReportsAnOpenCoverAndAnInterlockAndRecoversFromBoth) {
    namespace bit = spinstand::micro::bit;
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[4]));
    const auto set = [](auto sensor, bool active) {
        rig::instrument<rig::K7849>(rig::kMicroSpinstand)->change([&](auto& now) { now.set(sensor, active); });
    };
    set(bit::kCoverIsOpen, true);
    const core::CTestErrorInfo error = test::errorOf([&] { switchOn(); });
    EXPECT_STATUS(error.qryCode(), 0x80001150);
    EXPECT_THAT(error.qryDesc(), testing::HasSubstr("K7849A: Outer cover timeout"));
    EXPECT_EQ(state(), "off");
    set(bit::kCoverIsOpen, false);

    switchOn();
    set(bit::kEmergency, true);
    EXPECT_FAILS(system->chkDrvStat(), 0x8000110B);
    set(bit::kEmergency, false);
    system->headPosition(0.025, 0);
    EXPECT_EQ(radius(), 0.025);
    system->driveState(0);
    EXPECT_EQ(state(), "off");
}

TEST_F(CoreDriveOnMicroSpinstand, AfterAHardwareFaultTheCurrentsGoOffAndAResetBringsTheHeadHome) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[4]));
    const auto device = rig::instrument<rig::K7849>(rig::kMicroSpinstand);
    switchOn();
    ASSERT_TRUE(ask(&Core::outputStateQ));
    device->fail(rig::Fault::lost, "39");
    EXPECT_FAILS(system->track(60000), 0x80001150);
    EXPECT_FAILS(system->driveState(0), 0x8000100E);
    EXPECT_FALSE(ask(&Core::outputStateQ));

    std::int32_t statuses[2];
    EXPECT_FAILS(system->reset(statuses), 0x8000100E); // it could not unload in the usual way
    EXPECT_EQ(device->state().degreesFromHome, 0);
    EXPECT_EQ(device->state().motor, 0u);
    switchOn();
    EXPECT_EQ(state(), "on spinning loaded");
}

TEST_F(CoreDriveOnMicroSpinstand, StaysOnWhileItsHeadCannotBeLifted) {
    ASSERT_NO_FATAL_FAILURE(open(kRoutes[4]));
    const auto device = rig::instrument<rig::K7849>(rig::kMicroSpinstand);
    switchOn();
    device->refuse(0x21, "4A 10");
    EXPECT_FAILS(system->driveState(0), 0x80001150);
    EXPECT_THAT(state(), testing::StartsWith("on spinning"));
    system->driveState(0);
    EXPECT_EQ(state(), "off");
    EXPECT_EQ(device->state().degreesFromHome, 0);
}
