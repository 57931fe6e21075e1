#include "adapters/alignment/worker.h"

#include "alignment/procedure.h"
#include "platform/clock.h"

#include <utility>

namespace adapters::align {
namespace {

using namespace std::chrono_literals;

constexpr auto kInterruptInterval = 100ms;
constexpr auto kAbortTimeout = 5s;

} // namespace

Worker::Lock Worker::lockIdle() {
    Lock lock(mutex_);
    if (isBusy_) throw Failure{tkr7300_ERROR_INV_DRIVE_CONDITION};
    stop_ = {};
    return lock;
}

void Worker::runHere(const Work& work) {
    Lock lock = lockIdle();
    isBusy_ = true;
    const std::stop_token stop = stop_.get_token();
    lock.unlock();
    const Status status = kBorder.statusOf([&] { work(stop); });
    lock.lock();
    isBusy_ = false;
    hasEnded_ = hasEnded_ || stop.stop_requested();
    changed_.notify_all();
    check(status);
}

// The thread before has nothing left to do but to return, so it can be joined under the lock.
void Worker::start(Work work) {
    const Lock lock = lockIdle();
    thread_ = std::jthread([this, work = std::move(work), stop = stop_.get_token()] {
        const Status status = kBorder.statusOf([&] { work(stop); });
        const Lock ending(mutex_);
        sequenceStatus_ = status;
        isBusy_ = false;
        hasEnded_ = true;
        changed_.notify_all();
    });
    isBusy_ = true;
    hasEnded_ = false;
    sequenceStatus_ = 0;
}

void Worker::forget() {
    const Lock lock = lockIdle();
    hasEnded_ = false;
    sequenceStatus_ = 0;
}

Status Worker::sequenceStatus() const {
    const Lock lock(mutex_);
    return sequenceStatus_;
}

void Worker::waitWorker(std::int32_t milliseconds) {
    Lock lock(mutex_);
    if (milliseconds == 0) return changed_.wait(lock, [this] { return !isBusy_; });
    const std::chrono::milliseconds longest(static_cast<std::uint32_t>(milliseconds));
    if (!platform::waitFor(changed_, lock, longest, [this] { return hasEnded_; })) throw Failure{kTimeout};
}

void Worker::abortWorker() {
    Lock lock(mutex_);
    stop(lock);
    if (!platform::waitFor(changed_, lock, kAbortTimeout, [this] { return hasEnded_; }))
        throw Failure{alignment::kAborted};
}

void Worker::stop() {
    Lock lock(mutex_);
    stop(lock);
    hasEnded_ = true; // also for a thread that waits for work which never began
    changed_.notify_all();
}

// The work may have looked at the request just before it came, and begin a measurement just after the interruption.
void Worker::stop(Lock& lock) {
    while (isBusy_) {
        stop_.request_stop();
        lock.unlock();
        interrupt_();
        lock.lock();
        platform::waitFor(changed_, lock, kInterruptInterval, [this] { return !isBusy_; });
    }
}

} // namespace adapters::align
