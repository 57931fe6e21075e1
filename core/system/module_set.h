// All instrument modules of a test system as one object: it is each of them, opens and closes them by the resource
// records, and offers under the system's names what concerns only one of them. A module whose instrument is not there
// takes every setting and gives standard answers. CSysModule adds the settings that tie them together.
#pragma once

#include "core/errors/error_info.h"
#include "core/module/data_generator.h"
#include "core/module/dual_counter.h"
#include "core/module/filter_matrix.h"
#include "core/module/head_interface.h"
#include "core/module/optional_analyser.h"
#include "core/module/oscilloscope.h"
#include "core/module/parametric.h"
#include "core/module/read_channel.h"
#include "core/module/spectrum_analyser.h"
#include "core/sequence/system_view.h"
#include "core/spinstand/ss_module.h"

#include <cstdint>
#include <map>
#include <span>

namespace core {

class TKR7300CORE_API ModuleSet : public CSsIfModule,
                                  public CFMatModule,
                                  public CDatGenModule,
                                  public CParamModule,
                                  public CDsoModule,
                                  public CSaModule,
                                  public CSsModuleBridge,
                                  public CBertModule,
                                  public CDualCounModule,
                                  public COptSaModule,
                                  public ISysModule {
public:
    // Identification (module_set.cpp). Texts hold 256 characters.

    /// Results and failures go into the records.
    void selftest(int count, RsrcType* records);
    void qryInstrRevision(InstrType instrument, char* driver, char* firmware) const;
    void qrySubModuleIdn(SubModuleType type, char* text1, char* text2, char* text3) const;
    std::uint32_t qryInstrSession(InstrType instrument) const;
    /// Whether the module is there, in this revision or a later one.
    bool hasRevision(InstrType instrument, char letter) const;
    void moduleDebug(std::int16_t moduleType, std::uint32_t flags);
    const CParamModule& paramModule() const override { return *this; }
    const CSaModule& saModule() const override { return *this; }
    const COptSaModule& optSaModule() const override { return *this; }

    // Head interface

    void setHeadAmpProperty(std::int32_t id, std::int32_t value) { setSsIfHeadampProperty(id, value); }
    void setHeadAmpProperty(std::int32_t id, double value) { setSsIfHeadampProperty(id, value); }
    void qryHeadAmpProperty(std::int32_t id, std::int32_t* value) const { qrySsIfHeadampProperty(id, value); }
    void qryHeadAmpProperty(std::int32_t id, double* value) const { qrySsIfHeadampProperty(id, value); }
    std::int32_t qryHeadAmpStatus() const { return qrySsIfHeadampStatus(); }
    void setHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t value) {
        setSsIfHeadAmpReg(reg, upperBit, lowerBit, value);
    }
    void qryHeadAmpReg(std::int16_t reg, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t* value) const {
        qrySsIfHeadAmpReg(reg, upperBit, lowerBit, value);
    }
    void qryHeadAmpIcName(char* name, char* description) const { qrySsIfHeadAmpIcName(name, description); }
    void qryHeadAmpFaultStat(std::uint16_t* faults) const { qrySsIfHeadAmpFaultStat(faults); }
    bool qrySensCurrPolModeSupport(ModuleSensCurrPolModeType mode) const override {
        return qrySsIfSensCurrPolModeSupport(mode);
    }
    ModuleSensCurrPolModeType qryfSensCurrPolMode() const { return qrySsIfSensCurrPolMode(); }
    ModuleSensCurrPolModeType qrySensCurrPolModeDefault() const { return qrySsIfSensCurrPolModeDefault(); }
    std::uint16_t qryOutputState() const { return qrySsIfCurrStat(); }
    void qrySensStimSupport(std::int16_t mode, std::uint16_t* supported, std::uint16_t* calibrated) const {
        qrySsIfSensStimSupport(mode, supported, calibrated);
    }
    void qrySensStimRange(std::int16_t mode, double* min, double* max) const { qrySsIfSensStimRange(mode, min, max); }
    void writCurrImm(double current) { ssIfWritCurrImm(current); }
    void qryWritCurrRange(double* min, double* max) const { qrySsIfWritCurrRange(min, max); }
    void setWritRefDcr(double ohms) { setSsIfWritRefDcr(ohms); }
    double qryWritRefDcr() const { return qrySsIfWritRefDcr(); }
    void setSensRefDcr(double ohms) { setSsIfSensRefDcr(ohms); }
    double qrySensRefDcr() const { return qrySsIfSensRefDcr(); }
    double qryTriggerDelayMin() const { return qrySsIfMainTriggerDelayMin(); }
    void qryTriggerDelayRange(double* min, double* max) const { qrySsIfMainTriggerDelayRange(min, max); }
    std::int32_t qryTrigInt(bool atIndex) const override { return qrySsIfTrigInt(atIndex); }
    void setOutTrigSectCoun(std::int16_t sectors) override { setSsIfOutTrigSectCoun(sectors); }
    std::uint16_t qrySectSourExt() const { return qrySsIfSectSourExt(); }
    void setInpSectCoun(std::int16_t sectors) { setSsIfInpSectCoun(sectors); }
    std::int16_t qryInpSectCoun() const { return qrySsIfInpSectCoun(); }
    void aborSsIfFrun() { ssIfAborFrun(); }

