// Writes a track on a blank part of the disk and draws its profile, measured in the same sequence.
#include "examples/sections.h"
#include "examples/track_profile.h"

#include <cstdio>
#include <string>
#include <vector>

void profileOfATrack() {
    constexpr double track = 4e-6, voltsOfAMark = 0.01;
    std::vector<double> offsets;
    for (int nanometres = -600; nanometres <= 600; nanometres += 150)
        offsets.push_back(nanometres * 1e-9);
    const std::vector<double> volts = TrackProfile().measure(track, offsets);

    std::printf("Head interface K7161: a track written and read across in one sequence\n");
    for (std::size_t i = 0; i < volts.size(); ++i) {
        const std::string bar(static_cast<std::size_t>(volts[i] / voltsOfAMark) + 1, '#');
        std::printf("  %+4.0f nm  %5.1f mV  %s\n", offsets[i] * 1e9, volts[i] * 1e3, bar.c_str());
    }
}
