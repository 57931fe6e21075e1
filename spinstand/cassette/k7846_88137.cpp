// The plug-in for the cassettes K7846-88137 and K7846-88139. Their shape is fixed, and a part of the body
// must keep clear of the whole disk, not just of its hub.
#include "spinstand/cassette/cassette_plugin.h"
#include "spinstand/cassette/driver_callbacks.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace cassette {

namespace {

constexpr Point kOffset{0.0429, -0.04005};

// The four corners of that part, from the cassette's reference point; its X runs against the driver's.
constexpr std::array<Point, 4> kClearanceCorners{{
    {0.03643, -0.03459},
    {0.03754, -0.03013},
    {0.03054, -0.02839},
    {0.02943, -0.03285},
}};

bool edgeHitsDisk(double radius, Point a, Point b) {
    auto inside = [&](Point p) { return std::hypot(p.x, p.y) < radius; };
    if (a.x == b.x) return a.y * b.y < 0 ? std::fabs(a.x) < radius : inside(a) || inside(b);
    const double slope = (a.y - b.y) / (a.x - b.x);
    const Point foot{(slope * slope * a.x - slope * a.y) / (slope * slope + 1),
                     (a.y - slope * a.x) / (slope * slope + 1)}; // of the perpendicular from the spindle centre
    return inside(foot) && std::min(a.x, b.x) < foot.x && foot.x < std::max(a.x, b.x);
}

/// At the end of a straight leg of the head's way, or with a corner on that leg.
bool touchesDisk(const Geometry& geometry, Point from, Point to) {
    const double radius = geometry.diskDiameter / 2 + geometry.inhibitMargin;
    auto corner = [&](std::size_t i, Point position) {
        return Point{geometry.hgaDim[1] + position.x + kOffset.x - kClearanceCorners[i].x,
                     position.y - geometry.hgaDim[0] - kOffset.y + kClearanceCorners[i].y};
    };
    for (std::size_t i = 0; i < kClearanceCorners.size(); ++i) {
        Point here = corner(i, to);
        if (std::hypot(here.x, here.y) < radius) return true;
        if (edgeHitsDisk(radius, here, corner((i + 1) % kClearanceCorners.size(), to))) return true;
        if (edgeHitsDisk(radius, corner(i, from), here)) return true;
    }
    return false;
}

class K7846 : public Plugin {
public:
    K7846(std::uint32_t driverSession, const char* name)
        : Plugin(std::make_unique<BaseLibrary>("cassette.dll", driverSession, name,
                                               std::initializer_list<const char*>{"K7846-88137", "K7846-88139"},
                                               BaseType::k7846, ReferencePoint::bossCenter)),
          driver_(driverSession) {
        base().setOutline({{0.0461, -0.013}, {0.0491, -0.03415}, {0.0491, -0.05155}});
        base().setOffset(kOffset);
    }

    void moveHead(Point head, Point target, std::int16_t faceFlag) override {
        Geometry geometry{BaseType::k7846, ReferencePoint::bossCenter, {}, kOffset};
        driver_.disk(geometry.diskDiameter, geometry.hubDiameter);
        driver_.margin(geometry.inhibitMargin);
        driver_.headDimensions(geometry.hgaDim);

        // On face 0 a position is measured with the other sign of X than it is asked for.
        const bool mirrored = faceFlag == 1;
        const Point from{mirrored ? -head.x : head.x, head.y};
        const auto route = kCollisionModel.plan(geometry, head, {mirrored ? -target.x : target.x, target.y}, mirrored);
        const Point turn = route == Route::xFirst   ? Point{target.x, from.y}
                           : route == Route::yFirst ? Point{from.x, target.y}
                                                    : target;
        if (touchesDisk(geometry, from, turn) || touchesDisk(geometry, turn, target))
            throw spinstand::Failure{spinstand::kHeadInhibitArea};
        Plugin::moveHead(head, target, faceFlag);
    }

private:
    DriverCallbacks driver_;
};

} // namespace

std::shared_ptr<Plugin> openPlugin(std::uint32_t driverSession, const char* cassetteName) {
    return std::make_shared<K7846>(driverSession, cassetteName);
}

} // namespace cassette
