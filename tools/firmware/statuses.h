// How an update fails: with a status of VISA as it came, or with the engine's only one.
#pragma once

#include "platform/failure.h"

namespace firmware {

inline constexpr platform::Status kFailed = platform::status(0x80000000);
inline constexpr platform::Border kBorder = {.noMemory = kFailed, .unexpected = kFailed};

/// kFailed with the reason, which the console program tells on its standard error output.
struct [[gnu::visibility("default")]] Refusal : platform::Failure {
    explicit Refusal(const char* reason) : Failure{kFailed}, reason(reason) {}
    const char* reason;
};

} // namespace firmware
