// The collision model of the cassettes that carry the head amplifier and reach around the spindle. Three
// areas are forbidden: the circle of the hub, the strip above the hub's centre, and what lies outside the
// spindle shroud beyond its edge line. A move is planned by the paths of all outline points.
#include "spinstand/cassette/geometry.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace cassette {

namespace {

constexpr double kStraightMoveClearance = 0.003;
constexpr double kShroudTolerance = 0.001;
// A cassette without points behind the spindle may go no further than this, and no higher than at this angle.
constexpr double kFarthestTarget = 0.045;
constexpr double kHighestAngle = 0.4363323129985824; // 25 degrees

/// To the nearest 1e-11 m, so that a length that is equal on paper compares equal.
double roundLength(double v) {
    if (v == 0) return 0;
    return (v > 0 ? std::floor(v * 1e11 + 0.5) : std::ceil(v * 1e11 - 0.5)) * 1e-11;
}

double distance(Point p) { return std::sqrt(p.x * p.x + p.y * p.y); }

bool reachesZero(double a, double b) { return std::min(a, b) <= 0 && std::max(a, b) >= 0; }

bool isLeftAbove(Point point) { return point.x < 0 && point.y > 0; }

double slopeOf(Point a, Point b) { return (a.y - b.y) / (a.x - b.x); }

/// The forbidden areas with their sizes, and whether a point that moves straight from `a` to `b` enters one.
struct Areas {
    double inhibitMargin;
    double shroudRadius;
    double shroudEdge;
    bool checksShroud;

    explicit Areas(const Geometry& geometry)
        : inhibitMargin(geometry.inhibitMargin),
          shroudRadius(roundLength(geometry.shroudForm[0] - kShroudTolerance) - inhibitMargin),
          shroudEdge(roundLength(geometry.shroudForm[1] - kShroudTolerance) - inhibitMargin),
          checksShroud(geometry.checksShroud) {}

    bool hubPathHit(double radius, Point a, Point b) const {
        if (a == b) return false;
        if (roundLength(distance(a) + inhibitMargin) < radius) return true;
        if (roundLength(distance(b) + inhibitMargin) < radius) return true;
        if (a.x == b.x) return std::fabs(a.x) < radius && reachesZero(a.y, b.y);
        if (a.y == b.y) return std::fabs(a.y) < radius && reachesZero(a.x, b.x);
        const double slope = slopeOf(a, b);
        const double footX = roundLength(slope * (slope * a.x - a.y) / (slope * slope + 1));
        const double footY = roundLength(-footX / slope); // of the perpendicular from the origin
        if (footY > 0) return true;
        if (roundLength(distance({footX, footY})) >= radius) return false;
        return std::min(a.x, b.x) < footX && footX < std::max(a.x, b.x);
    }

    static bool stripPathHit(double radius, Point a, Point b) {
        auto inside = [&](Point p) { return p.y >= 0 && -radius <= p.x && p.x <= radius; };
        if (inside(a) || inside(b)) return true;
        if (a.x == b.x) return false;
        if (std::min(a.x, b.x) > -radius || std::max(a.x, b.x) < radius) return false; // does not cross the strip
        if (a.y == b.y) return a.y > 0;
        const double slope = slopeOf(a, b);
        const double atCentre = a.y - slope * a.x;
        return roundLength(slope * radius + atCentre) > 0 || roundLength(atCentre - slope * radius) > 0;
    }

    bool shroudPathHit(Point a, Point b) const {
        if (!checksShroud || a == b) return false;
        auto outside = [&](Point p) { return p.y > shroudEdge && roundLength(distance(p)) > shroudRadius; };
        if (outside(a) || outside(b)) return true;
        if (a.x == b.x || a.y == b.y) return false;
        if ((a.y > shroudEdge) == (b.y > shroudEdge)) return false;
        const double edgeX = roundLength(a.x + (shroudEdge - a.y) / slopeOf(a, b));
        return roundLength(distance({edgeX, roundLength(shroudEdge)})) > shroudRadius;
    }
};

/// The outline in two groups: the points before the spindle and those that reach behind it. Each begins with a
/// corner point of its own. Points are kept by their offset from the head.
struct Outline {
    std::vector<Point> near;
    std::vector<Point> far; // empty when no point reaches behind
    Point reference;        // from the head's position
    double sign;            // -1 when the cassette stands mirrored

