#include "capi/meas/evaluation/curve.h"

#include "capi/meas/common.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

constexpr double kPoorFit = 0.6;

} // namespace

bool Line::rises() const { return slope > 0 && quality > kPoorFit; }
bool Line::falls() const { return slope < 0 && quality > kPoorFit; }

Line fitLine(std::span<const Point> points) {
    Point mean{0, 0};
    for (const Point& point : points) {
        mean.x += point.x / static_cast<double>(points.size());
        mean.y += point.y / static_cast<double>(points.size());
    }
    double xx = 0, xy = 0, yy = 0;
    for (const Point& point : points) {
        xx += (point.x - mean.x) * (point.x - mean.x);
        xy += (point.x - mean.x) * (point.y - mean.y);
        yy += (point.y - mean.y) * (point.y - mean.y);
    }
    if (!(xx > 0 && yy > 0)) return {.intercept = mean.y};
    return {xy / xx, mean.y - xy / xx * mean.x, xy / xx * xy / yy};
}

Curve::Curve(std::span<const double> x, std::span<const double> y) {
    if (x.empty() || x.size() != y.size()) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    for (std::size_t i = 0; i < x.size(); ++i)
        points_.push_back({x[i], y[i]});
    std::ranges::stable_sort(points_, {}, &Point::x);
    peak_ = static_cast<std::size_t>(std::ranges::max_element(points_, {}, &Point::y) - points_.begin());
}

double Curve::lowest() const { return std::ranges::min(points_, {}, &Point::y).y; }

double Curve::at(double x) const {
    const auto after = std::ranges::upper_bound(points_, x, {}, &Point::x);
    if (after == points_.begin()) return after->y;
    const Point& before = after[-1];
    if (after == points_.end()) return before.y;
    return std::lerp(before.y, after->y, (x - before.x) / (after->x - before.x));
}

std::optional<Curve> Curve::beyond(double place, Side side) const {
    std::vector<double> x, y;
    for (const Point& point : points_)
        if (side == Side::left ? point.x <= place : point.x >= place) {
            x.push_back(point.x);
            y.push_back(point.y);
        }
    return x.empty() ? std::nullopt : std::optional(Curve(x, y));
}

std::vector<Point> Curve::outwards(Side side) const {
    const auto peak = static_cast<std::ptrdiff_t>(peak_);
    if (side == Side::right) return {points_.begin() + peak, points_.end()};
    return {points_.rend() - peak - 1, points_.rend()};
}

std::optional<double> Curve::fallsTo(double level, Side side) const {
    if (!(peak().y > level)) return std::nullopt;
    const std::vector<Point> way = outwards(side);
    const auto below = std::ranges::find_if(way, [&](const Point& point) { return point.y <= level; });
    if (below == way.end()) return std::nullopt;
    const Point& above = below[-1];
    return std::lerp(above.x, below->x, (above.y - level) / (above.y - below->y));
}

std::vector<Point> Curve::flank(double low, double high, Side side) const {
    std::vector<Point> between;
    for (const Point& point : outwards(side)) {
        if (point.y < low) break;
        if (point.y <= high) between.push_back(point);
    }
    return between;
}

Edges Curve::halfHeight() const {
    const auto left = fallsTo(peak().y / 2, Side::left), right = fallsTo(peak().y / 2, Side::right);
    if (!left || !right) kJobSource.raise(tkr7300_ERROR_PEAK_NOT_FOUND);
    return {*left, *right};
}

Flanks Curve::flanks(double low, double high) const {
    const Line left = fitLine(flank(low, high, Side::left)), right = fitLine(flank(low, high, Side::right));
    if (!left.rises() || !right.falls()) kJobSource.raise(tkr7300_ERROR_PEAK_NOT_FOUND);
    return {left, right};
}

std::vector<double> evenSteps(double start, double stop, std::size_t count) {
    std::vector<double> values(count, start);
    for (std::size_t i = 1; i < count; ++i)
        values[i] = std::lerp(start, stop, static_cast<double>(i) / static_cast<double>(count - 1));
    return values;
}

} // namespace capi
