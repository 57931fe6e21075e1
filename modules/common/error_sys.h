// The errors of one session: a bounded queue that the error query empties, and the host's call-back. Used by all
// module drivers.
#pragma once

#include "modules/common/driver_error.h"

#include <cstdint>
#include <deque>
#include <mutex>
#include <string>

namespace modules {

struct CErrorInfo {
    platform::Status code = 0;
    std::string text;
};

class CErrorSys {
public:
    /// What the error query takes next.
    enum class Order { oldestFirst, latestFirst };
    using Callback = void (*)(std::uint32_t session, platform::Status status, void* userData);

    explicit CErrorSys(Order order) : order_(order) {}

    /// Records the failure, tells the host and throws the status as a DriverError.
    [[noreturn]] void errorReport(platform::Status status, std::string text);

    /// Runs the body; what fails in it is reported with `text`.
    template <typename Body>
    auto reporting(const std::string& text, Body body) {
        try {
            return body();
        } catch (const DriverError& error) {
            errorReport(error.status, text);
        }
    }

    /// Takes one error; without any, code 0 and "No error".
    CErrorInfo error_query();

    /// The host hears of each error as `session`; null ends that. The call runs on the thread of the failing call.
    void setErrorCallback(std::uint32_t session, Callback callback, void* userData);
    Callback errorCallback() const;

    /// The text of a status that the driver's own table does not hold, VISA's statuses among them.
    static std::string error_message(platform::Status status);

private:
    static constexpr std::size_t kLongestQueue = 128; // when full, the oldest error goes

    const Order order_;
    mutable std::mutex mutex_; // guards everything below
    std::deque<CErrorInfo> errors_;
    std::uint32_t session_ = 0;
    Callback callback_ = nullptr;
    void* userData_ = nullptr;
};

} // namespace modules
