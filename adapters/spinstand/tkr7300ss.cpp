// The dispatcher of the spinstand adapter interface: finds the adapter library that accepts the connected spinstand and
// hands every call on to it, one at a time for each session.
#include "adapters/spinstand/functions.h"
#include "platform/handle_table.h"
#include "platform/imports.h"
#include "platform/ordinals.h"
#include "platform/visa/resource_name.h"

#include "tkr7300ss.h"

#include <memory>
#include <mutex>
#include <string>
#include <utility>

using adapters::kAdapterBorder;

namespace {

using platform::Library;
using platform::Status;

constexpr Status kMismatch = spinstand::kLibraryMismatch; // the adapter does not serve the connected spinstand
constexpr Status kFunctionMissing = spinstand::kMissingHard;
using spinstand::kInvalidId;

/// Tried in this order. The second one serves spinstands of another make and need not be installed.
constexpr const char* ssAdapterFiles[] = {"tkr7300ss01_32.dll", "tkr7300ss02_32.dll"};

/// What it takes to ask an adapter whether it serves a spinstand.
struct SsAdapterProbe : platform::Imports {
    K7300_IMPORT_OPTIONAL(tkr7300ss_init);
    K7300_IMPORT_OPTIONAL(tkr7300ss_close);
};

/// The adapter that accepts must have every function of the interface.
struct SsAdapterSlots : platform::Imports {
#define SLOT(number, name) K7300_IMPORT(tkr7300ss_##name);
    TKR7300SS_FUNCTIONS(SLOT)
#undef SLOT
};

struct SsAdapterSession {
    SsAdapterSession(std::string line, std::shared_ptr<Library> adapter)
        : line(std::move(line)), slots{{std::move(adapter), kFunctionMissing}} {}

    const std::string line;
    const SsAdapterSlots slots;

    /// Held during every call of the adapter. An error call-back of the user runs inside one and may call again.
    std::recursive_mutex sessionMutex; // guards the members below
    std::uint32_t adapterSession = 0;  // 0 once closed
    std::int16_t lastDirection = 0;
    double lastRpm = 5400;
};

// Never destroyed: a program may close its session in a destructor of its own.
auto& sessions = *new platform::HandleTable<SsAdapterSession>(0x73000001);

std::mutex initMutex; // one init at a time, while calls on the open session go on; guards the variable below
std::uint32_t currentSession = 0; // the last one opened, perhaps closed since

/// Opens the spinstand through each adapter, without a reset, until one accepts it. That session is closed at once.
std::shared_ptr<Library> findSsAdapter(const char* resource, std::uint16_t idQuery) {
    for (const char* file : ssAdapterFiles) {
        std::shared_ptr<Library> library = Library::loadIfInstalled(file);
        if (!library) continue;
        const SsAdapterProbe adapter{{library, kFunctionMissing}};
        std::uint32_t probe = 0;
        const Status result = adapter.tkr7300ss_init ? adapter.tkr7300ss_init(resource, idQuery, 0, &probe) : kMismatch;
        if (result == kMismatch) continue;
        if (result != 0) throw platform::Failure{result};
        if (adapter.tkr7300ss_close) adapter.tkr7300ss_close(probe);
        return library;
    }
    throw platform::Failure{kMismatch};
}

/// Runs `operation` on an open session while no other call does.
template <typename Operation>
Status call(std::uint32_t handle, Operation operation) {
    const std::shared_ptr<SsAdapterSession> session = sessions.find(handle);
    if (!session) return kInvalidId;
    std::lock_guard lock(session->sessionMutex);
    if (session->adapterSession == 0) return kInvalidId; // closed while this call waited
    return operation(*session);
}

/// Calls the adapter's function of the same name.
template <typename Function, typename... Arguments>
Status call(std::uint32_t handle, Function SsAdapterSlots::*function, Arguments... arguments) {
    return call(handle, [=](SsAdapterSession& session) {
        return (session.slots.*function)(session.adapterSession, arguments...);
    });
}

} // namespace

K7300_EXPORT_ORDINALS(TKR7300SS_FUNCTIONS(TKR7300SS_ORDINAL))

