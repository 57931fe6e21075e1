// The moving parts of a spinstand. Each knows when it was set off and how long it takes, so where it is follows
// from the time at which somebody looks; no thread moves anything.
#pragma once

#include "platform/clock.h"

#include <algorithm>
#include <cmath>

namespace rig::motion {

using platform::Clock;

/// A quantity on its way from one value to another at a steady rate: a motor's position, the spindle's speed.
class Ramp {
public:
    explicit Ramp(double value = 0) : from_(value), to_(value) {}

    void go(double to, Clock::time_point start, Clock::duration takes) {
        from_ = at(start);
        to_ = to;
        start_ = start;
        takes_ = takes;
    }
    void jump(double value) { *this = Ramp(value); }

    double target() const { return to_; }
    Clock::time_point end() const { return start_ + takes_; }
    double at(Clock::time_point now) const {
        if (now >= end()) return to_;
        if (now <= start_) return from_;
        return from_ + (to_ - from_) * (std::chrono::duration<double>(now - start_) / takes_);
    }

private:
    double from_;
    double to_;
    Clock::time_point start_{};
    Clock::duration takes_{};
};

/// A part with two ends, such as the disk clamp. Under way it is at neither.
class Actuator {
public:
    explicit Actuator(Clock::duration takes) : takes_(takes) {}

    void set(bool on, Clock::time_point now) {
        if (on == on_) return;
        on_ = on;
        arrives_ = now + takes_;
    }
    bool isOn(Clock::time_point now) const { return on_ && arrived(now); }
    bool isOff(Clock::time_point now) const { return !on_ && arrived(now); }
    bool arrived(Clock::time_point now) const { return now >= arrives_; }

private:
    const Clock::duration takes_;
    bool on_ = false;
    Clock::time_point arrives_{};
};

inline Clock::duration seconds(double value) {
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(value));
}

} // namespace rig::motion
