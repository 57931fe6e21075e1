#include "wave/pulse_period.h"

#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/spline.h"

#include <numeric>

namespace tracefold {
namespace {

constexpr const char* kNoPoint = "can't find specified point..";

/// The nearest samples on both sides of a pulse that lie below the threshold (above it for a negative pulse).
struct Crossings {
    std::size_t left, right;
};

/// `y` gives sample i of `count`; `position` is the peak's, in samples.
template <class Samples>
Crossings thresholdCrossings(const Samples& y, std::size_t count, double threshold, double position, double sign) {
    require(0.0 <= position && position < static_cast<double>(count), kThresholdTooLow, kNoPoint);
    const auto isOutside = [&](std::size_t i) { return sign * (y(i) - threshold) < 0.0; };
    std::size_t left = static_cast<std::size_t>(std::floor(position)) + 1;
    while (left > 0 && !isOutside(left - 1))
        --left;
    std::size_t right = static_cast<std::size_t>(std::ceil(position));
    while (right < count && !isOutside(right))
        ++right;
    require(left > 0 && right < count, kThresholdTooLow, kNoPoint);
    require(left - 1 != right, kThresholdTooHigh, kNoPoint);
    return {left - 1, right};
}

/// Where the cubic reaches the threshold between a and b, to the last digit: the interval is halved until no number is
/// left inside.
double solveCrossing(const std::array<double, 4>& cubic, double threshold, double a, double b) {
    const double atA = poly(cubic, a) - threshold;
    const double atB = poly(cubic, b) - threshold;
    if (atA == 0.0) return a;
    if (atB == 0.0) return b;
    require((atA < 0.0 && atB > 0.0) || (atA > 0.0 && atB < 0.0), kThresholdTooHigh, kNoPoint);
    double below = atA < 0.0 ? a : b;
    double above = atA < 0.0 ? b : a;
    for (;;) {
        const double middle = std::midpoint(below, above);
        if (middle == below || middle == above) return middle;
        (poly(cubic, middle) < threshold ? below : above) = middle;
    }
}

/// The pulse must leave some room on both sides for the spline to settle.
void requireRoom(const Crossings& crossings, std::size_t count) {
    require(crossings.left >= 3 && crossings.right + 3 < count, kThresholdTooLow, "");
}

double widthBetween(const Crossings& crossings, const UniformWave& wave, const cm_vector<double>& y2,
                    double threshold) {
    const std::size_t first = crossings.left, last = crossings.right - 1;
    const double left = wave.x(first) + solveCrossing(splineSegment(wave, y2, first), threshold, 0.0, wave.step);
    const double right = wave.x(last) + solveCrossing(splineSegment(wave, y2, last), threshold, 0.0, wave.step);
    return right - left;
}

/// (a - b)/(a + b), or `ofNothing` when there is nothing to compare.
double asymmetry(double a, double b, double ofNothing) { return a + b == 0.0 ? ofNothing : (a - b) / (a + b); }

} // namespace

UniformWave repeated(const cm_vector<double>& samples, double step) { return {0.0, step, concat(samples, samples)}; }

cm_vector<double> timingRow(double toNegative, double toPositive) {
    return {0.25 * std::abs(toNegative - toPositive), toNegative, toPositive, 0.0};
}

PulsePeriod::PulsePeriod(const cm_vector<double>& samples, double step)
    : twice_(repeated(samples, step)), y2_(fitCspline(twice_)), length_(static_cast<double>(samples.size()) * step) {
    auto peaks = peakList(twice_, y2_, samples.maxval(), samples.minval());
    // The extreme sample of a noisy crest can stand where the smoothed slope does not turn.
    if (twice_.size() >= kShortestScan && samples.maxval() > samples.minval()) {
        for (auto [k, direction] : {std::pair{samples.maxindex(), 1.0}, {samples.minindex(), -1.0}}) {
            const std::size_t inner = k < samples.size() / 2 ? k + samples.size() : k; // of its two copies
            if (const auto peak = refinedPeak(twice_, y2_, inner, direction)) peaks.append(*peak);
        }
    }
    require(peaks.size() >= 2, kNoPeak, "can't find peak.");
    const cm_vector<double> y = peaks.getY();
    const auto inFirstPeriod = [&](std::size_t i) {
        const double x = peaks.x(i);
        return Point{x >= length_ ? x - length_ : x, peaks.y(i)};
    };
    positive_ = inFirstPeriod(y.maxindex());
    negative_ = inFirstPeriod(y.minindex());
}

cm_vector<double> PulsePeriod::baseLevels() const {
    const double between = (positive_.x + negative_.x) / 2.0;
    double afterPositive = cspline(twice_, y2_, between);
    double afterNegative = cspline(twice_, y2_, between + length_ / 2.0);
    if (positive_.x > negative_.x) std::swap(afterPositive, afterNegative);
    return {afterPositive, afterNegative, (afterPositive + afterNegative) / 2.0, afterPositive - afterNegative};
}

cm_vector<double> PulsePeriod::amplitudes() const {
    const double base = baseLevels()[2];
    const double positive = positive_.y - base;
    const double negative = base - negative_.y;
    return {positive, negative, positive + negative, asymmetry(positive, negative, 1.0)};
}

cm_vector<double> PulsePeriod::widths(double level) const {
    const double base = baseLevels()[2];
    const bool positiveFirst = positive_.x <= negative_.x;
    const double positive = pulseWidth(positive_, positiveFirst, base + level * (positive_.y - base), 1.0);
    const double negative = pulseWidth(negative_, !positiveFirst, base + level * (negative_.y - base), -1.0);
    return {positive, negative, (positive + negative) / 2.0, asymmetry(positive, negative, 0.0)};
}

/// Of the two copies of a pulse the one nearer to the middle is measured, and the other one if it runs off the end.
double PulsePeriod::pulseWidth(const Point& peak, bool comesFirst, double threshold, double sign) const {
    const double copies[] = {peak.x, peak.x + length_};
    try {
        return pulseWidthAt(copies[comesFirst], threshold, sign);
    } catch (const trfold_errorinfo& error) {
        if (error.getNum() != kThresholdTooLow) throw;
    }
    return pulseWidthAt(copies[!comesFirst], threshold, sign);
}

double PulsePeriod::pulseWidthAt(double position, double threshold, double sign) const {
    const auto sample = [&](std::size_t i) { return twice_.y(i); };
    const Crossings coarse = thresholdCrossings(sample, twice_.size(), threshold, position / twice_.step, sign);
    if (coarse.right - coarse.left >= 20) {
        requireRoom(coarse, twice_.size());
        return widthBetween(coarse, twice_, y2_, threshold);
    }

    // A narrow pulse is measured on a spline through 20 points of the first one.
    const double step = 0.05 * (twice_.x(coarse.right) - twice_.x(coarse.left));
    const auto count = static_cast<std::size_t>(std::floor(twice_.x(twice_.size() - 1) / step)) + 1;
    const auto finePoint = [&](std::size_t i) { return cspline(twice_, y2_, static_cast<double>(i) * step); };
    const Crossings fine = thresholdCrossings(finePoint, count, threshold, position / step, sign);
    const auto isInside = [&](std::size_t i) { return sign * (finePoint(i) - threshold) >= 0.0; };
    require(fine.right - fine.left >= 2 && isInside(fine.left + 1) && isInside(fine.right - 1), kThresholdTooHigh,
            kNoPoint);
    requireRoom(fine, count);

    // Points further away than this have no influence on the digits of the result.
    constexpr std::size_t kReach = 40;
    const std::size_t begin = fine.left - std::min(fine.left, kReach);
    const std::size_t end = std::min(fine.right + kReach, count);
    const UniformWave pulse = cspline(twice_, y2_, static_cast<double>(begin) * step, step, end - begin);
    return widthBetween({fine.left - begin, fine.right - begin}, pulse, fitCspline(pulse), threshold);
}

cm_vector<double> PulsePeriod::timing() const {
    const double distance = std::abs(positive_.x - negative_.x);
    return positive_.x < negative_.x ? timingRow(distance, length_ - distance)
                                     : timingRow(length_ - distance, distance);
}

} // namespace tracefold
