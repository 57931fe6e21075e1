// The drive as the test system uses it: no sequence runs while it changes, and the sequencer hears of a new radius or
// speed. Operations that need nothing else go straight to one of the four accessors.
#pragma once

#include "core/ber/settings.h"
#include "core/errors/recovery.h"
#include "core/sequencer/context.h"
#include "core/spinstand/drive.h"

#include <cstdint>

namespace core {

/// With the operations that a drive keeps for the test system.
struct SystemDrive final : Ck7300DrvBridge {
    using Ck7300DrvBridge::checkDriveOff;
    using Ck7300DrvBridge::checkDriveOn;
    using Ck7300DrvBridge::checkHomePos;
    using Ck7300DrvBridge::setDriveDefault;
};

class DriveOperations {
public:
    DriveOperations(SystemDrive& drive, SequencerContext& sequencer, CTkr7300Ber& ber)
        : drive_(drive), sequencer_(sequencer), ber_(ber) {}

    Ik7300Drv& idle() {
        sequencer_.abort();
        return drive_;
    }
    // A drive in another state is refused, and the run goes on.
    Ik7300Drv& whenOn() {
        drive_.checkDriveOn();
        return idle();
    }
    Ik7300Drv& whenOff() {
        drive_.checkDriveOff();
        return idle();
    }
    Ik7300Drv& atHome() {
        drive_.checkHomePos();
        return idle();
    }

    void track(std::int32_t number) {
        drive_.checkDriveOn();
        moveHead([&] { drive_.track(number); });
    }
    void headPosition(double radius, double skew) {
        moveHead([&] { drive_.headPosition(radius, skew, /*internal=*/0, /*finalTarget=*/1); });
    }
    void spindleSpeed(std::int32_t rpm) {
        idle().spindleSpeed(rpm);
        sequencer_.updateSpindleSpeed(); // also when the read channel refuses the gap for this speed
        ber_.updateGapLength(false);
    }
    void driveState(bool on) { idle().driveState(on); }
    void chkDrvStat() {
        undoingOnFailure([this] { drive_.chkDrvStat(); }, [this] { sequencer_.system.expectCut(); });
    }

    void headLoad(bool load) { idle().headLoad(load, /*immediate=*/0); }
    void headLoadImmediate(bool load) { idle().headLoad(load, /*immediate=*/1); }
    void homePosition() { headLoad(false); }
    std::uint16_t headLoad_Q() const { return drive_.headLoad_Q(/*raw=*/0); }
    std::int32_t headLoadConfigEx(std::int32_t loadRpm, double loadRadius, double loadSkew, double afterRadius,
                                  double afterSkew, std::int32_t unloadRpm, double unloadRadius, double unloadSkew) {
        return idle().headLoadConfig(loadRpm, loadRadius, loadSkew, afterRadius, afterSkew, unloadRpm, unloadRadius,
                                     unloadSkew);
    }
    void headLoadConfigEx_Q(std::int32_t* loadRpm, double* loadRadius, double* loadSkew, double* afterRadius,
                            double* afterSkew, std::int32_t* unloadRpm, double* unloadRadius,
                            double* unloadSkew) const {
        drive_.headLoadConfig_Q(loadRpm, loadRadius, loadSkew, afterRadius, afterSkew, unloadRpm, unloadRadius,
                                unloadSkew);
    }

    double calculateTimeToLengthQ(double seconds) const {
        drive_.checkDriveOn();
        return drive_.calculateTimeToLength_Q(seconds);
    }
    double spinStand_indexDelayQ() const { return drive_.indexDelay_Q(); }

private:
    /// Loading and unloading move the head too, but leave the sequences their results. So the radius that the
    /// sequencer knows may be the one that this move returns to, while a sequence was set up for another.
    template <typename Move>
    void moveHead(Move move) {
        sequencer_.abort();
        sequencer_.system.endStrayWrite();
        const double before = sequencer_.system.qryHeadRadius();
        move();
        if (before != sequencer_.environment.headRadius) sequencer_.environment.updateHeadRadius();
        sequencer_.updateHeadRadius();
    }

    SystemDrive& drive_;
    SequencerContext& sequencer_;
    CTkr7300Ber& ber_;
};

} // namespace core
