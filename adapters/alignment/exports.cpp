// The functions of include/vmxt7300align.h. None takes a lock on the session, so that a wait or an abort never stands
// in the way of a query.
#include "vmxt7300align.h"

#include "adapters/alignment/session.h"
#include "platform/clock.h"
#include "platform/handle_table.h"
#include "platform/ordinals.h"
#include "tkr7300.h"

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <string_view>
#include <tuple>
#include <vector>

using namespace adapters::align;
using Session = CAlignSession;

namespace {

constexpr Status kFirstSpinstandStatus = platform::status(0xBFFC0D31),
                 kLastSpinstandStatus = platform::status(0xBFFC0DB5);

constexpr std::chrono::seconds kLongestReturn{10}; // of other threads' calls when a session closes

// It is never destroyed, since a worker may still run when the process ends.
auto& sessions = *new platform::HandleTable<Session>;
std::mutex initMutex;        // one init at a time; guards the variable below
uint32_t currentSession = 0; // the last one opened, perhaps closed since

/// The work is a member of the session, or a function whose first parameter is the session.
template <typename Work, typename... Arguments>
int32_t call(uint32_t handle, Work work, Arguments... arguments) {
    const auto session = sessions.find(handle);
    if (!session) return tkr7300_ERROR_INV_ID;
    const Status status = kBorder.statusOf([&] {
        platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, arguments...);
        std::invoke(work, *session, arguments...);
    });
    if (status != 0) kBorder.statusOf([&] { session->queueError(status); });
    return status;
}

template <typename Value, typename Query>
int32_t ask(uint32_t handle, Value* value, Query query) {
    return call(
        handle, [&](Session& session, Value*) { *value = std::invoke(query, session); }, value);
}

template <typename Function, typename... Arguments>
int32_t driver(uint32_t handle, Function function, Arguments... arguments) {
    return call(
        handle, [&](Session& session, auto...) { session.spinstand.call(function, arguments...); }, arguments...);
}

template <typename Query, typename... Outputs>
int32_t result(uint32_t handle, Query query, Outputs... outputs) {
    return call(
        handle, [&](Session& session, auto...) { (session.tuning.results().*query)(outputs...); }, outputs...);
}

/// The instruments close with the last call that holds the session, so those that wait for the worker must come back
/// first: the caller may open the same ones next.
void closeSession(uint32_t handle) {
    const auto closing = sessions.remove(handle);
    if (!closing) return;
    closing->tuning.worker().stop();
    std::ignore = platform::pollUntil(kLongestReturn, [&] { return closing.use_count() == 1; });
}

uint32_t open(std::span<const char* const> resources) {
    const char* serial = resources.front();
    std::vector<const char*> instruments;
    for (const char* resource : resources) {
        platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, resource);
        if (std::string_view(resource).find("ASRL") != std::string_view::npos)
            serial = resource;
        else
            instruments.push_back(resource);
    }
    if (instruments.size() > tkr7300_MAX_RESOURCES) throw Failure{tkr7300_ERROR_INV_PARAMETER};

    const std::lock_guard lock(initMutex);
    closeSession(currentSession);
    return currentSession = sessions.add(std::make_shared<Session>(instruments, serial));
}

} // namespace

// Session
int32_t vmxt7300align_init(int16_t count, const char* const* resources, uint32_t* session) {
    if (session) *session = 0;
    if (count < 1 || !resources || !session) return tkr7300_ERROR_INV_PARAMETER;
    return kBorder.statusOf([&] { *session = open({resources, static_cast<std::size_t>(count)}); });
}
int32_t vmxt7300align_close(uint32_t session) {
    closeSession(session);
    return 0;
}
int32_t vmxt7300align_error_message(uint32_t, int32_t status, char* message) {
    const bool isSpinstands = kFirstSpinstandStatus <= status && status <= kLastSpinstandStatus;
    return (isSpinstands ? tkr7840_error_message : tkr7300_error_message)(0, status, message);
}
int32_t vmxt7300align_reset(uint32_t session) { return call(session, &Session::reset); }
int32_t vmxt7300align_instrSession_Q(uint32_t session, uint32_t* testSystem) {
    return ask(session, testSystem, [](Session& it) { return it.testSystem.session(); });
}

