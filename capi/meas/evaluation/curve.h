// Values over a rising axis, such as a profile across the track or a roll-off over the bit rate, and what is read from
// their shape: the peak, where they fall to a level, and the straight lines of their flanks.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

namespace capi {

struct Point {
    double x;
    double y;
};

struct Line {
    double slope = 0;
    double intercept = 0;
    /// The share of the points' variance that the line explains, 0 to 1.
    double quality = 0;

    double xAt(double y) const { return (y - intercept) / slope; }
    /// Both only of a line that fits its points.
    bool rises() const;
    bool falls() const;
};

/// By least squares. Fewer than two points, or all at one place, give a level line of quality 0.
Line fitLine(std::span<const Point>);

/// Two places on either side of a peak.
struct Edges {
    double left;
    double right;

    double width() const { return right - left; }
    double middle() const { return (left + right) / 2; }
};

struct Flanks {
    Line left;
    Line right;

    Edges at(double y) const { return {left.xAt(y), right.xAt(y)}; }
    /// Where the two lines meet.
    double apex() const { return (right.intercept - left.intercept) / (left.slope - right.slope); }
};

enum class Side { left = -1, right = 1 };

class Curve {
public:
    /// As many of each, at least one, in any order.
    Curve(std::span<const double> x, std::span<const double> y);

    const std::vector<Point>& points() const { return points_; }
    /// The first of the highest points.
    Point peak() const { return points_[peak_]; }
    double lowest() const;
    /// Interpolated; beyond the ends, the value of the end.
    double at(double x) const;
    /// What lies on one side of a place; nothing when that is no point.
    std::optional<Curve> beyond(double x, Side) const;

    /// Going from the peak to one side: where the curve first falls to this level.
    std::optional<double> fallsTo(double level, Side) const;
    /// Going the same way: the points between two levels, until the curve falls below the lower.
    std::vector<Point> flank(double low, double high, Side) const;

    // These fail with tkr7300_ERROR_PEAK_NOT_FOUND when the curve has not got them.
    Edges halfHeight() const;
    /// Fitted between two levels.
    Flanks flanks(double low, double high) const;

private:
    /// From the peak to one end.
    std::vector<Point> outwards(Side) const;

    std::vector<Point> points_;
    std::size_t peak_;
};

/// `count` values from start to stop; a single one is the start.
std::vector<double> evenSteps(double start, double stop, std::size_t count);

} // namespace capi
