// All that test sequences know of the instruments: the view that they have of the module aggregate. CSysModule
// implements it, tests record what passes through it. Times in seconds, rates in bit/s, frequencies in Hz.
#pragma once

#include "core/module/optional_analyser.h"
#include "core/module/parametric.h"
#include "core/module/spectrum_analyser.h"
#include "core/sequence/segment_id_set.h"

#include <cstdint>

namespace core {

/// What happens at one point of a sequence; the head interface sends a trigger to each.
struct TriggerUse {
    bool move = false;
    bool read = false;
    bool write = false; // or erase
    bool dataGenerator = false;
    bool parametric = false;
    bool oscilloscope = false;
    bool spectrumAnalyser = false;
    bool gateOutput = false;
    bool readChannel = false;
    bool optSpectrumAnalyser = false;
    bool dualCounter = false;
};

class TKR7300CORE_API ISysModule {
public:
    /// How the two numbers of a gate are meant.
    enum class GateMode : std::int32_t { wholeSector = 0, fractions = 1, delayAndAperture = 2, delayAndGap = 3 };
    /// What is added to the head interface's least trigger delay: the gate time of the compensation that is on,
    /// nothing, or always that of the track offset compensation pattern.
    enum class MainTrigDelayMode : std::int32_t { automatic = 0, minimum = 1, trackOffsetCompensation = 2 };

    virtual ~ISysModule() = default;

    // What the instruments can do. The aggregate's own module objects answer, since they know their revision.
    virtual const CParamModule& paramModule() const = 0;
    virtual const CSaModule& saModule() const = 0;
    virtual const COptSaModule& optSaModule() const = 0;
    virtual bool qryBertErrThresholdSupport() const = 0;
    virtual bool qryBertBurstSupport() const = 0;
    virtual bool qryBertArmingSupport() const = 0;
    virtual bool qryBertGateSettingSupport() const = 0;
    virtual bool qryLevelWaveSupport() const = 0;
    virtual bool qryVxiTriggerSupport(InstrType instrument) const = 0;
    virtual bool qrySensCurrPolModeSupport(ModuleSensCurrPolModeType mode) const = 0;
    virtual bool qryWritDataPolModeSupport(ModuleWritDataPolModeType mode) const = 0;
    virtual ModulePrecInfoType qryPrecSupportInfo() const = 0;
    virtual void qryChanBitRateRange(double* min, double* max) const = 0;
    virtual void qryRepPerRange(std::int16_t* min, std::int16_t* max) const = 0;

    // Settings of the system.
    /// 0 current, 1 voltage, 2 power.
    virtual std::int16_t qrySensStimMode() const = 0;
    virtual ModuleSensCurrPolModeType qryDefaultSensCurrPolMode() const = 0;
    virtual std::int32_t qryBertReadErrRep() const = 0;
    virtual void setBertReadErrRep(std::int32_t count) = 0;
    virtual double qryBertErrThr() const = 0;
    virtual void setBertErrThr(double threshold) = 0;
    virtual void subseg(std::int16_t count, const double* boundaries) = 0;

    // Gain of the read path.
    virtual void updateCalDataTable() = 0;
    /// In dB.
    virtual double qryCalData(double frequency) const = 0;
    virtual void updateHeadAmpGain() = 0;
    virtual double qryAmpGain() const = 0;

    // Patterns. Each call frees the pattern that `id` names, unless that is -1, and stores the new one's id there.
    virtual void setPatErase(bool positive, std::int16_t* id) = 0;
    virtual void setPatRep(int count, std::int16_t* id) = 0;
    virtual void setPatPrbs(std::int32_t length, std::int16_t* id) = 0;
    virtual void setPatNlts5th(std::int16_t* id) = 0;
    virtual void setPatUser(std::int32_t bits, const char* data, std::int16_t* id) = 0;
    virtual void freePat(std::int16_t* id) = 0;
    virtual void qryPatData(std::int16_t id, std::int32_t* bits, char* data) = 0;
    virtual void setBertPatErase(ModuleErasType type, std::int16_t* id) = 0;
    virtual void setBertPatRep(int count, std::int16_t* id) = 0;
    virtual void setBertPatPrbs(std::int32_t length, std::int32_t seed, std::int16_t* id) = 0;
    virtual void setBertPatBloc(std::int32_t bits, const char* data, std::int16_t* id) = 0;
    virtual void setBertPatChir(std::int16_t start, std::int16_t stop, std::int16_t* id) = 0;
    virtual void freeBertPat(std::int16_t* id) = 0;
    virtual void qryBertPatBitData(std::int16_t id, std::int32_t* bits, char* data) = 0;

