// A module aggregate that writes down what it is told, answers with numbers that show where they came from, and fails
// where a test wants it to.
#pragma once

#include "core/sequence/runnable.h"
#include "core/sequence/system_view.h"

#include <cstdint>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <type_traits>
#include <vector>

namespace test {

using namespace core;

class RecordingSystem : public ISysModule, public ISeqThread {
public:
    using Calls = std::vector<std::string>;
    using I16 = std::int16_t;
    using I32 = std::int32_t;

    /// The calls since the last time, each its name and arguments; only those that begin so.
    Calls take(const std::string& prefix = "");
    /// Calls that begin so raise the code, with their text as the description.
    std::map<std::string, std::uint32_t> failures;
    std::function<void()> whileWaiting;

    std::map<int, std::vector<double>> segments; // the last list of each kind; several lists follow each other
    std::map<int, std::vector<int>> steps;       // of the last sequence of each kind

    bool arming = true, bursts = true, gateSetting = true, levelWave = true, vxiAnalyser = false, polarities = true;
    bool sectorLog = true, abortRequested = false;
    ModulePrecInfoType precompensation = ModulePrecInfoType::available;
    I16 stimulusMode = 0;
    int defaultPolarity = 1;
    double revolution = 0.01, triggerDelay = 1e-6, ampGain = 1.0;
    double decibelsPerHertz = 0.0;
    int points = 0;                 // that a fetch delivers; point i reads 1 + i, in a second column 101 + i
    std::vector<I32> pointStatuses; // with any of them a fetch reports something

    bool isAbortRequested() const override { return abortRequested; }
    void seqWaitStart() override { note("waitStart"); }
    void seqWaitStop() override { note("waitStop"); }

    const CParamModule& paramModule() const override { return param_; }
    const CSaModule& saModule() const override { return sa_; }
    const COptSaModule& optSaModule() const override { return optSa_; }
    bool qryBertErrThresholdSupport() const override { return true; }
    bool qryBertBurstSupport() const override { return bursts; }
    bool qryBertArmingSupport() const override { return arming; }
    bool qryBertGateSettingSupport() const override { return gateSetting; }
    bool qryLevelWaveSupport() const override { return levelWave; }
    bool qryVxiTriggerSupport(InstrType type) const override {
        return type != InstrType::spectrumAnalyser || vxiAnalyser;
    }
    bool qrySensCurrPolModeSupport(ModuleSensCurrPolModeType) const override { return polarities; }
    bool qryWritDataPolModeSupport(ModuleWritDataPolModeType) const override { return polarities; }
    ModulePrecInfoType qryPrecSupportInfo() const override { return precompensation; }
    void qryChanBitRateRange(double* min, double* max) const override { *min = 4e6, *max = 1e9; }
    void qryRepPerRange(I16* min, I16* max) const override { *min = 1, *max = 128; }

    I16 qrySensStimMode() const override { return stimulusMode; }
    ModuleSensCurrPolModeType qryDefaultSensCurrPolMode() const override {
        return ModuleSensCurrPolModeType{defaultPolarity};
    }
    I32 qryBertReadErrRep() const override { return 1; }
    void setBertReadErrRep(I32 count) override { note("setBertReadErrRep", count); }
    double qryBertErrThr() const override { return 0.0; }
    void setBertErrThr(double threshold) override { note("setBertErrThr", threshold); }
    void subseg(I16 count, const double*) override { note("subseg", count); }
    void updateCalDataTable() override { note("updateCalDataTable"); }
    double qryCalData(double frequency) const override { return decibelsPerHertz * frequency; }
    void updateHeadAmpGain() override { note("updateHeadAmpGain"); }
    double qryAmpGain() const override { return ampGain; }

    // Every pattern gets the next id, from 1 on.
    void setPatErase(bool positive, I16* id) override { define(id, "patErase", positive); }
    void setPatRep(int count, I16* id) override { define(id, "patRep", count); }
    void setPatPrbs(I32 length, I16* id) override { define(id, "patPrbs", length); }
    void setPatNlts5th(I16* id) override { define(id, "patNlts5th"); }
    void setPatUser(I32 bits, const char* data, I16* id) override { define(id, "patUser", bits, data[0]); }
    void freePat(I16* id) override { note("freePat", *id); }
    void qryPatData(I16 id, I32*, char*) override { note("qryPatData", id); }
    void setBertPatErase(ModuleErasType type, I16* id) override { define(id, "bertErase", type); }
    void setBertPatRep(int count, I16* id) override { define(id, "bertRep", count); }
    void setBertPatPrbs(I32 length, I32 seed, I16* id) override { define(id, "bertPrbs", length, seed); }
    void setBertPatBloc(I32 bits, const char* data, I16* id) override { define(id, "bertBloc", bits, data[0]); }
    void setBertPatChir(I16 start, I16 stop, I16* id) override { define(id, "bertChir", start, stop); }
    void freeBertPat(I16* id) override { note("freeBertPat", *id); }
    void qryBertPatBitData(I16 id, I32*, char*) override { note("qryBertPatBitData", id); }

