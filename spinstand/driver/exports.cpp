// The functions of tkr7840.h: each finds its session and runs one operation of it.
#include "spinstand/driver/check.h"
#include "spinstand/driver/driver.h"

#include "platform/handle_table.h"
#include "platform/text.h"

#include <functional>

using namespace spinstand;
using namespace spinstand::driver;

namespace {

constexpr std::uint32_t kFirstSession = 0x78400001;
constexpr std::int32_t kOnlyProperty = 100;

// Never destroyed: a session that is open when the process ends uses libraries that may be gone by then.
auto& sessions = *new platform::HandleTable<CSsDriver>(kFirstSession);

/// Runs `operation` of the session or of the part of it that has it.
template <typename Operation, typename... Arguments>
void invoke(CSsDriver& driver, Operation operation, Arguments... arguments) {
    platform::requirePointers(kInvalidParameter, arguments...);
    if constexpr (std::is_invocable_v<Operation, CSsDriver&, Arguments...>)
        std::invoke(operation, driver, arguments...);
    else if constexpr (std::is_invocable_v<Operation, DriveModel&, Arguments...>)
        std::invoke(operation, driver.model, arguments...);
    else if constexpr (std::is_invocable_v<Operation, CassetteHost&, Arguments...>)
        std::invoke(operation, driver.cassette, arguments...);
    else
        std::invoke(operation, driver.control(), arguments...);
}

template <typename Operation, typename... Arguments>
Status call(const char* function, std::uint32_t session, Operation operation, Arguments... arguments) {
    std::shared_ptr<CSsDriver> driver = sessions.find(session);
    if (!driver) return kInvalidId;
    return driver->run(function, [&] { invoke(*driver, operation, arguments...); });
}

/// For the questions that a controller answers with a result.
template <auto question>
void answer(CControl& control, decltype((std::declval<CControl&>().*question)())* result) {
    *result = (control.*question)();
}

void doNothing(CSsDriver&) {}

} // namespace

int32_t tkr7840_init(const char* resource, int16_t /*idQuery*/, int16_t reset, uint32_t* session) {
    if (!session) return kInvalidParameter;
    *session = 0;
    if (!resource) return kInvalidResourceName;
    return kBorder.statusOf([&] {
        auto driver = std::make_shared<CSsDriver>(resource, reset != 0);
        const std::uint32_t handle = sessions.add(driver);
        driver->setHandle(handle);
        if (const Status status = reset ? tkr7840_reset(handle) : 0) {
            sessions.remove(handle);
            return status;
        }
        *session = handle;
        return 0;
    });
}

int32_t tkr7840_close(uint32_t session) {
    if (std::shared_ptr<CSsDriver> driver = sessions.find(session)) {
        driver->close();
        sessions.remove(session);
    }
    return 0;
}

int32_t tkr7840_error_message(uint32_t /*session*/, int32_t status, char* message) {
    if (!message) return kInvalidParameter;
    platform::copyText(message, 256, statusText(status));
    return 0;
}

int32_t tkr7840_reset(uint32_t session) { return call(__func__, session, &CSsDriver::reset, true); }
int32_t tkr7840_reset_nohoming(uint32_t session) { return call(__func__, session, &CSsDriver::reset, false); }
int32_t tkr7840_self_test(uint32_t session, int16_t* /*result*/, char* /*message*/) {
    return call(__func__, session, doNothing);
}
int32_t tkr7840_error_query(uint32_t session, int32_t* status, char* message) {
    return call(__func__, session, &CSsDriver::error_query, status, message);
}
int32_t tkr7840_set_error_callback(uint32_t session, tkr7840_ErrorCallback callback, void* userData) {
    return call(__func__, session, [=](CSsDriver& driver) { driver.set_error_callback(callback, userData); });
}
int32_t tkr7840_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return call(__func__, session, &CSsDriver::revision_query, driverRevision, firmwareRevision);
}
int32_t tkr7840_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                      char* extraText) {
    return call(__func__, session, &CSsDriver::idn_Q, libraryRevision, driverRevision, firmwareRevision, extraText);
}
int32_t tkr7840_wai(uint32_t session) { return call(__func__, session, &CControl::wai); }
int32_t tkr7840_spinstandType_Q(uint32_t session, int16_t* type) {
    return call(__func__, session, &CControl::spinstandType_Q, type);
}
int32_t tkr7840_propParamNum_Q(uint32_t session, int32_t property, int32_t* count) {
    return call(
        __func__, session,
        [property](CSsDriver&, int32_t* number) {
            require(property == kOnlyProperty, kPropertyNotSupported);
            *number = 1;
        },
        count);
}
int32_t tkr7840_property(uint32_t session, int32_t property, const double* values) {
    return call(__func__, session, [=](CControl& control) { control.property(property, values); });
}
int32_t tkr7840_property_Q(uint32_t session, int32_t property, double* values) {
    return call(__func__, session, [=](CControl& control) { control.property_Q(property, values); });
}
int32_t tkr7840_sendCommand(uint32_t session, const char* command) {
    return call(
        __func__, session, [](CSsDriver& driver, const char* text) { driver.movingControl().sendCommand(text); },
        command);
}
int32_t tkr7840_queryCommand(uint32_t session, const char* command, char* reply) {
    return call(
        __func__, session,
        [](CSsDriver& driver, const char* text, char* result) { driver.movingControl().queryCommand(text, result); },
        command, reply);
}

