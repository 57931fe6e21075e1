#include "core/sequencer/built_in/fixed_sequences.h"

#include "core/errors/recovery.h"

#include <cmath>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr Range kCounts{1, 1000000};
constexpr double kSectionGap = 1e-5;    // stays free between two sections
constexpr double kRevolutionGap = 2e-5; // and before the next index

constexpr TriggerUse kWriting{.write = true, .dataGenerator = true};
constexpr TriggerUse kWritingAndReading{
    .move = true, .read = true, .write = true, .dataGenerator = true, .parametric = true};

double revolutionTime(const CSysModule& system) { return 60.0 / system.qryGateRpm(); }
Range trackOffsets(const CSysModule& system) { return rangeOf(system, &CSysModule::qryTrackOffsetRange); }
Range sectionCounts(const CSysModule& system) { return rangeOf(system, &CSysModule::qrySsIfOutTrigSectCounRange); }

void requireSupported(bool supported) {
    if (!supported) kSource.raise(tkr7300_ERROR_NSUP_CONF);
}

class HardwareWait {
public:
    explicit HardwareWait(CSeqThread& run) : run_(run) { run_.seqWaitStart(); }
    ~HardwareWait() { run_.seqWaitStop(); }
    HardwareWait(const HardwareWait&) = delete;
    HardwareWait& operator=(const HardwareWait&) = delete;

private:
    CSeqThread& run_;
};

} // namespace

double FixedSequence::senseStimulus() const { return context_.senseStimuli.at(system_.qrySensStimMode()).qryValue(); }

std::array<double, 4> FixedSequence::precompDelays() const {
    std::array<double, 4> delays{};
    if (pattern_.qryPrecompState())
        std::ranges::transform(context_.precompDelays, delays.begin(), [](auto& delay) { return delay.qryValue(); });
    return delays;
}

double FixedSequence::patternFrequency() const {
    const bool acErase = pattern_.isPatErase() && pattern_.eraseTypeQ() == ModuleErasType::ac;
    return acErase ? pattern_.qryDatGenPatEraseAcFreq() : context_.bitRate.qryValue();
}

void FixedSequence::checkWriteGate(WriteGate gate) const {
    Range delays, widths;
    system_.qryDatGenTrigRange(&delays.min, &delays.max, &widths.min, &widths.max);
    kSource.require(delays.holds(gate.delay) && widths.holds(gate.width));
}

void FixedSequence::setPolarities(Polarities polarities) {
    system_.setSensCurrPolMode(polarities.senseCurrent);
    system_.setWritDataPolMode(polarities.writeData);
}

// Nothing listens at the two BNC outputs, so they get the earliest and shortest pulse.
void FixedSequence::startTriggers(bool sectored, const TriggerUse& use, const HeadDrive& head) {
    Range delays, widths;
    system_.qrySsIfBNCTrigRange(&delays.min, &delays.max, &widths.min, &widths.max);
    system_.initSsIfFrun(static_cast<std::int16_t>(system_.qryTrigInt(sectored)), system_.qryTrigPat(use), delays.min,
                         widths.min, delays.min, widths.min, head.writeCurrent, head.senseStimulus, head.trackOffset);
}

template <typename Start, typename Wait>
void FixedSequence::runHardware(Start start, Wait wait) {
    FirstError errors;
    errors.attempt([&] {
        start();
        const HardwareWait waiting(context_.run);
        wait();
    });
    errors.attempt([&] { system_.aborFreeRunWrit(); });
    errors.attempt([&] { system_.aborSsIfFrun(); });
    if (errors.occurred()) errors.attempt([&] { system_.abor(); });
    errors.raise();
}

void FixedSequence::write(std::int32_t count, bool sectored, double frequency, WriteGate gate, Polarities polarities,
                          const HeadDrive& head) {
    const auto delays = precompDelays();
    runHardware(
        [&] {
            setPolarities(polarities);
            system_.writCurrImm(head.writeCurrent);
            system_.sensCurrImm(head.senseStimulus);
            system_.initDgen(count, frequency, pattern_.qryDatGenDatPatId(), gate.width, delays[0], delays[1],
                             delays[2], delays[3], gate.delay);
            startTriggers(sectored, kWriting, head);
        },
        [&] { system_.waiDgen(); });
}

