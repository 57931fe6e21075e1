#include "rig/modules/k7154.h"

#include "modules/vmxt7154/calibration.h"
#include "modules/vmxt7154/registers.h"
#include "rig/models.h"
#include "rig/signal/signal_model.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

namespace rig {

using namespace modules::k7154;

namespace {

const Model<K7154> model("K7154");

constexpr JedecFlash::Chip kChip = {.sectors = 8, .sectorSize = kFlashSectorSize};
constexpr std::uint32_t kWindowSize = 4 * kChip.size() + 4;
constexpr std::uint16_t kFlashBit = kFlashAccess & ~kNormal;
constexpr double kCommonGain = 10; // between attenuator and comparators
constexpr std::uint16_t kVoltmeterStep = 0x100;

void store(std::span<std::uint8_t> bytes, std::uint32_t address, std::uint32_t word) {
    std::memcpy(&bytes[address], &word, sizeof word);
}

/// The module leaves the factory with sound calibration data.
void fill(std::span<std::uint8_t> bytes) {
    std::memcpy(&bytes[kCpldRevisionSector * kFlashSectorSize + kCpldRevisionOffset], "A01", 4);
    const auto words = Calibration().words;
    std::uint32_t address = kCalibrationSector * kFlashSectorSize;
    store(bytes, address, words.size());
    for (std::uint32_t word : words)
        store(bytes, address += 4, word);
    store(bytes, address + 4, std::accumulate(words.begin(), words.end(), 0u));
}

/// The lines behind a code of the trigger field or the arm field.
Lines linesOf(std::uint32_t source) { return source < 8 ? backplaneLine(source) : kAllLines; }

} // namespace

K7154::K7154(const BenchEntry& entry)
    : VxiModule(entry), triggers_(entry.resource, TriggerInput::Role::reader, [this](const Trigger& trigger) {
          onTrigger(trigger);
          return Clock::duration{};
      }) {
    addFlash(kChip, fill);
    setWord(VI_A16_SPACE, a16::kControl, kNormal);
    setWord(VI_A16_SPACE, a16::kInterrupt, kInterrupterOff);
    setWord(VI_A16_SPACE, a16::kStatus, kFirstWithoutOverflow | kSecondWithoutOverflow);
    addMemory(VI_A24_SPACE, kWindowSize);
    onRead(VI_A24_SPACE, 0, kWindowSize, [this](std::uint32_t offset) { return readRegister(offset); });
    onWrite(VI_A24_SPACE, 0, kWindowSize,
            [this](std::uint32_t offset, std::uint16_t value) { writeRegister(offset, value); });
    onWrite(VI_A16_SPACE, a16::kCpldControl, 2, [this](std::uint32_t offset, std::uint16_t value) {
        bool configures = (value & kCpldStart) && command("configure") == Fault::none;
        setWord(VI_A16_SPACE, offset, configures ? value | kCpldDone : value);
    });
}

std::uint16_t K7154::readRegister(std::uint32_t offset) {
    if (word(VI_A16_SPACE, a16::kControl) & kFlashBit) return flash().read(offset / 4);
    if (offset == a24::kVoltmeter)
        return static_cast<std::uint16_t>(word(VI_A24_SPACE, a24::kVoltmeterInput) * kVoltmeterStep);
    return word(VI_A24_SPACE, offset);
}

void K7154::writeRegister(std::uint32_t offset, std::uint16_t value) {
    if (word(VI_A16_SPACE, a16::kControl) & kFlashBit) {
        if (offset % 4 == 2) flash().write(offset / 4, static_cast<std::uint8_t>(value));
    } else if (offset == a24::kMeasure) {
        writeMeasure(value);
    } else {
        setWord(VI_A24_SPACE, offset, value);
    }
}

void K7154::writeMeasure(std::uint16_t value) {
    const std::uint16_t rising = value & static_cast<std::uint16_t>(~word(VI_A24_SPACE, a24::kMeasure));
    setWord(VI_A24_SPACE, a24::kMeasure, value);
    if (rising & kReady) isReady_ = true;
    if (!(value & kReady) || value & kAbort) {
        isReady_ = false;
        measurement_.reset();
    }
    bool armsItself = (word(VI_A24_SPACE, a24::kControl) & kArmField) == kArmAtOnce;
    if (isReady_ && rising & (armsItself ? kSelfTrigger : kReady)) measure(armsItself);
}

std::uint32_t K7154::pair(std::uint32_t high, std::uint32_t low) const {
    return std::uint32_t{word(VI_A24_SPACE, high)} << 16 | word(VI_A24_SPACE, low);
}

/// At the input, and without its sign.
double K7154::thresholdVolts(std::uint32_t dac) const {
    auto code =
        std::find(std::begin(kAttenuatorCodes), std::end(kAttenuatorCodes), word(VI_A24_SPACE, a24::kAttenuator));
    double gain = kCommonGain * std::pow(10, -(code - std::begin(kAttenuatorCodes)) / 20.0);
    return word(VI_A24_SPACE, dac) / kThresholdStepsPerVolt / gain;
}

void K7154::measure(bool isArmed) {
    isReady_ = false;
    const bool isFreeRun = pair(a24::kStopCountHigh, a24::kStopCountLow) == kFreeRunStopCount;
    if (command("measure") != Fault::none || isFreeRun) return; // goes on until it is aborted

    const std::uint32_t windows = pair(a24::kTriggerCountHigh, a24::kTriggerCountLow);
    measurement_ = {isArmed, windows};
    if (windows == 0 || !isTriggered(entry().resource)) countWindows(windows, kMidTurn);
}

void K7154::onTrigger(const Trigger& trigger) {
    std::lock_guard lock(mutex_);
    if (!measurement_) return;
    const std::uint16_t control = word(VI_A24_SPACE, a24::kControl);
    if (trigger.lines & linesOf((control & kArmField) >> 4)) measurement_->isArmed = true;
    const Lines source = linesOf(control & kTriggerField);
    if (!measurement_->isArmed || !(trigger.lines & source)) return;
    const double delay = kFirstStartSeconds + pair(a24::kStartCountHigh, a24::kStartCountLow) / kCountClockHz;
    countWindows(1, trigger.gate(delay + (source == kAllLines ? trigger.secondsToEndOfWrite : 0), windowSeconds()));
}

double K7154::windowSeconds() const {
    double steps =
        pair(a24::kStopCountHigh, a24::kStopCountLow) + 1.0 - pair(a24::kStartCountHigh, a24::kStartCountLow);
    return std::max(0.0, steps / kCountClockHz);
}

void K7154::countWindows(std::uint32_t windows, const Arc& place) {
    const double seconds = windowSeconds() * windows;
    measurement_->pulses[0] +=
        signalModel().readPulseRateHz(thresholdVolts(a24::kPositiveThresholdDac), place) * seconds;
    measurement_->pulses[1] +=
        signalModel().readPulseRateHz(thresholdVolts(a24::kNegativeThresholdDac), place) * seconds;
    measurement_->windowsLeft -= windows;
    if (measurement_->windowsLeft == 0) deliver();
}

void K7154::deliver() {
    // Each window follows a write.
    const auto [volts, spikes] = signalModel().readPopcorn(pair(a24::kTriggerCountHigh, a24::kTriggerCountLow));
    if (volts > thresholdVolts(a24::kPositiveThresholdDac)) measurement_->pulses[0] += spikes;
    if (-volts > thresholdVolts(a24::kNegativeThresholdDac)) measurement_->pulses[1] += spikes;

    const std::uint16_t overflowBits = word(VI_A24_SPACE, a24::kOverflowBits);
    std::uint16_t status = kSequenceEnded;
    auto show = [&](double counted, std::uint32_t high, int overflowBit, std::uint16_t withoutOverflow) {
        auto pulses = static_cast<std::uint32_t>(std::min(counted, 4294967295.0));
        if (overflowBit == 0 || pulses >> overflowBit == 0) status |= withoutOverflow;
        setWord(VI_A24_SPACE, high, static_cast<std::uint16_t>(pulses >> 16));
        setWord(VI_A24_SPACE, high + 4, static_cast<std::uint16_t>(pulses));
    };
    show(measurement_->pulses[0], a24::kFirstResultHigh, overflowBits >> 5 & 0x1F, kFirstWithoutOverflow);
    show(measurement_->pulses[1], a24::kSecondResultHigh, overflowBits & 0x1F, kSecondWithoutOverflow);
    measurement_.reset();
    setWord(VI_A16_SPACE, a16::kStatus, status);
    setWord(VI_A24_SPACE, a24::kMeasure, word(VI_A24_SPACE, a24::kMeasure) & static_cast<std::uint16_t>(~kReady));
    if (!(word(VI_A16_SPACE, a16::kInterrupt) & kInterrupterOff)) signal(kMeasurementEnded >> 8);
}

} // namespace rig
