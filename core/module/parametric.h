// The K7164 parametric module: measures amplitude (TAA), pulse width, baseline and noise of the read signal, one pair
// of results for the positive and negative pulses of each point of a sequence. Volts, seconds, channel bits a second.
#pragma once

#include "core/module/module_driver.h"
#include "core/module/segment_id.h"

#include <cstdint>

namespace core {

/// What to measure; the module has codes of its own for it.
enum class ParamOptionType : std::int32_t { taa = 0, pulseWidth = 1, baseline = 2, noiseTaa = 3, noiseBaseline = 4 };

class TKR7300CORE_API CParamModule {
public:
    CParamModule();

    void paramInit(RsrcType& record, int count, const char* revision);
    void paramReset(RsrcType& record);
    void paramClose(RsrcType& record) { driver_.close(record); }
    void paramSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryParamRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkParamMod() const { return driver_.present(); }
    std::uint32_t qryParamSession() const { return driver_.session(); }

    // What the module can do. An absent one answers like the K7164.
    void qryParamRangMinMax(double& min, double& max) const;
    void qryParamTaaRefMinMax(double& min, double& max) const;
    void qryParamPwRefMinMax(double& min, double& max) const;
    void qryParamBaseRefMinMax(double& min, double& max) const;
    void qryParamChanBitRateRange(double* min, double* max) const;
    void qryParamRepPerRange(std::int16_t* min, std::int16_t* max) const;
    void qryParamTrigRange(double* delayMin, double* delayMax, double* apertureMin, double* apertureMax) const;
    void qryParamHistSampleTrigRange(double* delayMin, double* delayMax, double* apertureMin,
                                     double* apertureMax) const;
    int qryParamTaaWavePoinMax() const { return 4096; }
    int qryParamPwWavePoinMax() const { return 4096; }
    int qryParamBaseHistPoin() const { return 256; }
    std::int16_t qryParamMeasType(ParamOptionType option) const;

    // References are peak to peak for the amplitude. A threshold is a fraction of the measured peak when `automatic`,
    // of the reference otherwise.
    void setParamTaaReference(double reference);
    void setParamPwReference(double reference);
    void setParamBaselineReference(double reference);
    void setParamPwThreshold(double threshold, bool automatic);
    void qryParamPwThreshold(double* threshold, bool* automatic) const;
    void setParamBaselineSamplePhase(double degrees);
    double qryParamBaselineSamplePhase() const;
    void setParamBaselinePllThreshold(double threshold, bool automatic);
    void qryParamBaselinePllThreshold(double* threshold, bool* automatic) const;
    void setParamBasePllRefSourData(std::uint16_t data);
    void setParamTrigPort(ModuleTrigLineType line);
    /// Parts of each gate that have results of their own, by their start times.
    void setParamSubseg(std::int16_t count, double* lengths);
    void qryParamSubseg(std::int16_t* count, double* lengths);
    /// What a step does with a segment that is shorter: repeat its last value (0) or all of it (1).
    void setParamSegLoopMode(std::uint16_t mode);
    void setParamDebug(std::uint32_t) {}

    // Segments: `count` values, one a point; without values the default.
    void setParamSegRepPer(CParamSegId* id, int count, const std::int16_t* bits);
    void setParamSegMeasPar(CParamSegId* id, int count, const std::int16_t* measurements);
    void setParamSegBitRate(CParamSegId* id, int count, const double* rates);
    void setParamSegRang(CParamSegId* id, int count, const double* ranges);
    void setParamSegTrigDel(CParamSegId* id, int count, const double* delays);
    void setParamSegAper(CParamSegId* id, int count, const double* apertures);
    void delParamSegRepPer(CParamSegId* id);
    void delParamSegMeasPar(CParamSegId* id);
    void delParamSegBitRate(CParamSegId* id);
    void delParamSegRang(CParamSegId* id);
    void delParamSegTrigDel(CParamSegId* id);
    void delParamSegAper(CParamSegId* id);

    // Sequences: each step measures a number of points with one segment of each kind.
    void setParamSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points, const std::uint32_t* measPar,
                     const std::uint32_t* bitRate, const std::uint32_t* repPer, const std::uint32_t* aper,
                     const std::uint32_t* trigDel, const std::uint32_t* rang);
    void delParamSeq(CTestSeqId* sequence);
    void paramInitImm(CTestSeqId* sequence);
    void paramWai(CTestSeqId* sequence);
    void paramAbor();
    void paramInitHistSample(std::int32_t samples, double triggerDelay, double aperture, double range);

    std::int32_t fetchParamResult(double* positive, double* negative);
    std::int32_t fetchParamSubsegResult(std::int16_t subsegment, double* positive, double* negative);
    std::int32_t qryParamMeasStat(std::int32_t* statuses);
    std::int32_t fetchParamTaaWave(std::int16_t* points, double* positive, double* negative);
    std::int32_t fetchParamPwWave(std::int16_t* points, double* positive, double* negative);
    std::int32_t fetchParamBaseHist(double* volts, std::int32_t* positiveCounts, std::int32_t* negativeCounts);

private:
    void setParamBasePllRefSour(std::int16_t source);

    ModuleDriver driver_;
    struct {
        std::uint32_t repPer = 0, measPar = 0, bitRate = 0, range = 0, trigDel = 0, aper = 0;
    } shared_; // default segments in the module, which forgets them at a reset
};

} // namespace core
