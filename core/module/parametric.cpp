#include "core/module/parametric.h"

#include "core/drivers/function_tables.h"
#include "core/module/segment.h"
#include "core/module/sequence.h"

namespace core {

namespace {

constexpr auto& k7164 = paramFunctionSlots;

constexpr platform::CodeStatus kStatuses[] = {
    {0xBFFC0D03, tkr7300_ERROR_RESET},
    {0xBFFC0D31, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D32, tkr7300_ERROR_DATA_CORRUPT},
    {0xBFFC0D34, tkr7300_ERROR_PLL_UNLOCK},
    {0xBFFC0D35, tkr7300_ERROR_OVERFLOW},
    {0xBFFC0D36, tkr7300_ERROR_MEMORY},
    {0xBFFC0D40, tkr7300_ERROR_SELFTEST},
    {0xBFFC0D41, tkr7300_ERROR_UNDERFLOW},
    {0xBFFC0D42, tkr7300_ERROR_THERMAL_ASPERITY},
    {0x3FFC0D37, tkr7300_WARNING_MEAS_OVER},
    {0x3FFC0D38, tkr7300_WARNING_MEAS_UNDER},
    {0x3FFC0D39, tkr7300_WARNING_MEAS},
};

constexpr ModuleDescription::FunctionText kTexts[] = {
    {"qryParamTrigRange", "CParamModule::qryParamTrigRange()"},
    {"qryParamHistSampleTrigRange", "CParamModule::qryParamHistSampleTrigRange()"},
};

constexpr ModuleDescription kModule = {
    .file = "..\\module\\cparammod",
    .index = ModuleIndex::parametric,
    .driver = {basicFunctions<paramFunctionSlots>, kStatuses},
    .functionTexts = kTexts,
};

} // namespace

CParamModule::CParamModule() : driver_(kModule) {}

void CParamModule::paramInit(RsrcType& record, int count, const char* revision) {
    driver_.init(record, count, revision);
    driver_.identify(record, k7164.idn_Q);
    shared_ = {};
    setParamSegLoopMode(0);
}

void CParamModule::paramReset(RsrcType& record) {
    if (!driver_.present()) return;
    shared_ = {};
    driver_.reset(record);
    setParamBasePllRefSour(0);
}

void CParamModule::qryParamRangMinMax(double& min, double& max) const {
    std::tie(min, max) = driver_.queryRange(k7164.inpRange_Q, {0.08, 0.8});
}

void CParamModule::qryParamTaaRefMinMax(double& min, double& max) const {
    std::tie(min, max) = driver_.queryRange(k7164.taaRefRange_Q, {0.005, 0.4});
    min *= 2; // the driver's is the amplitude of one peak
    max *= 2;
}

void CParamModule::qryParamPwRefMinMax(double& min, double& max) const {
    std::tie(min, max) = driver_.queryRange(k7164.pwRefRange_Q, {5e-10, 3.5e-8});
}

void CParamModule::qryParamBaseRefMinMax(double& min, double& max) const {
    std::tie(min, max) = driver_.queryRange(k7164.baseRefRange_Q, {-1.6, 1.6});
}

void CParamModule::qryParamChanBitRateRange(double* min, double* max) const {
    std::tie(*min, *max) = driver_.queryRange(k7164.chanBitRateRange_Q, {4e6, 3e9});
}

void CParamModule::qryParamRepPerRange(std::int16_t* min, std::int16_t* max) const {
    std::tie(*min, *max) = driver_.queryRange(k7164.repPerRange_Q, {1, 128});
}

void CParamModule::qryParamTrigRange(double* delayMin, double* delayMax, double* apertureMin,
                                     double* apertureMax) const {
    std::tie(*delayMin, *delayMax) = driver_.queryRange(k7164.trigDelRange_Q, {0.0, 0.025});
    std::tie(*apertureMin, *apertureMax) = driver_.queryRange(k7164.gateAperRange_Q, {1e-5, 0.025});
}

void CParamModule::qryParamHistSampleTrigRange(double* delayMin, double* delayMax, double* apertureMin,
                                               double* apertureMax) const {
    std::tie(*delayMin, *delayMax) = driver_.queryRange(k7164.trigDelRange_Q, {0.0, 0.025});
    std::tie(*apertureMin, *apertureMax) = driver_.queryRange(k7164.histAperRange_Q, {1e-6, 0.025});
}

std::int16_t CParamModule::qryParamMeasType(ParamOptionType option) const {
    switch (option) {
    case ParamOptionType::pulseWidth:
        return 2;
    case ParamOptionType::baseline:
        return 1;
    case ParamOptionType::noiseTaa:
        return 16;
    case ParamOptionType::noiseBaseline:
        return 17;
    default:
        return 0;
    }
}

void CParamModule::setParamTaaReference(double reference) {
    driver_.call(k7164.taaRef)(reference * 0.5, reference * 0.5);
}
void CParamModule::setParamPwReference(double reference) { driver_.call(k7164.pwRef)(reference); }
void CParamModule::setParamBaselineReference(double reference) { driver_.call(k7164.baseRef)(reference, reference); }

void CParamModule::setParamPwThreshold(double threshold, bool automatic) {
    driver_.call(k7164.pwThr)(threshold, automatic);
}

void CParamModule::qryParamPwThreshold(double* threshold, bool* automatic) const {
    *threshold = 0.0;
    *automatic = driver_.query(k7164.pwThr_Q, 1)(threshold) == 1;
}

void CParamModule::setParamBaselineSamplePhase(double degrees) { driver_.call(k7164.baseSampPhas)(degrees); }
double CParamModule::qryParamBaselineSamplePhase() const { return driver_.query(k7164.baseSampPhas_Q)(); }

void CParamModule::setParamBaselinePllThreshold(double threshold, bool automatic) {
    driver_.call(k7164.basePllThr)(threshold, automatic);
}

void CParamModule::qryParamBaselinePllThreshold(double* threshold, bool* automatic) const {
    *threshold = 0.0;
    *automatic = driver_.query(k7164.basePllThr_Q, 1)(threshold) == 1;
}

void CParamModule::setParamBasePllRefSour(std::int16_t source) { driver_.call(k7164.basePllRefSour)(source); }
void CParamModule::setParamBasePllRefSourData(std::uint16_t data) { setParamBasePllRefSour(data == 0 ? 1 : 0); }

void CParamModule::setParamTrigPort(ModuleTrigLineType line) {
    driver_.call(k7164.trigSour)(driver_.trigPort(line, TrigPort::backplane));
}

void CParamModule::setParamSubseg(std::int16_t count, double* lengths) { driver_.call(k7164.subseg)(count, lengths); }
void CParamModule::qryParamSubseg(std::int16_t* count, double* lengths) {
    driver_.call(k7164.subseg_Q)(count, lengths);
}
void CParamModule::setParamSegLoopMode(std::uint16_t mode) { driver_.call(k7164.segLoopMode)(mode); }

// The driver's functions for a kind of segment, and where its handles are kept.
#define SEGMENT(kind, functions) Segment(driver_, SEGMENT_FUNCTIONS(k7164, functions), id->kind, shared_.kind)

void CParamModule::setParamSegRepPer(CParamSegId* id, int count, const std::int16_t* bits) {
    SEGMENT(repPer, seqSegChanBitRepPer).set(count, bits);
}
void CParamModule::setParamSegMeasPar(CParamSegId* id, int count, const std::int16_t* measurements) {
    SEGMENT(measPar, seqSegMeasPar).set(count, measurements);
}
void CParamModule::setParamSegBitRate(CParamSegId* id, int count, const double* rates) {
    SEGMENT(bitRate, seqSegChanBitRate).set(count, rates);
}
void CParamModule::setParamSegRang(CParamSegId* id, int count, const double* ranges) {
    SEGMENT(range, seqSegRang).set(count, ranges);
}
void CParamModule::setParamSegTrigDel(CParamSegId* id, int count, const double* delays) {
    SEGMENT(trigDel, seqSegTrigDel).set(count, delays);
}
void CParamModule::setParamSegAper(CParamSegId* id, int count, const double* apertures) {
    SEGMENT(aper, seqSegAper).set(count, apertures);
}

void CParamModule::delParamSegRepPer(CParamSegId* id) { SEGMENT(repPer, seqSegChanBitRepPer).remove(); }
void CParamModule::delParamSegMeasPar(CParamSegId* id) { SEGMENT(measPar, seqSegMeasPar).remove(); }
void CParamModule::delParamSegBitRate(CParamSegId* id) { SEGMENT(bitRate, seqSegChanBitRate).remove(); }
void CParamModule::delParamSegRang(CParamSegId* id) { SEGMENT(range, seqSegRang).remove(); }
void CParamModule::delParamSegTrigDel(CParamSegId* id) { SEGMENT(trigDel, seqSegTrigDel).remove(); }
void CParamModule::delParamSegAper(CParamSegId* id) { SEGMENT(aper, seqSegAper).remove(); }

void CParamModule::setParamSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points,
                               const std::uint32_t* measPar, const std::uint32_t* bitRate, const std::uint32_t* repPer,
                               const std::uint32_t* aper, const std::uint32_t* trigDel, const std::uint32_t* rang) {
    Sequence(driver_, sequence).define(k7164.seq, steps, points, measPar, bitRate, repPer, aper, trigDel, rang);
}

