// The jobs that cross a band wider than the fine positioner reaches: erasing it, and searching it for a track. The head
// itself steps across, and at each of its stops the fine positioner takes a batch of points. The band has its middle
// where the head stands, and ends where the data area does.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <span>

namespace capi {

class WideBandJob : public CMeasSeq {
protected:
    /// `range` is the whole width.
    WideBandJob(CTkr7300MeasBase&, MeasJobType, double range, double pitch, const Range& pitches);

    /// Gets the radii of a batch's points after the sequence has run there.
    using AfterBatch = std::function<void(std::span<const double> radii)>;
    /// Runs the sequence, which holds `batch`, at each stop. When that fails or is aborted, the head goes back.
    void cross(const AfterBatch& = {});
    void returnToStart() const;
    void moveHeadTo(double radius) const;

private:
    /// Where the head stood when the run began.
    struct Start {
        double radius = 0, skew = 0;
        std::optional<std::int32_t> track;
    };

    Range dataArea() const;

    const double range_;
    const double step_; // from one point to the next
    Start start_;
    bool hasMoved_ = false;

protected:
    /// It moves to each point of a batch; the job adds what happens there.
    const Segment batch;
};

/// Ends where it began.
class CEraseWideBandSeq : public WideBandJob {
public:
    CEraseWideBandSeq(CTkr7300MeasBase&, double range, double pitch);

    void run() override;
};

/// Ends with the reader, at its read offset, where it heard the most.
class CSearchTrackSeq : public WideBandJob {
public:
    CSearchTrackSeq(CTkr7300MeasBase&, double range, double pitch, std::int16_t measFunc);

    void run() override;

private:
    const AmplitudeFunction function_;
    const Read read_;
};

} // namespace capi
