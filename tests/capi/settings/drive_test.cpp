// The drive's settings on each route to a spinstand: distinct values go in and come back, refused ones change nothing,
// and the machine holds and does what was set.
#include "rig/motion/motion_controller.h"
#include "rig/signal/signal_model.h"
#include "tests/capi/fixture.h"
#include "tests/capi/settings/access.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace test {
namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

enum Route { kAdapter = 1, kPlugIn = 2, kComponent = 4, kMicro = 8 };
constexpr int kK7840 = kAdapter | kComponent, kAll = kK7840 | kPlugIn | kMicro;
constexpr double kMicroStep = 1e-4; // metres; its arm moves in coarse steps

std::string nameOf(const testing::TestParamInfo<Route>& info) {
    return info.param == kAdapter     ? "Adapter"
           : info.param == kPlugIn    ? "PlugIn"
           : info.param == kComponent ? "Component"
                                      : "Micro";
}

/// The two offsets, then three X and three Y.
const Access kOwnCassette = {"hgaCassetteDimension",
                             [](std::uint32_t session, const Values& v) {
                                 return tkr7300_hgaCassetteDimension(session, v[0], v[1], 3, &v[2], &v[5]);
                             },
                             [](std::uint32_t session) {
                                 double offsetX = 0, offsetY = 0, x[256] = {}, y[256] = {};
                                 std::int16_t points = 0;
                                 EXPECT_STATUS(
                                     tkr7300_hgaCassetteDimension_Q(session, &offsetX, &offsetY, &points, x, y), 0);
                                 EXPECT_EQ(points, 3);
                                 return Values{offsetX, offsetY, x[0], x[1], x[2], y[0], y[1], y[2]};
                             }};

struct Row {
    Access access;
    int routes;
    Values taken;
    Values refused = {}; // differs from `taken` in every value
    /// In the motion controller of a K7840.
    const char* variable = nullptr;
    double held = 0;
};

// clang-format off
const Row kRows[] = {
    {PLAIN(hgaDimension), kK7840 | kPlugIn, {0.06, 0.001, 0.002, 0.003, 0.005}, {0.05, 0.002, 0.003, 0.004, 0.02}},
    {kOwnCassette, kK7840, {0.01, 0.02, 0.1, 0.2, 0.3, 0.6, 0.5, 0.4}, {0.03, 0.04, 0.3, 0.1, 0.2, 0.4, 0.6, 0.5}},
    {PLAIN(inhibitMargin), kK7840, {0.0015}, {0.011}},
    {PLAIN(diskSize), kAdapter | kPlugIn, {0.094}, {0.131}},
    {PLAIN(dataArea), kAll, {0.025, 3000, 4e-6}, {0.005, 2000, 5e-6}},
    {PLAIN(driveConfigPivot), kK7840, {0.055, 0.052}, {0.5, 0.01}},
    {PLAIN(driveConfigPivot), kPlugIn, {0.055, 0.052}},
    {PLAIN(driveConfigRadiusSkew), kK7840, {0.02, -8, 0.045, 14}, {0.021, -7, 0.044, 31}},
    {PLAIN(diskSizeRestriction), kAll, {0}},
    {PLAIN(diskSizeRestriction), kAll, {1}},
    {PLAIN(checkShroudForm), kK7840, {0}},
    {PLAIN(checkShroudForm), kK7840, {1}},
    {PLAIN(shroudForm), kK7840, {0.05, 0.01}, {0.02, 0.03}},
    {PLAIN(headLoadType), kK7840, {1}, {2}},
    {PLAIN(headLoadConfig), kK7840 | kPlugIn, {1, 0.031, 77}, {0, 0.032, 3001}},
    {PLAIN(headLoadConfigEx), kK7840 | kPlugIn, {3600, 0.021, 1, 0.022, 2, 4200, 0.023, 3}, {3700, 0.031, 4, 0.032, 5, 4300, 0.033, 31}},
    {PLAIN(headLoadRampConfig), kK7840, {0.02, 0.035, 3}, {0.5, 0.04, 10}},
    {PLAIN(headPositionSpeed), kK7840, {0.125}, {0.5}, "P104", 125},
    {PLAIN(spindleSpeed), kAll, {6000}, {30000}},
    {PLAIN(spindleAcceleration), kK7840 | kPlugIn, {3000}, {1}, "I519", 3000 * 2048 / 60e6},
    {PLAIN(rampPosition), kAdapter, {1}, {2}, "M44", 1},
    {PLAIN(rampPosition), kAdapter, {0}, {2}, "M44", 0},
    {PLAIN(trackOffsetUserSettlingTime), kAll, {0.003}, {1.5}},
    {KEYED(settlingTime, double, 0x00200001), kK7840, {0.25}, {121}},
    {KEYED(settlingTime, double, 0x00200002), kK7840, {0.125}, {-1}},
    {KEYED(spinStandTtlOutput, std::int32_t, 15), kK7840, {1}, {2}, "M40", 1},
    {KEYED(spinStand_ttlOutput, std::int32_t, 16), kK7840, {1}, {2}, "M41", 1},
    {KEYED(spinStand_ttlOutput, std::int32_t, 15), kK7840, {0}, {2}, "M40", 0},
};
// clang-format on

