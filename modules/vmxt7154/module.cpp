#include "modules/vmxt7154/module.h"

#include "modules/vmxt7154/statuses.h"
#include "platform/clock.h"
#include "platform/recovery.h"

#include <algorithm>

namespace modules::k7154 {

namespace {

constexpr ErrorRules kErrorRules{platform::QueueOrder::latestFirst, kErrorTable, ".\\vmxt7154.cpp"};

std::uint16_t high(std::uint32_t value) { return static_cast<std::uint16_t>(value >> 16); }
std::uint16_t low(std::uint32_t value) { return static_cast<std::uint16_t>(value); }

} // namespace

CVmxt7154::CVmxt7154(const std::string& resource, bool idQuery, bool reset)
    : CTkr715x(kModelCode, resource, idQuery, kErrorRules) {
    trigger_.setAbort([this] { seqAbortHandle(); });
    trigger_.setMeasuring([this] { return shared_->runner == this; });
    event_.emplace(resource, [this](std::uint16_t message) { eventHandle(message); });
    {
        std::lock_guard lock(registers_);
        ++shared_->sessions;
    }
    if (!reset) return;
    try {
        this->reset();
    } catch (...) {
        close();
        throw;
    }
}

void CVmxt7154::close() {
    trigger_.close();
    event_.reset();
    std::lock_guard lock(registers_);
    const bool isLast = --shared_->sessions == 0;
    const auto leave = [&] {
        if (shared_->runner == this || (!shared_->runner && (shared_->mayBeArmed || shared_->saved))) trigger_.abor();
        if (isLast && cpldStat_) ledStat(kLedMeasuring);
        if (isLast) irqStat(false);
    };
    // Nobody can call again, so it is tried twice. The session closes all the same.
    platform::ignoreErrors([&] { platform::tryTwice(leave); });
}

void CVmxt7154::reset() {
    std::lock_guard lock(registers_);
    bool isCalibrationDamaged = false;
    try {
        cpldConfig(0);
        checkCpldRev();
        isCalibrationDamaged = !loadCalDataOrDefaults();
        regReset();
    } catch (const platform::Failure&) {
        try {
            abortAny(); // no signal would end the waits any more
        } catch (const platform::Failure&) {
        }
        throw;
    }
    abortAny();
    shared_->isKnown = true;
    if (isCalibrationDamaged) throw SettledFailure{{kChecksumError}};
}

/// False when defaults stand in for damaged items; the module can be set up with them.
bool CVmxt7154::loadCalDataOrDefaults() {
    try {
        loadCalData();
        return true;
    } catch (const platform::Failure& failure) {
        if (failure.status != kChecksumError) throw;
        return false;
    }
}

void CVmxt7154::cpldConfig(std::uint16_t number) {
    cpldStat_ = false;
    std::lock_guard lock(registers_);
    out(a16::kControl, kNormal);
    out(a16::kCpldSelect, static_cast<std::uint16_t>((in(a16::kCpldSelect) & ~kCpldDone) | number << 8));
    auto idle = static_cast<std::uint16_t>(in(a16::kCpldControl) & ~kCpldDone);
    out(a16::kCpldControl, idle);
    out(a16::kCpldControl, idle | kCpldStart);
    platform::sleepFor(std::chrono::milliseconds(100));
    bool isDone = false;
    for (int reads = 0; reads < 10 && !isDone; ++reads)
        isDone = (in(a16::kCpldControl)&kCpldDone) == kCpldDone;
    if (!isDone) errorReport(kCpldFailure, "cpldConfig");
    out(a16::kControl, kLocalReset);
    out(a16::kControl, kNormal);
    cpldStat_ = true;
}

void CVmxt7154::regReset() {
    out(a16::kControl, kNormal);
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
    std::lock_guard lock(registers_);
    auto code = static_cast<std::int16_t>(in(a24::kControl)&kTriggerField);
    requireValid(code <= kInput + 1);
    return std::min(code, kInput);
}

void CVmxt7154::armSour(std::int16_t source) {
    requireValid(source >= 0 && source <= kSelf);
    dataStat_ = false;
    std::lock_guard lock(registers_);
    writeArmSource(source);
    if (shared_->saved) shared_->saved->armSource = source; // it outlasts a free run
}

void CVmxt7154::writeArmSource(std::int16_t source) {
    measReady(false);
    int code = source == kSelf ? kArmAtOnce >> 4 : source == kInput ? kInput + armPol_ : source;
    setField(a24::kControl, kArmField, static_cast<std::uint16_t>(code << 4));
}

std::int16_t CVmxt7154::armSour_Q() {
    std::lock_guard lock(registers_);
    int field = in(a24::kControl)&kArmField;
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
    std::lock_guard lock(registers_);
    setWindow({window_.delay, seconds});
}

void CVmxt7154::trigDel(double seconds) {
    requireRange(seconds >= 1e-7 && seconds <= 0.024);
    std::lock_guard lock(registers_);
    setWindow({seconds, window_.aperture});
}

CVmxt7154::Window CVmxt7154::window() const {
    std::lock_guard lock(registers_);
    return window_;
}

/// The registers and the kept window change together, or neither does.
void CVmxt7154::setWindow(Window window) {
    dataStat_ = false;
    try {
        writeWindow(window);
    } catch (const platform::Failure&) {
        try {
            writeWindow(window_);
        } catch (const platform::Failure&) {
        }
        throw;
    }
    window_ = window;
}

/// During a free run the stop count waits for its end.
void CVmxt7154::writeWindow(Window window) {
    auto count = [](double seconds) { return static_cast<std::uint32_t>(seconds * kCountClockHz + 0.5); };
    const std::uint32_t stop = count(window.delay + window.aperture - kFirstStopSeconds);
    outPair(a24::kStartCountHigh, a24::kStartCountLow, count(window.delay - kFirstStartSeconds));
    if (shared_->saved)
        shared_->saved->stopCount = stop;
    else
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
    out(a16::kInterrupt, on ? 0 : kInterrupterOff); // the module interrupts on level 0
}

} // namespace modules::k7154
