#include "rigcom.h"

#include "platform/handle_table.h"
#include "platform/recovery.h"
#include "platform/text.h"
#include "tools/rigcom/transfers.h"

#include <mutex>
#include <ranges>
#include <tuple>

namespace rigcom {
namespace {

struct CSerialSession {
    CSerialSession(const char* resource, std::int16_t type) : controller(resource, type) {}
    auto parts() { return std::tie(controller, transfers); }

    CSpinstandCtrl controller;
    Transfers transfers{controller};
};

struct Sessions {
    std::mutex mutex; // guards both, and the session for the length of a call
    platform::HandleTable<CSerialSession> table;
    std::uint32_t current = 0;
};

/// Never destroyed: at the end of the process VISA may have gone before it.
Sessions& sessions() {
    static Sessions& all = *new Sessions;
    return all;
}

template <typename Part, typename... Parameters, typename... Arguments>
Status call(std::uint32_t handle, void (Part::*operation)(Parameters...), Arguments... arguments) {
    return kBorder.statusOf([&] {
        std::lock_guard lock(sessions().mutex);
        const auto session = sessions().table.find(handle);
        if (!session) throw Failure{kInvalidId};
        platform::requirePointers(kInvalidParameter, arguments...);
        (std::get<Part&>(session->parts()).*operation)(arguments...);
    });
}

/// The session is gone also when the controller does not answer its farewell. The caller holds the mutex.
Status closeController(std::uint32_t handle) {
    const auto session = sessions().table.remove(handle);
    return session ? kBorder.statusOf([&] { session->controller.disconnect(); }) : kInvalidId;
}

Status openController(const char* resource, std::uint32_t* handle, std::optional<std::int16_t> type) {
    if (handle) *handle = 0;
    const Status status = kBorder.statusOf([&] {
        platform::requirePointers(kInvalidParameter, resource, handle);
        std::lock_guard lock(sessions().mutex);
        closeController(sessions().current);
        const auto session = std::make_shared<CSerialSession>(resource, type ? *type : detectType(resource));
        CSpinstandCtrl& controller = session->controller;
        if (type)
            platform::undoingOnFailure([&] { controller.spinstandType(*type); }, [&] { controller.disconnect(); });
        *handle = sessions().current = sessions().table.add(session);
    });
    return status == spinstand::kResourceNotFound ? kCannotOpenPort : status;
}

Status errorMessage(Status status, char* message) {
    if (!message) return kInvalidParameter;
    if ((status >> 16 & 0x7FFF) == 0x3FFF) { // one of VISA's
        viStatusDesc(VI_NULL, status, message);
        return 0;
    }
    auto text = platform::lookUp(kStatusTexts, status);
    if (!text) text = platform::lookUp(spinstand::kStatusTexts | std::views::reverse, status);
    platform::copyText(message, kTextSize, text.value_or("Unknown error"));
    return 0;
}

} // namespace
} // namespace rigcom

using namespace rigcom;

int32_t rigcomSerialOpen(const char* resource, uint32_t* session) { return openController(resource, session, {}); }
int32_t rigcomSerialOpenSetType(const char* resource, uint32_t* session, int16_t type) {
    return openController(resource, session, type);
}
int32_t rigcomSerialClose(uint32_t session) {
    std::lock_guard lock(sessions().mutex);
    return closeController(session);
}

int32_t rigcomProgramFilePath(uint32_t session, const char* directory) {
    return call(session, &Transfers::programFilePath, directory);
}
int32_t rigcomProgramFilePath_Q(uint32_t session, char* directory) {
    return call(session, &Transfers::programFilePath_Q, directory);
}
int32_t rigcomBackupData(uint32_t session, const char* file) { return call(session, &Transfers::backupData, file); }
int32_t rigcomRestoreData(uint32_t session, const char* file) { return call(session, &Transfers::restoreData, file); }
int32_t rigcomVerifyData(uint32_t session, const char* file) { return call(session, &Transfers::verifyData, file); }
int32_t rigcomUploadPrograms(uint32_t session) { return call(session, &Transfers::uploadPrograms); }
int32_t rigcomDownloadPrograms(uint32_t session) { return call(session, &Transfers::downloadPrograms); }
int32_t rigcomVerifyPrograms(uint32_t session) { return call(session, &Transfers::verifyPrograms); }
int32_t rigcomUploadProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion) {
    return call(session, &Transfers::uploadProgramEx, number, file, isMotion);
}
int32_t rigcomDownloadProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion) {
    return call(session, &Transfers::downloadProgramEx, number, file, isMotion);
}
int32_t rigcomVerifyProgramEx(uint32_t session, int16_t number, const char* file, int16_t isMotion) {
    return call(session, &Transfers::verifyProgramEx, number, file, isMotion);
}