// Drive and spinstand
int32_t vmxt7300align_driveState(uint32_t session, int16_t on) { return call(session, &Session::setDriveState, on); }
int32_t vmxt7300align_driveState_Q(uint32_t session, int16_t* on) { return ask(session, on, &Session::driveStateQ); }
int32_t vmxt7300align_hgaFace_Q(uint32_t session, int16_t* face) { return ask(session, face, &Session::hgaFace); }
int32_t vmxt7300align_spinstandType_Q(uint32_t session, int16_t* type) {
    return driver(session, tkr7840_spinstandType_Q, type);
}
int32_t vmxt7300align_spindleRPM(uint32_t session, double rpm) { return call(session, &Session::spindleRPM, rpm); }
int32_t vmxt7300align_spindleRPM_Q(uint32_t session, double* rpm) { return driver(session, tkr7840_TargetRPM_Q, rpm); }
int32_t vmxt7300align_spindleRPMRange_Q(uint32_t session, double* minimum, double* maximum) {
    return driver(session, tkr7840_RPMRange_Q, minimum, maximum);
}
int32_t vmxt7300align_radiusSkew(uint32_t session, double radius, double skew) {
    return call(session, &Session::radiusSkew, radius, skew);
}
int32_t vmxt7300align_radiusSkew_Q(uint32_t session, double* radius, double* skew) {
    return driver(session, tkr7840_seekPosition_Q, radius, skew);
}
int32_t vmxt7300align_homePosition(uint32_t session) { return call(session, &Session::homePosition); }
int32_t vmxt7300align_calData(uint32_t session, double x, double y) { return driver(session, tkr7840_calData, x, y); }
int32_t vmxt7300align_calData_Q(uint32_t session, double* x, double* y) {
    return driver(session, tkr7840_calData_Q, x, y);
}
int32_t vmxt7300align_storeData(uint32_t session) { return driver(session, tkr7840_storeCalData); }
int32_t vmxt7300align_hgaCassette(uint32_t session, const char* name) {
    return driver(session, tkr7840_hgaCassette, name);
}
int32_t vmxt7300align_hgaCassette_Q(uint32_t session, char* name) {
    return driver(session, tkr7840_hgaCassette_Q, name);
}
int32_t vmxt7300align_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                                   double dimension4, double dimension5) {
    return driver(session, tkr7840_hgaDimension, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t vmxt7300align_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                     double* dimension4, double* dimension5) {
    return driver(session, tkr7840_hgaDimension_Q, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t vmxt7300align_hgaCassetteDimension(uint32_t session, double x, double y, int16_t count, const double* formX,
                                           const double* formY) {
    return call(session, &Session::hgaCassetteDimension, x, y, count, formX, formY);
}
int32_t vmxt7300align_hgaCassetteDimension_Q(uint32_t session, double* x, double* y, int16_t* count, double* formX,
                                             double* formY) {
    const int32_t status = driver(session, tkr7840_hgaCassetteOffset_Q, x, y);
    return status != 0 ? status : driver(session, tkr7840_hgaCassetteForm_Q, count, formX, formY);
}
int32_t vmxt7300align_stageJog(uint32_t session, double distance, int16_t direction) {
    return call(session, &Session::stageJog, distance, direction);
}
int32_t vmxt7300align_stageCounter(uint32_t session, double x, double y) {
    return call(session, &Session::moveStageTo, x, y);
}
int32_t vmxt7300align_stageCounter_Q(uint32_t session, double* x, double* y) {
    return call(session, &Session::stageCounters, x, y);
}

// Tuning
int32_t vmxt7300align_assumRadius(uint32_t session, double radius) {
    return call(session, &Session::assumRadius, radius);
}
int32_t vmxt7300align_assumRadius_Q(uint32_t session, double* radius) {
    return ask(session, radius, &Session::assumedRadius);
}
int32_t vmxt7300align_preProcess(uint32_t session) { return call(session, &Session::preProcess); }
int32_t vmxt7300align_postProcess(uint32_t session) {
    return call(session, [](Session& it) { it.tuning.postProcess(); });
}
int32_t vmxt7300align_tuneStart(uint32_t session, int16_t mode) { return call(session, &Session::tuneStart, mode); }
int32_t vmxt7300align_wai(uint32_t session, int32_t milliseconds) {
    return call(session, [=](Session& it) { it.tuning.worker().waitWorker(milliseconds); });
}
int32_t vmxt7300align_abort(uint32_t session) {
    return call(session, [](Session& it) { it.tuning.worker().abortWorker(); });
}
int32_t vmxt7300align_sequenceStatus_Q(uint32_t session, int32_t* status) {
    return ask(session, status, [](Session& it) { return it.tuning.worker().sequenceStatus(); });
}
int32_t vmxt7300align_trackProfileData_Q(uint32_t session, int16_t* valid, double* amplitudes) {
    return result(session, &Results::trackProfileData_Q, valid, amplitudes);
}
int32_t vmxt7300align_peakDetect_Q(uint32_t session, int16_t* found, double* offset, double* level) {
    return result(session, &Results::peakDetect_Q, found, offset, level);
}
int32_t vmxt7300align_estimatePos_Q(uint32_t session, double* x, double* y) {
    return result(session, &Results::estimatePos_Q, x, y);
}
int32_t vmxt7300align_readWriteGap_Q(uint32_t session, double* offset, double* gap) {
    return result(session, &Results::readWriteGap_Q, offset, gap);
}

K7300_EXPORT_ORDINALS(
    {1, "vmxt7300align_init"}, {2, "vmxt7300align_close"}, {3, "vmxt7300align_reset"},
    {4, "vmxt7300align_instrSession_Q"}, {5, "vmxt7300align_driveState"}, {6, "vmxt7300align_driveState_Q"},
    {7, "vmxt7300align_spinstandType_Q"}, {8, "vmxt7300align_spindleRPM"}, {9, "vmxt7300align_spindleRPM_Q"},
    {10, "vmxt7300align_spindleRPMRange_Q"}, {11, "vmxt7300align_radiusSkew"}, {12, "vmxt7300align_radiusSkew_Q"},
    {13, "vmxt7300align_stageJog"}, {14, "vmxt7300align_homePosition"}, {15, "vmxt7300align_calData_Q"},
    {16, "vmxt7300align_storeData"}, {17, "vmxt7300align_hgaCassette"}, {18, "vmxt7300align_hgaCassette_Q"},
    {19, "vmxt7300align_hgaDimension"}, {20, "vmxt7300align_hgaDimension_Q"},
    {21, "vmxt7300align_hgaCassetteDimension"}, {22, "vmxt7300align_hgaCassetteDimension_Q"},
    {23, "vmxt7300align_preProcess"}, {24, "vmxt7300align_postProcess"}, {25, "vmxt7300align_tuneStart"},
    {26, "vmxt7300align_trackProfileData_Q"}, {27, "vmxt7300align_readWriteGap_Q"},
    {28, "vmxt7300align_sequenceStatus_Q"}, {29, "vmxt7300align_abort"}, {30, "vmxt7300align_wai"},
    {31, "vmxt7300align_error_message"}, {32, "vmxt7300align_stageCounter"}, {33, "vmxt7300align_stageCounter_Q"},
    {34, "vmxt7300align_assumRadius"}, {35, "vmxt7300align_assumRadius_Q"}, {36, "vmxt7300align_calData"},
    {37, "vmxt7300align_peakDetect_Q"}, {38, "vmxt7300align_estimatePos_Q"}, {39, "vmxt7300align_hgaFace_Q"})
