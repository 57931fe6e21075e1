#include "core/spinstand/native_drive.h"

#include "core/errors/recovery.h"
#include "core/system/system_module.h"

#include <cstdio>

namespace core {

using std::int16_t;
using std::int32_t;
using std::uint16_t;

// The drive as a whole

void CTkr7300Drv::driveState(uint16_t on) {
    std::lock_guard lock(mutex_);
    if (!on) return switchOff();
    const bool loaded = headLoad_Q(0), spinning = motorState_Q();
    const bool flies = loaded && spinning && isHeadOnDisk() && spindleKnown_;
    if (flies && driveOn_ && currentsOn_ && !system_->isOutputLost()) return;
    driveOn_ = true;
    undoingOnFailure([&] { flies ? resume() : switchOn(); }, [&] { switchOff(); });
}

/// After a fault or a failure that has left the head on the disk without currents. The disk may only be running down.
void CTkr7300Drv::resume() {
    startMotor();
    switchCurrents(true);
}

/// Asks nothing first: the drive counts as off and the currents go also when the spinstand no longer answers. The
/// spindle goes on only under a head that may still be down.
void CTkr7300Drv::switchOff() {
    driveOn_ = false;
    FirstError first;
    first.attempt([&] { headLoad(0, 0); });
    const bool unloadHasStopped = !first.occurred() && !spinsBeforeLoad() && unload_.isStatic() && loadsStepByStep();
    if (!unloadHasStopped) first.attempt([&] { motorState(0); });
    first.raise();
}

void CTkr7300Drv::switchOn() {
    if (!system_->qrySsLoadable()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Head Not Loadable");
    if (spinsBeforeLoad()) {
        if (headLoad_Q(0)) switchLoader(false, load_.speed);
        motorState(1);
    }
    headLoad(1, 0);
}

uint16_t CTkr7300Drv::driveState_Q() const {
    std::lock_guard lock(mutex_);
    return driveOn_;
}

void CTkr7300Drv::close() {
    std::lock_guard lock(mutex_);
    if (!system_) return;
    // The spinstand is closed or reset next, and no status check may meet it then.
    polledDriveState_ = false;
    followedBy([&] { tolerating({tkr7300_ERROR_INV_PARAMETER}, [&] { switchOff(); }); },
               [&] { // a reset that fails half-way leaves its own speed, and the head anywhere
                   atHome_ = placeKnown_ = spindleKnown_ = false;
               });
}

void CTkr7300Drv::checkDriveOn() const {
    if (!driveOn_) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Drive On");
}

void CTkr7300Drv::checkDriveOff() const {
    if (driveOn_) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Drive Off");
}

void CTkr7300Drv::checkHomePos() const {
    if (!atHome_) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "No Home Pos");
}

void CTkr7300Drv::setDrvAborStat() {
    std::lock_guard lock(mutex_);
    driveOn_ = trackPositioned_ = false;
}

void CTkr7300Drv::chkDrvStat() {
    std::lock_guard lock(mutex_);
    if (!driveOn_ && !polledDriveState_) return;
    polledDriveState_ = driveOn_; // so one more check follows when the drive is switched off
    int32_t status = 0;
    ignoreErrors([&] { status = system_->qrySsStatus(); });
    if (status == 0) return;

    setDrvAborStat();
    char description[32];
    std::snprintf(description, sizeof description, "Spinstand Status = %X\n", static_cast<unsigned>(status));
    kSource.raise(tkr7300_ERROR_INTERLOCK, description);
}

// The spindle

void CTkr7300Drv::motorState(uint16_t on) {
    changeMotorState(on ? MotorState::start : MotorState::stopAndRelease, false);
}

void CTkr7300Drv::motorStateEx(int16_t state) { changeMotorState(MotorState{state}, true); }
uint16_t CTkr7300Drv::motorState_Q() const { return locked()->qrySsMotor(); }

void CTkr7300Drv::changeMotorState(MotorState state, bool withHead) {
    std::lock_guard lock(mutex_);
    kSource.require(MotorState::start <= state && state <= MotorState::stopClamped, "motorState");
    const bool loaded = headLoad_Q(0), spinning = motorState_Q(), start = state == MotorState::start;
    const bool runs = spinning && spindleKnown_;
    if (start) updateDriveFace();
    if (start && runs) return;
    if (loaded && !withHead) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION);

    if (start) {
        forgetOldFault();
        system_->setSsDiskClamp(1);
        undoingOnFailure([&] { startMotor(); }, [&] { stopMotor(); });
        driveOn_ = true;
    } else {
        driveOn_ = false;
        stopMotor();
        system_->setSsDiskClamp(state == MotorState::stopClamped);
    }
}

/// A spinstand that has not been homed takes the command and does nothing.
void CTkr7300Drv::startMotor() {
    system_->setSsMotor(1);
    requireSpinning();
}

/// A disk that runs down passes for one that runs.
void CTkr7300Drv::stopMotor() {
    undoingOnFailure([&] { system_->setSsMotor(0); }, [&] { spindleKnown_ = false; });
}

