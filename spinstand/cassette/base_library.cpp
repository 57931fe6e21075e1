#include "spinstand/cassette/cassette_plugin.h"

#include "spinstand/cassette/driver_callbacks.h"

#include <vector>

namespace cassette {

namespace {

std::shared_ptr<platform::Library> load(const char* file) {
    try {
        return platform::Library::load(file);
    } catch (const platform::LibraryError&) {
        throw spinstand::Failure{kLibraryMissing};
    }
}

} // namespace

template <typename Function>
Function BaseLibrary::bind(const char* name) const {
    auto function = library_->function<Function>(name);
    if (!function) throw spinstand::Failure{kLibraryMissing};
    return function;
}

BaseLibrary::BaseLibrary(const char* file, std::uint32_t driverSession, const char* cassetteName,
                         std::initializer_list<const char*> names, BaseType baseType, ReferencePoint referencePoint)
    : library_(load(file)), close_(bind<decltype(close_)>("hcp_close")),
      moveHead_(bind<decltype(moveHead_)>("hcp_moveHead")), offset_Q_(bind<decltype(offset_Q_)>("hcp_offset_Q")),
      hgaCassette_Q_(bind<decltype(hgaCassette_Q_)>("hcp_hgaCassette_Q")),
      hgaCassetteForm_(bind<decltype(hgaCassetteForm_)>("hcp_hgaCassetteForm")),
      hgaCassetteOffset_(bind<decltype(hgaCassetteOffset_)>("hcp_hgaCassetteOffset")) {
    std::vector<const char*> nameList(names);
    nameList.push_back(nullptr);
    auto init = bind<decltype(&hcp_init)>("hcp_init");
    check(init(driverSession, cassetteName, nameList.data(), static_cast<std::int32_t>(baseType),
               static_cast<std::int32_t>(referencePoint), &handle_));
}

BaseLibrary::~BaseLibrary() { close_(handle_); }

void BaseLibrary::moveHead(Point head, Point target, std::int16_t faceFlag) {
    check(moveHead_(handle_, head.x, head.y, target.x, target.y, faceFlag));
}

Point BaseLibrary::headOffset() const {
    Point offset;
    check(offset_Q_(handle_, &offset.x, &offset.y));
    return offset;
}

std::string BaseLibrary::cassetteName() const {
    char name[256] = "";
    check(hgaCassette_Q_(handle_, name));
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
    check(hgaCassetteForm_(handle_, static_cast<std::int16_t>(outline.size()), x.data(), y.data()));
}

void BaseLibrary::setOffset(Point offset) { check(hgaCassetteOffset_(handle_, offset.x, offset.y)); }

} // namespace cassette
