#include "core/sequencer/seq_thread.h"

#include "platform/clock.h"

namespace core {
namespace {

constexpr ErrorSource kSource{"..\\cseqthread"};
constexpr const char* kFunction = "Sequence Thread";
constexpr std::int32_t kTimeout = static_cast<std::int32_t>(0xBFFF0015);

template <typename Body>
CTestErrorInfo outcomeOf(Body body) {
    try {
        body();
        return {};
    } catch (const CTestErrorInfo& error) {
        return error;
    } catch (...) {
        return {kCoreBorder.statusOfCaught(), "", kSource.file, kFunction, __LINE__};
    }
}

} // namespace

CSeqThread::CSeqThread(bool noThread) : inline_(noThread) {
    if (!inline_) worker_ = std::jthread([this] { threadProc(); });
}

CSeqThread::~CSeqThread() {
    Lock lock(mutex_);
    outcomeOf([&] { abortRun(lock); });
    changed_.wait(lock, [&] { return state_.idle(); });
    state_.terminate = true;
    changed_.notify_all();
}

void CSeqThread::setExecFunc(RunFunc function, void* context) {
    const Lock lock = lockIdle();
    exec_ = {function, context};
}

void CSeqThread::setAborFunc(RunFunc function, void* context) {
    const Lock lock = lockIdle();
    abor_ = {function, context};
}

void CSeqThread::setSeqWaitStartFunc(WaitFunc function, void* context) {
    const Lock lock = lockIdle();
    waitStart_ = {function, context};
}

void CSeqThread::setSeqWaitStopFunc(WaitFunc function, void* context) {
    const Lock lock = lockIdle();
    waitStop_ = {function, context};
}

void CSeqThread::setErrorCallback(ErrorFunc function, void* context) {
    const Lock lock = lockIdle();
    error_ = {function, context};
}

void CSeqThread::clearLastError() {
    const Lock lock = lockIdle();
    state_.lastError = {};
}

void CSeqThread::exec(void* argument, bool wait) {
    Lock lock = lockOutsideRun();
    changed_.wait(lock, [&] { return state_.idle(); });
    const std::uint64_t run = state_.run + 1;
    state_ = {};
    state_.run = run;
    state_.argument = argument;
    state_.synchronous = wait || inline_;
    state_.running = state_.resultOwed = true;

    const auto inBackground = [&] { return !state_.synchronous && state_.waitStarted; };
    if (inline_) {
        runSequence(lock);
        // The caller may delete the argument next, which an abort call-back may still be using.
        changed_.wait(lock, [&] { return state_.stopper == std::thread::id{}; });
    } else {
        changed_.notify_all();
        changed_.wait(lock, [&] { return inBackground() || (!state_.running && state_.stopper == std::thread::id{}); });
    }
    state_.resultOwed = false;
    changed_.notify_all();
    if (!inBackground() && state_.lastError.qryCode() != 0) throw state_.lastError;
}

void CSeqThread::abort() {
    Lock lock(mutex_);
    if (!state_.idle() && !state_.insideRun()) abortRun(lock);
}

void CSeqThread::wai(std::uint32_t milliseconds) {
    Lock lock(mutex_);
    if (state_.insideRun()) return;
    if (!waitFor(lock, milliseconds, [&, run = state_.run] { return state_.run != run || state_.idle(); }))
        kSource.raise(kTimeout, "wai() timeout.", "wai()");
}

void CSeqThread::checkLastSequenceStatus() {
    Lock lock = lockOutsideRun();
    changed_.wait(lock, [&] { return !state_.running; });
    if (state_.lastError.qryCode() != 0) throw state_.lastError;
}

bool CSeqThread::isWaiting() const {
    const Lock lock(mutex_);
    return state_.waiting;
}

CSeqThread::ExecStatus CSeqThread::seqExecStatusQ() const {
    const Lock lock(mutex_);
    if (state_.idle()) return kIdle;
    return state_.waiting ? kInHardwareWait : kRunning;
}

bool CSeqThread::isInsideRun() const {
    const Lock lock(mutex_);
    return state_.insideRun();
}

void CSeqThread::requireOutsideRun() const { lockOutsideRun(); }

bool CSeqThread::isAbortRequested() const {
    const Lock lock(mutex_);
    return state_.abortRequested;
}

void CSeqThread::seqWaitStart() { setWaiting(true, waitStart_); }

void CSeqThread::seqWaitStop() { setWaiting(false, waitStop_); }

void CSeqThread::waiAbor(std::uint32_t milliseconds) {
    Lock lock(mutex_);
    if (!waitFor(lock, milliseconds, [&] { return state_.abortRequested; }))
        kSource.raise(kTimeout, "waiAbor() timeout.", "waiAbor()");
}

void CSeqThread::failAbort(const CTestErrorInfo& error) {
    const Lock lock(mutex_);
    state_.abortError = error;
}

CSeqThread::Lock CSeqThread::lockOutsideRun() const {
    Lock lock(mutex_);
    if (state_.insideRun()) kSource.raise(tkr7300_ERROR_INTERNAL, "Sequeunce is in Progress", kFunction);
    return lock;
}

CSeqThread::Lock CSeqThread::lockIdle() {
    Lock lock = lockOutsideRun();
    while (!state_.idle())
        abortRun(lock);
    return lock;
}

// A run between two hardware waits is not interrupted: it sees the request and ends by itself, or it begins a wait.
void CSeqThread::abortRun(Lock& lock) {
    const auto over = [&, run = state_.run] { return state_.run != run || state_.idle(); };
    const auto mustStopHardware = [&] {
        return state_.running && state_.waiting && !state_.hardwareStopped && state_.stopper == std::thread::id{};
    };
    if (state_.running) {
        state_.abortRequested = true;
        changed_.notify_all();
    }
    changed_.wait(lock, [&] { return over() || mustStopHardware(); });
    if (!over()) stopHardware(lock);
    changed_.wait(lock, over);
    if (state_.abortError.qryCode() != 0) throw state_.abortError;
}

void CSeqThread::stopHardware(Lock& lock) {
    const auto abor = abor_;
    void* const argument = state_.argument;
    state_.stopper = std::this_thread::get_id();
    lock.unlock();
    const CTestErrorInfo outcome = outcomeOf([&] {
        if (abor.function) abor.function(argument, abor.context);
    });
    lock.lock();
    state_.stopper = {};
    state_.hardwareStopped = outcome.qryCode() == 0; // else the next abort tries again
    changed_.notify_all();
    if (!state_.hardwareStopped) throw outcome;
}

void CSeqThread::runSequence(Lock& lock) {
    state_.runner = std::this_thread::get_id();
    if (const auto exec = exec_; exec.function) {
        void* const argument = state_.argument;
        lock.unlock();
        CTestErrorInfo outcome = outcomeOf([&] { exec.function(argument, exec.context); });
        lock.lock();
        state_.waiting = false;
        if (state_.abortRequested) outcome = {kAborted, "Aborted", kSource.file, kFunction, __LINE__};
        state_.lastError = outcome;

        const auto handler = error_;
        if (handler.function && outcome.qryCode() != 0 && !state_.synchronous && state_.waitStarted) {
            lock.unlock();
            outcomeOf([&] { handler.function(handler.context, outcome); });
            lock.lock();
        }
    }
    state_.runner = {};
    state_.running = false;
    changed_.notify_all();
}

void CSeqThread::threadProc() {
    Lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [&] { return state_.terminate || state_.running; });
        if (state_.terminate) return;
        runSequence(lock);
    }
}

void CSeqThread::setWaiting(bool waiting, const Callback<WaitFunc>& registered) {
    Lock lock(mutex_);
    state_.waiting = waiting;
    state_.waitStarted |= waiting;
    changed_.notify_all();
    const auto hook = registered;
    lock.unlock();
    try {
        if (hook.function) hook.function(hook.context);
    } catch (...) { // a failing hook must not break the wait
    }
}

template <typename Ready>
bool CSeqThread::waitFor(Lock& lock, std::uint32_t milliseconds, Ready ready) {
    if (milliseconds != kNoLimit)
        return platform::waitFor(changed_, lock, std::chrono::milliseconds(milliseconds), ready);
    changed_.wait(lock, ready);
    return true;
}

} // namespace core