    I32 qryTrigInt(bool sectored) const override { return sectored ? 0 : 7; }
    /// A bit for each member, the first is 1.
    I16 qryTrigPat(const TriggerUse& use) const override;
    I16 qryParamOption(ParamOptionType option) const override { return 10 + static_cast<I16>(option); }
    double qryParamRang(double bitRate, int period) const override { return bitRate / period; }
    I16 qryBertOper(BertOperType operation) const override { return 20 + static_cast<I16>(operation); }

    void setOutTrigSectCoun(I16 sectors) override { note("setOutTrigSectCoun", sectors); }
    double qrySysTrigDelay(MainTrigDelayMode mode) const override { return (1 + static_cast<int>(mode)) * 1e-6; }
    double qryTriggerDelay() const override { return triggerDelay; }
    void setTriggerDelay(double delay) override { note("setTriggerDelay", triggerDelay = delay); }
    double qryGateTime(int sectors) const override { return revolution / sectors; }
    double qryGateMinTime() const override { return 1.5e-4; }
    void qryReadGateMargin(double& start, double& end) const override { start = 2e-4, end = 1e-5; }
    void qrySensCurrGateMargin(double& start, double& end) const override { start = 1e-3, end = 1e-5; }
    void qryBertWritGate(double* delay, double* aperture) const override { *delay = 2e-7, *aperture = 3e-6; }
    void calcGateTiming(int sectors, double start, double end, double from, double length, double& delay,
                        double& aperture) const override;
    void calcGateTiming(int sectors, GateMode mode, double minDelay, double endMargin, double minAperture,
                        double wantedDelay, double wantedAperture, double& delay, double& aperture,
                        bool strict) const override;

    void setSeg(CTestSegmentId*, int n, const I16* values, ModuleSegTypeList kind) override { keep(kind, n, values); }
    void setSeg(CTestSegmentId*, int n, const I32* values, ModuleSegTypeList kind) override { keep(kind, n, values); }
    void setSeg(CTestSegmentId*, int n, const double* values, ModuleSegTypeList kind) override {
        keep(kind, n, values);
    }
    void setSeg(CTestSegmentId*, int n, const double* delays, const double* widths, ModuleSegTypeList kind) override {
        keep(kind, n, delays, widths);
    }
    void setSeg(CTestSegmentId*, int registers, int n, const I32* addresses, const I32* high, const I32* low,
                const I32* values, ModuleSegTypeList kind) override {
        keep(kind, n * registers, addresses, high, low, values);
    }
    void delSeg(CTestSegmentId*, ModuleSegTypeList kind) override { note("delSeg", kind); }
    void setSeq(CTestSequenceId* id, I16 count, const I16* counts, const CTestSegmentId* const*,
                ModuleSeqTypeList kind) override;
    void delSeq(CTestSequenceId*, ModuleSeqTypeList kind) override { note("delSeq", kind); }

    void setupModBert(CTestSequenceId*, bool update) override { note("setupModBert", update); }
    void setupModSsIf(CTestSequenceId*, ModuleSensCurrPolModeType sense, ModuleWritDataPolModeType write,
                      bool freeRun) override {
        note("setupModSsIf", sense, write, freeRun);
    }
    void setupModSa(CTestSequenceId*, double delay, double aperture, double centre, double bandwidth) override {
        note("setupModSa", delay, aperture, centre, bandwidth);
    }
    void setupModSa(CTestSequenceId*, double delay, double aperture, double bandwidth, I16 video, std::uint16_t gated,
                    double start, double stop, double time, SaDetType detector, I16 sweeps) override {
        note("setupModSa", delay, aperture, bandwidth, video, gated, start, stop, time, detector, sweeps);
    }
    void setupModOptSa(CTestSequenceId*, double delay, double aperture, double centre, double bandwidth) override {
        note("setupModOptSa", delay, aperture, centre, bandwidth);
    }
    void setupModOptSa(CTestSequenceId*, double delay, double aperture, double bandwidth, I16 video,
                       std::uint16_t gated, double start, double stop, OptSaDetType detector, I16 sweeps) override {
        note("setupModOptSa", delay, aperture, bandwidth, video, gated, start, stop, detector, sweeps);
    }
    void setupModDso(CTestSequenceId*, double rate, I32 periods) override { note("setupModDso", rate, periods); }
    void initImm(CTestSequenceId*) override { note("initImm"); }
    void wai(CTestSequenceId*) override;
    void abor() override { note("abor"); }
    void checkModSsIf(CTestSequenceId*) override { note("checkModSsIf"); }

