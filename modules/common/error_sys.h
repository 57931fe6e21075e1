// The errors of one session of a module driver: the queue that the error query empties, and the host's call-back.
// Recording is safe under any lock, because the host hears of an error only when the exported function is about to
// return (object_registry.h).
#pragma once

#include "modules/common/statuses.h"
#include "platform/error_queue.h"
#include "platform/failure.h"

#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace modules {

/// Characters of a caller's text buffer, where a function names no other size.
inline constexpr std::size_t kTextSize = 256;

struct CErrorInfo {
    platform::Status code = 0;
    std::string text;
};

/// A failure that is recorded already, or is meant to leave no record. Any other one is recorded with the text of its
/// status when it leaves the driver.
struct SettledFailure : platform::Failure {};

/// How a driver tells of its errors.
struct ErrorRules {
    platform::QueueOrder order;
    std::span<const platform::StatusText> texts; // of the driver's own statuses
    const char* sourceFile = "";                 // as texts that name a place show it
};

// Texts that name a place: the driver's source file and the line of the check stand for the end of them.
inline constexpr char kPlace[] = "%s (%i)";
inline constexpr char kOutOfRangeAt[] = "Out of Range %s (%i)";
inline constexpr char kInvalidParameterAt[] = "Invalid Parameter %s (%i)";

class CErrorSys {
public:
    using Callback = void (*)(std::uint32_t session, platform::Status status, void* userData);

    explicit CErrorSys(ErrorRules rules) : rules_(rules) {}

    /// Records the failure and throws its status.
    [[noreturn]] void errorReport(platform::Status status, std::string_view text, int line = __builtin_LINE());
    /// Reports any status but 0.
    void check(platform::Status status, std::string_view text, int line = __builtin_LINE()) {
        if (status != 0) errorReport(status, text, line);
    }
    /// Reports an argument that is not `good`.
    void require(bool good, std::string_view text = kOutOfRangeAt, int line = __builtin_LINE()) {
        if (!good) errorReport(driver_status::kOutOfRange, text, line);
    }
    /// Runs the body; what fails in it is reported with `text`, also when it has a record already.
    template <typename Body>
    auto reporting(std::string_view text, Body body) {
        try {
            return body();
        } catch (const platform::Failure& failure) {
            errorReport(failure.status, text);
        }
    }

    /// Records a failure of the call that runs on this thread.
    void record(platform::Status status, std::string text) { add(status, std::move(text), std::this_thread::get_id()); }
    /// Records a failure outside any call; the host hears of it with the session's next one.
    void recordUnattended(platform::Status status, std::string text) { add(status, std::move(text), {}); }
    /// Runs the host's call-back for what this thread has recorded. No lock may be held.
    void tellHost();

    /// Takes one error; without any, code 0 and "No error".
    CErrorInfo error_query();
    /// From the driver's own table, else from that of all drivers, else from VISA.
    std::string error_message(platform::Status status) const;

    /// The host hears of each error as `session`; null ends that.
    void setErrorCallback(std::uint32_t session, Callback callback, void* userData);
    Callback errorCallback() const;

private:
    static constexpr std::size_t kLongestQueue = 128;

    /// An error that the host has still to hear of.
    struct Notice {
        std::thread::id thread;
        platform::Status status;
    };
    void add(platform::Status status, std::string text, std::thread::id thread);

    const ErrorRules rules_;
    platform::ErrorQueue<CErrorInfo> errors_{kLongestQueue, rules_.order, platform::WhenFull::dropOldest};

    mutable std::mutex mutex_; // guards everything below
    std::vector<Notice> notices_;
    std::uint32_t session_ = 0;
    Callback callback_ = nullptr;
    void* userData_ = nullptr;
};

} // namespace modules
