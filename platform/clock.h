// The only door to time. All durations in the system are real-life durations; the environment
// variable K7300_TIME_SCALE says how long one of them takes here, so that a test runs minutes of
// waiting in milliseconds with every time-out still in proportion. Real runs leave it at 1.
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace platform {

/// A steady clock that runs 1 / K7300_TIME_SCALE times as fast as the machine's.
struct Clock {
    using duration = std::chrono::microseconds;
    using rep = duration::rep;
    using period = duration::period;
    using time_point = std::chrono::time_point<Clock>;
    static constexpr bool is_steady = true;

    static time_point now();
    /// How long a duration takes on the machine's clock.
    static duration machineDuration(duration duration);
    /// The moment of the machine's clock at which `moment` comes.
    static std::chrono::steady_clock::time_point machineTime(time_point moment) {
        return std::chrono::steady_clock::now() + machineDuration(moment - now());
    }
};

void sleepFor(Clock::duration duration);

/// Waits until `ready()` holds; false when the deadline came first.
template <typename Ready>
bool waitUntil(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, Clock::time_point deadline,
               Ready ready) {
    return changed.wait_until(lock, Clock::machineTime(deadline), ready);
}

template <typename Ready>
bool waitFor(std::condition_variable& changed, std::unique_lock<std::mutex>& lock, Clock::duration longest,
             Ready ready) {
    return waitUntil(changed, lock, Clock::now() + longest, ready);
}

} // namespace platform
