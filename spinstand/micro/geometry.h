// The arm of the micro spinstand turns about a pivot beside the spindle. This converts between its angle, the head's
// radius and skew, and the pulses of the stepping motor. Radii are metres, angles degrees; a larger angle is further
// in.
#pragma once

#include "spinstand/micro/blocks.h"

#include <cstdint>

namespace spinstand::micro {

inline constexpr double kDegreesPerPulse = 0.075;
/// The arm's angle at home, from where the pulses of the load position count.
inline constexpr double kHomeAngle = -20;
inline constexpr double kMetresPerMillimetre = 0.001;

struct HeadPlace {
    double radius;
    double skew;
};

class Geometry {
public:
    explicit Geometry(const ConfigurationBlock& configuration);

    HeadPlace placeAt(double armAngle) const;
    /// 0 is the inner stopper, every other number the outer one.
    HeadPlace placeAtStopper(std::int32_t stopper) const;

    // These throw kInvalidArgument for a radius that the arm cannot reach.
    /// Counted from home.
    double radius2StageAngle(double radius) const;
    double radius2Skew(double radius) const;

    /// From the fine positioner's travel to the head's radial one at a StagePosition; 1 away from the stoppers.
    double resolutionCoef(std::int32_t position) const;
    /// Whether the stoppers lie far enough apart, in the right order, and over the disk.
    bool stoppersFit(const FactoryBlock& disk) const;
    /// How far out the head may go when the disk's size does not restrict it.
    double outermostRadius() const;

private:
    ConfigurationBlock configuration_;
    double toSpindle_, toHead_; // from the pivot, metres
    double headAngle_;          // off the arm's line, radians
};

/// Cut off towards zero.
inline std::int32_t angle2PulseCnt(double angle) { return static_cast<std::int32_t>(angle / kDegreesPerPulse); }

} // namespace spinstand::micro