void CParamModule::delParamSeq(CTestSeqId* sequence) { Sequence(driver_, sequence).remove(k7164.seqDel); }

void CParamModule::paramInitImm(CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(k7164.initImmSeq)(sequence->driverId);
}

void CParamModule::paramWai(CTestSeqId* sequence) {
    if (sequence->pointCount > 0) driver_.call(k7164.wai)();
}

void CParamModule::paramAbor() { driver_.call(k7164.abor)(); }

void CParamModule::paramInitHistSample(std::int32_t samples, double triggerDelay, double aperture, double range) {
    driver_.call(k7164.initHistSample)(samples, triggerDelay, aperture, range);
}

std::int32_t CParamModule::fetchParamResult(double* positive, double* negative) {
    std::int16_t points = 0;
    return driver_.fetch(k7164.fetch_Q)(&points, positive, negative);
}

std::int32_t CParamModule::fetchParamSubsegResult(std::int16_t subsegment, double* positive, double* negative) {
    std::int16_t points = 0;
    return driver_.fetch(k7164.fetchSubseg_Q)(subsegment, &points, positive, negative);
}

std::int32_t CParamModule::qryParamMeasStat(std::int32_t* statuses) {
    return driver_.fetchStatuses(k7164.measStat_Q, statuses);
}

std::int32_t CParamModule::fetchParamTaaWave(std::int16_t* points, double* positive, double* negative) {
    return driver_.fetch(k7164.fetchTaaRaw_Q)(points, positive, negative);
}

std::int32_t CParamModule::fetchParamPwWave(std::int16_t* points, double* positive, double* negative) {
    return driver_.fetch(k7164.fetchPwRaw_Q)(points, positive, negative);
}

std::int32_t CParamModule::fetchParamBaseHist(double* volts, std::int32_t* positiveCounts,
                                              std::int32_t* negativeCounts) {
    return driver_.fetch(k7164.fetchBaseHist_Q)(volts, positiveCounts, negativeCounts);
}

} // namespace core
