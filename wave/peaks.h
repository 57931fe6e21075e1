// The peak finder: marks the peaks of a sampled waveform that reach given levels and refines each to a position
// between samples on the natural cubic spline. Peaks come in order of x, maxima and minima mixed.
#pragma once

#include "wave/uniform_wave.h"

#include <optional>

namespace tracefold {

/// A waveform of fewer samples has no peaks.
inline constexpr std::size_t kShortestScan = 10;

/// The spline's extreme next to sample k, a maximum when `direction` > 0, else a minimum: one point or none. y2 are the
/// second derivatives from fitCspline.
cm_wave<double, double> findPeak(const UniformWave& wave, const cm_vector<double>& y2, std::size_t k, double direction);

/// The peak at sample k, never less extreme than the sample itself. A sample that no neighbour exceeds always has one.
std::optional<cm_wave<double, double>::Point> refinedPeak(const UniformWave& wave, const cm_vector<double>& y2,
                                                          std::size_t k, double direction);

/// The maxima whose sample reaches hiLevel and the minima whose sample reaches loLevel. Of two peaks of one kind closer
/// than minDist only the more extreme stays.
cm_wave<double, double> scanPeaks(const UniformWave& wave, const cm_vector<double>& y2, double hiLevel, double loLevel,
                                  double minDist = 0.0);

/// The peaks that reach `hi` or `lo` themselves; their samples may fall short by a quarter.
cm_wave<double, double> peakList(const UniformWave& wave, const cm_vector<double>& y2, double hi, double lo,
                                 double minDist = 0.0);
cm_wave<double, double> peakList(const UniformWave& wave, double hi, double lo, double minDist = 0.0);

} // namespace tracefold
