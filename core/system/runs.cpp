#include "core/system/system_module.h"

#include "core/errors/recovery.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace core {

namespace {

using enum ModuleSeqTypeList;

bool takesPart(const CTestSequenceId* id, ModuleSeqTypeList kind) { return (*id)[kind].pointCount > 0; }

} // namespace

// Before a sequence runs

void CSysModule::setupModSsIf(CTestSequenceId* id, ModuleSensCurrPolModeType sensePolarity,
                              ModuleWritDataPolModeType writePolarity, bool freeRun) {
    (*id)[trigger].spectrum = freeRun;
    if (takesPart(id, senseCurrent)) setSensCurrPolMode(sensePolarity);
    if (takesPart(id, writeCurrent)) setWritDataPolMode(writePolarity);
}

void CSysModule::setupModSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) {
    if (!takesPart(id, spectrumAnalyser)) return;
    setSaCentFreq(centre);
    setSaRbw(bandwidth);
    changeGate(saGate_, {delay, aperture}, &ModuleSet::setSaDelayTime, &ModuleSet::setSaAperture);
    (*id)[spectrumAnalyser].spectrum = false;
}

void CSysModule::setupModSa(CTestSequenceId* id, double delay, double aperture, double bandwidth,
                            std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                            double sweepTime, SaDetType detector, std::int16_t sweeps) {
    if (!takesPart(id, spectrumAnalyser)) return;
    kSource.require(start < stop, "SA Sweep Frequency");
    setSaSpec(bandwidth, videoStep, gatedSweep, start, stop, sweepTime, detector, sweeps);
    changeGate(saGate_, {delay, aperture}, &ModuleSet::setSaDelayTime, &ModuleSet::setSaAperture);
    (*id)[spectrumAnalyser].spectrum = true;
}

void CSysModule::setupModOptSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) {
    if (!takesPart(id, optSpectrumAnalyser)) return;
    setOptSaCentFreq(centre);
    setOptSaRbw(bandwidth);
    changeGate(optSaGate_, {delay, aperture}, &ModuleSet::setOptSaDelayTime, &ModuleSet::setOptSaAperture);
    (*id)[optSpectrumAnalyser].spectrum = false;
}

void CSysModule::setupModOptSa(CTestSequenceId* id, double delay, double aperture, double bandwidth,
                               std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                               OptSaDetType detector, std::int16_t sweeps) {
    if (!takesPart(id, optSpectrumAnalyser)) return;
    kSource.require(start < stop, "SA Sweep Frequency");
    setOptSaSpec(bandwidth, videoStep, gatedSweep, start, stop, detector, sweeps);
    changeGate(optSaGate_, {delay, aperture}, &ModuleSet::setOptSaDelayTime, &ModuleSet::setOptSaAperture);
    (*id)[optSpectrumAnalyser].spectrum = true;
}

/// An analyser is slow to talk to, so it hears only of what changes.
void CSysModule::changeGate(Gate& gate, Gate wanted, void (ModuleSet::*setDelay)(double),
                            void (ModuleSet::*setAperture)(double)) {
    if (wanted.delay != std::exchange(gate.delay, kUnknown)) (this->*setDelay)(wanted.delay);
    gate.delay = wanted.delay;
    if (wanted.aperture != std::exchange(gate.aperture, kUnknown)) (this->*setAperture)(wanted.aperture);
    gate.aperture = wanted.aperture;
}

void CSysModule::setupModDso(CTestSequenceId* id, double rate, std::int32_t periods) {
    if (!takesPart(id, oscilloscope)) return;
    // The oscilloscope rounds both to what it can do.
    constexpr double leastClock = 0.9, timeAsked = 1.02, leastTime = 1.01;
    const double clock = waveOverSampleRate_ * rate;
    const double time = (static_cast<double>(waveAverage_) * periods + 2) / rate;
    setDsoSampCloc(clock);
    setDsoAcqTime(time * timeAsked);
    if (qryDsoSampCloc() < leastClock * clock)
        kSource.raise(tkr7300_ERROR_PARAMETER_SET_FAILED, "Can't set required sampling clock .");
    if (qryDsoAcqTime() < leastTime * time)
        kSource.raise(tkr7300_ERROR_PARAMETER_SET_FAILED, "Can't set required sampling time .");
}

void CSysModule::setupModBert(CTestSequenceId* id, bool updateRange) {
    setDataSourExt(takesPart(id, readChannel));
    if (!takesPart(id, readChannel)) return;
    if (checkBertMod() && !qryBertGateSettingSupport() &&
        bert_.apertureTime + bert_.triggerDelay > qryGateTime(1, MainTrigDelayMode::automatic) - qryGateMargin())
        kSource.raise(tkr7300_ERROR_EXCESS_TRACK_DATA, "BER Trigger Setting Conflict.");
    if (updateRange) updateBertInputRange();
}

