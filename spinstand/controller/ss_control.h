// The controller object that the spinstand driver gets: every operation of CControl, carried out by the parts of the
// machine. Here stand the sequences that need several parts (reset, close, loading), and the order of their steps.
#pragma once

#include "spinstand/controller/calibration.h"
#include "spinstand/controller/control.h"
#include "spinstand/controller/heads.h"
#include "spinstand/controller/stage.h"

namespace spinstand {

class CSsControl final : public CControl {
public:
    /// Leaves the spindle at rest and the controller started anew, but not homed. Throws kLibraryMismatch when the
    /// controller belongs to a spinstand of another type.
    CSsControl(const char* resource, const SpinstandType& type);

    void reset(bool homing) override;
    void close(bool moveHome) override;
    void idn_Q(char* libraryRevision, char* firmwareRevision, char* extra) override;
    void spinstandType_Q(std::int16_t* type) override;
    void timeOutSpindle(double ms) override;
    void timeOutSpindle_Q(double* ms) override;
    void timeOutXYStage(double ms) override;
    void timeOutXYStage_Q(double* ms) override;
    void wai() override;
    void settlingTime(std::int32_t kind, double seconds) override;
    void settlingTime_Q(std::int32_t kind, double* seconds) override;
    void property(std::int32_t id, const double* value) override;
    void property_Q(std::int32_t id, double* value) override;

    void spindleMotor(bool on) override;
    void spindleMotor_Q(std::int16_t* on) override;
    void spindleDirection(bool direction) override;
    void spindleDirection_Q(std::int16_t* direction) override;
    void RPM(double rpm) override;
    void TargetRPM_Q(double* rpm) override;
    void RPM_Q(double* rpm) override;
    void RPMRange_Q(double* min, double* max) override;
    void spindleAccel(double rpmPerSecond) override;
    void spindleAccel_Q(double* rpmPerSecond) override;
    void spindleAccelRange_Q(double* min, double* max) override;
    void diskClamp(bool clamp, bool fallback) override;
    void diskClamp_Q(std::int16_t* clamped) override;
    void unclampOnStop(bool on) override;
    void unclampOnStop_Q(std::int16_t* on) override;
    void interlock_Q(std::int16_t* tripped) override;
    void spindleShroud_Q(std::int16_t* closed) override;
    void spinstandStatus_Q(std::int32_t* bits) override;

    void headLoad(bool load) override;
    void headLoad_Q(std::int16_t* loaded) override;
    void headLoaderSelect(std::int32_t loader) override;
    std::int32_t headLoaderSelect_Q() override;
    std::int16_t tiltLoadSupport_Q() override;
    void headFaceDir_Q(std::int16_t* face) override;

    void homePosition() override;
    void XYPosition(double xMetres, double yMetres, std::int32_t mode) override;
    void XYPosition_Q(double* xMetres, double* yMetres) override;
    void XYCounter(double x, double y, std::int32_t mode) override;
    void XYCounter_Q(double* x, double* y) override;
    void jogX(double counts) override;
    void jogY(double counts) override;
    void stageLock(bool lock, std::int32_t mode) override;
    void stageLock_Q(std::int16_t* locked, std::int32_t mode) override;
    void diskSize_Q(double* diskDiameter, double* hubDiameter, double* hubRadius, double* diskRadius, double* skewMin,
                    double* skewMax) override;
    void homePosDef(double x, double y) override;
    void homePosDef_Q(double* x, double* y) override;
    void XBand(double counts) override;
    void XBand_Q(double* counts) override;
    void YBand(double counts) override;
    void YBand_Q(double* counts) override;
    void XSpeed(double speed) override;
    void XSpeed_Q(double* speed) override;
    void YSpeed(double speed) override;
    void YSpeed_Q(double* speed) override;
    void stageVelocity(double metresPerSecond) override;
    void stageVelocity_Q(double* metresPerSecond) override;
    void stageVelocityRange_Q(double* min, double* max) override;
    void stageAccelTime(double seconds) override;
    void stageAccelTime_Q(double* seconds) override;

    void calDataXStage(std::int32_t count, const double* positions, const double* deviations) override;
    void calDataXStage_Q(std::int32_t* count, double* positions, double* deviations) override;
    void calDataYStage(std::int32_t count, const double* positions, const double* deviations) override;
    void calDataYStage_Q(std::int32_t* count, double* positions, double* deviations) override;
    void calData(double x, double y) override;
    void calData_Q(double* x, double* y) override;
    void storeCalData() override;
    void loadCalData() override;
    void calDataPiez(std::int32_t count, const double* first, const double* second) override;
    void calDataPiez_Q(std::int32_t* count, double* first, double* second) override;
    void dataPiezCont(double a, double b, double c) override;
    void dataPiezCont_Q(double* a, double* b, double* c) override;
    void piezoStrategy(std::int32_t mode, std::int32_t count, const double* values) override;
    void piezoStrategy_Q(std::int32_t* mode, std::int32_t* count, double* values) override;
    void finePosDir_Q(std::int32_t selector, std::int32_t* direction) override;

    void stageLimitation(bool on) override;
    void stageLimitation_Q(std::int16_t* on) override;
    void stageLimitPos(double xMin, double xMax, double yMin, double yMax) override;
    void stageLimitPos_Q(double* xMin, double* xMax, double* yMin, double* yMax) override;
    void driveFace(std::int16_t face) override;

    void sendCommand(const char* command) override;
    void queryCommand(const char* command, char* reply) override;
    void ttlOutput(std::int32_t line, std::int32_t level) override;
    void ttlOutput_Q(std::int32_t line, std::int32_t* level) override;
    void ttlInput_Q(std::int32_t line, std::int32_t* level) override;

    void moveHeadToRampLoadPosition() override;
    void moveHeadToMediaLoadPosition() override;
    void rampLoadPosition(std::int32_t x, std::int32_t y) override;
    void rampLoadPosition_Q(std::int32_t* x, std::int32_t* y) override;
    void mediaLoadPosition(std::int32_t x, std::int32_t y) override;
    void mediaLoadPosition_Q(std::int32_t* x, std::int32_t* y) override;
    std::int16_t ramploadSupport_Q() override;
    void storeRamploadData() override;
    void rampIn(bool in) override;
    std::int16_t rampIn_Q() override;

private:
    void setDefaults();
    void resetSpindle();
    std::string firmwareRevision();
    std::size_t centreFace() const { return driveFace_ == 1 ? 1 : 0; }
    std::size_t knownFace() const;
    Clock::duration& settlingTimeOf(std::int32_t kind);
    void moveToLoadPoint(Heads::LoadPoint point);

    Machine machine_;
    Safety safety_{machine_};
    Spindle spindle_{machine_, safety_};
    Stage stage_{machine_, safety_, spindle_};
    Heads heads_{machine_, safety_};
    Calibration calibration_{machine_};

    bool unclampOnStop_ = false;
    std::int16_t driveFace_ = 1;
    std::int32_t headLoader_ = 0; // 1: the tilt loader
};

} // namespace spinstand
