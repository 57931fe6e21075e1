#include "modules/common/visa_session.h"

#include "platform/failure.h"
#include "platform/visa/owned.h"

#include <cstdlib>
#include <cstring>

namespace modules {

namespace {

using platform::visa::check;

/// The 1 of "VXI1::5::INSTR"; a name without that number means 0.
int crateOf(const std::string& resource) {
    return std::atoi(resource.c_str() + std::strcspn(resource.c_str(), "0123456789:"));
}

} // namespace

CVisa::CVisa(const std::string& resource) : crate_(crateOf(resource)) {
    check(::viOpenDefaultRM(&manager_));
    if (ViStatus status = ::viOpen(manager_, resource.c_str(), VI_NULL, VI_NULL, &session_); status < VI_SUCCESS) {
        ::viClose(manager_);
        throw platform::Failure{status};
    }
}

CVisa::~CVisa() {
    ::viClose(session_);
    ::viClose(manager_);
}

std::uint16_t CVisa::viIn16(std::uint16_t space, std::uint64_t offset) const {
    std::uint16_t value = 0;
    check(::viIn16(session_, space, offset, &value));
    return value;
}

void CVisa::viOut16(std::uint16_t space, std::uint64_t offset, std::uint16_t value) const {
    check(::viOut16(session_, space, offset, value));
}

void CVisa::viMoveIn32(std::uint16_t space, std::uint64_t offset, std::span<std::uint32_t> words) const {
    if (!words.empty()) check(::viMoveIn32(session_, space, offset, static_cast<ViUInt32>(words.size()), words.data()));
}

void CVisa::viMoveOut32(std::uint16_t space, std::uint64_t offset, std::span<const std::uint32_t> words) const {
    if (!words.empty())
        check(::viMoveOut32(session_, space, offset, static_cast<ViUInt32>(words.size()), words.data()));
}

std::uint16_t CVisa::viGetAttribute(ViAttr attribute) const {
    std::uint16_t value = 0;
    check(::viGetAttribute(session_, attribute, &value));
    return value;
}

CEvent::CEvent(const std::string& resource, Handler handler)
    : visa_(resource), address_(visa_.viGetAttribute(VI_ATTR_VXI_LA)), handler_(std::move(handler)) {
    check(::viInstallHandler(visa_.getVi(), VI_EVENT_VXI_SIGP, &CEvent::onSignal, this));
    if (ViStatus status = ::viEnableEvent(visa_.getVi(), VI_EVENT_VXI_SIGP, VI_HNDLR, VI_NULL); status < VI_SUCCESS) {
        ::viUninstallHandler(visa_.getVi(), VI_EVENT_VXI_SIGP, &CEvent::onSignal, this);
        throw platform::Failure{status};
    }
}

CEvent::~CEvent() {
    ::viDisableEvent(visa_.getVi(), VI_EVENT_VXI_SIGP, VI_HNDLR);
    ::viUninstallHandler(visa_.getVi(), VI_EVENT_VXI_SIGP, &CEvent::onSignal, this);
}

ViStatus CEvent::onSignal(ViSession, ViEventType type, ViEvent context, ViAddr self) {
    const auto& event = *static_cast<const CEvent*>(self);
    std::uint16_t statusId = 0;
    if (type == VI_EVENT_VXI_SIGP && ::viGetAttribute(context, VI_ATTR_SIGP_STATUS_ID, &statusId) >= VI_SUCCESS &&
        (statusId & 0xFF) == event.address_) {
        try {
            event.handler_(statusId & 0xFF00);
        } catch (...) {
            // Nobody waits for an answer to a signal; what failed shows at the next call of the driver.
        }
    }
    return VI_SUCCESS;
}

} // namespace modules
