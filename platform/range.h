// The limits of a setting or an argument, both of them allowed. Not-a-number lies within none.
#pragma once

#include <algorithm>
#include <cstdint>

namespace platform {

template <typename Number>
struct BasicRange {
    Number min = 0;
    Number max = 0;

    constexpr bool holds(Number value) const { return min <= value && value <= max; }
    constexpr Number clamp(Number value) const { return std::min(std::max(value, min), max); }
    void copyTo(Number* minimum, Number* maximum) const {
        *minimum = min;
        *maximum = max;
    }
};

using Range = BasicRange<double>;
using WholeRange = BasicRange<std::int32_t>;

} // namespace platform
