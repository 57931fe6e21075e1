// The read-back signal of the selected pattern, as the oscilloscope takes it. A run lays it onto the bit clock and
// averages its periods; each query hands the result to an analysis of the waveform library.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace capi {

class CWaveSeq : public CMeasSeq {
public:
    CWaveSeq(CTkr7300MeasBase&, std::int16_t seqType);

    void run() override;

    void dataSizeQ(std::int32_t* size) const;
    void dataQ(double* volts) const;
    /// Of one period; also the length of the two curves below.
    void averageDataSizeQ(std::int32_t* size) const;
    void averageDataQ(double* volts) const;
    void dipulseQ(double* x, double* y) const;
    void correlationQ(double* x, double* y) const;

    // These leave 0 in their outputs when they fail.
    void taaQ(double* taa, double* positive, double* negative, double* asymmetry) const;
    void pulseWidthQ(double threshold, double* width, double* positive, double* negative, double* asymmetry) const;
    void baselineQ(double* baseline, double* first, double* second, double* difference) const;
    void timeAsymmetryQ(double* asymmetry, double* first, double* second) const;
    void snrQ(double* decibels) const;
    void dipulseNltsQ(double position, double* nlts) const;
    void correlationNltsQ(double position, double* nlts) const;

private:
    /// What a run has taken, with the settings of that moment.
    struct Waveform {
        double bitRate;
        std::int32_t samplesPerBit;
        std::vector<std::int32_t> bits; // of one period, 1 for a transition
        std::vector<double> resampled, averaged;
    };

    const Waveform& waveform() const { return completed(waveform_); }
    template <typename... Outputs>
    const Waveform& waveformFor(Outputs*... outputs) const;

    const Read scope_;
    std::optional<Waveform> waveform_;
};

} // namespace capi