int32_t tkr7840_spindleMotor(uint32_t session, int16_t on) {
    return call(__func__, session, &CControl::spindleMotor, on);
}
int32_t tkr7840_spindleMotor_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CControl::spindleMotor_Q, on);
}
int32_t tkr7840_spindleDirection(uint32_t session, int16_t direction) {
    return call(__func__, session, &CControl::spindleDirection, direction);
}
int32_t tkr7840_spindleDirection_Q(uint32_t session, int16_t* direction) {
    return call(__func__, session, &CControl::spindleDirection_Q, direction);
}
int32_t tkr7840_RPM(uint32_t session, double rpm) { return call(__func__, session, &CSsDriver::RPM, rpm); }
int32_t tkr7840_TargetRPM_Q(uint32_t session, double* rpm) {
    return call(__func__, session, &CControl::TargetRPM_Q, rpm);
}
int32_t tkr7840_RPM_Q(uint32_t session, double* rpm) { return call(__func__, session, &CControl::RPM_Q, rpm); }
int32_t tkr7840_RPMRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(__func__, session, &CControl::RPMRange_Q, minimum, maximum);
}
int32_t tkr7840_spindleAccel(uint32_t session, double acceleration) {
    return call(__func__, session, &CControl::spindleAccel, acceleration);
}
int32_t tkr7840_spindleAccel_Q(uint32_t session, double* acceleration) {
    return call(__func__, session, &CControl::spindleAccel_Q, acceleration);
}
int32_t tkr7840_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(__func__, session, &CControl::spindleAccelRange_Q, minimum, maximum);
}
int32_t tkr7840_diskClamp(uint32_t session, int16_t clamp) {
    return call(__func__, session, &CControl::diskClamp, clamp, false);
}
int32_t tkr7840_diskClamp_Q(uint32_t session, int16_t* clamped) {
    return call(__func__, session, &CControl::diskClamp_Q, clamped);
}
int32_t tkr7840_unclampOnStop(uint32_t session, int16_t on) {
    return call(__func__, session, &CControl::unclampOnStop, on);
}
int32_t tkr7840_unclampOnStop_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CControl::unclampOnStop_Q, on);
}
int32_t tkr7840_interlock_Q(uint32_t session, int16_t* tripped) {
    return call(__func__, session, &CControl::interlock_Q, tripped);
}
int32_t tkr7840_spindleShroud_Q(uint32_t session, int16_t* closed) {
    return call(__func__, session, &CControl::spindleShroud_Q, closed);
}
int32_t tkr7840_spinstandStatus_Q(uint32_t session, int32_t* statusBits) {
    return call(__func__, session, &CControl::spinstandStatus_Q, statusBits);
}
int32_t tkr7840_timeOutSpindle(uint32_t session, double milliseconds) {
    return call(__func__, session, &CControl::timeOutSpindle, milliseconds);
}
int32_t tkr7840_timeOutSpindle_Q(uint32_t session, double* milliseconds) {
    return call(__func__, session, &CControl::timeOutSpindle_Q, milliseconds);
}
int32_t tkr7840_settlingTime(uint32_t session, int32_t kind, double seconds) {
    return call(__func__, session, &CSsDriver::settlingTime, kind, seconds);
}
int32_t tkr7840_settlingTime_Q(uint32_t session, int32_t kind, double* seconds) {
    return call(__func__, session, &CControl::settlingTime_Q, kind, seconds);
}

