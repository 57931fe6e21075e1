#include "core/module/optional_analyser.h"

#include "core/drivers/function_tables.h"
#include "core/module/sequence.h"

#include <algorithm>

namespace core {

namespace {

constexpr auto& k7721 = optSaFunctionSlots;
using Measurement = SpectrumDriver::Measurement;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},
    {0xBFFC0D30, tkr7300_ERROR_DATA_CORRUPT},
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"fetchOptSaSpecWave", "COptSaModule::fetchOptSaSpecWave()"},
    {"optSaInitImmSpec", "COptSaModule::optSaInitImmSpec()"},
    {"setOptSaManMode", "COptSaModule::setOptSaManMode()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\coptsamod",
    .index = ModuleIndex::optSpectrumAnalyser,
    .driver = {basicFunctions<optSaFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
};

constexpr double kBandwidths[] = {3e6, 1e6, 3e5, 1e5, 3e4, 1e4};
// Each bandwidth has six video bandwidths, which begin at its own place in this list.
constexpr double kVideoBandwidths[] = {3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3, 1e3, 300, 100, 30};
constexpr int kVideoSteps = 6;

} // namespace

COptSaModule::COptSaModule() : driver_(kModule) {}

void COptSaModule::optSaInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    if (record.serialNumber[0] == '\0') { // else the loader has asked
        driver_.identify(record, k7721.idn_Q);
        record.hardwareRevision[0] = '\0'; // says nothing about this analyser
    }
    setDefault();
}

void COptSaModule::optSaReset(RsrcType& record) {
    driver_.reset(record);
    setDefault();
}

void COptSaModule::setDefault() {
    driver_.forget();
    if (!driver_.present()) return;
    setOptSaTimeOut(10000);
    setOptSaDelayTime(0.0);
    setOptSaAperture(0.005);
    setOptSaSpec(1e4, 1, true, 0.0, 1.8e9, OptSaDetType{1}, 1);
    setOptSaCentFreq(1e8);
    setOptSaRbw(1e4);
}

void COptSaModule::setOptSaDelayTime(double delay) { driver_.setDelay(k7721.delayTime, delay); }
void COptSaModule::setOptSaAperture(double aperture) { driver_.setAperture(k7721.apertureTime, aperture); }
void COptSaModule::setOptSaManMode(std::uint16_t on) { driver_.call(k7721.manualMode)(on); }
std::uint16_t COptSaModule::qryOptSaManMode() const { return driver_.query(k7721.manualMode_Q)(); }
void COptSaModule::setOptSaTimeOut(std::int32_t milliseconds) { driver_.call(k7721.timeOut)(milliseconds); }
double COptSaModule::qryOptSaSweepTime() const { return driver_.query(k7721.sweepTime_Q, 0.01)(); }

void COptSaModule::setOptSaRbw(double bandwidth) {
    if (driver_.present()) driver_.level.bandwidthStep = bandwidthStep(kBandwidths, bandwidth);
}
double COptSaModule::qryOptSaRbw() const {
    return driver_.present() ? bandwidthOf(kBandwidths, driver_.level.bandwidthStep) : 0.0;
}
double COptSaModule::qryOptSaRealRbw(double bandwidth) const { return realBandwidth(kBandwidths, bandwidth); }
void COptSaModule::setOptSaCentFreq(double frequency) { driver_.level.frequency = frequency; }

void COptSaModule::setOptSaSpec(double bandwidth, std::int16_t videoStep, std::uint16_t gatedSweep, double start,
                                double stop, OptSaDetType detector, std::int16_t sweeps) {
    driver_.spectrum = {bandwidthStep(kBandwidths, bandwidth), videoStep, choice(gatedSweep != 0), start, stop,
                        choice(detector == OptSaDetType{0}),   sweeps};
}

void COptSaModule::qryOptSaSpec(double* bandwidth, std::int16_t* videoStep, std::uint16_t* gatedSweep, double* start,
                                double* stop, OptSaDetType* detector) const {
    const SpectrumDriver::Spectrum& spectrum = driver_.spectrum;
    *bandwidth = bandwidthOf(kBandwidths, spectrum.bandwidthStep);
    *videoStep = spectrum.videoStep;
    *gatedSweep = spectrum.gatedSweep == choice(true);
    *start = spectrum.start;
    *stop = spectrum.stop;
    *detector = OptSaDetType{spectrum.detector == choice(true) ? 0 : 1};
}

double COptSaModule::qryOptSaRealSpecRbw(double bandwidth) const { return realBandwidth(kBandwidths, bandwidth); }

double COptSaModule::qryOptSaRealSpecVbw(double bandwidth, double videoBandwidth) const {
    return convOptSaSpecVbwFromEnum(bandwidth, convOptSaSpecVbwToEnum(bandwidth, videoBandwidth));
}

std::int16_t COptSaModule::convOptSaSpecVbwToEnum(double bandwidth, double videoBandwidth) const {
    int first = bandwidthStep(kBandwidths, bandwidth) - 1;
    return bandwidthStep(std::span(kVideoBandwidths).subspan(first, kVideoSteps), videoBandwidth);
}

double COptSaModule::convOptSaSpecVbwFromEnum(double bandwidth, std::int16_t videoStep) const {
    int step = std::clamp<int>(videoStep, 1, kVideoSteps);
    return kVideoBandwidths[bandwidthStep(kBandwidths, bandwidth) - 1 + step - 1];
}

void COptSaModule::setOptSaSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points) {
    if (driver_.present()) sequence->pointCount = sumPoints(steps, points);
}

void COptSaModule::optSaInitImm(CTestSeqId* sequence) {
    if (driver_.present()) driver_.start(*sequence, k7721);
}
void COptSaModule::optSaInitImmSpec() {
    if (driver_.present()) driver_.startSpectrum(k7721);
}

void COptSaModule::optSaWai(CTestSeqId* sequence) {
    if (!driver_.present() || sequence->pointCount <= 0) return;
    bool sweeps = driver_.measurement() == Measurement::spectrum;
    driver_.call(k7721.wai)(driver_.timeOut(sweeps ? qryOptSaSweepTime() : 0.0));
}

void COptSaModule::optSaAbor() { driver_.call(k7721.dcl)(); }

std::int32_t COptSaModule::fetchOptSaResult(double* levels) {
    driver_.requireMeasurement(Measurement::level);
    return driver_.fetch(k7721.levelData_Q, k7721.dcl)(levels);
}

std::int32_t COptSaModule::qryOptSaMeasStat(std::int32_t* statuses) {
    if (!driver_.present()) driver_.raise(tkr7300_ERROR_DATA_CORRUPT);
    std::fill_n(statuses, driver_.levelPoints(), 0);
    return 0;
}

std::int32_t COptSaModule::fetchOptSaSpecWave(std::int16_t* points, double* frequencies, double* levels) {
    driver_.requireMeasurement(Measurement::spectrum);
    return driver_.fetch(k7721.specData_Q, k7721.dcl)(points, frequencies, levels);
}

} // namespace core
