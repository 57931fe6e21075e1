#include "spinstand/micro/geometry.h"

#include "spinstand/micro/commands.h"
#include "spinstand/micro/statuses.h"

#include <cmath>
#include <numbers>

namespace spinstand::micro {

namespace {

using std::numbers::pi;

constexpr double kLeastStopperDistance = 7.6; // degrees
constexpr double kOutermostAngle = -10;

constexpr double radians(double degrees) { return degrees * pi / 180; }
constexpr double degrees(double radians) { return radians * 180 / pi; }

} // namespace

Geometry::Geometry(const ConfigurationBlock& configuration)
    : configuration_(configuration), toSpindle_(configuration.pivotToSpindle / 1000.0),
      toHead_(std::hypot(double{configuration.pivotToHead}, double{configuration.headOffset}) / 1000),
      headAngle_(std::atan(double{configuration.headOffset} / configuration.pivotToHead)) {}

HeadPlace Geometry::placeAt(double armAngle) const {
    const double arm = radians(armAngle);
    const double atPivot = pi / 2 - arm - headAngle_; // between spindle and head
    const double x = toSpindle_ - toHead_ * std::cos(atPivot), y = toHead_ * std::sin(atPivot);
    return {std::sqrt(x * x + y * y), degrees(std::atan(y / x) - arm)};
}

HeadPlace Geometry::placeAtStopper(std::int32_t stopper) const {
    return placeAt(stopper == kInner ? configuration_.innerStopper : configuration_.outerStopper);
}

double Geometry::radius2StageAngle(double radius) const {
    const double atPivot =
        std::acos((toHead_ * toHead_ + toSpindle_ * toSpindle_ - radius * radius) / (2 * toHead_ * toSpindle_));
    const double angle = 90 - degrees(atPivot) - kHomeAngle - degrees(headAngle_);
    if (std::isnan(angle)) throw Failure{kInvalidArgument};
    return angle;
}

double Geometry::radius2Skew(double radius) const { return placeAt(radius2StageAngle(radius) + kHomeAngle).skew; }

double Geometry::resolutionCoef(std::int32_t position) const {
    if (position != kInner && position != kOuter) return 1;
    return 1 / std::cos(placeAtStopper(position).skew * std::numbers::pi_v<float> / 180);
}

bool Geometry::stoppersFit(const FactoryBlock& disk) const {
    const double inner = placeAtStopper(kInner).radius, outer = placeAtStopper(kOuter).radius;
    return double{configuration_.innerStopper} - configuration_.outerStopper > kLeastStopperDistance &&
           disk.minRadius / 1000.0 < inner && inner < outer && outer < disk.maxRadius / 1000.0;
}

double Geometry::outermostRadius() const {
    const double arm = configuration_.pivotToHead, angle = radians(kOutermostAngle);
    return std::hypot(configuration_.pivotToSpindle - arm * std::sin(angle), arm * std::cos(angle)) *
           kMetresPerMillimetre;
}

} // namespace spinstand::micro