class CapiDriveSettings : public SessionTest, public testing::WithParamInterface<Route> {
protected:
    void SetUp() override {
        if (GetParam() == kPlugIn) usePlugInSpinstand();
        if (GetParam() == kComponent) useComponentSpinstand();
        if (GetParam() == kMicro) useComponentSpinstand("vmxt7849_32", "Vmxt7849.CoDriver");
        ASSERT_NO_FATAL_FAILURE(open({kHeadInterface, kSpinstand}));
        machine = rig::instrument<rig::MotionController>(kSpinstand);
    }
    bool isOn(int routes) const { return GetParam() & routes; }

    std::shared_ptr<rig::MotionController> machine;
};
using CapiK7840Settings = CapiDriveSettings;
using CapiMicroSettings = CapiDriveSettings;

INSTANTIATE_TEST_SUITE_P(, CapiDriveSettings, testing::Values(kAdapter, kPlugIn, kComponent, kMicro), nameOf);

TEST_P(CapiDriveSettings, ComeBackAsTheyWereTaken) {
    for (const auto& [access, routes, taken, refused, variable, held] : kRows) {
        if (!isOn(routes)) continue;
        SCOPED_TRACE(access.name);
        EXPECT_STATUS(access.set(session, taken), 0) << nextError().text;
        if (!refused.empty()) {
            EXPECT_STATUS(access.set(session, refused), 0x80001003);
        }
        EXPECT_THAT(access.get(session), Pointwise(DoubleNear(1e-9), taken));
        if (variable && isOn(kK7840)) {
            EXPECT_NEAR(machine->value(variable), held, 1e-6);
        }
        dropErrors();
    }
}

TEST_P(CapiDriveSettings, TracksLieWhereTheDataAreaSays) {
    constexpr double kRadius = 0.033, kToCentre = 0.055, kToGap = 0.052;
    const double* hga = kBenchHga;
    ASSERT_STATUS(tkr7300_dataArea(session, 0.025, 3000, 4e-6), 0);
    EXPECT_NEAR(read(tkr7300_dataAreaOuterRadius_Q), 0.037, 1e-12);
    if (!isOn(kMicro)) {
        ASSERT_STATUS(tkr7300_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]), 0);
        ASSERT_STATUS(tkr7300_hgaCassette(session, kBenchCassette), 0);
        char name[tkr7300_TEXT_SIZE] = "";
        EXPECT_STATUS(tkr7300_hgaCassette_Q(session, name), 0);
        EXPECT_STREQ(name, kBenchCassette);
        ASSERT_STATUS(tkr7300_driveConfigPivot(session, kToCentre, kToGap), 0);
    }
    ASSERT_STATUS(tkr7300_spindleSpeed(session, 6000), 0);
    double radius = 0, skew = 0, length = 0;
    ASSERT_STATUS(tkr7300_trackToRadiusSkew(session, 1000, &radius, &skew), 0);
    EXPECT_NEAR(radius, kRadius, 1e-9);

    ASSERT_STATUS(tkr7300_driveState(session, 1), 0) << nextError().text;
    ASSERT_STATUS(tkr7300_track(session, 1000), 0);
    EXPECT_EQ(read(tkr7300_track_Q), 1000);
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), kRadius, isOn(kMicro) ? kMicroStep : 1e-6);
    EXPECT_THAT(read(tkr7300_headPosition_Q), testing::FieldsAre(DoubleNear(kRadius, 1e-6), DoubleNear(skew, 0.01)));
    EXPECT_STATUS(tkr7300_calculateTimeToLength_Q(session, 0.01, &length), 0);
    EXPECT_NEAR(length, 2 * std::numbers::pi * kRadius, 1e-5);
    if (!isOn(kK7840)) return;
    const double arm =
        std::asin((kToGap * kToGap + kRadius * kRadius - kToCentre * kToCentre) / (2 * kRadius * kToGap));
    EXPECT_NEAR(skew, (arm - std::asin(hga[1] / kToGap)) * 180 / std::numbers::pi, 1e-9);
    EXPECT_NEAR(machine->value("M595"), 6000, 60);
}

INSTANTIATE_TEST_SUITE_P(, CapiK7840Settings, testing::Values(kAdapter, kComponent), nameOf);

