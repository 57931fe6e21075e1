// The statuses that the alignment library raises itself, beside those of the test system's list. Whatever fails in the
// two drivers below passes unchanged.
#pragma once

#include "platform/failure.h"
#include "tkr7300_status.h"

namespace adapters::align {

using platform::Failure;
using platform::Status;

inline constexpr Status kTimeout = platform::status(0xBFFF0015);
// These are the spinstand driver's, and are told in its words.
inline constexpr Status kShroudOpen = platform::status(0xBFFC0D33);
inline constexpr Status kUnknownSpinstand = platform::status(0xBFFC0D38); // its type, or the size of its disk
inline constexpr Status kCassetteUndefined = platform::status(0xBFFC0D36);
inline constexpr Status kInvalidParameter = platform::status(0xBFFC0D70);

inline constexpr platform::Border kBorder = {.noMemory = tkr7300_ERROR_MEM_ALLOC, .unexpected = tkr7300_ERROR_INTERNAL};

inline void check(Status status) {
    if (status < 0) throw Failure{status};
}

} // namespace adapters::align