/// Only the session opened last is there. On the same line the earlier one ends first, since opening resets the
/// controller; on another line it ends when its successor is ready, and stays when there is none.
int32_t tkr7300ss_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    if (!session) return spinstand::kInvalidParameter;
    *session = 0;
    return kAdapterBorder.statusOf([&] {
        std::lock_guard lock(initMutex);
        const std::string line = platform::visa::ResourceName::canonical(resource ? resource : "");
        const auto earlier = sessions.find(currentSession);
        if (earlier && earlier->line == line) tkr7300ss_close(currentSession);
        auto opened = std::make_shared<SsAdapterSession>(line, findSsAdapter(resource, idQuery));
        if (const Status result = opened->slots.tkr7300ss_init(resource, idQuery, reset, &opened->adapterSession))
            return result;
        tkr7300ss_close(currentSession);
        *session = currentSession = sessions.add(opened);
        return 0;
    });
}

int32_t tkr7300ss_close(uint32_t session) {
    const std::shared_ptr<SsAdapterSession> closing = sessions.remove(session);
    if (!closing) return kInvalidId;
    std::lock_guard lock(closing->sessionMutex);
    closing->slots.tkr7300ss_close(std::exchange(closing->adapterSession, 0));
    return 0;
}

int32_t tkr7300ss_rpm(uint32_t session, int16_t direction, double rpm) {
    return call(session, [=](SsAdapterSession& adapter) {
        const Status result = adapter.slots.tkr7300ss_rpm(adapter.adapterSession, direction, rpm);
        if (result == 0) {
            adapter.lastDirection = direction;
            adapter.lastRpm = rpm;
        }
        return result;
    });
}

/// The spindle starts and stops with the direction and speed that were set last. It is stopped also when it does not
/// take them, as under an open shroud.
int32_t tkr7300ss_motor(uint32_t session, int16_t on) {
    return call(session, [=](SsAdapterSession& adapter) {
        const Status result =
            adapter.slots.tkr7300ss_rpm(adapter.adapterSession, adapter.lastDirection, adapter.lastRpm);
        if (result != 0 && on) return result;
        const Status switched = adapter.slots.tkr7300ss_motor(adapter.adapterSession, on);
        return result != 0 ? result : switched;
    });
}