    // Filter matrix, spinstand and dual counter

    std::uint16_t qryFilterState(std::int16_t filter) const { return qryFMatFilterState(filter); }
    std::int16_t qryFilterSelect() const { return qryFMatFilterSelect(); }
    void qryFilterInformation(std::int16_t filter, std::int16_t* kind, std::int16_t* order, std::int16_t* gain,
                              double* minCutoff, double* maxCutoff, char* name, char* text) const {
        qryFMatFilterInformation(filter, kind, order, gain, minCutoff, maxCutoff, name, text);
    }
    void qryTrackOffsetRange(double* min, double* max) const { qrySsMicroPosRange(min, max); }
    std::int32_t fetchResultDualCoun(std::int32_t* first, std::int32_t* second) {
        return fetchDualCounResult(first, second);
    }

    // Data generator

    void aborFreeRunWrit() { datGenAborFreeRunWrit(); }
    void setPatErase(bool positive, std::int16_t* id) override { setDatGenPatErase(positive, id); }
    void setPatRep(int runLength, std::int16_t* id) override { setDatGenPatRep(runLength, id); }
    void setPatPrbs(std::int32_t coefficient, std::int16_t* id) override { setDatGenPatPrbs(coefficient, id); }
    void setPatNlts5th(std::int16_t* id) override { setDatGenPatNlts5th(id); }
    void setPatUser(std::int32_t count, const char* bits, std::int16_t* id) override {
        setDatGenPatUser(count, bits, id);
    }
    void freePat(std::int16_t* id) override { freeDatGenPat(id); }
    int qryPatDataSizeMax() const { return qryDatGenPatDataSizeMax(); }
    void qryPatData(std::int16_t id, std::int32_t* count, char* bits) override { qryDatGenPatData(id, count, bits); }
    bool qryPrecEnable() const;
    ModulePrecInfoType qryPrecSupportInfo() const override { return qryDatGenPrecSupportInfo(); }
    void setPrec(std::int16_t number, std::int16_t count, const std::int16_t* values) {
        setDatGenPrec(number, count, values);
    }

    // Parametric module

    void qryPwReferenceRange(double& min, double& max) const { qryParamPwRefMinMax(min, max); }
    void qryRepPerRange(std::int16_t* min, std::int16_t* max) const override { qryParamRepPerRange(min, max); }
    void setPwThreshold(double threshold, bool automatic) { setParamPwThreshold(threshold, automatic); }
    void qryPwThreshold(double* threshold, bool* automatic) const { qryParamPwThreshold(threshold, automatic); }
    void setBaselineSamplePhase(double degrees) { setParamBaselineSamplePhase(degrees); }
    double qryBaselineSamplePhase() const { return qryParamBaselineSamplePhase(); }
    void setBaselinePllThreshold(double threshold, bool automatic) {
        setParamBaselinePllThreshold(threshold, automatic);
    }
    void qryBaselinePllThreshold(double* threshold, bool* automatic) const {
        qryParamBaselinePllThreshold(threshold, automatic);
    }
    void setBasePllRefSourData(std::uint16_t data) { setParamBasePllRefSourData(data); }
    std::int16_t qryParamOption(ParamOptionType option) const override { return qryParamMeasType(option); }
    void subseg(std::int16_t count, const double* starts) override;
    void subsegQ(std::int16_t* count, double* starts) { qryParamSubseg(count, starts); }
    std::int32_t fetchResultParam(double* positive, double* negative) override {
        return fetchParamResult(positive, negative);
    }
    std::int32_t fetchResultParamSubseg(std::int16_t part, double* positive, double* negative) override {
        return fetchParamSubsegResult(part, positive, negative);
    }
    std::int32_t qryMeasStatParam(std::int32_t* statuses) override { return qryParamMeasStat(statuses); }
    int qryTaaWavePoinMaxParam() const { return qryParamPwWavePoinMax(); }
    int qryPwWavePoinMaxParam() const override { return qryParamPwWavePoinMax(); }
    int qryBaseHistPoinParam() const override { return qryParamBaseHistPoin(); }
    std::int32_t fetchTaaWaveParam(std::int16_t* points, double* positive, double* negative) override {
        return fetchParamTaaWave(points, positive, negative);
    }
    std::int32_t fetchPwWaveParam(std::int16_t* points, double* positive, double* negative) override {
        return fetchParamPwWave(points, positive, negative);
    }
    std::int32_t fetchBaseHistParam(double* volts, std::int32_t* positive, std::int32_t* negative) override {
        return fetchParamBaseHist(volts, positive, negative);
    }

