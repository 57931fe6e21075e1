// The statuses of the micro spinstand that its driver raises itself. They are coded like the device's own status byte,
// which is raised as it comes; component/results.cpp lists them all with their texts.
#pragma once

#include "platform/failure.h"

namespace spinstand::micro {

using platform::Failure;
using platform::Status;

inline constexpr Status kCoverOpen = 0x15;
inline constexpr Status kNoSpindleCable = 0x22;
inline constexpr Status kEmergencySwitchOn = 0x30;
inline constexpr Status kSpindleNotSet = 0x33;
inline constexpr Status kChecksumError = 0x36;
inline constexpr Status kNotConfigured = 0x37;
inline constexpr Status kCommunicationFailure = 0x38;
inline constexpr Status kUpDownMismatch = 0x3A;
inline constexpr Status kWrongMeasurementPositions = 0x51;
inline constexpr Status kInvalidArgument = 0x52;

inline constexpr Status kUnknownSession = platform::status(0xBFFC0D30);

inline constexpr platform::Border kBorder = {.noMemory = platform::status(0x8007000E),
                                             .unexpected = platform::status(0x80004005)};

} // namespace spinstand::micro
