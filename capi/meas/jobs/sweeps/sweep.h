// One measurement function at each value of a list: of write currents, sense stimuli, bit rates or precompensations.
// The track is erased and written anew for each point. The list belongs to the segment, and a kind of sweep is no more
// than the choice of the primitives that follow it.
#pragma once

#include "capi/meas/jobs/recipe.h"
#include "capi/meas/jobs/sweeps/stimulus_unit.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace capi {

struct SweepKind;

class CSweepSeq : public CMeasSeq {
public:
    CSweepSeq(CTkr7300MeasBase&, MeasJobType, std::int16_t measFunc, std::int16_t points, const double* list);

    void run() override;

    /// In the order of the list.
    std::int32_t dataQ(std::int16_t dataType, double* values) const { return series(dataType).copyTo(values); }
    /// Of a roll-off: the bit rate above that of the largest value at which half of it is left.
    std::int32_t d50Q(std::int16_t dataType, double* bitRate) const;

private:
    bool runsPointByPoint() const;
    std::int16_t sweptParameter() const;
    void addPoint();
    double frequencyAt(double bitRate) const;
    void measure(double bitRate, std::vector<Readings>& results) const;
    Series series(std::int16_t dataType) const;

    const SweepKind& kind_;
    const std::int16_t measFunc_;
    const StimulusUnit stimulus_;
    const std::vector<double> list_;
    const Segment segment_;
    std::optional<SideErasures> sideErasures_;
    std::vector<ReadAddress> reads_;               // two for overwrite and NLTS, else one
    std::optional<std::vector<Readings>> results_; // of these
};

} // namespace capi
