#include "spinstand/component/controllers.h"

namespace spinstand::component {

SsSpindleMode CSpindleController::GetSpindleMode() {
    if (isTurning()) return SSSPINDLE_RUN;
    return vaq_.ask(tkr7840_diskClamp_Q) ? SSSPINDLE_STANDBY : SSSPINDLE_STOP;
}

void CSpindleController::SetSpindleMode(SsSpindleMode mode) {
    if (mode == SSSPINDLE_RUN) return run();
    SetMotorState(false);
    vaq_.call(tkr7840_diskClamp, mode == SSSPINDLE_STANDBY);
}

void CSpindleController::SetMotorState(bool on) {
    motorObeyed_ = false;
    vaq_.call(tkr7840_spindleMotor, on);
    motorObeyed_ = true;
}

void CSpindleController::run() {
    const bool turning = isTurning();
    const bool turnsUp = turning && turnsForUpFace();
    const bool upFace = faceSensor_.senseFace();
    if (turning) {
        if (turnsUp != upFace)
            SetMotorState(false);
        else if (motorObeyed_)
            return;
    }
    vaq_.call(tkr7840_spindleDirection, !upFace);
    vaq_.call(tkr7840_diskClamp, true);
    SetMotorState(true);
}

bool CSpindleController::DirectionMatchesFace() {
    if (!isTurning()) return true;
    try {
        const bool turnsUp = turnsForUpFace();
        return turnsUp == faceSensor_.senseFace();
    } catch (const CSsErrorInfo& error) {
        if (error.status != kNoHead) throw;
        return false;
    }
}

void CPositionController::GoHome() {
    vaq_.call(tkr7840_homePosition);
    atHome_ = true;
}

SsRadiusSkew CPositionController::GetPosition(std::int32_t& track) {
    track = vaq_.ask(tkr7840_seekTrack_Q);
    return vaq_.position();
}

bool CPositionController::IsOverDisk() {
    std::int32_t track = 0;
    const double radius = GetPosition(track).Radius;
    return vaq_.diskRadii().holds(radius);
}

} // namespace spinstand::component
