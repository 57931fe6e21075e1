// What the simulated spinstand takes for harm, on each type and face, told to it in its controller's own lines.
#include "platform/clock.h"
#include "rig/motion/motion_controller.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <string>

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct Type {
    const char* name;
    const char *run, *done, *homed;
    std::array<const char*, 2> targets;
    std::array<int, 2> home, loadPositions; // the first variable of each axis
    char homeLetter;
};
constexpr Type kTypes[] = {
    {"k", "&1B2R", "P100", "P954", {"P101", "P103"}, {115, 315}, {666, 766}, 'M'},
    {"g", "&1B2R", "P100", "P954", {"P101", "P103"}, {115, 315}, {666, 766}, 'M'},
    {"h", "&1B3R", "P800", "P950", {"P101", "P102"}, {615, 715}, {766, 666}, 'P'},
    {"n", "&1B3R", "P800", "P950", {"P101", "P102"}, {615, 715}, {766, 666}, 'P'},
};

class Motion : public testing::TestWithParam<std::tuple<Type, bool>> {
protected:
    enum Place { ramp = 0, media = 2, home };

    void start(const std::string& settings = "M56=1", const std::string& disk = "95") {
        const std::string face = isDown ? ",M50=0,M51=1" : "";
        machine.emplace(
            rig::BenchEntry{"ASRL1::INSTR", "K7840", {{"type", type.name}, {"set", settings + face}, {"disk", disk}}});
        command("M2=1 P900=9", type.homed);
        go(home);
    }

    void command(const std::string& line, const char* sensor) {
        machine->execute(line);
        ASSERT_TRUE(platform::pollUntil(60s, [&] { return machine->value(sensor) == 1; })) << line;
    }
    void lower() { command("M4=1", "M54"); }
    void lift() { command("M4=0", "M55"); }
    void engageLoader() { command("M44=1", "M57"); }

    /// Negative against the head.
    void spin(int rpm) {
        machine->execute("P3=" + std::to_string(isDown != (rpm < 0)) + " P4=" + std::to_string(std::abs(rpm)) +
                         " P2=1");
        ASSERT_TRUE(platform::pollUntil(60s, [&] { return machine->head().rpm == rpm; }));
    }

    void go(Place place, double furtherMm = 0) {
        for (std::size_t axis : {0, 1}) {
            const std::string variable = place == home
                                             ? type.homeLetter + std::to_string(type.home[axis])
                                             : 'P' + std::to_string(type.loadPositions[axis] + place + !isDown);
            machine->execute(type.targets[axis] + ('=' + std::to_string(machine->value(variable) / 1e4 + furtherMm)));
        }
        command(type.done + std::string("=0 ") + type.run, type.done);
    }

    const Type type = std::get<0>(GetParam());
    const bool isDown = std::get<1>(GetParam());
    test::Environment environment;
    std::optional<rig::MotionController> machine;
};

TEST_P(Motion, AHeadComesOverItsRampOrLiftedAndAtRestItMayLieOnTheDisk) {
    start();
    spin(3000);
    engageLoader();
    go(ramp);
    lower();
    EXPECT_FALSE(machine->head().isOverDisk);
    go(media);
    EXPECT_TRUE(machine->head().isOverDisk);
    go(ramp);
    lift();
    go(media, 1);
    lower();
    go(media);
    EXPECT_EQ(machine->restsOnDisk(), 0);
    spin(0);
    EXPECT_EQ(machine->restsOnDisk(), 1);
    lift();
    go(home);
    lower();
    EXPECT_THAT(environment.takeHarm(), IsEmpty());
}

TEST_P(Motion, EachKindOfHarmIsNoticed) {
    start();
    spin(3000);
    go(ramp);
    lower();
    go(media);
    EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("crosses the edge"))) << "the ramp is not in";
    engageLoader();
    go(home);
    EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("crosses the edge"))) << "beside the ramp";
    lift();
    go(media);
    spin(0);
    lower();
    go(media, 1);
    EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("standing disk")));
    spin(-3000);
    EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("backwards")));
}

TEST_P(Motion, ATiltLoaderLiftsTheHeadAndHasNoRamp) {
    start("M56=0");
    lower();
    engageLoader();
    go(media);
    EXPECT_THAT(environment.takeHarm(), IsEmpty());
    spin(3000);
    command("M44=0", "M57");
    go(ramp);
    EXPECT_THAT(environment.takeHarm(), ElementsAre(HasSubstr("crosses the edge")));
}

TEST_P(Motion, NoAxisRunsBackToATargetFromBeforeTheHoming) {
    start();
    go(media);
    command(type.homed + std::string("=0 P900=9"), type.homed);
    command(type.done + std::string("=0 P101=2 ") + type.run, type.done);
    EXPECT_EQ(machine->execute("#1P #2P #3P"), "20000\r0\r0\r");
}

INSTANTIATE_TEST_SUITE_P(, Motion, testing::Combine(testing::ValuesIn(kTypes), testing::Bool()), [](const auto& info) {
    return std::get<0>(info.param).name + std::string(std::get<1>(info.param) ? "Down" : "Up");
});

} // namespace