    // The modules' codes and values for one point.
    virtual std::int32_t qryTrigInt(bool sectored) const = 0;
    virtual std::int16_t qryTrigPat(const TriggerUse& use) const = 0;
    virtual std::int16_t qryParamOption(ParamOptionType option) const = 0;
    virtual double qryParamRang(double bitRate, int repetitionPeriod) const = 0;
    virtual std::int16_t qryBertOper(BertOperType operation) const = 0;

    // Triggers and gates.
    virtual void setOutTrigSectCoun(std::int16_t sectors) = 0;
    virtual double qrySysTrigDelay(MainTrigDelayMode mode) const = 0;
    virtual double qryTriggerDelay() const = 0;
    virtual void setTriggerDelay(double delay) = 0;
    /// The time of one sector.
    virtual double qryGateTime(int sectors) const = 0;
    virtual double qryGateMinTime() const = 0;
    virtual void qryReadGateMargin(double& start, double& end) const = 0;
    virtual void qrySensCurrGateMargin(double& start, double& end) const = 0;
    virtual void qryBertWritGate(double* delay, double* aperture) const = 0;
    virtual void calcGateTiming(int sectors, double startMargin, double endMargin, double startFraction,
                                double lengthFraction, double& delay, double& aperture) const = 0;
    virtual void calcGateTiming(int sectors, GateMode mode, double minDelay, double endMargin, double minAperture,
                                double wantedDelay, double wantedAperture, double& delay, double& aperture,
                                bool strict) const = 0;

    // Hardware segments: a value for each point.
    virtual void setSeg(CTestSegmentId* id, int points, const std::int16_t* values, ModuleSegTypeList kind) = 0;
    virtual void setSeg(CTestSegmentId* id, int points, const std::int32_t* values, ModuleSegTypeList kind) = 0;
    virtual void setSeg(CTestSegmentId* id, int points, const double* values, ModuleSegTypeList kind) = 0;
    virtual void setSeg(CTestSegmentId* id, int points, const double* delays, const double* widths,
                        ModuleSegTypeList kind) = 0;
    /// Each list holds points x registers entries, the registers of one point side by side.
    virtual void setSeg(CTestSegmentId* id, int registers, int points, const std::int32_t* addresses,
                        const std::int32_t* highBits, const std::int32_t* lowBits, const std::int32_t* values,
                        ModuleSegTypeList kind) = 0;
    virtual void delSeg(CTestSegmentId* id, ModuleSegTypeList kind) = 0;

    // Hardware sequences: `count` segments, each with its number of steps. Every kind is accepted, also for a module
    // that is absent.
    virtual void setSeq(CTestSequenceId* id, std::int16_t count, const std::int16_t* steps,
                        const CTestSegmentId* const* segments, ModuleSeqTypeList kind) = 0;
    virtual void delSeq(CTestSequenceId* id, ModuleSeqTypeList kind) = 0;

    // A run: set up the modules that take part, start, wait, put back and check.
    virtual void setupModBert(CTestSequenceId* id, bool updateRange) = 0;
    virtual void setupModSsIf(CTestSequenceId* id, ModuleSensCurrPolModeType sensePolarity,
                              ModuleWritDataPolModeType writePolarity, bool freeRun) = 0;
    virtual void setupModSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) = 0;
    virtual void setupModSa(CTestSequenceId* id, double delay, double aperture, double bandwidth,
                            std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                            double sweepTime, SaDetType detector, std::int16_t sweeps) = 0;
    virtual void setupModOptSa(CTestSequenceId* id, double delay, double aperture, double centre, double bandwidth) = 0;
    virtual void setupModOptSa(CTestSequenceId* id, double delay, double aperture, double bandwidth,
                               std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                               OptSaDetType detector, std::int16_t sweeps) = 0;
    virtual void setupModDso(CTestSequenceId* id, double rate, std::int32_t periods) = 0;
    virtual void initImm(CTestSequenceId* id) = 0;
    virtual void wai(CTestSequenceId* id) = 0;
    /// Stops all modules; comes from any thread.
    virtual void abor() = 0;
    virtual void checkModSsIf(CTestSequenceId* id) = 0;