int32_t tkr7840_headLoad(uint32_t session, int16_t load) { return call(__func__, session, &CControl::headLoad, load); }
int32_t tkr7840_headLoad_Q(uint32_t session, int16_t* loaded) {
    return call(__func__, session, &CControl::headLoad_Q, loaded);
}
int32_t tkr7840_headLoaderSelect(uint32_t session, int32_t loader) {
    return call(__func__, session, &CControl::headLoaderSelect, loader);
}
int32_t tkr7840_headLoaderSelect_Q(uint32_t session, int32_t* loader) {
    return call(__func__, session, answer<&CControl::headLoaderSelect_Q>, loader);
}
int32_t tkr7840_tiltLoadSupport_Q(uint32_t session, int16_t* supported) {
    return call(__func__, session, answer<&CControl::tiltLoadSupport_Q>, supported);
}
int32_t tkr7840_headFaceDir_Q(uint32_t session, int16_t* direction) {
    return call(__func__, session, &CControl::headFaceDir_Q, direction);
}
int32_t tkr7840_rampIn(uint32_t session, int16_t in) { return call(__func__, session, &CControl::rampIn, in); }
int32_t tkr7840_rampIn_Q(uint32_t session, int16_t* in) {
    return call(__func__, session, answer<&CControl::rampIn_Q>, in);
}
int32_t tkr7840_ramploadSupport_Q(uint32_t session, int16_t* supported) {
    return call(__func__, session, answer<&CControl::ramploadSupport_Q>, supported);
}
int32_t tkr7840_moveHeadToRampLoadPosition(uint32_t session) {
    return call(__func__, session, [](CSsDriver& driver) { driver.movingControl().moveHeadToRampLoadPosition(); });
}
int32_t tkr7840_moveHeadToMediaLoadPosition(uint32_t session) {
    return call(__func__, session, [](CSsDriver& driver) { driver.movingControl().moveHeadToMediaLoadPosition(); });
}
int32_t tkr7840_rampLoadPosition(uint32_t session, int32_t x, int32_t y) {
    return call(__func__, session, &CControl::rampLoadPosition, x, y);
}
int32_t tkr7840_rampLoadPosition_Q(uint32_t session, int32_t* x, int32_t* y) {
    return call(__func__, session, &CControl::rampLoadPosition_Q, x, y);
}
int32_t tkr7840_mediaLoadPosition(uint32_t session, int32_t x, int32_t y) {
    return call(__func__, session, &CControl::mediaLoadPosition, x, y);
}
int32_t tkr7840_mediaLoadPosition_Q(uint32_t session, int32_t* x, int32_t* y) {
    return call(__func__, session, &CControl::mediaLoadPosition_Q, x, y);
}
int32_t tkr7840_storeRamploadData(uint32_t session) { return call(__func__, session, &CControl::storeRamploadData); }
int32_t tkr7840_ttlOutput(uint32_t session, int32_t line, int32_t level) {
    return call(__func__, session, &CControl::ttlOutput, line, level);
}
int32_t tkr7840_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(__func__, session, &CControl::ttlOutput_Q, line, level);
}
int32_t tkr7840_ttlInput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(__func__, session, &CControl::ttlInput_Q, line, level);
}

