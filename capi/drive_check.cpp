#include "capi/drive_check.h"

#include "capi/errors.h"
#include "core/errors/recovery.h"
#include "platform/clock.h"

#include <algorithm>
#include <cmath>
#include <condition_variable>
#include <mutex>
#include <utility>

namespace capi {
namespace {

using namespace std::chrono_literals;

constexpr double kDefaultInterval = 1;
constexpr double kLongestInterval = 60;

/// How long a check is waited for, on the machine's clock. Part of it is the machine's own work, which does not get
/// faster when time does.
platform::Clock::duration patience() {
    return std::max<platform::Clock::duration>(platform::Clock::machineDuration(5s), 2s);
}

} // namespace

struct DriveCheck::State {
    using Lock = std::unique_lock<std::mutex>;

    void run(const Steps&);
    bool awaitTurn(Lock&);
    static CTestErrorInfo checkOnce(const Steps&);

    template <typename Change>
    void change(Change change) {
        const Lock lock(mutex);
        change();
        ++changes;
        changed.notify_all();
    }

    std::mutex mutex; // guards all below
    std::condition_variable changed;
    std::uint64_t changes = 0;
    bool on = true;
    double interval = kDefaultInterval;
    bool paused = false;
    bool stopping = false;
    bool busy = false; // with the instruments
    bool ended = false;
    std::function<void()> afterwards;
};

/// False when the thread is to end.
bool DriveCheck::State::awaitTurn(Lock& lock) {
    while (!stopping) {
        const auto hasChanged = [this, seen = changes] { return changes != seen; };
        const std::chrono::milliseconds wait(static_cast<std::int32_t>(interval * 1000 + 0.1));
        if (!on || paused)
            changed.wait(lock, hasChanged);
        else if (!platform::waitFor(changed, lock, wait, hasChanged))
            return true;
    }
    return false;
}

CTestErrorInfo DriveCheck::State::checkOnce(const Steps& steps) {
    try {
        steps.check();
        return {};
    } catch (...) {
        const CTestErrorInfo fault = caughtError();
        core::ignoreErrors(steps.makeSafe);
        return fault;
    }
}

void DriveCheck::State::run(const Steps& steps) {
    Lock lock(mutex);
    while (awaitTurn(lock)) {
        busy = true;
        lock.unlock();
        const CTestErrorInfo fault = checkOnce(steps);
        lock.lock();
        busy = false;
        changed.notify_all();

        const auto leftOver = std::exchange(afterwards, {});
        lock.unlock();
        if (leftOver)
            core::ignoreErrors(leftOver);
        else if (fault.qryCode() != 0)
            core::ignoreErrors([&] { steps.report(fault); });
        lock.lock();
    }
    ended = true;
    changed.notify_all();
}

DriveCheck::DriveCheck() : state_(std::make_shared<State>()) {}

void DriveCheck::start(Steps steps) {
    thread_ = std::jthread([state = state_, steps = std::move(steps)] { state->run(steps); });
}

void DriveCheck::mode(std::int16_t on, double seconds) {
    kAppSource.require(!std::isnan(seconds));
    state_->change([&] {
        state_->on = on != 0;
        state_->interval = std::clamp(seconds, 0.0, kLongestInterval);
    });
}

void DriveCheck::modeQ(std::int16_t* on, double* seconds) const {
    const State::Lock lock(state_->mutex);
    *on = state_->on;
    *seconds = state_->interval;
}

void DriveCheck::defaultMode() { mode(true, kDefaultInterval); }

void DriveCheck::pause() {
    state_->change([&] { state_->paused = true; });
    State::Lock lock(state_->mutex);
    state_->changed.wait_for(lock, patience(), [&] { return !state_->busy; });
}

void DriveCheck::resume() {
    state_->change([&] { state_->paused = false; });
}

bool DriveCheck::stop(std::function<void()> afterwards) {
    if (!thread_.joinable()) return true;
    state_->change([&] { state_->stopping = true; });

    State::Lock lock(state_->mutex);
    const bool fromReport = thread_.get_id() == std::this_thread::get_id();
    if (!fromReport && state_->changed.wait_for(lock, patience(), [&] { return state_->ended; })) {
        lock.unlock();
        thread_.join();
        return true;
    }
    thread_.detach();
    if (state_->busy) state_->afterwards = std::move(afterwards);
    return !state_->busy;
}

} // namespace capi
