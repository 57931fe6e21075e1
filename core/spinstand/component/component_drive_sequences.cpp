#include "core/spinstand/component/component_drive.h"

#include "core/errors/recovery.h"
#include "core/interface/codes.h"
#include "core/spinstand/component/drive_manager.h"
#include "core/spinstand/route.h"
#include "core/system/system_module.h"
#include "interfaces/loading.h"
#include "interfaces/positioning.h"
#include "interfaces/sensors.h"
#include "interfaces/spindle.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>

namespace core {

using namespace interfaces;

namespace {

constexpr std::int32_t kStandstill = 0;
constexpr std::int16_t kMakersLoadType = 0x1000; // this bit marks the load types of a driver's own
constexpr std::size_t kMostLoadTypes = 128, kTextSize = 256;
constexpr double kNotGivenFrom = 1e30;

/// The low ten bits say which arguments.
bool saysIgnored(HRESULT result) { return (result & ~0x3FF) == (kArgumentIgnored & ~0x3FF); }

} // namespace

// Life cycle

void CVspv2Drv::init(CSysModule*, CDriveManager* manager) {
    driveManager_ = manager;
    interlockSupported_ = driver().offers<IInterlock>();
    loadConfigRpmHonoured_ = !driver();
    if (!driver().offers<ILoadConfig>()) return;
    // Whether a driver has a use for the speeds shows only when it is given some: here its own.
    const Landings present = readLandings();
    const HRESULT unload = writeLanding(SSLOADCONF_UNLOAD, present.unload);
    const HRESULT load = writeLanding(SSLOADCONF_LOAD, present.load);
    loadConfigRpmHonoured_ = unload != kArgumentIgnored && load != kArgumentIgnored;
}

void CVspv2Drv::reset() {
    offByFault_ = false;
    positionedByTrack_ = false;
    afterLoadTrack_ = 0;
    afterLoadByTrack_ = false;
    // What stands here stays without a driver.
    std::int32_t rpm = 5400;
    Range radii = {0.03, 0.03};
    driver().call(&ISpinstand::GetSpindleRpm, &rpm);
    loadTypeId_ = driver().ask(&ISpinstand::GetLoadType);
    driver().call(&ISpinstand::GetDiskSize, &radii.min, &radii.max);
    afterLoadPosition_ = rampLoadPosition_ = {(radii.max + radii.min) * 0.5, 0};
    driveManager_->system().updateSpindleSpeedInfo(rpm);
}

void CVspv2Drv::close() { driveOff(); }

// Loading and unloading

void CVspv2Drv::driveState(std::uint16_t on) {
    if (!driver()) return;
    on ? driveOn() : driveOff();
    if (!on) checkHomePos(); // a spinstand whose reset has failed does not know the way
    driveManager_->updateHeadPosition();
}

std::uint16_t CVspv2Drv::driveState_Q() const { return !offByFault_ && motorState_Q(); }

void CVspv2Drv::headLoad(std::uint16_t load, std::uint16_t immediate) {
    if (!driver()) return;
    if (immediate) {
        driver().call(&IHeadLoader::SetHeadLoader, load);
        positionedByTrack_ = false;
    } else {
        load ? loadSequence() : unloadSequence();
        if (!load) checkHomePos();
    }
    driveManager_->updateHeadPosition();
}

std::uint16_t CVspv2Drv::headLoad_Q(std::uint16_t raw) const {
    if (raw) return driver().askIfOffered(&IHeadLoader::GetHeadLoader).value_or(false);
    return driver() && driveManager_->isHeadOnDisk();
}

/// When that fails too, its failure is the one that counts: the head is still on the disk.
template <typename Steps>
void CVspv2Drv::driveOffOnFailure(Steps steps) {
    try {
        steps();
    } catch (const CTestErrorInfo&) {
        driveOff();
        throw;
    }
}

/// After a fault that has left the head on the disk. The driver does not load it again, and so tells of no load that
/// would bring back its currents.
void CVspv2Drv::resume(bool wasOff) {
    CSysModule& system = driveManager_->system();
    if (wasOff || system.isOutputLost()) system.setOutputState(1);
}

void CVspv2Drv::driveOn() {
    const bool wasOff = offByFault_.exchange(false), onDisk = driveManager_->isHeadOnDisk();
    driveOffOnFailure([&] {
        if (onDisk) {
            if (driver().askIfOffered(&ISpindle::GetMotorState).value_or(true)) return resume(wasOff);
            driveOff(); // a fault has stopped the disk under the head
        }
        driver().call(&ISpinstand::SetStateAtHome, SSSPINDLE_RUN);
        driver().call(&ISpinstand::LoadHead);
        moveAfterLoad();
    });
}

void CVspv2Drv::driveOff() { unload(SSSPINDLE_STOP); }

/// After a failed change of speed: the disk must not turn faster or slower than the gates are timed for. A spindle that
/// does not take its former speed either may be running down, as under an open shroud, so the head leaves at once.
void CVspv2Drv::keepSpeedOrSwitchOff() {
    const HRESULT result = driver().attempt(&ISpinstand::SetSpindleRpm, driveManager_->system().qryRpm());
    if (!failed(result) || result == kWrongState || !driveManager_->isHeadOnDisk()) return;
    followedBy([&] { headLoad(0, /*immediate=*/1); }, [&] { driveOff(); });
}

void CVspv2Drv::unload(SsSpindleMode modeAtHome) {
    if (!driver()) return;
    FirstError first;
    first.attempt([&] { driver().call(&ISpinstand::SetStateAtHome, modeAtHome); });
    first.attempt([&] { driver().call(&ISpinstand::UnloadHead); });
    first.attempt([&] { driveManager_->finishUnload(); });
    first.raise();
}

void CVspv2Drv::loadSequence() {
    const bool wasOff = offByFault_.exchange(false);
    if (driveManager_->isHeadOnDisk()) return driveOffOnFailure([&] { resume(wasOff); });
    if (!driveManager_->isSpindleRunning()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION);
    driver().call(&ISpinstand::LoadHead);
    positionedByTrack_ = false;
    driveOffOnFailure([this] { moveAfterLoad(); });
}

/// With a driver that knows only tracks, the head may stay where the load has left it.
void CVspv2Drv::moveAfterLoad() {
    const bool overRamp = (loadTypeId_ & kRampLoad) != 0;
    const bool byTrack = afterLoadByTrack_ && !overRamp;
    if (byTrack)
        driver().call(&ISpinstand::SeekTrack, afterLoadTrack_);
    else
        driver().callIfOffered(&IPosition::SeekPosition, overRamp ? &rampLoadPosition_ : &afterLoadPosition_);
    positionedByTrack_ = byTrack;
}

/// The spindle goes on doing what it does.
void CVspv2Drv::unloadSequence() {
    if (driveManager_->isAtHomePosition()) return driveManager_->finishUnload();
    SsSpindleMode mode = SSSPINDLE_RUN;
    if (!driver().askIfOffered(&ISpindle::GetMotorState).value_or(true))
        mode = driver().askIfOffered(&IClamp::GetDiskClamp).value_or(false) ? SSSPINDLE_STANDBY : SSSPINDLE_STOP;
    unload(mode);
}

// The motor

void CVspv2Drv::motorState(std::uint16_t on) {
    spindleMode(on ? MotorState::start : MotorState::stopAndRelease, false);
}
void CVspv2Drv::motorStateEx(std::int16_t state) { spindleMode(MotorState{state}, true); }
std::uint16_t CVspv2Drv::motorState_Q() const { return driver() && driveManager_->isSpindleRunning(); }

void CVspv2Drv::spindleMode(MotorState mode, bool forced) {
    if (!driver()) return;
    const bool start = mode == MotorState::start, clamped = mode != MotorState::stopAndRelease;
    kSource.require(start || !clamped || mode == MotorState::stopClamped, "motorState");
    if (start) offByFault_ = false;
    if (driveManager_->isAtHomePosition())
        return driver().call(&ISpinstand::SetStateAtHome, start     ? SSSPINDLE_RUN
                                                          : clamped ? SSSPINDLE_STANDBY
                                                                    : SSSPINDLE_STOP);
    const bool onDisk = driveManager_->isHeadOnDisk();
    if (start && onDisk) return;
    // A sequence that broke off may have left the head on the disk, too.
    if (!start && !forced && (onDisk || headLoad_Q(/*raw=*/1))) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION);
    if (!driver().offers<ISpindle>()) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
    if (!start) driver().call(&ISpindle::SetMotorState, false);
    driver().callIfOffered(&IClamp::SetDiskClamp, clamped);
    if (!start) return;
    // Away from home a driver does not start the motor: it starts when the head has come home.
    driver().call(&ISpinstand::SetStateAtHome, SSSPINDLE_RUN);
    if (!driveManager_->isSpindleRunning()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "No Home Pos");
}

