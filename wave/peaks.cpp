#include "wave/peaks.h"

#include "wave/spline.h"

#include <optional>

namespace tracefold {
namespace {

using Point = cm_wave<double, double>::Point;

bool isMoreExtreme(double y, double than, double direction) { return direction > 0.0 ? y > than : y < than; }

/// Keeps the more extreme of two points, the first of equal ones.
void consider(std::optional<Point>& best, const std::optional<Point>& point, double direction) {
    if (point && (!best || isMoreExtreme(point->y, best->y, direction))) best = point;
}

/// Calls f with the number of the segment before sample k and of the one after it, where there are such.
template <class Function>
void forNeighbours(const UniformWave& wave, std::size_t k, Function f) {
    if (k > 0) f(k - 1);
    if (k + 1 < wave.size()) f(k);
}

/// The stationary point of segment j: the wanted kind if the segment holds it, else the other kind.
std::optional<Point> stationaryPoint(const UniformWave& wave, const cm_vector<double>& y2, std::size_t j,
                                     double direction) {
    const auto segment = splineSegment(wave, y2, j);
    const auto [y, b, c, d] = segment;
    const double q = 4.0 * c * c - 12.0 * d * b;
    if (!(q > 0.0 && d != 0.0)) return {};
    // The roots of b + 2c·u + 3d·u², neither of them as a difference of nearly equal numbers.
    const double w = -(2.0 * c + (c >= 0.0 ? std::sqrt(q) : -std::sqrt(q)));
    const double byDivisor = w / (6.0 * d);
    const double byProduct = 2.0 * b / w;
    const double maximum = c >= 0.0 ? byDivisor : byProduct;
    const double minimum = c >= 0.0 ? byProduct : byDivisor;

    const auto isInside = [&](double u) { return 0.0 <= u && u <= wave.step; };
    const double wanted = direction > 0.0 ? maximum : minimum;
    const double other = direction > 0.0 ? minimum : maximum;
    const double u = isInside(wanted) ? wanted : other;
    if (!isInside(u)) return {};
    return Point{wave.x(j) + u, poly(segment, u)};
}

/// The vertex of segment j where that is a parabola, as between the two equal samples of a symmetric pulse.
std::optional<Point> parabolaVertex(const UniformWave& wave, const cm_vector<double>& y2, std::size_t j,
                                    double direction) {
    const auto segment = splineSegment(wave, y2, j);
    const auto [y, b, c, d] = segment;
    const double u = -b / (2.0 * c);
    const bool isWanted = direction > 0.0 ? c < 0.0 : c > 0.0;
    if (!(isWanted && d == 0.0 && 0.0 <= u && u <= wave.step)) return {};
    return Point{wave.x(j) + u, poly(segment, u)};
}

/// Peaks in order, of which those of one kind keep their distance.
class PeakCollection {
public:
    explicit PeakCollection(double minDist) : minDist_(std::abs(minDist)) {}

    void offer(const Point& peak, double direction) {
        std::size_t& last = direction > 0.0 ? lastMaximum_ : lastMinimum_;
        std::size_t& lastOther = direction > 0.0 ? lastMinimum_ : lastMaximum_;
        if (last != kNone && std::abs(peak.x - peaks_.x(last)) < minDist_) {
            if (!isMoreExtreme(peak.y, peaks_.y(last), direction)) return;
            peaks_.eraseRange(last, last);
            if (lastOther != kNone && lastOther > last) --lastOther;
        }
        last = peaks_.size();
        peaks_.append(peak);
    }

    cm_wave<double, double> take() { return std::move(peaks_); }

private:
    static constexpr std::size_t kNone = static_cast<std::size_t>(-1);

