// The analyses of a single pattern period: amplitude, pulse width, baseline and timing.
#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/pulse_period.h"

using namespace tracefold;

cm_vector<double> TAA(const cm_wave<double, double>& wave) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "invalid size");
        return PulsePeriod(wave.getY(), 1.0).amplitudes();
    });
}

cm_vector<double> PWxx(const cm_wave<double, double>& wave, double level) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "invalid size");
        require(0.0 <= level && level <= 1.0, kInvalidRange, "invalid range");
        const double step = wave.x(1) - wave.x(0);
        require(step > 0.0, kInvalidArgument, "invalid waveform.");
        return PulsePeriod(wave.getY(), step).widths(level);
    });
}

cm_vector<double> BaseLine(const cm_wave<double, double>& wave) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "data size is too short");
        return PulsePeriod(wave.getY(), 1.0).baseLevels();
    });
}

cm_mat<double> ParamAll(const cm_wave<double, double>& wave, double level) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "data size is too short");
        require(0.0 <= level && level <= 1.0, kInvalidRange, "invalid range");
        const double step = wave.x(1) - wave.x(0);
        require(step > 0.0, kInvalidArgument, "invalid waveform.");

        const PulsePeriod period(wave.getY(), step);
        const cm_vector<double> rows[] = {period.amplitudes(), period.widths(level), period.baseLevels(),
                                          period.timing()};
        cm_mat<double> result(4, cm_vector<double>(4));
        for (std::size_t r = 0; r < 4; ++r)
            for (std::size_t c = 0; c < 4; ++c)
                result(r, c) = rows[r][c];
        return result;
    });
}

cm_vector<double> TimeAsym(const cm_wave<double, double>& wave) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "invalid size.");
        const double step = wave.x(1) - wave.x(0);
        require(step > 0.0, kInvalidArgument, "invalid wave.");

        const cm_vector<double> samples = wave.getY();
        const double length = static_cast<double>(samples.size()) * step;
        const auto peaks =
            peakList(repeated(samples, step), 0.9 * samples.maxval(), 0.9 * samples.minval(), 0.8 * length);
        require(peaks.size() >= 2, kNoPeak, "can't find peak.");
        const double distance = peaks.x(1) - peaks.x(0);
        return peaks.y(1) < peaks.y(0) ? timingRow(distance, length - distance)
                                       : timingRow(length - distance, distance);
    });
}
