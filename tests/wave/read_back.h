// A synthetic read-back signal for the tests of the waveform library: Lorentzian pulses of alternating sign at the ones
// of a repeating pattern.
#pragma once

#include "tracefold_containers.h"

#include <cmath>
#include <vector>

struct ReadBack {
    cm_vector<int> pattern; // with an even number of ones
    double width = 2.2;     // of a pulse at half height, in bits
    double echo = 0.0;      // share of the signal that comes again ...
    double echoAt = 0.0;    // ... this many bits later

    /// The signal at a position in bits.
    double operator()(double t) const { return pulses(t) + echo * pulses(t - echoAt); }

    /// Samples at positions first + i·step.
    std::vector<double> samples(std::size_t count, double first, double step) const {
        std::vector<double> result(count);
        for (std::size_t i = 0; i < count; ++i)
            result[i] = (*this)(first + static_cast<double>(i) * step);
        return result;
    }

private:
    double pulses(double t) const {
        const auto period = static_cast<double>(pattern.size());
        double sum = 0.0, sign = 1.0;
        for (std::size_t bit = 0; bit < pattern.size(); ++bit) {
            if (pattern[bit] == 0) continue;
            const double distance = std::remainder(t - static_cast<double>(bit), period);
            const double u = 2.0 * distance / width;
            sum += sign / (1.0 + u * u);
            sign = -sign;
        }
        return sum;
    }
};

/// The pseudo-random sequence of 127 bits, 64 of them ones.
inline cm_vector<int> pseudoRandom127() {
    cm_vector<int> bits;
    for (unsigned state = 1; bits.size() < 127;) {
        bits.push_back(static_cast<int>(state & 1));
        const unsigned next = (state ^ (state >> 1)) & 1;
        state = (state >> 1) | (next << 6);
    }
    return bits;
}
