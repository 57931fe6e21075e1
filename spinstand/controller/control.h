// What a controller library offers the spinstand driver: one class for every operation of the spinstand, and the
// two functions by which the driver gets and gives back an object of it. Each library (k7840k, k7840h, k7840n,
// k7840g) serves one spinstand type.
//
// Every operation completes or throws spinstand::Failure. Close the library only after the handler that caught a
// failure has ended. Calls on one object come one at a time.
//
// Units: stage positions in encoder counts of 0.1 um (10 000 000 per metre) unless metres are named, speeds in rpm,
// time-outs in milliseconds, settling times in seconds. Answers that are yes or no are 1 and 0.
#pragma once

#include "spinstand/statuses.h"

#include <cstdint>

/// The stage axes of a move or a lock, and their order.
enum StageMode : std::int32_t { kBothAxes = 0, kXAxis = 1, kYAxis = 2, kXThenY = 3, kYThenX = 4 };

enum SettlingKind : std::int32_t { kSettleHead = 1, kSettleStage = 2 };

class CControl {
public:
    /// Ends the connection and sends nothing to the controller: call close() before.
    virtual ~CControl() = default;

    virtual void reset(bool homing) = 0;
    virtual void close(bool moveHome) = 0;
    /// Each buffer holds 256 characters.
    virtual void idn_Q(char* libraryRevision, char* firmwareRevision, char* extra) = 0;
    virtual void spinstandType_Q(std::int16_t* type) = 0;
    virtual void timeOutSpindle(double ms) = 0;
    virtual void timeOutSpindle_Q(double* ms) = 0;
    virtual void timeOutXYStage(double ms) = 0;
    virtual void timeOutXYStage_Q(double* ms) = 0;
    /// Waits until head and stage have settled.
    virtual void wai() = 0;
    virtual void settlingTime(std::int32_t kind, double seconds) = 0;
    virtual void settlingTime_Q(std::int32_t kind, double* seconds) = 0;
    virtual void property(std::int32_t id, const double* values) = 0;
    virtual void property_Q(std::int32_t id, double* values) = 0;

    virtual void spindleMotor(bool on) = 0;
    virtual void spindleMotor_Q(std::int16_t* on) = 0;
    virtual void spindleDirection(bool direction) = 0;
    virtual void spindleDirection_Q(std::int16_t* direction) = 0;
    virtual void RPM(double rpm) = 0;
    virtual void TargetRPM_Q(double* rpm) = 0;
    virtual void RPM_Q(double* rpm) = 0;
    virtual void RPMRange_Q(double* min, double* max) = 0;
    virtual void spindleAccel(double rpmPerSecond) = 0;
    virtual void spindleAccel_Q(double* rpmPerSecond) = 0;
    virtual void spindleAccelRange_Q(double* min, double* max) = 0;
    /// `fallback`: when there is no disk to clamp, end unclamped and succeed.
    virtual void diskClamp(bool clamp, bool fallback) = 0;
    virtual void diskClamp_Q(std::int16_t* clamped) = 0;
    virtual void unclampOnStop(bool on) = 0;
    virtual void unclampOnStop_Q(std::int16_t* on) = 0;
    virtual void interlock_Q(std::int16_t* tripped) = 0;
    virtual void spindleShroud_Q(std::int16_t* closed) = 0;
    virtual void spinstandStatus_Q(std::int32_t* bits) = 0;

    virtual void headLoad(bool load) = 0;
    virtual void headLoad_Q(std::int16_t* loaded) = 0;
    /// 0: head-load mechanism, 1: tilt loader.
    virtual void headLoaderSelect(std::int32_t loader) = 0;
    virtual std::int32_t headLoaderSelect_Q() = 0;
    virtual std::int16_t tiltLoadSupport_Q() = 0;
    virtual void headFaceDir_Q(std::int16_t* face) = 0;

