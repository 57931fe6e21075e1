// Limits of a setting, both of them allowed. Not-a-number lies within none.
#pragma once

#include "core/errors/error_info.h"

#include <algorithm>

namespace core {

struct Range {
    double min = 0.0;
    double max = 0.0;

    constexpr bool holds(double value) const { return within(value, min, max); }
    constexpr double clamp(double value) const { return std::min(std::max(value, min), max); }
    void copyTo(double* minimum, double* maximum) const {
        *minimum = min;
        *maximum = max;
    }
};

/// What a query of the form `(minimum*, maximum*)` answers.
template <typename Object, typename Owner, typename Number>
Range rangeOf(const Object& object, void (Owner::*query)(Number*, Number*) const) {
    Number min = 0, max = 0;
    (object.*query)(&min, &max);
    return {static_cast<double>(min), static_cast<double>(max)};
}

} // namespace core
