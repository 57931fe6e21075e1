#include "tkr7300/measure.h"

#include "capi/call.h"
#include "capi/meas/configuration/auto_config.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

namespace {

void autoConfig(CTkr7300Meas& meas, double* referenceTaa, double* referenceWidth) {
    *referenceTaa = *referenceWidth = kNotANumber;
    CAutoConfig job(meas);
    meas.runUnrecorded(job);
    job.results(referenceTaa, referenceWidth);
}

} // namespace

int32_t tkr7300_executionMode(uint32_t session, int16_t mode) {
    return store(session, &Settings::executionMode, rule::zeroOrOne, mode);
}
int32_t tkr7300_executionMode_Q(uint32_t session, int16_t* mode) {
    return recall(session, &Settings::executionMode, mode);
}

int32_t tkr7300_executeState_Q(uint32_t session, int16_t* running) {
    return call({session, kNoLock}, &JobRunner::executeStateQ, running);
}
int32_t tkr7300_wai(uint32_t session, double timeout) { return call({session, kNoLock}, &JobRunner::wai, timeout); }
int32_t tkr7300_abort(uint32_t session) { return call({session, kNoLock}, &JobRunner::abort); }

int32_t tkr7300_lastMeasureState_Q(uint32_t session, int32_t* status) {
    return call(session, &JobRunner::lastMeasureStateQ, status);
}

int32_t tkr7300_measure(uint32_t session, int32_t handle) {
    return call({session, kDriveOn}, &CTkr7300Meas::measure, handle);
}
int32_t tkr7300_releaseSetup(uint32_t session, int32_t handle) {
    return call(session, &CTkr7300Meas::releaseSetup, handle);
}
int32_t tkr7300_releaseSetupAll(uint32_t session) { return call(session, &CTkr7300Meas::releaseSetupAll); }
int32_t tkr7300_printTestHndl(uint32_t session, int32_t fileDescriptor, int32_t handle) {
    return call(session, &CTkr7300Meas::printTestHndl, fileDescriptor, handle);
}

int32_t tkr7300_autoConfig(uint32_t session, double* referenceTaa, double* referenceWidth) {
    return call({session, kDriveOn}, autoConfig, referenceTaa, referenceWidth);
}

int32_t tkr7300_autoConfigEraseBand(uint32_t session, double range, double pitch) {
    return store(session, &Settings::autoConfigEraseBand, rule::eraseBand, {range, pitch});
}
int32_t tkr7300_autoConfigEraseBand_Q(uint32_t session, double* range, double* pitch) {
    return recall(session, &Settings::autoConfigEraseBand, range, pitch);
}
int32_t tkr7300_autoConfigTrackProfile(uint32_t session, double range, int16_t points) {
    return store(session, &Settings::autoConfigTrackProfile, rule::autoConfigTrackProfile, {range, points});
}
int32_t tkr7300_autoConfigTrackProfile_Q(uint32_t session, double* range, int16_t* points) {
    return recall(session, &Settings::autoConfigTrackProfile, range, points);
}

int32_t tkr7300_isolatedPulseReferenceTaaAuto(uint32_t session, int16_t on) {
    return store(session, &Settings::isolatedPulseReferenceTaaAuto, rule::onOrOff, on);
}
int32_t tkr7300_isolatedPulseReferenceTaaAuto_Q(uint32_t session, int16_t* on) {
    return recall(session, &Settings::isolatedPulseReferenceTaaAuto, on);
}