    double minDist_;
    cm_wave<double, double> peaks_;
    std::size_t lastMaximum_ = kNone;
    std::size_t lastMinimum_ = kNone;
};

/// Slope at a sample, smoothed over four samples on each side.
double smoothedSlope(const double* y) {
    return (y[1] - y[-1]) + 2.0 * (y[2] - y[-2]) + 3.0 * (y[3] - y[-3]) + 4.0 * (y[4] - y[-4]);
}

/// The most extreme sample within four of the candidate.
std::size_t extremeNear(const cm_vector<double>& y, std::size_t candidate, double direction) {
    std::size_t extreme = candidate;
    for (std::size_t i = candidate - 4; i <= candidate + 4; ++i)
        if (isMoreExtreme(y[i], y[extreme], direction)) extreme = i;
    return extreme;
}

} // namespace

cm_wave<double, double> findPeak(const UniformWave& wave, const cm_vector<double>& y2, std::size_t k,
                                 double direction) {
    if (!(wave.step > 0.0)) throw cm_invalid_arg("findPeak(x,...)", "invalid data (x).", 1);
    std::optional<Point> best;
    forNeighbours(wave, k, [&](std::size_t j) { consider(best, stationaryPoint(wave, y2, j, direction), direction); });
    return best ? cm_wave<double, double>(1, *best) : cm_wave<double, double>();
}

std::optional<Point> refinedPeak(const UniformWave& wave, const cm_vector<double>& y2, std::size_t k,
                                 double direction) {
    if (!std::isfinite(y2[k])) return {}; // a sample that is no number leaves no spline
    std::optional<Point> peak;
    if (const auto found = findPeak(wave, y2, k, direction); found.size() > 0) peak = {found.x(0), found.y(0)};
    bool isExtreme = true;
    forNeighbours(wave, k, [&](std::size_t j) {
        consider(peak, parabolaVertex(wave, y2, j, direction), direction);
        const double neighbour = wave.y(j == k ? k + 1 : j);
        isExtreme = isExtreme && !isMoreExtreme(neighbour, wave.y(k), direction);
    });
    if (peak || isExtreme) consider(peak, Point{wave.x(k), wave.y(k)}, direction);
    return peak;
}

cm_wave<double, double> scanPeaks(const UniformWave& wave, const cm_vector<double>& y2, double hiLevel, double loLevel,
                                  double minDist) {
    PeakCollection peaks(minDist);
    const cm_vector<double>& y = wave.samples;
    if (y.size() < kShortestScan) return peaks.take();

    double previous = smoothedSlope(&y[4]);
    std::size_t flat = 0; // samples in a row without any slope
    for (std::size_t i = 5; i + 5 <= y.size(); ++i) {
        const double slope = smoothedSlope(&y[i]);
        if (slope == 0.0) {
            ++flat;
            continue;
        }
        const bool isTurn = flat > 0 || (previous < 0.0 ? slope > 0.0 : previous > 0.0 && slope < 0.0);
        const std::size_t candidate = flat > 0 ? i - flat / 2 - 1 : i;
        previous = slope;
        flat = 0;
        if (!isTurn) continue;

        const double direction = -slope;
        const std::size_t k = extremeNear(y, candidate, direction);
        const bool reachesLevel = direction > 0.0 ? y[k] >= hiLevel : y[k] <= loLevel;
        if (!reachesLevel) continue;
        if (const auto peak = refinedPeak(wave, y2, k, direction)) peaks.offer(*peak, direction);
    }
    return peaks.take();
}

cm_wave<double, double> peakList(const UniformWave& wave, const cm_vector<double>& y2, double hi, double lo,
                                 double minDist) {
    const auto scanned = scanPeaks(wave, y2, hi - 0.25 * std::abs(hi), lo + 0.25 * std::abs(lo), minDist);
    cm_wave<double, double> peaks;
    for (std::size_t i = 0; i < scanned.size(); ++i)
        if (scanned.y(i) >= hi || scanned.y(i) <= lo) peaks.append({scanned.x(i), scanned.y(i)});
    return peaks;
}

cm_wave<double, double> peakList(const UniformWave& wave, double hi, double lo, double minDist) {
    if (wave.size() < 4) return {};
    return peakList(wave, fitCspline(wave), hi, lo, minDist);
}

} // namespace tracefold