int32_t tkr7300ss_diskSize_Q(uint32_t session, double* diskDiameter, double* hubRadius, double* diskRadius) {
    return call(session, &SsAdapterSlots::tkr7300ss_diskSize_Q, diskDiameter, hubRadius, diskRadius);
}
int32_t tkr7300ss_dataArea(uint32_t session, double startRadius, int32_t trackCount, double trackPitch) {
    return call(session, &SsAdapterSlots::tkr7300ss_dataArea, startRadius, trackCount, trackPitch);
}
int32_t tkr7300ss_dataArea_Q(uint32_t session, double* startRadius, int32_t* trackCount, double* trackPitch) {
    return call(session, &SsAdapterSlots::tkr7300ss_dataArea_Q, startRadius, trackCount, trackPitch);
}
int32_t tkr7300ss_odRadius_Q(uint32_t session, double* radius) {
    return call(session, &SsAdapterSlots::tkr7300ss_odRadius_Q, radius);
}
int32_t tkr7300ss_skewMode(uint32_t session, int16_t mode) {
    return call(session, &SsAdapterSlots::tkr7300ss_skewMode, mode);
}
int32_t tkr7300ss_skewMode_Q(uint32_t session, int16_t* mode) {
    return call(session, &SsAdapterSlots::tkr7300ss_skewMode_Q, mode);
}
int32_t tkr7300ss_drvConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return call(session, &SsAdapterSlots::tkr7300ss_drvConfigPivot, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    return call(session, &SsAdapterSlots::tkr7300ss_drvConfigPivot_Q, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigRadiusSkew(uint32_t session, double radius1, double radius2, double skew1, double skew2) {
    return call(session, &SsAdapterSlots::tkr7300ss_drvConfigRadiusSkew, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_drvConfigRadiusSkew_Q(uint32_t session, double* radius1, double* radius2, double* skew1,
                                        double* skew2) {
    return call(session, &SsAdapterSlots::tkr7300ss_drvConfigRadiusSkew_Q, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_rpm_Q(uint32_t session, int16_t* direction, double* rpm) {
    return call(session, &SsAdapterSlots::tkr7300ss_rpm_Q, direction, rpm);
}
int32_t tkr7300ss_rpmRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &SsAdapterSlots::tkr7300ss_rpmRange_Q, minimum, maximum);
}
int32_t tkr7300ss_track(uint32_t session, int32_t track) {
    return call(session, &SsAdapterSlots::tkr7300ss_track, track);
}
int32_t tkr7300ss_track_Q(uint32_t session, int32_t* track) {
    return call(session, &SsAdapterSlots::tkr7300ss_track_Q, track);
}
int32_t tkr7300ss_skewAngle(uint32_t session, double skew) {
    return call(session, &SsAdapterSlots::tkr7300ss_skewAngle, skew);
}
int32_t tkr7300ss_skewAngle_Q(uint32_t session, double* skew) {
    return call(session, &SsAdapterSlots::tkr7300ss_skewAngle_Q, skew);
}
int32_t tkr7300ss_diskClamp(uint32_t session, int16_t clamp) {
    return call(session, &SsAdapterSlots::tkr7300ss_diskClamp, clamp);
}
int32_t tkr7300ss_diskClamp_Q(uint32_t session, int16_t* clamped) {
    return call(session, &SsAdapterSlots::tkr7300ss_diskClamp_Q, clamped);
}
int32_t tkr7300ss_motor_Q(uint32_t session, int16_t* on) {
    return call(session, &SsAdapterSlots::tkr7300ss_motor_Q, on);
}
int32_t tkr7300ss_homePos(uint32_t session) { return call(session, &SsAdapterSlots::tkr7300ss_homePos); }
int32_t tkr7300ss_pos(uint32_t session, double radius, double skew, int16_t lock) {
    return call(session, &SsAdapterSlots::tkr7300ss_pos, radius, skew, lock);
}
int32_t tkr7300ss_pos_Q(uint32_t session, double* radius, double* skew) {
    return call(session, &SsAdapterSlots::tkr7300ss_pos_Q, radius, skew);
}
int32_t tkr7300ss_driveFace(uint32_t session, int16_t face) {
    return call(session, &SsAdapterSlots::tkr7300ss_driveFace, face);
}
int32_t tkr7300ss_driveFace_Q(uint32_t session, int16_t* face) {
    return call(session, &SsAdapterSlots::tkr7300ss_driveFace_Q, face);
}
int32_t tkr7300ss_microPosCalData_Q(uint32_t session, int16_t* count, double* voltages, double* positions) {
    return call(session, &SsAdapterSlots::tkr7300ss_microPosCalData_Q, count, voltages, positions);
}
int32_t tkr7300ss_hgaCassette(uint32_t session, const char* name) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaCassette, name);
}
int32_t tkr7300ss_hgaCassette_Q(uint32_t session, char* name) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaCassette_Q, name);
}
int32_t tkr7300ss_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                               double dimension4, double dimension5) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaDimension, dimension1, dimension2, dimension3, dimension4,
                dimension5);
}
int32_t tkr7300ss_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                 double* dimension4, double* dimension5) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaDimension_Q, dimension1, dimension2, dimension3, dimension4,
                dimension5);
}
int32_t tkr7300ss_inhibitMargin(uint32_t session, double margin) {
    return call(session, &SsAdapterSlots::tkr7300ss_inhibitMargin, margin);
}
int32_t tkr7300ss_inhibitMargin_Q(uint32_t session, double* margin) {
    return call(session, &SsAdapterSlots::tkr7300ss_inhibitMargin_Q, margin);
}
int32_t tkr7300ss_microPosContData_Q(uint32_t session, double* first, double* second, double* third) {
    return call(session, &SsAdapterSlots::tkr7300ss_microPosContData_Q, first, second, third);
}
int32_t tkr7300ss_reset(uint32_t session) { return call(session, &SsAdapterSlots::tkr7300ss_reset); }
int32_t tkr7300ss_self_test(uint32_t session, int16_t* result, char* message) {
    return call(session, &SsAdapterSlots::tkr7300ss_self_test, result, message);
}
int32_t tkr7300ss_error_query(uint32_t session, int32_t* status, char* message) {
    return call(session, &SsAdapterSlots::tkr7300ss_error_query, status, message);
}
int32_t tkr7300ss_error_message(uint32_t session, int32_t status, char* message) {
    return call(session, &SsAdapterSlots::tkr7300ss_error_message, status, message);
}
int32_t tkr7300ss_set_error_callback(uint32_t session, tkr7300ss_ErrorCallback callback, void* userData) {
    return call(session, &SsAdapterSlots::tkr7300ss_set_error_callback, callback, userData);
}
int32_t tkr7300ss_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return call(session, &SsAdapterSlots::tkr7300ss_revision_query, driverRevision, firmwareRevision);
}
int32_t tkr7300ss_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                        char* extraText) {
    return call(session, &SsAdapterSlots::tkr7300ss_idn_Q, libraryRevision, driverRevision, firmwareRevision,
                extraText);
}
int32_t tkr7300ss_headLoad(uint32_t session, int16_t load) {
    return call(session, &SsAdapterSlots::tkr7300ss_headLoad, load);
}
int32_t tkr7300ss_headLoad_Q(uint32_t session, int16_t* loaded) {
    return call(session, &SsAdapterSlots::tkr7300ss_headLoad_Q, loaded);
}
int32_t tkr7300ss_spindleShroud_Q(uint32_t session, int16_t* open) {
    return call(session, &SsAdapterSlots::tkr7300ss_spindleShroud_Q, open);
}
int32_t tkr7300ss_spinstandStatus_Q(uint32_t session, int32_t* statusBits) {
    return call(session, &SsAdapterSlots::tkr7300ss_spinstandStatus_Q, statusBits);
}
int32_t tkr7300ss_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    return call(session, &SsAdapterSlots::tkr7300ss_track2RadiusSkew, track, radius, skew);
}
int32_t tkr7300ss_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t count, const double* x,
                                       const double* y) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaCassetteDimension, offsetX, offsetY, count, x, y);
}
int32_t tkr7300ss_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* count, double* x,
                                         double* y) {
    return call(session, &SsAdapterSlots::tkr7300ss_hgaCassetteDimension_Q, offsetX, offsetY, count, x, y);
}
int32_t tkr7300ss_spinstandType_Q(uint32_t session, int16_t* type) {
    return call(session, &SsAdapterSlots::tkr7300ss_spinstandType_Q, type);
}
int32_t tkr7300ss_microPosContCoef_Q(uint32_t session, double* coefficient) {
    return call(session, &SsAdapterSlots::tkr7300ss_microPosContCoef_Q, coefficient);
}
int32_t tkr7300ss_propParamNum_Q(uint32_t session, int32_t property, int32_t* count) {
    return call(session, &SsAdapterSlots::tkr7300ss_propParamNum_Q, property, count);
}
int32_t tkr7300ss_property(uint32_t session, int32_t property, const double* values) {
    return call(session, &SsAdapterSlots::tkr7300ss_property, property, values);
}
int32_t tkr7300ss_property_Q(uint32_t session, int32_t property, double* values) {
    return call(session, &SsAdapterSlots::tkr7300ss_property_Q, property, values);
}
int32_t tkr7300ss_instrSession_Q(uint32_t session, uint32_t* driverSession) {
    return call(session, &SsAdapterSlots::tkr7300ss_instrSession_Q, driverSession);
}
int32_t tkr7300ss_spindleAccel(uint32_t session, double acceleration) {
    return call(session, &SsAdapterSlots::tkr7300ss_spindleAccel, acceleration);
}
int32_t tkr7300ss_spindleAccel_Q(uint32_t session, double* acceleration) {
    return call(session, &SsAdapterSlots::tkr7300ss_spindleAccel_Q, acceleration);
}
int32_t tkr7300ss_headFaceDir_Q(uint32_t session, int16_t* direction) {
    return call(session, &SsAdapterSlots::tkr7300ss_headFaceDir_Q, direction);
}
int32_t tkr7300ss_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &SsAdapterSlots::tkr7300ss_spindleAccelRange_Q, minimum, maximum);
}
int32_t tkr7300ss_stageVelocity(uint32_t session, double metresPerSecond) {
    return call(session, &SsAdapterSlots::tkr7300ss_stageVelocity, metresPerSecond);
}
int32_t tkr7300ss_stageVelocity_Q(uint32_t session, double* metresPerSecond) {
    return call(session, &SsAdapterSlots::tkr7300ss_stageVelocity_Q, metresPerSecond);
}
int32_t tkr7300ss_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &SsAdapterSlots::tkr7300ss_stageVelocityRange_Q, minimum, maximum);
}
int32_t tkr7300ss_diskSizeLimitation(uint32_t session, int16_t on) {
    return call(session, &SsAdapterSlots::tkr7300ss_diskSizeLimitation, on);
}
int32_t tkr7300ss_diskSizeLimitation_Q(uint32_t session, int16_t* on) {
    return call(session, &SsAdapterSlots::tkr7300ss_diskSizeLimitation_Q, on);
}
int32_t tkr7300ss_checkShroudForm(uint32_t session, int16_t on) {
    return call(session, &SsAdapterSlots::tkr7300ss_checkShroudForm, on);
}
int32_t tkr7300ss_checkShroudForm_Q(uint32_t session, int16_t* on) {
    return call(session, &SsAdapterSlots::tkr7300ss_checkShroudForm_Q, on);
}
int32_t tkr7300ss_shroudForm(uint32_t session, double first, double second) {
    return call(session, &SsAdapterSlots::tkr7300ss_shroudForm, first, second);
}
int32_t tkr7300ss_shroudForm_Q(uint32_t session, double* first, double* second) {
    return call(session, &SsAdapterSlots::tkr7300ss_shroudForm_Q, first, second);
}
int32_t tkr7300ss_ttlOutput(uint32_t session, int32_t line, int32_t level) {
    return call(session, &SsAdapterSlots::tkr7300ss_ttlOutput, line, level);
}
int32_t tkr7300ss_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(session, &SsAdapterSlots::tkr7300ss_ttlOutput_Q, line, level);
}
int32_t tkr7300ss_ttlInput_Q(uint32_t session, int32_t line, int32_t* level) {
    return call(session, &SsAdapterSlots::tkr7300ss_ttlInput_Q, line, level);
}
int32_t tkr7300ss_finePosStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* tenValues) {
    return call(session, &SsAdapterSlots::tkr7300ss_finePosStrategy_Q, strategy, count, tenValues);
}
int32_t tkr7300ss_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction) {
    return call(session, &SsAdapterSlots::tkr7300ss_finePosDir_Q, selector, direction);
}
int32_t tkr7300ss_moveHeadToRampLoadPosition(uint32_t session) {
    return call(session, &SsAdapterSlots::tkr7300ss_moveHeadToRampLoadPosition);
}
int32_t tkr7300ss_moveHeadToMediaLoadPosition(uint32_t session) {
    return call(session, &SsAdapterSlots::tkr7300ss_moveHeadToMediaLoadPosition);
}
int32_t tkr7300ss_ramploadSupport_Q(uint32_t session, int16_t* supported) {
    return call(session, &SsAdapterSlots::tkr7300ss_ramploadSupport_Q, supported);
}
int32_t tkr7300ss_wai(uint32_t session) { return call(session, &SsAdapterSlots::tkr7300ss_wai); }
int32_t tkr7300ss_settlingTime(uint32_t session, int32_t kind, double seconds) {
    return call(session, &SsAdapterSlots::tkr7300ss_settlingTime, kind, seconds);
}
int32_t tkr7300ss_settlingTime_Q(uint32_t session, int32_t kind, double* seconds) {
    return call(session, &SsAdapterSlots::tkr7300ss_settlingTime_Q, kind, seconds);
}
int32_t tkr7300ss_headLoaderSelect(uint32_t session, int32_t loader) {
    return call(session, &SsAdapterSlots::tkr7300ss_headLoaderSelect, loader);
}
int32_t tkr7300ss_headLoaderSelect_Q(uint32_t session, int32_t* loader) {
    return call(session, &SsAdapterSlots::tkr7300ss_headLoaderSelect_Q, loader);
}
int32_t tkr7300ss_tiltLoadSupport_Q(uint32_t session, int16_t* supported) {
    return call(session, &SsAdapterSlots::tkr7300ss_tiltLoadSupport_Q, supported);
}
int32_t tkr7300ss_rampIn(uint32_t session, int16_t in) { return call(session, &SsAdapterSlots::tkr7300ss_rampIn, in); }
int32_t tkr7300ss_rampIn_Q(uint32_t session, int16_t* in) {
    return call(session, &SsAdapterSlots::tkr7300ss_rampIn_Q, in);
}
int32_t tkr7300ss_sendCommand(uint32_t session, const char* command) {
    return call(session, &SsAdapterSlots::tkr7300ss_sendCommand, command);
}
int32_t tkr7300ss_sendQuery(uint32_t session, const char* command, char* reply) {
    return call(session, &SsAdapterSlots::tkr7300ss_sendQuery, command, reply);
}
