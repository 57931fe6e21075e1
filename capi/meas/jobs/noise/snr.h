// The signal-to-noise ratio in time: the amplitude of the selected pattern, against the oscilloscope's samples of the
// same track after it has been erased. So the track is left blank.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <optional>

namespace capi {

class CSnrSeq : public SeriesJob {
public:
    CSnrSeq(CTkr7300MeasBase&, std::int16_t averages);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    /// The ratios in dB.
    Series series() const override;

    std::int32_t snrQ(double* signal, double* noise, double* decibels, double* crestFactor) const;
    std::int32_t crestFactorDataQ(double* values) const { return results().crestFactor.copyTo(values); }
    std::int32_t crestFactorStatisticQ(double* mean, double* minimum, double* maximum, double* deviation) const {
        return results().crestFactor.statisticsTo(mean, minimum, maximum, deviation);
    }

private:
    /// A value for each average.
    struct Results {
        Series signal, noise, crestFactor;
    };

    void measureNoise(Results&) const;
    const Results& results() const { return completed(results_); }

    const Read amplitude_;
    const Sequence erasure_;
    const Read samples_; // a sequence of its own, for only the last record of a run is kept
    std::optional<Results> results_;
};

} // namespace capi
