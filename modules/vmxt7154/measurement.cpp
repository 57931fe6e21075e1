// Measurement and free run. The module does one of them at a time, for one of its sessions; only that session touches
// the attenuator and the ready bit. Each start, end and abort happens whole under the module's lock.
#include "modules/vmxt7154/module.h"
#include "modules/vmxt7154/statuses.h"

namespace modules::k7154 {

using driver_status::kBusy;

namespace {

constexpr std::int32_t kOverflowed = 0x7FFFFFFF;

} // namespace

void CVmxt7154::initImmSeq() {
    constexpr char text[] = "in initImmSeq()";
    std::lock_guard lock(registers_);
    if (isFreeRunning()) errorReport(kBusy, text);
    seqStat_ = true;
    start(Run::sequence, text);
}

void CVmxt7154::initFrun() {
    constexpr char text[] = "in initFrun()";
    std::lock_guard lock(registers_);
    if (seqStat_) errorReport(kBusy, text);
    start(Run::free, text);
}

void CVmxt7154::start(Run run, const char* text) {
    if (shared_->runner) errorReport(kBusy, text);
    trigger_.setSeq([this, run] { return seqStartHandle(run); });
    try {
        check(trigger_.initImm(), text);
    } catch (const CTrigSys::xInitIgnored&) {
        errorReport(kBusy, text);
    }
}

platform::Status CVmxt7154::seqStartHandle(Run run) {
    try {
        if (!shared_->isKnown) takeOver();
        if (shared_->mayBeArmed) stop(); // the last run could not be ended
        putBack();
        if (run == Run::free) setUpFreeRun();
        arm();
        shared_->run = run;
        shared_->runner = this;
        return 0;
    } catch (const platform::Failure& failure) {
        tryRest();
        return failure.status;
    }
}

/// The last session may have closed without ending its run, and what a free run had replaced has gone with it.
void CVmxt7154::takeOver() {
    if (in(a24::kMeasure)&kReady) shared_->mayBeArmed = true;
    if (stopCount() == kFreeRunStopCount) writeWindow(window_);
    shared_->isKnown = true;
}

std::uint32_t CVmxt7154::stopCount() const {
    return inPair(a24::kStopCountHigh, a24::kStopCountLow) & kFreeRunStopCount;
}

void CVmxt7154::setUpFreeRun() {
    const Shared::Saved saved{armSour_Q(), stopCount()};
    shared_->saved = saved;
    writeArmSource(kSelf);
    outPair(a24::kStopCountHigh, a24::kStopCountLow, kFreeRunStopCount);
}

/// What a free run has replaced stays saved until all of it is back.
void CVmxt7154::putBack() {
    if (!shared_->saved) return;
    outPair(a24::kStopCountHigh, a24::kStopCountLow, shared_->saved->stopCount);
    writeArmSource(shared_->saved->armSource);
    shared_->saved.reset();
}

void CVmxt7154::arm() {
    const std::int16_t armSource = armSour_Q();
    if (armSource == trigSour_Q() && armSource < kInput) throw platform::Failure{kInvalidSetup};
    dataStat_ = false;
    ownStart_ = ++shared_->starts;
    ledStat(kLedMeasuring);
    if (attMode_) att(targAtt_);
    irqStat(true); // a session that began without a reset may find it off
    interruptMask(true);
    shared_->mayBeArmed = true;
    measReady(true);
    if (armSource == kSelf) pulse(kSelfTrigger, {true, false, true});
}

void CVmxt7154::stop() {
    pulse(kAbort, {false, true, false});
    measReady(false); // else the next start would change nothing
    interruptMask(false);
    shared_->mayBeArmed = false;
}

void CVmxt7154::rest() {
    if (attMode_) att(kHighestAttenuation);
    ledStat(kLedIdle);
    putBack();
}

void CVmxt7154::tryRest() {
    try {
        rest();
    } catch (const platform::Failure&) {
        // The first failure counts, and at the end of a measurement there is nobody to tell.
    }
}

void CVmxt7154::aborSeq() {
    std::lock_guard lock(registers_);
    if (!isFreeRunning()) trigger_.abor();
}

/// Also ends what is left of a free run whose first abort has failed.
void CVmxt7154::aborFrun() {
    std::lock_guard lock(registers_);
    if (isFreeRunning() || (!shared_->runner && shared_->saved)) trigger_.abor();
}

/// The module is free for the next start even when it doesn't answer: that start does what is left undone here.
void CVmxt7154::seqAbortHandle() {
    std::lock_guard lock(registers_);
    seqStat_ = dataStat_ = false;
    if (shared_->runner && shared_->runner != this) return;
    shared_->runner = nullptr;
    stop();
    rest();
}

/// Whoever's run it is: the other session's waits notice by themselves.
void CVmxt7154::abortAny() {
    std::lock_guard lock(registers_);
    if (CVmxt7154* runner = shared_->runner.exchange(nullptr)) runner->seqStat_ = false;
    trigger_.abor();
}

/// Every session on the module gets its signals, and one may be the late signal of an aborted measurement.
void CVmxt7154::eventHandle(std::uint16_t message) {
    std::lock_guard lock(registers_);
    if (message != kMeasurementEnded || shared_->runner != this || isMeasuring()) return;
    shared_->mayBeArmed = false;
    tryRest();
    dataStat_ = shared_->run == Run::sequence;
    seqStat_ = false;
    shared_->runner = nullptr;
    trigger_.operationComplete();
}

std::pair<std::int32_t, std::int32_t> CVmxt7154::fetch_Q() {
    wai();
    std::lock_guard lock(registers_);
    if (!dataStat_ || ownStart_ != shared_->starts) errorReport(kDataCorrupt, "fetch_Q");
    auto counts = counData_Q();
    const std::uint16_t status = in(a16::kStatus);
    if (!(status & kFirstWithoutOverflow)) counts.first = kOverflowed;
    if (!(status & kSecondWithoutOverflow)) counts.second = kOverflowed;
    return counts;
}

} // namespace modules::k7154
