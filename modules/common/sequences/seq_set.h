// The measurement sequences of a module: steps that each name a number of points and one segment of every kind. A
// sequence lives here, which answers all queries and keeps its segments from being deleted, and in the module.
#pragma once

#include "modules/common/sequences/segments.h"

#include <cstdint>
#include <map>
#include <span>
#include <vector>

namespace modules {

struct Sequence {
    std::vector<std::int32_t> counts;                 // points of each step
    std::vector<std::vector<std::uint32_t>> segments; // segments[kind][step], the kinds in the order of the lists

    // The arrays of a driver's callers have an entry for each step, and `segments` one array for each kind.
    static Sequence from(std::int16_t steps, const std::int16_t* counts,
                         std::span<const std::uint32_t* const> segments);
    void copyTo(std::int16_t* steps, std::int16_t* counts, std::span<std::uint32_t* const> segments) const;
};

/// How the sequences of a driver reach its module. A refusal is thrown as CSeqSegErr.
class CSeqDsp {
public:
    virtual ~CSeqDsp() = default;
    /// Each step is its points, then the module's numbers of its segments. Gives the module's number of the sequence.
    /// When it throws, the module has kept nothing.
    virtual std::int32_t define(std::size_t steps, std::span<const std::uint32_t> stepWords) = 0;
    virtual void remove(std::int32_t dspHandle) = 0;
    virtual void removeAll() = 0;
};

class CSeqSet {
public:
    struct Limits {
        std::size_t sequences;
        std::size_t steps = 1024;
        std::int32_t points = 1024; // of all steps together
    };

    /// `lists` has one segment list for each kind. They and `module` outlive the set.
    CSeqSet(Limits limits, std::vector<CSegBase*> lists, CSeqDsp& module)
        : limits_(limits), lists_(std::move(lists)), module_(module) {}

    bool stepsFit(std::int64_t steps) const;
    /// Whether no count is negative and all of them together stay within the points of a sequence.
    bool pointsFit(std::span<const std::int32_t> counts) const;

    // An unknown handle and a refusal are thrown as CSeqSegErr.
    std::uint32_t defineSeq(Sequence sequence);
    const Sequence& querySeq(std::uint32_t handle) const;
    std::int32_t queryDspHndl(std::uint32_t handle) const;
    /// A refusal of the module comes after the sequence is gone here.
    void deleteSeq(std::uint32_t handle);
    /// Forgets all sequences, here only.
    void clear();
    /// The same here and in the module.
    void deleteSeqAll();

private:
    struct Entry {
        Sequence sequence;
        std::int32_t dspHandle;
    };
    const Entry& find(std::uint32_t handle) const;
    void forSegments(const Sequence& sequence, void (CSegBase::*change)(std::uint32_t));

    const Limits limits_;
    const std::vector<CSegBase*> lists_;
    CSeqDsp& module_;
    std::map<std::uint32_t, Entry> entries_;
};

} // namespace modules
