#include "rig/motion/machine.h"

#include "rig/motion/command.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <utility>

namespace rig::motion {

using namespace std::chrono_literals;

namespace {

// The variables that all types share.
constexpr Variable kServoClock{'I', 10};
constexpr Variable kSpindleSwitch{'P', 2}; // 1 on, 0 off, -2 stopped by the interlock
constexpr Variable kSpindleDirection{'P', 3};
constexpr Variable kSpindleSpeed{'P', 4};
constexpr Variable kStageVelocity{'P', 104};  // mm/s
constexpr Variable kStageAccelTime{'P', 105}; // half of it, in ms
constexpr Variable kHoming{'P', 900};         // motor number or kHomeAll; 0 when done
constexpr Variable kClampOutput{'M', 2};
constexpr Variable kHeadLoadOutput{'M', 4};
constexpr Variable kInterlock{'M', 11};
constexpr Variable kShroudClosed{'M', 13};
constexpr Variable kLoaderOutputs[] = {{'M', 44}, {'M', 45}};
constexpr Variable kHeadDownSensor{'M', 51}; // drive face 1
constexpr Variable kLoweredSensor{'M', 54};
constexpr Variable kHasRamp{'M', 56}; // else a tilt loader
constexpr Variable kLoaderReady{'M', 57};
constexpr int kHomeAll = 9;
// Each motor has a hundred M variables; these are flags among them.
constexpr int kAtLimit = 30;
constexpr int kAmplifierFault = 43;

constexpr auto kUnlockTime = 50ms;
constexpr auto kHomingTime = 2s;
constexpr auto kLoaderTime = 300ms;
constexpr auto kSaveTime = 2s;
constexpr auto kBootTime = 400ms;

std::string print(double value) {
    char digits[330];
    std::string text(digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 9).ptr);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

bool actsWhileBufferIsOpen(const Command& command) {
    return command.verb == Command::clearBuffer || command.verb == Command::closeBuffer ||
           command.verb == Command::reset || command.verb == Command::clearAndReset;
}

} // namespace

Machine::Machine(const Wiring& wiring, HeadWatch::Report reportHarm)
    : wiring_(wiring), unlocked_{Actuator(kUnlockTime), Actuator(kUnlockTime)}, clamp_(200ms), headLoad_(150ms),
      watch_(std::move(reportHarm)) {
    for (const auto& [variable, value] : wiring.settings)
        memory_[variable] = value;
    memory_[kShroudClosed] = 1;
    wire();
    updateChecksums();
}

/// What the sensors show and what the outputs drive.
void Machine::wire() {
    sensors_[{'M', 12}] = [this] { return clamp_.isOn(now_); };
    sensors_[kLoweredSensor] = [this] { return headLoad_.isOn(now_); };
    sensors_[{'M', 55}] = [this] { return headLoad_.isOff(now_); };
    sensors_[kLoaderReady] = [this] { return now_ >= loaderArrives_; };
    sensors_[wiring_.averageVelocity] = [this] { return spindle_.at(now_); };
    sensors_[wiring_.velocity] = [this] { return spindle_.at(now_) * velocityPerRpm(); };

    outputs_[kClampOutput] = [this](double on) { clamp_.set(on != 0, now_); };
    outputs_[kHeadLoadOutput] = [this](double on) { headLoad_.set(on != 0, now_); };
    for (Variable output : kLoaderOutputs)
        outputs_[output] = [this](double) { loaderArrives_ = now_ + kLoaderTime; };
    outputs_[kHoming] = [this](double motor) { home(static_cast<int>(motor)); };
    for (Variable variable : {kSpindleSwitch, kSpindleDirection, kSpindleSpeed})
        outputs_[variable] = [this](double) { followSpindleSwitch(); };
    for (std::size_t axis = 0; axis < 2; ++axis) {
        sensors_[wiring_.stage[axis].lockSensor] = [this, axis] { return !unlocked_[axis].isOff(now_); };
        outputs_[wiring_.stage[axis].target] = [this, axis](double) { hasTarget_[axis] = true; };
    }
    for (const StageMotor& motor : wiring_.stage)
        outputs_[motor.lockRelease] = [this, release = motor.lockRelease](double on) {
            for (std::size_t axis = 0; axis < 2; ++axis)
                if (wiring_.stage[axis].lockRelease == release) unlocked_[axis].set(on != 0, now_);
        };
}

void Machine::set(Variable variable, double value) {
    if (sensors_.contains(variable)) {
        held_[variable] = value;
    } else {
        memory_[variable] = value;
        saved_[variable] = value;
    }
}

void Machine::release(Variable variable) { held_.erase(variable); }

void Machine::updateChecksums() {
    for (const ChecksumGroup& group : wiring_.checksums) {
        std::int64_t sum = 1;
        for (Variable variable : group.covers)
            sum += static_cast<std::int64_t>(value(variable));
        memory_[group.checksum] = static_cast<double>(sum & 0xFFFF);
    }
    saved_ = memory_;
}

double Machine::value(Variable variable) const {
    if (auto held = held_.find(variable); held != held_.end()) return held->second;
    if (auto sensor = sensors_.find(variable); sensor != sensors_.end()) return sensor->second();
    auto stored = memory_.find(variable);
    return stored == memory_.end() ? 0 : stored->second;
}

void Machine::write(Variable variable, double value) {
    memory_[variable] = value;
    if (auto output = outputs_.find(variable); output != outputs_.end()) output->second(value);
}

Machine::Reply Machine::execute(std::string_view line, Clock::time_point now) {
    catchUp(now);
    Reply reply{.accepted = false, .text = {}};
    const std::string text = normalised(line);
    const auto commands = parse(text);
    if (programs_.isOpen() && !(commands && std::ranges::all_of(*commands, actsWhileBufferIsOpen))) {
        reply.accepted = programs_.add(text);
        return reply;
    }
    if (!commands) return reply;
    reply.accepted = true;
    for (const Command& command : *commands)
        if (reply.accepted) run(command, reply);
    return reply;
}

void Machine::run(const Command& command, Reply& reply) {
    const int number = static_cast<int>(command.number);
    const bool isSpindle = motor_ == wiring_.spindleMotor;
    const double jogRpm = value(wiring_.jogSpeed) * 60000 / value(wiring_.countsPerTurn);
    switch (command.verb) {
    case Command::query:
        reply.text += print(value(command.variable)) + '\r';
        break;
    case Command::assign:
        write(command.variable, command.number);
        break;
    case Command::tellPosition:
        reply.text += print(position(motor_)) + '\r';
        break;
    case Command::chooseMotor:
        motor_ = number;
        break;
    case Command::chooseCoordinates:
        break; // there is one system
    case Command::chooseProgram:
        program_ = number;
        break;
    case Command::runProgram:
        if (program_ == wiring_.moveProgram)
            moveStage();
        else
            reply.accepted = false;
        break;
    case Command::jogForward:
    case Command::jogBackward:
        if (isSpindle) runSpindle(command.verb == Command::jogForward ? jogRpm : -jogRpm);
        break;
    case Command::jogStop:
    case Command::kill:
    case Command::openLoop:
        if (isSpindle)
            runSpindle(0);
        else if (int axis = axisOf(motor_); axis >= 0)
            stage_[static_cast<std::size_t>(axis)].jump(position(motor_));
        break;
    case Command::save:
        saved_ = memory_;
        savedPrograms_ = programs_;
        reply.after = kSaveTime;
        break;
    case Command::reset:
    case Command::clearAndReset:
        reset(command.verb == Command::clearAndReset);
        break;
    default:
        reply.accepted = programs_.run(command, motor_, reply.text);
    }
}

void Machine::catchUp(Clock::time_point now) {
    watchHeadUntil(now);
    now_ = now;
    if (job_ && now >= job_->ends) {
        auto finish = std::move(job_->finish);
        job_.reset();
        finish();
    }
    if (job_ && mustStand()) stopAll();
    if (value(kInterlock) == 1 && value(kSpindleSwitch) == 1) {
        memory_[kSpindleSwitch] = -2;
        runSpindle(0);
    }
}

bool Machine::mustStand() const {
    return value(kInterlock) == 1 || std::ranges::any_of(wiring_.stage, [this](const StageMotor& axis) {
               return value({'M', 100 * axis.motor + kAtLimit}) == 1 ||
                      value({'M', 100 * axis.motor + kAmplifierFault}) == 1;
           });
}

void Machine::reset(bool clear) {
    stopAll();
    runSpindle(0);
    hasTarget_ = {};
    memory_ = clear ? Memory() : saved_;
    programs_ = clear ? ProgramMemory() : savedPrograms_;
    for (Variable output : {kClampOutput, kHeadLoadOutput, kLoaderOutputs[0], kLoaderOutputs[1], kSpindleSwitch,
                            wiring_.stage[0].lockRelease, wiring_.stage[1].lockRelease})
        write(output, 0);
    readyAt_ = now_ + kBootTime;
}

int Machine::axisOf(int motor) const {
    for (std::size_t axis = 0; axis < 2; ++axis)
        if (wiring_.stage[axis].motor == motor) return static_cast<int>(axis);
    return -1;
}

double Machine::position(int motor) const {
    int axis = axisOf(motor);
    return axis < 0 ? 0 : stage_[static_cast<std::size_t>(axis)].at(now_);
}

void Machine::stopAll() {
    job_.reset();
    for (Ramp& axis : stage_)
        axis.jump(axis.at(now_));
}

/// The motion program: lets the stage go, moves the axes to their targets and reports the end.
void Machine::moveStage() {
    const double countsPerSecond = value(kStageVelocity) * 1e4;
    if (countsPerSecond <= 0 || mustStand()) return;
    const Clock::duration acceleration = seconds(value(kStageAccelTime) * 0.002);
    for (const StageMotor& motor : wiring_.stage)
        write(motor.lockRelease, 1);

    const int order = static_cast<int>(value(wiring_.moveOrder));
    const auto first = static_cast<std::size_t>(order % 2 == 0 ? wiring_.firstAxis : 1 - wiring_.firstAxis);
    Clock::time_point start = now_ + kUnlockTime;
    Clock::time_point end = start;
    std::array<double, 2> targets, distances;
    for (std::size_t axis = 0; axis < 2; ++axis) {
        targets[axis] = value(wiring_.stage[axis].target) * 1e4 + missBy_;
        distances[axis] = hasTarget_[axis] ? std::abs(targets[axis] - stage_[axis].at(start)) : 0;
    }
    watch_.beginAnew();
    for (std::size_t axis : {first, 1 - first}) {
        if (distances[axis] == 0) continue;
        const double distance =
            order == 0 ? std::ranges::max(distances) : distances[axis]; // together in a straight line
        stage_[axis].go(targets[axis], start, acceleration + seconds(distance / countsPerSecond));
        end = std::max(end, stage_[axis].end());
        if (order != 0) start = end;
    }
    job_ = {end, [this] {
                memory_[wiring_.moveDone] = 1;
                carryHead();
            }};
}

void Machine::displaceSpindle(double xMetres, double yMetres) {
    spindleX_ = xMetres;
    spindleY_ = yMetres;
}

void Machine::mountDisk(std::optional<double> diameterMetres) {
    const double hub = value(wiring_.hubSize);
    hubRadius_ = hub * 0.001 / 2;
    diskRadius_ = diameterMetres.value_or(hub <= 12 ? 0.048 : hub <= 20 ? 0.065 : hub < 40 ? 0.095 : 0.13) / 2;
}

void Machine::carryHead() const {
    const Head there = head();
    signalModel().setHeadPlace(there.x, there.y);
}

/// No command has come since the last look, so the parts know all that happened meanwhile.
void Machine::watchHeadUntil(Clock::time_point now) {
    constexpr int kLooks = 64; // at the longest move they are 2 mm apart
    Head before = head();
    const auto lookAt = [&](Clock::time_point time) {
        const Head after = headAt(time);
        watch_.see(std::exchange(before, after), after);
    };
    if (job_ && isLowered(now_)) {
        const Clock::duration moving = std::min(now, job_->ends) - now_;
        for (int look = 1; look <= kLooks; ++look)
            lookAt(now_ + moving * look / kLooks);
    }
    lookAt(now);
}

/// Only the head's loader tells the face, and nothing the cassette: this is the place of the bench's own head. With
/// another one each track still has a place of its own.
Head Machine::headAt(Clock::time_point time) const {
    constexpr double kCountsPerMetre = 1e7;
    constexpr double kHeadOffsetX = 0.0419, kHeadOffsetY = 0.01995;
    constexpr double kRimMetres = 5e-5;  // a track on the very edge is still on the disk
    constexpr double kRampCounts = 1000; // beside the way between the load positions
    const bool isDown = value(kHeadDownSensor) == 1;
    // What has been calibrated since the machine was set up does not move its spindle.
    const auto fromCentre = [&](int axis) {
        const auto centre =
            std::ranges::find(wiring_.settings, wiring_.spindleCentre[isDown][axis], &Setting::variable);
        return (stage_[axis].at(time) - centre->value) / kCountsPerMetre;
    };
    const auto isAlongRamp = [&](int axis) {
        const StageMotor& motor = wiring_.stage[axis];
        const auto [low, high] = std::minmax({value(motor.rampLoad[isDown]), value(motor.mediaLoad[isDown])});
        return low - kRampCounts <= stage_[axis].at(time) && stage_[axis].at(time) <= high + kRampCounts;
    };
    const double x = -fromCentre(wiring_.firstAxis) - kHeadOffsetX - spindleX_;
    const double y =
        (isDown ? -wiring_.ySign : wiring_.ySign) * fromCentre(1 - wiring_.firstAxis) + kHeadOffsetY - spindleY_;
    const double radius = std::hypot(x, y);
    const auto held = held_.find(wiring_.velocity);
    const double rpm = held == held_.end() ? spindle_.at(time) : held->second / velocityPerRpm();
    return {.x = x,
            .y = y,
            .isLowered = isLowered(time),
            .isOverDisk = hubRadius_ - kRimMetres <= radius && radius <= diskRadius_ + kRimMetres,
            .isOnRamp = value(kHasRamp) == 1 && isLoaderEngaged(time) && isAlongRamp(0) && isAlongRamp(1),
            .rpm = isDown ? -rpm : rpm};
}

/// A sensor that is held shows a part that sticks.
bool Machine::isLowered(Clock::time_point time) const {
    if (value(kHasRamp) == 0 && isLoaderEngaged(time)) return false;
    return held_.contains(kLoweredSensor) ? value(kLoweredSensor) == 1 : !headLoad_.isOff(time);
}

/// The ramp stands at the disk, or the tilt loader has taken the head away from it.
bool Machine::isLoaderEngaged(Clock::time_point time) const {
    const bool isReady = held_.contains(kLoaderReady) ? value(kLoaderReady) == 1 : time >= loaderArrives_;
    return isReady && value(kLoaderOutputs[0]) == 1;
}

void Machine::home(int motor) {
    stopAll();
    if (motor == 0 || mustStand()) return;
    for (std::size_t axis = 0; axis < 2; ++axis) {
        if (motor != kHomeAll && motor != wiring_.stage[axis].motor) continue;
        write(wiring_.stage[axis].lockRelease, 1);
        hasTarget_[axis] = false;
        stage_[axis].go(0, now_, kHomingTime);
    }
    job_ = {now_ + kHomingTime, [this] {
                memory_[kHoming] = 0;
                memory_[wiring_.homingDone] = 1;
            }};
}

void Machine::runSpindle(double rpm) {
    const double rpmPerSecond = value(wiring_.acceleration) * 6e7 / value(wiring_.countsPerTurn);
    const double change = std::abs(rpm - spindle_.at(now_));
    spindle_.go(rpm, now_, rpmPerSecond > 0 ? seconds(change / rpmPerSecond) : Clock::duration(1s));
}

double Machine::velocityPerRpm() const {
    const double countsPerMs = value(wiring_.countsPerTurn) / 60000;
    return countsPerMs * value(kServoClock) * 32 * value(wiring_.velocityScale) / 8388608;
}

/// The spindle turns only for a homed machine with a clamped disk under a closed shroud.
void Machine::followSpindleSwitch() {
    const bool mayTurn = value(wiring_.homingDone) == 1 && clamp_.isOn(now_) && value(kShroudClosed) == 1;
    const bool on = value(kSpindleSwitch) == 1 && mayTurn;
    const double rpm = value(kSpindleSpeed);
    runSpindle(!on ? 0 : value(kSpindleDirection) == 0 ? rpm : -rpm);
}

} // namespace rig::motion
