// The trigger system of a module: starts its measurement, waits for the end, aborts it from another thread. The
// driver hands in how its module is started and aborted, and passes on the module's signal that it has ended.
#pragma once

#include "platform/status.h"

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>

namespace modules {

class CTrigSys {
public:
    /// Thrown by a start while a measurement is running.
    struct xInitIgnored {};

    /// What a start does from now on. It runs without a lock, on the thread of the start.
    void setSeq(std::function<platform::Status()> start);
    // The driver sets these three before the first start.
    void setAbort(std::function<void()> abort) { abort_ = std::move(abort); }
    /// Whether the module is measuring, where it can tell. Then neither a late signal of an aborted measurement ends
    /// the next one, nor does an end count only once its signal has come through.
    void setMeasuring(std::function<bool()> measuring) { measuring_ = std::move(measuring); }

    /// Hears why continuous initiation has ended by itself, on the thread of the signals.
    void setRestartFailed(std::function<void(platform::Status)> failed) { restartFailed_ = std::move(failed); }

    /// Starts a measurement; gives the start's status, 0 when it runs.
    platform::Status initImm() { return begin(false); }
    /// Aborts the module, whether a measurement is known or not, and ends the waits.
    void abor();
    /// Returns when the running measurement has ended or was aborted, at once when there is none.
    void wai();

    /// The module has signalled the end of its measurement. Called on the thread of the signals; it waits for a start
    /// that has not returned yet.
    void operationComplete();

    /// Continuous initiation: a measurement now, and another one whenever it has ended. Switched off, the running one
    /// still comes to its end. Gives the status of the first start.
    platform::Status initCont(bool on);
    bool initCont_Q() const;

    /// Ends all waits and starts nothing more: the session closes.
    void close();
    bool isClosed() const;

private:
    enum class State { idle, starting, running };

    platform::Status begin(bool isRepeat);
    platform::Status repeat();
    bool takeEnd();
    void lookForEnd(std::unique_lock<std::mutex>& lock);
    void settle(std::unique_lock<std::mutex>& lock, State state);

    std::function<void()> abort_ = [] {};
    std::function<bool()> measuring_; // empty when the module can't tell
    std::function<void(platform::Status)> restartFailed_ = [](platform::Status) {};

    mutable std::mutex mutex_; // guards everything below
    std::function<platform::Status()> start_;
    std::condition_variable changed_;
    State state_ = State::idle;
    std::uint64_t run_ = 0; // counts the starts
    bool aborted_ = false;  // an abort came since the last start
    bool continuous_ = false;
    bool closed_ = false;
};

} // namespace modules
