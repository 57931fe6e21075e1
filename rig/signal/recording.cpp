#include "rig/signal/recording.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace rig {
namespace {

using std::numbers::pi;

constexpr std::size_t kPulsesCompared = 32;

double square(double value) { return value * value; }

} // namespace

Recording::Recording(const Pattern& pattern)
    : bitRateHz_(pattern.bitRateHz), bits_(static_cast<double>(pattern.magnetisation.size())) {
    const std::vector<bool>& bits = pattern.magnetisation;
    const std::size_t count = bitRateHz_ > 0 ? bits.size() : 0;
    const auto changesAfter = [&](std::size_t bit) { return bits[bit % count] != bits[(bit + 1) % count]; };
    for (std::size_t bit = 0; bit < count; ++bit) {
        const double shift = changesAfter(bit + count - 1) ? kNonlinearShiftSeconds * bitRateHz_ : 0;
        if (changesAfter(bit)) transitions_.push_back(static_cast<double>(bit) - std::min(shift, 0.5));
    }

    double highest = 0, lowest = 0;
    for (std::size_t i = 0; i < std::min(transitions_.size(), kPulsesCompared); ++i) {
        const double peak = volts(transitions_[i] / bitRateHz_);
        highest = std::max(highest, peak);
        lowest = std::min(lowest, peak);
    }
    if (highest > lowest) imbalance_ = (highest + lowest) / (highest - lowest);
}

double Recording::amplitude() const {
    if (isBlank()) return 0;
    const double crowding = pi * kPulseWidthSeconds * pulseRateHz();
    return kPulseVolts * crowding / std::sinh(crowding);
}

double Recording::linePower(double frequencyHz, double bandwidthHz) const {
    if (isBlank()) return 0;
    const double spacing = bitRateHz_ / bits_;
    const double line = std::max(1.0, std::round(frequencyHz / spacing));
    const double offCentre = 2 * (line * spacing - frequencyHz) / bandwidthHz;

    std::complex<double> sum = 0;
    double sign = 1;
    for (double position : transitions_) {
        sum += sign * std::polar(1.0, -2 * pi * std::fmod(line * position, bits_) / bits_);
        sign = -sign;
    }
    const double pulse =
        kPulseVolts / 2 * pi / 2 * kPulseWidthSeconds * std::exp(-pi * line * spacing * kPulseWidthSeconds);
    const double peak = 2 * spacing * std::abs(sum) * pulse;
    const double linesInBand = std::max(1.0, bandwidthHz / spacing);
    return square(peak) / 2 * std::exp2(-square(offCentre)) * linesInBand;
}

double Recording::volts(double seconds) const {
    if (isBlank()) return 0;
    constexpr double kWidthsHeard = 20;
    const double now = seconds * bitRateHz_, width = kPulseWidthSeconds * bitRateHz_; // in bits
    const double earliest = now - kWidthsHeard * width, latest = now + kWidthsHeard * width;
    double patternStart = std::floor(earliest / bits_) * bits_;
    auto transition = std::ranges::lower_bound(transitions_, earliest - patternStart);
    double sum = 0;
    for (;; ++transition) {
        if (transition == transitions_.end()) {
            transition = transitions_.begin();
            patternStart += bits_;
        }
        const double place = patternStart + *transition;
        if (place > latest) return kPulseVolts / 2 * sum;
        const double sign = (transition - transitions_.begin()) % 2 ? -1 : 1;
        sum += (sign + kAsymmetry) / (1 + square(2 * (now - place) / (width * (1 - sign * kAsymmetry))));
    }
}

} // namespace rig
