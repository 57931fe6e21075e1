// Natural cubic splines through the samples of a waveform: fitted once (the second derivatives at the samples), then
// evaluated wherever a value between samples is needed.
#pragma once

#include "wave/polynomial.h"
#include "wave/uniform_wave.h"

#include <array>

namespace tracefold {

/// The second derivatives of the spline at the samples; they are 0 at both ends.
cm_vector<double> fitCspline(const cm_wave<double, double>& x);
cm_vector<double> fitCspline(const UniformWave& x);

/// The spline at each of the abscissas `xin`, which must not decrease. Beyond the ends the outermost cubics go on.
cm_wave<double, double> cspline(const cm_wave<double, double>& x, const cm_vector<double>& y2,
                                const cm_vector<double>& xin);
double cspline(const UniformWave& x, const cm_vector<double>& y2, double xin);

/// The spline on a grid of its own: `count` points from `start` on.
UniformWave cspline(const UniformWave& x, const cm_vector<double>& y2, double start, double step, std::size_t count);

/// The waveform on an evenly spaced grid that begins `offset` after its first sample and ends with its last.
UniformWave resample(const UniformWave& x, double offset, double interval);

/// The cubic between two samples (x, y) a distance h apart, by powers of the distance from the first one.
inline std::array<double, 4> cubicBetween(double y0, double y1, double y2_0, double y2_1, double h) {
    return {y0, (y1 - y0) / h - (2.0 * y2_0 + y2_1) * h / 6.0, y2_0 / 2.0, (y2_1 - y2_0) / (6.0 * h)};
}

/// The cubic from sample k to sample k + 1.
inline std::array<double, 4> splineSegment(const UniformWave& x, const cm_vector<double>& y2, std::size_t k) {
    return cubicBetween(x.y(k), x.y(k + 1), y2[k], y2[k + 1], x.step);
}

} // namespace tracefold
