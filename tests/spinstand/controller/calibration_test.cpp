#include "spinstand/controller/calibration.h"
#include "tests/spinstand/controller/spinstand_fixture.h"

#include <gmock/gmock.h>

#include <cmath>
#include <functional>

namespace {

using namespace spinstand;
using test::statusThrownBy;
using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

class CalibrationData : public test::SpinstandTest {};

TEST_F(CalibrationData, AHomingResetFindsDamage) {
    const struct {
        const char* type;
        const char* variable;
        Status status;
    } cases[] = {
        {"k", "M970", kTableChecksum}, {"k", "M136", kTableChecksum}, {"k", "M395", kTableChecksum},
        {"k", "M525", kChecksum},      {"k", "P840", kChecksum},      {"g", "M396", kTableChecksum},
        {"h", "P663", kTableChecksum}, {"h", "P883", kTableChecksum}, {"n", "P853", kChecksum},
    };
    for (const auto& [type, variable, status] : cases) {
        SCOPED_TRACE(std::string(type) + " " + variable);
        open(type, "", false);
        machine->set(variable, machine->value(variable) + 7);
        EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), status);
        EXPECT_EQ(statusThrownBy([&] { control->reset(false); }), 0);
        control->storeCalData();
        EXPECT_EQ(statusThrownBy([&] { control->reset(true); }), 0);
    }
}

TEST_F(CalibrationData, SpindleCentresWaitForTheStore) {
    open("k");
    control->calData(410000, -500);
    EXPECT_THAT(machine->log(), IsEmpty());
    control->driveFace(0);
    double x = 0;
    double y = 0;
    control->calData_Q(&x, &y);
    EXPECT_EQ(std::pair(x, y), std::pair(380000.0, 0.0));
    control->driveFace(2);
    EXPECT_EQ(statusThrownBy([&] { control->calData(1, 2); }), kInvalidParameter);

    control->storeCalData();
    const Lines lines = sent();
    EXPECT_EQ(Lines(lines.begin(), lines.begin() + 4),
              (Lines{"M126=410000.000000", "M326=-500.000000", "M127=380000.000000", "M327=0.000000"}));
    EXPECT_EQ(lines.back(), "SAVE");
    control->reset(true);
    control->calData_Q(&x, &y);
    EXPECT_EQ(std::pair(x, y), std::pair(410000.0, -500.0));
}

TEST_F(CalibrationData, AStoreThatBreaksOffSavesNothingAndPutsTheFormerValuesBack) {
    const struct {
        std::function<void()> change, store;
        std::string variables;
        Lines lines;
    } stores[] = {
        {[&] { control->calData(410000, -500); },
         [&] { control->storeCalData(); },
         "M126 M326 M960",
         {"M326=", "M984=", "M960=", "P851=", "SAVE"}},
        {[&] { control->rampLoadPosition(-1000, 2000); },
         [&] { control->storeRamploadData(); },
         "P667 P767 P671 P771",
         {"P671=", "P771=", "SAVE"}},
    };
    int count = 0;
    const auto openAnother = [&] { open("k", "P0=" + std::to_string(++count), false); }; // the same would remember
    const auto afterPowerOff = [&](const std::string& variables) { return machine->execute("$$$" + variables); };
    for (const auto& [change, store, variables, lines] : stores) {
        openAnother();
        const std::string former = machine->execute(variables);
        change();
        store();
        const std::string stored = afterPowerOff(variables);
        ASSERT_NE(stored, former);

        for (const std::string& line : lines) {
            for (auto [fault, isRepeated] :
                 {std::pair(rig::Fault::refuse, false), {rig::Fault::lost, false}, {rig::Fault::refuse, true}}) {
                SCOPED_TRACE(std::string(rig::nameOf(fault)) + ":" + line);
                openAnother();
                change();
                machine->fail(fault, line);
                EXPECT_NE(statusThrownBy(store), 0);
                EXPECT_EQ(machine->execute(variables), former);
                if (isRepeated) store();
                EXPECT_EQ(afterPowerOff(variables), isRepeated ? stored : former);
            }
        }
    }
}

