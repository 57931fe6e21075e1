#include "spinstand/cassette/cassette_plugin.h"

#include "spinstand/cassette/driver_callbacks.h"

#include <vector>

namespace cassette {

BaseLibrary::BaseLibrary(const char* file, std::uint32_t driverSession, const char* cassetteName,
                         std::initializer_list<const char*> names, BaseType baseType, ReferencePoint referencePoint)
    : library_{{file, kLibraryMissing}} {
    std::vector<const char*> nameList(names);
    nameList.push_back(nullptr);
    check(library_.hcp_init(driverSession, cassetteName, nameList.data(), static_cast<std::int32_t>(baseType),
                            static_cast<std::int32_t>(referencePoint), &handle_));
}

BaseLibrary::~BaseLibrary() { library_.hcp_close(handle_); }

void BaseLibrary::moveHead(Point head, Point target, std::int16_t faceFlag) {
    check(library_.hcp_moveHead(handle_, head.x, head.y, target.x, target.y, faceFlag));
}

Point BaseLibrary::headOffset() const {
    Point offset;
    check(library_.hcp_offset_Q(handle_, &offset.x, &offset.y));
    return offset;
}

std::string BaseLibrary::cassetteName() const {
    char name[256] = "";
    check(library_.hcp_hgaCassette_Q(handle_, name));
    return name;
}

void BaseLibrary::setOutline(const std::vector<Point>& outline) {
    std::vector<double> x, y;
    for (Point point : outline) {
        x.push_back(point.x);
        y.push_back(point.y);
    }
    x.push_back(0); // an empty outline has no data to point at
    y.push_back(0);
    check(library_.hcp_hgaCassetteForm(handle_, static_cast<std::int16_t>(outline.size()), x.data(), y.data()));
}

void BaseLibrary::setOffset(Point offset) { check(library_.hcp_hgaCassetteOffset(handle_, offset.x, offset.y)); }

} // namespace cassette
