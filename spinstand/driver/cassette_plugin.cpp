#include "spinstand/driver/cassette_plugin.h"

#include "spinstand/statuses.h"

#include <utility>

namespace spinstand::driver {

namespace {

constexpr platform::CodeStatus kCassetteStatuses[] = {
    {cassette::kInvalidHandle, kInvalidId},           {cassette::kNoMemory, kOutOfMemory},
    {cassette::kNotServed, kCassetteNotSupported},    {cassette::kLibraryMissing, kCassetteLibrary},
    {cassette::kInhibitArea, kHeadInhibitArea},       {cassette::kNotSelected, kCassetteUndefined},
    {cassette::kInvalidParameter, kInvalidParameter},
};

void check(Status pluginStatus) {
    if (pluginStatus != 0) throw Failure{mapCassetteStatus(pluginStatus)};
}

} // namespace

Status mapCassetteStatus(Status status) { return platform::lookUp(kCassetteStatuses, status).value_or(status); }

CassettePlugin::CassettePlugin(std::shared_ptr<platform::Library> library, std::uint32_t driverSession,
                               const std::string& name)
    : plugin_{{std::move(library), kCassetteNotSupported}} {
    check(plugin_.tkr7840_hcp_init(driverSession, name.c_str(), &handle_));
    isOpen_ = true;
}

CassettePlugin::~CassettePlugin() { close(); }

Status CassettePlugin::close() {
    return std::exchange(isOpen_, false) ? mapCassetteStatus(plugin_.tkr7840_hcp_close(handle_)) : 0;
}

void CassettePlugin::moveHead(Point from, Point to, bool mirrored) const {
    check(plugin_.tkr7840_hcp_moveHead(handle_, from.x, from.y, to.x, to.y, mirrored));
}

Point CassettePlugin::offset_Q() const {
    Point offset;
    check(plugin_.tkr7840_hcp_offset_Q(handle_, &offset.x, &offset.y));
    return offset;
}

void CassettePlugin::hgaCassette_Q(char* name) const { check(plugin_.tkr7840_hcp_hgaCassette_Q(handle_, name)); }

} // namespace spinstand::driver
