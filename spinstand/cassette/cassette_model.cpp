// The collision model of the plain cassettes: the whole outline at the target must keep clear of the hub,
// and the straight line of the head decides the order of the axes.
#include "spinstand/cassette/geometry.h"

#include <algorithm>
#include <cmath>

namespace cassette {

namespace {

/// How far a straight move stays away from the hub beyond the radius that is forbidden.
constexpr double kStraightMoveClearance = 0.003;

bool strictlyBetween(double value, double a, double b) { return std::min(a, b) < value && value < std::max(a, b); }

bool reachesZero(double a, double b) { return std::min(a, b) <= 0 && std::max(a, b) >= 0; }

bool isLeftAbove(Point point) { return point.x < 0 && point.y > 0; }

bool edgeIsForbidden(double radius, Point a, Point b) {
    if (isLeftAbove(a) || isLeftAbove(b)) return true;
    if (std::hypot(a.x, a.y) < radius || std::hypot(b.x, b.y) < radius) return true;
    if (a.x == b.x) return std::fabs(a.x) < radius && reachesZero(a.y, b.y);
    if (a.y == b.y) return std::fabs(a.y) < radius && reachesZero(a.x, b.x);
    double slope = (a.y - b.y) / (a.x - b.x);
    double footX = slope * (slope * a.x - a.y) / (slope * slope + 1); // of the perpendicular from the origin
    double footY = -footX / slope;
    if (isLeftAbove({footX, footY})) return true;
    return std::hypot(footX, footY) < radius && strictlyBetween(footX, a.x, b.x);
}

bool targetIsFree(const Geometry& geometry, Point target) {
    const double radius = geometry.hubRadius();
    const Point reference{target.x - geometry.hgaDim[1], target.y - geometry.hgaDim[0]};
    const Point head = geometry.headOffset();

    Point last{reference.x - (geometry.outline.front().x - head.x), reference.y + geometry.hgaDim[2]};
    for (Point point : geometry.outline) {
        Point next{reference.x - (point.x - head.x), reference.y + (point.y - head.y)};
        if (edgeIsForbidden(radius, last, next)) return false;
        last = next;
    }
    if (geometry.baseType == BaseType::k7846) return !(std::fabs(last.x) < radius && last.y >= 0);
    return std::fabs(last.y) >= radius;
}

std::optional<Route> plan(const Geometry& geometry, Point head, Point target, bool) {
    if (target.x == head.x || target.y == head.y) return Route::together;
    const double radius = geometry.hubRadius();
    const double slope = (target.y - head.y) / (target.x - head.x);
    const double c = slope * head.x - head.y;
    const double squaredDistance = c * c / (slope * slope + 1); // of the line from the spindle centre
    const double straightRadius = radius + kStraightMoveClearance;
    if (straightRadius * straightRadius <= squaredDistance) return Route::together;
    double footX = slope / (slope * slope + 1) * c;
    if (!strictlyBetween(footX, head.x, target.x)) return Route::together;
    return head.y >= -radius ? Route::yFirst : Route::xFirst;
}

} // namespace

const CollisionModel kCollisionModel{
    [](BaseType type) { return type == BaseType::conventional || type == BaseType::k7846; },
    [](Geometry&) {},
    targetIsFree,
    plan,
};

} // namespace cassette
