#include "spinstand/driver/error_queue.h"

#include <utility>

namespace spinstand::driver {

void CSsErrorQueue::push(Status status, std::string text) {
    if (status == 0) return;
    if (entries_.size() < kCapacity)
        entries_.push_back({status, std::move(text)});
    else
        overflow_ = true;
}

CSsErrorQueue::Entry CSsErrorQueue::pop() {
    if (entries_.empty()) return std::exchange(overflow_, false) ? Entry{kQueueOverflow, "QueueIn()"} : Entry{};
    Entry oldest = std::move(entries_.front());
    entries_.pop_front();
    return oldest;
}

} // namespace spinstand::driver
