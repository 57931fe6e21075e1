#include "capi/meas/measurement.h"

#include "core/errors/recovery.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace capi {
namespace {

/// The standing job that runs a sequence of the user's.
class UserSequenceJob : public CSeqJob {
public:
    explicit UserSequenceJob(CTkr7300MeasBase& meas) : CSeqJob(meas, MeasJobType::userSequence) {}

    void run() override { meas.runner.runSequence(sequence); }

    std::uint32_t sequence = 0;
};

/// Puts a step that is no measurement of its own on the job thread, where an abort can reach it.
class StepJob : public CSeqJob {
public:
    StepJob(CTkr7300MeasBase& meas, std::function<void()> step)
        : CSeqJob(meas, MeasJobType::other), step_(std::move(step)) {}

    void run() override { step_(); }

private:
    const std::function<void()> step_;
};

} // namespace

CTkr7300Meas::CTkr7300Meas(Core& core, JobRunner::ErrorSink errorSink) : CTkr7300MeasBase(core, std::move(errorSink)) {
    init();
}

void CTkr7300Meas::reset() {
    runner.makeIdle();
    {
        const std::lock_guard lock(lastMutex_);
        lastExecuted_ = nullptr;
    }
    core::FirstError first;
    first.attempt([this] { releaseWhere([](const CSeqJob&) { return true; }); });
    releaseSharedObjects();
    first.raise();
}

CSeqJob& CTkr7300Meas::setupJob(std::int32_t handle) const {
    kMeasSource.require(1 <= handle && handle <= kSetups && setups_[handle - 1]);
    return *setups_[handle - 1];
}

std::int32_t CTkr7300Meas::firstFreeSetup() const {
    const auto free = std::find(setups_.begin(), setups_.end(), nullptr);
    if (free == setups_.end()) kMeasSource.raise(tkr7300_ERROR_MEM_ALLOC);
    return static_cast<std::int32_t>(free - setups_.begin()) + 1;
}

void CTkr7300Meas::printTestHndl(std::int32_t fileDescriptor, std::int32_t handle) {
    setupJob(handle).print(static_cast<std::uint32_t>(fileDescriptor));
}

void CTkr7300Meas::releaseSetup(std::int32_t handle) {
    setupJob(handle);
    release(setups_[handle - 1]);
}

void CTkr7300Meas::releaseSetupAll() {
    core::FirstError first;
    for (auto& slot : setups_)
        if (slot) first.attempt([&] { release(slot); });
    first.raise();
}

void CTkr7300Meas::releaseWhere(bool (*chosen)(const CSeqJob&)) {
    core::FirstError first;
    const auto releaseIfChosen = [&](std::unique_ptr<CSeqJob>& slot) {
        if (slot && chosen(*slot)) first.attempt([&] { release(slot); });
    };
    std::ranges::for_each(setups_, releaseIfChosen);
    releaseIfChosen(current_);
    first.raise();
}

void CTkr7300Meas::release(std::unique_ptr<CSeqJob>& slot) {
    runner.makeIdle();
    if (const std::unique_ptr<CSeqJob> job = std::move(slot)) {
        forget(*job);
        job->release();
    }
}

void CTkr7300Meas::forget(const CSeqJob& job) {
    const std::lock_guard lock(lastMutex_);
    if (lastExecuted_ == &job) lastExecuted_ = nullptr;
}

void CTkr7300Meas::run(CSeqJob& job, Results results, Returns returns) {
    runner.makeIdle();
    {
        const std::lock_guard lock(lastMutex_);
        job.dropResults();
        if (results != Results::unchanged)
            lastExecuted_ = results == Results::ofThisJob ? &job : nullptr;
        else if (lastExecuted_)
            lastExecuted_->keepResults();
    }
    runner.exec(job, returns == Returns::byExecutionMode ? settings.executionMode != 0 : returns == Returns::atEnd);
}

void CTkr7300Meas::executeSeq(std::uint32_t sequence) {
    runner.makeIdle();
    auto& job = kept<UserSequenceJob>();
    job.sequence = sequence;
    run(job);
}

void CTkr7300Meas::execHistSample(std::int32_t count, double writeDelay, double writeTime, double readDelay,
                                  double readTime, double range, std::int16_t writeMode, std::int16_t senseMode,
                                  std::int32_t* sections) {
    StepJob job(*this, [&] {
        runner.execBuiltIn(&Core::execHistSample, count, answer(core, &Core::selectPatternQ), writeDelay, writeTime,
                           readDelay, readTime, range, writeMode, senseMode, sections);
    });
    if (runner.isInsideJob())
        job.run();
    else
        runner.exec(job, true);
}

void CTkr7300Meas::dataArea(double innerRadius, std::int32_t tracks, double pitch) {
    core.dataArea(innerRadius, tracks, pitch);
    primitives().dataArea();
}

} // namespace capi