int32_t rigcomDACBias(uint32_t session, int16_t axis, int16_t phase, double value) {
    return call(session, &CSpinstandCtrl::dacBias, axis, phase, value);
}
int32_t rigcomDACBias_Q(uint32_t session, int16_t axis, int16_t phase, double* value) {
    return call(session, &CSpinstandCtrl::dacBias_Q, axis, phase, value);
}
int32_t rigcomChkDACBias(uint32_t session, int16_t axis, int16_t phase, int16_t direction) {
    return call(session, &CSpinstandCtrl::chkDacBias, axis, phase, direction);
}
int32_t rigcomSaveDACBias(uint32_t session) { return call(session, &CSpinstandCtrl::saveDacBias); }
int32_t rigcomPhaseOffsetBalance(uint32_t session) { return call(session, &CSpinstandCtrl::phaseOffsetBalance); }
int32_t rigcomPhaseOffsetBalanceReset(uint32_t session) { return call(session, &CSpinstandCtrl::pmacReset); }
int32_t rigcomClampSize(uint32_t session, double metres) { return call(session, &CSpinstandCtrl::clampSize, metres); }
int32_t rigcomClampSize_Q(uint32_t session, double* metres) {
    return call(session, &CSpinstandCtrl::clampSize_Q, metres);
}
int32_t rigcomSpinstandType(uint32_t session, int16_t type) {
    return call(session, &CSpinstandCtrl::spinstandType, type);
}
int32_t rigcomSpinstandType_Q(uint32_t session, int16_t* type) {
    return call(session, &CSpinstandCtrl::spinstandType_Q, type);
}

int32_t rigcomStageLockStatus(uint32_t session, int16_t lock, int16_t axis) {
    return call(session, &CSpinstandCtrl::stageLockStatus, lock, axis);
}
int32_t rigcomStageLockStatus_Q(uint32_t session, int16_t* locked, int16_t axis) {
    return call(session, &CSpinstandCtrl::stageLockStatus_Q, locked, axis);
}
int32_t rigcomHeadLoadStatus(uint32_t session, int16_t load) {
    return call(session, &CSpinstandCtrl::headLoadStatus, load);
}
int32_t rigcomHeadLoadStatus_Q(uint32_t session, int16_t* loaded) {
    return call(session, &CSpinstandCtrl::headLoadStatus_Q, loaded);
}
int32_t rigcomClampStatus(uint32_t session, int16_t clamp) {
    return call(session, &CSpinstandCtrl::clampStatus, clamp);
}
int32_t rigcomClampStatus_Q(uint32_t session, int16_t* clamped) {
    return call(session, &CSpinstandCtrl::clampStatus_Q, clamped);
}
int32_t rigcomSpindleStatus(uint32_t session, int16_t direction, int32_t rpm, int16_t on) {
    return call(session, &CSpinstandCtrl::spindleStatus, direction, rpm, on);
}
int32_t rigcomSpindleStatus_Q(uint32_t session, int16_t* direction, int32_t* velocity, int16_t* running) {
    return call(session, &CSpinstandCtrl::spindleStatus_Q, direction, velocity, running);
}
int32_t rigcomHomingStart(uint32_t session, int16_t axis) { return call(session, &CSpinstandCtrl::homingStart, axis); }
int32_t rigcomStageFreefloat(uint32_t session, int16_t axis) {
    return call(session, &CSpinstandCtrl::stageFreefloat, axis);
}

int32_t rigcomPmacAllReset(uint32_t session) { return call(session, &CSpinstandCtrl::pmacAllReset); }
int32_t rigcomPmacReset(uint32_t session) { return call(session, &CSpinstandCtrl::pmacReset); }
int32_t rigcomCounter(uint32_t session, int32_t counts, int16_t axis) {
    return call(session, &CSpinstandCtrl::counter, counts, axis);
}
int32_t rigcomCounter_Q(uint32_t session, int32_t* counts, int16_t axis) {
    return call(session, &CSpinstandCtrl::counter_Q, counts, axis);
}
int32_t rigcomSpindleAvgVel_Q(uint32_t session, int32_t* velocity) {
    return call(session, &CSpinstandCtrl::spindleAvgVel_Q, velocity);
}

int32_t rigcomSave(uint32_t session) { return call(session, &CSpinstandCtrl::save); }
int32_t rigcomSendCommand(uint32_t session, const char* command) {
    return call(session, &CSpinstandCtrl::sendCommand, command);
}
int32_t rigcomQueryCommand(uint32_t session, const char* command, char* reply) {
    return call(session, &CSpinstandCtrl::queryCommand, command, reply);
}
int32_t rigcomErrorMessage(uint32_t, int32_t status, char* message) { return errorMessage(status, message); }
