#include "platform/component/error.h"

#include <new>
#include <utility>

namespace platform::component {

namespace {

// This library is never unloaded, so the destructor is still there when a thread ends.
thread_local std::optional<ErrorInfo> lastError;

std::string descriptionOfCaught(const MethodFrame& frame, HRESULT result) {
    try {
        throw;
    } catch (const Error& error) {
        return error.description;
    } catch (...) {
        return frame.describe(result);
    }
}

} // namespace

void setErrorInfo(std::optional<ErrorInfo> info) noexcept { lastError = std::move(info); }

std::optional<ErrorInfo> takeErrorInfo() noexcept { return std::exchange(lastError, std::nullopt); }

HRESULT check(HRESULT result) {
    if (!failed(result)) return result;
    throw Error{{result}, takeErrorInfo().value_or(ErrorInfo{}).description};
}

HRESULT MethodFrame::reportCaught(Guid guid) const noexcept {
    const HRESULT result = Border{unexpected, unexpected}.statusOfCaught();
    try {
        setErrorInfo(ErrorInfo{std::string(guid), source, descriptionOfCaught(*this, result)});
    } catch (const std::bad_alloc&) {
        setErrorInfo(std::nullopt);
    }
    return result;
}

} // namespace platform::component
