#include "spinstand/controller/spindle.h"

#include "platform/recovery.h"

#include <algorithm>
#include <cmath>

namespace spinstand {

using namespace std::chrono_literals;

namespace {

constexpr Variable kSwitch{'P', 2};
constexpr Variable kDirection{'P', 3};
constexpr Variable kSpeed{'P', 4};
constexpr Variable kAccel{'P', 5};
constexpr Variable kClamp{'M', 2};
constexpr Variable kLoadOutput{'M', 4};

constexpr double kStandstill = 10;       // rpm below which the disk counts as stopped
constexpr double kAccelPerFactor = 60e6; // rpm/s for a factor of 1 and one count per turn

double wholeNumber(double value) { return std::floor(value + 0.5); }

} // namespace

void Spindle::stopAtStart() {
    machine_.link.request(kLoadOutput, 0);
    machine_.link.request(kClamp, 1);
    readSpeedScale();
    command("J/");
    if (!hasStopped(40s)) throw Failure{kTimeout};
    speedScale_.reset(); // the controller starts anew behind this
}

void Spindle::setDefaults() {
    targetRpm_ = 1000;
    holdsTarget_ = false;
    timeout = 40s;
}

void Spindle::clearStopReason() {
    if (machine_.link.getVariable(kSwitch) < 0) machine_.link.request(kSwitch, 0);
}

void Spindle::command(const char* what) {
    machine_.link.command('#' + std::to_string(machine_.type.spindleMotor) + what);
}

bool Spindle::hasStopped(Clock::duration longest) {
    return pollUntil(longest, [this] { return measuredRpm() < kStandstill; });
}

void Spindle::motor(bool on, bool homed) {
    const bool wasOn = isOn();
    if (!on && !wasOn) return;
    if (on) {
        // The switch may be on while the disk stands still.
        if (!homed || (wasOn && machine_.link.getVariable(kSwitch) == 1 && isAtSpeed())) return;
        return start(!wasOn);
    }
    // Also without homing: a switch that is still on from before would start the disk again.
    if (homed || machine_.link.getVariable(kSwitch) == 1) machine_.link.request(kSwitch, 0);
    if (!homed) command("J/");
    if (!hasStopped(timeout)) throw Failure{kTimeout};
    if (!homed) command("K");
}

/// A switch that stayed on, or a disk that runs out, would pass for a start that worked. A disk that turned before may
/// carry a head, and keeps its drive.
void Spindle::start(bool fromStandstill) {
    safety_.checkForSpindle();
    if (!holdsTarget_) sendSpeed(targetRpm_);
    platform::undoingOnFailure(
        [this] {
            machine_.link.request(kSwitch, 1);
            waitForSpeed();
        },
        [&] {
            if (!fromStandstill) return;
            if (machine_.link.getVariable(kSwitch) == 1)
                machine_.link.request(kSwitch, 0); // else it tells of an interlock
            hasStopped(timeout);
        });
}

bool Spindle::isOn() {
    const std::int32_t state = machine_.link.getVariable(kSwitch);
    if (measuredRpm() >= kStandstill || state == 1) return true;
    const bool isOff = state == 0 || (machine_.type.tellsWhyStopped && -3 <= state && state <= -1);
    if (!isOff) throw Failure{kInvalidAnswer};
    return false;
}

void Spindle::direction(bool direction) { machine_.link.setVariable(kDirection, direction); }

bool Spindle::direction_Q() {
    const std::int32_t direction = machine_.link.getVariable(kDirection);
    if (direction != 0 && direction != 1) throw Failure{kInvalidParameter};
    return direction == 1;
}

void Spindle::sendSpeed(double rpm) {
    holdsTarget_ = false;
    machine_.link.setVariableReal(kSpeed, rpm);
    targetRpm_ = rpm;
    holdsTarget_ = true;
}

void Spindle::rpm(double rpm) {
    platform::undoingOnFailure([&] { sendSpeed(rpm); }, [this] { sendSpeed(targetRpm_); });
    if (isOn()) waitForSpeed();
}

bool Spindle::isAtSpeed() { return std::abs(measuredRpm() - targetRpm_) < 0.01 * targetRpm_; }

void Spindle::waitForSpeed() {
    const bool reached = pollUntil(timeout, [this] {
        safety_.checkForSpindle();
        return isAtSpeed();
    });
    if (!reached) throw Failure{kTimeout};
}

double Spindle::countsPerTurn() {
    const double counts = machine_.link.getVariableReal(machine_.type.countsPerTurn);
    if (!(counts > 0)) throw Failure{kInvalidAnswer};
    return counts;
}

void Spindle::readSpeedScale() {
    const double servoPeriod = machine_.link.getVariableReal({'I', 10});
    const double velocityScale = 32 * machine_.link.getVariableReal(machine_.type.velocityScale);
    speedScale_ = {countsPerTurn(), servoPeriod, velocityScale};
}

std::optional<double> Spindle::knownRpm() {
    if (!speedScale_) readSpeedScale();
    const auto [counts, servoPeriod, velocityScale] = *speedScale_;
    const double velocity = machine_.link.getVariableReal(machine_.type.spindleVelocity);
    if (servoPeriod * velocityScale != 0)
        return std::abs(velocity) * (8388608 / (counts / 60000)) / servoPeriod / velocityScale;
    speedScale_.reset(); // not worth keeping
    return velocity == 0 ? std::optional(0.0) : std::nullopt;
}

void Spindle::accel(double accel) {
    const SpinstandType& type = machine_.type;
    const Range range = type.keepsAccel ? accelRange() : Range{0, 0};
    double factor = countsPerTurn() * accel / kAccelPerFactor;
    const bool fits = type.keepsAccel ? range.min <= accel && accel <= range.max
                                      : type.accelFactorMin <= factor && factor <= type.accelFactorMax;
    if (!fits) throw Failure{kInvalidParameter};

    factor = std::clamp(factor, type.accelFactorMin, type.accelFactorMax); // the told range is rounded
    for (Variable variable : type.accelFactors)
        machine_.link.setVariableReal(variable, factor);
    if (type.keepsAccel) machine_.link.setVariableReal(kAccel, accel);
}

double Spindle::accel_Q() {
    const double factor = machine_.link.getVariableReal(machine_.type.accelFactors[1]);
    return wholeNumber(factor / countsPerTurn() * kAccelPerFactor);
}

Range Spindle::accelRange() {
    const double counts = countsPerTurn();
    const double min = machine_.type.accelFactorMin / counts * kAccelPerFactor;
    const double max = machine_.type.accelFactorMax / counts * kAccelPerFactor;
    return machine_.type.keepsAccel ? Range{wholeNumber(min), wholeNumber(max)} : Range{min, max};
}

void Spindle::clamp(bool clamp, bool fallback) {
    if (safety_.interlock()) throw Failure{kInterlock};
    if (!clamp) {
        const std::optional<double> rpm = knownRpm();
        if (!rpm) throw Failure{kInvalidAnswer};
        if (*rpm > kStandstill) return;
    }
    machine_.link.request(kClamp, clamp);
    if (pollUntil(1s, [&] { return isClamped() == clamp; })) return;
    if (!fallback) throw Failure{kMissingMedia};
    this->clamp(false, false);
}

} // namespace spinstand
