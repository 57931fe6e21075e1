// Runs one piece of work at a time, on the caller's thread or on one of its own, and lets any thread wait for it or
// stop it. Work is never cut off: it is asked to stop, and what it waits for is interrupted until it has ended.
#pragma once

#include "adapters/alignment/statuses.h"

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>
#include <utility>

namespace adapters::align {

class Worker {
public:
    using Work = std::function<void(std::stop_token)>;

    /// `interrupt` ends the measurement under way, if there is one.
    explicit Worker(std::function<void()> interrupt) : interrupt_(std::move(interrupt)) {}
    ~Worker() { stop(); }

    // All three fail while work is under way.
    void runHere(const Work&);
    void start(Work);
    /// As if nothing had been started yet.
    void forget();

    /// Of the work that was started last; 0 while it runs.
    Status sequenceStatus() const;
    /// Without a limit for 0.
    void waitWorker(std::int32_t milliseconds);
    void abortWorker();
    /// The same, but it does not mind when nothing has been started.
    void stop();

private:
    using Lock = std::unique_lock<std::mutex>;

    Lock lockIdle();
    void stop(Lock&);

    const std::function<void()> interrupt_;
    mutable std::mutex mutex_; // guards all below
    std::condition_variable changed_;
    bool isBusy_ = false;
    bool hasEnded_ = false; // what was started, or what was aborted
    std::stop_source stop_;
    Status sequenceStatus_ = 0;
    std::jthread thread_;
};

} // namespace adapters::align
