// The drive on the adapter and plug-in routes, and without a spinstand. The spinstand module knows the hardware's
// state; the drive keeps the limits, the ways to load and unload, and runs those sequences step by step.
// Settings and moves are in native_drive.cpp, everything that starts, loads or stops in native_drive_sequences.cpp.
#pragma once

#include "core/errors/error_info.h"
#include "core/spinstand/drive.h"
#include "platform/range.h"

#include <atomic>
#include <cstdint>
#include <mutex>

namespace core {

class CTkr7300Drv final : public Ik7300Drv {
public:
#define OPERATIONS "core/spinstand/drive.def"
#include "core/spinstand/operations.inc"

private:
    static constexpr ErrorSource kSource{"..\\ctkr7300drv"};
    static constexpr std::int32_t kPresentSpeed = -1, kStandstill = 0;
    static constexpr double kStageError = 1e-6; // by which a place at an edge of the disk may be measured beyond it

    struct Position {
        double radius = 0, skew = 0;
        bool operator==(const Position&) const = default;
    };
    /// What the module aggregate takes for a head at home.
    static constexpr double kHomeRadius = 1.0;

    /// Where, and at which spindle speed, the head meets or leaves the disk.
    struct Landing {
        std::int32_t speed = kPresentSpeed;
        Position position;

        bool isStatic() const { return speed == kStandstill; }
    };

    /// The aggregate for one call under the lock: `locked()->qrySsMotor()`.
    struct Locked {
        std::lock_guard<std::recursive_mutex> lock;
        CSysModule* system;
        CSysModule* operator->() const { return system; }
    };
    Locked locked() const { return {std::lock_guard(mutex_), system_}; }

    void setDefault();
    std::int32_t getMaxTrack() const;
    bool checkOnDisk(double radius) const { return minRadius_ <= radius && radius <= maxRadius_; }
    bool isHeadOnDisk() const;
    bool isAllowed(double radius) const;
    void requireTrack(std::int32_t number) const;
    void requirePosition(Position position) const;
    void requireVelocity(double velocity) const;
    void requireLoadType(std::int16_t type) const;
    bool offers(std::int16_t loadType) const;

    bool mustLiftToMove() const;
    void leavePlace(bool forTheDisk = false);
    void moveHeadToHome();
    void moveHeadToRampLoadPosition();
    void moveHeadToMediaLoadPosition();
    void moveAtRampVelocity(void (CTkr7300Drv::*move)());
    void updateHeadPosAtHome();
    void updateHeadPosNotHome(bool byTrack = false);

    void changeMotorState(MotorState state, bool withHead);
    void forgetOldFault();
    void startMotor();
    void stopMotor();
    void updateDriveFace();
    void keepSpeedOrSwitchOff();
    void switchOn();
    void resume();
    void switchOff();
    bool spinsBeforeLoad() const { return !load_.isStatic() || loadType_ == kRampLoad; }
    bool loadsStepByStep() const;
    void requireSpinning(const char* description = "");
    void switchCurrents(bool on);
    void switchLoader(bool load, std::int32_t speed);
    void loadAtOnce();
    void rescueHead();
    void headLoadSeq();
    void headDynamicStaticLoadSeq();
    void headRampLoadSeq();
    void headUnloadSeq();
    void headDynamicStaticUnloadSeq();
    void headRampUnloadSeq();
    void unloadAndGoHome(bool loaded, std::int32_t speed);

    CSysModule* system_ = nullptr;

    // Guards all below and the order of calls to the spinstand, for the status check comes from a thread that does not
    // hold the core's lock. Recursive, since operations are steps of each other.
    mutable std::recursive_mutex mutex_;
    std::atomic<bool> driveOn_ = false; // checkDriveOn() and checkDriveOff() read it without the lock
    bool polledDriveState_ = false;     // as the last status check saw it

    double minRadius_ = 0, maxRadius_ = 0;
    bool restrictToDisk_ = true;
    platform::WholeRange rpm_, acceleration_;

    std::int16_t loadType_ = kNormalLoad;
    Landing load_, unload_;
    bool afterLoadByRadiusSkew_ = false;
    std::int32_t afterLoadTrack_ = 0;
    Position afterLoad_, afterRampLoad_;
    double rampVelocity_ = 0;
    double rampReach_ = 0; // the radius at which the ramp ends; until a load has shown it, the largest that it may be

    bool atHome_ = true;
    bool placeKnown_ = true;   // false after a move that failed and may have crossed the edge of the disk
    bool spindleKnown_ = true; // false after a failed change of face, speed or motor: the next start sends all anew
    bool currentsOn_ = false;  // as the drive has left them
    bool trackPositioned_ = false;
    Position reported_; // to the aggregate
};

} // namespace core