TEST_P(CapiK7840Settings, TheHeadLandsAndLeavesAsConfigured) {
    ASSERT_STATUS(tkr7300_headLoadConfigEx(session, 3600, 0.04, 1, 0.035, 5, 4200, 0.042, 2), 0);
    ASSERT_NO_FATAL_FAILURE(driveOn());
    ASSERT_STATUS(tkr7300_headLoad(session, 0), 0);
    // Where the head is and how fast the disk is to turn, when the loader gets this line.
    const auto during = [&](std::uint16_t load, const std::string& line) {
        Values radii;
        machine->startLog();
        machine->beforeCommands([&] { radii.push_back(rig::signalModel().headPositionMetres()); });
        EXPECT_STATUS(tkr7300_headLoad(session, load), 0);
        machine->beforeCommands([] {});
        const auto log = machine->log();
        const auto at = std::ranges::find(log, line);
        const auto speed =
            std::find_if(std::reverse_iterator(at), log.rend(), [](auto& l) { return l.starts_with("P4="); });
        return at == log.end() || speed == log.rend() ? Values{}
                                                      : Values{radii[at - log.begin()], std::stod(speed->substr(3))};
    };
    EXPECT_THAT(during(1, "M4=1"), ElementsAre(DoubleNear(0.04, 1e-6), 3600));
    EXPECT_EQ(read(tkr7300_headLoad_Q), 1);
    EXPECT_THAT(read(tkr7300_headPosition_Q), testing::FieldsAre(DoubleNear(0.035, 1e-6), DoubleNear(5, 0.01)));
    EXPECT_EQ(machine->value("P4"), 5400);
    EXPECT_THAT(during(0, "M4=0"), ElementsAre(DoubleNear(0.042, 1e-6), 4200));

    ASSERT_STATUS(tkr7300_headLoadType(session, 1), 0);
    ASSERT_STATUS(tkr7300_headPositionSpeed(session, 0.25), 0);
    ASSERT_STATUS(tkr7300_headLoadRampConfig(session, 0.02, 0.037, 3), 0);
    machine->startLog();
    ASSERT_STATUS(tkr7300_headLoad(session, 1), 0);
    EXPECT_THAT(machine->log("P104="), ElementsAre(testing::StartsWith("P104=20"), testing::StartsWith("P104=250")));
    EXPECT_THAT(read(tkr7300_headPosition_Q), testing::FieldsAre(DoubleNear(0.037, 1e-6), DoubleNear(3, 0.01)));
}

TEST_P(CapiK7840Settings, QueriesAndSwitchesAreThoseOfTheMachine) {
    EXPECT_THAT(read(tkr7300_spindleSpeedRange_Q), testing::FieldsAre(1000, 20000));
    EXPECT_THAT(read(tkr7300_spindleAccelerationRange_Q), testing::FieldsAre(586, 10986));
    EXPECT_THAT(read(tkr7300_headPositionSpeedRange_Q), testing::FieldsAre(0.0004, 0.4));
    std::int16_t count = 0, types[128] = {};
    EXPECT_STATUS(tkr7300_headLoadTypeList_Q(session, &count, types), 0);
    EXPECT_THAT(std::vector(types, types + count), ElementsAre(0, 1));

    std::int32_t fourth = -1, fifth = -1;
    machine->set("M53", 1);
    EXPECT_STATUS(tkr7300_spinStandTtlInput_Q(session, 4, &fourth), 0);
    EXPECT_STATUS(tkr7300_spinStand_ttlInput_Q(session, 5, &fifth), 0);
    EXPECT_EQ(std::pair(fourth, fifth), std::pair(0, 1));

    // The motor's switch and the clamp.
    for (const auto& [state, on, clamped] : {std::tuple<std::int16_t, int, int>{0, 1, 1}, {2, 0, 1}, {1, 0, 0}}) {
        EXPECT_STATUS(tkr7300_motorStateEx(session, state), 0);
        EXPECT_EQ(read(tkr7300_motorState_Q), on);
        EXPECT_THAT((Values{machine->value("P2"), machine->value("M2")}), ElementsAre(on, clamped));
    }
    EXPECT_STATUS(tkr7300_headLoadImmediate(session, 0), 0);
    EXPECT_EQ(machine->value("M4"), 0);

    if (!isOn(kAdapter)) return;
    char reply[tkr7300_TEXT_SIZE] = "";
    EXPECT_STATUS(tkr7300_spinStand_sendCommand(session, "P77=12"), 0);
    EXPECT_STATUS(tkr7300_spinStand_sendQuery(session, "P77", reply), 0);
    EXPECT_THAT(reply, testing::StartsWith("12"));
}

INSTANTIATE_TEST_SUITE_P(, CapiMicroSettings, testing::Values(kMicro), nameOf);

// Its skews follow from the radii, and it loads at the speed that it has.
TEST_P(CapiMicroSettings, TheLoadConfigurationTakesRadiiOnly) {
    const auto radii = [&] {
        const Values all = PLAIN(headLoadConfigEx).get(session);
        return Values{all[1], all[3], all[6]};
    };
    const double none = tkr7300_NOT_A_NUMBER;
    EXPECT_STATUS(tkr7300_headLoadConfigEx(session, -1, 0.03, none, 0.035, 2, -1, 0.032, none), 0);
    EXPECT_STATUS(tkr7300_headLoadConfigEx(session, -1, 0.031, none, 0.036, 2, -1, none, none), 0x80001003);
    EXPECT_THAT(radii(), Pointwise(DoubleNear(1e-6), Values{0.03, 0.035, 0.032}));
    ASSERT_STATUS(tkr7300_driveState(session, 1), 0);
    EXPECT_NEAR(rig::signalModel().headPositionMetres(), 0.035, kMicroStep);
}

} // namespace
} // namespace test
