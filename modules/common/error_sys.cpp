#include "modules/common/error_sys.h"

#include "platform/visa/visa.h"

#include <algorithm>
#include <functional>

namespace modules {

void CErrorSys::errorReport(platform::Status status, std::string_view text, int line) {
    std::string recorded(text);
    if (const auto place = recorded.find(kPlace); place != std::string::npos)
        recorded.replace(place, std::string::npos, rules_.sourceFile + (" (" + std::to_string(line)) + ")");
    record(status, std::move(recorded));
    throw SettledFailure{{status}};
}

void CErrorSys::add(platform::Status status, std::string text, std::thread::id thread) {
    errors_.push({status, std::move(text)});
    std::lock_guard lock(mutex_);
    if (callback_) notices_.push_back({thread, status});
}

void CErrorSys::tellHost() {
    auto isDue = [](const Notice& notice) {
        return notice.thread == std::this_thread::get_id() || notice.thread == std::thread::id();
    };
    for (;;) {
        std::unique_lock lock(mutex_);
        const auto next = std::ranges::find_if(notices_, isDue);
        if (next == notices_.end()) return;
        const auto tell = std::bind_front(callback_, session_, next->status, userData_);
        notices_.erase(next);
        lock.unlock();
        tell();
    }
}

CErrorInfo CErrorSys::error_query() { return errors_.pop().value_or(CErrorInfo{0, error_message(0)}); }

std::string CErrorSys::error_message(platform::Status status) const {
    if (const auto text = platform::lookUp(rules_.texts, status)) return *text;
    if (const auto text = platform::lookUp(driver_status::kTexts, status)) return *text;
    char text[256] = "";
    ::viStatusDesc(VI_NULL, status, text);
    return text;
}

void CErrorSys::setErrorCallback(std::uint32_t session, Callback callback, void* userData) {
    std::lock_guard lock(mutex_);
    session_ = session;
    callback_ = callback;
    userData_ = userData;
    if (!callback) notices_.clear();
}

CErrorSys::Callback CErrorSys::errorCallback() const {
    std::lock_guard lock(mutex_);
    return callback_;
}

} // namespace modules
