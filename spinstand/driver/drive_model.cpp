#include "spinstand/driver/drive_model.h"

#include "spinstand/driver/check.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>
#include <type_traits>
#include <utility>

namespace spinstand::driver {

namespace {

constexpr double kSkewMin = -60 * kRadiansPerDegree;
constexpr double kSkewMax = 30 * kRadiansPerDegree;
constexpr double kLongestRadius = 1;
constexpr std::int32_t kMostTracks = 1'000'000;
constexpr double kWidestPitch = 0.001;

/// A whole number without its fraction, kept to what 32 bits hold.
std::int32_t truncated(double value) {
    using Limits = std::numeric_limits<std::int32_t>;
    return static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

/// Stores `value` in `target` and applies it. When that fails, the value before comes back and is applied again.
template <typename T, typename Apply>
void change(T& target, const std::type_identity_t<T>& value, Apply apply) {
    const T before = std::exchange(target, value);
    try {
        apply();
    } catch (const Failure&) {
        target = before;
        try {
            apply();
        } catch (const Failure&) { // the caller gets the first failure
        }
        throw;
    }
}

} // namespace

void DriveModel::setDefaults() {
    *this = DriveModel();
    limits_ = {0, 0, kLongestRadius, kSkewMin, kSkewMax};
    applyPivotGeometry();
    updateDataArea();
}

void DriveModel::setDiskLimits(const DiskLimits& limits) {
    require(limits.diskDiameter >= 0);
    requireWithin(0, limits.innerLimit, kLongestRadius);
    requireWithin(0, limits.outerLimit, kLongestRadius);
    requireWithin(kSkewMin, limits.skewMin, kSkewMax);
    requireWithin(kSkewMin, limits.skewMax, kSkewMax);
    limits_ = limits;
}

/// Also tells whether the data area fits the disk.
void DriveModel::setSpareRadius(double radius) {
    updateDataArea();
    seekingParam(area_.innerRadius, radius, area_.trackCount, area_.trackPitch, area_.spareCount);
}

void DriveModel::driveParamPivot(double pivotToCenter, double pivotToGap) {
    requireWithin(0, pivotToCenter, 1);
    requireWithin(0, pivotToGap, 1);
    change(pivot_, {pivotToCenter, pivotToGap}, [this] { applyPivotGeometry(); });
}

void DriveModel::driveParamPivot_Q(double* pivotToCenter, double* pivotToGap) const {
    *pivotToCenter = pivot_.pivotToCenter;
    *pivotToGap = pivot_.pivotToGap;
}

void DriveModel::driveParamAngle(double radius1, double radius2, double skew1, double skew2) {
    const References references{radius1, skew1 * kRadiansPerDegree, radius2, skew2 * kRadiansPerDegree};
    requireWithin(0, references.refRadius1, kLongestRadius);
    requireWithin(0, references.refRadius2, kLongestRadius);
    requireWithin(kSkewMin, references.refSkew1, kSkewMax);
    requireWithin(kSkewMin, references.refSkew2, kSkewMax);
    change(references_, references, [this] { applyReferenceGeometry(); });
}

void DriveModel::driveParamAngle_Q(double* radius1, double* radius2, double* skew1, double* skew2) const {
    *radius1 = references_.refRadius1;
    *radius2 = references_.refRadius2;
    *skew1 = references_.refSkew1 * kDegreesPerRadian;
    *skew2 = references_.refSkew2 * kDegreesPerRadian;
}

void DriveModel::seekingParam(double innerRadius, double spareRadius, std::int32_t trackCount, double trackPitch,
                              std::int32_t spareCount) {
    requireWithin(limits_.innerLimit, innerRadius, limits_.outerLimit);
    requireWithin(limits_.innerLimit, spareRadius, limits_.outerLimit);
    requireWithin(0, trackCount, kMostTracks);
    requireWithin(0, trackPitch, kWidestPitch);
    requireWithin(0, spareCount, kMostTracks);
    change(area_, {innerRadius, spareRadius, trackCount, trackPitch, spareCount}, [this] { applyDataArea(); });
}

void DriveModel::seekingParam_Q(double* innerRadius, double* outerRadius, double* innerSkew, double* outerSkew,
                                double* spareRadius, std::int32_t* trackCount, double* trackPitch,
                                std::int32_t* spareCount) {
    updateDataArea(); // the disk may have become smaller since
    *innerRadius = area_.innerRadius;
    *outerRadius = area_.outerRadius();
    *innerSkew = skewAtRadius(area_.innerRadius) * kDegreesPerRadian;
    *outerSkew = skewAtRadius(area_.outerRadius()) * kDegreesPerRadian;
    *spareRadius = area_.spareRadius;
    *trackCount = area_.trackCount;
    *trackPitch = area_.trackPitch;
    *spareCount = area_.spareCount;
}

void DriveModel::track2RadiusSkew(std::int32_t track, double* radius, double* skew) const {
    const double radiusThere = radiusOfTrack(track);
    *skew = skewAtRadius(radiusThere) * kDegreesPerRadian;
    *radius = radiusThere;
}

void DriveModel::hgaDimension(double dimension1, double dimension2, double dimension3, double dimension4,
                              double dimension5) {
    requireWithin(0, dimension1, 0.1);
    requireWithin(0, dimension2, 0.01);
    requireWithin(0, dimension3, 0.1);
    requireWithin(0, dimension4, 0.1);
    requireWithin(0.001, dimension5, 0.01);
    hga_ = {dimension1, dimension2, dimension3, dimension4, dimension5};
}

void DriveModel::hgaDimension_Q(double* dimension1, double* dimension2, double* dimension3, double* dimension4,
                                double* dimension5) const {
    *dimension1 = hga_.hgaDim1;
    *dimension2 = hga_.hgaDim2;
    *dimension3 = hga_.hgaDim3;
    *dimension4 = hga_.hgaDim4;
    *dimension5 = hga_.hgaDim5;
}

void DriveModel::getPivotToCenter(double radius1, double skew1, double radius2, double skew2, double gapOffset,
                                  double* distance) {
    distanceFromReferences(&DriveModel::pivotToCenterFromReferences,
                           {radius1, skew1 * kRadiansPerDegree, radius2, skew2 * kRadiansPerDegree}, gapOffset,
                           distance);
}

void DriveModel::getPivotToGap(double radius1, double skew1, double radius2, double skew2, double gapOffset,
                               double* distance) {
    distanceFromReferences(&DriveModel::pivotToGapFromReferences,
                           {radius1, skew1 * kRadiansPerDegree, radius2, skew2 * kRadiansPerDegree}, gapOffset,
                           distance);
}

void DriveModel::distanceFromReferences(double (DriveModel::*formula)() const, const References& references,
                                        double gapOffset, double* distance) {
    std::pair values{references_, hga_.hgaDim2};
    change(values, {references, gapOffset}, [&] {
        std::tie(references_, hga_.hgaDim2) = values;
        gapAngle_ = gapAngleFromReferences();
        *distance = (this->*formula)();
    });
}

/// The data area ends at the edge of the disk at the latest.
void DriveModel::applyDataArea() {
    if (area_.trackPitch != 0 && area_.outerRadius() > limits_.outerLimit)
        area_.trackCount = truncated((limits_.outerLimit - area_.innerRadius) / area_.trackPitch);
    updateDataArea();
}

void DriveModel::updateDataArea() {
    const double innerSkew = skewAtRadius(area_.innerRadius);
    const double outerSkew = skewAtRadius(area_.outerRadius());
    require(innerSkew >= limits_.skewMin);
    require(outerSkew <= limits_.skewMax);
    require(area_.innerRadius >= limits_.innerLimit);
    require(area_.outerRadius() <= limits_.outerLimit);
    dataAreaSet_ = true;
}

void DriveModel::applyPivotGeometry() {
    gapAngle_ = gapAngleFromPivot();
    references_.refSkew1 = skewAtRadius(references_.refRadius1);
    references_.refSkew2 = skewAtRadius(references_.refRadius2);
    geometrySet_ = true;
}

void DriveModel::applyReferenceGeometry() {
    gapAngle_ = gapAngleFromReferences();
    const double pivotToGap = pivotToGapFromReferences();
    pivot_ = {pivotToCenterFromReferences(), pivotToGap};
    geometrySet_ = true;
}

double DriveModel::skewAtRadius(double radius) const {
    const auto& [L, R] = pivot_;
    require(gapAngle_ >= 0 && L > 0 && R > 0 && radius > 0);
    const double sine = (R * R + radius * radius - L * L) / (2 * radius * R);
    requireWithin(-1, sine, 1);
    return std::asin(sine) - gapAngle_;
}

double DriveModel::radiusAtSkew(double skew) const {
    const auto& [L, R] = pivot_;
    require(gapAngle_ >= 0 && L > 0 && R > 0);
    const double sine = std::sin(skew + gapAngle_);
    const double square = L * L - R * R * (1 - sine * sine);
    require(square >= 0);
    const double radius = R * sine + std::sqrt(square);
    require(radius >= 0);
    return radius;
}

std::int32_t DriveModel::trackOfRadius(double radius) const {
    return area_.trackPitch == 0 ? 0 : truncated((area_.outerRadius() - radius) / area_.trackPitch + 0.5);
}

double DriveModel::gapAngleFromPivot() const {
    require(pivot_.pivotToGap > 0 && hga_.hgaDim2 >= 0 && pivot_.pivotToGap > hga_.hgaDim2);
    return std::asin(hga_.hgaDim2 / pivot_.pivotToGap);
}

// The three formulas below follow from L*L = r*r + R*R - 2*r*R*sin(gapAngle + skew), which holds at both reference
// pairs, with E = R*sin(gapAngle).

double DriveModel::gapAngleFromReferences() const {
    const auto& [A, B, C, D] = references_;
    const double E = hga_.hgaDim2;
    const double divisor = (A * A - C * C) - 2 * E * (A * std::cos(B) - C * std::cos(D));
    require(divisor != 0);
    const double tangent = 2 * E * (A * std::sin(B) - C * std::sin(D)) / divisor;
    require(tangent >= 0);
    return std::atan(tangent);
}

double DriveModel::pivotToGapFromReferences() const {
    const auto& [A, B, C, D] = references_;
    require(gapAngle_ >= 0 && A > 0 && A <= C && B <= D);
    const double d = A * std::sin(gapAngle_ + B) - C * std::sin(gapAngle_ + D);
    require(d != 0);
    return (A * A - C * C) / (2 * d);
}

double DriveModel::pivotToCenterFromReferences() const {
    const double R = pivotToGapFromReferences();
    const auto& [A, B, C, D] = references_;
    const double d = A * std::sin(gapAngle_ + B) - C * std::sin(gapAngle_ + D);
    const double square = R * R + A * C * (C * std::sin(gapAngle_ + B) - A * std::sin(gapAngle_ + D)) / d;
    require(R != 0 && square > 0);
    return std::sqrt(square);
}

} // namespace spinstand::driver
