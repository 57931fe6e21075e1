#include "modules/common/dsp/dsp_core.h"

#include "modules/common/dsp_mailbox.h"
#include "modules/common/statuses.h"
#include "platform/clock.h"
#include "platform/failure.h"
#include "platform/recovery.h"

#include <algorithm>
#include <array>
#include <condition_variable>

namespace modules {

using namespace dsp_mailbox;
using platform::Status;

namespace {

constexpr std::int32_t kBootTime = 10; // seconds

// An answer is fetched together with the first results; most commands have no more.
constexpr std::size_t kShortAnswer = 8;

// The pauses between two looks at a command that takes its time.
constexpr auto kFirstPause = std::chrono::microseconds(100);
constexpr auto kLongestPause = std::chrono::milliseconds(10);

/// Looks until `ready()` holds; thrown when that takes longer than `seconds`.
template <typename Ready>
void awaitModule(std::int32_t seconds, Ready ready) {
    if (!platform::pollUntil(std::chrono::seconds(seconds), ready, kFirstPause, kLongestPause))
        throw platform::Failure{driver_status::kNoAnswer};
}

} // namespace

/// The one exchange of commands that a module has, whatever sessions of its driver are open on it.
struct CDspCore::Exchange {
    std::recursive_mutex mutex; // held at least from sending a command to the end of its answer; guards the next two
    bool unanswered = true;     // the last command may still be at work, also one of a session that is closed
    bool givenUp = false;       // its sender has stopped waiting for it

