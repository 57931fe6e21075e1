#include "spinstand/cassette/base_session.h"

#include "platform/text.h"

namespace cassette {

namespace {

/// Cassettes are listed with "-"; callers also write the first one as "_".
bool isListed(std::string name, const char* const* list) {
    if (!*list) return true;
    if (std::size_t separator = name.find('_'); separator != name.npos) name[separator] = '-';
    for (; *list; ++list)
        if (platform::equalNoCase(name, *list)) return true;
    return false;
}

Geometry checkedGeometry(const char* name, const char* const* nameList, std::int32_t baseType,
                         std::int32_t referencePoint) {
    Geometry geometry{BaseType(static_cast<std::int16_t>(baseType)),
                      ReferencePoint(static_cast<std::int16_t>(referencePoint)),
                      {},
                      {}};
    bool knownReference =
        geometry.referencePoint == ReferencePoint::hgaEnd || geometry.referencePoint == ReferencePoint::bossCenter;
    if (!isListed(name, nameList) || !kCollisionModel.serves(geometry.baseType) || !knownReference)
        throw spinstand::Failure{kNotServed};
    return geometry;
}

} // namespace

BaseSession::BaseSession(std::uint32_t driverSession, const char* name, const char* const* nameList,
                         std::int32_t baseType, std::int32_t referencePoint)
    : name_(name), geometry_(checkedGeometry(name, nameList, baseType, referencePoint)), driver_(driverSession) {
    refreshGeometry();
}

void BaseSession::refreshGeometry() {
    driver_.disk(geometry_.diskDiameter, geometry_.hubDiameter);
    driver_.margin(geometry_.inhibitMargin);
    driver_.headDimensions(geometry_.hgaDim);
    driver_.shroud(geometry_.shroudForm[0], geometry_.shroudForm[1]);
    geometry_.checksShroud = driver_.checksShroud();
    kCollisionModel.refine(geometry_);
}

void BaseSession::moveHead(Point head, Point target, bool mirrored) {
    std::lock_guard lock(mutex_);
    refreshGeometry();
    if (geometry_.outline.empty() || !kCollisionModel.targetIsFree(geometry_, target))
        throw spinstand::Failure{kInhibitArea};
    Point planned{mirrored ? -target.x : target.x, target.y};
    std::optional<Route> route = kCollisionModel.plan(geometry_, head, planned, mirrored);
    if (!route) throw spinstand::Failure{kInhibitArea};
    driver_.moveHead(target.x, target.y, static_cast<std::int32_t>(*route));
}

Point BaseSession::headOffset() {
    std::lock_guard lock(mutex_);
    refreshGeometry();
    return geometry_.headOffset();
}

void BaseSession::setOutline(std::vector<Point> outline) {
    std::lock_guard lock(mutex_);
    geometry_.outline = std::move(outline);
}

std::vector<Point> BaseSession::outline() const {
    std::lock_guard lock(mutex_);
    return geometry_.outline;
}

void BaseSession::setOffset(Point offset) {
    std::lock_guard lock(mutex_);
    geometry_.offset = offset;
}

Point BaseSession::offset() const {
    std::lock_guard lock(mutex_);
    return geometry_.offset;
}

} // namespace cassette
