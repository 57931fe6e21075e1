// The kinds of segments of a K7161 whose callers hand over more than one plain array, and its kinds of sequences. Each
// records a failure with the name of the function that was called.
#pragma once

#include "modules/common/sequences/segment_kind.h"
#include "modules/common/sequences/seq_set.h"
#include "modules/vmxt7161/module_store.h"

#include <array>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace modules::k7161 {

/// Of each kind.
inline constexpr std::size_t kMostSegments = 256, kMostSequences = 256;

/// A pulse on a BNC output.
struct Pulse {
    double delay, width; // seconds
};

class BncSegments : public SegmentKind<Pulse> {
public:
    using SegmentKind::SegmentKind;
    std::uint32_t define(std::int16_t count, const double* delays, const double* widths);
    void redefine(std::uint32_t handle, std::int16_t count, const double* delays, const double* widths);
    void query(std::uint32_t handle, std::int16_t* count, double* delays, double* widths);
};

class StimulusSegments : public SegmentKind<double> {
public:
    using SegmentKind::SegmentKind;
    std::uint32_t define(std::int16_t mode, std::int16_t count, const double* values);
    void redefine(std::uint32_t handle, std::int16_t mode, std::int16_t count, const double* values);
    void query(std::uint32_t handle, std::int16_t* mode, std::int16_t* count, double* values);
    /// Refuses a segment of another mode.
    void queryCurrents(std::uint32_t handle, std::int16_t* count, double* currents);
};

/// Each position may count from a base segment; `bases` may be null.
class PositionSegments : public SegmentKind<double> {
public:
    using SegmentKind::SegmentKind;
    std::uint32_t define(std::int16_t count, const double* positions, const std::uint32_t* bases);
    void redefine(std::uint32_t handle, std::int16_t count, const double* positions, const std::uint32_t* bases);
    void query(std::uint32_t handle, std::int16_t* count, double* positions, std::uint32_t* bases);
};

class BaseSegments : public SegmentKind<double> {
public:
    using SegmentKind::SegmentKind;
    std::uint32_t define(double position) { return SegmentKind::define(1, &position); }
    void redefine(std::uint32_t handle, double position) { SegmentKind::redefine(handle, 1, &position); }
    double query(std::uint32_t handle) { return kept(handle).values.front(); }
};

/// The sequences of one type, on as many lists of segments as a step names.
class CSeq7161 {
public:
    CSeq7161(CommandPort& port, SequenceType type, std::string name, std::vector<CSegBase*> lists)
        : errors_(port.errors), name_(std::move(name)), store_(port, type),
          set({.sequences = kMostSequences}, std::move(lists), store_) {}

    std::uint32_t define(std::int16_t steps, const std::int16_t* counts, const std::uint32_t* segments) {
        return defineSeq(steps, counts, {segments});
    }
    void query(std::uint32_t handle, std::int16_t* steps, std::int16_t* counts, std::uint32_t* segments) {
        querySeq(handle, steps, counts, {segments});
    }
    std::uint32_t defineSeq(std::int16_t steps, const std::int16_t* counts,
                            const std::vector<const std::uint32_t*>& segments);
    void querySeq(std::uint32_t handle, std::int16_t* steps, std::int16_t* counts,
                  const std::vector<std::uint32_t*>& segments);
    void deleteSeq(std::uint32_t handle);

private:
    CErrorSys& errors_;
    const std::string name_;
    SequenceStore store_;

public:
    CSeqSet set;
};

} // namespace modules::k7161
