// The errors of a session, and the user's call-back that hears of them. The call-back may call any function of the
// interface, so it is never called with a lock held, nor on the job thread, for which the holder of the lock may wait.
#pragma once

#include "capi/meas/common.h"
#include "platform/error_queue.h"
#include "tkr7300/session.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>

namespace capi {

class CErrorList : public std::enable_shared_from_this<CErrorList> {
public:
    void setCallback(std::uint32_t session, tkr7300_ErrorCallback function, void* userData);
    /// Whether this thread is in the call-back of any session.
    static bool isInsideCallback();

    /// Keeps the error, and calls back on this thread.
    void push(const CTestErrorInfo&);
    /// Keeps the error, and leaves the call-back to a thread of the list, which first calls `awaitTurn`. Never blocks.
    void pushFromJob(const CTestErrorInfo&, std::function<void()> awaitTurn);
    /// Takes out the oldest; code 0 when there is none. `message` holds tkr7300_TEXT_SIZE bytes.
    void pop(std::int32_t* code, char* message);

    /// Delivers what is still owed, and removes the call-back. When this returns the list's thread has ended, unless
    /// that is the caller.
    void close();

private:
    static constexpr std::size_t kCapacity = 2047;

    struct Callback {
        std::uint32_t session = 0;
        tkr7300_ErrorCallback function = nullptr;
        void* userData = nullptr;
    };
    struct Notice {
        std::int32_t code;
        std::function<void()> awaitTurn;
    };

    void keep(const CTestErrorInfo&);
    void callBack(std::int32_t code);
    void deliverNotices();

    platform::ErrorQueue<CTestErrorInfo> entries_{kCapacity, platform::QueueOrder::oldestFirst,
                                                  platform::WhenFull::noteInPlace};
    std::mutex mutex_; // guards the members below
    std::condition_variable changed_;
    Callback callback_;
    std::deque<Notice> notices_;
    bool closed_ = false;
    std::jthread messenger_; // started by the first notice; it shares the ownership of the list
};

} // namespace capi
