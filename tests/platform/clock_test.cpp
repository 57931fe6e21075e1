#include "platform/clock.h"

#include <gtest/gtest.h>

#include <thread>

using namespace std::chrono_literals;
using platform::Clock;

TEST(Clock, WaitsKeepTheirProportionWhateverTheScale) {
    auto machineStart = std::chrono::steady_clock::now();
    auto start = Clock::now();
    platform::sleepFor(2s);
    auto slept = Clock::now() - start;
    EXPECT_GE(slept, 1990ms);
    EXPECT_LT(std::chrono::steady_clock::now() - machineStart, 1s);
}

TEST(Clock, AWaitEndsAtItsDeadlineOrWhenItsConditionHolds) {
    std::mutex mutex;
    std::condition_variable changed;
    bool ready = false;
    std::unique_lock lock(mutex);
    auto start = Clock::now();
    EXPECT_FALSE(platform::waitFor(changed, lock, 1s, [&] { return ready; }));
    EXPECT_GE(Clock::now() - start, 990ms);

    std::thread other([&] {
        std::lock_guard guard(mutex);
        ready = true;
        changed.notify_all();
    });
    EXPECT_TRUE(platform::waitFor(changed, lock, std::chrono::hours(24 * 365 * 200), [&] { return ready; }));
    lock.unlock();
    other.join();
}

TEST(Clock, APollThatWasHeldUpLooksOnceMoreBeforeItGivesUp) {
    for (const bool comes : {true, false}) {
        int looks = 0;
        const auto heldUpAtFirst = [&] {
            if (++looks > 1) return comes;
            platform::sleepFor(11s);
            return false;
        };
        EXPECT_EQ(platform::pollUntil(10s, heldUpAtFirst), comes);
        EXPECT_EQ(looks, 2);
    }
}
