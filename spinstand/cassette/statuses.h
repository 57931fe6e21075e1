// The statuses of the cassette plug-ins and their base libraries. The spinstand driver translates them into its own.
#pragma once

#include "platform/status.h"

namespace cassette {

inline constexpr platform::Status kInvalidHandle = platform::status(0xBFFC0DE0);
inline constexpr platform::Status kNoMemory = platform::status(0xBFFC0DE1);
inline constexpr platform::Status kNotServed = platform::status(0xBFFC0DE2);      // name, base type or reference point
inline constexpr platform::Status kLibraryMissing = platform::status(0xBFFC0DE3); // or a function of it
inline constexpr platform::Status kInhibitArea = platform::status(0xBFFC0DE4);
inline constexpr platform::Status kNotSelected = platform::status(0xBFFC0DE5);
inline constexpr platform::Status kInvalidParameter = platform::status(0xBFFC0DE6);

} // namespace cassette
