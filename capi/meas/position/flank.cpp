#include "capi/meas/position/flank.h"

#include "capi/meas/evaluation/series.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

constexpr double kFaintestVolts = 1e-9; // keeps the ratio of two levels finite
/// Where the reader hears only noise the signal is 0, too, but flat. On a flank it gains at least so much on the way
/// from the middle to a mark.
constexpr double kLeastDecibelsToAMark = 3;
/// Of the two levels that the reference has for the same signal. With less, the marks have been erased, or the head is
/// on the far side of one, where the signal falls again.
constexpr double kLeastShareHeard = 0.7;
/// A level that is less far above the noise holds more of that than of its mark.
constexpr double kLeastTimesTheNoise = 1.5;
/// Of the way from the middle to a mark. So far a short flank is taken to go on straight; further out it bends.
constexpr double kFurthestGuess = 0.5;

} // namespace

double MarkLevels::decibels() const {
    return decibelsOfRatio(std::max(first, kFaintestVolts) / std::max(second, kFaintestVolts));
}

void MarkProfile::copyTo(double* offsetArray, double* firstArray, double* secondArray) const {
    std::ranges::copy(offsets, offsetArray);
    std::ranges::transform(levels, firstArray, &MarkLevels::first);
    std::ranges::transform(levels, secondArray, &MarkLevels::second);
}

std::optional<Flank> Flank::of(const MarkProfile& profile, double distance, double erasedLevel) {
    const std::vector<MarkLevels>& levels = profile.levels;
    // Where the erasure has failed to clear the place, the faintest level of the profile is nearer to the noise.
    const double noise = std::min(erasedLevel, std::ranges::min(levels, {}, &MarkLevels::weaker).weaker());
    const double leastLevel = kLeastTimesTheNoise * noise;
    // A step leads from its point to the next.
    const auto isSteep = [&](std::size_t step) {
        const double run = profile.offsets[step + 1] - profile.offsets[step];
        const double rise = levels[step + 1].decibels() - levels[step].decibels();
        return run > 0 && rise / run * distance >= kLeastDecibelsToAMark;
    };

    std::optional<std::size_t> crossing;
    double sumAtBalance = 0;
    for (std::size_t step = 0; step + 1 < levels.size(); ++step) {
        const double sum = (levels[step].sum() + levels[step + 1].sum()) / 2;
        if (isSteep(step) && levels[step].decibels() <= 0 && 0 <= levels[step + 1].decibels() && sum > sumAtBalance) {
            crossing = step;
            sumAtBalance = sum;
        }
    }
    if (!crossing) return std::nullopt;

    std::size_t first = *crossing, last = *crossing + 1;
    while (first > 0 && isSteep(first - 1) && levels[first - 1].weaker() >= leastLevel)
        --first;
    while (last + 1 < levels.size() && isSteep(last) && levels[last + 1].weaker() >= leastLevel)
        ++last;

    std::vector<double> sums(levels.size());
    std::ranges::transform(levels, sums.begin(), &MarkLevels::sum);
    Flank flank(Curve(profile.offsets, sums), leastLevel);
    for (std::size_t i = first; i <= last; ++i)
        flank.points_.push_back({profile.offsets[i], levels[i].decibels()});
    // It really ends somewhere on the way to the next point of the profile.
    const double below = profile.offsets[first > 0 ? first - 1 : first];
    const double above = profile.offsets[std::min(last + 1, levels.size() - 1)];
    flank.reach_ = {std::min(below, flank.balance() - kFurthestGuess * distance),
                    std::max(above, flank.balance() + kFurthestGuess * distance)};
    return flank;
}

/// Beyond its ends the flank goes on straight.
double Flank::offsetAt(double decibels) const {
    const auto above = std::ranges::lower_bound(points_.begin() + 1, points_.end() - 1, decibels, {}, &Point::y);
    const Point below = above[-1];
    return std::lerp(below.x, above->x, (decibels - below.y) / (above->y - below.y));
}

std::optional<double> Flank::positionError(const MarkLevels& heard) const {
    const double offset = offsetAt(heard.decibels());
    if (!reach_.holds(offset) || heard.sum() < kLeastShareHeard * sums_.at(offset) || heard.weaker() < leastLevel_)
        return std::nullopt;
    return offset - balance();
}

} // namespace capi
