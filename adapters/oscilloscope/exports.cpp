// The functions of include/tkr7300dso.h. Those that set something up run under their session's lock; the others go
// straight to the maker's driver, so that a device clear or a look at the acquisition never has to wait. A query
// presets its results, which is what they hold when it fails.
#include "tkr7300dso.h"

#include "adapters/oscilloscope/session.h"
#include "platform/handle_table.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

using namespace adapters::dso;
using platform::Failure;
using Session = DsoAdapterSession;

namespace {

constexpr platform::Border kBorder = {.noMemory = kNoMemory, .unexpected = kUnexpected};
constexpr double kSmallestRange = 1e-8, kHighestLevel = 310; // volts

// It is never destroyed, since threads may still be in a call when the process ends.
auto& sessions = *new platform::HandleTable<Session>;

std::shared_ptr<Session> find(uint32_t handle) {
    auto session = sessions.find(handle);
    if (!session) throw Failure{kInvalidSession};
    return session;
}

/// Writes the result's value for a failure, and gives the result.
template <typename T>
T* preset(T* result, std::type_identity_t<T> value = {}) {
    if (result) *result = value;
    return result;
}

template <typename Member, typename... Arguments>
int32_t locked(uint32_t handle, Member member, Arguments... arguments) {
    return kBorder.statusOf([&] {
        const auto session = find(handle);
        platform::requirePointers(kInvalidParameter, arguments...);
        const auto lock = session->take();
        std::invoke(member, *session, arguments...);
    });
}

/// Warnings pass, too.
template <typename Function, typename... Arguments>
int32_t direct(uint32_t handle, Function Driver::*function, Arguments... arguments) {
    return kBorder.statusOf([&] {
        const auto session = find(handle);
        platform::requirePointers(kInvalidParameter, arguments...);
        const Session::DirectCall call(*session);
        return mapDsoStatus((session->driver.*function)(session->driverSession, arguments...));
    });
}

template <typename T>
int32_t limits(T* minimum, T* maximum, std::type_identity_t<T> lowest, std::type_identity_t<T> highest) {
    return kBorder.statusOf(
        [&] { platform::requirePointers(kInvalidParameter, preset(minimum, lowest), preset(maximum, highest)); });
}

} // namespace

// Session, identification and errors
int32_t tkr7300dso_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session) {
    return kBorder.statusOf([&] {
        platform::requirePointers(kInvalidParameter, preset(session), resource);
        auto opened = std::make_shared<Session>(resource, idQuery, reset);
        if (reset != 0 && kBorder.statusOf([&] { opened->applyDsoAcquisitionDefault(); }) != 0)
            throw Failure{kSetUpFailed};
        *session = sessions.add(std::move(opened));
    });
}
int32_t tkr7300dso_close(uint32_t session) {
    return kBorder.statusOf([&] {
        const auto closing = sessions.remove(session);
        if (!closing) throw Failure{kInvalidSession};
        closing->close();
    });
}
int32_t tkr7300dso_reset(uint32_t session) { return locked(session, &Session::reset); }
int32_t tkr7300dso_self_test(uint32_t session, int16_t* result, char* message) {
    return locked(session, &Session::self_test, preset(result, -1), preset(message));
}
int32_t tkr7300dso_error_query(uint32_t session, int32_t* code, char* message) {
    return direct(session, &Driver::tkr2960_error_query, preset(code, -1), preset(message));
}
int32_t tkr7300dso_error_message(uint32_t session, int32_t status, char* message) {
    if (session != 0) return direct(session, &Driver::tkr2960_error_message, status, message);
    return kBorder.statusOf([&] {
        platform::requirePointers(kInvalidParameter, message);
        return mapDsoStatus(Driver().tkr2960_error_message(0, status, message));
    });
}
int32_t tkr7300dso_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision) {
    return direct(session, &Driver::tkr2960_revision_query, preset(driverRevision), preset(instrumentRevision));
}
int32_t tkr7300dso_dcl(uint32_t session) { return direct(session, &Driver::tkr2960_dcl); }
int32_t tkr7300dso_timeOut(uint32_t session, int32_t milliseconds) {
    return direct(session, &Driver::tkr2960_timeOut, milliseconds);
}
int32_t tkr7300dso_timeOut_Q(uint32_t session, int32_t* milliseconds) {
    return direct(session, &Driver::tkr2960_timeOut_Q, preset(milliseconds));
}
int32_t tkr7300dso_opc_Q(uint32_t session, int16_t* complete) {
    return direct(session, &Driver::tkr2960_opc_Q, preset(complete));
}
int32_t tkr7300dso_errorQueryDetect(uint32_t session, uint16_t on) {
    return direct(session, &Driver::tkr2960_errorQueryDetect, on);
}
int32_t tkr7300dso_errorQueryDetect_Q(uint32_t session, uint16_t* on) {
    return direct(session, &Driver::tkr2960_errorQueryDetect_Q, preset(on));
}
int32_t tkr7300dso_set_error_callback(uint32_t session, tkr7300dso_ErrorCallback callback, void* userData) {
    return kBorder.statusOf([&] {
        const auto found = find(session);
        const Session::DirectCall call(*found);
        return mapDsoStatus(found->driver.tkr2960_set_error_callback(found->driverSession, callback, userData));
    });
}

