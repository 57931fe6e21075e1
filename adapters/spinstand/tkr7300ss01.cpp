// The spinstand adapter over the spinstand driver library: most functions are one call of the driver's function with
// the status translated. A session here is the driver's own session.
#include "adapters/spinstand/functions.h"
#include "platform/ordinals.h"
#include "platform/visa/resource_name.h"
#include "spinstand/statuses.h"

#include "tkr7300ss.h"
#include "tkr7840.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <string>

namespace {

using adapters::kAdapterBorder;
using platform::Status;

/// Every other status means the same on both sides.
constexpr platform::CodeStatus ssStatusPairs[] = {
    {spinstand::kPropertyNotSupported, 0xBFFC0D70},
    {spinstand::kMotionProgram, 0xBFFC0DB6},
    {spinstand::kHeadLoad, 0xBFFC0DB6},
    {spinstand::kHeadLoadNotSupported, 0xBFFC0DB6},
    {spinstand::kMissingHard, 0xBFFC0DB6},
    {spinstand::kFirmwareRevision, 0xBFFC0D3B},
    {spinstand::kHeadFaceNotSupported, 0xBFFC0D39},
    {spinstand::kSpindleAccelNotSupported, 0xBFFC0D39},
    {spinstand::kFunctionNotSupported, 0xBFFC0D39},
    {spinstand::kPiezoStrategyNotSupported, 0xBFFC0D39},
    {0xBFFC0D82, 0xBFFC0DB8},
    {spinstand::kAborted, 0xBFFC0DB7},
};

/// Translating twice can change a status again; callers know the results of each path by now.
Status mapSsAdapterStatus(Status driverStatus) {
    return platform::lookUp(ssStatusPairs, driverStatus).value_or(driverStatus);
}

std::mutex stateMutex; // guards the variables below
// Driver session and its serial line. Never destroyed: a program may close its session in a destructor of its own.
auto& openSessions = *new std::map<std::uint32_t, std::string>;
double lastRadius = 0; // of the last track or position that was commanded; metres
double lastSkew = 0;   // degrees

bool isOpen(std::uint32_t session) {
    std::lock_guard lock(stateMutex);
    return openSessions.contains(session);
}

void closeSession(std::uint32_t session) {
    {
        std::lock_guard lock(stateMutex);
        openSessions.erase(session);
    }
    tkr7840_close(session);
}

std::uint32_t sessionOn(const std::string& line) {
    std::lock_guard lock(stateMutex);
    for (const auto& [session, itsLine] : openSessions)
        if (itsLine == line) return session;
    return 0;
}

void setLastPosition(double radius, double skew) {
    std::lock_guard lock(stateMutex);
    lastRadius = radius;
    lastSkew = skew;
}

template <typename T>
void preset(T* output, T value) {
    if (output) *output = value;
}

/// Callers find 0 or an empty text when a query fails.
template <typename... T>
void clear(T*... outputs) {
    (preset(outputs, T{}), ...);
}

template <typename... Parameters, typename... Arguments>
Status call(std::uint32_t session, Status (*driverFunction)(std::uint32_t, Parameters...), Arguments... arguments) {
    return isOpen(session) ? mapSsAdapterStatus(driverFunction(session, arguments...)) : spinstand::kInvalidId;
}

using FlagQuery = Status (*)(std::uint32_t, std::int16_t*);

/// Any value of the driver but 0 counts as 1.
Status askFlag(std::uint32_t session, FlagQuery query, std::int16_t* flag, bool inverted = false) {
    if (!flag) return spinstand::kInvalidParameter;
    *flag = 0;
    std::int16_t value = 0;
    const Status result = call(session, query, &value);
    if (result == 0) *flag = (value != 0) != inverted;
    return result;
}

/// Only 0 and 1 are faces; anything else leaves the usual one.
Status askFace(std::uint32_t session, FlagQuery query, std::int16_t* face, std::int16_t usual) {
    if (!face) return spinstand::kInvalidParameter;
    *face = usual;
    std::int16_t value = usual;
    const Status result = call(session, query, &value);
    if (result == 0 && (value == 0 || value == 1)) *face = value;
    return result;
}

/// The driver's data area; the clients of this interface see parts of it.
struct DataArea {
    double innerRadius = 0, outerRadius = 0, innerSkew = 0, outerSkew = 0, spareRadius = 0, trackPitch = 0;
    std::int32_t trackCount = 0, spareCount = 0;

