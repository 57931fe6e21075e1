// The property lists that the micro spinstand's service interface hands out. Their names are what an operator sees and
// what exported files carry. A property's id is its place in its list.
#pragma once

#include <cstdint>
#include <span>

namespace interfaces::micro {

struct Choice {
    std::int16_t value;
    const char* name;
};

/// Which alternative of a Variant the property's getter gives.
enum class ValueType { kInt16, kInt32, kDouble, kBool };

struct Property {
    const char* name;
    const char* unit = "";
    ValueType type = ValueType::kInt32;
    /// None for a property that takes free values.
    std::span<const Choice> choices = {};
};

using PropertyList = std::span<const Property>;

inline constexpr char kNoUnit[] = "  "; // keeps the column of a property grid open

inline constexpr Choice kSpinstandTypes[] = {{0, "7200rpm 2.5inch Vertical"}, {1, "7200rpm 3.5inch Vertical"}};
inline constexpr Choice kGearDirections[] = {{0, "Non-Inverted"}, {1, "Inverted"}};
inline constexpr Choice kRotations[] = {{0, "CW"}, {1, "CCW"}};
inline constexpr Choice kClockSources[] = {{0, "Internal"}, {1, "Internal/4"}, {2, "External"}, {3, "External/4"}};
inline constexpr Choice kReadyPolarities[] = {{0, "Low Active"}, {1, "High Active"}};
inline constexpr Choice kSpindleDrivers[] = {{4, "K7849-47306"}};
inline constexpr Choice kSwitchedRotations[] = {{1, "CW"}, {0, "CCW"}};
inline constexpr Choice kSwitchedDiskSizes[] = {{0, "3.5inch"}, {1, "2.5inch"}, {-1, "Unknown"}};

// clang-format off
inline constexpr Property kSpinstandTypeList[] = {{"Spinstand Type", "", ValueType::kInt16, kSpinstandTypes}};

inline constexpr Property kStageProperties[] = {
    {"GearInvert", kNoUnit, ValueType::kInt16, kGearDirections},
    {"tStprUp",    "ms"},
    {"tStprDn",    "ms"},
    {"tStprThru",  "ms"},
    {"tBrake",     "ms"},
    {"tSettle",    "ms"},
    {"tCover",     "ms"},
    {"tLockdown",  "ms"},
    {"tStopper",   "ms"},
    {"tMove",      "ms"},
    {"tMotorOff",  "ms"},
    {"nBacklash",  kNoUnit},
};

inline constexpr Property kSpindleProperties[] = {
    {"Rotation",    kNoUnit, ValueType::kInt16, kRotations},
    {"BrakeTime",   "ms"},
    {"RefClock",    kNoUnit, ValueType::kInt16, kClockSources},
    {"RefFreq",     "Hz",    ValueType::kDouble},
    {"ReadyPol",    kNoUnit, ValueType::kInt16, kReadyPolarities},
    {"IndexDiv",    kNoUnit},
    {"Driver",      kNoUnit, ValueType::kInt16, kSpindleDrivers},
    {"PoleNum",     kNoUnit},
    {"tRdy",        "ms"},
    {"tSpindleSet", "ms"},
    {"tSpindleOff", "ms"},
    {"tLock",       "ms"},
    {"tLockSettle", "ms"},
};

/// The switches on the spindle driver; they can only be read.
inline constexpr Property kSpindleDriverProperties[] = {
    {"Spindle",     "", ValueType::kInt16, kSwitchedRotations},
    {"Driver Type", "", ValueType::kInt16, kSwitchedDiskSizes},
};

inline constexpr Property kInternalStatuses[] = {
    {"SpindleVoltage", "V", ValueType::kDouble},
    {"DC-DC Overheat", "",  ValueType::kBool},
};

/// Pulses. A and B serve moves that start at the inner stopper, C and D at the outer one, E the load position.
inline constexpr Property kBacklashCounts[] = {{"A"}, {"B"}, {"C"}, {"D"}, {"E"}};
inline constexpr Property kPiezoDacs[] = {{"DAC #0"}, {"DAC #1"}, {"DAC #2"}, {"DAC #3"}, {"DAC #4"}, {"DAC #5"}};
inline constexpr Property kPiezoCoefficients[] = {
    {"Coef #0", "", ValueType::kDouble},
    {"Coef #1", "", ValueType::kDouble},
    {"Coef #2", "", ValueType::kDouble},
    {"Coef #3", "", ValueType::kDouble},
    {"Coef #4", "", ValueType::kDouble},
};
// clang-format on

} // namespace interfaces::micro