// Load types

void CVspv2Drv::headLoadType(std::int16_t type) {
    if (!driver()) return;
    kSource.require(type == kNormalLoad || type == kRampLoad || (type & kMakersLoadType), "loadType");
    if (!driveManager_->qryLoadType(type))
        kSource.raise(tkr7300_ERROR_NSUP_CONF, "Specified load type is not supported in this configuration");
    driver().call(&ISpinstand::SetLoadType, type);
    loadTypeId_ = type;
}

std::int16_t CVspv2Drv::headLoadType_Q() const { return driver().ask(&ISpinstand::GetLoadType); }

void CVspv2Drv::headLoadTypeList_Q(std::int16_t* count, std::int16_t* types) const {
    if (!driver()) return;
    kSource.require(count, "Null Pointer: numberOfIds");
    kSource.require(types, "Invalid Pointer: typeIds");
    const auto& entries = driveManager_->qryLoadTypeList();
    *count = static_cast<std::int16_t>(std::min(entries.size(), kMostLoadTypes));
    std::transform(entries.begin(), entries.begin() + *count, types, [](const auto& entry) { return entry.id; });
}

void CVspv2Drv::headLoadTypeName_Q(std::int16_t type, char* name) const {
    if (!driver()) return;
    kSource.require(name, "Null Pointer: typeName");
    const CDriveManager::LoadTypeEntry* entry = driveManager_->qryLoadType(type);
    kSource.require(entry, "load type id");
    platform::copyText(name, kTextSize, entry->name);
}

