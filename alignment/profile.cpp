#include "alignment/profile.h"

#include <algorithm>

namespace alignment {

Profile profileOffsets(double lowest, double highest) {
    constexpr double kStep = 1.0 / (kProfilePoints - 1);
    Profile offsets;
    for (int i = 0; i < kProfilePoints; ++i)
        offsets[i] = std::clamp(lowest + (highest - lowest) * i * kStep, lowest, highest);
    return offsets;
}

Peak peakOf(const Profile& amplitudes, const Profile& offsets, double threshold) {
    bool above = amplitudes.front() > threshold;
    std::int32_t crossings = 0;
    for (double amplitude : amplitudes)
        if (above ? amplitude < threshold : amplitude > threshold) {
            above = !above;
            ++crossings;
        }
    const auto highest = std::ranges::max_element(amplitudes);
    return {offsets[highest - amplitudes.begin()], *highest, threshold, crossings, crossings == 2 && !above};
}

} // namespace alignment
