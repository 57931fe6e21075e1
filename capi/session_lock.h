// The lock that makes the calls of a session run one after the other, and the gate before it. The drive check closes
// the gate while it makes the system safe, without waiting for a call that is under way.
#pragma once

#include <atomic>
#include <mutex>

namespace capi {

class SessionLock {
public:
    void lock() {
        mutex_.lock();
        gateClosed_.wait(true);
    }
    void unlock() { mutex_.unlock(); }

    void closeGate() { gateClosed_ = true; }
    void openGate() {
        gateClosed_ = false;
        gateClosed_.notify_all();
    }

private:
    // Guards the session's module flags and its measurement object. It is recursive because the init, close and
    // release handlers of a user measurement run under it and may call the interface.
    std::recursive_mutex mutex_;
    std::atomic<bool> gateClosed_ = false;
};

} // namespace capi
