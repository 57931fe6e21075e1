// The jobs that only write or erase, within the reach of the fine positioner: one track, the same track many times, a
// band, bursts in the sectors of a track, and writing without end. None of them has results.
#pragma once

#include "capi/meas/job.h"

#include <cstdint>

namespace capi {

/// One track, by the kind: erase, write or eraseWrite.
class CWriteEraseSeq : public CMeasSeq {
public:
    CWriteEraseSeq(CTkr7300MeasBase&, MeasJobType kind, double offset = 0);

    /// Where the next runs act.
    CWriteEraseSeq& setOffset(double offset);

private:
    const Segment steps_;
    double offset_;
};

/// The session keeps one of each in the instruments: `meas.kept<StandingErase>().setOffset(offset).run()`.
template <MeasJobType kind>
struct StandingJob : CWriteEraseSeq {
    explicit StandingJob(CTkr7300MeasBase& meas) : CWriteEraseSeq(meas, kind) {}
};
using StandingWrite = StandingJob<MeasJobType::write>;
using StandingErase = StandingJob<MeasJobType::erase>;

/// Erases at both ends of a band and between them, in even steps of at most the pitch.
class CEraseBandSeq : public CMeasSeq {
public:
    CEraseBandSeq(CTkr7300MeasBase&, double start, double stop, double pitch);
    /// From -range to +range.
    CEraseBandSeq(CTkr7300MeasBase&, double range, double pitch);
};

/// The same as a part of another job's sequence; the arguments have been checked.
Segment eraseBandSegment(CTkr7300MeasBase&, double start, double stop, double pitch);
/// How many steps of at most the pitch cross a distance.
std::int32_t stepsAcross(double distance, double pitch);
/// How many whole steps fit into it.
std::int32_t stepsWithin(double distance, double step);

/// The same track again and again, by the kind: erase or write.
class CMultipleWriteSeq : public CSeqJob {
public:
    static constexpr Range kCounts{1, 1000000};

    CMultipleWriteSeq(CTkr7300MeasBase&, MeasJobType kind, double offset, std::int32_t count);

    void run() override;

private:
    const double offset_;
    const std::int32_t count_;
};

/// The burst of the session's settings, in each of so many sectors.
class CWriteBurstSeq : public CSeqJob {
public:
    CWriteBurstSeq(CTkr7300MeasBase&, std::int16_t sectors, double offset);

    void run() override;

private:
    const std::int16_t sectors_;
    const double offset_;
};

/// Writes until it is aborted.
class CFreeRunWriteSeq : public CSeqJob {
public:
    explicit CFreeRunWriteSeq(CTkr7300MeasBase& meas) : CSeqJob(meas, MeasJobType::other) {}

    void run() override;
};

} // namespace capi
