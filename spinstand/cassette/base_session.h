// One open cassette of a base library: its outline and offset, the driver's view of head and disk, and the
// head move that a collision model has to allow.
#pragma once

#include "spinstand/cassette/driver_callbacks.h"
#include "spinstand/cassette/geometry.h"

#include <mutex>
#include <string>

namespace cassette {

class BaseSession {
public:
    BaseSession(std::uint32_t driverSession, const char* name, const char* const* nameList, std::int32_t baseType,
                std::int32_t referencePoint);

    /// Moves the stage so that the head reaches `target`, or throws kInhibitArea and moves nothing.
    void moveHead(Point head, Point target, bool mirrored);
    Point headOffset();
    std::string name() const { return name_; }

    void setOutline(std::vector<Point> outline);
    std::vector<Point> outline() const;
    void setOffset(Point offset);
    Point offset() const;

private:
    /// The driver's settings may change between any two calls, so each that needs them asks again.
    void refreshGeometry();

    const std::string name_;
    // Guards geometry_. While it moves the stage the driver asks for the head offset on the same thread, so the lock
    // has to let its owner in again.
    mutable std::recursive_mutex mutex_;
    Geometry geometry_;
    DriverCallbacks driver_;
};

} // namespace cassette
