// The K7154 driver's own statuses with their texts.
#pragma once

#include "modules/common/statuses.h"

namespace modules::k7154 {

using platform::status;

inline constexpr platform::Status kChecksumError = status(0xBFFC0D31);
inline constexpr platform::Status kInvalidCalibration = status(0xBFFC0D32);
inline constexpr platform::Status kInvalidSetup = status(0xBFFC0D33);
inline constexpr platform::Status kCpldFailure = status(0xBFFC0D34);
inline constexpr platform::Status kOverflow = status(0xBFFC0D35);
inline constexpr platform::Status kDataCorrupt = status(0xBFFC0D36);
inline constexpr platform::Status kCalibrationCorrupt = status(0xBFFC0D37);

inline constexpr platform::StatusText kErrorTable[] = {
    {0xBFFC0D31, "System checksum error."},
    {0xBFFC0D32, "Invalid calibration data."},
    {0xBFFC0D33, "Setup parameters are invalid."},
    {0xBFFC0D34, "CPLD configuration error."},
    {0xBFFC0D35, "Overflow error."},
    {0xBFFC0D36, "Data corrupt."},
    {0xBFFC0D37, "Calibration data corrupt."},
};

} // namespace modules::k7154
