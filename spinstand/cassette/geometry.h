// What a base library knows of the cassette, the head and the disk when it plans a move, and the two
// questions that its collision model answers. Lengths are metres; positions stand in the driver's frame with
// the spindle centre at the origin.
#pragma once

#include "spinstand/point.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace cassette {

using spinstand::Point;

inline constexpr std::size_t kMostOutlinePoints = 256;

enum class BaseType : std::int16_t { conventional = 1, ampOnCassette = 2, k7846 = 3 };
enum class ReferencePoint : std::int16_t { hgaEnd = 1, bossCenter = 2 };

struct Geometry {
    BaseType baseType;
    ReferencePoint referencePoint;
    std::vector<Point> outline; // in the cassette's frame, as is the offset
    Point offset;

    double diskDiameter = 0;
    double hubDiameter = 0;
    double inhibitMargin = 0;
    double hgaDim[5] = {};
    double shroudForm[2] = {};
    bool checksShroud = false;

    /// From the cassette's reference point to the head, as the driver asks for it.
    Point headOffset() const {
        return {offset.x, referencePoint == ReferencePoint::bossCenter ? offset.y - hgaDim[3] : offset.y};
    }
    double hubRadius() const { return hubDiameter / 2 + inhibitMargin; }
};

/// The order of the axes, by the numbers of the driver's move modes.
enum class Route : std::int32_t { together = 0, xFirst = 3, yFirst = 4 };

/// The collision model that makes a base library what it is; each library defines one.
struct CollisionModel {
    bool (*serves)(BaseType type);
    /// Brings values that were read from the driver to the model's resolution.
    void (*refine)(Geometry& geometry);
    /// May the cassette stand with the head at `target`? The outline has at least one point.
    bool (*targetIsFree)(const Geometry& geometry, Point target);
    /// The first order of the axes on which the cassette keeps clear. `mirrored` says that the driver works on the
    /// face where the cassette stands the other way round; `target` has its X mirrored then.
    std::optional<Route> (*plan)(const Geometry& geometry, Point head, Point target, bool mirrored);
};

extern const CollisionModel kCollisionModel;

} // namespace cassette
