// Track offset compensation. A pattern of two bursts, one after the other and on either side of its position, stays at
// the start of the revolution; reading it tells how far the head has drifted, and the core's compensation value takes
// that away from every track offset. The session keeps one: `meas.kept<CTrackOffsetCompensation>()`.
#pragma once

#include "capi/meas/position/marks.h"

#include <cstdint>
#include <limits>
#include <optional>

namespace capi {

class CTrackOffsetCompensation {
public:
    explicit CTrackOffsetCompensation(CTkr7300MeasBase& meas) : meas_(meas) {}

    /// Writes the pattern and measures its reference.
    void writePattern();
    /// The same, after it has set the pattern's offset to half the width of a burst, where the reader hears both best.
    void writePatternAuto();

    /// From now on the head belongs where it is now. The reference holds until the pattern's settings change.
    void measureReference();
    /// Fails unless the reference tells positions.
    void computeCompensation() { referenced().flank(); }

    double measurePositionError();
    void applyCompensation();
    /// Runs a sequence right after a correction.
    void runOnTrack(const Sequence&);

private:
    struct Shape {
        CompensationPattern pattern;
        double position;
        Profile profile;

        bool operator==(const Shape&) const = default;
    };

    Shape wanted() const;
    Marks& referenced();

    CTkr7300MeasBase& meas_;
    Shape shape_{};                                                // of the marks
    double erasedLevel_ = std::numeric_limits<double>::infinity(); // until this session writes a pattern
    std::optional<Marks> marks_;
};

/// One operation of the session's compensation as a job.
class CompensationJob : public CSeqJob {
public:
    using Operation = void (CTrackOffsetCompensation::*)();

    CompensationJob(CTkr7300MeasBase& meas, Operation operation)
        : CSeqJob(meas, MeasJobType::other), operation_(operation) {}

    void run() override { (meas.kept<CTrackOffsetCompensation>().*operation_)(); }

private:
    const Operation operation_;
};

/// Measures the error and leaves it as it is.
class PositionErrorJob : public CSeqJob {
public:
    explicit PositionErrorJob(CTkr7300MeasBase& meas) : CSeqJob(meas, MeasJobType::positionError) {}

    void run() override;
    void positionErrorQ(double* error) const;

private:
    std::optional<double> error_;
};

} // namespace capi
