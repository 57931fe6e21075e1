// The amplitude across the whole reach of the fine positioner, and the test whether it shows one track and where.
#pragma once

#include <array>
#include <cstdint>

namespace alignment {

inline constexpr std::int16_t kProfilePoints = 101;

/// A value for each point, from the lowest track offset to the highest.
using Profile = std::array<double, kProfilePoints>;

/// Evenly from one end to the other, in metres.
Profile profileOffsets(double lowest, double highest);

struct Peak {
    double offset = 0; // of the first of the highest points
    double level = 0;
    double threshold = 0;
    std::int32_t crossings = 0; // of the threshold; a value equal to it is none
    /// The profile rises above the threshold once and falls below it again.
    bool isOneTrack = false;
};

Peak peakOf(const Profile& amplitudes, const Profile& offsets, double threshold);

} // namespace alignment
