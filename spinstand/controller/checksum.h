// The checksums that protect what the motion controller stores: 1 plus the whole parts of the covered variables,
// in 16 bits.
#pragma once

#include "spinstand/pmac/link.h"

namespace spinstand {

template <typename Variables>
std::int32_t checksum(CPmacLink& link, const Variables& covered) {
    std::uint32_t sum = 1;
    for (Variable variable : covered)
        sum += static_cast<std::uint32_t>(link.getVariable(variable));
    return static_cast<std::int32_t>(sum & 0xFFFF);
}

/// Controllers may hold the 16 bits as a negative number.
inline bool checksumHolds(CPmacLink& link, Variable stored, std::int32_t computed) {
    return (link.getVariable(stored) & 0xFFFF) == computed;
}

} // namespace spinstand
