#include "rig/motion/head.h"

#include <cmath>

namespace rig::motion {

namespace {

constexpr double kFlyingRpm = 500; // half the lowest speed of any type
constexpr double kStandingRpm = 10;

} // namespace

double Head::radius() const { return std::hypot(x, y); }

void HeadWatch::see(const Head& before, const Head& after) {
    const bool touches = after.isLowered && after.isOverDisk;
    const bool rests = touches && after.rpm < kFlyingRpm;
    rests_ += rests && !isResting_;
    isResting_ = rests;
    if (!after.isLowered) return beginAnew();

    const bool moves = before.isLowered && (before.x != after.x || before.y != after.y);
    if (moves && before.isOverDisk != after.isOverDisk && !(before.isOnRamp && after.isOnRamp))
        note("the lowered head crosses the edge of the disk");
    if (touches && after.rpm < -kStandingRpm)
        note("the disk turns backwards under the lowered head");
    else if (moves && rests)
        note("the lowered head is moved over a standing disk");
}

void HeadWatch::note(std::string_view harm) {
    if (reported_.insert(harm).second) report_(harm);
}

} // namespace rig::motion
