// The spinstand driver on both families of controllers, with each kind of line failing once.
#include "rig/motion/motion_controller.h"
#include "tests/support/bench.h"
#include "tests/support/expect_status.h"
#include "tests/support/fail_then_go_on.h"
#include "tkr7840.h"

#include <gtest/gtest.h>

#include <sstream>

#define CALL(function, ...)                                                                                            \
    (test::Step{#function "(" #__VA_ARGS__ ")", [] { return tkr7840_##function(session __VA_OPT__(, ) __VA_ARGS__); }})

namespace test {
namespace {

std::uint32_t session = 0;

struct Family {
    const char* type;
    const char* settings; // the variables that the steps write
    const char* sensors;  // and those that they wait for
};

void PrintTo(const Family& family, std::ostream* out) { *out << family.type; }

constexpr char kSharedSettings[] = " P2 P3 P4 P104 P105 I128 P616 P617 P716 P717 P667 P767 P671 P771 M2 M12 M15 M40 ";
constexpr char kSharedSensors[] = " M11 M12 M15 M54 P2 #1P ";
constexpr Family kFamilies[] = {
    {"k", "I517 I519 I328 M16 M127 M327 M960 M990 M992", "M574 P100 P954 "},
    {"h", "I317 I319 I228 P5 P627 P727 P860 P890 P892", "M374 P800 P950 "},
};

class SpinstandDriverScenarios : public testing::TestWithParam<Family> {
protected:
    /// The program before has left the spindle set for the other face, and fast.
    static void open(Environment& environment) {
        environment.bench(std::string(kSpinstand) + " K7840 type=" + GetParam().type);
        ASSERT_STATUS(tkr7840_init(kSpinstand, 1, 1, &session), 0);
        const double* hga = kBenchHga;
        ASSERT_STATUS(tkr7840_hgaDimension(session, hga[0], hga[1], hga[2], hga[3], hga[4]), 0);
        ASSERT_STATUS(tkr7840_hgaCassette(session, kBenchCassette), 0);
        ASSERT_STATUS(tkr7840_driveFace(session, 0), 0);
        ASSERT_STATUS(tkr7840_spindleDirection(session, 1), 0);
        ASSERT_STATUS(tkr7840_RPM(session, 15000), 0);
    }

    static std::vector<Reading> observe() {
        const auto controller = rig::instrument<rig::MotionController>(kSpinstand);
        const rig::motion::Head head = controller->head();
        std::vector<Reading> readings = {{"the head's X", head.x, 1e-6},
                                         {"the head's Y", head.y, 1e-6},
                                         {"whether it is lowered", double(head.isLowered)},
                                         {"the disk's speed", head.rpm, 150},
                                         {"the rests on the disk", double(controller->restsOnDisk())}};
        std::istringstream variables(kSharedSettings + std::string(GetParam().settings));
        for (std::string variable; variables >> variable;)
            readings.push_back({variable, controller->value(variable)});
        return readings;
    }

    /// The hundreds of other questions are of one kind.
    static std::string kindOf(std::string_view line) {
        const bool isQuestion = line.find_first_of("=&/KS") == line.npos;
        const std::string sensors = kSharedSensors + std::string(GetParam().sensors);
        if (isQuestion && sensors.find(' ' + std::string(line) + ' ') == sensors.npos) return line.empty() ? "" : "?";
        return Scenario::usualKind(line);
    }

    static void play(
        std::vector<Step> steps, const std::function<void()>& alsoPrepare = [] {}) {
        failThenGoOn({.prepare =
                          [&](Environment& environment) {
                              open(environment);
                              alsoPrepare();
                          },
                      .resources = {kSpinstand},
                      .steps = std::move(steps),
                      .observe = observe,
                      .finish = [] { tkr7840_close(session); },
                      .kindOf = kindOf});
    }
};

TEST_P(SpinstandDriverScenarios, StartSeekAndStop) {
    play({CALL(spindleDirection, 0), CALL(RPM, 5400), CALL(spindleMotor, 1), CALL(headLoad, 0),
          CALL(seekPosition, 0.03, 0, 1), CALL(headLoad, 1), CALL(RPM, 7200), CALL(seekPosition, 0.04, 5, 1),
          CALL(headLoad, 0), CALL(spindleMotor, 0)});
}

TEST_P(SpinstandDriverScenarios, SetAndStore) {
    play({CALL(stageVelocity, 0.1), CALL(stageAccelTime, 0.2), CALL(spindleAccel, 5000), CALL(XBand, 20),
          CALL(stageLimitPos, -490000, 490000, -400000, 600000), CALL(ttlOutput, 15, 1),
          CALL(dataPiezCont, 1, 0.002, 3), CALL(calData, 379800, 5000), CALL(storeCalData),
          CALL(rampLoadPosition, 1000, 410000), CALL(storeRamploadData)});
}

TEST_P(SpinstandDriverScenarios, ResetAFlyingHead) {
    play({CALL(reset)}, [] {
        for (const Step& step : {CALL(spindleDirection, 0), CALL(spindleMotor, 1), CALL(headLoad, 0),
                                 CALL(seekPosition, 0.03, 0, 1), CALL(headLoad, 1)})
            ASSERT_STATUS(step.call(), 0) << step.name;
    });
}

INSTANTIATE_TEST_SUITE_P(, SpinstandDriverScenarios, testing::ValuesIn(kFamilies), testing::PrintToStringParamName());

} // namespace
} // namespace test
