// The waveform that the analyses compute on: equally spaced samples, so that a position is index arithmetic and the
// samples lie side by side in memory.
#pragma once

#include "tracefold_containers.h"

namespace tracefold {

struct UniformWave {
    double start = 0.0;
    double step = 1.0;
    cm_vector<double> samples;

    std::size_t size() const { return samples.size(); }
    double x(std::size_t i) const { return start + static_cast<double>(i) * step; }
    double y(std::size_t i) const { return samples[i]; }

    cm_wave<double, double> points() const { return {samples, start, step}; }
};

} // namespace tracefold
