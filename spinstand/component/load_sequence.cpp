#include "spinstand/component/load_sequence.h"

#include "platform/recovery.h"

namespace spinstand::component {

CLoadSequence::Snapshot CLoadSequence::look() {
    return {.loaded = loader_.headLoad_Q(),
            .overDisk = stage.IsOverDisk(),
            .turning = spindle.GetSpindleMode() == SSSPINDLE_RUN,
            .directionOk = spindle.DirectionMatchesFace(),
            .atHome = stage.IsAtHome()};
}

bool CLoadSequence::Load(std::optional<bool> previousFace) {
    const bool face = faceSensor.senseFace();
    const bool sameFace = face == previousFace;
    const Snapshot now = look();
    if (now.isFlying() && now.overDisk && sameFace) return face;

    client.cast(SSEVENT_UNLOAD);
    const bool turnsWrongWay = now.turning && !now.directionOk;
    if ((turnsWrongWay || !sameFace) && !now.atHome) {
        loader_.headLoad(false);
        stage.GoHome();
    }
    if (turnsWrongWay) spindle.SetSpindleMode(SSSPINDLE_STANDBY);

    if (failed(client.cast(SSEVENT_LOAD))) throw CSsErrorInfo(kLoadRefused, ".\\LoadSequence");
    const auto load = [&] {
        loader_.headLoad(false);
        if (overRamp_)
            loadOverRamp();
        else if (settings.effectiveRpm(settings.load) != 0)
            loadDynamic();
        else
            loadStatic();
    };
    platform::undoingOnFailure(load, [&] { client.cast(SSEVENT_UNLOAD); });
    return face;
}

void CLoadSequence::loadDynamic() {
    spindle.SetRpm(settings.effectiveRpm(settings.load));
    spindle.SetSpindleMode(SSSPINDLE_RUN);
    stage.SeekPosition(settings.load.position);
    loader_.headLoad(true);
    spindle.SetRpm(settings.GetTargetRpm());
}

void CLoadSequence::loadStatic() {
    spindle.SetSpindleMode(SSSPINDLE_STANDBY);
    stage.SeekPosition(settings.load.position);
    loader_.headLoad(true);
    spindle.SetRpm(settings.GetTargetRpm());
    spindle.SetSpindleMode(SSSPINDLE_RUN);
}

void CLoadSequence::loadOverRamp() {
    spindle.SetRpm(settings.GetTargetRpm());
    spindle.SetSpindleMode(SSSPINDLE_RUN);
    const double normalSpeed = stage.GetStageSpeed();
    stage.MoveToRampLoadPosition();
    loader_.headLoad(true);
    slide(&CPositionController::MoveToMediaLoadPosition, normalSpeed);
}

void CLoadSequence::slide(void (CPositionController::*move)(), double normalSpeed) {
    const auto slowly = [&] {
        stage.SetStageSpeed(settings.GetRampLoadSpeed());
        (stage.*move)();
    };
    // Tried twice, since the next slide would take the ramp's speed for the normal one.
    const auto putBack = [&] { stage.SetStageSpeed(normalSpeed); };
    platform::followedBy(slowly, [&] { platform::tryTwice(putBack); });
}

void CLoadSequence::Unload(bool wasLoadedInOrder) {
    client.cast(SSEVENT_UNLOAD);
    platform::FirstError first;
    bool mayBeLowered = true;
    if (wasLoadedInOrder) first.attempt([&] { mayBeLowered = prepareLift(); });
    first.attempt([&] {
        if (!stage.IsAtHome()) {
            if (mayBeLowered) loader_.headLoad(false);
            if (stage.IsHomed()) first.attempt([&] { stage.GoHome(); });
        }
        spindle.SetSpindleMode(settings.modeAtHome);
    });
    first.raise();
}

bool CLoadSequence::prepareLift() {
    const Snapshot now = look();
    // Without the restriction a head may fly beyond the radii of the disk.
    const bool onDisk = overRamp_ || vaq.ask(tkr7840_diskSizeLimitation_Q) ? now.overDisk : !now.atHome;
    const std::int32_t rpm = settings.effectiveRpm(settings.unload);
    if (now.isFlying() && onDisk) {
        if (overRamp_) {
            const double normalSpeed = stage.GetStageSpeed();
            stage.MoveToMediaLoadPosition();
            slide(&CPositionController::MoveToRampLoadPosition, normalSpeed);
        } else {
            stage.SeekPosition(settings.unload.position);
            if (rpm != 0) spindle.SetRpm(rpm);
        }
    }
    if (!overRamp_ && rpm == 0) spindle.SetSpindleMode(SSSPINDLE_STANDBY);
    return now.loaded;
}

} // namespace spinstand::component