    Status read(std::uint32_t session) {
        return call(session, tkr7840_seekingParam_Q, &innerRadius, &outerRadius, &innerSkew, &outerSkew, &spareRadius,
                    &trackCount, &trackPitch, &spareCount);
    }
};

/// The driver's numbers of the spinstand types, and those of this interface.
constexpr platform::CodeRow<std::int16_t> kSpinstandTypes[] = {{2, 0}, {3, 1},   {4, 2},   {5, 3},   {6, 4},
                                                               {7, 5}, {13, 11}, {14, 11}, {17, 15}, {18, 15}};

/// The state in which clients expect a spinstand after a reset: spindle off at its lowest speed, disk free, and a data
/// area of a million tracks over the outer half of the disk.
Status runSsStartup(std::uint32_t session) {
    double diskDiameter = 0, hubRadius = 0, diskRadius = 0, lowestRpm = 0, highestRpm = 0;
    Status result = tkr7300ss_motor(session, 0);
    if (result == 0) result = tkr7300ss_diskSize_Q(session, &diskDiameter, &hubRadius, &diskRadius);
    if (result == 0) {
        const double startRadius = (hubRadius + diskRadius) * 0.5;
        result = tkr7300ss_dataArea(session, startRadius, 1000000, (diskRadius - startRadius) * 1e-6);
    }
    if (result == 0) result = tkr7300ss_rpmRange_Q(session, &lowestRpm, &highestRpm);
    if (result == 0) result = tkr7300ss_rpm(session, 1, lowestRpm);
    if (result == 0) result = tkr7300ss_diskClamp(session, 0);
    return mapSsAdapterStatus(result);
}

} // namespace

K7300_EXPORT_ORDINALS(TKR7300SS_FUNCTIONS(TKR7300SS_ORDINAL))

// Session. Opening one resets the controller on its line, so an open session there ends first; sessions on other lines
// go on.

int32_t tkr7300ss_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    if (!session) return spinstand::kInvalidParameter;
    *session = 0;
    std::uint32_t opened = 0;
    const Status result = kAdapterBorder.statusOf([&] {
        const std::string line = platform::visa::ResourceName::canonical(resource ? resource : "");
        if (const std::uint32_t earlier = sessionOn(line)) closeSession(earlier);
        if (const Status failure = tkr7840_init(resource, idQuery, reset, &opened)) return failure;
        {
            std::lock_guard lock(stateMutex);
            openSessions[opened] = line;
        }
        return reset ? runSsStartup(opened) : 0;
    });
    if (result == 0)
        *session = opened;
    else if (opened != 0)
        closeSession(opened);
    return mapSsAdapterStatus(result);
}

int32_t tkr7300ss_close(uint32_t session) {
    if (!isOpen(session)) return spinstand::kInvalidId;
    closeSession(session);
    return 0;
}

int32_t tkr7300ss_reset(uint32_t session) {
    const Status result = call(session, tkr7840_reset);
    return result == 0 ? mapSsAdapterStatus(runSsStartup(session)) : result;
}

int32_t tkr7300ss_instrSession_Q(uint32_t session, uint32_t* driverSession) {
    if (!driverSession) return spinstand::kInvalidParameter;
    if (!isOpen(session)) return spinstand::kInvalidId;
    *driverSession = session;
    return 0;
}