/// After a failed change of speed. A spindle that does not take its former speed either may be running down, as under
/// an open shroud, so the head leaves at once.
void CTkr7300Drv::keepSpeedOrSwitchOff() {
    undoingOnFailure([&] { system_->setSsRpm(!system_->isSsDrvUpFace(), system_->qryRpm()); },
                     [&] {
                         spindleKnown_ = false;
                         if (!atHome_) followedBy([&] { headLoad(0, 1); }, [&] { switchOff(); });
                     });
}

/// Reading the status clears it, so the next check does not take what happened before a start for a new fault.
void CTkr7300Drv::forgetOldFault() {
    if (polledDriveState_) system_->qrySsStatus();
}

// The face

void CTkr7300Drv::hgaFace(int16_t face) {
    std::lock_guard lock(mutex_);
    checkDriveOff();
    kSource.require(face == 0 || face == 1);
    system_->setHlmUpFace(face == 0);
}

int16_t CTkr7300Drv::hgaFace_Q() const { return !locked()->isHlmUpFace(0); }

/// The disk must turn the way that the head in the loader needs.
void CTkr7300Drv::updateDriveFace() {
    const bool up = system_->isHlmUpFace(1), wasUp = system_->isSsDrvUpFace();
    system_->setHeadPosContPol(up);
    if (up == wasUp && spindleKnown_) return;

    spindleKnown_ = false;
    const bool loaded = system_->qryHeadLoad();
    if (loaded) switchLoader(false, load_.speed);
    const bool spinning = system_->qrySsMotor();
    if (spinning) stopMotor();
    system_->setSsDriveFace(up);
    system_->setRpm(system_->qryRpm());
    system_->setSsSpindleAccel(system_->qrySsSpindleAccel());
    spindleKnown_ = true;
    if (spinning) {
        forgetOldFault();
        startMotor();
    }
    if (loaded) switchLoader(true, load_.speed);
}

// Loading and unloading

void CTkr7300Drv::headLoad(uint16_t load, uint16_t immediate) {
    std::lock_guard lock(mutex_);
    if (load && immediate) {
        loadAtOnce();
    } else if (load) {
        undoingOnFailure([&] { headLoadSeq(); }, [&] { headLoad(0, 0); });
    } else if (immediate) {
        followedBy([&] { switchCurrents(false); }, [&] { system_->setHeadLoad(0, kPresentSpeed); });
    } else {
        const auto countAsOff = [&] { driveOn_ = false; }; // the head may be down, without its currents
        undoingOnFailure([&] { headUnloadSeq(); }, [&] { undoingOnFailure([&] { rescueHead(); }, countAsOff); });
    }
}

uint16_t CTkr7300Drv::headLoad_Q(uint16_t raw) const {
    std::lock_guard lock(mutex_);
    return system_->qryHeadLoad() && (raw || !atHome_);
}

void CTkr7300Drv::switchCurrents(bool on) {
    currentsOn_ = false;
    system_->setOutputState(on);
    currentsOn_ = on;
}

void CTkr7300Drv::switchLoader(bool load, int32_t speed) {
    undoingOnFailure([&] { system_->setHeadLoad(load, speed); },
                     [&] {
                         if (speed > 0) spindleKnown_ = false;
                     });
}

void CTkr7300Drv::loadAtOnce() {
    if (!atHome_) {
        Position position;
        system_->qrySsHeadPos(&position.radius, &position.skew);
        if (!placeKnown_ || !isAllowed(position.radius)) kSource.raise(tkr7300_ERROR_INV_POSITION);
    }
    undoingOnFailure(
        [&] {
            switchCurrents(true);
            system_->setHeadLoad(1, kPresentSpeed);
        },
        [&] {
            ignoreErrors([&] { switchCurrents(false); });
            system_->setHeadLoad(0, kPresentSpeed);
        });
}

/// After an unload sequence that failed. A head that will not lift is not moved.
void CTkr7300Drv::rescueHead() {
    ignoreErrors([&] { switchCurrents(false); });
    const auto lift = [&] { system_->setHeadLoad(0, kPresentSpeed); };
    if (unload_.speed > 0) ignoreErrors([&] { switchLoader(false, unload_.speed); });
    lift(); // also when the spindle cannot be brought to that speed
    // At home the spinstand lowers the head. If it fails behind that, nobody knows that the head is clear of the disk.
    if (!atHome_) undoingOnFailure([&] { moveHeadToHome(); }, lift);
}

/// Otherwise the spinstand has sequences of its own.
bool CTkr7300Drv::loadsStepByStep() const { return system_->qrySsHeadPosSupport() && system_->qrySsHeadLoadSupport(); }

void CTkr7300Drv::requireSpinning(const char* description) {
    if (system_->qrySsMotor()) return;
    switchCurrents(false);
    kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, description);
}

