// The optional GPIB spectrum analyser. Frequencies and bandwidths in Hz, times in seconds, levels in dBm.
#pragma once

#include "core/module/spectrum_driver.h"

#include <cstdint>

namespace core {

/// Detector of a spectrum, 0 or 1.
enum class OptSaDetType : std::int32_t {};

class TKR7300CORE_API COptSaModule {
public:
    COptSaModule();

    void optSaInit(RsrcType& record, int count, const char* revision);
    void optSaReset(RsrcType& record);
    void optSaClose(RsrcType& record) { driver_.close(record); }
    void optSaSelftest(RsrcType& record) { driver_.selfTest(record); }
    void qryOptSaRevision(char* driver, char* instrument) const { driver_.revisions(driver, instrument); }
    bool checkOptSaMod() const { return driver_.present(); }
    std::uint32_t qryOptSaSession() const { return driver_.session(); }

    void setOptSaDelayTime(double delay);
    void setOptSaAperture(double aperture);
    void setOptSaManMode(std::uint16_t on);
    std::uint16_t qryOptSaManMode() const;

    // Level measurement. The analyser has a few bandwidths; qryOptSaRealRbw() tells which one serves a wish.
    void setOptSaRbw(double bandwidth);
    double qryOptSaRbw() const;
    double qryOptSaRealRbw(double bandwidth) const;
    void setOptSaCentFreq(double frequency);
    void setOptSaVbw(double) {}
    double qryOptSaVbw() const { return 0.0; }

    // Spectrum. Video bandwidths are steps, 1 to 6, that depend on the bandwidth.
    void setOptSaSpec(double bandwidth, std::int16_t videoStep, std::uint16_t gatedSweep, double start, double stop,
                      OptSaDetType detector, std::int16_t sweeps);
    void qryOptSaSpec(double* bandwidth, std::int16_t* videoStep, std::uint16_t* gatedSweep, double* start,
                      double* stop, OptSaDetType* detector) const;
    double qryOptSaRealSpecRbw(double bandwidth) const;
    double qryOptSaRealSpecVbw(double bandwidth, double videoBandwidth) const;
    std::int16_t convOptSaSpecVbwToEnum(double bandwidth, double videoBandwidth) const;
    double convOptSaSpecVbwFromEnum(double bandwidth, std::int16_t videoStep) const;

    void setOptSaSeq(CTestSeqId* sequence, std::int16_t steps, const std::int16_t* points);
    void optSaInitImm(CTestSeqId* sequence);
    /// A spectrum outside of a sequence.
    void optSaInitImmSpec();
    void optSaWai(CTestSeqId* sequence);
    void optSaAbor();

    std::int32_t fetchOptSaResult(double* levels);
    /// The analyser reports no statuses: all points of a level measurement are good.
    std::int32_t qryOptSaMeasStat(std::int32_t* statuses);
    int qryOptSaSpecWaveMaxPoin() const { return 801; }
    std::int32_t fetchOptSaSpecWave(std::int16_t* points, double* frequencies, double* levels);

private:
    void setDefault();
    void setOptSaTimeOut(std::int32_t milliseconds);
    double qryOptSaSweepTime() const;

    SpectrumDriver driver_;
};

} // namespace core
