#include "modules/common/dsp_core.h"

#include "modules/common/driver_error.h"
#include "modules/common/dsp_mailbox.h"
#include "platform/clock.h"

#include <algorithm>
#include <array>
#include <map>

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
    const auto deadline = platform::Clock::now() + std::chrono::seconds(seconds);
    platform::Clock::duration pause = kFirstPause;
    while (!ready()) {
        if (platform::Clock::now() >= deadline) throw DriverError(driver_status::kNoAnswer);
        platform::sleepFor(pause);
        pause = std::min<platform::Clock::duration>(2 * pause, kLongestPause);
    }
}

std::shared_ptr<DspExchange> exchangeWith(std::uint16_t logicalAddress) {
    static std::mutex mutex; // guards the map
    static std::map<std::uint16_t, std::weak_ptr<DspExchange>> exchanges;
    std::lock_guard lock(mutex);
    auto& known = exchanges[logicalAddress];
    auto exchange = known.lock();
    if (!exchange) known = exchange = std::make_shared<DspExchange>();
    return exchange;
}

} // namespace

CDspCore::CDspCore(const CVisa& visa, ReturnCodes codes)
    : visa_(visa), codes_(codes), exchange_(exchangeWith(visa.viGetAttribute(VI_ATTR_VXI_LA))) {}

void CDspCore::awaitReady(std::uint16_t statusBit, std::int32_t seconds) {
    awaitModule(seconds, [&] { return !(visa_.viIn16(VI_A16_SPACE, kControl) & statusBit); });
}

void CDspCore::dspOpen() { awaitReady(kBooting, kBootTime); }

void CDspCore::dspReset() {
    std::lock_guard lock(exchange_->mutex);
    visa_.viOut16(VI_A16_SPACE, kControl, kReset);
    awaitReady(kBooting, kBootTime);
    exchange_->unanswered = false;
}

std::string CDspCore::dspFWInfo() {
    std::array<std::uint32_t, kFirmwareWords> words{};
    dspReadBlock(kFirmwareText, words);
    return {words.begin(), std::find(words.begin(), words.end(), 0u)};
}

void CDspCore::chkFWRevision(std::string_view revision, std::size_t count) {
    if (dspFWInfo().substr(0, count) != revision.substr(0, count)) throw DriverError(driver_status::kWrongFirmware);
}

void CDspCore::send(std::uint32_t command, std::span<const std::uint32_t> parameters) {
    if (parameters.size() > kParameterWords) throw DriverError(driver_status::kNoRoom);
    if (exchange_->unanswered) awaitReady(kBusy, kTimeout);
    std::vector<std::uint32_t> message{command, kSent, 0, static_cast<std::uint32_t>(parameters.size())};
    message.insert(message.end(), parameters.begin(), parameters.end());
    visa_.viMoveOut32(VI_A32_SPACE, busOffset(kHeader), message);
    exchange_->unanswered = true;
    visa_.viOut16(VI_A16_SPACE, kControl, kStart);
}

Status CDspCore::exec(std::uint32_t command, std::span<const std::uint32_t> parameters,
                      std::vector<std::uint32_t>& results, std::int32_t seconds) {
    std::lock_guard lock(exchange_->mutex);
    send(command, parameters);

    std::array<std::uint32_t, kHeaderWords + kShortAnswer> answer{};
    awaitModule(seconds, [&] {
        dspReadBlock(kHeader, answer);
        return answer[kState] == kDone;
    });
    exchange_->unanswered = false;

    std::size_t count = std::min(answer[kCount], kParameterWords);
    results.assign(answer.begin() + kHeaderWords, answer.begin() + kHeaderWords + std::min(count, kShortAnswer));
    if (count > kShortAnswer) {
        results.resize(count);
        dspReadBlock(kParameters + kShortAnswer, std::span(results).subspan(kShortAnswer));
    }
    return codes_.status(static_cast<std::int16_t>(answer[kReturnCode]));
}

void CDspCore::dspAbort() { visa_.viOut16(VI_A16_SPACE, kControl, kAbort); }

/// A command at work may be the one that starts the measurement.
bool CDspCore::dspMeasuring() { return visa_.viIn16(VI_A16_SPACE, kControl) & (kMeasuring | kBusy); }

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
    } catch (const DriverError&) {
    }
}

std::uint32_t CDspExecParam::next() {
    if (taken_ < results_.size()) return results_[taken_++];
    if (status_ == 0) throw DriverError(driver_status::kNoAnswer);
    return 0;
}

} // namespace modules
