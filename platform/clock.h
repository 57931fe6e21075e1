// The only door to time. All durations in the system are real-life durations; the environment
// variable K7300_TIME_SCALE says how long one of them takes here, so that a test runs minutes of
// waiting in milliseconds with every time-out still in proportion. Real runs leave it at 1.
#pragma once

#include <algorithm>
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

inline constexpr Clock::duration kNoPause{};

/// Asks `holds()` again and again, for what no condition variable tells of; false when it has not held within
/// `longest`. The last look is taken after the time is up, so a thread that was held up reports no false time-out.
/// The pause between two looks doubles up to `longestPause`, where that is given.
template <typename Holds>
[[nodiscard]] bool pollUntil(Clock::duration longest, Holds holds, Clock::duration pause = std::chrono::milliseconds(5),
                             Clock::duration longestPause = {}) {
    const auto deadline = Clock::now() + longest;
    for (;;) {
        const bool isLastLook = Clock::now() >= deadline;
        if (holds()) return true;
        if (isLastLook) return false;
        sleepFor(pause);
        if (pause < longestPause) pause = std::min(2 * pause, longestPause);
    }
}

} // namespace platform
