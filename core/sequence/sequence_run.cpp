// One run of a sequence: bring the modules up to date, start them, wait, and put back what the run changed.
#include "core/sequence/base/errors.h"
#include "core/sequence/sequence.h"

namespace core {
namespace {

using enum TestConfigType;

// A spectrum at an analyser's narrowest bandwidth needs the wider gate of its default limits.
constexpr double kSaNarrowest = 3000.0, kOptSaNarrowest = 10000.0;

} // namespace

void CTestSequence::exec() {
    if (!isCompleted()) kTestSource.raise(tkr7300_ERROR_SEQ_IN_EDIT);
    if (!setup_ || segments_.any([](const CTestSegment& segment) { return !segment.isSetup(); }))
        kTestSource.raise(tkr7300_ERROR_SEQ_NOT_SETUP);
    environment().setCurrent(this);
    settingChange();
    checkType();

    applyBertSettings();
    updateMainTriggerDelay();
    const std::vector<double>& boundaries = configuration_.subsegments();
    system().subseg(static_cast<std::int16_t>(boundaries.size()), boundaries.data());
    kTestSource.require(system().qryGateTime(sectors_) >= system().qryGateMinTime());
    system().setOutTrigSectCoun(static_cast<std::int16_t>(sectors_));
    updateSegments();
    execUpdateNop();

    environment().execOtherSequence();
    system().updateCalDataTable();
    system().updateHeadAmpGain();
    ampGainAtExec_ = system().qryAmpGain();
    keepCalibration();
    execSequence();

    if (fetchAfterRun_) undoingOnFailure([this] { fetchResult(); }, [this] { settingChange(); });
    executionEnded_ = true;
}

void CTestSequence::aborSequence() { system().abor(); }

void CTestSequence::waiSequence() { system().wai(&ids_); }

/// They become the system's, and stay so after the run.
void CTestSequence::applyBertSettings() {
    if (qryBertOperNum(BertOperType::readErrors) == 0) return;
    const auto repetitions = configuration_.get<std::int32_t>(bertRepetitions);
    if (repetitions > 0 && repetitions != environment().qryBertRepCoun()) {
        system().setBertReadErrRep(repetitions);
        environment().updateBertRepCoun(repetitions);
    }
    const auto threshold = configuration_.get<double>(bertErrorThreshold);
    if (system().qryBertErrThresholdSupport() && threshold != environment().qryBertErrThr()) {
        system().setBertErrThr(threshold);
        environment().updateBertErrThr(threshold);
    }
}

GateTiming CTestSequence::analyserGate(TestModule analyser) const {
    const bool optional = analyser == TestModule::optSpectrumAnalyser;
    TestOption option = TestOption::level;
    if (optional ? optSpectrum_ : spectrum_) {
        const auto bandwidth = configuration_.get<double>(optional ? optSaSpectrumBandwidth : saSpectrumBandwidth);
        option = bandwidth == (optional ? kOptSaNarrowest : kSaNarrowest) ? TestOption::none : TestOption::spectrum;
    }
    Gate::Frame frame{.limits = infoOf(analyser)->qryGateLimits(option)};
    system().qryReadGateMargin(frame.startMargin, frame.endMargin);
    return (optional ? configuration_.optSaGate() : configuration_.saGate()).timing(system(), frame);
}

void CTestSequence::execSequence() {
    const GateTiming gate = analyserGate(TestModule::spectrumAnalyser);
    const GateTiming optionalGate = analyserGate(TestModule::optSpectrumAnalyser);
    system().setupModBert(&ids_, bertUpdateMode_);

    FirstError error;
    error.attempt([&] {
        setupModules(gate, optionalGate);
        startAndWait();
    });
    // Modules that were armed would take the triggers of the next run.
    if (error.occurred()) error.attempt([&] { system().abor(); });
    error.attempt([&] { system().checkModSsIf(&ids_); });
    error.raise();
}

void CTestSequence::setupModules(const GateTiming& gate, const GateTiming& optionalGate) {
    const SequenceConfiguration& config = configuration_;
    auto number = [&](TestConfigType item) { return config.get<double>(item); };
    auto sweeps = [&](TestConfigType item) { return static_cast<std::int16_t>(config.get<std::int32_t>(item)); };

    system().setupModSsIf(&ids_, config.get<ModuleSensCurrPolModeType>(senseCurrentPolarity),
                          config.get<ModuleWritDataPolModeType>(writeDataPolarity), spectrum_ || optSpectrum_);
    if (spectrum_)
        system().setupModSa(&ids_, gate.delay, gate.aperture, number(saSpectrumBandwidth), config.saVideoStep(),
                            config.get<bool>(saGatedSweep), number(saStart), number(saStop), number(saSweepTime),
                            config.get<SaDetType>(saDetector), sweeps(saSweeps));
    else
        system().setupModSa(&ids_, gate.delay, gate.aperture, number(saCentre), number(saBandwidth));
    if (optSpectrum_)
        system().setupModOptSa(&ids_, optionalGate.delay, optionalGate.aperture, number(optSaSpectrumBandwidth),
                               config.optSaVideoStep(), config.get<bool>(optSaGatedSweep), number(optSaStart),
                               number(optSaStop), config.get<OptSaDetType>(optSaDetector), sweeps(optSaSweeps));
    else
        system().setupModOptSa(&ids_, optionalGate.delay, optionalGate.aperture, number(optSaCentre),
                               number(optSaBandwidth));
    system().setupModDso(&ids_, number(dsoRate), config.get<std::int32_t>(dsoPeriods));
}

void CTestSequence::startAndWait() {
    system().initImm(&ids_);
    ISeqThread* thread = environment().thread();
    if (thread) thread->seqWaitStart();
    FirstError error;
    error.attempt([&] { waiSequence(); });
    if (thread) thread->seqWaitStop();
    error.raise();
    if (thread && thread->isAbortRequested()) kTestSource.raise(kAborted);
}

} // namespace core