int32_t tkr7840_XCounter(uint32_t session, double x) { return call(__func__, session, &CSsDriver::XCounter, x); }
int32_t tkr7840_XCounter_Q(uint32_t session, double* x) { return call(__func__, session, &CSsDriver::XCounter_Q, x); }
int32_t tkr7840_YCounter(uint32_t session, double y) { return call(__func__, session, &CSsDriver::YCounter, y); }
int32_t tkr7840_YCounter_Q(uint32_t session, double* y) { return call(__func__, session, &CSsDriver::YCounter_Q, y); }
int32_t tkr7840_XYCounter(uint32_t session, double x, double y) {
    return call(__func__, session, &CSsDriver::XYCounter, x, y);
}
int32_t tkr7840_jogX(uint32_t session, double step) { return call(__func__, session, &CSsDriver::jogX, step); }
int32_t tkr7840_jogY(uint32_t session, double step) { return call(__func__, session, &CSsDriver::jogY, step); }
int32_t tkr7840_homePosDef(uint32_t session, double x, double y) {
    return call(__func__, session, &CControl::homePosDef, x, y);
}
int32_t tkr7840_homePosDef_Q(uint32_t session, double* x, double* y) {
    return call(__func__, session, &CControl::homePosDef_Q, x, y);
}
int32_t tkr7840_XBand(uint32_t session, double band) { return call(__func__, session, &CControl::XBand, band); }
int32_t tkr7840_XBand_Q(uint32_t session, double* band) { return call(__func__, session, &CControl::XBand_Q, band); }
int32_t tkr7840_YBand(uint32_t session, double band) { return call(__func__, session, &CControl::YBand, band); }
int32_t tkr7840_YBand_Q(uint32_t session, double* band) { return call(__func__, session, &CControl::YBand_Q, band); }
int32_t tkr7840_XSpeed(uint32_t session, double speed) { return call(__func__, session, &CControl::XSpeed, speed); }
int32_t tkr7840_XSpeed_Q(uint32_t session, double* speed) {
    return call(__func__, session, &CControl::XSpeed_Q, speed);
}
int32_t tkr7840_YSpeed(uint32_t session, double speed) { return call(__func__, session, &CControl::YSpeed, speed); }
int32_t tkr7840_YSpeed_Q(uint32_t session, double* speed) {
    return call(__func__, session, &CControl::YSpeed_Q, speed);
}
int32_t tkr7840_stageVelocity(uint32_t session, double metresPerSecond) {
    return call(__func__, session, &CControl::stageVelocity, metresPerSecond);
}
int32_t tkr7840_stageVelocity_Q(uint32_t session, double* metresPerSecond) {
    return call(__func__, session, &CControl::stageVelocity_Q, metresPerSecond);
}
int32_t tkr7840_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(__func__, session, &CControl::stageVelocityRange_Q, minimum, maximum);
}
int32_t tkr7840_stageAccelTime(uint32_t session, double seconds) {
    return call(__func__, session, &CControl::stageAccelTime, seconds);
}
int32_t tkr7840_stageAccelTime_Q(uint32_t session, double* seconds) {
    return call(__func__, session, &CControl::stageAccelTime_Q, seconds);
}
int32_t tkr7840_stageLimitation(uint32_t session, int16_t on) {
    return call(__func__, session, &CControl::stageLimitation, on);
}
int32_t tkr7840_stageLimitation_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CControl::stageLimitation_Q, on);
}
int32_t tkr7840_stageLimitPos(uint32_t session, double xMinimum, double xMaximum, double yMinimum, double yMaximum) {
    return call(__func__, session, &CControl::stageLimitPos, xMinimum, xMaximum, yMinimum, yMaximum);
}
int32_t tkr7840_stageLimitPos_Q(uint32_t session, double* xMinimum, double* xMaximum, double* yMinimum,
                                double* yMaximum) {
    return call(__func__, session, &CControl::stageLimitPos_Q, xMinimum, xMaximum, yMinimum, yMaximum);
}
int32_t tkr7840_stageLock(uint32_t session, int16_t lock, int32_t mode) {
    return call(__func__, session, &CControl::stageLock, lock, mode);
}
int32_t tkr7840_stageLock_Q(uint32_t session, int16_t* locked, int32_t mode) {
    return call(__func__, session, &CControl::stageLock_Q, locked, mode);
}
int32_t tkr7840_timeOutXYStage(uint32_t session, double milliseconds) {
    return call(__func__, session, &CControl::timeOutXYStage, milliseconds);
}
int32_t tkr7840_timeOutXYStage_Q(uint32_t session, double* milliseconds) {
    return call(__func__, session, &CControl::timeOutXYStage_Q, milliseconds);
}

