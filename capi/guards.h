// What a function needs before it can do its work. Each exported function names its guards; however they are written
// there, they are tried in the order in which they stand here.
#pragma once

#include "capi/meas/common.h"

#include <cstdint>

namespace capi {

class CTkr7300App;

struct Guards {
    std::uint32_t conditions = 0;
    /// Numbers that must not name optional patterns, which belong to measurements.
    std::int16_t patterns[2] = {pattern::kSelected, pattern::kSelected};

    constexpr bool has(const Guards& guard) const { return (conditions & guard.conditions) != 0; }
    /// Raises the error of the first condition that does not hold. The first two below are the caller's business.
    void check(CTkr7300App&) const;
};

/// Patterns stand last.
constexpr Guards operator|(const Guards& first, Guards second) {
    second.conditions |= first.conditions;
    return second;
}

/// The position-control option, which is asked for before the session is.
inline constexpr Guards kPositionControl{1 << 0};
/// Not a condition: the function takes no lock and leaves a running job alone.
inline constexpr Guards kNoLock{1 << 1};

inline constexpr Guards kOptionalAnalyser{1 << 2};
inline constexpr Guards kReadChannel{1 << 3};
inline constexpr Guards kOscilloscope{1 << 4};
inline constexpr Guards kDualCounter{1 << 5};
inline constexpr Guards kDriveOff{1 << 6};
inline constexpr Guards kSenseCurrentMode{1 << 7};
inline constexpr Guards kDriveOn{1 << 8};
/// What not every board of the read channel can do.
inline constexpr Guards kErrorThreshold{1 << 9};
inline constexpr Guards kOptimization{1 << 10};
/// User sequences may use the read channel.
inline constexpr Guards kUdsState{1 << 11};

constexpr Guards sequenceItem(std::int16_t item) { return item == config::kReadErrorRepetition ? kUdsState : Guards{}; }
constexpr Guards sequenceModule(std::int16_t module) {
    return module == instrument::kReadChannel ? kUdsState : Guards{};
}
constexpr Guards plainPatterns(std::int16_t first, std::int16_t second) { return {0, {first, second}}; }
constexpr Guards plainPattern(std::int16_t number) { return plainPatterns(number, pattern::kSelected); }

} // namespace capi
