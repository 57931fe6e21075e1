// The time that heads or stage need to come to rest. A move starts the timer and returns; whoever is about to
// measure waits for it.
#pragma once

#include "platform/clock.h"

#include <condition_variable>
#include <mutex>

namespace spinstand {

class CMotionTimer {
public:
    /// Begins the period anew when one is running.
    void start(platform::Clock::duration period) {
        std::lock_guard lock(mutex_);
        end_ = platform::Clock::now() + period;
        restarted_.notify_all();
    }

    void wait() {
        std::unique_lock lock(mutex_);
        while (platform::Clock::now() < end_)
            restarted_.wait_until(lock, platform::Clock::machineTime(end_));
    }

private:
    std::mutex mutex_; // guards end_
    std::condition_variable restarted_;
    platform::Clock::time_point end_{};
};

} // namespace spinstand
