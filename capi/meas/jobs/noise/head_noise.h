// The noise of the reader itself at one frequency, over a list of sense stimuli: as it is (baseline popping), and just
// after a write (SHNR). Both give it as a ratio to a reference level, and listen to the disk as they find it.
#pragma once

#include "capi/meas/jobs/recipe.h"
#include "capi/meas/jobs/sweeps/stimulus_unit.h"

#include <cstdint>
#include <optional>

namespace capi {

/// The reference is the level at the session's own stimulus.
class CBaselinePoppingSeq : public CMeasSeq {
public:
    CBaselinePoppingSeq(CTkr7300MeasBase&, std::int16_t points, const double* stimuli);

    void run() override;

    std::int32_t dataQ(double* ratios) const { return series().copyTo(ratios); }
    std::int32_t maximumQ(double* ratio) const;

private:
    Series series() const;

    const StimulusUnit unit_;
    ReadAddress reference_, levels_;
};

/// The reference of each stimulus is its level at the read offset, before anything is written.
class CShnrSeq : public CMeasSeq {
public:
    CShnrSeq(CTkr7300MeasBase&, std::int16_t stimulusCount, const double* stimuli, std::int16_t offsetCount,
             const double* offsets, std::int16_t averages);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    /// Of the point with the largest ratio.
    std::int32_t shnrQ(double* volts, double* reference, double* decibels) const;
    /// Of one stimulus at all offsets.
    std::int32_t dataQ(std::int16_t stimulus, double* volts, double* reference, double* decibels) const;

private:
    /// Means over the averages. The levels of a stimulus follow each other.
    struct Means {
        Series references, levels;
        std::size_t offsets;

        double decibelsAt(std::size_t point) const;
        std::int32_t status() const { return graverOf(references.status, levels.status); }
    };

    Means means() const;

    const StimulusUnit unit_;
    const std::int16_t averages_;
    const Sequence before_; // of the references; with them the other would be too long for the instruments
    ReadAddress references_, levels_;
    std::optional<Series> referenceVolts_; // of the last run
};

} // namespace capi
