#include "spinstand/component/drive.h"

#include "platform/recovery.h"

namespace spinstand::component {

CDrive::CDrive(const std::string& resource, const Client& client)
    : vaq(resource), type(CSsType::of(vaq)), elements(type.createElements(vaq, client)),
      spindle(vaq, *elements.faceSensor), stage(vaq), settings(vaq),
      loadManager({vaq, *elements.faceSensor, spindle, stage, settings, client}, elements) {}

template <typename Steps>
void CDrive::moving(Steps steps) {
    platform::undoingOnFailure(steps, [&] { findStateAnew(); });
}

void CDrive::findStateAnew() {
    state_ = SSDRIVE_OTHER;
    loadManager.lastFace.reset();
    if (stage.IsAtHome()) state_ = SSDRIVE_ATHOMEPOS | spindle.GetSpindleMode();
}

/// After a reset that failed. The controller would ignore a start of the spindle, and say nothing.
void CDrive::requireHomed() const {
    if (!stage.IsHomed()) throw platform::Failure{kNotInitialized};
}

void CDrive::Initialize() {
    if (state_ != SSDRIVE_UNKNOWN) return;
    vaq.call(tkr7840_reset);
    settings.ApplyDefaults();
    stage.setHomed(true);
    state_ = SSDRIVE_SSSTOP;
}

void CDrive::Reset() {
    if (!IsState(SSDRIVE_INITIALIZED)) return;
    stage.setHomed(false);
    moving([&] {
        vaq.call(tkr7840_reset);
        settings.ApplyDefaultDataArea();
    });
    stage.setHomed(true);
    state_ = SSDRIVE_SSSTOP;
}

void CDrive::LoadHead() {
    if (!IsState(SSDRIVE_INITIALIZED) || state_ == SSDRIVE_HEADONDISK) return;
    requireHomed();
    const auto load = [&] { loadManager.lastFace = loadManager.sequence().Load(loadManager.lastFace); };
    moving([&] { platform::undoingOnFailure(load, [&] { leaveSpeedOf(settings.load); }); });
    state_ = SSDRIVE_HEADONDISK;
}

void CDrive::UnloadHead() {
    if (state_ != SSDRIVE_HEADONDISK && state_ != SSDRIVE_OTHER) return;
    const auto unload = [&] { loadManager.sequence().Unload(loadManager.lastFace.has_value()); };
    const auto park = [&] {
        if (!stage.IsAtHome()) return leaveSpeedOf(settings.unload);
        // Tried twice: at home no further unload comes that would take the disk off the unload's speed.
        platform::tryTwice([&] { GoHomeState(); });
    };
    moving([&] { platform::followedBy(unload, park); });
}

/// After a sequence that broke off: a disk that turns is taken to have the target speed.
void CDrive::leaveSpeedOf(const LoadConfig& config) {
    if (config.rpm > 0) spindle.SetRpm(settings.GetTargetRpm());
}

/// A spindle that has lost its speed may be running down, as under an open shroud, so the head leaves at once.
void CDrive::SetSpindleRpm(std::int32_t rpm) {
    settings.SetTargetRpm(rpm, [this] {
        if (state_ != SSDRIVE_HEADONDISK) return;
        loadManager.lastFace.reset(); // it is lifted where it is
        settings.modeAtHome = SSSPINDLE_STOP;
        UnloadHead();
    });
}

void CDrive::SetStateAtHome(SsSpindleMode mode) {
    if (mode != SSSPINDLE_STOP && mode != SSSPINDLE_STANDBY && mode != SSSPINDLE_RUN)
        throw platform::Failure{E_INVALIDARG};
    if (mode == SSSPINDLE_RUN) requireHomed();
    settings.modeAtHome = mode;
    if (IsState(SSDRIVE_ATHOMEPOS)) moving([&] { GoHomeState(); });
}

/// A spindle that will not take its speed is not started, but it is stopped.
void CDrive::GoHomeState() {
    platform::FirstError first;
    first.attempt([&] { spindle.SetRpm(settings.GetTargetRpm()); });
    if (!first.occurred() || settings.modeAtHome != SSSPINDLE_RUN)
        first.attempt([&] { spindle.SetSpindleMode(settings.modeAtHome); });
    first.raise();
    state_ = SSDRIVE_ATHOMEPOS | settings.modeAtHome;
}

void CDrive::SetHeadLoader(bool lowered) {
    moving([&] { loadManager.GetSelected().loader->headLoad(lowered); });
    const bool belongsLowered = state_ == SSDRIVE_HEADONDISK || type.isLoaderLoweredAtHome;
    if (lowered != belongsLowered) state_ = SSDRIVE_OTHER;
}

void CDrive::SetMotorState(bool on) {
    if (on) requireHomed();
    moving([&] { spindle.SetMotorState(on); });
    if (!IsState(SSDRIVE_ATHOMEPOS)) {
        if (!on) state_ = SSDRIVE_OTHER;
    } else if (settings.modeAtHome == SSSPINDLE_STOP) {
        if (on) state_ = SSDRIVE_OTHER;
    } else if (on || settings.modeAtHome == SSSPINDLE_RUN) {
        settings.modeAtHome = on ? SSSPINDLE_RUN : SSSPINDLE_STANDBY;
        state_ = SSDRIVE_ATHOMEPOS | settings.modeAtHome;
    }
}

bool CDrive::GetMotorState() {
    return vaq.ask(tkr7840_spindleMotor_Q) && !(state_ == SSDRIVE_HEADONDISK && vaq.ask(tkr7840_interlock_Q));
}

bool CDrive::GetInterlock() {
    if (vaq.ask(tkr7840_spinstandStatus_Q) == 0) return false;
    if (state_ == SSDRIVE_HEADONDISK || state_ == SSDRIVE_SSRUN) platform::ignoreErrors([&] { findStateAnew(); });
    return true;
}

} // namespace spinstand::component
