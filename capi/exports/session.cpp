#include "tkr7300/session.h"

#include "capi/call.h"
#include "capi/session_table.h"
#include "platform/text.h"

using namespace capi;

namespace {

void errorMessage(int32_t status, char* message) {
    platform::requirePointers(tkr7300_ERROR_INV_PARAMETER, message);
    char text[tkr7300_TEXT_SIZE];
    CTestErrorInfo::qryTestErrorMsg(status, text);
    platform::copyText(message, tkr7300_TEXT_SIZE, text);
}

} // namespace

int32_t tkr7300_init(int16_t count, const char* const* resources, int32_t* statuses, uint32_t* session) {
    return kBorder.statusOf([&] { openSession(count, resources, statuses, session); });
}

int32_t tkr7300_close(uint32_t session, int32_t* statuses) {
    return kBorder.statusOf([&] { closeSession(session, statuses); });
}

int32_t tkr7300opt_checkId(uint32_t session) { return findSession(session) ? 0 : tkr7300_ERROR_INV_ID; }
ITkr7300App* tkr7300opt_app(uint32_t session) {
    const auto app = findSession(session);
    return app ? &app->userMeasurements() : nullptr;
}

int32_t tkr7300_reset(uint32_t session, int32_t* statuses) {
    return call(session, [&](CTkr7300App& app) { app.reset(statuses); });
}
int32_t tkr7300_self_test(uint32_t session, int16_t* results, char** messages, int32_t* statuses) {
    return call({session, kDriveOff}, [&](CTkr7300App& app) { app.selfTest(results, messages, statuses); });
}

int32_t tkr7300_error_query(uint32_t session, int32_t* code, char* message) {
    // By the time a call-back reads its error, the program may have started its next job.
    return call({session, CErrorList::isInsideCallback() ? kNoLock : Guards{}}, &CErrorList::pop, code, message);
}
int32_t tkr7300_error_message(uint32_t, int32_t status, char* message) {
    return kBorder.statusOf([&] { errorMessage(status, message); });
}

int32_t tkr7300_set_error_callback(uint32_t session, tkr7300_ErrorCallback callback, void* userData) {
    return call(session, [&](CErrorList& errors) { errors.setCallback(session, callback, userData); });
}

int32_t tkr7300_driveCheckMode(uint32_t session, int16_t on, double interval) {
    return call(session, &DriveCheck::mode, on, interval);
}
int32_t tkr7300_driveCheckMode_Q(uint32_t session, int16_t* on, double* interval) {
    return call({session, kNoLock}, &DriveCheck::modeQ, on, interval);
}

int32_t tkr7300_revision_query(uint32_t session, char* revision) {
    return call(session, &Core::revision_query, revision);
}
int32_t tkr7300_idn_Q(uint32_t session, char* revision, char* serialNumber) {
    return call(session, &Core::idnQ, revision, serialNumber);
}
int32_t tkr7300_subIdn_Q(uint32_t session, char** models, char** firmwareRevisions, char** serialNumbers) {
    return call(session, [&](CTkr7300App& app) { app.subIdnQ(models, firmwareRevisions, serialNumbers); });
}

int32_t tkr7300_instrRevision_Q(uint32_t session, int16_t module, char* driverRevision, char* firmwareRevision) {
    return call(session, &Core::instrRevisionQ, module, driverRevision, firmwareRevision);
}
int32_t tkr7300_instrSession_Q(uint32_t session, int16_t module, uint32_t* visaSession) {
    return call(session, &Core::instrSessionQ, module, visaSession);
}
int32_t tkr7300_subModuleIdn_Q(uint32_t session, int16_t subModule, char* text1, char* text2, char* text3) {
    return call(session, &Core::subModuleIdnQ, subModule, text1, text2, text3);
}

int32_t tkr7300_moduleInit(uint32_t session, int16_t module) { return call(session, &CTkr7300App::moduleInit, module); }
int32_t tkr7300_moduleDebug(uint32_t session, int16_t module, uint32_t flags) {
    return call(session, &Core::moduleDebug, module, flags);
}