int32_t tkr7840_calDataXStage(uint32_t session, int32_t count, const double* positions, const double* deviations) {
    return call(__func__, session, &CControl::calDataXStage, count, positions, deviations);
}
int32_t tkr7840_calDataXStage_Q(uint32_t session, int32_t* count, double* positions, double* deviations) {
    return call(__func__, session, &CControl::calDataXStage_Q, count, positions, deviations);
}
int32_t tkr7840_calDataYStage(uint32_t session, int32_t count, const double* positions, const double* deviations) {
    return call(__func__, session, &CControl::calDataYStage, count, positions, deviations);
}
int32_t tkr7840_calDataYStage_Q(uint32_t session, int32_t* count, double* positions, double* deviations) {
    return call(__func__, session, &CControl::calDataYStage_Q, count, positions, deviations);
}
int32_t tkr7840_storeCalData(uint32_t session) { return call(__func__, session, &CControl::storeCalData); }
int32_t tkr7840_loadCalData(uint32_t session) { return call(__func__, session, &CControl::loadCalData); }

int32_t tkr7840_calDataPiez(uint32_t session, int32_t count, const double* voltages, const double* positions) {
    return call(__func__, session, &CControl::calDataPiez, count, voltages, positions);
}
int32_t tkr7840_calDataPiez_Q(uint32_t session, int32_t* count, double* voltages, double* positions) {
    return call(__func__, session, &CControl::calDataPiez_Q, count, voltages, positions);
}
int32_t tkr7840_dataPiezCont(uint32_t session, double first, double second, double third) {
    return call(__func__, session, &CControl::dataPiezCont, first, second, third);
}
int32_t tkr7840_dataPiezCont_Q(uint32_t session, double* first, double* second, double* third) {
    return call(__func__, session, &CControl::dataPiezCont_Q, first, second, third);
}
int32_t tkr7840_piezoStrategy(uint32_t session, int32_t strategy, int32_t count, const double* values) {
    return call(__func__, session, &CControl::piezoStrategy, strategy, count, values);
}
int32_t tkr7840_piezoStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* values) {
    return call(__func__, session, &CControl::piezoStrategy_Q, strategy, count, values);
}
int32_t tkr7840_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction) {
    return call(__func__, session, &CControl::finePosDir_Q, selector, direction);
}

int32_t tkr7840_XPosition(uint32_t session, double x) { return call(__func__, session, &CSsDriver::XPosition, x); }
int32_t tkr7840_XPosition_Q(uint32_t session, double* x) { return call(__func__, session, &CSsDriver::XPosition_Q, x); }
int32_t tkr7840_YPosition(uint32_t session, double y) { return call(__func__, session, &CSsDriver::YPosition, y); }
int32_t tkr7840_YPosition_Q(uint32_t session, double* y) { return call(__func__, session, &CSsDriver::YPosition_Q, y); }
int32_t tkr7840_XYPosition(uint32_t session, double x, double y) {
    return call(__func__, session, &CSsDriver::XYPosition, x, y);
}
int32_t tkr7840_homePosition(uint32_t session) { return call(__func__, session, &CSsDriver::homePosition); }
int32_t tkr7840_seekRadius(uint32_t session, double radius) {
    return call(__func__, session, &CSsDriver::seekRadius, radius);
}
int32_t tkr7840_seekRadius_Q(uint32_t session, double* radius) {
    return call(__func__, session, &CSsDriver::seekRadius_Q, radius);
}
int32_t tkr7840_seekSkewAngle(uint32_t session, double skew) {
    return call(__func__, session, &CSsDriver::seekSkewAngle, skew);
}
int32_t tkr7840_seekSkewAngle_Q(uint32_t session, double* skew) {
    return call(__func__, session, &CSsDriver::seekSkewAngle_Q, skew);
}
int32_t tkr7840_seekPosition(uint32_t session, double radius, double skew, int16_t lock) {
    return call(__func__, session, &CSsDriver::seekPosition, radius, skew, lock);
}
int32_t tkr7840_seekPosition_Q(uint32_t session, double* radius, double* skew) {
    return call(__func__, session, &CSsDriver::seekPosition_Q, radius, skew);
}
int32_t tkr7840_seekTrack(uint32_t session, int32_t track) {
    return call(__func__, session, &CSsDriver::seekTrack, track);
}
int32_t tkr7840_seekTrack_Q(uint32_t session, int32_t* track) {
    return call(__func__, session, &CSsDriver::seekTrack_Q, track);
}
int32_t tkr7840_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    return call(__func__, session, &DriveModel::track2RadiusSkew, track, radius, skew);
}
int32_t tkr7840_driveFace(uint32_t session, int16_t face) {
    return call(__func__, session, &CSsDriver::driveFace, face);
}
int32_t tkr7840_driveFace_Q(uint32_t session, int16_t* face) {
    return call(__func__, session, &CSsDriver::driveFace_Q, face);
}
int32_t tkr7840_skewMode(uint32_t session, int32_t /*mode*/) { return call(__func__, session, doNothing); }
int32_t tkr7840_skewMode_Q(uint32_t session, int32_t* /*mode*/) { return call(__func__, session, doNothing); }
int32_t tkr7840_getMicroPos(uint32_t session, double* /*first*/, double* /*second*/, double* /*third*/) {
    return call(__func__, session, doNothing);
}

