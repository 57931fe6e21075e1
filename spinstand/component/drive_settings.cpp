#include "spinstand/component/drive_settings.h"

#include "platform/recovery.h"

#include <algorithm>
#include <limits>

namespace spinstand::component {

namespace {

constexpr char kFile[] = ".\\Controller";
constexpr std::int32_t kDefaultRpm = 5400;
constexpr double kDefaultPitch = 3e-6;

struct DiskDefaults {
    std::int32_t largestDiameterMm;
    double parkRadius;
    double innerRadius;
    std::int32_t maxTrack;

    SsDataArea dataArea() const { return {innerRadius, maxTrack, kDefaultPitch}; }
};
constexpr DiskDefaults kDisks[] = {
    {49, 0.0135, 0.0145, 2500},
    {66, 0.0175, 0.0185, 4000},
    {96, 0.02, 0.0215, 8000},
    {std::numeric_limits<std::int32_t>::max(), 0.0275, 0.029, 11000},
};

const DiskDefaults& mountedDisk(CVaq& vaq) {
    const auto diameterMm = static_cast<std::int32_t>(vaq.diskRadii().max * 2000);
    return *std::ranges::lower_bound(kDisks, diameterMm, {}, &DiskDefaults::largestDiameterMm);
}

} // namespace

void CDriveSettings::ApplyDefaults() {
    const DiskDefaults& disk = mountedDisk(vaq_);
    load = unload = {.position = {disk.parkRadius, 0}, .rpm = kAtTargetRpm};
    targetRpm_ = kDefaultRpm;
    vaq_.dataArea(disk.dataArea());
}

void CDriveSettings::ApplyDefaultDataArea() { vaq_.dataArea(mountedDisk(vaq_).dataArea()); }

LoadConfig& CDriveSettings::config(SsLoadConfigType type) {
    if (type != SSLOADCONF_LOAD && type != SSLOADCONF_UNLOAD) throw platform::Failure{E_INVALIDARG};
    return type == SSLOADCONF_LOAD ? load : unload;
}

void CDriveSettings::SetTargetRpm(std::int32_t rpm, const std::function<void()>& whenLost) {
    if (!vaq_.wholeRange(tkr7840_RPMRange_Q).holds(rpm)) throw CSsErrorInfo(E_INVALIDARG, kFile);
    const auto keepFormer = [&] { vaq_.call(tkr7840_RPM, targetRpm_); };
    if (vaq_.ask(tkr7840_spindleMotor_Q))
        platform::undoingOnFailure([&] { vaq_.call(tkr7840_RPM, rpm); },
                                   [&] { platform::undoingOnFailure(keepFormer, whenLost); });
    targetRpm_ = rpm;
}

void CDriveSettings::SetRampLoadSpeed(double speed) {
    Range range;
    vaq_.call(tkr7840_stageVelocityRange_Q, &range.min, &range.max);
    if (!range.holds(speed)) throw CSsErrorInfo(E_INVALIDARG, kFile);
    rampLoadSpeed_ = speed;
}

} // namespace spinstand::component
