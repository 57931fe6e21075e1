#include "core/module/spectrum_analyser.h"

#include "core/drivers/function_tables.h"
#include "core/module/sequence.h"
#include "platform/status.h"

#include <algorithm>

namespace core {

namespace {

constexpr auto& kSa = saFunctionSlots;
using Measurement = SpectrumDriver::Measurement;

constexpr std::int32_t kBadAnswer = platform::status(0xBFFC0D3E);

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D01, tkr7300_ERROR_FUNCTION_NOT_LOADED},
    {0xBFFC0D02, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D03, tkr7300_ERROR_RESET},
    {0xBFFC0D04, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D06, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D07, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D08, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D09, tkr7300_ERROR_REVISION},
    {0xBFFC0D30, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D31, tkr7300_ERROR_DATA_CORRUPT},
    {0xBFFC0D32, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D33, tkr7300_ERROR_NSUP_CONF},
    {0xBFFC0D35, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D36, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D37, tkr7300_ERROR_CAL_DATA_CORRUPT},
    {0xBFFC0D38, tkr7300_ERROR_CAL_FAILED},
    {0xBFFC0D39, tkr7300_ERROR_PLL_UNLOCK},
    {0xBFFC0D3A, tkr7300_ERROR_PLL_UNLOCK},
    {0xBFFC0D3B, tkr7300_ERROR_PLL_UNLOCK},
    {0xBFFC0D3C, tkr7300_ERROR_INV_SETUP},
    {0xBFFC0D3D, tkr7300_ERROR_OVERFLOW},
    {0xBFFC0D3E, tkr7300_ERROR_INTERNAL},
    {0xBFFC0D3F, tkr7300_ERROR_CAL_FAILED},
    {0xBFFC0D40, tkr7300_ERROR_NSUP_FUNC},
    {0xBFFC0D41, tkr7300_ERROR_NO_OPTION},
    {0x3FFC0D50, tkr7300_WARNING_MEAS},
    {0x3FFC0D51, 0x00001123}, // has no text
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"fetchSaLevelWave", "CSaModule::fetchSaLevelWave()"},
    {"fetchSaSpecWave", "CSaModule::fetchSaSpecWave()"},
    {"saInitImmSpec", "CSaModule::saInitImmSpec()"},
    {"setSaManMode", "CSaModule::setSaManMode()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\csamod",
    .index = ModuleIndex::spectrumAnalyser,
    .driver = {basicFunctions<saFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
};

constexpr double kLevelBandwidths[] = {1e5, 4e4, 2e4, 1e4, 5e3, 3e3};
constexpr double kSpectrumBandwidths[] = {5e6, 3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3};
// Each spectrum bandwidth has six video bandwidths, which begin at its own place in this list.
constexpr double kVideoBandwidths[] = {3e6, 3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3, 1e3, 300, 100, 30, 10};
constexpr int kVideoSteps = 6;

} // namespace

CSaModule::CSaModule() : driver_(kModule) {}

void CSaModule::saInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    // A GPIB analyser has told the loader already.
    if (record.serialNumber[0] == '\0') driver_.identify(record, kSa.idn_Q);
    switch (driver_.tryQuery(kSa.module_Q)()) {
    case 1:
        kind_ = Kind::gpib;
        break;
    case 2:
        kind_ = Kind::vxi;
        break;
    case 3:
        kind_ = Kind::other;
        break;
    default:
        kind_ = Kind::none;
    }
    setDefault();
}

void CSaModule::saReset(RsrcType& record) {
    driver_.reset(record);
    setDefault();
}

void CSaModule::setDefault() {
    if (!driver_.present()) return;
    driver_.forget();
    setSaTimeOut(10000);
    setSaDelayTime(0.0);
    setSaAperture(0.005);
    setSaSweepPoints(-1);
    setSaSpec(3000, 1, true, 0.0, 5e8, 0.0, SaDetType{1}, 1);
    setSaCentFreq(1e8);
    setSaRbw(3000);
}

