// The failures of a session that nobody has read yet, oldest first. A full queue keeps the oldest ones and ends
// with one overflow entry.
#pragma once

#include "spinstand/statuses.h"

#include <deque>
#include <string>

namespace spinstand::driver {

class CSsErrorQueue {
public:
    struct Entry {
        Status status = 0;
        std::string text; // which function failed
    };

    void push(Status status, std::string text);
    /// Status 0 when nothing is left.
    Entry pop();

private:
    static constexpr std::size_t kCapacity = 127;

    std::deque<Entry> entries_;
    bool overflow_ = false;
};

} // namespace spinstand::driver