    // An abort must get through while a command hangs, so it has a lock of its own.
    std::mutex startMutex; // guards `starter`; a start is counted only while that is set
    std::condition_variable startEnded;
    const CDspCore* starter = nullptr; // whose start is on its way
    std::atomic<std::uint64_t> starts = 1;
};

CDspCore::CDspCore(const CVisa& visa, ReturnCodes codes)
    : visa_(visa), codes_(codes), exchange_(visa.sharedBySessions<Exchange>()) {}

CDspCore::Hold CDspCore::hold() { return Hold(exchange_->mutex); }

void CDspCore::awaitReady(std::uint16_t statusBit, std::int32_t seconds) {
    awaitModule(seconds, [&] { return !(visa_.viIn16(VI_A16_SPACE, kControl) & statusBit); });
}

void CDspCore::dspOpen() { awaitReady(kBooting, kBootTime); }

void CDspCore::dspReset() {
    const Hold held = hold();
    visa_.viOut16(VI_A16_SPACE, kControl, kReset);
    awaitReady(kBooting, kBootTime);
    exchange_->unanswered = exchange_->givenUp = false;
}

std::string CDspCore::dspFWInfo() {
    std::array<std::uint32_t, kFirmwareWords> words{};
    dspReadBlock(kFirmwareText, words);
    return {words.begin(), std::find(words.begin(), words.end(), 0u)};
}

void CDspCore::chkFWRevision(std::string_view revision, std::size_t count) {
    if (dspFWInfo().substr(0, count) != revision.substr(0, count))
        throw platform::Failure{driver_status::kWrongFirmware};
}

/// A command that hangs would keep all others out, also those that switch the currents off. One whose sender has not
/// seen it hang gets its time first; if the module measures then, it may be the start.
void CDspCore::awaitLastCommand() {
    if (!exchange_->unanswered) return;
    std::uint16_t bits = 0;
    const auto isOver = [&] { return !((bits = visa_.viIn16(VI_A16_SPACE, kControl)) & kBusy); };
    const std::chrono::seconds patience(exchange_->givenUp ? 0 : kTimeout);
    if (!platform::pollUntil(patience, isOver, kFirstPause, kLongestPause)) {
        if ((bits & kMeasuring) && !exchange_->givenUp) throw platform::Failure{driver_status::kNoAnswer};
        dspAbort();
        if (bits & kMeasuring) ++exchange_->starts; // it has ended early, so its results are nobody's
        awaitReady(kBusy, kTimeout);
    }
    exchange_->unanswered = exchange_->givenUp = false;
}

void CDspCore::send(std::uint32_t command, std::span<const std::uint32_t> parameters) {
    if (parameters.size() > kParameterWords) throw platform::Failure{driver_status::kNoRoom};
    awaitLastCommand();
    std::vector<std::uint32_t> message{command, kSent, 0, static_cast<std::uint32_t>(parameters.size())};
    message.insert(message.end(), parameters.begin(), parameters.end());
    visa_.viMoveOut32(VI_A32_SPACE, busOffset(kHeader), message);
    exchange_->unanswered = true;
    visa_.viOut16(VI_A16_SPACE, kControl, kStart);
}

Status CDspCore::dspExec(std::uint32_t command, std::uint32_t value) {
    const Hold held = hold();
    send(command, {&value, 1});
    std::uint16_t bits = 0;
    awaitModule(kTimeout, [&] {
        bits = visa_.viIn16(VI_A16_SPACE, kControl) & (kBusy | kMeasuring);
        return bits != kBusy;
    });
    return bits & kMeasuring ? 0 : statusOf(dspPeek(kHeader + kReturnCode));
}

Status CDspCore::statusOf(std::uint32_t returnCode) const {
    const auto code = static_cast<std::int16_t>(returnCode);
    return code == 0 ? 0 : platform::lookUp(codes_.table, code).value_or(codes_.other);
}

Status CDspCore::exec(std::uint32_t command, std::span<const std::uint32_t> parameters,
                      std::vector<std::uint32_t>& results, std::int32_t seconds) {
    const Hold held = hold();
    send(command, parameters);

    std::array<std::uint32_t, kHeaderWords + kShortAnswer> answer{};
    try {
        awaitModule(seconds, [&] {
            dspReadBlock(kHeader, answer);
            return answer[kState] == kDone;
        });
    } catch (const platform::Failure& failure) {
        exchange_->givenUp = failure.status == driver_status::kNoAnswer;
        throw;
    }
    exchange_->unanswered = false;

    std::size_t count = std::min(answer[kCount], kParameterWords);
    results.assign(answer.begin() + kHeaderWords, answer.begin() + kHeaderWords + std::min(count, kShortAnswer));
    if (count > kShortAnswer) {
        results.resize(count);
        dspReadBlock(kParameters + kShortAnswer, std::span(results).subspan(kShortAnswer));
    }
    return statusOf(answer[kReturnCode]);
}

void CDspCore::dspAbort() { visa_.viOut16(VI_A16_SPACE, kControl, kAbort); }

Status CDspCore::startOwn(const std::function<Status()>& commands) {
    const Hold held = hold();
    auto setStarter = [this](const CDspCore* starter) {
        std::lock_guard lock(exchange_->startMutex);
        exchange_->starter = starter;
        exchange_->startEnded.notify_all();
    };
    if (isStartInDoubt()) dspAbort();
    const bool wasIdle = !(visa_.viIn16(VI_A16_SPACE, kControl) & kMeasuring);
    // The module may have started, or be about to, although its answer was lost. That measurement would take the next
    // triggers, and every later start would be refused. It is this session's until it is known to have stopped.
    const auto takeBack = [&] {
        if (visa_.viIn16(VI_A16_SPACE, kControl) & (kMeasuring | kBusy)) dspAbort();
        doubtfulStart_ = 0;
    };
    Status status = 0;
    platform::FirstError error;
    setStarter(this);
    error.attempt([&] { status = commands(); });
    if (status == 0 && !error.occurred()) {
        ownStart_ = ++exchange_->starts;
    } else if (wasIdle) {
        if (error.occurred()) doubtfulStart_ = ++exchange_->starts;
        platform::ignoreErrors(takeBack);
    }
    setStarter(nullptr);
    error.raise();
    return status;
}

bool CDspCore::startedLast() const { return ownStart_ == exchange_->starts; }

bool CDspCore::isSuperseded() const { return ownStart_ != 0 && !startedLast(); }

bool CDspCore::isStartInDoubt() const { return doubtfulStart_ == exchange_->starts; }

bool CDspCore::dspMeasuring() { return (visa_.viIn16(VI_A16_SPACE, kControl) & kMeasuring) && startedLast(); }

bool CDspCore::isAnyMeasuring() {
    const Hold held = hold();
    awaitLastCommand();
    return visa_.viIn16(VI_A16_SPACE, kControl) & kMeasuring;
}

void CDspCore::abortOwn() {
    std::unique_lock lock(exchange_->startMutex);
    // Whose measurement runs is open until the module has answered another session's start.
    exchange_->startEnded.wait(lock, [this] { return !exchange_->starter || exchange_->starter == this; });
    // A start of this session that hangs is ended as well, but not at the cost of what another one puts out.
    if (startedLast() || isStartInDoubt() ||
        (exchange_->starter == this && !(visa_.viIn16(VI_A16_SPACE, kControl) & kMeasuring)))
        dspAbort();
}

void CDspCore::dspLedDisp(std::uint16_t pattern) { visa_.viOut16(VI_A16_SPACE, kLights, pattern); }

std::uint32_t CDspCore::dspPeek(std::uint32_t address) {
    std::uint32_t value = 0;
    dspReadBlock(address, {&value, 1});
    return value;
}

void CDspCore::dspPoke(std::uint32_t address, std::uint32_t value) { dspWriteBlock(address, {&value, 1}); }

void CDspCore::dspReadBlock(std::uint32_t address, std::span<std::uint32_t> words) {
    visa_.viMoveIn32(VI_A32_SPACE, busOffset(address), words);
}

void CDspCore::dspWriteBlock(std::uint32_t address, std::span<const std::uint32_t> words) {
    visa_.viMoveOut32(VI_A32_SPACE, busOffset(address), words);
}

Status CDspExecParam::exec(std::uint32_t command) {
    taken_ = 0;
    results_.clear();
    std::vector<std::uint32_t> parameters;
    parameters.swap(words_);
    return status_ = dsp_.exec(command, parameters, results_);
}

void CDspExecParam::execUndo(std::uint32_t command) {
    try {
        exec(command);
    } catch (const platform::Failure&) {
    }
}

std::uint32_t CDspExecParam::next() {
    if (taken_ < results_.size()) return results_[taken_++];
    if (status_ == 0) throw platform::Failure{driver_status::kNoAnswer};
    return 0;
}

} // namespace modules
