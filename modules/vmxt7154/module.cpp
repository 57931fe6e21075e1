#include "modules/vmxt7154/module.h"

#include "platform/clock.h"

#include <array>

namespace modules::k7154 {

using driver_status::kBusy;
using platform::status;

namespace {

constexpr platform::Status kInvalidSetup = status(0xBFFC0D33);
constexpr platform::Status kCpldFailure = status(0xBFFC0D34);
constexpr platform::Status kDataCorrupt = status(0xBFFC0D36);
constexpr platform::Status kChecksumError = status(0xBFFC0D31);

constexpr platform::StatusText kTexts[] = {
    {0xBFFC0D31, "System checksum error."},
    {0xBFFC0D32, "Invalid calibration data."},
    {0xBFFC0D33, "Setup parameters are invalid."},
    {0xBFFC0D34, "CPLD configuration error."},
    {0xBFFC0D35, "Overflow error."},
    {0xBFFC0D36, "Data corrupt."},
    {0xBFFC0D37, "Calibration data corrupt."},
};

constexpr std::int16_t kInput = 8; // the source that the polarity belongs to
constexpr std::int16_t kSelf = 9;  // arm source only
constexpr std::int16_t kHighestAttenuation = kAttenuationTable.highestKey;
constexpr std::int32_t kOverflowed = 0x7FFFFFFF;

enum Led : std::int16_t { kLedIdle = 2, kLedMeasuring = 3 };

std::uint16_t high(std::uint32_t value) { return static_cast<std::uint16_t>(value >> 16); }
std::uint16_t low(std::uint32_t value) { return static_cast<std::uint16_t>(value); }

} // namespace

CVmxt7154::CVmxt7154(const std::string& resource, bool idQuery, bool reset)
    : CTkr715x(kModelCode, resource, idQuery, {platform::QueueOrder::latestFirst, kTexts}) {
    trigger_.setSeq([this] { return seqStartHandle(); });
    trigger_.setAbort([this] { seqAbortHandle(); });
    event_.emplace(resource, [this](std::uint16_t message) { eventHandle(message); });
    if (!reset) return;
    try {
        this->reset();
    } catch (const platform::Failure&) {
        close();
        throw;
    }
}

void CVmxt7154::close() {
    trigger_.close();
    try {
        if (cpldStat_) ledStat(kLedMeasuring);
        irqStat(false);
    } catch (const platform::Failure&) {
        // The module no longer answers; the session closes all the same.
    }
    event_.reset();
}

void CVmxt7154::outOfRange(Where where) {
    errorReport(driver_status::kOutOfRange, "Out of Range .\\vmxt7154.cpp (" + std::to_string(where.line()) + ")");
}

void CVmxt7154::invalidParameter(Where where) {
    errorReport(driver_status::kOutOfRange, "Invalid Parameter .\\vmxt7154.cpp (" + std::to_string(where.line()) + ")");
}

void CVmxt7154::reset() {
    cpldConfig(0);
    checkCpldRev();
    platform::Status damagedCalibration = 0;
    try {
        loadCalData();
    } catch (const platform::Failure& error) {
        // Defaults stand in for damaged items, so the module can be set up; the caller hears of it at the end.
        if (error.status != kChecksumError) throw;
        damagedCalibration = error.status;
    }
    regReset();
    trigger_.abor();
    if (damagedCalibration) throw platform::Failure{damagedCalibration};
}

void CVmxt7154::cpldConfig(std::uint16_t number) {
    cpldStat_ = false;
    std::unique_lock lock(registers_);
    out(a16::kControl, kNormal);
    out(a16::kCpldSelect, static_cast<std::uint16_t>((in(a16::kCpldSelect) & ~kCpldDone) | number << 8));
    auto idle = static_cast<std::uint16_t>(in(a16::kCpldControl) & ~kCpldDone);
    out(a16::kCpldControl, idle);
    out(a16::kCpldControl, idle | kCpldStart);
    platform::sleepFor(std::chrono::milliseconds(100));
    bool isDone = false;
    for (int reads = 0; reads < 10 && !isDone; ++reads)
        isDone = (in(a16::kCpldControl)&kCpldDone) == kCpldDone;
    if (isDone) {
        out(a16::kControl, kLocalReset);
        out(a16::kControl, kNormal);
    }
    lock.unlock();
    if (!isDone) errorReport(kCpldFailure, "cpldConfig");
    cpldStat_ = true;
}

void CVmxt7154::regReset() {
    {
        std::lock_guard lock(registers_);
        out(a16::kControl, kNormal);
    }
    measReady(false);
    gatePol(0);
    trigPol(1);
    armPol(1);
    trigSour(kInput);
    armSour(kInput);
    trigCoun(1);
    trigDel(1e-7);
    hyst(1);
    attMode(1);
    att(kHighestAttenuation);
    thr(0.8, -0.8);
    irqStat(true);
}

void CVmxt7154::setField(a24::Register offset, std::uint16_t field, std::uint16_t value) {
    std::uint16_t old = in(offset);
    auto fresh = static_cast<std::uint16_t>((old & ~field) | value);
    if (fresh != old) out(offset, fresh);
}

std::uint32_t CVmxt7154::inPair(a24::Register high, a24::Register low) const {
    std::uint32_t upper = in(high);
    return upper << 16 | in(low);
}

void CVmxt7154::outPair(a24::Register highOffset, a24::Register lowOffset, std::uint32_t value) {
    out(highOffset, high(value));
    out(lowOffset, low(value));
}

// The input's code tells its polarity: 8 and 9 for the trigger, 0x80 and 0x90 for the arm.

void CVmxt7154::trigPol(std::int16_t polarity) {
    requireValid(polarity == 0 || polarity == 1);
    dataStat_ = false;
    trigPol_ = polarity;
    std::lock_guard lock(registers_);
    int code = in(a24::kControl)&kTriggerField;
    if (code == kInput || code == kInput + 1)
        setField(a24::kControl, kTriggerField, static_cast<std::uint16_t>(kInput + polarity));
}

void CVmxt7154::armPol(std::int16_t polarity) {
    requireValid(polarity == 0 || polarity == 1);
    dataStat_ = false;
    armPol_ = polarity;
    std::lock_guard lock(registers_);
    int code = (in(a24::kControl)&kArmField) >> 4;
    if (code == kInput || code == kInput + 1)
        setField(a24::kControl, kArmField, static_cast<std::uint16_t>((kInput + polarity) << 4));
}

void CVmxt7154::gatePol(std::uint16_t polarity) {
    requireValid(polarity <= 1);
    dataStat_ = false;
    std::lock_guard lock(registers_);
    setField(a24::kControl, kGatePolarity, polarity ? kGatePolarity : 0);
}

std::int16_t CVmxt7154::gatePol_Q() const {
    std::lock_guard lock(registers_);
    return in(a24::kControl)&kGatePolarity ? 1 : 0;
}

void CVmxt7154::trigSour(std::int16_t source) {
    requireValid(source >= 0 && source <= kInput);
    dataStat_ = false;
    measReady(false);
    std::lock_guard lock(registers_);
    setField(a24::kControl, kTriggerField, static_cast<std::uint16_t>(source == kInput ? kInput + trigPol_ : source));
}

std::int16_t CVmxt7154::trigSour_Q() {
    std::unique_lock lock(registers_);
    auto code = static_cast<std::int16_t>(in(a24::kControl)&kTriggerField);
    lock.unlock();
    requireValid(code <= kInput + 1);
    return std::min(code, kInput);
}

void CVmxt7154::armSour(std::int16_t source) {
    requireValid(source >= 0 && source <= kSelf);
    dataStat_ = false;
    measReady(false);
    std::lock_guard lock(registers_);
    int code = source == kSelf ? kArmAtOnce >> 4 : source == kInput ? kInput + armPol_ : source;
    setField(a24::kControl, kArmField, static_cast<std::uint16_t>(code << 4));
}

std::int16_t CVmxt7154::armSour_Q() {
    std::unique_lock lock(registers_);
    int field = in(a24::kControl)&kArmField;
    lock.unlock();
    requireValid(field <= kArmAtOnce);
    return field == kArmAtOnce ? kSelf : std::min(static_cast<std::int16_t>(field >> 4), kInput);
}

void CVmxt7154::trigCoun(std::int32_t count) {
    requireRange(count >= 1);
    dataStat_ = false;
    std::lock_guard lock(registers_);
    outPair(a24::kTriggerCountHigh, a24::kTriggerCountLow, static_cast<std::uint32_t>(count));
}

std::int32_t CVmxt7154::trigCoun_Q() const {
    std::lock_guard lock(registers_);
    return static_cast<std::int32_t>(inPair(a24::kTriggerCountHigh, a24::kTriggerCountLow));
}

void CVmxt7154::aper(double seconds) {
    requireRange(seconds >= 2.5e-8 && seconds <= 0.025);
    dataStat_ = false;
    setWindow(trigDel_, seconds);
    aper_ = seconds;
}

void CVmxt7154::trigDel(double seconds) {
    requireRange(seconds >= 1e-7 && seconds <= 0.024);
    dataStat_ = false;
    setWindow(seconds, aper_);
    trigDel_ = seconds;
}

void CVmxt7154::setWindow(double delay, double aperture) {
    auto start = static_cast<std::uint32_t>((delay - kFirstStartSeconds) * kCountClockHz + 0.5);
    auto stop = static_cast<std::uint32_t>((delay + aperture - kFirstStopSeconds) * kCountClockHz + 0.5);
    std::lock_guard lock(registers_);
    outPair(a24::kStartCountHigh, a24::kStartCountLow, start);
    outPair(a24::kStopCountHigh, a24::kStopCountLow, stop);
}

void CVmxt7154::ovflBit(std::int16_t first, std::int16_t second) {
    requireRange(first >= 8 && first <= 31 && second >= 8 && second <= 31);
    std::lock_guard lock(registers_);
    out(a24::kOverflowBits, static_cast<std::uint16_t>((in(a24::kOverflowBits)&0xFC00) | first << 5 | second));
}

std::pair<std::int16_t, std::int16_t> CVmxt7154::ovflBit_Q() const {
    std::lock_guard lock(registers_);
    std::uint16_t bits = in(a24::kOverflowBits);
    return {bits >> 5 & 0x1F, bits & 0x1F};
}

void CVmxt7154::ledStat(std::int16_t state) {
    requireValid(state >= 0 && state <= 3);
    std::lock_guard lock(registers_);
    setField(a24::kMeasure, kLedField, static_cast<std::uint16_t>(state));
}

std::int16_t CVmxt7154::ledStat_Q() const {
    std::lock_guard lock(registers_);
    return static_cast<std::int16_t>(in(a24::kMeasure)&kLedField);
}

std::pair<std::int32_t, std::int32_t> CVmxt7154::counData_Q() const {
    std::lock_guard lock(registers_);
    auto first = static_cast<std::int32_t>(inPair(a24::kFirstResultHigh, a24::kFirstResultLow));
    return {first, static_cast<std::int32_t>(inPair(a24::kSecondResultHigh, a24::kSecondResultLow))};
}

void CVmxt7154::measReady(bool ready) {
    std::lock_guard lock(registers_);
    std::uint16_t old = in(a24::kMeasure);
    out(a24::kMeasure, static_cast<std::uint16_t>(ready ? old | kReady : old & ~kReady));
}

bool CVmxt7154::isMeasuring() const {
    try {
        std::lock_guard lock(registers_);
        return in(a24::kMeasure)&kReady;
    } catch (const platform::Failure&) {
        return false;
    }
}

void CVmxt7154::pulse(std::uint16_t bit, std::initializer_list<bool> levels) {
    std::lock_guard lock(registers_);
    for (bool level : levels) { // the module may change other bits meanwhile
        std::uint16_t others = in(a24::kMeasure) & static_cast<std::uint16_t>(~bit);
        out(a24::kMeasure, static_cast<std::uint16_t>(level ? others | bit : others));
    }
}

void CVmxt7154::interruptMask(bool measuring) {
    std::lock_guard lock(registers_);
    out(a16::kHostRequest, static_cast<std::uint16_t>((in(a16::kHostRequest)&0xFF) | (measuring ? 0x7E00 : 0xFF00)));
}

void CVmxt7154::irqStat(bool on) {
    std::lock_guard lock(registers_);
    out(a16::kInterrupt, on ? 0 : 0xFF80); // the module interrupts on level 0
}

void CVmxt7154::initImmSeq() {
    Run before = Run::none; // a refused start stays a sequence: only an abort makes room for free run then
    if (!run_.compare_exchange_strong(before, Run::sequence) && before == Run::free)
        errorReport(kBusy, "in initImmSeq()");
    start("in initImmSeq()");
}

void CVmxt7154::start(const char* text) {
    platform::Status status;
    try {
        status = trigger_.initImm();
    } catch (const CTrigSys::xInitIgnored&) {
        status = kBusy;
    }
    if (status) errorReport(status, text);
}

platform::Status CVmxt7154::seqStartHandle() {
    try {
        std::int16_t armSource = armSour_Q();
        if (armSource == trigSour_Q() && armSource < kInput) throw platform::Failure{kInvalidSetup};
        dataStat_ = false;
        ledStat(kLedMeasuring);
        if (attMode_) att(targAtt_);
        interruptMask(true);
        measReady(true);
        if (armSource == kSelf) pulse(kSelfTrigger, {true, false, true});
        return 0;
    } catch (const platform::Failure& error) {
        tryRest();
        return error.status;
    }
}

void CVmxt7154::rest() {
    if (attMode_) att(kHighestAttenuation);
    ledStat(kLedIdle);
}

void CVmxt7154::tryRest() {
    try {
        rest();
    } catch (const platform::Failure&) {
        // The first failure counts, and at the end of a measurement there is nobody to tell.
    }
}

void CVmxt7154::aborSeq() {
    if (run_ != Run::free) trigger_.abor();
}

void CVmxt7154::seqAbortHandle() {
    pulse(kAbort, {false, true, false});
    measReady(false); // else the next start would change nothing
    interruptMask(false);
    run_ = Run::none;
    dataStat_ = false;
    rest();
}

void CVmxt7154::eventHandle(std::uint16_t message) {
    if (message != kMeasurementEnded || isMeasuring()) return; // perhaps the late signal of an aborted measurement
    tryRest(); // before anybody who waits may start the next measurement
    if (run_.exchange(Run::none) == Run::sequence) dataStat_ = true;
    trigger_.operationComplete();
}

std::pair<std::int32_t, std::int32_t> CVmxt7154::fetch_Q() {
    wai();
    if (!dataStat_) errorReport(kDataCorrupt, "fetch_Q");
    auto counts = counData_Q();
    std::lock_guard lock(registers_);
    std::uint16_t status = in(a16::kStatus);
    if (!(status & kFirstWithoutOverflow)) counts.first = kOverflowed;
    if (!(status & kSecondWithoutOverflow)) counts.second = kOverflowed;
    return counts;
}

std::uint32_t CVmxt7154::stopCoun_Q() const {
    std::lock_guard lock(registers_);
    return inPair(a24::kStopCountHigh, a24::kStopCountLow) & kFreeRunStopCount;
}

void CVmxt7154::stopCoun(std::uint32_t count) {
    std::lock_guard lock(registers_);
    outPair(a24::kStopCountHigh, a24::kStopCountLow, count);
}

void CVmxt7154::initFrun() {
    const std::int16_t armSource = armSour_Q();
    const std::uint32_t stopCount = stopCoun_Q();
    Run before = Run::none;
    if (!run_.compare_exchange_strong(before, Run::free)) errorReport(kBusy, "in initFrun()");
    savedArmSource_ = armSource;
    savedStopCount_ = stopCount;
    armSour(kSelf);
    stopCoun(kFreeRunStopCount);
    start("in initFrun()");
}

void CVmxt7154::aborFrun() {
    if (run_ != Run::free) return;
    trigger_.abor();
    stopCoun(savedStopCount_);
    armSour(savedArmSource_);
}

} // namespace modules::k7154
