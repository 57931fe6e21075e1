#include "adapters/oscilloscope/session.h"

#include "platform/clock.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace adapters::dso {

using platform::Failure;

namespace {

constexpr double dsoClockSteps[] = {10,    25,  50,  100,   250, 500, 1e3,   2.5e3, 5e3, 1e4,   2.5e4, 5e4, 1e5,
                                    2.5e5, 5e5, 1e6, 2.5e6, 5e6, 1e7, 2.5e7, 5e7,   1e8, 2.5e8, 5e8,   1e9};
constexpr double kSamplesOfTimeValue = 500;
constexpr std::int32_t kSelfTestMilliseconds = 60000;
constexpr auto kPauseAfterDigitize = std::chrono::seconds(1);

void check(Status status) {
    if (status < 0) throw Failure{mapDsoStatus(status)};
}

double lookupDsoClock(double clock) {
    const auto step = std::ranges::find_if(dsoClockSteps, [clock](double candidate) { return candidate >= clock; });
    return step == std::end(dsoClockSteps) ? kFastestClock : *step;
}

std::int16_t channelOf(std::int16_t channel) { return channel == 1 ? 1 : 2; }

std::uint32_t open(const Driver& driver, const char* resource, std::uint16_t idQuery, std::uint16_t reset) {
    std::uint32_t session = 0;
    check(driver.tkr2960_init(resource, idQuery, reset, &session));
    return session;
}

} // namespace

DsoAdapterSession::DsoAdapterSession(const char* resource, std::uint16_t idQuery, std::uint16_t reset)
    : driverSession(open(driver, resource, idQuery, reset)) {}

DsoAdapterSession::DirectCall::DirectCall(DsoAdapterSession& session) : session_(session) {
    std::lock_guard lock(session_.callersMutex_);
    if (session_.isClosing_) throw Failure{kInvalidSession};
    session_.directCallers_.insert(std::this_thread::get_id());
}

DsoAdapterSession::DirectCall::~DirectCall() {
    std::lock_guard lock(session_.callersMutex_);
    session_.directCallers_.erase(session_.directCallers_.find(std::this_thread::get_id()));
    session_.callerLeft_.notify_all();
}

/// The driver's error call-back may close the session, so the calls of this thread are not waited for.
void DsoAdapterSession::close() {
    {
        std::unique_lock lock(callersMutex_);
        isClosing_ = true;
        callerLeft_.wait(lock,
                         [this] { return directCallers_.count(std::this_thread::get_id()) == directCallers_.size(); });
    }
    std::lock_guard lock(lock_);
    if (!std::exchange(isClosed_, true)) driver.tkr2960_close(driverSession);
}

std::unique_lock<std::recursive_mutex> DsoAdapterSession::take() {
    std::unique_lock lock(lock_);
    if (isClosed_) throw Failure{kInvalidSession};
    return lock;
}

void DsoAdapterSession::reset() {
    check(driver.tkr2960_reset(driverSession));
    applyDsoAcquisitionDefault();
}

void DsoAdapterSession::self_test(std::int16_t* result, char* message) {
    std::int32_t before = 0;
    check(driver.tkr2960_timeOut_Q(driverSession, &before));
    Status test = driver.tkr2960_timeOut(driverSession, kSelfTestMilliseconds);
    if (test >= 0) test = driver.tkr2960_self_test(driverSession, result, message);
    const Status restoring = driver.tkr2960_timeOut(driverSession, before);
    check(test);
    check(restoring);
}

void DsoAdapterSession::applyDsoAcquisitionDefault() {
    constexpr std::int16_t type = 2, percent = 100, passes = 1;
    check(driver.tkr2960_acquire(driverSession, type, percent, passes, kPoints));
}

// Time base

DsoAdapterSession::Timebase DsoAdapterSession::timebase() {
    Timebase now;
    check(driver.tkr2960_timebase_Q(driverSession, &now.time, &now.mode, &now.delay, &now.reference, &now.sampling));
    return now;
}

