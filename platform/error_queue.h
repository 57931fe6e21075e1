// The errors that nobody has asked for yet. Every library with an error query keeps one of these, told how many
// entries it holds, which of them comes out first and what happens when it is full. Safe from several threads.
#pragma once

#include <cstddef>
#include <deque>
#include <mutex>
#include <optional>
#include <utility>

namespace platform {

enum class QueueOrder { oldestFirst, latestFirst };

enum class WhenFull {
    dropOldest,
    dropNew,
    noteInPlace, // the new error is lost; the overflow entry takes one more place, where the error would have stood
    noteAtEnd,   // the new error is lost; the overflow entry comes out once, when nothing else is left
};

template <typename Entry>
class ErrorQueue {
public:
    ErrorQueue(std::size_t capacity, QueueOrder order, WhenFull whenFull)
        : capacity_(capacity), order_(order), whenFull_(whenFull) {}

    /// `overflow` is the entry that tells of the loss, should this error find no room.
    void push(Entry error, Entry overflow = {}) {
        std::lock_guard lock(mutex_);
        if (whenFull_ == WhenFull::dropOldest && entries_.size() == capacity_) entries_.pop_front();
        if (entries_.size() < capacity_)
            entries_.push_back(std::move(error));
        else if (whenFull_ == WhenFull::noteAtEnd)
            lastNote_ = std::move(overflow);
        else if (whenFull_ == WhenFull::noteInPlace && entries_.size() == capacity_)
            entries_.push_back(std::move(overflow));
    }

    std::optional<Entry> pop() {
        std::lock_guard lock(mutex_);
        if (entries_.empty()) return std::exchange(lastNote_, std::nullopt);
        const auto next = order_ == QueueOrder::oldestFirst ? entries_.begin() : std::prev(entries_.end());
        std::optional<Entry> error = std::move(*next);
        entries_.erase(next);
        return error;
    }

    void clear() {
        std::lock_guard lock(mutex_);
        entries_.clear();
        lastNote_.reset();
    }

private:
    const std::size_t capacity_;
    const QueueOrder order_;
    const WhenFull whenFull_;
    std::mutex mutex_; // guards both members below
    std::deque<Entry> entries_;
    std::optional<Entry> lastNote_;
};

} // namespace platform
