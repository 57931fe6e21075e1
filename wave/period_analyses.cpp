// The analyses of a single pattern period: amplitude, pulse width, baseline and timing.
#include "wave/analyses.h"
#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/pulse_period.h"

namespace tracefold {

cm_vector<double> TAA(const UniformWave& wave) {
    require(wave.size() >= 2, kInvalidSize, "invalid size");
    return PulsePeriod(wave.samples, 1.0).amplitudes();
}

cm_vector<double> PWxx(const UniformWave& wave, double level) {
    require(wave.size() >= 2, kInvalidSize, "invalid size");
    require(0.0 <= level && level <= 1.0, kInvalidRange, "invalid range");
    require(wave.step > 0.0, kInvalidArgument, "invalid waveform.");
    return PulsePeriod(wave.samples, wave.step).widths(level);
}

cm_vector<double> BaseLine(const UniformWave& wave) {
    require(wave.size() >= 2, kInvalidSize, "data size is too short");
    return PulsePeriod(wave.samples, 1.0).baseLevels();
}

cm_mat<double> ParamAll(const UniformWave& wave, double level) {
    require(wave.size() >= 2, kInvalidSize, "data size is too short");
    require(0.0 <= level && level <= 1.0, kInvalidRange, "invalid range");
    require(wave.step > 0.0, kInvalidArgument, "invalid waveform.");
    const PulsePeriod period(wave.samples, wave.step);
    return {period.amplitudes(), period.widths(level), period.baseLevels(), period.timing()};
}

cm_vector<double> TimeAsym(const UniformWave& wave) {
    require(wave.size() >= 2, kInvalidSize, "invalid size.");
    require(wave.step > 0.0, kInvalidArgument, "invalid wave.");
    const double length = static_cast<double>(wave.size()) * wave.step;
    const double highest = wave.samples.maxval(), lowest = wave.samples.minval();
    const auto peaks = peakList(repeated(wave.samples, wave.step), 0.9 * highest, 0.9 * lowest, 0.8 * length);
    require(peaks.size() >= 2, kNoPeak, "can't find peak.");
    const double distance = peaks.x(1) - peaks.x(0);
    return peaks.y(1) < peaks.y(0) ? timingRow(distance, length - distance) : timingRow(length - distance, distance);
}

} // namespace tracefold
