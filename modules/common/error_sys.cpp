#include "modules/common/error_sys.h"

#include "modules/common/code_table.h"
#include "modules/common/driver_error.h"
#include "platform/visa/visa.h"

namespace modules {

namespace {

constexpr StatusText kTexts[] = {
    {0x00000000, "No error"},
    {0x80000000, "Unknown failure."},
    {0xBFFC0011, "Instrument identification query failed."},
    {0xBFFC0D04, "The module refused the command."},
    {0xBFFC0D10, "A measurement is running."},
    {0xBFFC0D11, "Insufficient system resources to define a sequence/segment."},
    {0xBFFC0D12, "Invalid handle, or the segment is in use."},
    {0xBFFC0D13, "Parameter out of range."},
    {0xBFFC0D20, "The module's processor does not answer."},
    {0xBFFC0D23, "The firmware revision does not fit the driver."},
    {0xBFFC0D28, "Start ignored, a measurement is running."},
};

} // namespace

void CErrorSys::errorReport(platform::Status status, std::string text) {
    std::uint32_t session;
    Callback callback;
    void* userData;
    {
        std::lock_guard lock(mutex_);
        if (errors_.size() == kLongestQueue) errors_.pop_front();
        errors_.push_back({status, std::move(text)});
        session = session_;
        callback = callback_;
        userData = userData_;
    }
    if (callback) callback(session, status, userData);
    throw DriverError(status);
}

CErrorInfo CErrorSys::error_query() {
    std::lock_guard lock(mutex_);
    if (errors_.empty()) return {0, std::string(textOf(kTexts, 0))};
    CErrorInfo error;
    if (order_ == Order::oldestFirst) {
        error = std::move(errors_.front());
        errors_.pop_front();
    } else {
        error = std::move(errors_.back());
        errors_.pop_back();
    }
    return error;
}

void CErrorSys::setErrorCallback(std::uint32_t session, Callback callback, void* userData) {
    std::lock_guard lock(mutex_);
    session_ = session;
    callback_ = callback;
    userData_ = userData;
}

CErrorSys::Callback CErrorSys::errorCallback() const {
    std::lock_guard lock(mutex_);
    return callback_;
}

std::string CErrorSys::error_message(platform::Status status) {
    if (std::string_view text = textOf(kTexts, status); !text.empty()) return std::string(text);
    char text[256] = "";
    ::viStatusDesc(VI_NULL, status, text);
    return text;
}

} // namespace modules