    // Oscilloscope and spectrum analysers

    void setWaveDelayTime(double delay) { setDsoDelayTime(delay); }
    double qryWaveDelayTime() const { return qryDsoDelayTime(); }
    double qryWaveSampCloc() const { return qryDsoSampCloc(); }
    int qryWavePoinDso() const override { return qryDsoAcqPoin(); }
    std::int32_t fetchWaveDso(int points, double* volts) override { return fetchDsoWave(points, volts); }
    bool qrySpecVbwSupport() const { return qrySaSpecVbwSupport(); }
    bool qryLevelWaveSupport() const override { return qrySaLevelWaveSupport(); }
    bool qrySpecGatedSweepSupport() const { return qrySaSpecGatedSweepSupport(); }
    void calibrateSpecLevelMeas() { calSaLevelMeas(); }
    std::int32_t fetchResultSa(double* levels) override { return fetchSaResult(levels); }
    std::int32_t qryMeasStatSa(std::int32_t* statuses) override { return qrySaMeasStat(statuses); }
    int qryWavePoinMaxSa() const override { return qrySaSpecWaveMaxPoin(); }
    std::int32_t fetchWaveSa(std::int16_t* points, double* frequencies, double* levels) override {
        return fetchSaSpecWave(points, frequencies, levels);
    }
    int qryLevelWavePoinMaxSa() const override { return qrySaLevelWaveMaxPoin(); }
    std::int32_t fetchLevelWaveSa(std::int16_t* points, double* times, double* levels) override {
        return fetchSaLevelWave(points, times, levels);
    }
    std::int32_t fetchResultOptSa(double* levels) override { return fetchOptSaResult(levels); }
    std::int32_t qryMeasStatOptSa(std::int32_t* statuses) override { return qryOptSaMeasStat(statuses); }
    int qryWavePoinMaxOptSa() const override { return qryOptSaSpecWaveMaxPoin(); }
    std::int32_t fetchWaveOptSa(std::int16_t* points, double* frequencies, double* levels) override {
        return fetchOptSaSpecWave(points, frequencies, levels);
    }

    // Read channel: abilities, settings and patterns

