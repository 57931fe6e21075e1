// How much of a low-frequency pattern is left, in dB, after a high-frequency one was written over it: all round the
// track, or in some of its sectors only, so that the writer has gaps in which to cool.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <vector>

namespace capi {

class COverwriteSeq : public SeriesJob {
public:
    COverwriteSeq(CTkr7300MeasBase&, std::int16_t averages);

    void run() override;
    Series series() const override;

private:
    const SideErasures erasures_;
    const Read written_, left_;
};

/// One sector is written and `gapSectors` stay erased, in turn. The analyser keeps the trace of its last read only, so
/// each revolution is a run of its own.
class CSectoredOverwriteSeq : public SeriesJob {
public:
    CSectoredOverwriteSeq(CTkr7300MeasBase&, std::int16_t sectors, std::int16_t gapSectors, std::int16_t averages);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;
    Series series() const override;

    void rawDataSizeQ(std::int32_t* size) const;
    void referenceRawDataQ(double* levels) const { copyTrace(reference_, levels); }
    void residualRawDataQ(std::int16_t revolution, double* levels) const;

private:
    /// What one revolution gave, in dBm; until then neither is there.
    struct Turn {
        Series level{{}, tkr7300_ERROR_DATA_CORRUPT};
        Series trace{{}, tkr7300_ERROR_DATA_CORRUPT};
    };

    Turn take(const Read&, double frequency);
    std::size_t tracePoints() const;
    void copyTrace(const Turn&, double* levels) const;

    const SideErasures erasures_;
    const Read written_;
    const Sequence overwriting_;
    const Read left_;
    Turn reference_;
    std::vector<Turn> residuals_;
};

} // namespace capi
