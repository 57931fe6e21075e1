#include "modules/common/trig_sys.h"

#include "platform/clock.h"
#include "platform/failure.h"

#include <exception>

namespace modules {

using platform::Status;

namespace {

constexpr auto kLookAgain = std::chrono::milliseconds(200);

} // namespace

void CTrigSys::setSeq(std::function<Status()> start) {
    std::lock_guard lock(mutex_);
    start_ = std::move(start);
}

/// Releases the lock, since the waiting threads want it at once.
void CTrigSys::settle(std::unique_lock<std::mutex>& lock, State state) {
    state_ = state;
    lock.unlock();
    changed_.notify_all();
}

/// The signal of the end may still be on its way.
void CTrigSys::lookForEnd(std::unique_lock<std::mutex>& lock) {
    if (state_ != State::running || !measuring_) return;
    const std::uint64_t run = run_;
    lock.unlock();
    const bool measuring = measuring_();
    lock.lock();
    if (measuring || run_ != run || state_ != State::running) return;
    state_ = State::idle;
    changed_.notify_all();
}

/// A repeat is unwanted once continuous initiation is off.
Status CTrigSys::begin(bool isRepeat) {
    std::unique_lock lock(mutex_);
    lookForEnd(lock);
    if (state_ != State::idle || closed_ || (isRepeat && !continuous_)) throw xInitIgnored();
    state_ = State::starting;
    aborted_ = false;
    ++run_;
    auto start = start_;
    lock.unlock();

    Status status = 0;
    try {
        status = start();
        lock.lock();
        const bool wasAborted = aborted_;
        lock.unlock();
        // The abort may have reached the module before its start did.
        if (wasAborted && status == 0) abort_();
    } catch (...) {
        lock.lock();
        settle(lock, State::idle);
        throw;
    }

    lock.lock();
    settle(lock, status == 0 && !aborted_ ? State::running : State::idle);
    return status;
}

void CTrigSys::abor() {
    std::unique_lock lock(mutex_);
    aborted_ = true;
    std::uint64_t run = run_;
    lock.unlock();
    std::exception_ptr failure;
    try {
        abort_();
    } catch (...) {
        failure = std::current_exception(); // nobody waits any longer for a module that doesn't answer
    }
    lock.lock();
    if (run_ == run && state_ == State::running) settle(lock, State::idle);
    if (failure) std::rethrow_exception(failure);
}

/// The signal wakes it; it also looks now and then, since another session on the module may have stopped it.
void CTrigSys::wai() {
    std::unique_lock lock(mutex_);
    const std::uint64_t run = run_;
    auto over = [&] { return state_ == State::idle || run_ != run || closed_; };
    for (lookForEnd(lock); !over(); lookForEnd(lock))
        platform::waitFor(changed_, lock, kLookAgain, over);
}

/// False when the signal is not that of the last measurement.
bool CTrigSys::takeEnd() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return state_ != State::starting; });
    const std::uint64_t run = run_;
    lock.unlock();
    if (measuring_ && measuring_()) return false;
    lock.lock();
    if (run_ != run) return false;
    settle(lock, State::idle);
    return true;
}

void CTrigSys::operationComplete() {
    Status status = 0;
    try {
        if (takeEnd()) status = repeat();
    } catch (const platform::Failure& failure) {
        status = failure.status;
    }
    if (status == 0 || !initCont_Q()) return;
    restartFailed_(status);
    initCont(false);
}

Status CTrigSys::initCont(bool on) {
    {
        std::lock_guard lock(mutex_);
        if (on == continuous_) return 0;
        continuous_ = on && !closed_;
    }
    Status status = on ? repeat() : 0;
    if (status != 0) initCont(false);
    return status;
}

bool CTrigSys::initCont_Q() const {
    std::lock_guard lock(mutex_);
    return continuous_;
}

/// A start for continuous initiation; a measurement that runs already will do.
Status CTrigSys::repeat() {
    try {
        return begin(true);
    } catch (const xInitIgnored&) {
        return 0;
    } catch (const platform::Failure& error) {
        return error.status;
    }
}

bool CTrigSys::isClosed() const {
    std::lock_guard lock(mutex_);
    return closed_;
}

void CTrigSys::close() {
    {
        std::lock_guard lock(mutex_);
        closed_ = true;
        continuous_ = false;
    }
    changed_.notify_all();
}

} // namespace modules