// The load configuration. The driver keeps both landings.

CVspv2Drv::Landings CVspv2Drv::readLandings() const {
    Landings read;
    driver().call(&ILoadConfig::GetLoadConfig, SSLOADCONF_LOAD, &read.load.position, &read.load.rpm);
    driver().call(&ILoadConfig::GetLoadConfig, SSLOADCONF_UNLOAD, &read.unload.position, &read.unload.rpm);
    return read;
}

HRESULT CVspv2Drv::writeLanding(SsLoadConfigType type, const Landing& landing) const {
    const HRESULT result = driver().attempt(&ILoadConfig::SetLoadConfig, type, &landing.position, landing.rpm);
    if (!saysIgnored(result)) driver().check(result);
    return result;
}

std::int32_t CVspv2Drv::applyLoadConfig(const Landings& landings) const {
    const Landing former = readLandings().load;
    const HRESULT first = writeLanding(SSLOADCONF_LOAD, landings.load);
    HRESULT second = S_OK;
    undoingOnFailure([&] { second = writeLanding(SSLOADCONF_UNLOAD, landings.unload); },
                     [&] { writeLanding(SSLOADCONF_LOAD, former); });
    return CSsProgId::convHresult(second != S_OK ? second : first);
}

std::int32_t CVspv2Drv::headLoadConfig(std::int16_t isStatic, double loadRadius, std::int32_t afterTrack) {
    if (!driver()) return 0;
    if (!loadConfigRpmHonoured_) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
    kSource.require(isStatic == 0 || isStatic == 1, "method");
    kSource.require(radiusLimits().holds(loadRadius) && tracks().holds(afterTrack));
    const Landing landing = {{loadRadius, 0}, isStatic ? kStandstill : kAtTargetRpm};
    const std::int32_t status = applyLoadConfig({landing, landing});
    afterLoadTrack_ = afterTrack;
    afterLoadByTrack_ = true;
    return status;
}

