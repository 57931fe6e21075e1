#include "capi/meas/settings/settings.h"

#include <cmath>

namespace capi {
namespace {

double alignmentRadiusOn(double diskDiameter) {
    const double millimetres = std::floor(1000 * diskDiameter + 0.5);
    return millimetres == 48 ? 0.018 : millimetres == 65 ? 0.0255 : 0.036;
}

} // namespace

Settings Settings::defaultsOf(Core& core) {
    Settings settings;
    const Range analyser = rangeOf(core, &Core::spectrumFrequencyRangeQ);
    settings.spectrumSpan = settings.spectralSnrSpan = {analyser.min, analyser.max};

    const double largestOffset = trackOffsets(core).max;
    settings.microTrack.start = 0.5 * largestOffset;
    settings.microTrack.step = 0.1 * std::abs(largestOffset);

    // Taken whether or not the amplifier claims to have it: else no session could be opened with that amplifier.
    settings.stability.senseMode = settings.stabilityAbsSenseMode =
        answer(core, &Core::senseCurrentPolarityModeDefaultQ);

    settings.alignmentRadius = alignmentRadiusOn(answer(core, &Core::diskSize_Q));
    return settings;
}

std::int16_t& Settings::berOptimizeState(std::int16_t category) {
    kMeasSource.require(0 <= category && category < std::ssize(berOptimizeStates), "category");
    return berOptimizeStates[category];
}

void Settings::autoAlignmentFineTuneSkew(std::int16_t count, const double* positive, const double* negative) {
    requireWithin({1, 10}, count, "numSkews");
    std::vector<SkewPair> skews;
    for (int i = 0; i < count; ++i) {
        requireWithin({3, 30}, positive[i], "skewList1[i]");
        requireWithin({-60, -3}, negative[i], "skewList2[i]");
        skews.push_back({positive[i], negative[i]});
    }
    alignmentSkews = std::move(skews);
}

void Settings::autoAlignmentFineTuneSkewQ(std::int16_t* count, double* positive, double* negative) const {
    *count = static_cast<std::int16_t>(alignmentSkews.size());
    for (const SkewPair& skews : alignmentSkews) {
        *positive++ = skews.positive;
        *negative++ = skews.negative;
    }
}

} // namespace capi