    // Results of the last run. Each fetch returns a status that is no reason to stop.
    virtual std::int32_t fetchResultParam(double* positive, double* negative) = 0;
    virtual std::int32_t fetchResultParamSubseg(std::int16_t subsegment, double* positive, double* negative) = 0;
    virtual std::int32_t qryMeasStatParam(std::int32_t* statuses) = 0;
    virtual int qryPwWavePoinMaxParam() const = 0;
    virtual std::int32_t fetchTaaWaveParam(std::int16_t* points, double* positive, double* negative) = 0;
    virtual std::int32_t fetchPwWaveParam(std::int16_t* points, double* positive, double* negative) = 0;
    virtual int qryBaseHistPoinParam() const = 0;
    virtual std::int32_t fetchBaseHistParam(double* volts, std::int32_t* positive, std::int32_t* negative) = 0;

    virtual int qryWavePoinDso() const = 0;
    virtual std::int32_t fetchWaveDso(int points, double* volts) = 0;

    virtual std::int32_t fetchResultSa(double* levels) = 0;
    virtual std::int32_t qryMeasStatSa(std::int32_t* statuses) = 0;
    virtual int qryWavePoinMaxSa() const = 0;
    virtual std::int32_t fetchWaveSa(std::int16_t* points, double* frequencies, double* levels) = 0;
    virtual int qryLevelWavePoinMaxSa() const = 0;
    virtual std::int32_t fetchLevelWaveSa(std::int16_t* points, double* times, double* levels) = 0;

    virtual std::int32_t fetchResultOptSa(double* levels) = 0;
    virtual std::int32_t qryMeasStatOptSa(std::int32_t* statuses) = 0;
    virtual int qryWavePoinMaxOptSa() const = 0;
    virtual std::int32_t fetchWaveOptSa(std::int16_t* points, double* frequencies, double* levels) = 0;

    // The read channel's, for each point and for each sector of the last point.
    virtual std::int32_t fetchResultBertErrCoun(std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                                                std::int32_t* first, std::int32_t* second) = 0;
    virtual std::int32_t fetchResultBertBurstCoun(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                                  std::int32_t* first, std::int32_t* second) = 0;
    virtual std::int32_t fetchResultBertChanQualMon(std::int16_t* count, double* quality, std::int32_t* first,
                                                    std::int32_t* second) = 0;
    virtual std::int32_t qryBertSectCoun() const = 0;
    virtual void qryBertDataLogMode(std::uint16_t* sectorLog, std::uint16_t* rawLog) const = 0;
    virtual std::int32_t fetchResultBertErrCounSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* errors,
                                                    std::int32_t* first, std::int32_t* second) = 0;
    virtual std::int32_t fetchResultBertBurstCounSect(std::int16_t* count, std::int32_t* statuses, std::int32_t* bursts,
                                                      std::int32_t* first, std::int32_t* second) = 0;
    virtual std::int32_t fetchRawBertChanQualMon(std::int16_t* count, double* quality) = 0;

    // Its raw records.
    virtual std::int32_t qryRawPoinBert() const = 0;
    virtual std::int32_t fetchRawBertErrCoun(std::int32_t* first, std::int32_t* second, std::int32_t* third,
                                             std::int32_t* fourth) = 0;
    virtual std::int32_t qryRawPoinBertSect(std::int32_t sector) const = 0;
    virtual std::int32_t fetchRawBertErrCounSect(std::int32_t sector, std::int32_t* first, std::int32_t* second,
                                                 std::int32_t* third) = 0;
    virtual std::int32_t qryBertSectDataLeng() const = 0;
    virtual std::int32_t fetchRawBertReadDataSect(std::int32_t sector, std::int32_t* data) = 0;
    virtual std::int32_t fetchBertErrLengHist(std::int32_t* histogram) = 0;
};

} // namespace core