std::int32_t CVspv2Drv::headLoadConfig(std::int32_t loadSpeed, double loadRadius, double loadSkew, double afterRadius,
                                       double afterSkew, std::int32_t unloadSpeed, double unloadRadius,
                                       double unloadSkew) {
    if (!driver()) return 0;
    WholeRange speeds;
    spindleSpeedRange_Q(&speeds.min, &speeds.max);
    const Range radii = radiusLimits();
    for (std::int32_t speed : {loadSpeed, unloadSpeed})
        kSource.require(speed == kAtTargetRpm || speed == kStandstill || speeds.holds(speed));
    for (double radius : {loadRadius, afterRadius, unloadRadius})
        kSource.require(std::abs(radius) > kNotGivenFrom || radii.holds(radius));
    for (double skew : {loadSkew, afterSkew, unloadSkew})
        kSource.require(std::abs(skew) > kNotGivenFrom || kSkews.holds(skew));
    const std::int32_t status =
        applyLoadConfig({{{loadRadius, loadSkew}, loadSpeed}, {{unloadRadius, unloadSkew}, unloadSpeed}});
    afterLoadPosition_ = {afterRadius, afterSkew};
    afterLoadByTrack_ = false;
    return status;
}

void CVspv2Drv::headLoadConfig_Q(std::int16_t* isStatic, double* loadRadius, std::int32_t* afterTrack) const {
    if (!driver()) return;
    const auto [load, unload] = readLandings();
    const std::int32_t spindleRpm = driver().ask(&ISpinstand::GetSpindleRpm);
    const auto isAtTarget = [&](std::int32_t rpm) { return rpm == kAtTargetRpm || rpm == spindleRpm; };
    const bool standing = load.rpm == kStandstill && unload.rpm == kStandstill;
    *isStatic = isAtTarget(load.rpm) && isAtTarget(unload.rpm) ? 0 : standing ? 1 : -1;
    const bool oneRadius =
        load.position.Radius == unload.position.Radius && load.position.Skew == 0 && unload.position.Skew == 0;
    *loadRadius = oneRadius ? load.position.Radius : kNotANumber;
    *afterTrack = afterLoadByTrack_ ? afterLoadTrack_ : -1;
}

void CVspv2Drv::headLoadConfig_Q(std::int32_t* loadSpeed, double* loadRadius, double* loadSkew, double* afterRadius,
                                 double* afterSkew, std::int32_t* unloadSpeed, double* unloadRadius,
                                 double* unloadSkew) const {
    if (!driver()) return;
    const auto [load, unload] = readLandings();
    SsRadiusSkew after = afterLoadPosition_;
    if (afterLoadByTrack_) driver().call(&ISpinstand::Track2RadiusSkew, afterLoadTrack_, &after);
    *loadSpeed = load.rpm;
    put(load.position, loadRadius, loadSkew);
    put(after, afterRadius, afterSkew);
    *unloadSpeed = unload.rpm;
    put(unload.position, unloadRadius, unloadSkew);
}

void CVspv2Drv::headLoadRampConfig(double velocity, double radius, double skew) {
    if (!driver()) return;
    driver().call(&IRamploadConfig::SetRampLoadSpeed, velocity);
    rampLoadPosition_ = {radius, skew};
}

void CVspv2Drv::headLoadRampConfig_Q(double* velocity, double* radius, double* skew) const {
    if (!driver()) return;
    put(rampLoadPosition_, radius, skew);
    driver().call(&IRamploadConfig::GetRampLoadSpeed, velocity);
}

// The interlock, and the checks of the test system

void CVspv2Drv::setDrvAborStat() {
    positionedByTrack_ = false;
    interlockLatched_ = true;
    offByFault_ = true;
}

/// An interlock is reported once, however long it lasts.
void CVspv2Drv::chkDrvStat() {
    if (!interlockSupported_) return;
    const bool active = driver().askIfOffered(&IInterlock::GetInterlock).value_or(false);
    if (interlockLatched_.exchange(active) || !active) return;
    setDrvAborStat();
    kSource.raise(tkr7300_ERROR_INTERLOCK);
}

void CVspv2Drv::checkDriveOn() const {
    if (!driveState_Q()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Drive On");
}

void CVspv2Drv::checkDriveOff() const {
    if (driveState_Q()) kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "Drive Off");
}

void CVspv2Drv::checkHomePos() const {
    if (!driver() || !driveManager_->isAtHomePosition())
        kSource.raise(tkr7300_ERROR_INV_DRIVE_CONDITION, "No Home Pos");
}

} // namespace core