// The run. The head interface sends the triggers: it starts when all others listen, and it ends first.

void CSysModule::initImm(CTestSequenceId* id) {
    CTestSequenceId& of = *id;
    optSaInitImm(&of[optSpectrumAnalyser]);
    dualCounInitImm(&of[dualCounter]);
    dsoInitImm(&of[oscilloscope]);
    saInitImm(&of[spectrumAnalyser]);
    bertInitImm(&of[readChannel]);
    paramInitImm(&of[parametric]);
    datGenInitImm(&of[dataGenerator]);
    waitForSsState();
    ssIfInitImm(&of[trigger], &of[writeCurrent], &of[senseCurrent], &of[headPosition], &of[bnc1], &of[bnc2]);
}

void CSysModule::wai(CTestSequenceId* id) {
    CTestSequenceId& of = *id;
    ssIfWai(&of[trigger]);
    datGenWai(&of[dataGenerator]);
    paramWai(&of[parametric]);
    bertWai(&of[readChannel]);
    dsoWai(&of[oscilloscope]);
    saWai(&of[spectrumAnalyser]);
    dualCounWai(&of[dualCounter]);
    optSaWai(&of[optSpectrumAnalyser]);
}

void CSysModule::abor() {
    using M = ModuleSet;
    void (M::*const aborts[])() = {&M::dualCounAbor, &M::dsoAbor,   &M::optSaAbor,  &M::saAbor,
                                   &M::bertAbor,     &M::paramAbor, &M::datGenAbor, &M::ssIfAbor};
    for (auto abort : aborts)
        ignoreErrors([&] { (this->*abort)(); });
}

void CSysModule::checkModSsIf(CTestSequenceId* id) {
    if ((*id)[trigger].spectrum) ssIfAborFrun();
    if (!takesPart(id, senseCurrent) && !takesPart(id, writeCurrent)) return;
    followedBy([&] { setSensCurrPolMode(qryDefaultSensCurrPolMode()); },
               [&] { setWritDataPolMode(ModuleWritDataPolModeType{0}); });
    if (const std::int32_t status = qryHeadAmpStatus(); !isTolerated(status)) kSource.raise(status);
}

// Runs of single modules

void CSysModule::initFreeRunWrit(double bitRate, std::int16_t pattern, double prec0, double prec1, double prec2,
                                 double prec3) {
    setDataSourExt(0);
    datGenInitFreeRunWrit(bitRate, pattern, prec0, prec1, prec2, prec3);
}

void CSysModule::initDgenFrun(double bitRate, std::int16_t pattern, double aperture, double prec0, double prec1,
                              double prec2, double prec3, double delay) {
    setDataSourExt(0);
    datGenInitTrigFreeRun(bitRate, pattern, aperture, prec0, prec1, prec2, prec3, delay);
}

void CSysModule::initDgen(std::int32_t gates, double bitRate, std::int16_t pattern, double aperture, double prec0,
                          double prec1, double prec2, double prec3, double delay) {
    setDataSourExt(0);
    datGenInitImm(gates, bitRate, pattern, aperture, prec0, prec1, prec2, prec3, delay);
}

void CSysModule::waiDgen() {
    setDataSourExt(0);
    datGenWai();
}

void CSysModule::initSsIfFrun(std::int16_t selector, std::int16_t enable, double bnc1Delay, double bnc1Width,
                              double bnc2Delay, double bnc2Width, double current, double stimulus, double position) {
    waitForSsState();
    ssIfInitFrun(selector, enable, bnc1Delay, bnc1Width, bnc2Delay, bnc2Width, current, path_.stimulusMode, stimulus,
                 position);
}

void CSysModule::initDualCounComptr(std::int32_t triggers, ModuleComptrHystLevelType hysteresis, double delay,
                                    double aperture, double positive, double negative) {
    constexpr double largestRatio = 10; // the two comparators share an amplifier
    double positiveMin = 0, positiveMax = 0, negativeMin = 0, negativeMax = 0;
    qryDualCounThrRange(&positiveMin, &positiveMax, &negativeMin, &negativeMax);
    kSource.require(within(positive, positiveMin, positiveMax), "Threshold");
    kSource.require(within(negative, negativeMin, negativeMax), "Threshold");
    const auto [low, high] = std::minmax({positive, std::abs(negative)});
    kSource.require(low == high || high / low <= largestRatio, "Threshold");
    dualCounInitComptr(triggers, hysteresis, delay, aperture, positive, negative);
}

} // namespace core
