#include "capi/meas/job_runner.h"

#include "capi/meas/job.h"
#include "core/errors/recovery.h"

#include <utility>

namespace capi {
namespace {

using core::CSeqThread;

constexpr double kNoLimit = -1;
constexpr Range kTimeouts{0, 4e6};
constexpr Range kMeansNoLimit{-1.000001, -0.999999};

void runJob(CSeqJob& job) {
    core::undoingOnFailure([&] { job.run(); }, [&] { job.withholdResults(); });
}

} // namespace

JobRunner::JobRunner(Core& core, ErrorSink errorSink) : core_(core), errorSink_(std::move(errorSink)) {
    thread_.setExecFunc([](void* job, void*) { runJob(*static_cast<CSeqJob*>(job)); }, nullptr);
    thread_.setAborFunc([](void*, void* core) { static_cast<Core*>(core)->abort(); }, &core_);
    thread_.setErrorCallback(
        [](void* runner, const CTestErrorInfo& error) { static_cast<JobRunner*>(runner)->errorSink_(error); }, this);
    // When the core waits for the instruments, so does the job; only then can an abort stop them.
    core_.setSeqWaitStartFunc([](void* thread) { static_cast<CSeqThread*>(thread)->seqWaitStart(); }, &thread_);
    core_.setSeqWaitStopFunc([](void* thread) { static_cast<CSeqThread*>(thread)->seqWaitStop(); }, &thread_);
}

void JobRunner::close() noexcept {
    if (std::exchange(closed_, true)) return;
    core::ignoreErrors([this] { thread_.setErrorCallback(nullptr, nullptr); });
    core::ignoreErrors([this] { core_.setSeqWaitStartFunc(nullptr, nullptr); });
    core::ignoreErrors([this] { core_.setSeqWaitStopFunc(nullptr, nullptr); });
}

void JobRunner::exec(CSeqJob& job, bool wait) {
    ++jobNumber_;
    thread_.exec(&job, wait);
}

void JobRunner::halt() {
    halted_ = true;
    thread_.abort();
}

void JobRunner::wai(double seconds) {
    if (kMeansNoLimit.holds(seconds)) return thread_.wai(CSeqThread::kNoLimit);
    requireWithin(kTimeouts, seconds, "timeout");
    thread_.wai(static_cast<std::uint32_t>(seconds * 1000 + 0.1));
}

void JobRunner::lastMeasureStateQ(std::int32_t* status) {
    *status = core::kCoreBorder.statusOf([this] { thread_.checkLastSequenceStatus(); });
}

void JobRunner::makeIdle() {
    thread_.requireOutsideRun();
    thread_.abort();
}

// The next job may begin between the look at the number and the wait, so no wait is a long one.
void JobRunner::awaitEndOf(std::uint64_t jobNumber) noexcept {
    constexpr std::uint32_t kMilliseconds = 10;
    while (jobNumber_ == jobNumber && !thread_.isIdle())
        core::ignoreErrors([this] { thread_.wai(kMilliseconds); });
}

// The request outlives the job that it ended; it does not concern what the session later runs on its own thread.
void JobRunner::checkAbort() const {
    if (halted_ || (thread_.isAbortRequested() && !thread_.isIdle())) kMeasSource.raise(kAborted, "Sequence Aborted");
}

void JobRunner::finishStep() {
    core_.wai(kNoLimit);
    checkAbort();
}

void JobRunner::runSequence(std::uint32_t sequence) {
    checkAbort();
    core_.executeSequence(sequence, true);
    core_.wai(kNoLimit);
    core_.checkLastSequenceStatus();
    checkAbort();
}

void JobRunner::execFreeRunWrite() {
    checkAbort();
    core_.initFreeRunWrit();
    finishStep();
}

} // namespace capi