int32_t tkr7840_cal(uint32_t session, double x1, double y1, double x2, double y2, double x3, double y3) {
    return call(__func__, session, &CSsDriver::cal, x1, y1, x2, y2, x3, y3);
}
int32_t tkr7840_calData(uint32_t session, double x, double y) {
    return call(__func__, session, &CSsDriver::calData, x, y);
}
int32_t tkr7840_calData_Q(uint32_t session, double* x, double* y) {
    return call(__func__, session, &CSsDriver::calData_Q, x, y);
}

int32_t tkr7840_driveParamPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return call(__func__, session, &DriveModel::driveParamPivot, pivotToCenter, pivotToGap);
}
int32_t tkr7840_driveParamPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    return call(__func__, session, &DriveModel::driveParamPivot_Q, pivotToCenter, pivotToGap);
}
int32_t tkr7840_driveParamAngle(uint32_t session, double radius1, double radius2, double skew1, double skew2) {
    return call(__func__, session, &DriveModel::driveParamAngle, radius1, radius2, skew1, skew2);
}
int32_t tkr7840_driveParamAngle_Q(uint32_t session, double* radius1, double* radius2, double* skew1, double* skew2) {
    return call(__func__, session, &DriveModel::driveParamAngle_Q, radius1, radius2, skew1, skew2);
}
int32_t tkr7840_getPivotToCenter(uint32_t session, double radius1, double skew1, double radius2, double skew2,
                                 double gapOffset, double* distance) {
    return call(__func__, session, &DriveModel::getPivotToCenter, radius1, skew1, radius2, skew2, gapOffset, distance);
}
int32_t tkr7840_getPivotToGap(uint32_t session, double radius1, double skew1, double radius2, double skew2,
                              double gapOffset, double* distance) {
    return call(__func__, session, &DriveModel::getPivotToGap, radius1, skew1, radius2, skew2, gapOffset, distance);
}
int32_t tkr7840_seekingParam(uint32_t session, double innerRadius, double spareRadius, int32_t trackCount,
                             double trackPitch, int32_t spareCount) {
    return call(__func__, session, &DriveModel::seekingParam, innerRadius, spareRadius, trackCount, trackPitch,
                spareCount);
}
int32_t tkr7840_seekingParam_Q(uint32_t session, double* innerRadius, double* outerRadius, double* innerSkew,
                               double* outerSkew, double* spareRadius, int32_t* trackCount, double* trackPitch,
                               int32_t* spareCount) {
    return call(__func__, session, &DriveModel::seekingParam_Q, innerRadius, outerRadius, innerSkew, outerSkew,
                spareRadius, trackCount, trackPitch, spareCount);
}
int32_t tkr7840_diskSize_Q(uint32_t session, double* diskDiameter, double* innerLimit, double* outerLimit,
                           double* smallestSkew, double* largestSkew) {
    return call(__func__, session, &CSsDriver::diskSize_Q, diskDiameter, innerLimit, outerLimit, smallestSkew,
                largestSkew);
}
int32_t tkr7840_diskSizeLimitation(uint32_t session, int16_t on) {
    return call(__func__, session, &CSsDriver::diskSizeLimitation, on);
}
int32_t tkr7840_diskSizeLimitation_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CSsDriver::diskSizeLimitation_Q, on);
}
int32_t tkr7840_confStat_Q(uint32_t session, int16_t* complete) {
    return call(__func__, session, &DriveModel::confStat_Q, complete);
}

