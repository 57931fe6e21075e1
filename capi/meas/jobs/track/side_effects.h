// What the head does to the side of its track: how much of a track the reader hears from beside it, and how much is
// left of a track after the writer has passed beside it. Both are shares of the track's own amplitude.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>

namespace capi {

class CSideEffectSeq : public SeriesJob {
public:
    /// The kind is sideReading or sideErase.
    CSideEffectSeq(CTkr7300MeasBase&, MeasJobType kind, std::int16_t averages, double offset);

    Series series() const override { return amplitudeRatios(affected_, whole_); }

private:
    const Primitive aside_;
    const Read whole_, affected_;
};

} // namespace capi
