// The segments of a module's measurement sequences. A segment is a short list of values of one kind; it lives in a
// list here, which answers all queries, and in the module, which knows it by a number of its own. One list for each
// kind, whatever the driver: what differs is the check of a value, how the values travel (CSegDsp) and what a refused
// redefinition leaves behind.
#pragma once

#include "modules/common/statuses.h"
#include "platform/failure.h"

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <utility>
#include <vector>

namespace modules {

/// A failure of the segment and sequence stores. Nothing is recorded yet: the member that catches it reports the
/// status with its own name.
struct CSeqSegErr : platform::Failure {
    explicit CSeqSegErr(platform::Status status) : Failure{status} {}
};

/// Issues the numbers by which callers name segments and sequences; no two in a driver are equal.
std::uint32_t nextSeqSegHandle();

/// What a sequence needs of a segment list, and a list of the one whose segments its own ones refer to. An unknown
/// handle is thrown as CSeqSegErr.
class CSegBase {
public:
    virtual ~CSegBase() = default;
    virtual bool contains(std::uint32_t handle) const = 0;
    /// The module's number of a segment.
    virtual std::int32_t queryDspHndl(std::uint32_t handle) const = 0;
    // A linked segment is in use: it can be redefined, but not deleted. Each link is undone by one unlink.
    virtual void link(std::uint32_t handle) = 0;
    virtual void unlink(std::uint32_t handle) = 0;
};

/// The values of a segment on their way to the module.
struct SegmentMessage {
    int type;
    std::size_t count;                // values of the segment
    std::int16_t mode;                // see CSegList::Segment
    std::vector<std::uint32_t> words; // the values as the list's `encode` made them
};

/// How the segments of a driver reach its module, one for all its lists. A refusal is thrown as CSeqSegErr.
class CSegDsp {
public:
    virtual ~CSegDsp() = default;
    /// Gives the module's number of the new segment. When it throws, the module has kept nothing.
    virtual std::int32_t define(const SegmentMessage& segment) = 0;
    virtual void redefine(std::int32_t dspHandle, const SegmentMessage& segment) = 0;
    virtual void remove(int type, std::int32_t dspHandle) = 0;
    virtual void removeAll(int type) = 0;
};

/// The check of lists whose values have a lowest and a highest one, both allowed. Not-a-number is outside.
template <typename T>
auto within(T lowest, T highest) {
    return [=](const T& value) { return lowest <= value && value <= highest; };
}

template <typename T>
class CSegList final : public CSegBase {
public:
    struct Segment {
        std::vector<T> values = {};
        std::int16_t mode = 0;                 // one number more for the whole segment, where a kind has it
        std::vector<std::uint32_t> links = {}; // per value a segment of the base list, 0 for none; or empty
    };
    enum class Refused { keepsNewValues, restoresOldValues };
    struct Rules {
        int type; // the module's number of the kind
        std::size_t maxCount = 1024;
        std::size_t capacity = 128;
        std::function<bool(const T&)> allowed;
        std::function<std::vector<std::uint32_t>(const Segment&)> encode;
        Refused redefinition = Refused::keepsNewValues;
    };

    /// `base` is the list that links lead to. Both it and `module` outlive the list.
    CSegList(Rules rules, CSegDsp& module, CSegBase* base = nullptr)
        : rules_(std::move(rules)), module_(module), base_(base) {}
    ~CSegList() override { clear(); }

    std::size_t maxCount() const { return rules_.maxCount; }

    /// Gives the handle of the new segment. A refusal leaves none.
    std::uint32_t defineSeg(Segment segment) {
        if (entries_.size() >= rules_.capacity) throw CSeqSegErr(driver_status::kNoRoom);
        check(segment);
        std::int32_t dspHandle = module_.define(message(segment));
        forLinks(segment, &CSegBase::link);
        std::uint32_t handle = nextSeqSegHandle();
        entries_.emplace(handle, Entry{std::move(segment), dspHandle, 0});
        return handle;
    }

    /// A segment that a sequence uses can be redefined, too.
    void redefineSeg(std::uint32_t handle, Segment segment) {
        Entry& entry = find(handle);
        check(segment);
        Segment old = replace(entry, std::move(segment));
        try {
            module_.redefine(entry.dspHandle, message(entry.segment));
        } catch (...) {
            if (rules_.redefinition == Refused::restoresOldValues) replace(entry, std::move(old));
            throw;
        }
    }

    const Segment& querySeg(std::uint32_t handle) const { return find(handle).segment; }

    /// Refuses a segment in use. A refusal of the module comes after the segment is gone here.
    void deleteSeg(std::uint32_t handle) {
        const Entry& entry = find(handle);
        if (entry.users > 0) throw CSeqSegErr(driver_status::kUnknownHandle);
        std::int32_t dspHandle = entry.dspHandle;
        forLinks(entry.segment, &CSegBase::unlink);
        entries_.erase(handle);
        module_.remove(rules_.type, dspHandle);
    }

    /// Forgets all segments, here only. The sequences must be gone.
    void clear() {
        for (const auto& [handle, entry] : entries_)
            forLinks(entry.segment, &CSegBase::unlink);
        entries_.clear();
    }
    /// The same here and in the module.
    void deleteSegAll() {
        clear();
        module_.removeAll(rules_.type);
    }

    bool contains(std::uint32_t handle) const override { return entries_.contains(handle); }
    std::int32_t queryDspHndl(std::uint32_t handle) const override { return find(handle).dspHandle; }
    void link(std::uint32_t handle) override { ++find(handle).users; }
    void unlink(std::uint32_t handle) override { --find(handle).users; }

private:
    struct Entry {
        Segment segment;
        std::int32_t dspHandle;
        int users;
    };

    const Entry& find(std::uint32_t handle) const {
        auto found = entries_.find(handle);
        if (found == entries_.end()) throw CSeqSegErr(driver_status::kUnknownHandle);
        return found->second;
    }
    Entry& find(std::uint32_t handle) { return const_cast<Entry&>(std::as_const(*this).find(handle)); }

    void check(const Segment& segment) const {
        bool good = !segment.values.empty() && segment.values.size() <= rules_.maxCount;
        good = good && (segment.links.empty() || (base_ && segment.links.size() == segment.values.size()));
        for (std::uint32_t link : segment.links)
            good = good && (link == 0 || base_->contains(link));
        for (const T& value : segment.values)
            good = good && rules_.allowed(value);
        if (!good) throw CSeqSegErr(driver_status::kOutOfRange);
    }

    SegmentMessage message(const Segment& segment) const {
        return {rules_.type, segment.values.size(), segment.mode, rules_.encode(segment)};
    }

    Segment replace(Entry& entry, Segment segment) {
        forLinks(segment, &CSegBase::link);
        forLinks(entry.segment, &CSegBase::unlink);
        return std::exchange(entry.segment, std::move(segment));
    }

    void forLinks(const Segment& segment, void (CSegBase::*change)(std::uint32_t)) {
        for (std::uint32_t link : segment.links)
            if (link != 0) (base_->*change)(link);
    }

    const Rules rules_;
    CSegDsp& module_;
    CSegBase* const base_;
    std::map<std::uint32_t, Entry> entries_;
};

} // namespace modules
