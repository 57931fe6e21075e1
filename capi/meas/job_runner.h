// The session's job thread. The session starts, watches and aborts jobs through it; a job runs each step on the
// instruments through it, which gives the step an abort point before and after.
#pragma once

#include "capi/meas/common.h"
#include "core/sequencer/seq_thread.h"

#include <atomic>
#include <cstdint>
#include <functional>

namespace capi {

class CSeqJob;

using core::kAborted;

class JobRunner {
public:
    /// Gets the error of a job that nobody waits for, on the job thread, just before the job counts as ended.
    using ErrorSink = std::function<void(const CTestErrorInfo&)>;

    JobRunner(Core&, ErrorSink);
    ~JobRunner() { close(); }
    /// Aborts the job and lets go of the core. From then on no job may be started.
    void close() noexcept;

    // For the session; all but `exec` from any thread.

    /// Throws the job's error. Without `wait` it returns as soon as the job waits for the instruments.
    void exec(CSeqJob&, bool wait);
    /// Returns when the job has ended; from inside the job at once, like `wai`.
    void abort() { thread_.abort(); }
    /// Aborts like `abort`, and until `resume` also ends every new job before its first step on the instruments.
    void halt();
    void resume() { halted_ = false; }
    void wai(double seconds);
    void executeStateQ(std::int16_t* running) const { *running = !thread_.isIdle(); }
    void lastMeasureStateQ(std::int32_t* status);
    void clearLastError() { thread_.clearLastError(); }
    bool isInsideJob() const { return thread_.isInsideRun(); }
    /// Before jobs are replaced or released: aborts the one that runs, and fails when that one is the caller.
    void makeIdle();
    /// Counts the jobs that were started, so that one can be waited for although others may follow it.
    std::uint64_t jobNumber() const { return jobNumber_; }
    void awaitEndOf(std::uint64_t jobNumber) noexcept;

    // For jobs.

    /// Fails with kAborted when the job is to end. Long calculations and loops of moves call it, too.
    void checkAbort() const;
    void runSequence(std::uint32_t sequence);
    /// Writes until the job is aborted.
    void execFreeRunWrite();
    /// One of the core's built-in measurements, without its last argument: `execBuiltIn(&Core::execMultiWrite, n,
    /// 0.0)`.
    template <typename Measurement, typename... Arguments>
    void execBuiltIn(Measurement measurement, Arguments... arguments) {
        checkAbort();
        (core_.*measurement)(arguments..., true);
        finishStep();
    }

private:
    void finishStep();

    Core& core_;
    const ErrorSink errorSink_;
    std::atomic<std::uint64_t> jobNumber_ = 0;
    std::atomic<bool> halted_ = false;
    bool closed_ = false;
    core::CSeqThread thread_{false};
};

} // namespace capi
