// The failures of a session that nobody has read yet, oldest first. A full queue keeps the oldest ones and ends
// with one overflow entry.
#pragma once

#include "spinstand/status.h"

#include <deque>
#include <string>

class CSsErrorQueue {
public:
    struct Entry {
        spinstand::Status status = 0;
        std::string text; // which function failed
    };

    void push(spinstand::Status status, std::string text);
    /// Status 0 when nothing is left.
    Entry pop();

private:
    static constexpr std::size_t kCapacity = 127;

    std::deque<Entry> entries_;
    bool overflow_ = false;
};
