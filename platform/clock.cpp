#include "platform/clock.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <thread>

namespace platform {

namespace {

using Machine = std::chrono::steady_clock;

// Far enough for any wait, near enough that the sum with a present moment does not overflow.
constexpr Clock::duration kLongest = std::chrono::hours(24 * 365);

double timeScale() {
    static const double scale = [] {
        const char* text = std::getenv("K7300_TIME_SCALE");
        double value = 1.0;
        if (text) std::from_chars(text, text + std::strlen(text), value); // a period in every locale
        return value >= 1e-6 && value <= 1e6 ? value : 1.0;
    }();
    return scale;
}

Clock::duration scaled(Clock::duration duration, double factor) {
    return Clock::duration(static_cast<Clock::rep>(static_cast<double>(duration.count()) * factor));
}

} // namespace

Clock::time_point Clock::now() {
    auto sinceStart = std::chrono::duration_cast<duration>(Machine::now().time_since_epoch());
    return time_point(scaled(sinceStart, 1.0 / timeScale()));
}

Clock::duration Clock::machineDuration(duration duration) { return scaled(std::min(duration, kLongest), timeScale()); }

void sleepFor(Clock::duration duration) {
    if (duration.count() > 0) std::this_thread::sleep_for(Clock::machineDuration(duration));
}

} // namespace platform
