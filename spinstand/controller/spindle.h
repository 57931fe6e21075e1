// The spindle and the clamp that holds the disk on it.
#pragma once

#include "platform/range.h"
#include "spinstand/controller/safety.h"

#include <optional>

namespace spinstand {

using platform::Range;

class Spindle {
public:
    Spindle(Machine& machine, Safety& safety) : machine_(machine), safety_(safety) {}

    /// Stops a disk that may still turn from an earlier session, whatever state the machine is in.
    void stopAtStart();
    void setDefaults();
    /// After an interlock the controller keeps why it stopped the spindle; until that is cleared nothing may move.
    void clearStopReason();

    /// Does nothing for a machine that was not homed, except that it can always be stopped.
    void motor(bool on, bool homed);
    bool isOn();
    void direction(bool direction);
    bool direction_Q();

    void rpm(double rpm);
    double targetRpm() const { return targetRpm_; }
    double measuredRpm() { return knownRpm().value_or(0); }

    // rpm per second
    void accel(double accel);
    double accel_Q();
    Range accelRange();

    /// Releases no turning disk. `fallback`: without a disk it ends released and succeeds.
    void clamp(bool clamp, bool fallback);
    bool isClamped() { return machine_.flag({'M', 12}); }

    Clock::duration timeout{};

private:
    /// Nothing when the disk turns and the controller tells no scale for its speed.
    std::optional<double> knownRpm();
    void start(bool fromStandstill);
    void sendSpeed(double rpm);
    bool isAtSpeed();
    void waitForSpeed();
    bool hasStopped(Clock::duration longest);
    double countsPerTurn();
    void readSpeedScale();
    void command(const char* what);

    Machine& machine_;
    Safety& safety_;
    double targetRpm_ = 0;
    bool holdsTarget_ = false; // the controller is known to have that speed

    struct SpeedScale {
        double counts, servoPeriod, velocityScale;
    };
    std::optional<SpeedScale> speedScale_; // never changes while the controller runs
};

} // namespace spinstand