int32_t tkr7840_hgaCassette(uint32_t session, const char* name) {
    return call(__func__, session, &CassetteHost::hgaCassette, name);
}
int32_t tkr7840_hgaCassette_Q(uint32_t session, char* name) {
    return call(__func__, session, &CassetteHost::hgaCassette_Q, name);
}
int32_t tkr7840_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                             double dimension4, double dimension5) {
    return call(__func__, session, &DriveModel::hgaDimension, dimension1, dimension2, dimension3, dimension4,
                dimension5);
}
int32_t tkr7840_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                               double* dimension4, double* dimension5) {
    return call(__func__, session, &DriveModel::hgaDimension_Q, dimension1, dimension2, dimension3, dimension4,
                dimension5);
}
int32_t tkr7840_inhibitMargin(uint32_t session, double margin) {
    return call(__func__, session, &CassetteHost::inhibitMargin, margin);
}
int32_t tkr7840_inhibitMargin_Q(uint32_t session, double* margin) {
    return call(__func__, session, &CassetteHost::inhibitMargin_Q, margin);
}
int32_t tkr7840_shroudForm(uint32_t session, double first, double second) {
    return call(__func__, session, &CassetteHost::shroudForm, first, second);
}
int32_t tkr7840_shroudForm_Q(uint32_t session, double* first, double* second) {
    return call(__func__, session, &CassetteHost::shroudForm_Q, first, second);
}
int32_t tkr7840_checkShroudForm(uint32_t session, int16_t on) {
    return call(__func__, session, &CassetteHost::checkShroudForm, on);
}
int32_t tkr7840_checkShroudForm_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CassetteHost::checkShroudForm_Q, on);
}
int32_t tkr7840_hgaCassetteForm(uint32_t session, int16_t count, const double* x, const double* y) {
    return call(__func__, session, &CassetteHost::hgaCassetteForm, count, x, y);
}
int32_t tkr7840_hgaCassetteForm_Q(uint32_t session, int16_t* count, double* x, double* y) {
    return call(__func__, session, &CassetteHost::hgaCassetteForm_Q, count, x, y);
}
int32_t tkr7840_hgaCassetteOffset(uint32_t session, double x, double y) {
    return call(__func__, session, &CassetteHost::hgaCassetteOffset, x, y);
}
int32_t tkr7840_hgaCassetteOffset_Q(uint32_t session, double* x, double* y) {
    return call(__func__, session, &CassetteHost::hgaCassetteOffset_Q, x, y);
}

int32_t tkr7840_hcm_diskParam_Q(uint32_t session, double* diskDiameter, double* hubDiameter) {
    return call(__func__, session, &CSsDriver::hcm_diskParam_Q, diskDiameter, hubDiameter);
}
int32_t tkr7840_hcm_margin_Q(uint32_t session, double* margin) {
    return call(__func__, session, &CassetteHost::inhibitMargin_Q, margin);
}
int32_t tkr7840_hcm_HGAInfo_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                              double* dimension4, double* dimension5) {
    return call(__func__, session, &DriveModel::hgaDimension_Q, dimension1, dimension2, dimension3, dimension4,
                dimension5);
}
int32_t tkr7840_hcm_shroudForm_Q(uint32_t session, double* first, double* second) {
    return call(__func__, session, &CassetteHost::shroudForm_Q, first, second);
}
int32_t tkr7840_hcm_checkShroudForm_Q(uint32_t session, int16_t* on) {
    return call(__func__, session, &CassetteHost::checkShroudForm_Q, on);
}
int32_t tkr7840_hcm_hgaCassetteOffset_Q(uint32_t session, double* x, double* y) {
    return call(__func__, session, &CassetteHost::hgaCassetteOffset_Q, x, y);
}
int32_t tkr7840_hcm_hgaCassetteForm_Q(uint32_t session, int16_t* count, double* x, double* y) {
    return call(__func__, session, &CassetteHost::hgaCassetteForm_Q, count, x, y);
}
int32_t tkr7840_hcm_moveHead(uint32_t session, double x, double y, int32_t mode) {
    return call(__func__, session, &CSsDriver::hcm_moveHead, x, y, mode);
}