int32_t tkr7300ss_self_test(uint32_t session, int16_t* result, char* message) {
    clear(result, message);
    return call(session, tkr7840_self_test, result, message);
}
int32_t tkr7300ss_error_query(uint32_t session, int32_t* status, char* message) {
    clear(status, message);
    return call(session, tkr7840_error_query, status, message);
}
int32_t tkr7300ss_error_message(uint32_t session, int32_t status, char* message) {
    clear(message);
    return call(session, tkr7840_error_message, status, message);
}
int32_t tkr7300ss_set_error_callback(uint32_t session, tkr7300ss_ErrorCallback callback, void* userData) {
    return call(session, tkr7840_set_error_callback, callback, userData);
}
int32_t tkr7300ss_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    clear(driverRevision, firmwareRevision);
    return call(session, tkr7840_revision_query, driverRevision, firmwareRevision);
}
int32_t tkr7300ss_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                        char* extraText) {
    clear(libraryRevision, driverRevision, firmwareRevision, extraText);
    return call(session, tkr7840_idn_Q, libraryRevision, driverRevision, firmwareRevision, extraText);
}
int32_t tkr7300ss_propParamNum_Q(uint32_t session, int32_t property, int32_t* count) {
    clear(count);
    return call(session, tkr7840_propParamNum_Q, property, count);
}
int32_t tkr7300ss_property(uint32_t session, int32_t property, const double* values) {
    return call(session, tkr7840_property, property, values);
}
int32_t tkr7300ss_property_Q(uint32_t session, int32_t property, double* values) {
    return call(session, tkr7840_property_Q, property, values);
}
int32_t tkr7300ss_sendCommand(uint32_t session, const char* command) {
    return call(session, tkr7840_sendCommand, command);
}
int32_t tkr7300ss_sendQuery(uint32_t session, const char* command, char* reply) {
    return call(session, tkr7840_queryCommand, command, reply);
}
int32_t tkr7300ss_wai(uint32_t session) { return call(session, tkr7840_wai); }

int32_t tkr7300ss_spinstandType_Q(uint32_t session, int16_t* type) {
    if (!type) return spinstand::kInvalidParameter;
    *type = 0;
    std::int16_t driverType = 0;
    if (const Status result = call(session, tkr7840_spinstandType_Q, &driverType)) return result;
    const auto known = platform::lookUp(kSpinstandTypes, driverType);
    if (!known) return mapSsAdapterStatus(spinstand::kFirmwareRevision);
    *type = *known;
    return 0;
}

int32_t tkr7300ss_spinstandStatus_Q(uint32_t session, int32_t* statusBits) {
    if (!statusBits) return spinstand::kInvalidParameter;
    constexpr std::int32_t definedBits = 0xF;
    *statusBits = 0;
    std::int32_t bits = 0;
    const Status result = call(session, tkr7840_spinstandStatus_Q, &bits);
    if (result == 0) *statusBits = bits & definedBits;
    return result;
}

// Disk, data area and drive geometry.

int32_t tkr7300ss_diskSize_Q(uint32_t session, double* diskDiameter, double* hubRadius, double* diskRadius) {
    clear(diskDiameter, hubRadius, diskRadius);
    double smallestSkew = 0, largestSkew = 0;
    return call(session, tkr7840_diskSize_Q, diskDiameter, hubRadius, diskRadius, &smallestSkew, &largestSkew);
}

int32_t tkr7300ss_dataArea(uint32_t session, double startRadius, int32_t trackCount, double trackPitch) {
    DataArea area;
    if (const Status result = area.read(session)) return result;
    return call(session, tkr7840_seekingParam, startRadius, area.spareRadius, trackCount, trackPitch, area.spareCount);
}

int32_t tkr7300ss_dataArea_Q(uint32_t session, double* startRadius, int32_t* trackCount, double* trackPitch) {
    if (!startRadius || !trackCount || !trackPitch) return spinstand::kInvalidParameter;
    DataArea area;
    const Status result = area.read(session);
    *startRadius = area.innerRadius;
    *trackCount = area.trackCount;
    *trackPitch = area.trackPitch;
    return result;
}

int32_t tkr7300ss_odRadius_Q(uint32_t session, double* radius) {
    if (!radius) return spinstand::kInvalidParameter;
    DataArea area;
    const Status result = area.read(session);
    *radius = area.outerRadius;
    return result;
}

