// The error rate or the channel quality of one track, at 1 to 64 points that each write the track anew. While the
// compensation pattern is switched on, the job takes a second form that keeps the head on the track.
#pragma once

#include "capi/meas/ber/steps.h"
#include "capi/meas/job.h"

#include <cstdint>
#include <memory>
#include <optional>

namespace capi {

/// Writes the selected pattern of the read channel.
class BerWriteJob : public CMeasSeq {
public:
    BerWriteJob(CTkr7300MeasBase&, double offset, std::int16_t counts = 1);

    void run() override;

private:
    std::optional<Sequence> rest_; // for what one sequence can't hold
};

class CBerSeq : public CSeqJob {
public:
    /// The function is option::kBer or option::kChannelQuality.
    CBerSeq(CTkr7300MeasBase&, std::int16_t measFunc, std::int16_t seqType, std::int16_t ave);
    ~CBerSeq() override;

    void run() override;
    void print(std::uint32_t fileDescriptor) override;
    void keepResults() override;

    // Sums over all points.
    std::int32_t berQ(double* ber, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                      std::int32_t* sectorsNotCounted) const;
    std::int32_t berExQ(double* ber, std::int32_t* errorBytes, std::int32_t* furtherErrors, std::int32_t* sectorsRead,
                        std::int32_t* sectorsNotCounted) const;
    std::int32_t channelQualityQ(double* quality, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                                 std::int32_t* sectorsNotCounted) const;

    // Point by point.
    void berDataSizeQ(std::int32_t* points) const { *points = plan_.ave; }
    std::int32_t berDataQ(std::int32_t* errorBytes, std::int32_t* sectorsNotCounted) const;
    std::int32_t berDataExQ(std::int32_t* errorBytes, std::int32_t* furtherErrors,
                            std::int32_t* sectorsNotCounted) const;

    // Sector by sector.
    void sectorErrorCountSizeQ(std::int32_t* sectors) const;
    std::int32_t sectorErrorCountQ(std::int32_t* errorBytes, std::int32_t* notCounted) const;
    std::int32_t sectorErrorCountExQ(std::int32_t* errorBytes, std::int32_t* furtherErrors,
                                     std::int32_t* notCounted) const;
    void channelQualityRawDataSizeQ(std::int32_t* sectors) const;
    std::int32_t channelQualityRawDataQ(double* qualities, std::int32_t* errorBytes) const;

    std::int32_t errorLengthHistogramQ(std::int32_t* histogram) const;
    // Of the last read.
    void errorRawDataSizeQ(std::int32_t* errors) const;
    std::int32_t errorRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* readBytes,
                               std::int32_t* writtenBytes) const;

    struct Plan {
        Primitive read;
        std::int16_t seqType;
        std::int16_t ave;
    };
    class Form;

private:
    /// What was in force during a run.
    struct Format {
        std::int32_t sectorDataLength;
        bool logsSectors;
    };

    const Form& results() const;
    CountList loggedSectors() const;
    std::int32_t sums(Counts& total, double* value, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                      std::int32_t* sectorsNotCounted) const;

    const Plan plan_;
    std::unique_ptr<Form> form_;
    bool compensated_ = false;
    std::optional<Format> format_; // of the last run, when that was complete
};

} // namespace capi