void CTkr7300Drv::headLoadSeq() {
    switchCurrents(true);
    if (loadsStepByStep()) {
        if (system_->qryHeadLoad() && system_->qrySsMotor() && isHeadOnDisk() && driveOn_) return;
        if (loadType_ == kRampLoad)
            headRampLoadSeq();
        else
            headDynamicStaticLoadSeq();
    } else {
        requireSpinning("headLoadSeq");
        if (isHeadOnDisk()) {
            driveOn_ = true; // also after a fault or a failed unload
            return;
        }
        if (!system_->qrySsHeadLoadSequenceSupport()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "headLoadSeq");
        requireTrack(0); // the outermost, for the sequence may end on any
        const bool byTrack = trackPositioned_;
        leavePlace();
        system_->updateHeadLoadInfo(1); // also if the sequence fails half-way
        system_->setSsHeadLoadSequence();
        updateHeadPosNotHome(byTrack);
    }
    driveOn_ = true;
}

void CTkr7300Drv::headDynamicStaticLoadSeq() {
    const bool isStatic = load_.isStatic();
    if (!isStatic) requireSpinning();
    afterLoadByRadiusSkew_ ? requirePosition(afterLoad_) : requireTrack(afterLoadTrack_);
    if (system_->qryHeadLoad()) switchLoader(false, unload_.speed);
    if (isStatic && system_->qrySsMotor()) stopMotor();
    updateDriveFace();
    if (isStatic) system_->setSsDiskClamp(1);
    headPosition(load_.position.radius, load_.position.skew, 1, 0);
    switchLoader(true, load_.speed);
    if (isStatic) {
        forgetOldFault();
        startMotor();
    }
    if (afterLoadByRadiusSkew_)
        headPosition(afterLoad_.radius, afterLoad_.skew, 1, 1);
    else
        track(afterLoadTrack_);
}

void CTkr7300Drv::headRampLoadSeq() {
    requireSpinning();
    requireLoadType(kRampLoad);
    requirePosition(afterRampLoad_);
    if (system_->qryHeadLoad()) system_->setHeadLoad(0, kPresentSpeed);
    updateDriveFace();
    moveHeadToRampLoadPosition();
    system_->setHeadLoad(1, kPresentSpeed);
    moveAtRampVelocity(&CTkr7300Drv::moveHeadToMediaLoadPosition);
    // The ramp may be set up for a larger disk, and only now the spinstand tells where it ends.
    rampReach_ = system_->qryHeadRadius();
    if (restrictToDisk_ && !isHeadOnDisk()) kSource.raise(tkr7300_ERROR_INV_POSITION);
    headPosition(afterRampLoad_.radius, afterRampLoad_.skew, 1, 1);
}

void CTkr7300Drv::moveAtRampVelocity(void (CTkr7300Drv::*move)()) {
    const double usual = headPositionVelocity_Q();
    const auto putBack = [&] { system_->setSsHeadPositionVelocity(usual); };
    followedBy(
        [&] {
            system_->setSsHeadPositionVelocity(rampVelocity_);
            (this->*move)();
        },
        [&] { tryTwice(putBack); }); // or the next load would take the ramp's for the usual one
}

void CTkr7300Drv::headUnloadSeq() {
    switchCurrents(false);
    if (loadsStepByStep()) {
        if (!placeKnown_) system_->setHeadLoad(0, kPresentSpeed);
        return loadType_ == kRampLoad ? headRampUnloadSeq() : headDynamicStaticUnloadSeq();
    }

    if (!system_->qrySsHeadUnloadSequenceSupport()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "headUnloadSeq");
    const bool spinning = system_->qrySsMotor();
    leavePlace();
    system_->setSsHeadUnloadSequence();
    system_->updateHeadLoadInfo(0);
    updateHeadPosAtHome();
    if (!spinning) driveOn_ = false;
}

void CTkr7300Drv::headDynamicStaticUnloadSeq() {
    const bool loaded = system_->qryHeadLoad();
    if (loaded && system_->qrySsMotor() && (restrictToDisk_ ? isHeadOnDisk() : !atHome_))
        headPosition(unload_.position.radius, unload_.position.skew, 1, 0);
    if (unload_.isStatic()) stopMotor();
    unloadAndGoHome(loaded, unload_.speed);
    if (unload_.isStatic()) {
        system_->setSsDiskClamp(0);
        driveOn_ = false;
    }
}

void CTkr7300Drv::headRampUnloadSeq() {
    const bool loaded = system_->qryHeadLoad();
    const bool reachesDisk = !restrictToDisk_ || rampReach_ <= maxRadius_ + kStageError;
    if (loaded && system_->qrySsMotor() && isHeadOnDisk() && reachesDisk) {
        moveHeadToMediaLoadPosition();
        moveAtRampVelocity(&CTkr7300Drv::moveHeadToRampLoadPosition);
    }
    unloadAndGoHome(loaded, kPresentSpeed);
}

void CTkr7300Drv::unloadAndGoHome(bool loaded, int32_t speed) {
    if (atHome_) return;
    if (loaded) switchLoader(false, speed);
    moveHeadToHome();
}

} // namespace core