int32_t tkr7300ss_drvConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return call(session, tkr7840_driveParamPivot, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    clear(pivotToCenter, pivotToGap);
    return call(session, tkr7840_driveParamPivot_Q, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigRadiusSkew(uint32_t session, double radius1, double radius2, double skew1, double skew2) {
    return call(session, tkr7840_driveParamAngle, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_drvConfigRadiusSkew_Q(uint32_t session, double* radius1, double* radius2, double* skew1,
                                        double* skew2) {
    clear(radius1, radius2, skew1, skew2);
    return call(session, tkr7840_driveParamAngle_Q, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    clear(radius, skew);
    return call(session, tkr7840_track2RadiusSkew, track, radius, skew);
}
int32_t tkr7300ss_diskSizeLimitation(uint32_t session, int16_t on) {
    return call(session, tkr7840_diskSizeLimitation, on);
}
int32_t tkr7300ss_diskSizeLimitation_Q(uint32_t session, int16_t* on) {
    return call(session, tkr7840_diskSizeLimitation_Q, on);
}

// Skew modes are a thing of older spinstands.
int32_t tkr7300ss_skewMode(uint32_t /*session*/, int16_t /*mode*/) { return 0; }
int32_t tkr7300ss_skewMode_Q(uint32_t /*session*/, int16_t* mode) {
    if (!mode) return spinstand::kInvalidParameter;
    *mode = 0;
    return 0;
}

// Spindle and disk.

int32_t tkr7300ss_rpm(uint32_t session, int16_t direction, double rpm) {
    const Status result = call(session, tkr7840_spindleDirection, direction != 0);
    return result == 0 ? call(session, tkr7840_RPM, rpm) : result;
}

int32_t tkr7300ss_rpm_Q(uint32_t session, int16_t* direction, double* rpm) {
    clear(rpm);
    const Status result = askFlag(session, tkr7840_spindleDirection_Q, direction);
    return result == 0 ? call(session, tkr7840_TargetRPM_Q, rpm) : result;
}

int32_t tkr7300ss_spindleAccel_Q(uint32_t session, double* acceleration) {
    preset(acceleration, 10000.0);
    return call(session, tkr7840_spindleAccel_Q, acceleration);
}

int32_t tkr7300ss_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum) {
    preset(minimum, 500.0);
    preset(maximum, 7500.0);
    return call(session, tkr7840_spindleAccelRange_Q, minimum, maximum);
}

int32_t tkr7300ss_motor(uint32_t session, int16_t on) { return call(session, tkr7840_spindleMotor, on != 0); }
int32_t tkr7300ss_motor_Q(uint32_t session, int16_t* on) { return askFlag(session, tkr7840_spindleMotor_Q, on); }
int32_t tkr7300ss_diskClamp(uint32_t session, int16_t clamp) { return call(session, tkr7840_diskClamp, clamp != 0); }
int32_t tkr7300ss_diskClamp_Q(uint32_t session, int16_t* clamped) {
    return askFlag(session, tkr7840_diskClamp_Q, clamped);
}
/// The driver tells whether the shroud is closed.
int32_t tkr7300ss_spindleShroud_Q(uint32_t session, int16_t* open) {
    return askFlag(session, tkr7840_spindleShroud_Q, open, true);
}
int32_t tkr7300ss_rpmRange_Q(uint32_t session, double* minimum, double* maximum) {
    clear(minimum, maximum);
    return call(session, tkr7840_RPMRange_Q, minimum, maximum);
}
int32_t tkr7300ss_spindleAccel(uint32_t session, double acceleration) {
    return call(session, tkr7840_spindleAccel, acceleration);
}

// Head position.

int32_t tkr7300ss_track(uint32_t session, int32_t track) {
    double radius = 0, skew = 0;
    Status result = call(session, tkr7840_seekTrack, track);
    if (result == 0) result = call(session, tkr7840_track2RadiusSkew, track, &radius, &skew);
    if (result == 0) setLastPosition(radius, skew);
    return result;
}

int32_t tkr7300ss_pos(uint32_t session, double radius, double skew, int16_t lock) {
    const Status result = call(session, tkr7840_seekPosition, radius, skew, lock);
    if (result == 0) setLastPosition(radius, skew);
    return result;
}

int32_t tkr7300ss_track_Q(uint32_t session, int32_t* track) {
    clear(track);
    return call(session, tkr7840_seekTrack_Q, track);
}
int32_t tkr7300ss_pos_Q(uint32_t session, double* radius, double* skew) {
    clear(radius, skew);
    return call(session, tkr7840_seekPosition_Q, radius, skew);
}
int32_t tkr7300ss_skewAngle(uint32_t session, double skew) { return call(session, tkr7840_seekSkewAngle, skew); }
int32_t tkr7300ss_skewAngle_Q(uint32_t session, double* skew) {
    clear(skew);
    return call(session, tkr7840_seekSkewAngle_Q, skew);
}
int32_t tkr7300ss_homePos(uint32_t session) { return call(session, tkr7840_homePosition); }
int32_t tkr7300ss_stageVelocity(uint32_t session, double metresPerSecond) {
    return call(session, tkr7840_stageVelocity, metresPerSecond);
}
int32_t tkr7300ss_stageVelocity_Q(uint32_t session, double* metresPerSecond) {
    return call(session, tkr7840_stageVelocity_Q, metresPerSecond);
}
int32_t tkr7300ss_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, tkr7840_stageVelocityRange_Q, minimum, maximum);
}
int32_t tkr7300ss_settlingTime(uint32_t session, int32_t kind, double seconds) {
    return call(session, tkr7840_settlingTime, kind, seconds);
}
int32_t tkr7300ss_settlingTime_Q(uint32_t session, int32_t kind, double* seconds) {
    return call(session, tkr7840_settlingTime_Q, kind, seconds);
}

int32_t tkr7300ss_driveFace(uint32_t session, int16_t face) {
    if (!isOpen(session)) return spinstand::kInvalidId;
    return face == 0 || face == 1 ? call(session, tkr7840_driveFace, face) : spinstand::kInvalidParameter;
}

int32_t tkr7300ss_driveFace_Q(uint32_t session, int16_t* face) {
    return askFace(session, tkr7840_driveFace_Q, face, 1);
}

// Fine positioner.

int32_t tkr7300ss_microPosCalData_Q(uint32_t session, int16_t* count, double* voltages, double* positions) {
    if (!count) return spinstand::kInvalidParameter;
    *count = 0;
    std::int32_t points = 0;
    const Status result = call(session, tkr7840_calDataPiez_Q, &points, voltages, positions);
    if (result == 0) *count = static_cast<std::int16_t>(points);
    return result;
}

int32_t tkr7300ss_microPosContData_Q(uint32_t session, double* first, double* second, double* third) {
    clear(first, second, third);
    return call(session, tkr7840_dataPiezCont_Q, first, second, third);
}

int32_t tkr7300ss_finePosStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* tenValues) {
    clear(strategy);
    if (tenValues) std::fill_n(tenValues, 10, 0.0);
    return call(session, tkr7840_piezoStrategy_Q, strategy, count, tenValues);
}

int32_t tkr7300ss_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction) {
    if (!direction) return spinstand::kInvalidParameter;
    std::int32_t value = 1;
    if (!isOpen(session)) return spinstand::kInvalidId;
    const Status result = call(session, tkr7840_finePosDir_Q, selector, &value);
    if (value == -1 || value == 1) *direction = value;
    return result;
}

