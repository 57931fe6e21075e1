// What the module classes do alike with the hardware sequences of a test sequence.
#pragma once

#include <cstdint>
#include <numeric>

namespace core {

/// The points of a sequence, of which every step has a number of its own.
inline std::int32_t sumPoints(std::int16_t steps, const std::int16_t* points) {
    return steps > 0 ? std::accumulate(points, points + steps, std::int32_t{0}) : 0;
}

} // namespace core
