// Carries the VXI signals of one module to the handlers of one session, on a thread of its own, so that a
// handler may take its time and may call back into the session that it belongs to.
#pragma once

#include "platform/visa/visa.h"

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace platform::visa {

class SignalQueue : public std::enable_shared_from_this<SignalQueue> {
public:
    struct Handler {
        ViSession session;
        ViHndlr function;
        ViAddr userHandle;
        bool operator==(const Handler&) const = default;
    };

    void signal(std::uint16_t statusId);

    ViStatus install(const Handler& handler);
    ViStatus uninstall(const Handler& handler);
    ViStatus enable();
    void disable();
    /// Ends the thread. Whoever owns the queue calls it before letting go.
    void close();

private:
    void run(std::stop_token stop);
    void awaitRunningCall(std::unique_lock<std::mutex>& lock);

    std::mutex mutex_; // guards everything below
    std::condition_variable_any changed_;
    std::vector<Handler> handlers_;
    std::deque<std::uint16_t> signals_;
    bool enabled_ = false;
    bool closed_ = false;
    bool calling_ = false;
    std::uint64_t calls_ = 0;
    std::jthread thread_;
    std::thread::id caller_; // of the thread that runs the handlers
};

/// The signals of one resource, handed to the queues of all its sessions.
class SignalSource {
public:
    void add(std::weak_ptr<SignalQueue> queue);
    void signal(std::uint16_t statusId);

private:
    std::mutex mutex_; // guards queues_
    std::vector<std::weak_ptr<SignalQueue>> queues_;
};

} // namespace platform::visa