    Outline(const Geometry& geometry, bool mirrored)
        : reference{geometry.hgaDim[1], geometry.hgaDim[0]}, sign(mirrored ? -1 : 1) {
        const Point head = geometry.headOffset();
        const std::vector<Point>& points = geometry.outline;
        const Point corner{points.front().x - head.x, std::max(points.front().y - head.y, geometry.hgaDim[2])};
        auto behind =
            std::find_if(points.begin(), points.end(), [&](Point point) { return point.x <= geometry.offset.x; });

        auto add = [&](std::vector<Point>& group, Point point) { group.push_back({sign * point.x, point.y}); };
        add(near, corner);
        for (auto point = points.begin(); point != points.end(); ++point) {
            if (point == behind) add(far, {-corner.x, corner.y});
            add(point < behind ? near : far, {point->x - head.x, point->y - head.y});
        }
    }

    /// Where a point of the outline lies when the head is at `head`.
    Point at(Point offset, Point head) const {
        return {head.x - sign * reference.x - offset.x, head.y - reference.y + offset.y};
    }
};

bool nearGroupIsFree(const Outline& outline, const Areas& areas, double hubRadius, Point target) {
    Point last = outline.at(outline.near.front(), target);
    for (Point offset : std::span(outline.near).subspan(1)) {
        Point next = outline.at(offset, target);
        if (isLeftAbove(last) || isLeftAbove(next) || areas.hubPathHit(hubRadius, last, next)) return false;
        last = next;
    }
    return outline.near.size() == 1 || std::fabs(last.y) >= hubRadius;
}

bool farGroupIsFree(const Outline& outline, const Areas& areas, Point target) {
    if (outline.far.empty()) return true;
    Point last = outline.at(outline.far.front(), target);
    const double leastX = last.x;
    for (Point offset : std::span(outline.far).subspan(1)) {
        Point next = outline.at(offset, target);
        last.x = std::max(last.x, leastX);
        if (isLeftAbove(last) || isLeftAbove(next) || areas.shroudPathHit(last, next)) return false;
        last = next;
    }
    return last.y <= areas.shroudEdge;
}

bool targetIsFree(const Geometry& geometry, Point target) {
    const Outline outline(geometry, false);
    const Areas areas(geometry);
    if (outline.far.empty() && geometry.checksShroud)
        if (target.y > kFarthestTarget * std::sin(kHighestAngle) || distance(target) > kFarthestTarget) return false;
    return nearGroupIsFree(outline, areas, geometry.hubRadius(), target) && farGroupIsFree(outline, areas, target);
}

/// Do all points of the outline keep clear while the head passes through `stops`?
bool pathIsFree(const Outline& outline, const Areas& areas, double radius, std::initializer_list<Point> stops) {
    for (auto from = stops.begin(), to = from + 1; to != stops.end(); ++from, ++to) {
        for (Point offset : outline.near) {
            Point a = outline.at(offset, *from), b = outline.at(offset, *to);
            if (areas.hubPathHit(radius, a, b) || Areas::stripPathHit(radius, a, b)) return false;
        }
        for (Point offset : outline.far) {
            Point a = outline.at(offset, *from), b = outline.at(offset, *to);
            if (areas.shroudPathHit(a, b) || Areas::stripPathHit(radius, a, b)) return false;
        }
    }
    return true;
}

std::optional<Route> plan(const Geometry& geometry, Point head, Point target, bool mirrored) {
    if (target.x == head.x || target.y == head.y) return Route::together;
    const Outline outline(geometry, mirrored);
    if (outline.far.empty() && geometry.checksShroud && head.y < -geometry.diskDiameter / 2) return Route::xFirst;

    const Areas areas(geometry);
    const double radius = geometry.hubRadius();
    if (pathIsFree(outline, areas, radius + kStraightMoveClearance, {head, target})) return Route::together;
    if (pathIsFree(outline, areas, radius, {head, {target.x, head.y}, target})) return Route::xFirst;
    if (pathIsFree(outline, areas, radius, {head, {head.x, target.y}, target})) return Route::yFirst;
    return std::nullopt;
}

void refine(Geometry& geometry) {
    for (double* length : {&geometry.diskDiameter, &geometry.hubDiameter, &geometry.inhibitMargin})
        *length = roundLength(*length);
    for (double& length : geometry.hgaDim)
        length = roundLength(length);
}

} // namespace

const CollisionModel kCollisionModel{
    [](BaseType type) { return type == BaseType::ampOnCassette; },
    refine,
    targetIsFree,
    plan,
};

} // namespace cassette
