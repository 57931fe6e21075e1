// The spectrum analyser behind the analyser adapter: a K7166 module or a GPIB instrument. What it can do depends on
// the analyser that the adapter finds. Frequencies and bandwidths in Hz, times in seconds, levels in dBm.
#pragma once

#include "core/module/spectrum_driver.h"

#include <cstdint>

namespace core {

/// Detector of a spectrum, 0 or 1.
enum class SaDetType : std::int32_t {};

class TKR7300CORE_API CSaModule {
public:
    CSaModule();

    void saInit(RsrcType& record, int count, const char* revision);
    void saReset(RsrcType& record);
    void saClose(RsrcType& record) { driver_.close(record); }
    void saSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qrySaRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkSaMod() const { return driver_.present(); }
    std::uint32_t qrySaSession() const { return driver_.session(); }

    // By the kind of analyser, also when it is absent.
    bool qrySaSpecVbwSupport() const;
    bool qrySaLevelWaveSupport() const;
    bool qrySaVxiTriggerSupport() const;
    bool qrySaSpecGatedSweepSupport() const;
    bool qrySaSpecSweepTimeSupport() const;

    void setSaTrigPort(ModuleTrigLineType line);
    void setSaDelayTime(double delay);
    void setSaAperture(double aperture);
    void qrySaFreqRange(double* min, double* max) const;
    void setSaManMode(std::uint16_t on);
    std::uint16_t qrySaManMode() const;

    // Level measurement. The analyser has a few bandwidths; qryRealRbw() tells which one serves a wish.
    void setSaRbw(double bandwidth);
    double qrySaRbw() const;
    double qryRealRbw(double bandwidth) const;
    void setSaCentFreq(double frequency);
    void setSaSamplingTimeMode(std::int16_t mode);
    std::int16_t qrySaSamplingTimeMode() const;
    void calSaLevelMeas() const;
    void setSaVbw(double) {}
    double qrySaVbw() const { return 0.0; }

    // Spectrum. A sweep time of 0 leaves it to the analyser. Video bandwidths are steps, 1 to 6, that depend on the
    // bandwidth.
    void setSaSpec(double bandwidth, std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                   double sweepTime, SaDetType detector, std::int16_t sweeps);
    void qrySaSpec(double* bandwidth, std::int16_t* videoStep, std::uint16_t* gatedSweep, double* start, double* stop,
                   double* sweepTime, SaDetType* detector) const;
    double qryRealSpecRbw(double bandwidth) const;
    double qryRealSpecVbw(double bandwidth, double videoBandwidth) const;
    std::int16_t convSpecVbwToEnum(double bandwidth, double videoBandwidth) const;
    double convSpecVbwFromEnum(double bandwidth, std::int16_t videoStep) const;
    void qrySaBwRange(double* min, double* max, double* videoMin, double* videoMax) const;
    void setSaSweepPoints(std::int16_t points);
    void qrySaSweepPoints(std::int16_t* points);

    void setSaSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points);
    void saInitImm(CTestSeqId* sequence);
    /// A spectrum outside of a sequence.
    void saInitImmSpec();
    void saWai(CTestSeqId* sequence);
    void saAbor();

    std::int32_t fetchSaResult(double* levels);
    std::int32_t qrySaMeasStat(std::int32_t* statuses);
    int qrySaSpecWaveMaxPoin() const { return 801; }
    std::int32_t fetchSaSpecWave(std::int16_t* points, double* frequencies, double* levels);
    int qrySaLevelWaveMaxPoin() const;
    std::int32_t fetchSaLevelWave(std::int16_t* points, double* times, double* levels);

private:
    enum class Kind { gpib, vxi, other, none };

    void setDefault();
    void setSaTimeOut(std::int32_t milliseconds);
    double qrySaSweepTime() const;

    SpectrumDriver driver_;
    Kind kind_ = Kind::none;
    double sweepTime_ = 0;
};

} // namespace core
