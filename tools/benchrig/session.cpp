#include "tools/benchrig/session.h"

#include "tools/rigcom/families.h"
#include "tools/rigcom/statuses.h"

#include <cstdlib>

namespace benchrig {

Family familyOf(std::int16_t type) {
    const rigcom::SpinstandType* known = rigcom::typeOf(type);
    if (!known) return Family::none;
    return known->family == &rigcom::kFamilyA ? Family::a : Family::f;
}

bool Session::openSerial(std::optional<std::int16_t> type) {
    constexpr int kPorts = 4;
    for (int port = 1; port <= kPorts && !isAborted_; ++port) {
        const std::string resource = "ASRL" + std::to_string(port) + "::INSTR";
        const std::int32_t status =
            type ? rigcom_.call(&Rigcom::rigcomSerialOpenSetType, resource.c_str(), &handle_, *type)
                 : rigcom_.call(&Rigcom::rigcomSerialOpen, resource.c_str(), &handle_);
        if (status == rigcom::kUnknownType) return false;
        if (reportError(status)) break;
    }
    return true;
}

void Session::closeSerial() {
    if (handle_ == 0) return;
    if (!maySpindleTurn_ || stopDisk()) rigcom_.call(&Rigcom::rigcomSerialClose, handle_);
    handle_ = 0;
}

bool Session::stopDisk() {
    const auto retrying = [this](auto function, auto... arguments) {
        const std::int32_t status = rigcom_.call(function, handle_, arguments...);
        return status == 0 ? status : rigcom_.call(function, handle_, arguments...);
    };
    if (retrying(&Rigcom::rigcomHeadLoadStatus, 0) == spinstand::kCommunication) return false; // the line is dead
    // Also under a head that can't be lifted: a loose disk would be the greater harm.
    return retrying(&Rigcom::rigcomSpindleStatus, 0, 0, 0) == 0;
}

bool Session::restoreData(const std::string& file) {
    constexpr const char* kPassedOver =
        "\n\nThe controller has refused a line. If that was a read-only variable, all others "
        "are restored and saved. Make a new backup and compare it with the file.";
    if (isAborted_) return false;
    const std::int32_t status = rigcom_.call(&Rigcom::rigcomRestoreData, handle_, file.c_str());
    return reportError(status, status == spinstand::kInvalidAnswer ? kPassedOver : "");
}

std::optional<double> Session::getDacBias(Bias of) {
    double value = 0;
    return call(&Rigcom::rigcomDACBias_Q, of.axis, of.phase, &value) ? std::optional(value) : std::nullopt;
}

bool Session::setSpindle(std::int32_t rpm) {
    if (rpm != 0) maySpindleTurn_ = true;
    if (!call(&Rigcom::rigcomSpindleStatus, rpm < 0, std::abs(rpm), rpm != 0)) return false;
    maySpindleTurn_ = rpm != 0;
    return true;
}

void Session::checkSpindle() {
    std::int16_t direction = 0, turns = 0;
    std::int32_t velocity = 0;
    if (!call(&Rigcom::rigcomSpindleStatus_Q, &direction, &velocity, &turns) || turns) maySpindleTurn_ = true;
}

std::optional<std::string> Session::queryCommand(const std::string& command) {
    char reply[256] = "";
    return call(&Rigcom::rigcomQueryCommand, command.c_str(), reply) ? std::optional<std::string>(reply) : std::nullopt;
}

bool Session::reportError(std::int32_t status, const char* advice) {
    if (status == 0) return true;
    isAborted_ = report_(status, rigcom_.textOf(&Rigcom::rigcomErrorMessage, handle_, status) + advice);
    if (isAborted_) closeSerial();
    return false;
}

} // namespace benchrig
