#include "tools/rigcom/spinstand_ctrl.h"

#include "platform/recovery.h"
#include "platform/text.h"
#include "spinstand/controller/checksum.h"

namespace rigcom {

using namespace std::chrono_literals;
using platform::Clock;
using spinstand::CPmacLink;

namespace {

constexpr Variable kHeadLoad{'M', 4};
constexpr Variable kClampCommand{'M', 2};
constexpr Variable kClampSense{'M', 12};
constexpr Variable kHomingRequest{'P', 900}; // a motor or kHomeAll; 0 when done
constexpr std::int32_t kHomeAll = 9;
constexpr Variable kJogSelector{'P', 11};

// A spindle that is jogged.
constexpr Variable kSpindleStopSetting{'I', 576};
constexpr Variable kJogSpeed{'I', 522};
constexpr std::int32_t kRunSettingTurning = 28000;
constexpr std::int32_t kStopSettingTurning = 4000;
constexpr std::int32_t kStopSettingAtRest = 1000;
constexpr double kRpmPerJogUnit = 29.296875;

// A spindle that a PLC program runs.
constexpr Variable kSpindleEnable{'P', 950};
constexpr Variable kSpindleSwitch{'P', 2};
constexpr Variable kSpindleDirection{'P', 3};
constexpr Variable kSpindleSpeed{'P', 4};

constexpr std::int32_t kRestingVelocity = 10;
constexpr std::int32_t kCountsPerMm = 10000;
constexpr double kTestOutput = 3277; // a tenth of the DAC's range
constexpr std::int16_t kPhases[] = {0, 1};
constexpr Axis kMotorAxes[] = {kX, kY, kSpindle};

bool isStage(std::int16_t axis) { return axis == kX || axis == kY; }
bool isMotor(std::int16_t axis) { return isStage(axis) || axis == kSpindle; }
bool isZeroOrOne(std::int16_t value) { return value == 0 || value == 1; }

const SpinstandType* knownType(std::int16_t code) {
    if (const SpinstandType* type = typeOf(code)) return type;
    throw Failure{kUnknownType};
}

template <typename Done>
void await(Clock::duration limit, Done done) {
    if (!platform::pollUntil(limit, done, 200ms)) throw Failure{kTimeout};
}

/// A damaged answer is no disk at rest.
std::int32_t velocityOf(CPmacLink& link, const Family& family) {
    return link.getVariable(family.spindleVelocity, CPmacLink::NoNumber::fails);
}

bool isResting(std::int32_t velocity) { return -kRestingVelocity <= velocity && velocity <= kRestingVelocity; }
bool isAtRest(CPmacLink& link, const Family& family) { return isResting(velocityOf(link, family)); }

/// Null when the controller names none.
const SpinstandType* typeIn(CPmacLink& link) {
    for (const Family* family : {&kFamilyF, &kFamilyA})
        if (const SpinstandType* type = typeOf(link.getVariable(family->type)); type && type->family == family)
            return type;
    return nullptr;
}

/// The spinstand whose clamped disk turns. Null also when the controller can't tell: it may be empty or half written,
/// and must open to be repaired.
const Family* turningSpinstand(CPmacLink& link) {
    constexpr std::uint32_t kSilenceMs = 1000; // a dead line is not to hold up its user for longer
    for (int attempt = 0; attempt < 2; ++attempt) {
        try {
            link.write("M2"); // a query would insist on an answer
            const std::string clamp = link.readReply(kSilenceMs);
            if (clamp == "0") return nullptr;
            if (clamp.empty()) continue;
            const SpinstandType* type = typeIn(link);
            return type && !isAtRest(link, *type->family) ? type->family : nullptr;
        } catch (const Failure&) {
        }
    }
    return nullptr;
}

/// Connecting resets the controller, which opens the clamp, and a program that was killed has left its disk turning,
/// perhaps under the head. Gives the resource once the disk stands.
const char* withDiskAtRest(const char* resource) {
    CPmacLink link; // a ServiceLink would take a damaged answer for a disk at rest
    link.open(resource);
    if (const Family* family = turningSpinstand(link)) {
        link.setVariable(kHeadLoad, 0);
        link.pause(); // the head is up before the disk slows down
        link.setVariable(kSpindleSwitch, 0);
        link.require('#' + std::to_string(family->motors[kSpindle]) + "J/");
        await(40s, [&] { return isAtRest(link, *family); });
    }
    return resource;
}

} // namespace

std::int16_t detectType(const char* resource) {
    ServiceLink link(withDiskAtRest(resource));
    const SpinstandType* type = typeIn(link);
    return type ? type->code : 0;
}

CSpinstandCtrl::CSpinstandCtrl(const char* resource, std::int16_t type)
    : type_(knownType(type)), link_(withDiskAtRest(resource)) {
    platform::undoingOnFailure([this] { state(); }, [this] { disconnect(); });
}

CSpinstandCtrl::State& CSpinstandCtrl::state() {
    if (state_) return *state_;
    State read{link_.getVariable(family().spindleRunSetting), {}};
    if (!type_->isServed) throw Failure{kTypeMismatch};
    for (Axis axis : kMotorAxes)
        for (std::int16_t phase : kPhases)
            read.dacBiases[axis][phase] = link_.getVariableReal(biasVariable(axis, phase));
    return state_.emplace(read);
}

double& CSpinstandCtrl::storedBias(std::int16_t axis, std::int16_t phase) {
    if (!isMotor(axis) || !isZeroOrOne(phase)) throw Failure{kInvalidParameter};
    return state().dacBiases[axis][phase];
}

Variable CSpinstandCtrl::biasVariable(std::int16_t axis, std::int16_t phase) const {
    constexpr int kOfPhase[] = {79, 29};
    return {'I', static_cast<std::int16_t>(100 * family().motors[axis] + kOfPhase[phase])};
}

void CSpinstandCtrl::dacBias(std::int16_t axis, std::int16_t phase, double value) {
    double& stored = storedBias(axis, phase);
    link_.setVariableReal(biasVariable(axis, phase), value);
    stored = value;
}

void CSpinstandCtrl::dacBias_Q(std::int16_t axis, std::int16_t phase, double* value) {
    *value = storedBias(axis, phase);
}

void CSpinstandCtrl::chkDacBias(std::int16_t axis, std::int16_t phase, std::int16_t direction) {
    if (!isZeroOrOne(direction)) throw Failure{kInvalidParameter};
    const double output = storedBias(axis, phase) + (direction == 0 ? kTestOutput : -kTestOutput);
    link_.setVariableReal(biasVariable(axis, phase), output);
}

void CSpinstandCtrl::saveDacBias() {
    for (Axis axis : kMotorAxes)
        for (std::int16_t phase : kPhases)
            dacBias(axis, phase, storedBias(axis, phase));
    saveSettings();
}

void CSpinstandCtrl::phaseOffsetBalance() {
    pmacReset();
    link_.require(family().phaseOffset);
}

void CSpinstandCtrl::clampSize(double metres) {
    if (!(0.001 <= metres && metres <= 0.04)) throw Failure{kInvalidParameter};
    link_.setVariableReal(family().clampSize, metres * 1000);
    updateChecksum();
}

void CSpinstandCtrl::clampSize_Q(double* metres) { *metres = link_.getVariableReal(family().clampSize) * 0.001; }

void CSpinstandCtrl::spinstandType(std::int16_t code) {
    const SpinstandType* type = typeOf(code);
    if (!type || type->family != &family() || !type->isServed) throw Failure{kTypeMismatch};
    link_.setVariable(family().type, code);
    type_ = type;
    updateChecksum();
}

void CSpinstandCtrl::updateChecksum() {
    link_.setVariable(family().checksum, spinstand::checksum(link_, family().checksumMembers));
}

void CSpinstandCtrl::saveSettings() {
    link_.setModes(family().plcMode);
    for (std::string_view definition : family().coordinateSystem)
        link_.require(definition);
    updateChecksum();
    link_.save();
}

void CSpinstandCtrl::stageLockStatus(std::int16_t lock, std::int16_t axis) {
    if (!isStage(axis) && axis != kAllAxes) return;
    const auto& locks = family().stageLocks;
    platform::FirstError steps;
    steps.attempt([&] { link_.setVariable(locks[axis == kY ? kY : kX], lock == 0); });
    if (axis == kAllAxes && locks[kY] != locks[kX]) steps.attempt([&] { link_.setVariable(locks[kY], lock == 0); });
    if (lock != 0 && family().stopsJogAtLock) {
        steps.attempt([&] { link_.require("#1J/#2J/"); });
        steps.attempt([&] { link_.setVariable(kJogSelector, 0); });
    }
    steps.raise();
}

void CSpinstandCtrl::stageLockStatus_Q(std::int16_t* locked, std::int16_t axis) {
    *locked = !isStage(axis) || link_.getVariable(family().stageLocks[axis]) != 1;
}

void CSpinstandCtrl::headLoadStatus(std::int16_t load) { link_.setVariable(kHeadLoad, load != 0); }
void CSpinstandCtrl::headLoadStatus_Q(std::int16_t* loaded) { *loaded = link_.getVariable(kHeadLoad) != 0; }
void CSpinstandCtrl::clampStatus(std::int16_t clamp) { link_.setVariable(kClampCommand, clamp != 0); }
void CSpinstandCtrl::clampStatus_Q(std::int16_t* clamped) { *clamped = link_.getVariable(kClampSense) != 0; }

void CSpinstandCtrl::spindleStatus(std::int16_t direction, std::int32_t rpm, std::int16_t on) {
    on ? startSpindle(direction, rpm) : stopSpindle();
}

void CSpinstandCtrl::startSpindle(std::int16_t direction, std::int32_t rpm) {
    if (link_.getVariable(kClampSense) == 0) clampStatus(1);
    homingStart(kSpindle);
    if (family().jogsSpindle) {
        platform::sleepFor(2s);
        state(); // the stop needs the setting that is now replaced
        link_.setVariable(family().spindleRunSetting, kRunSettingTurning);
        link_.setVariable(kSpindleStopSetting, kStopSettingTurning);
        link_.setVariableReal(kJogSpeed, rpm / kRpmPerJogUnit);
        if (isZeroOrOne(direction)) link_.require(motorCommand(kSpindle, direction == 0 ? "J+" : "J-"));
    } else {
        link_.setVariable(kSpindleEnable, 1);
        link_.setVariable(kSpindleSpeed, rpm);
        if (isZeroOrOne(direction)) link_.setVariable(kSpindleDirection, direction);
        link_.setVariable(kSpindleSwitch, 1);
    }
    if (isZeroOrOne(direction)) spindleDirection_ = direction;
}

void CSpinstandCtrl::stopSpindle() {
    const auto stands = [this] { return isAtRest(link_, family()); };
    // Every step is tried, but a spindle that still turns keeps its servo.
    platform::FirstError steps;
    if (family().jogsSpindle) {
        steps.attempt([&] { link_.setVariable(kSpindleStopSetting, kStopSettingAtRest); });
        link_.require(motorCommand(kSpindle, "J/"));
        await(10s, stands);
        steps.attempt([&] { stageFreefloat(kSpindle); });
        steps.attempt([&] { link_.setVariable(family().spindleRunSetting, state().restingRunSetting); });
    } else {
        link_.setVariable(kSpindleSwitch, 0);
        await(10s, stands);
        steps.attempt([&] { link_.setVariable(kSpindleEnable, 0); });
        steps.attempt([&] { stageFreefloat(kSpindle); });
    }
    steps.raise();
}

void CSpinstandCtrl::spindleStatus_Q(std::int16_t* direction, std::int32_t* velocity, std::int16_t* running) {
    *velocity = velocityOf(link_, family());
    *direction = spindleDirection_;
    *running = !isResting(*velocity);
}

void CSpinstandCtrl::homingStart(std::int16_t axis) {
    if (isMotor(axis)) link_.setVariable(kHomingRequest, family().motors[axis]);
    if (axis == kAllAxes) link_.setVariable(kHomingRequest, kHomeAll);
    link_.pause();
    await(60s, [this] { return link_.getVariable(kHomingRequest) == 0; });
}

void CSpinstandCtrl::stageFreefloat(std::int16_t axis) {
    std::string kills;
    for (Axis motor : kMotorAxes)
        if (axis == motor || axis == kAllAxes) kills += motorCommand(motor, "K");
    if (!kills.empty()) link_.require(kills);
}

void CSpinstandCtrl::counter(std::int32_t counts, std::int16_t axis) {
    if (!isStage(axis)) return;
    link_.setVariable(family().axisSelector, axis + 1);
    link_.setVariable(family().targets[axis], counts / kCountsPerMm);
    link_.require(family().motionRun);
}

void CSpinstandCtrl::counter_Q(std::int32_t* counts, std::int16_t axis) {
    if (isMotor(axis)) *counts = link_.queryWholeNumber(motorCommand(axis, "P"));
}

void CSpinstandCtrl::queryCommand(const char* text, char* reply) {
    platform::copyText(reply, ServiceLink::kLongestReply + 1, link_.query(text));
}

std::string CSpinstandCtrl::motorCommand(std::int16_t axis, std::string_view command) const {
    return ('#' + std::to_string(family().motors[axis])).append(command);
}

} // namespace rigcom