void DsoAdapterSession::setTimebase(const Timebase& next) {
    check(driver.tkr2960_timebase(driverSession, next.time, next.mode, next.delay, next.reference, next.sampling));
}

void DsoAdapterSession::acqSetup(double delay, double sampleClock) {
    applyDsoAcquisitionDefault();
    setTimebase({.time = kSamplesOfTimeValue / lookupDsoClock(sampleClock), .delay = delay});
}

void DsoAdapterSession::acqSetup_Q(double* delay, double* sampleClock, double* acquisitionTime) {
    const Timebase now = timebase();
    *delay = now.delay;
    std::int32_t points = 0;
    acqPoin_Q(&points);
    if (now.time == 0) return;
    *sampleClock = kSamplesOfTimeValue / now.time;
    *acquisitionTime = points / *sampleClock;
}

void DsoAdapterSession::acqPoin_Q(std::int32_t* points) {
    std::int16_t type = 0, percent = 0;
    std::int32_t passes = 0;
    check(driver.tkr2960_acquire_Q(driverSession, &type, &percent, &passes, points));
}

void DsoAdapterSession::acqTime_Q(double* seconds) {
    double delay = 0, sampleClock = 0;
    acqSetup_Q(&delay, &sampleClock, seconds);
}

void DsoAdapterSession::sampCloc(double sampleClock) {
    setTimebase({.time = kSamplesOfTimeValue / lookupDsoClock(sampleClock), .delay = timebase().delay});
}

void DsoAdapterSession::sampCloc_Q(double* sampleClock) {
    if (const double time = timebase().time; time != 0) *sampleClock = kSamplesOfTimeValue / time;
}

void DsoAdapterSession::delayTime(double seconds) {
    Timebase next = timebase();
    next.delay = seconds;
    setTimebase(next);
}

void DsoAdapterSession::delayTime_Q(double* seconds) { *seconds = timebase().delay; }

// Channels and trigger

void DsoAdapterSession::chanSetup(std::int16_t channel, double range, double offset) {
    constexpr std::int16_t coupling = 2, filter = 0;
    constexpr double probe = 1;
    check(driver.tkr2960_channel(driverSession, channelOf(channel), range, offset, coupling, probe, filter));
}

void DsoAdapterSession::chanSetup_Q(std::int16_t channel, double* range, double* offset) {
    std::int16_t coupling = 0, filter = 0;
    double probe = 0;
    check(driver.tkr2960_channel_Q(driverSession, channelOf(channel), range, offset, &coupling, &probe, &filter));
}

void DsoAdapterSession::trigSetup(std::int16_t source, double level, std::int16_t slope) {
    if (source != 1 && source != 2) throw Failure{kInvalidParameter};
    check(driver.tkr2960_triggerEdge(driverSession, source, level, slope != 0));
}

void DsoAdapterSession::trigSetup_Q(std::int16_t* source, double* level, std::int16_t* slope) {
    std::int16_t mode = 0, channel = 0, rising = *slope, coupling = 0, noiseReject = 0, holdOffMode = 0;
    double level1 = 0, level2 = 0, externalLevel = 0, holdOff = 0;
    check(driver.tkr2960_trigger_Q(driverSession, &mode, &channel, &level1, &level2, &externalLevel, &rising, &coupling,
                                   &noiseReject, &holdOffMode, &holdOff));
    *slope = rising != 0;
    if (channel != 1 && channel != 2) return;
    *source = channel;
    *level = channel == 1 ? level1 : level2;
}

// Waveforms

/// The pause lets the instrument get ready for its trigger.
void DsoAdapterSession::dig(std::int16_t mode) {
    check(driver.tkr2960_digitize(driverSession, mode == 1, mode != 1));
    platform::sleepFor(kPauseAfterDigitize);
}

void DsoAdapterSession::wave_Q(std::int16_t mode, std::int32_t count, double* data) {
    constexpr std::int16_t lastSource = 6;
    check(driver.tkr2960_wave_Q(driverSession, 1 <= mode && mode < lastSource ? mode : lastSource, count, data));
}

} // namespace adapters::dso
