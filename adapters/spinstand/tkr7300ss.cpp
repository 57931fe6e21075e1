// The dispatcher of the spinstand adapter interface: finds the adapter library that accepts the connected spinstand and
// hands every call on to it, one at a time for each session.
#include "adapters/spinstand/functions.h"
#include "platform/handle_table.h"
#include "platform/library.h"
#include "platform/ordinals.h"
#include "platform/status.h"
#include "platform/visa/resource_name.h"

#include "tkr7300ss.h"

#include <memory>
#include <mutex>
#include <string>
#include <utility>

namespace {

using platform::Library;
using platform::Status;
using platform::status;

constexpr Status kMismatch = status(0xBFFC0D38); // the adapter does not serve the connected spinstand
constexpr Status kFunctionMissing = status(0xBFFC0D39);
constexpr Status kInvalidParameter = status(0xBFFC0D70);
constexpr Status kInvalidId = status(0xBFFC0D81);
constexpr Status kOutOfMemory = status(0xBFFC0D83);

/// Tried in this order. The second one serves spinstands of another make and need not be installed.
constexpr const char* ssAdapterFiles[] = {"tkr7300ss01_32.dll", "tkr7300ss02_32.dll"};

struct SsAdapterSlots {
#define SLOT(number, name) decltype(&tkr7300ss_##name) name = nullptr;
    TKR7300SS_FUNCTIONS(SLOT)
#undef SLOT
};

struct SsAdapterSession {
    std::string line;
    std::shared_ptr<Library> adapterLibrary;
    SsAdapterSlots slots;

