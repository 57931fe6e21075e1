// What all of the measurement engine shares: the core under a short name, the codes by which it knows its instruments
// and patterns, and the way in which arguments are refused.
#pragma once

#include "core/errors/error_info.h"
#include "core/interface/core.h"
#include "platform/range.h"

#include <cstdint>

namespace capi {

using Core = core::ITkr7300Core;
using core::CTestErrorInfo;
using core::ErrorSource;
using core::kNotANumber;
using platform::Range;

namespace config = core::config;
namespace gate = core::gate;
namespace instrument = core::instrument;
namespace option = core::option;
namespace parameter = core::parameter;
namespace pattern = core::pattern;
namespace trigger_delay = core::trigger_delay;

inline constexpr ErrorSource kMeasSource{"..\\meas\\ctkr7300meas"};
inline constexpr ErrorSource kJobSource{"..\\meas\\cmeasseq"};

/// What a query of the core answers through its last argument: `answer(core, &Core::channelBitRateQ)`.
template <typename Value>
Value answer(Core& core, void (Core::*query)(Value*)) {
    Value value{};
    (core.*query)(&value);
    return value;
}
template <typename Value>
Value answer(Core& core, void (Core::*query)(std::int16_t, Value*), std::int16_t about) {
    Value value{};
    (core.*query)(about, &value);
    return value;
}

/// Refuses the argument by its name unless the range holds it.
inline void requireWithin(Range range, double value, const char* name, const ErrorSource& source = kMeasSource,
                          ErrorSource::Line at = ErrorSource::Line::current()) {
    source.require(range.holds(value), name, "", at);
}

/// A range that the core reports: `rangeOf(core, &Core::writeCurrentRangeQ)`.
inline Range rangeOf(Core& core, void (Core::*query)(double*, double*)) {
    Range range{};
    (core.*query)(&range.min, &range.max);
    return range;
}

inline Range trackOffsets(Core& core) { return rangeOf(core, &Core::trackOffsetRangeQ); }
/// For what is applied on both sides of the track.
inline Range trackDistances(Core& core) { return {0, trackOffsets(core).max}; }

inline constexpr Range kFraction{0, 1};
inline constexpr Range kErasePitches{5e-8, 6e-6};
inline constexpr Range kProfilePoints{1, 201};

} // namespace capi