    I32 fetchResultParam(double* a, double* b) override { return fetch("Param", nullptr, a, b); }
    I32 fetchResultParamSubseg(I16 subsegment, double* a, double* b) override;
    I32 qryMeasStatParam(I32* statuses) override { return copyStatuses(statuses); }
    int qryPwWavePoinMaxParam() const override { return 4096; }
    I32 fetchTaaWaveParam(I16* n, double* a, double* b) override { return fetch("TaaWave", n, a, b); }
    I32 fetchPwWaveParam(I16* n, double* a, double* b) override { return fetch("PwWave", n, a, b); }
    int qryBaseHistPoinParam() const override { return points; }
    I32 fetchBaseHistParam(double* a, I32* b, I32* c) override { return fetch("BaseHist", nullptr, a, b, c); }
    int qryWavePoinDso() const override { return points; }
    I32 fetchWaveDso(int, double* volts) override { return fetch("Dso", nullptr, volts); }
    I32 fetchResultSa(double* levels) override { return fetch("Sa", nullptr, levels); }
    I32 qryMeasStatSa(I32* statuses) override { return copyStatuses(statuses); }
    int qryWavePoinMaxSa() const override { return 801; }
    I32 fetchWaveSa(I16* n, double* a, double* b) override { return fetch("Spectrum", n, a, b); }
    int qryLevelWavePoinMaxSa() const override { return 801; }
    I32 fetchLevelWaveSa(I16* n, double* a, double* b) override { return fetch("LevelWave", n, a, b); }
    I32 fetchResultOptSa(double* levels) override { return fetch("OptSa", nullptr, levels); }
    I32 qryMeasStatOptSa(I32* statuses) override { return copyStatuses(statuses); }
    int qryWavePoinMaxOptSa() const override { return 801; }
    I32 fetchWaveOptSa(I16* n, double* a, double* b) override { return fetch("OptSpectrum", n, a, b); }

    // The two counts of reads come first; errors are 201 + i, quality 301 + i, bursts 401 + i, and 1000 more of a
    // sector.
    I32 fetchResultBertErrCoun(I16* n, I32* statuses, I32* errors, I32* a, I32* b) override {
        copyStatuses(statuses);
        return fetch("Errors", n, a, b, errors);
    }
    I32 fetchResultBertChanQualMon(I16* n, double* quality, I32* a, I32* b) override {
        return fetch("Quality", n, a, b, nullptr, quality);
    }
    I32 fetchResultBertBurstCoun(I16* n, I32*, I32* counts, I32* a, I32* b) override {
        return fetch("Bursts", n, a, b, nullptr, nullptr, counts);
    }
    I32 qryBertSectCoun() const override { return points; }
    void qryBertDataLogMode(std::uint16_t* sectors, std::uint16_t* raw) const override {
        *sectors = sectorLog, *raw = 1;
    }
    I32 fetchResultBertErrCounSect(I16* n, I32*, I32* errors, I32* a, I32* b) override {
        return fetch("SectorErrors", n, a, b, errors);
    }
    I32 fetchRawBertChanQualMon(I16* n, double* quality) override {
        return fetch("SectorQuality", n, nullptr, nullptr, nullptr, quality);
    }
    I32 fetchResultBertBurstCounSect(I16* n, I32*, I32* counts, I32* a, I32* b) override {
        return fetch("SectorBursts", n, a, b, nullptr, nullptr, counts);
    }
    I32 qryRawPoinBert() const override { return points; }
    I32 fetchRawBertErrCoun(I32* a, I32* b, I32* c, I32* d) override { return fetch("Raw", nullptr, a, b, c, d); }
    I32 qryRawPoinBertSect(I32) const override { return points; }
    I32 fetchRawBertErrCounSect(I32 sector, I32* a, I32* b, I32* c) override {
        return fetch("Raw" + std::to_string(sector), nullptr, a, b, c);
    }
    I32 qryBertSectDataLeng() const override { return points; }
    I32 fetchRawBertReadDataSect(I32 sector, I32* data) override {
        return fetch("Data" + std::to_string(sector), nullptr, data);
    }
    I32 fetchBertErrLengHist(I32* histogram) override { return fetch("Histogram", nullptr, histogram); }

private:
    void record(const std::string& call) const;
    I32 copyStatuses(I32* statuses) const;

    template <typename... Arguments>
    void note(const std::string& name, Arguments... arguments) const {
        std::ostringstream call;
        call << name;
        ((call << ' ' << static_cast<double>(arguments)), ...);
        record(call.str());
    }
    /// As in the module, the former pattern is gone also when the new one is refused.
    template <typename... Arguments>
    void define(I16* id, const char* name, Arguments... arguments) {
        *id = -1;
        note(name, arguments...);
        *id = ++lastPattern_;
    }
    template <typename... Lists>
    void keep(ModuleSegTypeList kind, int count, const Lists*... lists) {
        note("setSeg", kind);
        std::vector<double>& kept = segments[static_cast<int>(kind)] = {};
        (kept.insert(kept.end(), lists, lists + count), ...);
    }
    template <typename... Columns>
    I32 fetch(const std::string& what, I16* count, Columns... columns) {
        note("fetch" + what);
        if (count) *count = static_cast<I16>(points);
        int first = what.starts_with("Sector") ? 1001 : 1;
        auto fill = [&]<typename Column>(Column column) {
            if constexpr (std::is_pointer_v<Column>)
                for (int i = 0; i < points; ++i)
                    column[i] = first + i;
            first += 100;
        };
        (fill(columns), ...);
        return pointStatuses.empty() ? 0 : pointStatuses.back();
    }

    mutable Calls calls_;
    I16 lastPattern_ = 0;
    CParamModule param_;
    CSaModule sa_;
    COptSaModule optSa_;
};

} // namespace test