TEST_F(CalibrationData, HalfASettingIsNeverStored) {
    const double first[] = {0, 3}, second[] = {0, 1e-6};
    const std::pair<const char*, std::function<void()>> tables[] = {
        {"M376=", [&] { control->calDataYStage(2, first, second); }},
        {"M965=", [&] { control->calDataPiez(2, first, second); }},
        {"M991=", [&] { control->dataPiezCont(1, 2, 3); }},
        {"P832=", [&] { control->piezoStrategy(1, 2, first); }},
    };
    open("k", "", false);
    for (const auto& [line, write] : tables) {
        machine->fail(rig::Fault::refuse, line);
        EXPECT_EQ(statusThrownBy(write), kInvalidAnswer) << line;
        EXPECT_EQ(statusThrownBy([&] { control->storeCalData(); }), kChecksum) << line;
        write();
        control->storeCalData();
    }

    machine->fail(rig::Fault::refuse, "M315=");
    EXPECT_EQ(statusThrownBy([&] { control->homePosDef(1000, 2000); }), kInvalidAnswer);
    machine->fail(rig::Fault::refuse, "P767=");
    EXPECT_EQ(statusThrownBy([&] { control->rampLoadPosition(1000, 2000); }), kInvalidAnswer);
    control->storeRamploadData();
    EXPECT_EQ(machine->execute("$$$ M115 M315 P667 P767"), "-480000\r0\r0\r400000\r");
}

TEST_F(CalibrationData, StageTables) {
    open("k");
    const double positions[] = {0, 0.05, 0.1, 0, 0, 0, 0};
    const double deviations[] = {0, 1e-6, -2e-6, 0, 0, 0, 0};
    const double tooLarge[] = {0, 1048577, 0};
    EXPECT_EQ(statusThrownBy([&] { control->calDataXStage(1, positions, deviations); }), kInvalidParameter);
    EXPECT_EQ(statusThrownBy([&] { control->calDataXStage(7, positions, deviations); }), kInvalidParameter);
    EXPECT_EQ(statusThrownBy([&] { control->calDataXStage(-1, positions, deviations); }), kInvalidParameter);
    EXPECT_EQ(statusThrownBy([&] { control->calDataXStage(3, positions, tooLarge); }), kInvalidParameter);
    EXPECT_THAT(sent(), IsEmpty()) << "no half table stays behind";

    control->calDataYStage(3, positions, deviations);
    EXPECT_THAT(sent(), ElementsAre("M334=3", "M336=0.000000", "M344=0.000000", "M360=500000.000000", "M376=10.000000",
                                    "M377=1000000.000000", "M378=-20.000000", testing::StartsWith("M960=")));
    std::int32_t count = 0;
    double first[6];
    double second[6];
    control->calDataYStage_Q(&count, first, second);
    ASSERT_EQ(count, 3);
    EXPECT_EQ(first[2], 0.1);
    EXPECT_EQ(second[2], -2e-6);

    machine->set("M334", 1000); // no array is that long
    EXPECT_EQ(statusThrownBy([&] { control->calDataYStage_Q(&count, first, second); }), kInvalidParameter);
    control->calDataXStage_Q(&count, first, second);
    EXPECT_EQ(count, 2);
    EXPECT_DOUBLE_EQ(first[1], 0.05);
}

