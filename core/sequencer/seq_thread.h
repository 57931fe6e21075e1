// The run object: runs one sequence at a time, on the caller's thread or on a worker of its own, and lets other threads
// abort it, wait for it and ask how it stands. What a sequence is, only the owner's call-backs know. The core's
// sequencer has an inline one, the measurement engine one with a worker.
#pragma once

#include "core/errors/error_info.h"
#include "core/sequence/runnable.h"

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace core {

/// No call-back is called with the lock held. From inside one, `abort` and `wai` return at once, and whatever else
/// would wait for the run to end fails with tkr7300_ERROR_INTERNAL.
class TKR7300CORE_API CSeqThread final : public ISeqThread {
public:
    using RunFunc = void (*)(void* argument, void* context);
    using WaitFunc = void (*)(void* context);
    using ErrorFunc = void (*)(void* context, const CTestErrorInfo& error);

    enum ExecStatus : std::int16_t { kIdle = 0, kRunning = 1, kInHardwareWait = 2 };
    static constexpr std::uint32_t kNoLimit = 0xFFFFFFFF;

    explicit CSeqThread(bool noThread);
    /// Aborts the run and waits for its end. Not to be called from a call-back.
    ~CSeqThread() override;

    // Each of these first aborts the run and waits for its end.
    void setExecFunc(RunFunc function, void* context);
    /// Stops the hardware; called on the aborting thread, once the run waits for the hardware.
    void setAborFunc(RunFunc function, void* context);
    void setSeqWaitStartFunc(WaitFunc function, void* context);
    void setSeqWaitStopFunc(WaitFunc function, void* context);
    /// Called on the worker with the error of a run that `exec` left in the background.
    void setErrorCallback(ErrorFunc function, void* context);
    void clearLastError();

    /// Runs the argument after the present run, and throws its error. With a worker and without `wait` it returns as
    /// soon as the run waits for the hardware.
    void exec(void* argument, bool wait);
    /// Returns when the run has ended; its error is then "Aborted".
    void abort();
    void wai(std::uint32_t milliseconds);
    /// Waits for the end of the run, and throws its error.
    void checkLastSequenceStatus();

    bool isIdle() const { return seqExecStatusQ() == kIdle; }
    bool isWaiting() const;
    ExecStatus seqExecStatusQ() const;
    /// Whether the caller is one of the call-backs, or was called by one.
    bool isInsideRun() const;
    /// Fails if it is: for whatever would pull the ground from under the run.
    void requireOutsideRun() const;

    // For the running sequence.
    bool isAbortRequested() const override;
    void seqWaitStart() override;
    void seqWaitStop() override;
    void waiAbor(std::uint32_t milliseconds);
    /// The hardware could not be stopped: an abort that waits for this run fails with the error.
    void failAbort(const CTestErrorInfo& error);

private:
    using Lock = std::unique_lock<std::mutex>;

    template <typename Function>
    struct Callback {
        Function function = nullptr;
        void* context = nullptr;
    };

    struct State {
        std::uint64_t run = 0; // counts the runs
        void* argument = nullptr;
        bool synchronous = true;
        bool running = false;     // from the handing over to the outcome
        bool resultOwed = false;  // `exec` has yet to look at the outcome
        bool waiting = false;     // for the hardware, now
        bool waitStarted = false; // for the hardware, at some time of this run
        bool abortRequested = false;
        bool hardwareStopped = false; // by the abort call-back
        bool terminate = false;
        std::thread::id runner;  // who executes the run
        std::thread::id stopper; // who is in the abort call-back
        CTestErrorInfo lastError, abortError;

        bool idle() const { return !running && !resultOwed && stopper == std::thread::id{}; }
        bool insideRun() const { return runner == std::this_thread::get_id() || stopper == std::this_thread::get_id(); }
    };

    Lock lockOutsideRun() const;
    /// Aborts runs until there is none.
    Lock lockIdle();
    void abortRun(Lock& lock);
    void stopHardware(Lock& lock);
    void runSequence(Lock& lock);
    void threadProc();
    void setWaiting(bool waiting, const Callback<WaitFunc>& hook);
    template <typename Ready>
    bool waitFor(Lock& lock, std::uint32_t milliseconds, Ready ready);

    mutable std::mutex mutex_; // guards the state and the call-backs
    std::condition_variable changed_;
    State state_;
    Callback<RunFunc> exec_, abor_;
    Callback<WaitFunc> waitStart_, waitStop_;
    Callback<ErrorFunc> error_;
    const bool inline_;
    std::jthread worker_;
};

} // namespace core
