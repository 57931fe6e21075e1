// The way back into the spinstand driver: a cassette plug-in asks it for the disk, the margins and the head's
// dimensions, and lets it move the stage. The driver library is in the process already, since it loaded the
// plug-in; loading it again reaches its live sessions.
#pragma once

#include "platform/library.h"
#include "spinstand/cassette/geometry.h"
#include "spinstand/cassette/plugin.h"
#include "spinstand/statuses.h"
#include "tkr7840.h"

namespace cassette {

/// Throws the status when it reports a failure; a warning passes.
inline void check(platform::Status status) {
    if (status < 0) throw spinstand::Failure{status};
}

class DriverCallbacks {
public:
    explicit DriverCallbacks(std::uint32_t session) : session_(session), library_(load()) {
#define BIND(name) name##_ = bind<decltype(&tkr7840_hcm_##name)>("tkr7840_hcm_" #name)
        BIND(diskParam_Q);
        BIND(margin_Q);
        BIND(HGAInfo_Q);
        BIND(moveHead);
        BIND(shroudForm_Q);
        BIND(checkShroudForm_Q);
        BIND(hgaCassetteForm_Q);
        BIND(hgaCassetteOffset_Q);
#undef BIND
    }

    void disk(double& diskDiameter, double& hubDiameter) const {
        check(diskParam_Q_(session_, &diskDiameter, &hubDiameter));
    }
    void margin(double& margin) const { check(margin_Q_(session_, &margin)); }
    void headDimensions(double (&dimensions)[5]) const {
        double* d = dimensions;
        check(HGAInfo_Q_(session_, d, d + 1, d + 2, d + 3, d + 4));
    }
    void shroud(double& first, double& second) const { check(shroudForm_Q_(session_, &first, &second)); }
    bool checksShroud() const {
        std::int16_t on = 0;
        check(checkShroudForm_Q_(session_, &on));
        return on != 0;
    }
    /// The outline and the offset that the user has given to the driver.
    std::vector<Point> userOutline() const {
        std::int16_t count = 0;
        double x[kMostOutlinePoints], y[kMostOutlinePoints];
        check(hgaCassetteForm_Q_(session_, &count, x, y));
        if (count < 0 || static_cast<std::size_t>(count) > kMostOutlinePoints)
            throw spinstand::Failure{kInvalidParameter};
        std::vector<Point> outline;
        for (std::int16_t i = 0; i < count; ++i)
            outline.push_back({x[i], y[i]});
        return outline;
    }
    Point userOffset() const {
        Point offset;
        check(hgaCassetteOffset_Q_(session_, &offset.x, &offset.y));
        return offset;
    }
    void moveHead(double x, double y, std::int32_t mode) const { check(moveHead_(session_, x, y, mode)); }

private:
    static std::shared_ptr<platform::Library> load() {
        try {
            return platform::Library::load("tkr7840_32.dll");
        } catch (const platform::LibraryError&) {
            throw spinstand::Failure{kLibraryMissing};
        }
    }

    template <typename Function>
    Function bind(const char* name) const {
        auto function = library_->function<Function>(name);
        if (!function) throw spinstand::Failure{kLibraryMissing};
        return function;
    }

    std::uint32_t session_;
    std::shared_ptr<platform::Library> library_;
    decltype(&tkr7840_hcm_diskParam_Q) diskParam_Q_;
    decltype(&tkr7840_hcm_margin_Q) margin_Q_;
    decltype(&tkr7840_hcm_HGAInfo_Q) HGAInfo_Q_;
    decltype(&tkr7840_hcm_moveHead) moveHead_;
    decltype(&tkr7840_hcm_shroudForm_Q) shroudForm_Q_;
    decltype(&tkr7840_hcm_checkShroudForm_Q) checkShroudForm_Q_;
    decltype(&tkr7840_hcm_hgaCassetteForm_Q) hgaCassetteForm_Q_;
    decltype(&tkr7840_hcm_hgaCassetteOffset_Q) hgaCassetteOffset_Q_;
};

} // namespace cassette
