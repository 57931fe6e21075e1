#include "capi/meas/settings/rules.h"

#include <algorithm>
#include <span>

namespace capi::rule {
namespace {

// The band widths that the analysers have, widest first.
constexpr double kNarrowBandSteps[] = {1e5, 4e4, 2e4, 1e4, 5e3, 3e3};
constexpr double kResolutionSteps[] = {5e6, 3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3};
constexpr double kOptSaResolutionSteps[] = {3e6, 1e6, 3e5, 1e5, 3e4, 1e4};
constexpr double kVideoSteps[] = {3e6, 1e6, 3e5, 1e5, 3e4, 1e4, 3e3, 1e3, 300, 100, 30, 10};
/// How far the video band width may lie below the resolution.
constexpr std::size_t kVideoStepsBelow = 5;

constexpr Range kOptSaFrequencies{0, 1.8e9};
constexpr Range kOptSaResolutions{1e4, 3e6};
constexpr Range kOptSaVideos{30, 3e6};

/// The first step that is not above the value, else the last.
std::size_t stepOf(double value, std::span<const double> steps) {
    return std::find_if(steps.begin(), steps.end() - 1, [&](double step) { return step <= value; }) - steps.begin();
}

double roundDown(double value, std::span<const double> steps) { return steps[stepOf(value, steps)]; }

void round(BandWidths& widths, std::span<const double> resolutionSteps, bool separateVideo) {
    widths.resolution = roundDown(widths.resolution, resolutionSteps);
    const std::size_t widest = stepOf(widths.resolution, kVideoSteps);
    const std::size_t choices = separateVideo ? kVideoStepsBelow + 1 : 1;
    widths.video = roundDown(widths.video, std::span(kVideoSteps).subspan(widest, choices));
}

/// What the analyser has and the steps cover, with the factors that widen it at its two ends.
Range common(Range analyser, std::span<const double> steps, Range tolerance) {
    return {std::max(analyser.min, steps.back()) * tolerance.min,
            std::min(analyser.max, steps.front()) * tolerance.max};
}

void bandWidths(Core& core, BandWidths& widths, Range tolerance) {
    Range resolutions{}, videos{};
    core.spectrumBwRangeQ(&resolutions.min, &resolutions.max, &videos.min, &videos.max);
    requireWithin(common(resolutions, kResolutionSteps, tolerance), widths.resolution, "rbw");
    requireWithin(common(videos, kVideoSteps, tolerance), widths.video, "vbw");
    round(widths, kResolutionSteps, answer(core, &Core::specVbwSupportQ));
}

void spanWithin(Range frequencies, const FrequencySpan& span) {
    requireWithin(frequencies, span.start, "startFreq");
    kMeasSource.require(span.start < span.stop && span.stop <= frequencies.max, "stopFreq");
}

Range frequenciesOf(Meas& meas) { return rangeOf(meas.core, &Core::spectrumFrequencyRangeQ); }

} // namespace

void analyserFrequency(Meas& meas, double frequency) { requireWithin(frequenciesOf(meas), frequency, "freq"); }

void narrowBandFrequency(Meas& meas, double frequency) { requireWithin(frequenciesOf(meas), frequency, "center"); }

void narrowBandWidth(Meas&, double& width) {
    requireWithin({2999.99999999, 100000.00000001}, width, "bw");
    width = roundDown(width, kNarrowBandSteps);
}

void narrowBandOptSaWidth(Meas&, double& width) {
    requireWithin(kOptSaResolutions, width, "bw");
    width = roundDown(width, kOptSaResolutionSteps);
}

void span(Meas& meas, const FrequencySpan& span) { spanWithin(frequenciesOf(meas), span); }

void optSaSpan(Meas&, const FrequencySpan& span) { spanWithin(kOptSaFrequencies, span); }

void spectrumBandWidths(Meas& meas, BandWidths& widths) { bandWidths(meas.core, widths, {0.999999, 1.000001}); }

void spectralSnrBandWidths(Meas& meas, BandWidths& widths) { bandWidths(meas.core, widths, {1, 1}); }

void optSaBandWidths(Meas&, BandWidths& widths) {
    requireWithin(kOptSaResolutions, widths.resolution, "rbw");
    requireWithin(kOptSaVideos, widths.video, "vbw");
    round(widths, kOptSaResolutionSteps, true);
}

} // namespace capi::rule