    virtual void homePosition() = 0;
    virtual void XYPosition(double xMetres, double yMetres, std::int32_t mode) = 0;
    virtual void XYPosition_Q(double* xMetres, double* yMetres) = 0;
    virtual void XYCounter(double x, double y, std::int32_t mode) = 0;
    virtual void XYCounter_Q(double* x, double* y) = 0;
    virtual void jogX(double counts) = 0;
    virtual void jogY(double counts) = 0;
    virtual void stageLock(bool lock, std::int32_t mode) = 0;
    /// 1: locked, 0: released, 2: in between.
    virtual void stageLock_Q(std::int16_t* locked, std::int32_t mode) = 0;
    /// Lengths in metres, skew angles in radians.
    virtual void diskSize_Q(double* diskDiameter, double* hubDiameter, double* hubRadius, double* diskRadius,
                            double* skewMin, double* skewMax) = 0;
    virtual void homePosDef(double x, double y) = 0;
    virtual void homePosDef_Q(double* x, double* y) = 0;
    virtual void XBand(double counts) = 0;
    virtual void XBand_Q(double* counts) = 0;
    virtual void YBand(double counts) = 0;
    virtual void YBand_Q(double* counts) = 0;
    virtual void XSpeed(double speed) = 0;
    virtual void XSpeed_Q(double* speed) = 0;
    virtual void YSpeed(double speed) = 0;
    virtual void YSpeed_Q(double* speed) = 0;
    virtual void stageVelocity(double metresPerSecond) = 0;
    virtual void stageVelocity_Q(double* metresPerSecond) = 0;
    virtual void stageVelocityRange_Q(double* min, double* max) = 0;
    virtual void stageAccelTime(double seconds) = 0;
    virtual void stageAccelTime_Q(double* seconds) = 0;

    // Calibration data. A query's arrays hold 6 points of a stage axis, 11 of the piezo table and 10 values of the
    // piezo strategy.
    virtual void calDataXStage(std::int32_t count, const double* positions, const double* deviations) = 0;
    virtual void calDataXStage_Q(std::int32_t* count, double* positions, double* deviations) = 0;
    virtual void calDataYStage(std::int32_t count, const double* positions, const double* deviations) = 0;
    virtual void calDataYStage_Q(std::int32_t* count, double* positions, double* deviations) = 0;
    /// The spindle centre as the current drive face sees it.
    virtual void calData(double x, double y) = 0;
    virtual void calData_Q(double* x, double* y) = 0;
    virtual void storeCalData() = 0;
    virtual void loadCalData() = 0;
    virtual void calDataPiez(std::int32_t count, const double* first, const double* second) = 0;
    virtual void calDataPiez_Q(std::int32_t* count, double* first, double* second) = 0;
    virtual void dataPiezCont(double a, double b, double c) = 0;
    virtual void dataPiezCont_Q(double* a, double* b, double* c) = 0;
    virtual void piezoStrategy(std::int32_t mode, std::int32_t count, const double* values) = 0;
    virtual void piezoStrategy_Q(std::int32_t* mode, std::int32_t* count, double* values) = 0;
    virtual void finePosDir_Q(std::int32_t selector, std::int32_t* direction) = 0;

    virtual void stageLimitation(bool on) = 0;
    virtual void stageLimitation_Q(std::int16_t* on) = 0;
    virtual void stageLimitPos(double xMin, double xMax, double yMin, double yMax) = 0;
    virtual void stageLimitPos_Q(double* xMin, double* xMax, double* yMin, double* yMax) = 0;
    virtual void driveFace(std::int16_t face) = 0;

    virtual void sendCommand(const char* command) = 0;
    /// The reply holds up to 250 characters and a terminator.
    virtual void queryCommand(const char* command, char* reply) = 0;
    virtual void ttlOutput(std::int32_t line, std::int32_t level) = 0;
    virtual void ttlOutput_Q(std::int32_t line, std::int32_t* level) = 0;
    virtual void ttlInput_Q(std::int32_t line, std::int32_t* level) = 0;

    virtual void moveHeadToRampLoadPosition() = 0;
    virtual void moveHeadToMediaLoadPosition() = 0;
    virtual void rampLoadPosition(std::int32_t x, std::int32_t y) = 0;
    virtual void rampLoadPosition_Q(std::int32_t* x, std::int32_t* y) = 0;
    virtual void mediaLoadPosition(std::int32_t x, std::int32_t y) = 0;
    virtual void mediaLoadPosition_Q(std::int32_t* x, std::int32_t* y) = 0;
    virtual std::int16_t ramploadSupport_Q() = 0;
    virtual void storeRamploadData() = 0;
    virtual void rampIn(bool in) = 0;
    virtual std::int16_t rampIn_Q() = 0;
};

extern "C" {
#pragma GCC visibility push(default)

/// `resource` names the serial line, for example "ASRL1::INSTR". kLibraryMismatch: the line leads to a spinstand of
/// another type, so try the next library. After any failure `*control` is null.
std::int32_t CControl_getClassPtr(const char* resource, std::int16_t reset, CControl** control);

std::int32_t CControl_releaseClassPtr(CControl** control);

#pragma GCC visibility pop
}
