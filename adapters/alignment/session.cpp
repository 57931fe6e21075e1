#include "adapters/alignment/session.h"

#include "platform/clock.h"
#include "platform/recovery.h"
#include "tkr7300.h"

#include <algorithm>
#include <cmath>

namespace adapters::align {
namespace {

using namespace std::chrono_literals;

constexpr auto kHeadLoadTimeout = 5s;
constexpr double kDiskMillimetres[] = {48, 65, 95};
constexpr double kAssumedShareOfLimits = 0.6;

/// The oldest types leave the head's loader to the head interface.
bool loadsByHeadInterface(std::int16_t type) { return type == 3 || type == 4; }
bool hasOwnLoader(std::int16_t type) { return alignment::signsOf(type) && !loadsByHeadInterface(type); }

} // namespace

CAlignSession::CAlignSession(std::span<const char* const> instruments, const char* serialResource)
    : testSystem(instruments), spinstand(serialResource), tuning(testSystem.session(), spinstand) {
    reset();
}

void CAlignSession::reset() {
    errorQueue_.clear();
    const auto signs = alignment::signsOf(spinstand.ask(tkr7840_spinstandType_Q));
    if (!signs) throw Failure{kUnknownSpinstand};
    signs_ = *signs;

    double diameter = 0, inner = 0, outer = 0, smallestSkew = 0, largestSkew = 0;
    spinstand.call(tkr7840_diskSize_Q, &diameter, &inner, &outer, &smallestSkew, &largestSkew);
    if (std::ranges::count(kDiskMillimetres, std::trunc(diameter * 1000)) == 0) throw Failure{kUnknownSpinstand};
    radiusMin_ = inner;
    radiusMax_ = outer;
    assumedRadius_ = kAssumedShareOfLimits * (inner + outer);
}

void CAlignSession::queueError(Status status) {
    char text[tkr7300_TEXT_SIZE] = "";
    if (platform::status(0x80000000) < status && status < tkr7300_ERROR_INV_SEQ)
        tkr7300_error_message(testSystem.session(), status, text);
    else
        tkr7840_error_message(spinstand.session(), status, text);
    errorQueue_.push({status, text}, {tkr7300_ERROR_QUEUE_OVERFLOW, "QueueIn()"});
}

std::int16_t CAlignSession::hgaFace() const {
    if (hasOwnLoader(spinstand.ask(tkr7840_spinstandType_Q))) return spinstand.ask(tkr7840_headFaceDir_Q) != 1;
    std::int16_t face = 0;
    check(tkr7300_hgaFace_Q(testSystem.session(), &face));
    return face != 0;
}

std::int16_t CAlignSession::headLoadState() {
    const std::int16_t type = spinstand.ask(tkr7840_spinstandType_Q);
    if (loadsByHeadInterface(type)) return static_cast<std::int16_t>(testSystem.headLoadQuery());
    if (!hasOwnLoader(type)) throw Failure{kUnknownSpinstand};
    return spinstand.ask(tkr7840_headLoad_Q);
}

bool CAlignSession::awaitHeadLoad(std::int16_t loaded) {
    return platform::pollUntil(kHeadLoadTimeout, [&] { return headLoadState() == loaded; });
}

void CAlignSession::liftHead() {
    if (headLoadState() != 1) return;
    tkr7840_headLoad(spinstand.session(), 0);
    if (awaitHeadLoad(0)) return;
    tkr7840_headLoad(spinstand.session(), 0);
    throw Failure{kTimeout};
}

void CAlignSession::lowerHead() {
    spinstand.call(tkr7840_headLoad, 1);
    if (!awaitHeadLoad(1)) throw Failure{kTimeout};
}

void CAlignSession::switchOff() {
    headLoaded_ = false;
    platform::FirstError first;
    first.attempt([this] { check(tkr7300_driveState(testSystem.session(), 0)); });
    first.attempt([this] {
        // What counts is the sensor: the disk must go on turning under a head that is still loaded.
        tkr7840_headLoad(spinstand.session(), 0);
        if (!awaitHeadLoad(0)) throw Failure{kTimeout};
        spinstand.call(tkr7840_spindleMotor, 0);
    });
    first.raise();
}

void CAlignSession::setDriveState(std::int16_t on) {
    if (!on) return switchOff();
    platform::undoingOnFailure([this] { switchOn(); }, [this] { switchOff(); });
}

void CAlignSession::switchOn() {
    check(tkr7300_driveState(testSystem.session(), 1));
    const std::int16_t face = hgaFace();
    spinstand.call(tkr7840_driveFace, face);
    spinstand.call(tkr7840_spindleDirection, face);
    spinstand.call(tkr7840_spindleMotor, 1);
    // A disk that has only just begun to run down passes for one that turns.
    if (!spinstand.ask(tkr7840_spindleShroud_Q)) throw Failure{kShroudOpen};
    lowerHead();
    headLoaded_ = true;
    face_ = face;
}

/// A spindle that takes neither the new speed nor the former may be running down, as under an open shroud, so the head
/// leaves at once.
void CAlignSession::spindleRPM(double rpm) {
    const double former = spinstand.ask(tkr7840_TargetRPM_Q);
    const auto keepFormer = [&] { spinstand.call(tkr7840_RPM, former); };
    platform::undoingOnFailure([&] { spinstand.call(tkr7840_RPM, rpm); },
                               [&] { platform::undoingOnFailure(keepFormer, [this] { switchOff(); }); });
}

std::int16_t CAlignSession::driveStateQ() {
    std::uint16_t on = 0;
    check(tkr7300_driveState_Q(testSystem.session(), &on));
    return on != 0 || spinstand.ask(tkr7840_spindleMotor_Q) != 0 || headLoadState() != 0;
}

/// Without a cassette nobody knows where the head is.
bool CAlignSession::isOverDisk() const {
    double radius = 0, skew = 0;
    const Status status = tkr7840_seekPosition_Q(spinstand.session(), &radius, &skew);
    if (status != kCassetteUndefined) check(status);
    return radiusMin_ <= radius && radius <= radiusMax_;
}

/// Only a head that flies already is moved as it is. At home it is lowered, too, but beside the disk.
void CAlignSession::carryHead(const std::function<void()>& move) {
    if (!headLoaded_ || !isOverDisk()) liftHead();
    move();
    if (headLoaded_ && headLoadState() != 1 && isOverDisk()) lowerHead();
}

void CAlignSession::radiusSkew(double radius, double skew) {
    carryHead([&] { spinstand.seek(radius, skew); });
}

void CAlignSession::moveStageTo(double x, double y) {
    carryHead([&] { spinstand.stage(signs()).moveToCounters({x, y}); });
}

void CAlignSession::homePosition() {
    liftHead();
    spinstand.call(tkr7840_homePosition);
}

void CAlignSession::stageJog(double distance, std::int16_t direction) {
    if (!std::isfinite(distance)) throw Failure{kInvalidParameter};
    headLoaded_ = false;
    liftHead();
    const alignment::Distance steps[] = {{distance, 0}, {-distance, 0}, {0, distance}, {0, -distance}};
    if (0 <= direction && direction < std::ssize(steps)) spinstand.stage({}).stageJog(steps[direction]);
}

void CAlignSession::stageCounters(double* x, double* y) const {
    const alignment::Counts counts = spinstand.stage(signs()).readCounters();
    *x = counts.x;
    *y = counts.y;
}

/// The offset belongs to its outline: with another one every seek would land elsewhere.
void CAlignSession::hgaCassetteDimension(double x, double y, std::int16_t count, const double* formX,
                                         const double* formY) const {
    double formerX = 0, formerY = 0;
    spinstand.call(tkr7840_hgaCassetteOffset_Q, &formerX, &formerY);
    spinstand.call(tkr7840_hgaCassetteOffset, x, y);
    platform::undoingOnFailure([&] { spinstand.call(tkr7840_hgaCassetteForm, count, formX, formY); },
                               [&] { spinstand.call(tkr7840_hgaCassetteOffset, formerX, formerY); });
}

void CAlignSession::assumRadius(double radius) {
    if (!(radiusMin_ <= radius && radius <= radiusMax_)) throw Failure{kInvalidParameter};
    assumedRadius_ = radius;
}

void CAlignSession::tuneStart(std::int16_t mode) {
    if (!headLoaded_) throw Failure{tkr7300_ERROR_INV_DRIVE_CONDITION};
    tuning.tuneStart(mode, signs(), assumedRadius_);
}

} // namespace adapters::align
