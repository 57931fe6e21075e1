#include "rig/bus/dsp_module.h"

#include <algorithm>
#include <sstream>
#include <utility>

namespace rig {

using namespace modules::dsp_mailbox;
namespace {

constexpr std::size_t kLoggedParameters = 8;

std::string textOf(std::uint32_t number, std::span<const std::uint32_t> parameters) {
    std::ostringstream text;
    text << "dsp " << number;
    for (std::uint32_t word : parameters.first(std::min(parameters.size(), kLoggedParameters)))
        text << ' ' << static_cast<std::int32_t>(word);
    return text.str();
}

} // namespace

std::vector<std::uint32_t> DspCommand::takeWords(std::size_t count) {
    auto first = parameters_.begin() + taken_;
    taken_ += std::min(count, parameters_.size() - taken_);
    return {first, parameters_.begin() + taken_};
}

DspModule::DspModule(const BenchEntry& entry, ReturnCodes codes)
    : VxiModule(entry), codes_(codes), memory_(kMemoryWords) {
    onRead(VI_A16_SPACE, kControl, 2, [this](std::uint32_t) { return status(); });
    onWrite(VI_A16_SPACE, kControl, 2, [this](std::uint32_t, std::uint16_t bits) { control(bits); });
    boot();
}

DspModule::~DspModule() { shutDown(); }

void DspModule::shutDown() {
    triggers_.reset();
    worker_.request_stop();
    if (worker_.joinable()) worker_.join();
}

void DspModule::refuseWith(std::int16_t code) {
    std::lock_guard lock(mutex_);
    codes_.refused = code;
}

void DspModule::setCommandTime(platform::Clock::duration time) {
    std::lock_guard lock(mutex_);
    commandTime_ = time;
}

void DspModule::boot() {
    answer_.reset();
    stopMeasuring();
    isHanging_ = false;
    std::fill(memory_.begin(), memory_.end(), 0);
    const std::string firmware = option("firmware", "C.01.00.01").substr(0, kFirmwareWords - 1);
    setMemory(kFirmwareText, std::vector<std::uint32_t>(firmware.begin(), firmware.end()));
}

std::uint16_t DspModule::status() {
    answerWhenDue();
    return (isHanging_ || answer_ ? kBusy : 0) | (isMeasuring() && !isUnseen_ ? kMeasuring : 0);
}

void DspModule::control(std::uint16_t bits) {
    if (bits & kReset) {
        boot();
        restart();
    }
    if (bits & kAbort) {
        stopMeasuring();
        if (isHanging_) answer(codes_.aborted, {});
    }
    if (bits & kStart && !(status() & kBusy)) runCommand();
}

void DspModule::runCommand() {
    std::size_t count = std::min(memory(kHeader + kCount), kParameterWords);
    auto first = memory_.begin() + (kParameters - kMemory);
    std::vector<std::uint32_t> parameters(first, first + count);
    std::uint32_t number = memory(kHeader + kCommand);
    Fault fault = isWatched() ? command(textOf(number, parameters)) : Fault::none;
    if (fault == Fault::refuse) return answer(codes_.refused, {});
    if (fault == Fault::timeOut) {
        isHanging_ = true;
        return;
    }

    DspCommand command(number, std::move(parameters));
    std::int16_t code = execute(command);
    auto& results = command.results;
    if (fault == Fault::garbage) std::fill(results.begin(), results.end(), 0xDEADBEEF);
    if (fault == Fault::cut) results.resize(results.size() / 2);
    losesAnswer_ = fault == Fault::lost;
    answer_ = {platform::Clock::now() + commandTime_, code, std::move(results)};
}

/// Whoever looks at the module finds what it has done by then.
void DspModule::answerWhenDue() {
    if (!answer_ || platform::Clock::now() < answer_->due) return;
    answer(answer_->code, answer_->results);
    answer_.reset();
}

void DspModule::answer(std::int16_t code, std::span<const std::uint32_t> results) {
    isHanging_ = false;
    setMemory(kParameters, results);
    setMemory(kHeader + kReturnCode, static_cast<std::uint16_t>(code));
    setMemory(kHeader + kCount, static_cast<std::uint32_t>(results.size()));
    setMemory(kHeader + kState, kDone);
}

void DspModule::measure(Piece next) {
    stopMeasuring();
    next_ = std::move(next);
    if (!worker_.joinable()) worker_ = std::jthread([this](std::stop_token stop) { work(stop); });
    changed_.notify_all();
}

void DspModule::measure(Piece next, Cue cue) {
    if (cue.count == 0 || cue.line == 0 || !isTriggered(entry().resource)) return measure(std::move(next));
    stopMeasuring();
    next_ = std::move(next);
    cue_ = cue;
}

void DspModule::listenAs(TriggerInput::Role role) {
    triggers_.emplace(entry().resource, role, [this](const Trigger& trigger) { return onTrigger(trigger); });
}

platform::Clock::duration DspModule::onTrigger(const Trigger& trigger) {
    std::lock_guard lock(mutex_);
    if (!cue_) return {};
    if (cue_->armingLine == 0 || trigger.lines & cue_->armingLine) isArmed_ = true;
    if (!isArmed_ || !(trigger.lines & cue_->line)) return {};
    trigger_ = &trigger;
    const auto length = takeTrigger();
    trigger_ = nullptr;
    return length;
}

platform::Clock::duration DspModule::takeTrigger() {
    isArmed_ = false;
    const auto length = next_();
    const bool wasLast = cue_->count != Cue::kEndless && --cue_->count == 0;
    if (length && wasLast) next_(); // finds its end, and does what belongs there
    if (!length || wasLast) {
        stopMeasuring();
        signal(kMeasurementEnded >> 8);
    }
    return length.value_or(platform::Clock::duration{});
}

void DspModule::goOnUnseen() {
    if (!std::exchange(isUnseen_, true)) signal(kMeasurementEnded >> 8);
}

void DspModule::stopMeasuring() {
    next_ = nullptr;
    cue_.reset();
    isArmed_ = isUnseen_ = false;
    ++measurement_;
    changed_.notify_all();
}

/// Does the pieces of the measurements, each one when the one before is over.
void DspModule::work(std::stop_token stop) {
    std::unique_lock lock(mutex_);
    while (changed_.wait(lock, stop, [this] { return isMeasuring() && !cue_; }) && !stop.stop_requested()) {
        const std::uint64_t measurement = measurement_;
        auto due = platform::Clock::now();
        while (measurement_ == measurement && !stop.stop_requested()) {
            auto length = next_();
            if (!length) {
                stopMeasuring();
                lock.unlock();
                signal(kMeasurementEnded >> 8);
                lock.lock();
                break;
            }
            due += *length;
            changed_.wait_until(lock, stop, platform::Clock::machineTime(due),
                                [&] { return measurement_ != measurement; });
        }
    }
}

std::uint32_t DspModule::memory(std::uint32_t address) const {
    return address - kMemory < kMemoryWords ? memory_[address - kMemory] : 0;
}

void DspModule::setMemory(std::uint32_t address, std::uint32_t value) {
    if (address - kMemory < kMemoryWords) memory_[address - kMemory] = value;
}

void DspModule::setMemory(std::uint32_t address, std::span<const std::uint32_t> words) {
    for (std::uint32_t word : words)
        setMemory(address++, word);
}

/// The words that stand at a bus address, or null when they are not all in the processor's memory.
std::uint32_t* DspModule::memoryAt(ViUInt16 space, ViBusAddress offset, std::size_t count) {
    const ViBusAddress index = (offset - busOffset(kMemory)) / 4;
    if (space != VI_A32_SPACE || offset % 4 != 0 || offset < busOffset(kMemory)) return nullptr;
    return index + count <= kMemoryWords ? &memory_[index] : nullptr;
}

ViStatus DspModule::moveIn(ViUInt16 space, ViBusAddress offset, std::span<std::uint32_t> values) {
    const std::uint32_t* words = memoryAt(space, offset, values.size());
    if (!words) return VxiModule::moveIn(space, offset, values);
    if (ViStatus status = begin("in", space, offset); status < VI_SUCCESS) return status;
    std::lock_guard lock(mutex_);
    answerWhenDue();
    if (std::exchange(losesAnswer_, false)) return VI_ERROR_BERR;
    std::copy_n(words, values.size(), values.begin());
    return VI_SUCCESS;
}

ViStatus DspModule::moveOut(ViUInt16 space, ViBusAddress offset, std::span<const std::uint32_t> values) {
    std::uint32_t* words = memoryAt(space, offset, values.size());
    if (!words) return VxiModule::moveOut(space, offset, values);
    if (ViStatus status = begin("out", space, offset); status < VI_SUCCESS) return status;
    std::lock_guard lock(mutex_);
    answerWhenDue();
    std::copy(values.begin(), values.end(), words);
    return VI_SUCCESS;
}

} // namespace rig
