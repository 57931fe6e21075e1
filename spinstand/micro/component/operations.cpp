#include "spinstand/micro/component/operations.h"

#include "platform/recovery.h"
#include "spinstand/micro/component/codings.h"

#include <algorithm>

namespace spinstand::micro {

using namespace command;

void Operations::initialize() {
    if (driver_.identity().settingsUnknown) throw Failure{kNotConfigured};
    port().set(kLoaderUp, true); // it may be on the disk, also from an earlier session
    stateAtHome_ = SSSPINDLE_STOP;
    driver_.reset();
    if (!driver_.geometry().stoppersFit(driver_.factory())) throw Failure{kWrongMeasurementPositions};
    driver_.spindle().read();
    port().run(kStagePosition, kHome);
    positions.initialize();
    release();
}

// The head

void Operations::cast(SsEventType event) {
    if (const HRESULT answer = tell_(event); failed(answer)) throw Failure{answer};
}

void Operations::load() {
    progress_ = Progress::notBegun;
    positions.requireLoadInReach();
    if (port().is(kCoverOpenSensed)) {
        port().run(kDeviceMode, kModeCoverOpen);
        throw Failure{kCoverOpen};
    }
    port().run(kDeviceMode, kModeNormal);
    if (needsClamp()) clamp();
    if (!port().is(kLoaderUpQ)) port().set(kLoaderUp, true);
    progress_ = Progress::underWay;
    port().run(kSpindleMotor, kMotorRuns);
    cast(SSEVENT_LOAD);
    port().run(kLoadAtPulses, 0);
    positions.arriveAtLoadPosition();
    port().set(kLoaderUp, false);
}

void Operations::unload(bool isFlying) {
    progress_ = Progress::notBegun;
    const std::int32_t start = positions.startOfUnload();
    progress_ = Progress::underWay;
    // At home the loader is down, and the head would swing into the disk. Nor may it slide over one that stands.
    if (start == kHome || (!isFlying && port().run(kSpindleMotorQ) != kMotorRuns)) port().set(kLoaderUp, true);
    positions.moveToUnloadPosition(start);
    try {
        port().set(kLoaderUp, true);
        port().run(kStagePosition, kHome);
    } catch (const Failure&) {
        // The head is still over the disk, so the mode at home must wait: it would stop the disk and lower the head.
        if (!isHardwareFault(resultOfCaught())) cast(SSEVENT_UNLOAD);
        throw;
    }
    const auto settle = [this] {
        applyAtHome(stateAtHome_);
        progress_ = Progress::settledAtHome;
    };
    platform::followedBy([this] { cast(SSEVENT_UNLOAD); }, settle);
}

void Operations::SetHeadLoader(bool lowered, bool isAtHome) {
    if (positions.diskSizeRestriction && !isAtHome && !positions.disk().holds(positions.GetPosition().place.Radius))
        throw Failure{E_INVALIDARG};
    kHeadLowered.set(port(), lowered);
}

// The disk

void Operations::requireSpindleCable() {
    if (!port().is(bit::kSpindleCable)) throw Failure{kNoSpindleCable};
}

void Operations::SetStateAtHome(SsSpindleMode mode, bool isAtHome) {
    if (mode != SSSPINDLE_STOP && mode != SSSPINDLE_STANDBY && mode != SSSPINDLE_RUN) throw Failure{E_INVALIDARG};
    if (isAtHome) applyAtHome(mode);
    stateAtHome_ = mode;
}

/// The stored mode is still the one before, so the disk is clamped exactly when it was released.
void Operations::applyAtHome(SsSpindleMode mode) {
    const bool stops = mode == SSSPINDLE_STOP, clamps = !stops && needsClamp();
    const auto apply = [&] {
        requireSpindleCable();
        port().run(kSpindleMotor, stops ? kMotorOff : mode == SSSPINDLE_RUN ? kMotorRuns : kMotorStandby);
        if (stops) release();
        if (clamps) clamp();
    };
    // The checks of the clamp come only after the start.
    platform::undoingOnFailure(apply, [&] {
        if (stops || clamps) port().run(kSpindleMotor, kMotorOff);
    });
}

void Operations::clamp() {
    hasFailedToClamp_ = true;
    const std::int32_t motor = port().run(kSpindleMotorQ);
    requireSpindleCable();
    if (port().is(kLoaderUpQ)) port().set(kLoaderUp, false);
    if (!port().is(kSpindleSetSensed)) throw Failure{kSpindleNotSet};
    if (port().is(kDriverDownSensed) == (driver_.factory().faceDown != 0)) throw Failure{kUpDownMismatch};
    port().set(kLoaderUp, true);
    port().run(kSpindleMotor, motor == kMotorOff ? kMotorStandby : motor);
    hasFailedToClamp_ = false;
}

void Operations::release() {
    port().run(kSpindleMotorQ);
    port().run(kSpindleMotor, kMotorOff);
    port().set(kLoaderUp, false);
    port().set(bit::kClamp, false);
}

bool Operations::GetDiskClamp() {
    const bool hasCable = port().is(bit::kSpindleCable);
    if (port().run(kSpindleMotorQ) != kMotorOff && hasCable) return true;
    const bool isLoaderUp = port().is(kLoaderUpQ), isClamped = port().is(bit::kClamp);
    return port().is(bit::kSpindleCable) && (isLoaderUp || isClamped);
}

// The spindle and the interlock

std::int32_t Operations::GetSpindleRpm() {
    const SpindleBlock spindle = driver_.spindle().read();
    const double rpm = driver_.spindle().speed_Q().value_or(0);
    return rounded(rpm < spindle.minRpm ? spindle.minRpm : std::min<double>(rpm, spindle.maxRpm));
}

void Operations::requireInSpeedRange(std::int32_t rpm) {
    const SpindleBlock spindle = driver_.spindle().read();
    if (!(double{spindle.minRpm} <= rpm && rpm <= double{spindle.maxRpm})) throw Failure{E_INVALIDARG};
}

bool Operations::GetInterlock() { return port().is(kEmergencySensed) || isInterlock(port().run(kDeviceStatusQ)); }

} // namespace spinstand::micro
