#include "modules/common/sequences/seq_set.h"

#include <algorithm>
#include <atomic>

namespace modules {

std::uint32_t nextSeqSegHandle() {
    static std::atomic<std::uint32_t> last{0};
    std::uint32_t handle = ++last;
    return handle != 0 ? handle : ++last;
}

Sequence Sequence::from(std::int16_t steps, const std::int16_t* counts,
                        std::span<const std::uint32_t* const> segments) {
    Sequence sequence{.counts = {counts, counts + steps}, .segments = {}};
    for (const std::uint32_t* handles : segments) {
        platform::requirePointers(driver_status::kOutOfRange, handles);
        sequence.segments.emplace_back(handles, handles + steps);
    }
    return sequence;
}

void Sequence::copyTo(std::int16_t* steps, std::int16_t* points, std::span<std::uint32_t* const> handles) const {
    for (const std::uint32_t* array : handles)
        platform::requirePointers(driver_status::kOutOfRange, array);
    *steps = static_cast<std::int16_t>(counts.size());
    std::copy(counts.begin(), counts.end(), points);
    for (std::size_t kind = 0; kind < handles.size(); ++kind)
        std::copy(segments[kind].begin(), segments[kind].end(), handles[kind]);
}

bool CSeqSet::stepsFit(std::int64_t steps) const {
    return 1 <= steps && steps <= static_cast<std::int64_t>(limits_.steps);
}

bool CSeqSet::pointsFit(std::span<const std::int32_t> counts) const {
    std::int64_t total = 0;
    for (std::int32_t count : counts) {
        if (count < 0) return false;
        total += count;
    }
    return total <= limits_.points;
}

std::uint32_t CSeqSet::defineSeq(Sequence sequence) {
    const std::size_t steps = sequence.counts.size();
    if (!stepsFit(steps) || !pointsFit(sequence.counts)) throw CSeqSegErr(driver_status::kOutOfRange);
    if (entries_.size() >= limits_.sequences) throw CSeqSegErr(driver_status::kNoRoom);

    std::vector<std::uint32_t> words;
    for (std::size_t step = 0; step < steps; ++step) {
        words.push_back(sequence.counts[step]);
        for (std::size_t kind = 0; kind < lists_.size(); ++kind)
            words.push_back(lists_[kind]->queryDspHndl(sequence.segments[kind][step]));
    }
    std::int32_t dspHandle = module_.define(steps, words);
    forSegments(sequence, &CSegBase::link);
    std::uint32_t handle = nextSeqSegHandle();
    entries_.emplace(handle, Entry{std::move(sequence), dspHandle});
    return handle;
}

const CSeqSet::Entry& CSeqSet::find(std::uint32_t handle) const {
    auto found = entries_.find(handle);
    if (found == entries_.end()) throw CSeqSegErr(driver_status::kUnknownHandle);
    return found->second;
}

const Sequence& CSeqSet::querySeq(std::uint32_t handle) const { return find(handle).sequence; }

std::int32_t CSeqSet::queryDspHndl(std::uint32_t handle) const { return find(handle).dspHandle; }

void CSeqSet::deleteSeq(std::uint32_t handle) {
    std::int32_t dspHandle = find(handle).dspHandle;
    forSegments(find(handle).sequence, &CSegBase::unlink);
    entries_.erase(handle);
    module_.remove(dspHandle);
}

void CSeqSet::clear() {
    for (const auto& [handle, entry] : entries_)
        forSegments(entry.sequence, &CSegBase::unlink);
    entries_.clear();
}

void CSeqSet::deleteSeqAll() {
    clear();
    module_.removeAll();
}

void CSeqSet::forSegments(const Sequence& sequence, void (CSegBase::*change)(std::uint32_t)) {
    for (std::size_t kind = 0; kind < lists_.size(); ++kind)
        for (std::uint32_t segment : sequence.segments[kind])
            (lists_[kind]->*change)(segment);
}

} // namespace modules