bool CSaModule::qrySaSpecVbwSupport() const { return kind_ != Kind::vxi; }
bool CSaModule::qrySaLevelWaveSupport() const { return kind_ == Kind::vxi || kind_ == Kind::other; }
bool CSaModule::qrySaVxiTriggerSupport() const { return qrySaLevelWaveSupport(); }
bool CSaModule::qrySaSpecGatedSweepSupport() const { return kind_ != Kind::other; }
bool CSaModule::qrySaSpecSweepTimeSupport() const { return kind_ == Kind::other; }

void CSaModule::setSaTrigPort(ModuleTrigLineType line) {
    if (qrySaVxiTriggerSupport()) driver_.call(kSa.trigSour)(driver_.trigPort(line, TrigPort::withBnc));
}

void CSaModule::setSaDelayTime(double delay) { driver_.setDelay(kSa.delayTime, delay); }
void CSaModule::setSaAperture(double aperture) { driver_.setAperture(kSa.apertureTime, aperture); }

void CSaModule::qrySaFreqRange(double* min, double* max) const {
    std::tie(*min, *max) = driver_.queryRange(kSa.freqRange_Q, {0.0, 5e8});
}

void CSaModule::setSaManMode(std::uint16_t on) { driver_.call(kSa.manualMode)(on); }
std::uint16_t CSaModule::qrySaManMode() const { return driver_.query(kSa.manualMode_Q)(); }
void CSaModule::setSaTimeOut(std::int32_t milliseconds) { driver_.call(kSa.timeOut)(milliseconds); }

void CSaModule::setSaRbw(double bandwidth) {
    if (driver_.present()) driver_.level.bandwidthStep = bandwidthStep(kLevelBandwidths, bandwidth);
}
double CSaModule::qrySaRbw() const {
    return driver_.present() ? bandwidthOf(kLevelBandwidths, driver_.level.bandwidthStep) : 0.0;
}
double CSaModule::qryRealRbw(double bandwidth) const { return realBandwidth(kLevelBandwidths, bandwidth); }
void CSaModule::setSaCentFreq(double frequency) { driver_.level.frequency = frequency; }

void CSaModule::setSaSamplingTimeMode(std::int16_t mode) {
    driver_.require(mode == 0 || mode == 1);
    driver_.call(kSa.levelSampTime)(mode);
}

std::int16_t CSaModule::qrySaSamplingTimeMode() const {
    std::int16_t mode = driver_.query(kSa.levelSampTime_Q)();
    if (mode != 0 && mode != 1) driver_.check(kBadAnswer);
    return mode;
}

void CSaModule::calSaLevelMeas() const { driver_.call(kSa.calLevel)(); }

void CSaModule::setSaSpec(double bandwidth, std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                          double sweepTime, SaDetType detector, std::int16_t sweeps) {
    driver_.spectrum = {bandwidthStep(kSpectrumBandwidths, bandwidth),
                        videoStep,
                        choice(gatedSweep != 0),
                        start,
                        stop,
                        choice(detector == SaDetType{0}),
                        sweeps};
    sweepTime_ = sweepTime;
}

void CSaModule::qrySaSpec(double* bandwidth, std::int16_t* videoStep, std::uint16_t* gatedSweep, double* start,
                          double* stop, double* sweepTime, SaDetType* detector) const {
    const SpectrumDriver::Spectrum& spectrum = driver_.spectrum;
    *bandwidth = bandwidthOf(kSpectrumBandwidths, spectrum.bandwidthStep);
    *videoStep = spectrum.videoStep;
    *gatedSweep = spectrum.gatedSweep == choice(true);
    *start = spectrum.start;
    *stop = spectrum.stop;
    *sweepTime = sweepTime_;
    *detector = SaDetType{spectrum.detector == choice(true) ? 0 : 1};
}

