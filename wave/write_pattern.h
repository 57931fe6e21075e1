// The written pattern as the medium carries it: a one changes the direction of magnetisation, a zero keeps it.
#pragma once

#include "tracefold_containers.h"

#include <algorithm>

namespace tracefold {

inline std::ptrdiff_t countOnes(const cm_vector<int>& writeData) {
    return std::count_if(writeData.begin(), writeData.end(), [](int bit) { return bit != 0; });
}

/// The bits after which the signal repeats: an odd number of ones leaves the polarity inverted, so such a pattern
/// repeats only after its second run.
inline cm_vector<int> fullPeriod(const cm_vector<int>& writeData) {
    return countOnes(writeData) % 2 == 0 ? writeData : concat(writeData, writeData);
}

/// The shortest beginning of which the pattern is a repetition.
inline cm_vector<int> shortestRun(const cm_vector<int>& pattern) {
    const auto sameBit = [](int a, int b) { return (a != 0) == (b != 0); };
    for (std::size_t length = 1; length <= pattern.size() / 2; ++length)
        if (pattern.size() % length == 0 &&
            std::equal(pattern.begin() + static_cast<std::ptrdiff_t>(length), pattern.end(), pattern.begin(), sameBit))
            return pattern.subvector(0, length - 1);
    return pattern;
}

inline bool isDoubled(const cm_vector<int>& pattern) {
    const auto middle = pattern.begin() + static_cast<std::ptrdiff_t>(pattern.size() / 2);
    return std::equal(pattern.begin(), middle, middle, pattern.end(),
                      [](int a, int b) { return (a != 0) == (b != 0); });
}

/// The magnetisation, +1 or -1, at `perBit` points to a bit.
inline cm_vector<double> idealWaveform(const cm_vector<int>& pattern, std::size_t perBit) {
    cm_vector<double> waveform;
    waveform.reserve(pattern.size() * perBit);
    double level = 1.0;
    for (const int bit : pattern) {
        if (bit != 0) level = -level;
        waveform.insert(waveform.end(), perBit, level);
    }
    return waveform;
}

} // namespace tracefold
