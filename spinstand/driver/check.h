// Argument checks of the spinstand driver. Each lets only what it names pass, so a value that is not a number fails.
#pragma once

#include "spinstand/statuses.h"

namespace spinstand::driver {

inline void require(bool condition, Status otherwise = kInvalidParameter) {
    if (!condition) throw Failure{otherwise};
}

/// Both limits are allowed.
inline void requireWithin(double lowest, double value, double highest) { require(lowest <= value && value <= highest); }

} // namespace spinstand::driver
