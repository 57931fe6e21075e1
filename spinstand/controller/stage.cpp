#include "spinstand/controller/stage.h"
#include "platform/recovery.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <tuple>

namespace spinstand {

using namespace std::chrono_literals;

namespace {

constexpr Variable kStart{'P', 1};
constexpr Variable kVelocity{'P', 104};  // mm/s
constexpr Variable kAccelTime{'P', 105}; // half of it, in ms
constexpr Variable kHoming{'P', 900};
constexpr std::int32_t kHomeAll = 9;
constexpr Variable kAxisHeld{'P', 11}; // by the one lock of types with a common lock

constexpr double kTargetScale = 0.0001;
constexpr double kBandScale = 16;
constexpr double kTravel = 0.15; // m, longer than any move

/// How the move program wants to hear of a mode.
constexpr std::array<std::int32_t, 5> kMoveOrder = {0, 2, 1, 4, 3};

void checkMode(std::int32_t mode) {
    if (!(kBothAxes <= mode && mode <= kYThenX)) throw Failure{kInvalidParameter};
}

/// The axes of a mode in their order.
std::string_view axesOf(std::int32_t mode) {
    constexpr std::array<std::string_view, 5> kAxes = {"xy", "x", "y", "xy", "yx"};
    return kAxes[static_cast<std::size_t>(mode)];
}

bool sameCount(Point a, Point b) { return std::trunc(a.x) == std::trunc(b.x) && std::trunc(a.y) == std::trunc(b.y); }

} // namespace

void Stage::setDefaults() {
    velocity(machine_.type.velocity);
    accelTime(machine_.type.accelTime);
    target_.reset();
    movePending_ = true;
    homed_ = false;
    limitation = true;
    timeout = 10s;
    settlingTime = {};
}

Point Stage::read(Variable StageAxis::*variable) {
    const double x = machine_.link.getVariableReal(machine_.type.x.*variable);
    return {x, machine_.link.getVariableReal(machine_.type.y.*variable)};
}

void Stage::write(Variable StageAxis::*variable, Point value) {
    if (!std::isfinite(value.x) || !std::isfinite(value.y)) throw Failure{kInvalidParameter};
    machine_.link.setVariableReal(machine_.type.x.*variable, value.x);
    machine_.link.setVariableReal(machine_.type.y.*variable, value.y);
}

void Stage::home() {
    homed_ = false;
    forgetTarget();
    machine_.link.request(kStart, 1);
    safety_.checkForMotion();
    machine_.link.setVariable(machine_.type.homingDone, 0);
    try {
        machine_.link.request(kHoming, kHomeAll);
        homed_ = pollUntil(
            60s, [this] { return machine_.link.getVariable(machine_.type.homingDone) == 1; }, 200ms);
    } catch (const Failure&) {
        stopHoming();
        throw;
    }
    if (homed_) return;
    stopHoming();
    safety_.checkForMotion();
    throw Failure{kTimeout};
}

/// After a failure: the axes may still be on their way.
void Stage::stopHoming() {
    platform::ignoreErrors([this] { machine_.link.request(kStart, 1); });
    platform::ignoreErrors([this] { machine_.link.request(kHoming, 0); });
    holdStill();
}

void Stage::moveTo(Point to, std::int32_t mode) {
    checkMode(mode);
    try {
        setTarget(to);
        move(mode);
    } catch (...) {
        forgetTarget();
        throw;
    }
}

void Stage::jog(Point step, std::int32_t mode) {
    const Point from = target_ ? *target_ : position();
    moveTo({from.x + step.x, from.y + step.y}, mode);
}

void Stage::setTarget(Point to) {
    if (!std::isfinite(to.x) || !std::isfinite(to.y)) throw Failure{kInvalidParameter};
    movePending_ = !sameCount(to, target_ ? *target_ : position());
    if (!movePending_) return;
    if (limitation) {
        const Limits allowed = limits_Q();
        if (!allowed.x.holds(to.x) || !allowed.y.holds(to.y)) throw Failure{kStageInhibitArea};
    }
    const auto& [x, y] = std::tie(machine_.type.x, machine_.type.y);
    const Point target = {std::clamp(to.x, x.lowest, x.highest), std::clamp(to.y, y.lowest, y.highest)};
    write(&StageAxis::target, {target.x * kTargetScale, target.y * kTargetScale});
    target_ = target;
}

/// Whatever goes wrong, the stage is locked afterwards.
void Stage::move(std::int32_t mode) try {
    safety_.checkForMotion();
    spindle_.isClamped(); // a clamp sensor that makes no sense stops the move
    const std::int32_t order = kMoveOrder[static_cast<std::size_t>(mode)];
    machine_.link.setVariable(machine_.type.moveOrder, order);
    timeout = longestMove();
    if (!movePending_) return;

    verifyMove(order);
    bands_Q();
    std::optional<Clock::time_point> start;
    for (std::int32_t run = 0; run < machine_.type.moveRuns; ++run)
        if (runProgram(start)) return settling.start(settlingTime);
    throw Failure{kTooManyRetries};
} catch (const Failure&) {
    holdStill();
    throw;
}

/// A line that was damaged on its way has left another value, and the program would drive there.
void Stage::verifyMove(std::int32_t order) {
    const Point held = read(&StageAxis::target);
    const auto agrees = [](double stored, double counts) { return std::abs(stored / kTargetScale - counts) < 1; };
    if (!agrees(held.x, target_->x) || !agrees(held.y, target_->y) ||
        machine_.link.getVariable(machine_.type.moveOrder) != order)
        throw Failure{kInvalidAnswer};
}

/// False when the program ended but the stage is not where it should be.
bool Stage::runProgram(std::optional<Clock::time_point>& firstStart) {
    const SpinstandType& type = machine_.type;
    machine_.link.setVariable(type.moveDone, 0);
    machine_.link.command(type.runMove);
    if (!firstStart) firstStart = Clock::now();
    const bool done = pollUntil(*firstStart + timeout - Clock::now(), [&] {
        safety_.checkForMotion();
        return machine_.link.getVariable(type.moveDone) == 1;
    });
    if (!done) throw Failure{kMotionProgram};

    return pollUntil(100ms, [this] {
        const Point at = position();
        return std::abs(at.x - target_->x) < bands_->x && std::abs(at.y - target_->y) < bands_->y;
    });
}

/// Twice the time that the longest move takes, and at least 10 s.
Clock::duration Stage::longestMove() {
    const double velocity = velocity_Q();
    const double accelTime = accelTime_Q();
    const double seconds = 2 * ((kTravel - accelTime * velocity) / velocity + 2 * accelTime);
    constexpr double kAnHour = 3600;
    if (!(velocity > 0 && accelTime >= 0 && seconds <= kAnHour)) throw Failure{kInvalidAnswer};
    return std::chrono::duration_cast<Clock::duration>(std::chrono::duration<double>(std::max(10.0, seconds)));
}

void Stage::holdStill() {
    platform::ignoreErrors([this] { lock(true, kBothAxes); });
}

Point Stage::position() {
    auto ask = [this](const StageAxis& axis) {
        return machine_.link.queryNumber('#' + std::to_string(axis.motor) + 'P');
    };
    const double x = ask(machine_.type.x);
    return {x, ask(machine_.type.y)};
}

void Stage::lock(bool lock, std::int32_t mode) {
    checkMode(mode);
    const SpinstandType& type = machine_.type;
    const std::int32_t released = lock ? 0 : 1;
    platform::FirstError first;
    const auto request = [&](Variable variable, std::int32_t value) {
        first.attempt([&] { machine_.link.request(variable, value); });
    };
    if (type.oneLock) {
        if (lock) request(kAxisHeld, 0);
        request(type.x.lockRelease, released);
    } else if (mode == kBothAxes) { // in one line, so that neither waits for the other
        std::string line;
        for (Variable release : {type.x.lockRelease, type.y.lockRelease})
            line += release.letter + std::to_string(release.number) + '=' + std::to_string(released);
        machine_.link.command(line + '\n');
    } else {
        for (char axis : axesOf(mode))
            request((axis == 'x' ? type.x : type.y).lockRelease, released);
    }
    first.raise();

    timeout = 10s;
    if (pollUntil(timeout, [&] { return lock_Q(mode) == (lock ? 1 : 0); })) return;
    machine_.link.request(type.x.lockOutput, 0);
    if (!type.oneLock) machine_.link.request(type.y.lockOutput, 0);
    throw Failure{kTimeout};
}

std::int16_t Stage::lock_Q(std::int32_t mode) {
    checkMode(mode);
    const SpinstandType& type = machine_.type;
    bool allLocked = true;
    bool allFree = true;
    for (char axis : type.oneLock ? "x" : axesOf(mode)) {
        const std::int32_t state = machine_.link.getVariable((axis == 'x' ? type.x : type.y).lockSensor);
        allLocked = allLocked && state == 0;
        allFree = allFree && state == 1;
    }
    return allLocked ? 1 : allFree ? 0 : 2;
}

void Stage::homePosition(Point point) {
    if (!std::isfinite(point.x) || !std::isfinite(point.y)) throw Failure{kInvalidParameter};
    const Point former = homePosition_Q();
    homePosition_.reset();
    platform::undoingOnFailure([&] { write(&StageAxis::home, point); }, [&] { write(&StageAxis::home, former); });
    homePosition_ = point;
}

Point Stage::homePosition_Q() {
    if (!homePosition_) homePosition_ = read(&StageAxis::home);
    return *homePosition_;
}

void Stage::bands(Point counts) {
    bands_.reset();
    write(&StageAxis::band, {counts.x * kBandScale, counts.y * kBandScale});
    bands_ = counts;
}

Point Stage::bands_Q() {
    if (!bands_) {
        const Point stored = read(&StageAxis::band);
        bands_ = {stored.x / kBandScale, stored.y / kBandScale};
    }
    return *bands_;
}

void Stage::velocity(double metresPerSecond) { machine_.link.setVariableReal(kVelocity, metresPerSecond * 1000); }

double Stage::velocity_Q() { return machine_.link.getVariableReal(kVelocity) * 0.001; }

void Stage::accelTime(double seconds) { machine_.link.setVariableReal(kAccelTime, seconds * 500); }

double Stage::accelTime_Q() { return machine_.link.getVariableReal(kAccelTime) * 0.002; }

void Stage::limits(const Limits& limits) {
    for (double value : {limits.x.min, limits.x.max, limits.y.min, limits.y.max})
        if (!std::isfinite(value)) throw Failure{kInvalidParameter};
    const auto& [x, y] = std::tie(machine_.type.x, machine_.type.y);
    machine_.link.setVariableReal(x.limitMin, limits.x.min);
    machine_.link.setVariableReal(x.limitMax, limits.x.max);
    machine_.link.setVariableReal(y.limitMin, limits.y.min);
    machine_.link.setVariableReal(y.limitMax, limits.y.max);
}

Limits Stage::limits_Q() {
    auto ask = [this](const StageAxis& axis) {
        const double min = machine_.link.getVariableReal(axis.limitMin);
        return Range{min, machine_.link.getVariableReal(axis.limitMax)};
    };
    const Range x = ask(machine_.type.x);
    return {x, ask(machine_.type.y)};
}

} // namespace spinstand
