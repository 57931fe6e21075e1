// The two things that the load sequences steer: the spindle with its clamp, which turns the way that suits the head's
// face, and the stage, which remembers whether the head is at home.
#pragma once

#include "spinstand/component/elements.h"

#include <cstdint>

namespace spinstand::component {

class CSpindleController {
public:
    CSpindleController(CVaq& vaq, IElemFaceSensor& faceSensor) : vaq_(vaq), faceSensor_(faceSensor) {}

    void SetRpm(std::int32_t rpm) { vaq_.call(tkr7840_RPM, rpm); }
    SsSpindleMode GetSpindleMode();
    void SetSpindleMode(SsSpindleMode mode);
    void SetMotorState(bool on);
    /// True, too, while the motor is off; false without a head.
    bool DirectionMatchesFace();

private:
    bool isTurning() { return vaq_.ask(tkr7840_spindleMotor_Q) != 0; }
    bool turnsForUpFace() { return vaq_.ask(tkr7840_spindleDirection_Q) == 0; }
    void run();

    CVaq& vaq_;
    IElemFaceSensor& faceSensor_;
    bool motorObeyed_ = true; // its last command; else a disk that turns may be running down
};

class CPositionController {
public:
    explicit CPositionController(CVaq& vaq) : vaq_(vaq) {}

    void SeekTrack(std::int32_t track) { leaveHome(tkr7840_seekTrack, track); }
    void SeekPosition(SsRadiusSkew to) { leaveHome(tkr7840_seekPosition, to.Radius, to.Skew, kThenLock); }
    void MoveToRampLoadPosition() { leaveHome(tkr7840_moveHeadToRampLoadPosition); }
    void MoveToMediaLoadPosition() { leaveHome(tkr7840_moveHeadToMediaLoadPosition); }
    void GoHome();
    bool IsAtHome() const { return atHome_; }
    /// By a reset. From its start until it has succeeded, the stage's counts mean nothing.
    void setHomed(bool homed) { homed_ = atHome_ = homed; }
    bool IsHomed() const { return homed_; }

    SsRadiusSkew GetPosition(std::int32_t& track);
    bool IsOverDisk();
    double GetStageSpeed() { return vaq_.ask(tkr7840_stageVelocity_Q); }
    void SetStageSpeed(double speed) { vaq_.call(tkr7840_stageVelocity, speed); }

private:
    static constexpr bool kThenLock = true;

    /// A move that fails may have left home as well.
    template <typename Move, typename... Arguments>
    void leaveHome(Move move, Arguments... arguments) {
        atHome_ = false;
        vaq_.call(move, arguments...);
    }

    CVaq& vaq_;
    bool homed_ = false;
    bool atHome_ = false;
};

} // namespace spinstand::component
