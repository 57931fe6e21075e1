// The limits of a setting, as the system's modules report them.
#pragma once

#include "core/errors/error_info.h"
#include "platform/range.h"

namespace core {

using platform::Range;

/// What a query of the form `(minimum*, maximum*)` answers.
template <typename Object, typename Owner, typename Number>
Range rangeOf(const Object& object, void (Owner::*query)(Number*, Number*) const) {
    Number min = 0, max = 0;
    (object.*query)(&min, &max);
    return {static_cast<double>(min), static_cast<double>(max)};
}

} // namespace core
