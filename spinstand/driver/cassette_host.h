// The cassette in use: finds and keeps the plug-in that serves it, and the settings that plug-ins ask for. Lengths are
// metres. A failure throws and, in a setting, changes nothing.
#pragma once

#include "spinstand/driver/cassette_plugin.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace spinstand::driver {

class CassetteHost {
public:
    /// The session that a plug-in calls back.
    std::uint32_t driverSession = 0;

    /// The open plug-in; throws kCassetteUndefined while no cassette is selected.
    const CassettePlugin& plugin() const;

    /// What a reset puts in place; the shroud stays as it was.
    void setDefaults() { settings_ = {}; }
    /// Throws the status of a plug-in that failed to close; it is gone nevertheless.
    void unloadCassettePlugin();

    // The interface's own functions.
    void hgaCassette(const char* name);
    void hgaCassette_Q(char* name) const { plugin().hgaCassette_Q(name); }
    void inhibitMargin(double margin);
    void inhibitMargin_Q(double* margin) const { *margin = settings_.inhibitMargin; }
    void shroudForm(double first, double second);
    void shroudForm_Q(double* first, double* second) const;
    void checkShroudForm(std::int16_t on) { checkShroudForm_ = on; }
    void checkShroudForm_Q(std::int16_t* on) const { *on = checkShroudForm_; }
    void hgaCassetteForm(std::int16_t count, const double* x, const double* y);
    void hgaCassetteForm_Q(std::int16_t* count, double* x, double* y) const;
    void hgaCassetteOffset(double x, double y);
    void hgaCassetteOffset_Q(double* x, double* y) const;

private:
    /// The outline and offset describe a cassette that no definition file knows.
    struct Settings {
        double inhibitMargin = 0.001;
        Point offset{1, 1};
        std::vector<Point> form{{1, 1}, {1, 0}};
    };

    platform::Status loadCassettePlugin(const char* cassette, const std::filesystem::path& directory,
                                        const std::string& file);

    std::optional<CassettePlugin> plugin_;
    Settings settings_;
    Point shroudForm_{0.06833, 0.00635};
    std::int16_t checkShroudForm_ = 1;
};

} // namespace spinstand::driver
