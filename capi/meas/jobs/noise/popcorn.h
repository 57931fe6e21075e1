// Popcorn noise: the spikes that an unstable head gives just after it has written. The core writes and listens in turn,
// many times in a revolution; the parametric module makes a histogram of what it hears, or the dual counter counts it.
#pragma once

#include "capi/meas/job.h"

#include <array>
#include <cstdint>
#include <optional>

namespace capi {

class CPopcornNoiseSeq : public CSeqJob {
public:
    CPopcornNoiseSeq(CTkr7300MeasBase&, std::int32_t count);

    void run() override;

    /// The samples beyond the threshold that is set now.
    std::int32_t countQ(std::int32_t* count) const;
    std::int32_t histogramQ(double* levels, std::int32_t* counts) const;

private:
    static constexpr std::size_t kBins = 256;
    struct Histogram {
        std::array<double, kBins> levels;
        std::array<std::int32_t, kBins> counts;
        std::int32_t status;
    };

    const std::int32_t count_;
    std::optional<Histogram> histogram_;
};

class CPopcornNoiseCtSeq : public CSeqJob {
public:
    CPopcornNoiseCtSeq(CTkr7300MeasBase&, std::int32_t count);

    void run() override;

    std::int32_t countsQ(std::int32_t* positive, std::int32_t* negative) const;

private:
    struct Counts {
        std::int32_t positive, negative, status;
    };

    const std::int32_t count_;
    std::optional<Counts> counts_;
};

} // namespace capi