/// How far the stage axis travels for each metre of radial travel at the last commanded position, from the positions
/// 6 um to both sides.
int32_t tkr7300ss_microPosContCoef_Q(uint32_t /*session*/, double* coefficient) {
    if (!coefficient) return spinstand::kInvalidParameter;
    constexpr double step = 6e-6;
    constexpr double perTwoSteps = 83333.33333333333;
    std::lock_guard lock(stateMutex);
    const double skew = lastSkew * 0.017453292519943295;
    const double height = lastRadius * std::sin(skew);
    const auto along = [&](double radius) {
        return std::sqrt(radius * radius - height * height) - lastRadius * std::cos(skew);
    };
    *coefficient = (along(lastRadius + step) - along(lastRadius - step)) * perTwoSteps;
    return 0;
}

// Cassette.

int32_t tkr7300ss_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t count, const double* x,
                                       const double* y) {
    double formerX = 0, formerY = 0;
    Status result = call(session, tkr7840_hgaCassetteOffset_Q, &formerX, &formerY);
    if (result == 0) result = call(session, tkr7840_hgaCassetteOffset, offsetX, offsetY);
    if (result != 0) return result;
    result = call(session, tkr7840_hgaCassetteForm, count, x, y);
    if (result != 0) call(session, tkr7840_hgaCassetteOffset, formerX, formerY); // it belongs to the former outline
    return result;
}

