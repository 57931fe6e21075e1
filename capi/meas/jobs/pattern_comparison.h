// The measurements that write several patterns on the same track in turn and compare what they read of them: how the
// amplitude falls with frequency, how transitions shift and erase each other when they come close, and which way round
// the head is connected.
#pragma once

#include "capi/meas/jobs/amplitude.h"

#include <cstdint>

namespace capi {

/// The amplitudes of the high-frequency, low-frequency and isolated-pulse patterns, and the width of that pulse.
class CParametricSeq : public CMeasSeq {
public:
    CParametricSeq(CTkr7300MeasBase&, std::int16_t averages);

    std::int32_t summaryQ(double* hfTaa, double* lfTaa, double* isolatedTaa, double* width, double* ratio) const;

    const PairRead hf, lf, isolatedPulse, pulseWidth;
};

/// The three pulses of a tribit crowd each other, so the side on which two of them lie loses more of its height.
class CAbsolutePolaritySeq : public CMeasSeq {
public:
    CAbsolutePolaritySeq(CTkr7300MeasBase&, std::int16_t averages);

    void run() override;
    std::int32_t polarityQ(double* polarity, double* isolatedTaa) const;

    const PairRead isolatedPulse, tribit;
};

/// The amplitude of the high-frequency pattern over that of the low-frequency one.
class CResolutionSeq : public SeriesJob {
public:
    CResolutionSeq(CTkr7300MeasBase&, std::int16_t averages);

    Series series() const override;

private:
    const Read lf_, hf_;
};

/// The non-linear transition shift, in bits: a pattern whose fifth harmonic vanishes unless its transitions shift,
/// against that harmonic of a square wave.
class CNlts5thSeq : public SeriesJob {
public:
    CNlts5thSeq(CTkr7300MeasBase&, std::int16_t averages);

    void run() override;
    Series series() const override { return seriesOf(data_type::kNlts, shifted_.results(), square_.results()); }

private:
    const Read shifted_, square_;
};

/// Transitions in every bit give three times the level of transitions in every third, unless they erase each other.
class CPartialErasureSeq : public SeriesJob {
public:
    CPartialErasureSeq(CTkr7300MeasBase&, std::int16_t averages);

    void run() override;
    Series series() const override;

private:
    const Read sparse_, dense_;
};

} // namespace capi
