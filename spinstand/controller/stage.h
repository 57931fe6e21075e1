// The stage that carries the heads in X and Y: targets, moves, homing and the lock that holds it still.
#pragma once

#include "spinstand/controller/control.h"
#include "spinstand/controller/motion_timer.h"
#include "spinstand/controller/spindle.h"
#include "spinstand/point.h"

#include <optional>

namespace spinstand {

struct Limits {
    Range x, y;
};

class Stage {
public:
    Stage(Machine& machine, Safety& safety, Spindle& spindle) : machine_(machine), safety_(safety), spindle_(spindle) {}

    void setDefaults();

    /// Every axis to its reference point. Also the spindle may turn only after this.
    void home();
    bool isHomed() const { return homed_; }

    /// Goes nowhere when `to` is the last target and the stage reached it.
    void moveTo(Point to, std::int32_t mode);
    void jog(Point step, std::int32_t mode);
    Point position();
    /// After a command that may have moved the stage behind our back.
    void forgetTarget() { target_.reset(); }

    void lock(bool lock, std::int32_t mode);
    /// Locks the stage after a failure, which stays the one to report when the lock fails as well.
    void holdStill();
    /// 1 locked, 0 free, 2 in between.
    std::int16_t lock_Q(std::int32_t mode);

    void homePosition(Point point);
    Point homePosition_Q();
    void bands(Point counts);
    Point bands_Q();
    void velocity(double metresPerSecond);
    double velocity_Q();
    void accelTime(double seconds);
    double accelTime_Q();
    void limits(const Limits& limits);
    Limits limits_Q();

    bool limitation = true; // targets outside the limits are refused
    Clock::duration timeout{};
    Clock::duration settlingTime{};
    CMotionTimer settling;

private:
    void setTarget(Point to);
    void move(std::int32_t mode);
    void verifyMove(std::int32_t order);
    void stopHoming();
    bool runProgram(std::optional<Clock::time_point>& firstStart);
    Clock::duration longestMove();
    Point read(Variable StageAxis::*variable);
    void write(Variable StageAxis::*variable, Point value);

    Machine& machine_;
    Safety& safety_;
    Spindle& spindle_;

    std::optional<Point> target_; // none: the stage itself says where it is
    bool movePending_ = true;
    bool homed_ = false;
    std::optional<Point> homePosition_, bands_; // as the controller holds them
};

} // namespace spinstand