void CFreeRunWritSeq::exec() {
    const auto delays = precompDelays();
    system_.headPosImm(0.0);
    const bool outputWasOn = system_.qryOutputState() != 0;

    bool mayWrite = false;
    FirstError errors;
    errors.attempt([&] {
        if (!outputWasOn) system_.setOutputState(1);
        system_.setSensCurrPolMode(system_.qryDefaultSensCurrPolMode());
        system_.writCurrImm(context_.writeCurrent.qryValue());
        system_.sensCurrImm(senseStimulus());
        mayWrite = true;
        system_.initFreeRunWrit(context_.bitRate.qryValue(), pattern_.qryDatGenDatPatId(), delays[0], delays[1],
                                delays[2], delays[3]);
        const HardwareWait waiting(context_.run);
        context_.run.waiAbor(CSeqThread::kNoLimit);
    });
    if (!outputWasOn) errors.attempt([&] { system_.setOutputState(0); });
    if (mayWrite)
        errors.attempt([&] { undoingOnFailure([&] { system_.aborFreeRunWrit(); }, [&] { insistOnStop(); }); });
    errors.raise();
}

/// A write that goes on would overwrite every track that the head comes to.
void CFreeRunWritSeq::insistOnStop() {
    const auto stop = [&system = system_] { system.datGenAbor(); };
    try {
        stop();
    } catch (const CTestErrorInfo& error) {
        ignoreErrors([&] { system_.cutOutput(); });
        system_.owe(stop);
        context_.run.failAbort(error);
    }
}

CSegmentWriteSeq::CSegmentWriteSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup)
    : FixedSequence(context, pattern), setup_(setup) {
    requireSupported(system_.qryWritDataPolModeSupport(setup.polarities.writeData));
    const Range sections = sectionCounts(system_);
    kSource.require(sections.holds(setup.sections));
    kSource.require(trackOffsets(system_).holds(setup.trackOffset));
    kSource.require(rangeOf(system_, &CSysModule::qryChanBitRateRange).holds(setup.bitRate));
    kSource.require(rangeOf(system_, &CSysModule::qryTriggerDelayRange).holds(setup.triggerDelay));
    checkWriteGate(setup.gate);
    kSource.require(sections.min <= setup.writeSections && setup.writeSections <= setup.sections);
}

void CSegmentWriteSeq::exec() {
    context_.environment.execOtherSequence();
    const Range section{0.0, (revolutionTime(system_) - setup_.triggerDelay) / setup_.sections};
    kSource.require(section.holds(setup_.gate.delay + setup_.gate.width + kSectionGap));

    system_.headPosImm(setup_.trackOffset);
    system_.setTriggerDelay(setup_.triggerDelay);
    system_.setOutTrigSectCoun(setup_.sections);
    write(setup_.writeSections, true, setup_.bitRate, setup_.gate, setup_.polarities,
          {setup_.trackOffset, context_.writeCurrent.qryValue(), senseStimulus()});
}

CMultiWriteSeq::CMultiWriteSeq(SequencerContext& context, const CTestDataPattern& pattern, std::int32_t count,
                               double trackOffset, const Parameter& current)
    : FixedSequence(context, pattern), count_(count), trackOffset_(trackOffset), current_(current.qryValue()) {
    kSource.require(trackOffsets(system_).holds(trackOffset));
    kSource.require(count >= 1); // else the data generator would never stop
}

void CMultiWriteSeq::exec() {
    context_.environment.execOtherSequence();
    system_.headPosImm(trackOffset_);
    system_.setTriggerDelay(system_.qrySysTrigDelay(TestMainTrigDelayMode::automatic));
    WriteGate gate{};
    system_.calcGateTiming(1, 0.0, 0.0, 0.0, 1.0, gate.delay, gate.width);
    write(count_, false, patternFrequency(), gate, {ModuleWritDataPolModeType{0}, system_.qryDefaultSensCurrPolMode()},
          {trackOffset_, current_, senseStimulus()});
}

