// The statuses that all module drivers share, with their texts. Each driver's own ones stand in its statuses.h.
#pragma once

#include "platform/code_table.h"

namespace modules::driver_status {

using platform::status;

inline constexpr platform::Status kFailed = status(0x80000000);
inline constexpr platform::Status kWrongModule = status(0xBFFC0011);
inline constexpr platform::Status kBusy = status(0xBFFC0D10);
inline constexpr platform::Status kNoRoom = status(0xBFFC0D11);
inline constexpr platform::Status kUnknownHandle = status(0xBFFC0D12);
inline constexpr platform::Status kOutOfRange = status(0xBFFC0D13); // also any other invalid parameter
inline constexpr platform::Status kNoAnswer = status(0xBFFC0D20);
inline constexpr platform::Status kWrongFirmware = status(0xBFFC0D23);
inline constexpr platform::Status kStartIgnored = status(0xBFFC0D28);

inline constexpr platform::StatusText kTexts[] = {
    {0x00000000, "No error"},
    {0x80000000, "Unknown failure."},
    {0xBFFC0011, "Instrument identification query failed."},
    {0xBFFC0D04, "The module refused the command."},
    {0xBFFC0D10, "A measurement is running."},
    {0xBFFC0D11, "Insufficient system resources to define a sequence/segment."},
    {0xBFFC0D12, "Invalid handle, or the segment is in use."},
    {0xBFFC0D13, "Parameter out of range."},
    {0xBFFC0D20, "The module's processor does not answer."},
    {0xBFFC0D23, "The firmware revision does not fit the driver."},
    {0xBFFC0D28, "Start ignored, a measurement is running."},
};

} // namespace modules::driver_status
