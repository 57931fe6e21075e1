#include "spinstand/component/drive.h"

namespace spinstand::component {

CDrive::CDrive(const std::string& resource, const Client& client)
    : vaq(resource), type(CSsType::of(vaq)), elements(type.createElements(vaq, client)),
      spindle(vaq, *elements.faceSensor), stage(vaq), settings(vaq),
      loadManager({vaq, *elements.faceSensor, spindle, stage, settings, client}, elements) {}

void CDrive::Initialize() {
    if (state_ != SSDRIVE_UNKNOWN) return;
    vaq.call(tkr7840_reset);
    settings.ApplyDefaults();
    state_ = SSDRIVE_SSSTOP;
}

void CDrive::Reset() {
    if (!IsState(SSDRIVE_INITIALIZED)) return;
    vaq.call(tkr7840_reset);
    stage.wasHomedByReset();
    state_ = SSDRIVE_SSSTOP;
}

void CDrive::LoadHead() {
    if (!IsState(SSDRIVE_INITIALIZED) || state_ == SSDRIVE_HEADONDISK) return;
    CLoadSequence sequence = loadManager.sequence();
    try {
        loadManager.lastFace = sequence.Load(loadManager.lastFace);
    } catch (...) {
        // Counted as at home, a lowered head would never be unloaded, and the disk would be stopped under it.
        if (sequence.hasLowered()) state_ = SSDRIVE_OTHER;
        throw;
    }
    state_ = SSDRIVE_HEADONDISK;
}

void CDrive::UnloadHead() {
    if (state_ != SSDRIVE_HEADONDISK && state_ != SSDRIVE_OTHER) return;
    loadManager.sequence().Unload();
    GoHomeState();
}

void CDrive::SetStateAtHome(SsSpindleMode mode) {
    if (mode != SSSPINDLE_STOP && mode != SSSPINDLE_STANDBY && mode != SSSPINDLE_RUN)
        throw platform::Failure{E_INVALIDARG};
    settings.modeAtHome = mode;
    if (IsState(SSDRIVE_ATHOMEPOS)) GoHomeState();
}

void CDrive::GoHomeState() {
    spindle.SetRpm(settings.GetTargetRpm());
    spindle.SetSpindleMode(settings.modeAtHome);
    state_ = SSDRIVE_ATHOMEPOS | settings.modeAtHome;
}

void CDrive::SetHeadLoader(bool lowered) {
    loadManager.GetSelected().loader->headLoad(lowered);
    const bool belongsLowered = state_ == SSDRIVE_HEADONDISK || type.isLoaderLoweredAtHome;
    if (lowered != belongsLowered) state_ = SSDRIVE_OTHER;
}

void CDrive::SetMotorState(bool on) {
    vaq.call(tkr7840_spindleMotor, on);
    if (!IsState(SSDRIVE_ATHOMEPOS)) {
        if (!on) state_ = SSDRIVE_OTHER;
    } else if (settings.modeAtHome == SSSPINDLE_STOP) {
        if (on) state_ = SSDRIVE_OTHER;
    } else if (on || settings.modeAtHome == SSSPINDLE_RUN) {
        settings.modeAtHome = on ? SSSPINDLE_RUN : SSSPINDLE_STANDBY;
        state_ = SSDRIVE_ATHOMEPOS | settings.modeAtHome;
    }
}

} // namespace spinstand::component