WriteThenRead::WriteThenRead(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup,
                             ReadLimits limits)
    : FixedSequence(context, pattern), setup_(setup) {
    if (const auto& head = setup.head) {
        Range stimuli;
        system_.qrySensStimRange(system_.qrySensStimMode(), &stimuli.min, &stimuli.max);
        kSource.require(trackOffsets(system_).holds(head->trackOffset));
        kSource.require(rangeOf(system_, &CSysModule::qryWritCurrRange).holds(head->writeCurrent));
        kSource.require(stimuli.holds(head->senseStimulus));
    }
    requireSupported(system_.qryWritDataPolModeSupport(setup.polarities.writeData));
    requireSupported(system_.qrySensCurrPolModeSupport(setup.polarities.senseCurrent));
    kSource.require(kCounts.holds(setup.count));
    checkWriteGate(setup.gate);
    kSource.require(setup.extraDelay >= 0);
    kSource.require(limits.delay.holds(readDelay()) && limits.aperture.holds(setup.aperture));
}

std::int16_t WriteThenRead::sectionsThatFit(double triggerDelay) const {
    const double used = readDelay() + setup_.aperture;
    const double afterFirst = revolutionTime(system_) - triggerDelay - kRevolutionGap - used;
    return static_cast<std::int16_t>(sectionCounts(system_).clamp(std::floor(afterFirst / (used + kSectionGap)) + 1));
}

void WriteThenRead::exec() {
    context_.environment.execOtherSequence();
    const double triggerDelay = system_.qrySysTrigDelay(TestMainTrigDelayMode::automatic);
    sections_ = sectionsThatFit(triggerDelay);
    const auto delays = precompDelays();
    const double gain = system_.qryAmpGainAt(context_.bitRate.qryValue() / pattern_.qryRepPer());
    system_.setTriggerDelay(triggerDelay);
    system_.setOutTrigSectCoun(sections_);

    const HeadDrive head = setup_.head.value_or(
        HeadDrive{context_.readTrackOffset.qryValue(), context_.writeCurrent.qryValue(), senseStimulus()});
    runHardware(
        [&] {
            setPolarities(setup_.polarities);
            startMeasurement(gain);
            system_.initDgenFrun(patternFrequency(), pattern_.qryDatGenDatPatId(), setup_.gate.width, delays[0],
                                 delays[1], delays[2], delays[3], setup_.gate.delay);
            startTriggers(true, kWritingAndReading, head);
        },
        [&] { fetch(gain); });
}

CHistSampleSeq::CHistSampleSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup,
                               double level)
    : WriteThenRead(context, pattern, setup, limitsOf(context.system)), level_(level) {
    kSource.require(level >= 0);
}

WriteThenRead::ReadLimits CHistSampleSeq::limitsOf(const CSysModule& system) {
    ReadLimits limits;
    system.qryParamHistSampleTrigRange(&limits.delay.min, &limits.delay.max, &limits.aperture.min,
                                       &limits.aperture.max);
    return limits;
}

void CHistSampleSeq::startMeasurement(double gain) {
    system_.initHistSample(setup_.count, readDelay(), setup_.aperture, gain * level_);
}

void CHistSampleSeq::fetch(double gain) {
    std::array<std::int32_t, kBins> negativeCounts{};
    result.status = system_.fetchBaseHistParam(result.volts.data(), result.counts.data(), negativeCounts.data());
    for (std::size_t bin = 0; bin < kBins; ++bin) {
        result.volts[bin] /= gain;
        result.counts[bin] += negativeCounts[bin];
    }
}

CDualCounComptrSeq::CDualCounComptrSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup,
                                       const Comparator& comparator)
    : WriteThenRead(context, pattern, setup, limitsOf(context.system)), comparator_(comparator) {
    kSource.require(comparator.positiveThreshold >= 0 && comparator.negativeThreshold <= 0);
}

WriteThenRead::ReadLimits CDualCounComptrSeq::limitsOf(const CSysModule& system) {
    ReadLimits limits;
    system.qryDualCounTrigRange(&limits.delay.min, &limits.delay.max, &limits.aperture.min, &limits.aperture.max);
    return limits;
}

// The counter is triggered by the end of the write gate.
void CDualCounComptrSeq::startMeasurement(double gain) {
    system_.initDualCounComptr(setup_.count, comparator_.hysteresis, setup_.extraDelay, setup_.aperture,
                               gain * comparator_.positiveThreshold, gain * comparator_.negativeThreshold);
}

void CDualCounComptrSeq::fetch(double) {
    result.status = system_.fetchResultDualCoun(&result.firstCount, &result.secondCount);
}

} // namespace core