int32_t tkr7300ss_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* count, double* x,
                                         double* y) {
    clear(offsetX, offsetY, count);
    const Status result = call(session, tkr7840_hgaCassetteOffset_Q, offsetX, offsetY);
    return result == 0 ? call(session, tkr7840_hgaCassetteForm_Q, count, x, y) : result;
}

int32_t tkr7300ss_hgaCassette(uint32_t session, const char* name) { return call(session, tkr7840_hgaCassette, name); }
int32_t tkr7300ss_hgaCassette_Q(uint32_t session, char* name) {
    clear(name);
    return call(session, tkr7840_hgaCassette_Q, name);
}
int32_t tkr7300ss_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                               double dimension4, double dimension5) {
    return call(session, tkr7840_hgaDimension, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t tkr7300ss_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                 double* dimension4, double* dimension5) {
    clear(dimension1, dimension2, dimension3, dimension4, dimension5);
    return call(session, tkr7840_hgaDimension_Q, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t tkr7300ss_inhibitMargin(uint32_t session, double margin) {
    return call(session, tkr7840_inhibitMargin, margin);
}
int32_t tkr7300ss_inhibitMargin_Q(uint32_t session, double* margin) {
    clear(margin);
    return call(session, tkr7840_inhibitMargin_Q, margin);
}
int32_t tkr7300ss_checkShroudForm(uint32_t session, int16_t on) { return call(session, tkr7840_checkShroudForm, on); }
int32_t tkr7300ss_checkShroudForm_Q(uint32_t session, int16_t* on) {
    return call(session, tkr7840_checkShroudForm_Q, on);
}
int32_t tkr7300ss_shroudForm(uint32_t session, double first, double second) {
    return call(session, tkr7840_shroudForm, first, second);
}
int32_t tkr7300ss_shroudForm_Q(uint32_t session, double* first, double* second) {
    return call(session, tkr7840_shroudForm_Q, first, second);
}

// Head loaders and TTL lines.

int32_t tkr7300ss_headLoad(uint32_t session, int16_t load) { return call(session, tkr7840_headLoad, load != 0); }
int32_t tkr7300ss_headLoad_Q(uint32_t session, int16_t* loaded) { return askFlag(session, tkr7840_headLoad_Q, loaded); }
int32_t tkr7300ss_headFaceDir_Q(uint32_t session, int16_t* direction) {
    return askFace(session, tkr7840_headFaceDir_Q, direction, 0);
}
int32_t tkr7300ss_headLoaderSelect(uint32_t session, int32_t loader) {
    return call(session, tkr7840_headLoaderSelect, loader);
}
int32_t tkr7300ss_headLoaderSelect_Q(uint32_t session, int32_t* loader) {
    return call(session, tkr7840_headLoaderSelect_Q, loader);
}
int32_t tkr7300ss_tiltLoadSupport_Q(uint32_t session, int16_t* supported) {
    return call(session, tkr7840_tiltLoadSupport_Q, supported);
}
int32_t tkr7300ss_ramploadSupport_Q(uint32_t session, int16_t* supported) {
    return call(session, tkr7840_ramploadSupport_Q, supported);
}
int32_t tkr7300ss_rampIn(uint32_t session, int16_t in) { return call(session, tkr7840_rampIn, in); }
int32_t tkr7300ss_rampIn_Q(uint32_t session, int16_t* in) { return call(session, tkr7840_rampIn_Q, in); }
int32_t tkr7300ss_moveHeadToRampLoadPosition(uint32_t session) {
    return call(session, tkr7840_moveHeadToRampLoadPosition);
}
int32_t tkr7300ss_moveHeadToMediaLoadPosition(uint32_t session) {
    return call(session, tkr7840_moveHeadToMediaLoadPosition);
}
int32_t tkr7300ss_ttlOutput(uint32_t session, int32_t line, int32_t level) {
    return call(session, tkr7840_ttlOutput, line, level);
}
int32_t tkr7300ss_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(session, tkr7840_ttlOutput_Q, line, level);
}
int32_t tkr7300ss_ttlInput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(session, tkr7840_ttlInput_Q, line, level);
}
