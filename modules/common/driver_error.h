// What the module drivers throw inside, and the statuses that all of them share. An exported function turns it
// into its return value (see object_registry.h).
#pragma once

#include "platform/status.h"

namespace modules {

/// A failure with its status. Thrown by CErrorSys::errorReport once it is recorded, and as it stands by what lies
/// below: the VISA session, the module's processor, the trigger system.
class DriverError {
public:
    explicit DriverError(platform::Status status) : status(status) {}
    platform::Status status;
};

/// A failure of the segment and sequence stores. Nothing is recorded yet: the member that catches it reports the
/// status with its own name.
class CSeqSegErr : public DriverError {
public:
    using DriverError::DriverError;
};

namespace driver_status {

using platform::status;

inline constexpr platform::Status kFailed = status(0x80000000);
inline constexpr platform::Status kWrongModule = status(0xBFFC0011);
inline constexpr platform::Status kBusy = status(0xBFFC0D10);
inline constexpr platform::Status kNoRoom = status(0xBFFC0D11);
inline constexpr platform::Status kUnknownHandle = status(0xBFFC0D12);
inline constexpr platform::Status kOutOfRange = status(0xBFFC0D13);
inline constexpr platform::Status kNoAnswer = status(0xBFFC0D20);
inline constexpr platform::Status kWrongFirmware = status(0xBFFC0D23);
inline constexpr platform::Status kStartIgnored = status(0xBFFC0D28);

} // namespace driver_status

} // namespace modules
