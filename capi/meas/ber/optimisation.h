// The jobs that prepare the read channel for a head, on boards that can be optimised: the range of the channel
// quality, and the search for the best registers. They leave their results in the channel.
#pragma once

#include "capi/meas/ber/steps.h"
#include "capi/meas/job.h"

#include <cstdint>

namespace capi {

/// Finds the range in which the channel quality of the track can be measured.
class QualityLevel {
public:
    QualityLevel(CTkr7300MeasBase&, std::int16_t seqType);

    /// Erases first, if the sequence type says so. Raises `failure` when the range does not settle.
    void adjust(std::int32_t failure) const;
    /// Leaves the head at the read offset, on a track that was written unless the type is to read only.
    void measure() const { meas_.runner.runSequence(measure_.handle()); }

private:
    CTkr7300MeasBase& meas_;
    const Sequence measure_;
    const bool erases_;
};

class CBerAutoRangeJob : public CSeqJob {
public:
    explicit CBerAutoRangeJob(CTkr7300MeasBase&);

    void run() override;

private:
    const QualityLevel level_;
};

/// The core chooses the registers' values; the job runs its sweeps until it has seen enough.
class CBerOptimizeJob : public CSeqJob {
public:
    explicit CBerOptimizeJob(CTkr7300MeasBase&);

    void run() override;

private:
    void optimise(std::int16_t category, const ChannelRead& sweep) const;

    const QualityLevel level_;
    const ChannelRead writingSweep_, readingSweep_;
};

} // namespace capi