    bool qryBertErrThresholdSupport() const override { return CBertModule::qryBertErrThresholdSupport(); }
    bool qryBertBurstSupport() const override { return CBertModule::qryBertBurstSupport(); }
    bool qryBertArmingSupport() const override { return CBertModule::qryBertArmingSupport(); }
    bool qryBertGateSettingSupport() const override { return CBertModule::qryBertGateSettingSupport(); }
    bool qryBertTrackFormatSupport() const { return qryBertGapLengthSupport() && qryBertTracPreambleSupport(); }
    std::int32_t qryBertSectCoun() const override { return CBertModule::qryBertSectCoun(); }
    std::int32_t qryBertSectDataLeng() const override { return CBertModule::qryBertSectDataLeng(); }
    void qryBertDataLogMode(std::uint16_t* mode, std::uint16_t* on) const override {
        CBertModule::qryBertDataLogMode(mode, on);
    }
    std::int16_t qryBertOper(BertOperType operation) const override { return qryBertOperType(operation); }
    double qryBertReadChanRefCloc() const { return qryBertRefCloc(); }
    void setBertReadChanFc(double frequency) { setBertFiltProgFc(frequency); }
    void setBertReadChanBoost(double boost) { setBertFiltProgBoost(boost); }
    void qryBertReadChanWritMode(BertEndecType* encoding, std::uint16_t* value1, std::uint16_t* value2) const {
        qryBertWritDataMode(encoding, value1, value2);
    }
    void setBertPatErase(ModuleErasType type, std::int16_t* id) override { CBertModule::setBertPatErase(type, id); }
    void setBertEraseFreq(double frequency) { setBertErasFreq(frequency); }
    double qryBertEraseFreq() const { return qryBertErasFreq(); }
    void qryBertEraseFreqRange(double* min, double* max) const { qryBertErasFreqRange(min, max); }
    void setBertPatRep(int period, std::int16_t* id) override { CBertModule::setBertPatRep(period, id); }
    void setBertPatChir(std::int16_t start, std::int16_t stop, std::int16_t* id) override {
        CBertModule::setBertPatChir(start, stop, id);
    }
    void setBertPatPrbs(std::int32_t coefficient, std::int32_t seed, std::int16_t* id) override {
        setBertPatPran(coefficient, seed, id);
    }
    void setBertPatBloc(std::int32_t count, const char* bits, std::int16_t* id) override {
        CBertModule::setBertPatBloc(count, bits, id);
    }
    void freeBertPat(std::int16_t* id) override { CBertModule::freeBertPat(id); }
    void qryBertPatBitData(std::int16_t id, std::int32_t* count, char* bits) override {
        CBertModule::qryBertPatBitData(id, count, bits);
    }
    /// The read channel's patterns are numbered from 31 on.
    int qryBertPatMax() const { return qryBertPatCoun() + 30; }

    // Read channel: results

    std::int32_t fetchResultBertErrCoun(std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                                        std::int32_t* sectors, std::int32_t* notCounted) override {
        return qryBertFetch(count, statuses, errors, sectors, notCounted);
    }
    std::int32_t fetchResultBertErrCounSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                                            std::int32_t* reads, std::int32_t* notCounted) override {
        return qryBertFetchSect(count, statuses, errors, reads, notCounted);
    }
    std::int32_t fetchResultBertBurstCoun(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                          std::int32_t* sectors, std::int32_t* notCounted) override {
        return qryBertFetchBurst(count, statuses, bursts, sectors, notCounted);
    }
    std::int32_t fetchResultBertBurstCounSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                              std::int32_t* reads, std::int32_t* notCounted) override {
        return qryBertFetchSectBurst(count, statuses, bursts, reads, notCounted);
    }
    std::int32_t fetchResultBertChanQualMon(std::int16_t* count, double* quality, std::int32_t* sectors,
                                            std::int32_t* notCounted) override {
        return qryBertFetchChanQual(count, quality, sectors, notCounted);
    }
    std::int32_t fetchRawBertChanQualMon(std::int16_t* count, double* quality) override {
        return qryBertFetchRawChanQual(count, quality);
    }
    std::int32_t qryRawPoinBert() const override { return qryBertFetchRawDataSize(); }
    std::int32_t fetchRawBertErrCoun(std::int32_t* sectors, std::int32_t* positions, std::int32_t* read,
                                     std::int32_t* written) override {
        return qryBertFetchRawData(sectors, positions, read, written);
    }
    std::int32_t qryRawPoinBertSect(std::int32_t sector) const override { return qryBertFetchSectRawDataSize(sector); }
    std::int32_t fetchRawBertErrCounSect(std::int32_t sector, std::int32_t* positions, std::int32_t* read,
                                         std::int32_t* written) override {
        return qryBertFetchSectRawData(sector, positions, read, written);
    }
    std::int32_t fetchRawBertReadDataSect(std::int32_t sector, std::int32_t* data) override {
        return qryBertFetchSectReadData(sector, data);
    }
    std::int32_t qryBertErrLengHistPoin() const { return qryBertFetchErrLengHistSize(); }
    std::int32_t fetchBertErrLengHist(std::int32_t* histogram) override { return qryBertFetchErrLengHist(histogram); }

protected:
    static constexpr ErrorSource kSource{"..\\csysmodule"};

    /// These two stop at the first module that fails.
    void initModules(std::span<RsrcType> records);
    void resetModules(std::span<RsrcType> records);
    /// Closes all of them, then throws the first failure.
    void closeModules(std::span<RsrcType> records);

private:
    std::map<InstrType, char> revisions_;
};

} // namespace core