// Acquisition, channels and trigger. The time of an acquisition follows from its clock and its fixed number of points.
int32_t tkr7300dso_acqSetup(uint32_t session, double delay, double sampleClock, double /*acquisitionTime*/) {
    return locked(session, &Session::acqSetup, delay, sampleClock);
}
int32_t tkr7300dso_acqSetup_Q(uint32_t session, double* delay, double* sampleClock, double* acquisitionTime) {
    return locked(session, &Session::acqSetup_Q, preset(delay), preset(sampleClock, kFastestClock),
                  preset(acquisitionTime));
}
int32_t tkr7300dso_chanSetup(uint32_t session, int16_t channel, double range, double offset) {
    return locked(session, &Session::chanSetup, channel, range, offset);
}
int32_t tkr7300dso_chanSetup_Q(uint32_t session, int16_t channel, double* range, double* offset) {
    return locked(session, &Session::chanSetup_Q, channel, preset(range, kSmallestRange), preset(offset));
}
int32_t tkr7300dso_trigSetup(uint32_t session, int16_t source, double level, int16_t slope) {
    return locked(session, &Session::trigSetup, source, level, slope);
}
int32_t tkr7300dso_trigSetup_Q(uint32_t session, int16_t* source, double* level, int16_t* slope) {
    return locked(session, &Session::trigSetup_Q, preset(source, 1), preset(level, -kHighestLevel), preset(slope, 1));
}
int32_t tkr7300dso_dig(uint32_t session, int16_t mode) { return locked(session, &Session::dig, mode); }
int32_t tkr7300dso_wave_Q(uint32_t session, int16_t mode, int32_t count, double* data) {
    if (data) std::fill_n(data, std::max(count, 0), 0.0);
    return locked(session, &Session::wave_Q, mode, count, data);
}
int32_t tkr7300dso_acqPoin(uint32_t session, int32_t /*points*/) {
    return locked(session, &Session::applyDsoAcquisitionDefault);
}
int32_t tkr7300dso_acqPoin_Q(uint32_t session, int32_t* points) {
    return locked(session, &Session::acqPoin_Q, preset(points, 500));
}
int32_t tkr7300dso_sampCloc(uint32_t session, double sampleClock) {
    return locked(session, &Session::sampCloc, sampleClock);
}
int32_t tkr7300dso_sampCloc_Q(uint32_t session, double* sampleClock) {
    return locked(session, &Session::sampCloc_Q, preset(sampleClock, kFastestClock));
}
int32_t tkr7300dso_delayTime(uint32_t session, double seconds) { return locked(session, &Session::delayTime, seconds); }
int32_t tkr7300dso_delayTime_Q(uint32_t session, double* seconds) {
    return locked(session, &Session::delayTime_Q, preset(seconds));
}
int32_t tkr7300dso_acqTime(uint32_t session, double /*seconds*/) {
    return locked(session, [](Session&) {});
}
int32_t tkr7300dso_acqTime_Q(uint32_t session, double* seconds) {
    return locked(session, &Session::acqTime_Q, preset(seconds));
}

// Limits
int32_t tkr7300dso_acqPoinLimit_Q(uint32_t, int32_t* minimum, int32_t* maximum) {
    return limits(minimum, maximum, kPoints, kPoints);
}
int32_t tkr7300dso_sampClocLimit_Q(uint32_t, double* minimum, double* maximum) {
    return limits(minimum, maximum, kSlowestClock, kFastestClock);
}
int32_t tkr7300dso_delayTimeLimit_Q(uint32_t, double* minimum, double* maximum) {
    return limits(minimum, maximum, -10000, 10000);
}
int32_t tkr7300dso_chanRangeLimit_Q(uint32_t, double* minimum, double* maximum) {
    return limits(minimum, maximum, kSmallestRange, 50);
}
int32_t tkr7300dso_chanOffsetLimit_Q(uint32_t, double* minimum, double* maximum) {
    return limits(minimum, maximum, -250, 250);
}
int32_t tkr7300dso_trigLevelLimit_Q(uint32_t, double* minimum, double* maximum) {
    return limits(minimum, maximum, -kHighestLevel, kHighestLevel);
}
int32_t tkr7300dso_timeOutLimit_Q(uint32_t, int32_t* minimum, int32_t* maximum) {
    return limits(minimum, maximum, 0, INT32_MAX);
}
