// The way back into the spinstand driver: a cassette plug-in asks it for the disk, the margins and the head's
// dimensions, and lets it move the stage. The driver library is in the process already, since it loaded the
// plug-in; loading it again reaches its live sessions.
#pragma once

#include "platform/imports.h"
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
    explicit DriverCallbacks(std::uint32_t session) : session_(session), driver_{{"tkr7840_32.dll", kLibraryMissing}} {}

    void disk(double& diskDiameter, double& hubDiameter) const {
        check(driver_.tkr7840_hcm_diskParam_Q(session_, &diskDiameter, &hubDiameter));
    }
    void margin(double& margin) const { check(driver_.tkr7840_hcm_margin_Q(session_, &margin)); }
    void headDimensions(double (&dimensions)[5]) const {
        double* d = dimensions;
        check(driver_.tkr7840_hcm_HGAInfo_Q(session_, d, d + 1, d + 2, d + 3, d + 4));
    }
    void shroud(double& first, double& second) const {
        check(driver_.tkr7840_hcm_shroudForm_Q(session_, &first, &second));
    }
    bool checksShroud() const {
        std::int16_t on = 0;
        check(driver_.tkr7840_hcm_checkShroudForm_Q(session_, &on));
        return on != 0;
    }
    /// The outline and the offset that the user has given to the driver.
    std::vector<Point> userOutline() const {
        std::int16_t count = 0;
        double x[kMostOutlinePoints], y[kMostOutlinePoints];
        check(driver_.tkr7840_hcm_hgaCassetteForm_Q(session_, &count, x, y));
        if (count < 0 || static_cast<std::size_t>(count) > kMostOutlinePoints)
            throw spinstand::Failure{kInvalidParameter};
        std::vector<Point> outline;
        for (std::int16_t i = 0; i < count; ++i)
            outline.push_back({x[i], y[i]});
        return outline;
    }
    Point userOffset() const {
        Point offset;
        check(driver_.tkr7840_hcm_hgaCassetteOffset_Q(session_, &offset.x, &offset.y));
        return offset;
    }
    void moveHead(double x, double y, std::int32_t mode) const {
        check(driver_.tkr7840_hcm_moveHead(session_, x, y, mode));
    }

private:
    struct Functions : platform::Imports {
        K7300_IMPORT(tkr7840_hcm_diskParam_Q);
        K7300_IMPORT(tkr7840_hcm_margin_Q);
        K7300_IMPORT(tkr7840_hcm_HGAInfo_Q);
        K7300_IMPORT(tkr7840_hcm_moveHead);
        K7300_IMPORT(tkr7840_hcm_shroudForm_Q);
        K7300_IMPORT(tkr7840_hcm_checkShroudForm_Q);
        K7300_IMPORT(tkr7840_hcm_hgaCassetteForm_Q);
        K7300_IMPORT(tkr7840_hcm_hgaCassetteOffset_Q);
    };

    const std::uint32_t session_;
    const Functions driver_;
};

} // namespace cassette
