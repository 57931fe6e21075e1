// Settings of the path from the head to the measuring instruments: filters, gains, input ranges, the references and
// thresholds of the parametric module, and waveform acquisition. The module aggregate keeps them all.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class ReadSettings {
public:
    explicit ReadSettings(SequencerContext& context) : context_(context), system_(context.system) {}

    std::uint16_t filterStateQ(std::int16_t filter) const { return system_.qryFilterState(checkedFilter(filter)); }
    void selectFilter(std::int16_t filter);
    std::int16_t selectFilterQ() const { return system_.qryFilterSelect(); }
    void filterInformationQ(std::int16_t filter, std::int16_t* kind, std::int16_t* poles, std::int16_t* revision,
                            double* minimumCutoff, double* maximumCutoff, char* name, char* text) const {
        system_.qryFilterInformation(checkedFilter(filter), kind, poles, revision, minimumCutoff, maximumCutoff, name,
                                     text);
    }
    void filterGain(double decibels);
    std::int16_t filterGainQ() const { return static_cast<std::int16_t>(system_.qryFilterGain()); }
    void ampGain(double gain);
    double ampGainQ() const { return system_.qryAmpGain(); }

    void isolatedPulseReference(double amplitude, double width);
    void isolatedPulseReferenceQ(double* amplitude, double* width) const {
        system_.qryIsolatedPulseReference(amplitude, width);
    }
    /// 0: the input range follows the isolated pulse reference; 1: it is the one that is set.
    void measurementMode(std::int16_t mode);
    std::int16_t measurementModeQ() const { return system_.qryAutoRangeMode() ? 0 : 1; }
    void inputRange(double volts);
    double inputRangeQ() const { return system_.qryInputRange(); }

    void taaReference(double volts) { idleSystem().setTaaReference(checkedLevel(volts)); }
    double taaReferenceQ() const { return system_.qryTaaReference(); }
    void pwReference(double seconds);
    double pwReferenceQ() const { return system_.qryPwReference(); }
    void pwReferenceRangeQ(double* min, double* max) const { system_.qryPwReferenceRange(*min, *max); }
    void baselineReference(double volts) { idleSystem().setBaselineReference(checkedLevel(volts)); }
    double baselineReferenceQ() const { return system_.qryBaselineReference(); }
    void noiseLevelReference(double volts) { idleSystem().setNoiseLevelReference(checkedLevel(volts)); }
    double noiseLevelReferenceQ() const { return system_.qryNoiseLevelReference(); }

    void pwThreshold(double level, std::int16_t mode);
    void pwThresholdQ(double* level, std::int16_t* mode) const;
    void baselinePllThreshold(double level, std::int16_t mode);
    void baselinePllThresholdQ(double* level, std::int16_t* mode) const;
    void baselineSamplePhase(double degrees);
    double baselineSamplePhaseQ() const { return system_.qryBaselineSamplePhase(); }

    void waveOverSampleRate(std::int32_t samplesPerBit);
    std::int32_t waveOverSampleRateQ() const { return system_.qryWaveOverSampleRate(); }
    void waveAverage(std::int32_t periods);
    std::int32_t waveAverageQ() const { return system_.qryWaveAverage(); }
    void waveDelayTime(double seconds);
    double waveDelayTimeQ() const { return system_.qryWaveDelayTime(); }
    double waveSampClocQ() const { return system_.qryWaveSampCloc(); }

    bool specVbwSupportQ() const { return system_.qrySpecVbwSupport(); }
    bool specGatedSweepSupportQ() const { return system_.qrySpecGatedSweepSupport(); }
    /// 0 without an analyser.
    std::int16_t specSweepPointsQ() const;

private:
    static std::int16_t checkedFilter(std::int16_t filter);
    static double checkedLevel(double volts);
    CSysModule& idleSystem() {
        context_.abort();
        return system_;
    }

    SequencerContext& context_;
    CSysModule& system_;
};

} // namespace core
