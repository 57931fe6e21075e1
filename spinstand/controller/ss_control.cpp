#include "spinstand/controller/ss_control.h"

#include "platform/recovery.h"
#include "platform/text.h"

#include <cmath>
#include <limits>
#include <numbers>

namespace spinstand {

using namespace std::chrono_literals;

namespace {

constexpr double kCountsPerMetre = 1e7;
constexpr std::string_view kFirmware = "C.01.00"; // that the controller programs must have
constexpr std::size_t kTextSize = 256;
constexpr double kSkewMin = -std::numbers::pi / 3;
constexpr double kSkewMax = std::numbers::pi / 6;

template <typename Value, typename Given>
void put(Value* out, Given value) {
    if (!out) throw Failure{kInvalidParameter};
    *out = static_cast<Value>(value);
}

template <typename Value>
void put(Value* outX, Value* outY, auto point) {
    put(outX, point.x);
    put(outY, point.y);
}

/// Whole milliseconds of a 32-bit number.
Clock::duration milliseconds(double ms) {
    if (!(0 <= ms && ms <= std::numeric_limits<std::uint32_t>::max())) throw Failure{kInvalidParameter};
    return std::chrono::milliseconds(static_cast<std::int64_t>(ms));
}

double inMilliseconds(Clock::duration time) { return std::chrono::duration<double, std::milli>(time).count(); }

std::vector<TablePoint> tableOf(std::int32_t count, const double* first, const double* second) {
    constexpr std::int32_t kLongestTable = 11;
    if (!(0 <= count && count <= kLongestTable) || !first || !second) throw Failure{kInvalidParameter};
    std::vector<TablePoint> points;
    for (std::int32_t i = 0; i < count; ++i)
        points.push_back({first[i], second[i]});
    return points;
}

void putTable(const std::vector<TablePoint>& points, std::int32_t* count, double* first, double* second) {
    put(count, points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        put(first ? first + i : nullptr, points[i].first);
        put(second ? second + i : nullptr, points[i].second);
    }
}

template <typename Char>
Char* checked(Char* text) {
    if (!text) throw Failure{kInvalidParameter};
    return text;
}

} // namespace

// Start, reset and close

CSsControl::CSsControl(const char* resource, const SpinstandType& type) : machine_{.link = CPmacLink(), .type = type} {
    machine_.link.open(resource);
    machine_.initLink(false); // several libraries ask in turn
    if (machine_.link.getVariable(type.data.type) != type.code) throw Failure{kLibraryMismatch};

    machine_.initLink();
    spindle_.stopAtStart();
    machine_.link.resetController("$$$");
    machine_.initLink();
    setDefaults();
}

void CSsControl::setDefaults() {
    stage_.setDefaults();
    spindle_.setDefaults();
    heads_.settlingTime = {};
    machine_.link.setVariable(machine_.type.data.statusBits, 0);
    calibration_.setDefaults();
}

void CSsControl::reset(bool homing) {
    unclampOnStop_ = false;
    driveFace_ = 1;
    machine_.initLink();
    machine_.link.setVariable({'P', 1}, 1);
    spindle_.clearStopReason();
    setDefaults();
    if (homing) {
        calibration_.verify();
        if (!firmwareRevision().starts_with(kFirmware)) throw Failure{kFirmwareRevision};
    }

    headLoad(false);
    spindleMotor(false);
    if (!homing) return resetSpindle();

    spindle_.clamp(true, true);
    stage_.home();
    platform::undoingOnFailure(
        [this] {
            stage_.moveTo(stage_.homePosition_Q(), kBothAxes);
            headLoad(true);
            resetSpindle();
        },
        [this] { stage_.holdStill(); }); // the homing has left it free
}

void CSsControl::resetSpindle() {
    spindle_.clamp(false, false);
    spindle_.rpm(1000);
    spindle_.accel(machine_.type.spindleAccel);
}

/// A head that may still be on the disk needs the disk turning, and a turning disk needs its clamp.
void CSsControl::close(bool moveHome) {
    Status firstFailure = 0;
    const auto succeeds = [&](int attempts, auto step) {
        constexpr platform::Border kSteps = {.noMemory = kOutOfMemory, .unexpected = kInvalidAnswer};
        const Status failure = kSteps.statusOf(step);
        if (failure == 0 || (attempts > 1 && kSteps.statusOf(step) == 0)) return true;
        if (firstFailure == 0) firstFailure = failure;
        return false;
    };
    const bool atRest = succeeds(2, [this] { headLoad(false); }) && succeeds(2, [this] { spindleMotor(false); });
    if (atRest && moveHome) succeeds(1, [this] { homePosition(); });
    succeeds(1, [this] { stage_.lock(true, kYThenX); });
    if (atRest) succeeds(1, [this] { spindle_.clamp(false, false); });
    if (firstFailure != 0) throw Failure{firstFailure};
}

std::string CSsControl::firmwareRevision() {
    if (machine_.type.fixedFirmware) return machine_.type.fixedFirmware;
    const std::int32_t letter = machine_.link.getVariable({'P', 899});
    std::string revision(1, 0 <= letter && letter < 26 ? static_cast<char>('A' + letter) : '?');
    for (Variable part : machine_.type.firmware) {
        const std::string number = std::to_string(machine_.link.getVariable(part));
        revision += (number.size() < 2 ? ".0" : ".") + number;
    }
    return revision;
}

void CSsControl::idn_Q(char* libraryRevision, char* firmwareRevision, char* extra) {
    platform::copyText(libraryRevision, kTextSize, machine_.type.libraryRevision);
    platform::copyText(firmwareRevision, kTextSize, this->firmwareRevision());
    platform::copyText(extra, kTextSize, "");
}

void CSsControl::spinstandType_Q(std::int16_t* type) { put(type, machine_.type.code); }

void CSsControl::property(std::int32_t, const double*) { throw Failure{kPropertyNotSupported}; }
void CSsControl::property_Q(std::int32_t, double*) { throw Failure{kPropertyNotSupported}; }

// Time-outs and settling

void CSsControl::timeOutSpindle(double ms) { spindle_.timeout = milliseconds(ms); }
void CSsControl::timeOutSpindle_Q(double* ms) { put(ms, inMilliseconds(spindle_.timeout)); }
void CSsControl::timeOutXYStage(double ms) { stage_.timeout = milliseconds(ms); }
void CSsControl::timeOutXYStage_Q(double* ms) { put(ms, inMilliseconds(stage_.timeout)); }

void CSsControl::wai() {
    heads_.settling.wait();
    stage_.settling.wait();
}

Clock::duration& CSsControl::settlingTimeOf(std::int32_t kind) {
    if (kind == kSettleHead) return heads_.settlingTime;
    if (kind == kSettleStage) return stage_.settlingTime;
    throw Failure{kInvalidParameter};
}

void CSsControl::settlingTime(std::int32_t kind, double seconds) {
    settlingTimeOf(kind) = milliseconds(seconds * 1000);
}
void CSsControl::settlingTime_Q(std::int32_t kind, double* seconds) {
    put(seconds, inMilliseconds(settlingTimeOf(kind)) / 1000);
}

// Spindle

void CSsControl::spindleMotor(bool on) {
    if (on && !spindle_.isClamped()) spindle_.clamp(true, false);
    spindle_.motor(on, stage_.isHomed());
    if (!on && unclampOnStop_) spindle_.clamp(false, false);
}

void CSsControl::spindleMotor_Q(std::int16_t* on) { put(on, spindle_.isOn()); }
void CSsControl::spindleDirection(bool direction) { spindle_.direction(direction); }
void CSsControl::spindleDirection_Q(std::int16_t* direction) { put(direction, spindle_.direction_Q()); }
void CSsControl::RPM(double rpm) { spindle_.rpm(rpm); }
void CSsControl::TargetRPM_Q(double* rpm) { put(rpm, spindle_.targetRpm()); }
void CSsControl::RPM_Q(double* rpm) { put(rpm, spindle_.measuredRpm()); }

void CSsControl::RPMRange_Q(double* min, double* max) {
    put(min, 1000);
    put(max, machine_.type.rpmMax);
}

void CSsControl::spindleAccel(double rpmPerSecond) { spindle_.accel(rpmPerSecond); }
void CSsControl::spindleAccel_Q(double* rpmPerSecond) { put(rpmPerSecond, spindle_.accel_Q()); }

void CSsControl::spindleAccelRange_Q(double* min, double* max) {
    const Range range = spindle_.accelRange();
    put(min, range.min);
    put(max, range.max);
}

void CSsControl::diskClamp(bool clamp, bool fallback) { spindle_.clamp(clamp, fallback); }
void CSsControl::diskClamp_Q(std::int16_t* clamped) { put(clamped, spindle_.isClamped()); }
void CSsControl::unclampOnStop(bool on) { unclampOnStop_ = on; }
void CSsControl::unclampOnStop_Q(std::int16_t* on) { put(on, unclampOnStop_); }
void CSsControl::interlock_Q(std::int16_t* tripped) { put(tripped, safety_.interlock()); }
void CSsControl::spindleShroud_Q(std::int16_t* closed) { put(closed, safety_.shroudClosed()); }
void CSsControl::spinstandStatus_Q(std::int32_t* bits) { put(bits, safety_.takeStatusBits()); }

// Heads

void CSsControl::headLoad(bool load) { headLoader_ == 1 ? heads_.tilt(load) : heads_.load(load); }
void CSsControl::headLoad_Q(std::int16_t* loaded) {
    put(loaded, headLoader_ == 1 ? heads_.isTilted() : heads_.isLoaded());
}

void CSsControl::headLoaderSelect(std::int32_t loader) {
    if (loader != 0 && !(loader == 1 && tiltLoadSupport_Q())) throw Failure{kInvalidParameter};
    headLoader_ = loader;
}

std::int32_t CSsControl::headLoaderSelect_Q() { return headLoader_; }
std::int16_t CSsControl::tiltLoadSupport_Q() { return heads_.hasTilt(); }
void CSsControl::headFaceDir_Q(std::int16_t* face) { put(face, heads_.face()); }

void CSsControl::moveToLoadPoint(Heads::LoadPoint point) {
    const LoadPosition to = heads_.position_Q(point);
    stage_.moveTo({static_cast<double>(to.x), static_cast<double>(to.y)}, kBothAxes);
    stage_.lock(true, kYThenX);
}

void CSsControl::moveHeadToRampLoadPosition() {
    heads_.checkPositions();
    heads_.rampIn(true);
    moveToLoadPoint(Heads::LoadPoint::ramp);
}

void CSsControl::moveHeadToMediaLoadPosition() {
    heads_.checkPositions();
    moveToLoadPoint(Heads::LoadPoint::media);
    heads_.rampIn(false);
}

void CSsControl::rampLoadPosition(std::int32_t x, std::int32_t y) { heads_.position(Heads::LoadPoint::ramp, x, y); }
void CSsControl::rampLoadPosition_Q(std::int32_t* x, std::int32_t* y) {
    put(x, y, heads_.position_Q(Heads::LoadPoint::ramp));
}
void CSsControl::mediaLoadPosition(std::int32_t x, std::int32_t y) { heads_.position(Heads::LoadPoint::media, x, y); }
void CSsControl::mediaLoadPosition_Q(std::int32_t* x, std::int32_t* y) {
    put(x, y, heads_.position_Q(Heads::LoadPoint::media));
}

std::int16_t CSsControl::ramploadSupport_Q() { return heads_.hasRampPositions(); }
void CSsControl::storeRamploadData() { heads_.storePositions(); }
void CSsControl::rampIn(bool in) { heads_.rampIn(in); }
std::int16_t CSsControl::rampIn_Q() { return heads_.isRampIn(); }

void CSsControl::ttlOutput(std::int32_t line, std::int32_t level) { heads_.output(line, level); }
void CSsControl::ttlOutput_Q(std::int32_t line, std::int32_t* level) { put(level, heads_.output_Q(line)); }
void CSsControl::ttlInput_Q(std::int32_t line, std::int32_t* level) { put(level, heads_.input_Q(line)); }

// Stage

void CSsControl::homePosition() {
    stage_.moveTo(stage_.homePosition_Q(), kXThenY);
    try {
        headLoad(true);
        if (heads_.hasRamp()) heads_.rampIn(false);
    } catch (const Failure&) {
        stage_.holdStill(); // the move has left it free
        throw;
    }
}

/// Counts run against the head's coordinates on drive face 1 and with them on face 0; Y of some types the other way.
void CSsControl::XYPosition(double xMetres, double yMetres, std::int32_t mode) {
    const Point centre = calibration_.centre_Q(centreFace());
    const double xCounts = driveFace_ == 1 ? -kCountsPerMetre : kCountsPerMetre;
    const double yCounts = machine_.type.yRunsWithHead ? -xCounts : xCounts;
    stage_.moveTo({centre.x + xMetres * xCounts, centre.y + yMetres * yCounts}, mode);
}

void CSsControl::XYPosition_Q(double* xMetres, double* yMetres) {
    const Point centre = calibration_.centre_Q(centreFace());
    const double xCounts = driveFace_ == 1 ? -kCountsPerMetre : kCountsPerMetre;
    const double yCounts = machine_.type.yRunsWithHead ? -xCounts : xCounts;
    const Point at = stage_.position();
    put(xMetres, (at.x - centre.x) / xCounts);
    put(yMetres, (at.y - centre.y) / yCounts);
}

void CSsControl::XYCounter(double x, double y, std::int32_t mode) { stage_.moveTo({x, y}, mode); }
void CSsControl::XYCounter_Q(double* x, double* y) { put(x, y, stage_.position()); }
void CSsControl::jogX(double counts) { stage_.jog({counts, 0}, kXAxis); }
void CSsControl::jogY(double counts) { stage_.jog({0, counts}, kYAxis); }
void CSsControl::stageLock(bool lock, std::int32_t mode) { stage_.lock(lock, mode); }
void CSsControl::stageLock_Q(std::int16_t* locked, std::int32_t mode) { put(locked, stage_.lock_Q(mode)); }
void CSsControl::homePosDef(double x, double y) { stage_.homePosition({x, y}); }
void CSsControl::homePosDef_Q(double* x, double* y) { put(x, y, stage_.homePosition_Q()); }
void CSsControl::XBand(double counts) { stage_.bands({counts, stage_.bands_Q().y}); }
void CSsControl::XBand_Q(double* counts) { put(counts, stage_.bands_Q().x); }
void CSsControl::YBand(double counts) { stage_.bands({stage_.bands_Q().x, counts}); }
void CSsControl::YBand_Q(double* counts) { put(counts, stage_.bands_Q().y); }

// The speed of an axis of its own is nothing that these types have; clients set it all the same.
void CSsControl::XSpeed(double) {}
void CSsControl::XSpeed_Q(double*) {}
void CSsControl::YSpeed(double) {}
void CSsControl::YSpeed_Q(double*) {}

void CSsControl::stageVelocity(double metresPerSecond) { stage_.velocity(metresPerSecond); }
void CSsControl::stageVelocity_Q(double* metresPerSecond) { put(metresPerSecond, stage_.velocity_Q()); }
void CSsControl::stageVelocityRange_Q(double* min, double* max) {
    put(min, machine_.type.velocityMin);
    put(max, machine_.type.velocityMax);
}
void CSsControl::stageAccelTime(double seconds) { stage_.accelTime(seconds); }
void CSsControl::stageAccelTime_Q(double* seconds) { put(seconds, stage_.accelTime_Q()); }

void CSsControl::stageLimitation(bool on) { stage_.limitation = on; }
void CSsControl::stageLimitation_Q(std::int16_t* on) { put(on, stage_.limitation); }
void CSsControl::stageLimitPos(double xMin, double xMax, double yMin, double yMax) {
    stage_.limits({{xMin, xMax}, {yMin, yMax}});
}
void CSsControl::stageLimitPos_Q(double* xMin, double* xMax, double* yMin, double* yMax) {
    const Limits limits = stage_.limits_Q();
    put(xMin, limits.x.min);
    put(xMax, limits.x.max);
    put(yMin, limits.y.min);
    put(yMax, limits.y.max);
}

// Calibration data

void CSsControl::diskSize_Q(double* diskDiameter, double* hubDiameter, double* hubRadius, double* diskRadius,
                            double* skewMin, double* skewMax) {
    const DiskSize size = calibration_.diskSize();
    put(diskDiameter, size.diskDiameter);
    put(hubDiameter, size.hubDiameter);
    put(hubRadius, size.hubRadius);
    put(diskRadius, size.diskRadius);
    put(skewMin, kSkewMin);
    put(skewMax, kSkewMax);
}

void CSsControl::calDataXStage(std::int32_t count, const double* positions, const double* deviations) {
    calibration_.stageTable(machine_.type.x, tableOf(count, positions, deviations));
}
void CSsControl::calDataXStage_Q(std::int32_t* count, double* positions, double* deviations) {
    putTable(calibration_.stageTable_Q(machine_.type.x), count, positions, deviations);
}
void CSsControl::calDataYStage(std::int32_t count, const double* positions, const double* deviations) {
    calibration_.stageTable(machine_.type.y, tableOf(count, positions, deviations));
}
void CSsControl::calDataYStage_Q(std::int32_t* count, double* positions, double* deviations) {
    putTable(calibration_.stageTable_Q(machine_.type.y), count, positions, deviations);
}

void CSsControl::driveFace(std::int16_t face) { driveFace_ = face; }

std::size_t CSsControl::knownFace() const {
    if (driveFace_ != 0 && driveFace_ != 1) throw Failure{kInvalidParameter};
    return static_cast<std::size_t>(driveFace_);
}

void CSsControl::calData(double x, double y) {
    if (!std::isfinite(x) || !std::isfinite(y)) throw Failure{kInvalidParameter};
    calibration_.centre(knownFace(), {x, y});
}
void CSsControl::calData_Q(double* x, double* y) { put(x, y, calibration_.centre_Q(knownFace())); }

void CSsControl::storeCalData() { calibration_.store(); }
void CSsControl::loadCalData() {} // every start and reset has read it

void CSsControl::calDataPiez(std::int32_t count, const double* first, const double* second) {
    calibration_.piezoTable(tableOf(count, first, second));
}
void CSsControl::calDataPiez_Q(std::int32_t* count, double* first, double* second) {
    putTable(calibration_.piezoTable_Q(), count, first, second);
}
void CSsControl::dataPiezCont(double a, double b, double c) { calibration_.piezoControl({a, b, c}); }
void CSsControl::dataPiezCont_Q(double* a, double* b, double* c) {
    const auto values = calibration_.piezoControl_Q();
    put(a, values[0]);
    put(b, values[1]);
    put(c, values[2]);
}

void CSsControl::piezoStrategy(std::int32_t mode, std::int32_t count, const double* values) {
    const auto used = static_cast<std::size_t>(std::clamp(count, 0, static_cast<std::int32_t>(PiezoStrategy::kValues)));
    if (used > 0 && !values) throw Failure{kInvalidParameter};
    calibration_.piezoStrategy(mode, std::span(values, used));
}
void CSsControl::piezoStrategy_Q(std::int32_t* mode, std::int32_t* count, double* values) {
    const PiezoStrategy strategy = calibration_.piezoStrategy_Q();
    put(mode, strategy.mode);
    put(count, strategy.count);
    for (std::size_t i = 0; i < PiezoStrategy::kValues; ++i)
        put(values ? values + i : nullptr, strategy.values[i]);
}

void CSsControl::finePosDir_Q(std::int32_t, std::int32_t* direction) { put(direction, 1); }

// Commands as they are. Any of them may move the stage.

void CSsControl::sendCommand(const char* command) {
    stage_.forgetTarget();
    machine_.link.command(checked(command));
}

void CSsControl::queryCommand(const char* command, char* reply) {
    checked(reply);
    stage_.forgetTarget();
    platform::copyText(reply, CPmacLink::kLongestReply + 1, machine_.link.query(checked(command)));
}

} // namespace spinstand
