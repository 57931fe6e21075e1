// The statuses of rigcom with their texts. Those of the serial link (spinstand/statuses.h) pass through unchanged.
#pragma once

#include "platform/code_table.h"
#include "platform/failure.h"

namespace rigcom {

using platform::Failure;
using platform::Status;
using platform::status;

inline constexpr Status kCannotOpenPort = status(0xBFFC0DF0);
inline constexpr Status kCommunication = status(0xBFFC0DF1);
inline constexpr Status kFileIo = status(0xBFFC0DF2);
inline constexpr Status kMemory = status(0xBFFC0DF3);
inline constexpr Status kTimeout = status(0xBFFC0DF4);
inline constexpr Status kInvalidParameter = status(0xBFFC0DF5);
inline constexpr Status kFileNotFound = status(0xBFFC0DF6);
inline constexpr Status kNumberMismatch = status(0xBFFC0DF7);
inline constexpr Status kDataError = status(0xBFFC0DF8);
inline constexpr Status kVerifyError = status(0xBFFC0DF9);
inline constexpr Status kInvalidId = status(0xBFFC0DFA);
inline constexpr Status kTypeMismatch = status(0xBFFC0DFB);
inline constexpr Status kTypeChanged = status(0xBFFC0DFC);
inline constexpr Status kUnknownType = status(0xBFFC0DFD);

inline constexpr platform::StatusText kStatusTexts[] = {
    {kCannotOpenPort, "Can't open serial port"},
    {kCommunication, "Communication error"},
    {kFileIo, "File I/O error"},
    {kMemory, "Memory error"},
    {kTimeout, "Timeout error"},
    {kInvalidParameter, "Invalid Paramete(s)"},
    {kFileNotFound, "File not found"},
    {kNumberMismatch, "PLC number not matched"},
    {kDataError, "Data error"},
    {kVerifyError, "Verify error"},
    {kInvalidId, "Invalid id"},
    {kTypeMismatch, "spinstand type mismatch"},
    {kTypeChanged, "spinstand type changed"},
    {kUnknownType, "unknown spinstand type"},
};

inline constexpr platform::Border kBorder = {.noMemory = kMemory, .unexpected = kCommunication};

} // namespace rigcom
