// The spectrum of the read-back signal, and the signal-to-noise ratio that is taken from it. The kind of the job says
// which of the two analysers sweeps, and with which of the session's settings.
#pragma once

#include "capi/meas/evaluation/curve.h"
#include "capi/meas/jobs/recipe.h"

#include <cstdint>
#include <optional>

namespace capi {

struct SpectrumKind;

class CSpectrumSeq : public CMeasSeq {
public:
    /// Frequencies and levels in dBm, with the settings of their sweep.
    struct Trace {
        Curve levels;
        FrequencySpan span;
        double resolution;
        std::int32_t status;
    };

    CSpectrumSeq(CTkr7300MeasBase&, MeasJobType, std::int16_t seqType, std::int16_t detector);

    void run() override;
    const Trace& trace() const { return completed(trace_); }

    std::int32_t dataQ(double frequency, double* level) const;
    std::int32_t dataAllQ(std::int16_t* points, double* frequencies, double* levels) const;
    /// Volts rms of all that lies between two frequencies.
    std::int32_t noiseQ(double low, double high, double* volts) const;

private:
    const SpectrumKind& kind_;
    const std::int16_t detector_;
    const Read sweep_;
    std::optional<Trace> trace_;
};

/// The signal is the level at the frequency of the selected pattern, for a sweep may step over a line. The noise is
/// what the sweep shows between the pattern's lines, taken over the whole span.
class CSpectralSnrSeq : public CMeasSeq {
public:
    CSpectralSnrSeq(CTkr7300MeasBase&, MeasJobType, std::int16_t seqType);

    void run() override;
    void print(std::uint32_t fileDescriptor) override;

    std::int32_t snrQ(double* signal, double* noise, double* decibels) const;

private:
    struct Result {
        double signal, noise; // volts rms
        std::int32_t status;
    };

    const Analyser& analyser_;
    const Read level_;
    CSpectrumSeq spectrum_;
    std::optional<Result> result_;
};

} // namespace capi
