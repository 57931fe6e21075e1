// The error rate across the track, the "bathtub", and from it the off-track capability: the width of the part in which
// the rate stays at or below a threshold.
#pragma once

#include "capi/meas/ber/steps.h"
#include "capi/meas/job.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace capi {

/// The offsets at which a profile first and last reaches the threshold, interpolated on a logarithmic scale. Fails
/// with tkr7300_ERROR_THRESHOLD_NOT_FOUND unless it does so from above on both sides. The offsets ascend.
Range otcEdges(std::span<const double> offsets, std::span<const double> rates, double threshold);

class CBerTrackProfileSeq : public CSeqJob {
public:
    /// The outer sequence, if there is one, writes the track in place of the job.
    CBerTrackProfileSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t measFunc, std::int16_t points,
                        double range, std::int16_t ave, std::optional<Sequence> outerWriteSequence = {});

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    // The results hold for the read track offset with which they were measured.
    std::int32_t trackProfileDataQ(std::int16_t dataType, double* offsets, double* rates) const;
    std::int32_t trackProfileDataExQ(std::int16_t dataType, double* offsets, double* rates, std::int32_t* errorBytes,
                                     std::int32_t* sectorsRead, std::int32_t* sectorsNotCounted) const;
    std::int32_t calculateOtcQ(double* otc, double* plusSide, double* minusSide) const;

private:
    void followAdjacentTracks();
    void placeReads();
    void setErrorThreshold(const RateFormula&) const;
    CountList readOnce(std::int32_t revolutions) const;
    const RateRow& results() const;
    const RateRow& results(std::int16_t dataType, double* offsets) const;

    const std::int16_t points_, ave_;
    const double range_;
    const bool writesItself_;

    std::optional<Sequence> erase_, write_;
    std::optional<AdjacentTracks> written_; // what the job's own write sequence was built for
    // The channel adapts to what it reads, so each side is read from the middle outward. The middle belongs to `down_`.
    std::optional<ChannelRead> up_, down_;
    std::optional<double> centre_; // of the offsets that the reads have
    std::vector<double> offsets_;
    std::optional<RateRow> row_;
};

} // namespace capi
