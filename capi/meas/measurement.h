// The measurement object of a session. It owns the jobs: one current job, which the next measurement replaces, and up
// to 500 set-ups; and it knows which job ran last, for the result queries. What the jobs do, it does not know.
#pragma once

#include "capi/meas/job.h"
#include "capi/meas/measurement_base.h"

#include <array>
#include <memory>
#include <mutex>

namespace capi {

/// What the result queries read once a job has been started.
enum class Results { ofThisJob, none, unchanged };
/// When the call that starts a job returns.
enum class Returns { byExecutionMode, atEnd, onceStarted };

class CTkr7300Meas : public CTkr7300MeasBase {
public:
    static constexpr std::int32_t kSetups = 500;

    CTkr7300Meas(Core&, JobRunner::ErrorSink);

    /// Releases all jobs and all that lives in the core, whatever fails on the way. `init` makes the object usable
    /// again.
    void reset();
    void init() { loadDefaults(); }

    /// Releases the current job first and builds the new one then, so that the two never hold the instruments' memory
    /// together. When building fails there is no current job.
    template <typename Job, typename... Arguments>
    Job& makeCurrent(const Arguments&... arguments) {
        releaseCurrentJob();
        current_ = std::make_unique<Job>(*this, arguments...);
        return static_cast<Job&>(*current_);
    }
    CSeqJob* currentJob() const { return current_.get(); }
    void releaseCurrentJob() { release(current_); }

    /// Builds a job and keeps it under the first free handle; the handle is 0 when that fails.
    template <typename Job, typename... Arguments>
    void setup(std::int32_t* handle, const Arguments&... arguments) {
        *handle = 0;
        const std::int32_t free = firstFreeSetup();
        setups_[free - 1] = std::make_unique<Job>(*this, arguments...);
        *handle = free;
    }
    /// Refuses a handle that holds none.
    CSeqJob& setupJob(std::int32_t handle) const;
    void measure(std::int32_t handle) { run(setupJob(handle)); }
    void printTestHndl(std::int32_t fileDescriptor, std::int32_t handle);
    void releaseSetup(std::int32_t handle);
    void releaseSetupAll();
    /// Releases the current job and the set-ups that `chosen` picks; a failure is raised after all of them have gone.
    void releaseWhere(bool (*chosen)(const CSeqJob&));

    /// Runs a job on the job thread. One that goes on after the call, or whose results are to be read, must be the
    /// current job, a set-up or a kept object.
    void run(CSeqJob&, Results = Results::ofThisJob, Returns = Returns::byExecutionMode);
    /// For standing and temporary jobs.
    void runUnrecorded(CSeqJob& job) { run(job, Results::none, Returns::atEnd); }
    void executeSeq(std::uint32_t sequence);
    /// The core's histogram of the selected pattern, to its end. It does not become the last executed job.
    void execHistSample(std::int32_t count, double writeDelay, double writeTime, double readDelay, double readTime,
                        double range, std::int16_t writeMode, std::int16_t senseMode, std::int32_t* sections);

    /// Gives the last executed job to `reader`, or fails with tkr7300_ERROR_DATA_CORRUPT when that is not a `Job` of
    /// this kind. The job stays meanwhile, so this works beside a running job and without the session's lock, too.
    template <typename Job, typename Reader>
    decltype(auto) readLastExecuted(MeasJobType kind, Reader&& reader) {
        const std::lock_guard lock(lastMutex_);
        auto* job = dynamic_cast<Job*>(lastExecuted_);
        if (!job || job->typeId() != kind) kMeasSource.raise(tkr7300_ERROR_DATA_CORRUPT);
        return reader(*job);
    }
    /// Its results, if they are the ones that queries read, are no longer valid.
    void forget(const CSeqJob&);

    /// Sets the core's data area, which the moves across the band follow.
    void dataArea(double innerRadius, std::int32_t tracks, double pitch);

private:
    std::int32_t firstFreeSetup() const;
    void release(std::unique_ptr<CSeqJob>& slot);

    std::unique_ptr<CSeqJob> current_;
    std::array<std::unique_ptr<CSeqJob>, kSetups> setups_; // of the handles from 1 on
    std::mutex lastMutex_;                                 // guards the member below
    CSeqJob* lastExecuted_ = nullptr;
};

} // namespace capi
