// Where the head is and how it gets elsewhere. The stage carries the spindle and the head keeps still, so a head
// position is the stage position, which the controller measures from the spindle centre, with the offset of the head in
// its cassette. Every seek measures first: the plug-in judges the path that the stage is about to take.
#include "platform/recovery.h"
#include "spinstand/driver/check.h"
#include "spinstand/driver/driver.h"

#include <cmath>

namespace spinstand::driver {

namespace {

constexpr double kCountsPerMetre = 10'000'000;
constexpr double kLongestRadius = 1; // without the limit to the size of the disk
constexpr std::int32_t kNoTrack = -1;

/// Which way the head's offset counts when the spindle centre is calibrated.
struct CentreSigns {
    std::int16_t spinstandType;
    Point face1;
    Point face0;
};

constexpr CentreSigns kCentreSigns[] = {
    {7, {-1, +1}, {+1, +1}},  {13, {+1, -1}, {+1, +1}}, {14, {+1, -1}, {+1, +1}},
    {17, {+1, +1}, {+1, -1}}, {18, {+1, +1}, {+1, -1}},
};
constexpr CentreSigns kOtherCentreSigns{0, {+1, +1}, {-1, +1}};

const CentreSigns& centreSigns(std::int16_t spinstandType) {
    for (const CentreSigns& signs : kCentreSigns)
        if (signs.spinstandType == spinstandType) return signs;
    return kOtherCentreSigns;
}

/// The centre of the circle through three points; fails when they lie on a line.
Point circleCentre(Point a, Point b, Point c) {
    const Point ab{a.x - b.x, a.y - b.y};
    const Point ac{a.x - c.x, a.y - c.y};
    const double squaresAB = (a.y * a.y - b.y * b.y) + (a.x * a.x - b.x * b.x);
    const double squaresAC = (a.y * a.y - c.y * c.y) + (a.x * a.x - c.x * c.x);
    const double determinant = ab.x * ac.y - ac.x * ab.y;
    require(determinant != 0);
    return {(ac.y * squaresAB - ab.y * squaresAC) / (2 * determinant),
            (ab.x * squaresAC - ac.x * squaresAB) / (2 * determinant)};
}

} // namespace

// Stage moves in counts. A move of one axis names the present count of the other.

void CSsDriver::XCounter(double x) {
    double unused = 0;
    double y = 0;
    control().XYCounter_Q(&unused, &y);
    movingControl().XYCounter(x, y, kXAxis);
    control().stageLock(true, kXAxis);
}

void CSsDriver::YCounter(double y) {
    double x = 0;
    double unused = 0;
    control().XYCounter_Q(&x, &unused);
    movingControl().XYCounter(x, y, kYAxis);
    control().stageLock(true, kYAxis);
}

void CSsDriver::XYCounter(double x, double y) {
    movingControl().XYCounter(x, y, kBothAxes);
    control().stageLock(true, kBothAxes);
}

void CSsDriver::XCounter_Q(double* x) {
    double unused = 0;
    control().XYCounter_Q(x, &unused);
}

void CSsDriver::YCounter_Q(double* y) {
    double unused = 0;
    control().XYCounter_Q(&unused, y);
}

void CSsDriver::jogX(double step) {
    movingControl().jogX(step);
    control().stageLock(true, kXAxis);
}

void CSsDriver::jogY(double step) {
    movingControl().jogY(step);
    control().stageLock(true, kYAxis);
}

// The head and the stage.

/// From the stage to the head; known only while a cassette is selected.
Point CSsDriver::cassetteOffsets() const {
    const Point cassetteOffset = cassette.plugin().offset_Q();
    return {cassetteOffset.x + model.gapOffsetX(), cassetteOffset.y + model.gapOffsetY()};
}

/// On face 0 the stage runs the other way along X.
Point CSsDriver::headPosition() const {
    const Point offset = cassetteOffsets();
    Point stage;
    control().XYPosition_Q(&stage.x, &stage.y);
    return {driveFace_ != 0 ? stage.x - offset.x : stage.x + offset.x, stage.y + offset.y};
}

void CSsDriver::hcm_moveHead(double x, double y, std::int32_t mode) {
    const Point offset = cassetteOffsets();
    const double stageX = x + offset.x;
    currentTrack_ = kNoTrack;
    movingControl().XYPosition(driveFace_ != 0 ? stageX : -stageX, y - offset.y, mode);
}

void CSsDriver::measureHead() {
    control().driveFace(driveFace_);
    head_ = headPosition();
}

void CSsDriver::XPosition(double x) {
    cassette.plugin();
    Point stage;
    control().XYPosition_Q(&stage.x, &stage.y);
    movingControl().XYPosition(x, stage.y, kXAxis);
    control().stageLock(true, kXAxis);
}

void CSsDriver::YPosition(double y) {
    cassette.plugin();
    Point stage;
    control().XYPosition_Q(&stage.x, &stage.y);
    movingControl().XYPosition(stage.x, y, kYAxis);
    control().stageLock(true, kYAxis);
}

void CSsDriver::XYPosition(double x, double y) {
    movingControl().XYPosition(x, y, kBothAxes);
    control().stageLock(true, kBothAxes);
}

void CSsDriver::XPosition_Q(double* x) { *x = headPosition().x; }

void CSsDriver::YPosition_Q(double* y) { *y = headPosition().y; }

void CSsDriver::homePosition() {
    currentTrack_ = kNoTrack;
    movingControl().homePosition();
    control().stageLock(true, kBothAxes);
    lastTarget_ = RadiusSkew();
}

// Seeks.

void CSsDriver::moveHeadTo(double radius, double skew) {
    const DriveModel::DiskLimits& limits = model.limits();
    requireWithin(limits.innerLimit, radius, diskSizeLimitation_ == 1 ? limits.outerLimit : kLongestRadius);
    requireWithin(limits.skewMin, skew, limits.skewMax);
    const bool mirrored = driveFace_ == 0;
    cassette.plugin().moveHead(head_, {radius * std::cos(skew), radius * std::sin(skew)}, mirrored);
    lastTarget_ = RadiusSkew{radius, skew};
    currentTrack_ = kNoTrack;
}

void CSsDriver::moveToRadius(double radius) {
    requireWithin(model.limits().innerLimit, radius, model.limits().outerLimit);
    moveHeadTo(radius, model.skewAtRadius(radius));
    currentTrack_ = model.trackOfRadius(radius);
}

void CSsDriver::moveToSkew(double skew) {
    requireWithin(model.limits().skewMin, skew, model.limits().skewMax);
    const double radius = model.radiusAtSkew(skew);
    moveHeadTo(radius, skew);
    currentTrack_ = model.trackOfRadius(radius);
}

void CSsDriver::moveToTrack(std::int32_t track) {
    requireWithin(0, track, model.trackCount());
    const double radius = model.radiusOfTrack(track);
    moveHeadTo(radius, model.skewAtRadius(radius));
    currentTrack_ = track;
}

void CSsDriver::seekRadius(double radius) {
    measureHead();
    moveToRadius(radius);
    control().stageLock(true, kBothAxes);
}

void CSsDriver::seekSkewAngle(double skew) {
    measureHead();
    moveToSkew(skew * kRadiansPerDegree);
    control().stageLock(true, kBothAxes);
}

void CSsDriver::seekTrack(std::int32_t track) {
    measureHead();
    moveToTrack(track);
    control().stageLock(true, kBothAxes);
}

/// The caller may want the stage free after the move, but never after a failure.
void CSsDriver::seekPosition(double radius, double skew, std::int16_t lock) {
    try {
        measureHead();
        moveHeadTo(radius, skew * kRadiansPerDegree);
        if (lock == 1) control().stageLock(true, kBothAxes);
    } catch (const Failure&) {
        platform::ignoreErrors([this] { control().stageLock(true, kBothAxes); });
        throw;
    }
}

/// A seek by radius and skew reads back as it was asked for, any other as measured.
CSsDriver::RadiusSkew CSsDriver::reportedPosition() {
    measureHead();
    if (currentTrack_ == kNoTrack && lastTarget_) return *lastTarget_;
    return {std::sqrt(head_.x * head_.x + head_.y * head_.y), std::atan2(head_.y, std::abs(head_.x))};
}

void CSsDriver::seekRadius_Q(double* radius) { *radius = reportedPosition().radius; }

void CSsDriver::seekSkewAngle_Q(double* skew) { *skew = reportedPosition().skew * kDegreesPerRadian; }

void CSsDriver::seekPosition_Q(double* radius, double* skew) {
    const RadiusSkew position = reportedPosition();
    *radius = position.radius;
    *skew = position.skew * kDegreesPerRadian;
}

void CSsDriver::seekTrack_Q(std::int32_t* track) {
    control().driveFace(driveFace_);
    *track = currentTrack_;
}

void CSsDriver::driveFace(std::int16_t face) {
    require(face == 0 || face == 1);
    control().driveFace(face);
    driveFace_ = face;
}

// Calibration of the spindle centre.

void CSsDriver::cal(double x1, double y1, double x2, double y2, double x3, double y3) {
    const Point centre = circleCentre({x1, y1}, {x2, y2}, {x3, y3});
    const Point offset = cassetteOffsets();
    std::int16_t type = 0;
    control().spinstandType_Q(&type);
    const Point sign = driveFace_ == 1 ? centreSigns(type).face1 : centreSigns(type).face0;
    const double x = centre.x + sign.x * kCountsPerMetre * offset.x;
    const double y = centre.y + sign.y * kCountsPerMetre * offset.y;
    require(std::isfinite(x) && std::isfinite(y));
    calData(x, y);
}

void CSsDriver::calData(double x, double y) {
    control().driveFace(driveFace_);
    control().calData(x, y);
}

void CSsDriver::calData_Q(double* x, double* y) {
    control().driveFace(driveFace_);
    control().calData_Q(x, y);
}

} // namespace spinstand::driver
