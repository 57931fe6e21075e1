// The amplitude across a track: it is written once and read at a list of offsets, in one direction or in both. The
// width of the track and the offset between reader and writer follow from the shape of that profile.
#pragma once

#include "capi/meas/evaluation/curve.h"
#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

namespace capi {

/// In which order a profile reads its offsets.
namespace scan_mode {
enum : std::int16_t { kForward = 1, kBackward = 2, kBoth = 3 };
}
/// Which of those scans a query gives.
namespace direction {
enum : std::int16_t { kMean = 1, kForward = 2, kBackward = 3 };
}

/// Adds a segment that moves to each offset and reads there.
Read addScan(CTkr7300MeasBase&, const Sequence&, std::span<const double> offsets, const Primitive& read);

/// A profile's flanks, and what follows from them.
struct TrackShape {
    /// What is taken for the middle of the track.
    enum Centre : std::int16_t { kBetweenFlanks = 0, kAtPeak = 1, kAtApex = 2 };
    static void check(std::int16_t centre) {
        requireWithin({kBetweenFlanks, kAtApex}, centre, "rwOffsPos", kJobSource);
    }

    Flanks flanks;
    double base;
    Point peak;

    double centre(std::int16_t which) const;
    double width() const { return flanks.at((base + peak.y) / 2).width(); }
    /// How far a flank needs from the base to the peak.
    double flankWidth() const { return (flanks.at(base).width() - flanks.at(peak.y).width()) / 2; }
};

class CTrackProfileSeq : public CMeasSeq {
public:
    CTrackProfileSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t mode, std::int16_t measFunc,
                     std::int16_t points, const double* offsets);

    void run() override;

    /// In the order of the list of offsets. A profile that knows where the head really was can correct its values.
    virtual Series profile(std::int16_t direction, std::int16_t dataType, bool corrected = true) const;
    /// Where the mean profile has half the height of its peak.
    Edges halfHeight(std::int16_t dataType) const;
    /// Of each value that the forward scan has read.
    std::vector<std::int32_t> forwardStatuses() const { return completed(forward_).statuses(); }

    std::int32_t dataQ(std::int16_t direction, std::int16_t dataType, std::int16_t correction, double* values) const;
    std::int32_t trackWidthQ(std::int16_t dataType, double* width) const;
    std::int32_t readWriteOffsetQ(std::int16_t dataType, double* offset) const;
    std::int32_t offsetAndWidthQ(std::int16_t dataType, double baseLevel, std::int16_t centre, double low, double high,
                                 std::int16_t correction, double* offset, double* flankWidth, double* width) const;

protected:
    /// Checks its arguments and leaves the sequence empty, for the two steps below and whatever goes between them.
    CTrackProfileSeq(CTkr7300MeasBase&, MeasJobType, std::int16_t mode, std::int16_t measFunc, std::int16_t points,
                     const double* offsets);
    /// Erases the band and writes, as far as the sequence type says; it may go up to `lastType`.
    void addWriting(std::int16_t seqType, std::int16_t lastType);
    /// Ends the sequence.
    void addScans();

    /// What a direction gives, in the order of the list, of the scans that `scan` gives in their own order.
    Series byDirection(std::int16_t direction, const std::function<Series(bool forward)>& scan) const;
    Series valuesOf(const Readings&, std::int16_t dataType) const;

    const std::int16_t mode;
    const std::vector<double> offsets;
    const AmplitudeFunction function;

private:
    void requireTwoPoints() const;

    std::optional<Read> forward_, backward_;
};

/// The narrow-band profile of a track that was made narrow by erasing beside it.
class CMicroTrackProfileSeq : public CTrackProfileSeq {
public:
    enum EraseMode : std::int16_t { kOneSide = 1, kBothSides = 2 };

    CMicroTrackProfileSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t mode, std::int16_t eraseMode,
                          double erasePosition, std::int16_t points, const double* offsets);

    void erasePosition(double position);

private:
    const Segment trimming_;
};

} // namespace capi