TEST_F(CalibrationData, PiezoTableAndControlValues) {
    open("k");
    const double first[] = {0, 3, -31.45728};
    const double second[] = {0, 1e-6, 0.00002097152};
    control->calDataPiez(3, first, second);
    const Lines lines = sent();
    EXPECT_EQ(Lines(lines.begin(), lines.begin() + 8),
              (Lines{"M961=3", "M962=0.000000", "M963=0.000000", "M964=100000.000000", "M965=50000.000000",
                     "M966=-1048576.000000", "M967=1048576.000000", "M968=0"}));
    EXPECT_EQ(lines[lines.size() - 2], "M983=0");
    EXPECT_THAT(lines.back(), testing::StartsWith("M984="));

    const double tooLarge[] = {0, 31.5};
    machine->startLog();
    EXPECT_EQ(statusThrownBy([&] { control->calDataPiez(2, tooLarge, second); }), kInvalidParameter);
    EXPECT_EQ(statusThrownBy([&] { control->calDataPiez(12, first, second); }), kInvalidParameter);
    EXPECT_THAT(sent(), IsEmpty());

    control->dataPiezCont(1.5, 0.002, -3);
    EXPECT_THAT(sent(), ElementsAre("M990=1500000.000000", "M991=2000000.000000", "M992=-3000000.000000",
                                    testing::StartsWith("M960=")));
    double a = 0;
    double b = 0;
    double c = 0;
    control->dataPiezCont_Q(&a, &b, &c);
    EXPECT_DOUBLE_EQ(b, 0.002);
    control->reset(true); // all checksums were kept
}

TEST_F(CalibrationData, NumbersOfThePiezoStrategy) {
    const struct {
        double value;
        Decimal decimal;
    } cases[] = {
        {0.0025, {25, -4}}, {12000, {12, 3}},          {0, {0, 6}}, {1.001, {1001, -3}}, {-2.5, {-25, -1}},
        {1e-12, {1, -12}},  {1234567.8, {1234568, 0}},
    };
    for (const auto& [value, decimal] : cases) {
        EXPECT_EQ(splitDecimal(value), decimal) << value;
        EXPECT_NEAR(joinDecimal(decimal), value, std::abs(value) * 1e-6);
    }
}

TEST_F(CalibrationData, PiezoStrategyHoldsTenValues) {
    open("k");
    std::vector<double> values(12, 1.001);
    control->piezoStrategy(2, 12, values.data());
    EXPECT_EQ(machine->value("P829"), 2);
    EXPECT_EQ(machine->value("P830"), 10);
    EXPECT_EQ(machine->value("P849"), 1001);
    EXPECT_EQ(machine->value("P850"), -3);

    control->piezoStrategy(1, 1, values.data());
    EXPECT_EQ(machine->value("P849"), 0);
    machine->set("P830", 5000);
    std::int32_t mode = 0;
    std::int32_t count = 0;
    double read[10];
    control->piezoStrategy_Q(&mode, &count, read);
    EXPECT_EQ(mode, 1);
    EXPECT_EQ(count, 10);
    EXPECT_DOUBLE_EQ(read[0], 1.001);
    EXPECT_EQ(read[9], 0);
}

TEST_F(CalibrationData, TheDiskFollowsFromItsHub) {
    const struct {
        const char* type;
        const char* setting;
        Status status;
        double disk; // mm
    } cases[] = {
        {"k", "M954=12", 0, 48}, {"k", "M954=22", 0, 95},  {"k", "M954=30", 0, 95},
        {"n", "P854=20", 0, 65}, {"n", "P854=40", 0, 130}, {"n", "P854=30", kInvalidParameter, 0},
    };
    for (const auto& [type, setting, status, disk] : cases) {
        SCOPED_TRACE(std::string(type) + " " + setting);
        open(type, setting, false);
        double size[6] = {};
        EXPECT_EQ(statusThrownBy([&] { control->diskSize_Q(size, size + 1, size + 2, size + 3, size + 4, size + 5); }),
                  status);
        EXPECT_NEAR(size[0], disk / 1000, 1e-12);
        EXPECT_NEAR(size[3], disk / 2000, 1e-12);
        if (status == 0) {
            EXPECT_NEAR(size[4], -1.0471975511965976, 1e-12);
            EXPECT_NEAR(size[5], 0.5235987755982988, 1e-12);
        }
    }
}

} // namespace