    /// Held during every call of the adapter. An error call-back of the user runs inside one and may call again.
    std::recursive_mutex sessionMutex; // guards the members below
    std::uint32_t adapterSession = 0;  // 0 once closed
    std::int16_t lastDirection = 0;
    double lastRpm = 5400;
};

platform::HandleTable<SsAdapterSession> sessions(0x73000001);

std::mutex initMutex; // one init at a time, while calls on the open session go on; guards the variable below
std::uint32_t currentSession = 0; // the last one opened, perhaps closed since

/// Binds all functions of the interface; an adapter must have every one.
Status bindSsAdapter(const Library& library, SsAdapterSlots& slots) {
#define SLOT(number, name)                                                                                             \
    slots.name = library.function<decltype(slots.name)>("tkr7300ss_" #name);                                           \
    if (!slots.name) return kFunctionMissing;
    TKR7300SS_FUNCTIONS(SLOT)
#undef SLOT
    return 0;
}

/// Opens the spinstand through each adapter, without a reset, until one accepts it. That session is closed at once.
Status findSsAdapter(const char* resource, std::int16_t idQuery, std::shared_ptr<Library>& adapter) {
    for (const char* file : ssAdapterFiles) {
        std::shared_ptr<Library> library;
        try {
            library = Library::load(file);
        } catch (const platform::LibraryError&) {
            continue;
        }
        const auto init = library->function<decltype(&tkr7300ss_init)>("tkr7300ss_init");
        if (!init) continue;
        std::uint32_t probe = 0;
        const Status result = init(resource, idQuery, 0, &probe);
        if (result == kMismatch) continue;
        if (result != 0) return result;
        if (const auto close = library->function<decltype(&tkr7300ss_close)>("tkr7300ss_close")) close(probe);
        adapter = std::move(library);
        return 0;
    }
    return kMismatch;
}

Status open(SsAdapterSession& session, const char* resource, std::int16_t idQuery, std::int16_t reset) {
    Status result = findSsAdapter(resource, idQuery, session.adapterLibrary);
    if (result == 0) result = bindSsAdapter(*session.adapterLibrary, session.slots);
    if (result == 0) result = session.slots.init(resource, idQuery, reset, &session.adapterSession);
    return result;
}

/// Runs `operation` on an open session while no other call does.
template <typename Operation>
Status forward(std::uint32_t handle, Operation operation) {
    const std::shared_ptr<SsAdapterSession> session = sessions.find(handle);
    if (!session) return kInvalidId;
    std::lock_guard lock(session->sessionMutex);
    if (session->adapterSession == 0) return kInvalidId; // closed while this call waited
    return operation(*session);
}

/// Calls the adapter's function of the same name.
template <typename Function, typename... Arguments>
Status forward(std::uint32_t handle, Function SsAdapterSlots::*function, Arguments... arguments) {
    return forward(handle, [=](SsAdapterSession& session) {
        return (session.slots.*function)(session.adapterSession, arguments...);
    });
}

} // namespace

K7300_EXPORT_ORDINALS(TKR7300SS_FUNCTIONS(TKR7300SS_ORDINAL))

/// Only the session opened last is there. On the same line the earlier one ends first, since opening resets the
/// controller; on another line it ends when its successor is ready, and stays when there is none.
int32_t tkr7300ss_init(const char* resource, int16_t idQuery, int16_t reset, uint32_t* session) {
    if (!session) return kInvalidParameter;
    *session = 0;
    try {
        std::lock_guard lock(initMutex);
        auto opened = std::make_shared<SsAdapterSession>();
        opened->line = platform::visa::ResourceName::canonical(resource ? resource : "");
        const auto earlier = sessions.find(currentSession);
        if (earlier && earlier->line == opened->line) tkr7300ss_close(currentSession);
        if (const Status result = open(*opened, resource, idQuery, reset)) return result;
        tkr7300ss_close(currentSession);
        *session = currentSession = sessions.add(opened);
        return 0;
    } catch (...) {
        return kOutOfMemory;
    }
}

int32_t tkr7300ss_close(uint32_t session) {
    const std::shared_ptr<SsAdapterSession> closing = sessions.remove(session);
    if (!closing) return kInvalidId;
    std::lock_guard lock(closing->sessionMutex);
    closing->slots.close(std::exchange(closing->adapterSession, 0));
    return 0;
}

int32_t tkr7300ss_rpm(uint32_t session, int16_t direction, double rpm) {
    return forward(session, [=](SsAdapterSession& adapter) {
        const Status result = adapter.slots.rpm(adapter.adapterSession, direction, rpm);
        if (result == 0) {
            adapter.lastDirection = direction;
            adapter.lastRpm = rpm;
        }
        return result;
    });
}

/// The spindle starts and stops with the direction and speed that were set last.
int32_t tkr7300ss_motor(uint32_t session, int16_t on) {
    return forward(session, [=](SsAdapterSession& adapter) {
        const Status result = adapter.slots.rpm(adapter.adapterSession, adapter.lastDirection, adapter.lastRpm);
        return result == 0 ? adapter.slots.motor(adapter.adapterSession, on) : result;
    });
}

int32_t tkr7300ss_diskSize_Q(uint32_t session, double* diskDiameter, double* hubRadius, double* diskRadius) {
    return forward(session, &SsAdapterSlots::diskSize_Q, diskDiameter, hubRadius, diskRadius);
}
int32_t tkr7300ss_dataArea(uint32_t session, double startRadius, int32_t trackCount, double trackPitch) {
    return forward(session, &SsAdapterSlots::dataArea, startRadius, trackCount, trackPitch);
}
int32_t tkr7300ss_dataArea_Q(uint32_t session, double* startRadius, int32_t* trackCount, double* trackPitch) {
    return forward(session, &SsAdapterSlots::dataArea_Q, startRadius, trackCount, trackPitch);
}
int32_t tkr7300ss_odRadius_Q(uint32_t session, double* radius) {
    return forward(session, &SsAdapterSlots::odRadius_Q, radius);
}
int32_t tkr7300ss_skewMode(uint32_t session, int16_t mode) { return forward(session, &SsAdapterSlots::skewMode, mode); }
int32_t tkr7300ss_skewMode_Q(uint32_t session, int16_t* mode) {
    return forward(session, &SsAdapterSlots::skewMode_Q, mode);
}
int32_t tkr7300ss_drvConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return forward(session, &SsAdapterSlots::drvConfigPivot, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    return forward(session, &SsAdapterSlots::drvConfigPivot_Q, pivotToCenter, pivotToGap);
}
int32_t tkr7300ss_drvConfigRadiusSkew(uint32_t session, double radius1, double radius2, double skew1, double skew2) {
    return forward(session, &SsAdapterSlots::drvConfigRadiusSkew, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_drvConfigRadiusSkew_Q(uint32_t session, double* radius1, double* radius2, double* skew1,
                                        double* skew2) {
    return forward(session, &SsAdapterSlots::drvConfigRadiusSkew_Q, radius1, radius2, skew1, skew2);
}
int32_t tkr7300ss_rpm_Q(uint32_t session, int16_t* direction, double* rpm) {
    return forward(session, &SsAdapterSlots::rpm_Q, direction, rpm);
}
int32_t tkr7300ss_rpmRange_Q(uint32_t session, double* minimum, double* maximum) {
    return forward(session, &SsAdapterSlots::rpmRange_Q, minimum, maximum);
}
int32_t tkr7300ss_track(uint32_t session, int32_t track) { return forward(session, &SsAdapterSlots::track, track); }
int32_t tkr7300ss_track_Q(uint32_t session, int32_t* track) {
    return forward(session, &SsAdapterSlots::track_Q, track);
}
int32_t tkr7300ss_skewAngle(uint32_t session, double skew) {
    return forward(session, &SsAdapterSlots::skewAngle, skew);
}
int32_t tkr7300ss_skewAngle_Q(uint32_t session, double* skew) {
    return forward(session, &SsAdapterSlots::skewAngle_Q, skew);
}
int32_t tkr7300ss_diskClamp(uint32_t session, int16_t clamp) {
    return forward(session, &SsAdapterSlots::diskClamp, clamp);
}
int32_t tkr7300ss_diskClamp_Q(uint32_t session, int16_t* clamped) {
    return forward(session, &SsAdapterSlots::diskClamp_Q, clamped);
}
int32_t tkr7300ss_motor_Q(uint32_t session, int16_t* on) { return forward(session, &SsAdapterSlots::motor_Q, on); }
int32_t tkr7300ss_homePos(uint32_t session) { return forward(session, &SsAdapterSlots::homePos); }
int32_t tkr7300ss_pos(uint32_t session, double radius, double skew, int16_t lock) {
    return forward(session, &SsAdapterSlots::pos, radius, skew, lock);
}
int32_t tkr7300ss_pos_Q(uint32_t session, double* radius, double* skew) {
    return forward(session, &SsAdapterSlots::pos_Q, radius, skew);
}
int32_t tkr7300ss_driveFace(uint32_t session, int16_t face) {
    return forward(session, &SsAdapterSlots::driveFace, face);
}
int32_t tkr7300ss_driveFace_Q(uint32_t session, int16_t* face) {
    return forward(session, &SsAdapterSlots::driveFace_Q, face);
}
int32_t tkr7300ss_microPosCalData_Q(uint32_t session, int16_t* count, double* voltages, double* positions) {
    return forward(session, &SsAdapterSlots::microPosCalData_Q, count, voltages, positions);
}
int32_t tkr7300ss_hgaCassette(uint32_t session, const char* name) {
    return forward(session, &SsAdapterSlots::hgaCassette, name);
}
int32_t tkr7300ss_hgaCassette_Q(uint32_t session, char* name) {
    return forward(session, &SsAdapterSlots::hgaCassette_Q, name);
}
int32_t tkr7300ss_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                               double dimension4, double dimension5) {
    return forward(session, &SsAdapterSlots::hgaDimension, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t tkr7300ss_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                 double* dimension4, double* dimension5) {
    return forward(session, &SsAdapterSlots::hgaDimension_Q, dimension1, dimension2, dimension3, dimension4,
                   dimension5);
}
int32_t tkr7300ss_inhibitMargin(uint32_t session, double margin) {
    return forward(session, &SsAdapterSlots::inhibitMargin, margin);
}
int32_t tkr7300ss_inhibitMargin_Q(uint32_t session, double* margin) {
    return forward(session, &SsAdapterSlots::inhibitMargin_Q, margin);
}
int32_t tkr7300ss_microPosContData_Q(uint32_t session, double* first, double* second, double* third) {
    return forward(session, &SsAdapterSlots::microPosContData_Q, first, second, third);
}
int32_t tkr7300ss_reset(uint32_t session) { return forward(session, &SsAdapterSlots::reset); }
int32_t tkr7300ss_self_test(uint32_t session, int16_t* result, char* message) {
    return forward(session, &SsAdapterSlots::self_test, result, message);
}
int32_t tkr7300ss_error_query(uint32_t session, int32_t* status, char* message) {
    return forward(session, &SsAdapterSlots::error_query, status, message);
}
int32_t tkr7300ss_error_message(uint32_t session, int32_t status, char* message) {
    return forward(session, &SsAdapterSlots::error_message, status, message);
}
int32_t tkr7300ss_set_error_callback(uint32_t session, tkr7300ss_ErrorCallback callback, void* userData) {
    return forward(session, &SsAdapterSlots::set_error_callback, callback, userData);
}
int32_t tkr7300ss_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision) {
    return forward(session, &SsAdapterSlots::revision_query, driverRevision, firmwareRevision);
}
int32_t tkr7300ss_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                        char* extraText) {
    return forward(session, &SsAdapterSlots::idn_Q, libraryRevision, driverRevision, firmwareRevision, extraText);
}
int32_t tkr7300ss_headLoad(uint32_t session, int16_t load) { return forward(session, &SsAdapterSlots::headLoad, load); }
int32_t tkr7300ss_headLoad_Q(uint32_t session, int16_t* loaded) {
    return forward(session, &SsAdapterSlots::headLoad_Q, loaded);
}
int32_t tkr7300ss_spindleShroud_Q(uint32_t session, int16_t* open) {
    return forward(session, &SsAdapterSlots::spindleShroud_Q, open);
}
int32_t tkr7300ss_spinstandStatus_Q(uint32_t session, int32_t* statusBits) {
    return forward(session, &SsAdapterSlots::spinstandStatus_Q, statusBits);
}
int32_t tkr7300ss_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    return forward(session, &SsAdapterSlots::track2RadiusSkew, track, radius, skew);
}
int32_t tkr7300ss_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t count, const double* x,
                                       const double* y) {
    return forward(session, &SsAdapterSlots::hgaCassetteDimension, offsetX, offsetY, count, x, y);
}
int32_t tkr7300ss_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* count, double* x,
                                         double* y) {
    return forward(session, &SsAdapterSlots::hgaCassetteDimension_Q, offsetX, offsetY, count, x, y);
}
int32_t tkr7300ss_spinstandType_Q(uint32_t session, int16_t* type) {
    return forward(session, &SsAdapterSlots::spinstandType_Q, type);
}
int32_t tkr7300ss_microPosContCoef_Q(uint32_t session, double* coefficient) {
    return forward(session, &SsAdapterSlots::microPosContCoef_Q, coefficient);
}
int32_t tkr7300ss_propParamNum_Q(uint32_t session, int32_t property, int32_t* count) {
    return forward(session, &SsAdapterSlots::propParamNum_Q, property, count);
}
int32_t tkr7300ss_property(uint32_t session, int32_t property, const double* values) {
    return forward(session, &SsAdapterSlots::property, property, values);
}
int32_t tkr7300ss_property_Q(uint32_t session, int32_t property, double* values) {
    return forward(session, &SsAdapterSlots::property_Q, property, values);
}
int32_t tkr7300ss_instrSession_Q(uint32_t session, uint32_t* driverSession) {
    return forward(session, &SsAdapterSlots::instrSession_Q, driverSession);
}
int32_t tkr7300ss_spindleAccel(uint32_t session, double acceleration) {
    return forward(session, &SsAdapterSlots::spindleAccel, acceleration);
}
int32_t tkr7300ss_spindleAccel_Q(uint32_t session, double* acceleration) {
    return forward(session, &SsAdapterSlots::spindleAccel_Q, acceleration);
}
int32_t tkr7300ss_headFaceDir_Q(uint32_t session, int16_t* direction) {
    return forward(session, &SsAdapterSlots::headFaceDir_Q, direction);
}
int32_t tkr7300ss_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum) {
    return forward(session, &SsAdapterSlots::spindleAccelRange_Q, minimum, maximum);
}
int32_t tkr7300ss_stageVelocity(uint32_t session, double metresPerSecond) {
    return forward(session, &SsAdapterSlots::stageVelocity, metresPerSecond);
}
int32_t tkr7300ss_stageVelocity_Q(uint32_t session, double* metresPerSecond) {
    return forward(session, &SsAdapterSlots::stageVelocity_Q, metresPerSecond);
}
int32_t tkr7300ss_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum) {
    return forward(session, &SsAdapterSlots::stageVelocityRange_Q, minimum, maximum);
}
int32_t tkr7300ss_diskSizeLimitation(uint32_t session, int16_t on) {
    return forward(session, &SsAdapterSlots::diskSizeLimitation, on);
}
int32_t tkr7300ss_diskSizeLimitation_Q(uint32_t session, int16_t* on) {
    return forward(session, &SsAdapterSlots::diskSizeLimitation_Q, on);
}
int32_t tkr7300ss_checkShroudForm(uint32_t session, int16_t on) {
    return forward(session, &SsAdapterSlots::checkShroudForm, on);
}
int32_t tkr7300ss_checkShroudForm_Q(uint32_t session, int16_t* on) {
    return forward(session, &SsAdapterSlots::checkShroudForm_Q, on);
}
int32_t tkr7300ss_shroudForm(uint32_t session, double first, double second) {
    return forward(session, &SsAdapterSlots::shroudForm, first, second);
}
int32_t tkr7300ss_shroudForm_Q(uint32_t session, double* first, double* second) {
    return forward(session, &SsAdapterSlots::shroudForm_Q, first, second);
}
int32_t tkr7300ss_ttlOutput(uint32_t session, int32_t line, int32_t level) {
    return forward(session, &SsAdapterSlots::ttlOutput, line, level);
}
int32_t tkr7300ss_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level) {
    return forward(session, &SsAdapterSlots::ttlOutput_Q, line, level);
}
int32_t tkr7300ss_ttlInput_Q(uint32_t session, int32_t line, int32_t* level) {
    return forward(session, &SsAdapterSlots::ttlInput_Q, line, level);
}
int32_t tkr7300ss_finePosStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* tenValues) {
    return forward(session, &SsAdapterSlots::finePosStrategy_Q, strategy, count, tenValues);
}
int32_t tkr7300ss_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction) {
    return forward(session, &SsAdapterSlots::finePosDir_Q, selector, direction);
}
int32_t tkr7300ss_moveHeadToRampLoadPosition(uint32_t session) {
    return forward(session, &SsAdapterSlots::moveHeadToRampLoadPosition);
}
int32_t tkr7300ss_moveHeadToMediaLoadPosition(uint32_t session) {
    return forward(session, &SsAdapterSlots::moveHeadToMediaLoadPosition);
}
int32_t tkr7300ss_ramploadSupport_Q(uint32_t session, int16_t* supported) {
    return forward(session, &SsAdapterSlots::ramploadSupport_Q, supported);
}
int32_t tkr7300ss_wai(uint32_t session) { return forward(session, &SsAdapterSlots::wai); }
int32_t tkr7300ss_settlingTime(uint32_t session, int32_t kind, double seconds) {
    return forward(session, &SsAdapterSlots::settlingTime, kind, seconds);
}
int32_t tkr7300ss_settlingTime_Q(uint32_t session, int32_t kind, double* seconds) {
    return forward(session, &SsAdapterSlots::settlingTime_Q, kind, seconds);
}
int32_t tkr7300ss_headLoaderSelect(uint32_t session, int32_t loader) {
    return forward(session, &SsAdapterSlots::headLoaderSelect, loader);
}
int32_t tkr7300ss_headLoaderSelect_Q(uint32_t session, int32_t* loader) {
    return forward(session, &SsAdapterSlots::headLoaderSelect_Q, loader);
}
int32_t tkr7300ss_tiltLoadSupport_Q(uint32_t session, int16_t* supported) {
    return forward(session, &SsAdapterSlots::tiltLoadSupport_Q, supported);
}
int32_t tkr7300ss_rampIn(uint32_t session, int16_t in) { return forward(session, &SsAdapterSlots::rampIn, in); }
int32_t tkr7300ss_rampIn_Q(uint32_t session, int16_t* in) { return forward(session, &SsAdapterSlots::rampIn_Q, in); }
int32_t tkr7300ss_sendCommand(uint32_t session, const char* command) {
    return forward(session, &SsAdapterSlots::sendCommand, command);
}
int32_t tkr7300ss_sendQuery(uint32_t session, const char* command, char* reply) {
    return forward(session, &SsAdapterSlots::sendQuery, command, reply);
}
