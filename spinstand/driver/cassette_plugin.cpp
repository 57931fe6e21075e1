#include "spinstand/driver/cassette_plugin.h"

#include "spinstand/statuses.h"

#include <utility>

namespace spinstand::driver {

using platform::Status;

namespace {

struct StatusPair {
    Status plugin;
    Status driver;
};

constexpr StatusPair kCassetteStatuses[] = {
    {cassette::kInvalidHandle, kInvalidId},           {cassette::kNoMemory, kOutOfMemory},
    {cassette::kNotServed, kCassetteNotSupported},    {cassette::kLibraryMissing, kCassetteLibrary},
    {cassette::kInhibitArea, kHeadInhibitArea},       {cassette::kNotSelected, kCassetteUndefined},
    {cassette::kInvalidParameter, kInvalidParameter},
};

void check(Status pluginStatus) {
    if (pluginStatus != 0) throw Failure{mapCassetteStatus(pluginStatus)};
}

} // namespace

Status mapCassetteStatus(Status status) {
    for (const StatusPair& pair : kCassetteStatuses)
        if (pair.plugin == status) return pair.driver;
    return status;
}

template <typename Function>
Function CassettePlugin::bind(const char* name) const {
    auto function = library_->function<Function>(name);
    if (!function) throw Failure{kCassetteNotSupported};
    return function;
}

CassettePlugin::CassettePlugin(std::shared_ptr<platform::Library> library, std::uint32_t driverSession,
                               const std::string& name)
    : library_(std::move(library)), init_(bind<decltype(init_)>("tkr7840_hcp_init")),
      close_(bind<decltype(close_)>("tkr7840_hcp_close")), moveHead_(bind<decltype(moveHead_)>("tkr7840_hcp_moveHead")),
      offset_Q_(bind<decltype(offset_Q_)>("tkr7840_hcp_offset_Q")),
      hgaCassette_Q_(bind<decltype(hgaCassette_Q_)>("tkr7840_hcp_hgaCassette_Q")) {
    check(init_(driverSession, name.c_str(), &handle_));
    isOpen_ = true;
}

CassettePlugin::~CassettePlugin() { close(); }

Status CassettePlugin::close() { return std::exchange(isOpen_, false) ? mapCassetteStatus(close_(handle_)) : 0; }

void CassettePlugin::moveHead(Point from, Point to, bool mirrored) const {
    check(moveHead_(handle_, from.x, from.y, to.x, to.y, mirrored));
}

Point CassettePlugin::offset_Q() const {
    Point offset;
    check(offset_Q_(handle_, &offset.x, &offset.y));
    return offset;
}

void CassettePlugin::hgaCassette_Q(char* name) const { check(hgaCassette_Q_(handle_, name)); }

} // namespace spinstand::driver
