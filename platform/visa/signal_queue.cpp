#include "platform/visa/signal_queue.h"

#include "platform/visa/objects.h"

#include <algorithm>

namespace platform::visa {

namespace {

void call(const SignalQueue::Handler& handler, std::uint16_t statusId) {
    ViEvent context = objects().add(std::make_shared<SignalContext>(statusId));
    handler.function(handler.session, VI_EVENT_VXI_SIGP, context, handler.userHandle);
    objects().remove(context);
}

} // namespace

void SignalQueue::signal(std::uint16_t statusId) {
    std::lock_guard lock(mutex_);
    if (!enabled_) return;
    signals_.push_back(statusId);
    changed_.notify_all();
}

ViStatus SignalQueue::install(const Handler& handler) {
    std::lock_guard lock(mutex_);
    if (std::ranges::find(handlers_, handler) != handlers_.end()) return VI_ERROR_INV_HNDLR_REF;
    handlers_.push_back(handler);
    return VI_SUCCESS;
}

ViStatus SignalQueue::uninstall(const Handler& handler) {
    std::unique_lock lock(mutex_);
    if (std::erase(handlers_, handler) == 0) return VI_ERROR_INV_HNDLR_REF;
    awaitRunningCall(lock);
    return VI_SUCCESS;
}

ViStatus SignalQueue::enable() {
    std::lock_guard lock(mutex_);
    if (handlers_.empty()) return VI_ERROR_HNDLR_NINSTALLED;
    if (closed_) return VI_ERROR_INV_OBJECT;
    enabled_ = true;
    if (!thread_.joinable())
        thread_ = std::jthread([self = shared_from_this()](std::stop_token stop) { self->run(stop); });
    return VI_SUCCESS;
}

void SignalQueue::disable() {
    std::unique_lock lock(mutex_);
    enabled_ = false;
    signals_.clear();
    awaitRunningCall(lock);
}

void SignalQueue::close() {
    std::unique_lock lock(mutex_);
    closed_ = true;
    enabled_ = false;
    signals_.clear();
    handlers_.clear();
    std::jthread thread = std::move(thread_);
    lock.unlock();
    thread.request_stop();
    // A handler may close its own session; its thread then ends by itself. Otherwise the thread is awaited here.
    if (thread.get_id() == std::this_thread::get_id()) thread.detach();
}

void SignalQueue::run(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    caller_ = std::this_thread::get_id();
    while (changed_.wait(lock, stop, [this] { return !signals_.empty(); })) {
        std::uint16_t statusId = signals_.front();
        signals_.pop_front();
        // The newest handler comes first. One that goes while an earlier one runs is not called any more.
        std::vector<Handler> handlers(handlers_.rbegin(), handlers_.rend());
        for (const Handler& handler : handlers) {
            if (!enabled_ || std::ranges::find(handlers_, handler) == handlers_.end()) continue;
            calling_ = true;
            ++calls_;
            lock.unlock();
            call(handler, statusId);
            lock.lock();
            calling_ = false;
            changed_.notify_all();
        }
    }
}

void SignalQueue::awaitRunningCall(std::unique_lock<std::mutex>& lock) {
    if (caller_ == std::this_thread::get_id()) return;
    changed_.wait(lock, [this, call = calls_] { return !calling_ || calls_ != call; });
}

void SignalSource::add(std::weak_ptr<SignalQueue> queue) {
    std::lock_guard lock(mutex_);
    std::erase_if(queues_, [](const auto& gone) { return gone.expired(); });
    queues_.push_back(std::move(queue));
}

void SignalSource::signal(std::uint16_t statusId) {
    std::lock_guard lock(mutex_);
    for (const auto& weak : queues_)
        if (auto queue = weak.lock()) queue->signal(statusId);
}

} // namespace platform::visa
