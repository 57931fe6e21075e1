#include "spinstand/driver/cassette_host.h"

#include "platform/paths.h"
#include "platform/settings.h"
#include "spinstand/driver/check.h"

#include <algorithm>

namespace spinstand::driver {

using platform::Library;

namespace {

constexpr std::int16_t kMostFormPoints = 256;

} // namespace

const CassettePlugin& CassetteHost::plugin() const {
    require(plugin_.has_value(), kCassetteUndefined);
    return *plugin_;
}

void CassetteHost::unloadCassettePlugin() {
    if (!plugin_) return;
    const Status status = plugin_->close();
    plugin_.reset();
    require(status == 0, status);
}

void CassetteHost::hgaCassette(const char* name) {
    unloadCassettePlugin();
    // The selector knows the cassettes of the definition files; any other has a plug-in that is named after it.
    Status status = loadCassettePlugin(name, platform::libraryDirectory(), "traysetup.dll");
    if (status == 0) return;

    std::string file = name + std::string(".dll");
    std::replace(file.begin(), file.end(), '-', '_');
    if (const std::string directory = platform::directorySetting("CassPluginsDir", ""); !directory.empty())
        status = loadCassettePlugin(name, platform::localPath(directory), file);
    if (status != 0) status = loadCassettePlugin(name, platform::libraryDirectory(), file);
    require(status == 0, status);
}

Status CassetteHost::loadCassettePlugin(const char* cassette, const std::filesystem::path& directory,
                                        const std::string& file) {
    try {
        plugin_.emplace(Library::loadFrom(directory, file), driverSession, cassette);
        return 0;
    } catch (const platform::LibraryError&) { // also for a name that leads out of the directory
        return kCassetteNotSupported;
    } catch (const Failure& failure) {
        return failure.status;
    }
}

void CassetteHost::inhibitMargin(double margin) {
    requireWithin(0, margin, 0.01);
    settings_.inhibitMargin = margin;
}

void CassetteHost::shroudForm(double first, double second) {
    requireWithin(0.01, first, 1);
    requireWithin(0, second, 1);
    require(first >= second);
    shroudForm_ = {first, second};
}

void CassetteHost::shroudForm_Q(double* first, double* second) const {
    *first = shroudForm_.x;
    *second = shroudForm_.y;
}

/// An outline runs from its highest point inward: X never falls, Y never rises.
void CassetteHost::hgaCassetteForm(std::int16_t count, const double* x, const double* y) {
    requireWithin(2, count, kMostFormPoints);
    std::vector<Point> form;
    for (int i = 0; i < count; ++i) {
        requireWithin(-1, x[i], 1);
        require(i == 0 || (x[i - 1] <= x[i] && y[i - 1] >= y[i]));
        form.push_back({x[i], y[i]});
    }
    settings_.form = std::move(form);
}

void CassetteHost::hgaCassetteForm_Q(std::int16_t* count, double* x, double* y) const {
    *count = static_cast<std::int16_t>(settings_.form.size());
    for (const Point& point : settings_.form) {
        *x++ = point.x;
        *y++ = point.y;
    }
}

void CassetteHost::hgaCassetteOffset(double x, double y) {
    requireWithin(-1, x, 1);
    requireWithin(-1, y, 1);
    settings_.offset = {x, y};
}

void CassetteHost::hgaCassetteOffset_Q(double* x, double* y) const {
    *x = settings_.offset.x;
    *y = settings_.offset.y;
}

} // namespace spinstand::driver
