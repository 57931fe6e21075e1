// The part of a response that a transition shift is read from.
#pragma once

#include "wave/errors.h"

namespace tracefold {

/// The samples in a window of `width` round a bit position, which must lie within the waveform.
inline cm_vector<double> samplesAround(const cm_wave<double, double>& wave, double bitPosition, double width) {
    const cm_vector<double> x = wave.getX();
    require(x.minval() <= bitPosition && bitPosition <= x.maxval(), kInvalidRange, "invalid bit position.");
    const auto [first, last] =
        std::minmax({x.nearestIndex(bitPosition - width / 2.0), x.nearestIndex(bitPosition + width / 2.0)});
    return wave.getY().subvector(static_cast<std::size_t>(first), static_cast<std::size_t>(last));
}

} // namespace tracefold