double CSaModule::qryRealSpecRbw(double bandwidth) const { return realBandwidth(kSpectrumBandwidths, bandwidth); }

double CSaModule::qryRealSpecVbw(double bandwidth, double videoBandwidth) const {
    return convSpecVbwFromEnum(bandwidth, convSpecVbwToEnum(bandwidth, videoBandwidth));
}

std::int16_t CSaModule::convSpecVbwToEnum(double bandwidth, double videoBandwidth) const {
    if (kind_ == Kind::vxi) return 1;
    // The widest bandwidth looks its video bandwidth up with those of the second; the way back does not.
    int first = std::max(bandwidthStep(kSpectrumBandwidths, bandwidth) - 1, 1);
    return bandwidthStep(std::span(kVideoBandwidths).subspan(first, kVideoSteps), videoBandwidth);
}

double CSaModule::convSpecVbwFromEnum(double bandwidth, std::int16_t videoStep) const {
    int step = kind_ == Kind::vxi ? 1 : std::clamp<int>(videoStep, 1, kVideoSteps);
    return kVideoBandwidths[bandwidthStep(kSpectrumBandwidths, bandwidth) - 1 + step - 1];
}

void CSaModule::qrySaBwRange(double* min, double* max, double* videoMin, double* videoMax) const {
    driver_.call(kSa.specBwRange_Q)(min, max, videoMin, videoMax);
}

void CSaModule::setSaSweepPoints(std::int16_t points) { driver_.call(kSa.sweepPoints)(points); }
void CSaModule::qrySaSweepPoints(std::int16_t* points) { driver_.call(kSa.sweepPoints_Q)(points); }
double CSaModule::qrySaSweepTime() const { return driver_.query(kSa.sweepTime_Q, 0.01)(); }

void CSaModule::setSaSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points) {
    if (driver_.present()) sequence->pointCount = sumPoints(steps, points);
}

void CSaModule::saInitImm(CTestSeqId* sequence) {
    if (!driver_.present()) return;
    driver_.start(*sequence, kSa, qrySaSpecSweepTimeSupport() ? std::optional(sweepTime_) : std::nullopt);
}

void CSaModule::saInitImmSpec() {
    if (driver_.present()) driver_.startSpectrum(kSa);
}

void CSaModule::saWai(CTestSeqId* sequence) {
    if (!driver_.present() || sequence->pointCount <= 0) return;
    bool sweeps = driver_.measurement() == Measurement::spectrum;
    driver_.call(kSa.wai)(driver_.timeOut(sweeps ? qrySaSweepTime() : 0.0));
}

void CSaModule::saAbor() { driver_.call(kSa.dcl)(); }

std::int32_t CSaModule::fetchSaResult(double* levels) {
    driver_.requireMeasurement(Measurement::level);
    return driver_.fetch(kSa.levelData_Q, kSa.dcl)(levels);
}

std::int32_t CSaModule::qrySaMeasStat(std::int32_t* statuses) {
    if (driver_.present() && driver_.measurement() == Measurement::none) return 0;
    return driver_.fetchStatuses(kSa.measStat_Q, statuses, kSa.dcl);
}

std::int32_t CSaModule::fetchSaSpecWave(std::int16_t* points, double* frequencies, double* levels) {
    driver_.requireMeasurement(Measurement::spectrum);
    return driver_.fetch(kSa.specData_Q, kSa.dcl)(points, frequencies, levels);
}

int CSaModule::qrySaLevelWaveMaxPoin() const {
    return qrySaLevelWaveSupport() ? driver_.tryQuery(kSa.levelRawDataPoinMax_Q)() : 0;
}

std::int32_t CSaModule::fetchSaLevelWave(std::int16_t* points, double* times, double* levels) {
    driver_.requireMeasurement(Measurement::level);
    return driver_.fetch(kSa.levelRawData_Q, kSa.dcl)(points, times, levels);
}

} // namespace core
