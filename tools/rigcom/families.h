// The two ways in which a motion controller is wired into a spinstand, as one record of differences, and the
// spinstand types of each.
#pragma once

#include "spinstand/pmac/link.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace rigcom {

using spinstand::Variable;

/// Axes as callers number them; the arrays of a Family are in this order.
enum Axis : std::int16_t { kX, kY, kSpindle, kAllAxes };

struct Program {
    bool isMotion; // else a PLC program
    std::int16_t number;
};

struct ProgramTableEntry {
    Program program;
    std::string_view file;
};

struct Family {
    std::array<int, 3> motors; // a motor's number is also its homing code, and its hundred of I variables
    std::array<Variable, 2> stageLocks;
    std::array<Variable, 2> targets;
    Variable axisSelector;
    std::string_view motionRun;
    std::string_view phaseOffset;
    std::span<const std::string_view> coordinateSystem;
    bool stopsJogAtLock;

    bool jogsSpindle; // else a PLC program runs it
    Variable spindleVelocity;
    Variable spindleRunSetting;

    Variable clampSize; // mm
    Variable type;
    Variable checksum;
    std::array<Variable, 16> checksumMembers;

    std::int16_t plcMode;
    std::span<const ProgramTableEntry> programs;
    std::span<const int> restoredMValues; // the other M variables are inputs, outputs and registers
};

constexpr std::array<Variable, 16> variables(char letter, const std::array<std::int16_t, 16>& numbers) {
    std::array<Variable, 16> list{};
    for (std::size_t i = 0; i < list.size(); ++i)
        list[i] = {letter, numbers[i]};
    return list;
}
constexpr Program motion(std::int16_t number) { return {true, number}; }
constexpr Program plc(std::int16_t number) { return {false, number}; }

inline constexpr std::string_view kCoordinatesA[] = {"&1", "#1->10000X", "#3->10000Y", "#5->"};
inline constexpr ProgramTableEntry kProgramsA[] = {
    {motion(2), "motion.pmc"}, {plc(14), "homing.pmc"},   {plc(15), "errorchk.pmc"}, {plc(16), "statck.pmc"},
    {plc(17), "msghdl.pmc"},   {plc(18), "lcd.pmc"},      {plc(19), "norout.pmc"},   {plc(21), "rpm.pmc"},
    {plc(22), "spindle.pmc"},  {plc(25), "lockdown.pmc"}, {plc(2), "shroud.pmc"},    {plc(1), "revision.pmc"},
};
inline constexpr int kRestoredA[] = {
    115, 124, 125, 126, 127, 315, 324, 325, 326, 327, 524, 525, 952, 953, 954, 955, 960, 958, 989,
    134, 136, 144, 160, 176, 177, 178, 179, 183, 184, 185, 186, 195, 196, 199, 334, 336, 344, 360,
    376, 377, 378, 379, 383, 384, 385, 386, 395, 396, 399, 961, 962, 963, 964, 965, 966, 967, 968,
    969, 970, 971, 972, 973, 974, 975, 976, 977, 978, 979, 980, 981, 982, 983, 984, 990, 991, 992,
};
static_assert(std::size(kRestoredA) == 76);

inline constexpr Family kFamilyA = {
    .motors = {1, 3, 5},
    .stageLocks = {{{'P', 10}, {'P', 30}}},
    .targets = {{{'P', 101}, {'P', 103}}},
    .axisSelector = {'P', 11},
    .motionRun = "&1B2R",
    .phaseOffset = "P10=0P30=0#1o0#3o0#5o0",
    .coordinateSystem = kCoordinatesA,
    .stopsJogAtLock = false,
    .jogsSpindle = true,
    .spindleVelocity = {'M', 595},
    .spindleRunSetting = {'I', 569},
    .clampSize = {'M', 954},
    .type = {'M', 955},
    .checksum = {'M', 960},
    .checksumMembers = variables('M', {115, 124, 125, 126, 127, 315, 324, 325, 326, 327, 524, 525, 952, 953, 954, 955}),
    .plcMode = 2,
    .programs = kProgramsA,
    .restoredMValues = kRestoredA,
};

inline constexpr std::string_view kCoordinatesF[] = {"&1", "#1->10000X", "#2->10000Y"};
inline constexpr ProgramTableEntry kProgramsF[] = {
    {motion(1), "prog1.pmc"},  {motion(2), "prog2.pmc"}, {motion(3), "prog3.pmc"}, {plc(0), "dirsen.pmc"},
    {plc(1), "init.pmc"},      {plc(2), "shroud.pmc"},   {plc(3), "revision.pmc"}, {plc(14), "homing.pmc"},
    {plc(15), "errck.pmc"},    {plc(16), "statck.pmc"},  {plc(17), "msghdl.pmc"},  {plc(18), "lcd.pmc"},
    {plc(19), "ferr.pmc"},     {plc(20), "safe.pmc"},    {plc(21), "rpm.pmc"},     {plc(22), "spindle.pmc"},
    {plc(25), "lockdown.pmc"},
};

inline constexpr Family kFamilyF = {
    .motors = {2, 1, 3},
    .stageLocks = {{{'P', 10}, {'P', 10}}},
    .targets = {{{'P', 102}, {'P', 101}}},
    .axisSelector = {'P', 801},
    .motionRun = "&1B3R",
    .phaseOffset = "P10=0#1o0#2o0#3o0",
    .coordinateSystem = kCoordinatesF,
    .stopsJogAtLock = true,
    .jogsSpindle = false,
    .spindleVelocity = {'M', 395},
    .spindleRunSetting = {'I', 369},
    .clampSize = {'P', 854},
    .type = {'P', 855},
    .checksum = {'P', 860},
    .checksumMembers = variables('P', {715, 724, 725, 726, 727, 615, 624, 625, 626, 627, 824, 825, 852, 853, 854, 855}),
    .plcMode = 3,
    .programs = kProgramsF,
    .restoredMValues = {},
};

struct SpinstandType {
    std::int16_t code;
    const Family* family;
    std::string_view variant; // the folder of its program files
    bool isServed = true;
};

inline constexpr SpinstandType kTypes[] = {
    {2, &kFamilyA, "k7840a", false}, {3, &kFamilyA, "k7840b"},  {4, &kFamilyA, "k7840c"},  {5, &kFamilyA, "k7840d"},
    {6, &kFamilyA, "k7840e"},        {13, &kFamilyA, "k7840g"}, {14, &kFamilyA, "k7840k"}, {7, &kFamilyF, "k7840f"},
    {17, &kFamilyF, "k7840h"},       {18, &kFamilyF, "k7840n"},
};

/// Null for a code that no spinstand has.
constexpr const SpinstandType* typeOf(std::int32_t code) {
    for (const SpinstandType& type : kTypes)
        if (type.code == code) return &type;
    return nullptr;
}

} // namespace rigcom
