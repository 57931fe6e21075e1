// What has changed since a segment was programmed. A change only sets these bits in the segments that it concerns;
// the modules get the new values at the next set-up or run.
#pragma once

#include <cstdint>

namespace core {

using UpdateFlags = std::uint32_t;

namespace changed {

inline constexpr UpdateFlags kBitRate = 0x1;
inline constexpr UpdateFlags kSenseCurrent = 0x2;
inline constexpr UpdateFlags kEraseCurrent = 0x4;
inline constexpr UpdateFlags kWriteCurrent = 0x8;
inline constexpr UpdateFlags kPrecompensation0 = 0x10;
inline constexpr UpdateFlags kPrecompensation1 = 0x20;
inline constexpr UpdateFlags kPrecompensation2 = 0x40;
inline constexpr UpdateFlags kPrecompensation3 = 0x80;
inline constexpr UpdateFlags kHeadPosition = 0x100;
inline constexpr UpdateFlags kDataPattern = 0x200;
inline constexpr UpdateFlags kAperture = 0x400;
inline constexpr UpdateFlags kTriggerDelay = 0x800;
inline constexpr UpdateFlags kOption = 0x1000;
inline constexpr UpdateFlags kSpindleSpeed = 0x2000;
inline constexpr UpdateFlags kEraseFrequency = 0x4000;
inline constexpr UpdateFlags kAmplifierGain = 0x8000;
inline constexpr UpdateFlags kRangeMode = 0x10000;
inline constexpr UpdateFlags kHeadRadius = 0x20000;
inline constexpr UpdateFlags kIsolatedPulseReference = 0x40000;
inline constexpr UpdateFlags kInputRange = 0x80000;
inline constexpr UpdateFlags kWholeSegment = 0x100000;
inline constexpr UpdateFlags kRegisters = 0x200000;
inline constexpr UpdateFlags kRepetitionCount = 0x400000;
inline constexpr UpdateFlags kSenseVoltage = 0x800000;
inline constexpr UpdateFlags kSensePower = 0x1000000;
inline constexpr UpdateFlags kErrorThreshold = 0x2000000;

inline constexpr UpdateFlags kGate = kAperture | kTriggerDelay;
inline constexpr UpdateFlags kSenseStimulus = kSenseCurrent | kSenseVoltage | kSensePower;
inline constexpr UpdateFlags kAll = 0xFFFFFFFF;

} // namespace changed
} // namespace core
