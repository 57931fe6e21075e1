// The values with which the drive loads, unloads and parks the head. They last from Open to Close; a Reset keeps them.
#pragma once

#include "spinstand/component/vaq.h"

#include <cstdint>
#include <functional>

namespace spinstand::component {

/// Where the head is lowered or lifted, and how fast the disk turns then: 0 for not at all, or kAtTargetRpm.
struct LoadConfig {
    SsRadiusSkew position = {0.03, 0};
    std::int32_t rpm = 3000;
};

class CDriveSettings {
public:
    explicit CDriveSettings(CVaq& vaq) : vaq_(vaq) {}

    /// Those of the mounted disk's size, the driver's data area among them.
    void ApplyDefaults();
    /// The driver's reset leaves one that suits no disk.
    void ApplyDefaultDataArea();

    LoadConfig& config(SsLoadConfigType type);
    std::int32_t effectiveRpm(const LoadConfig& config) const {
        return config.rpm == kAtTargetRpm ? targetRpm_ : config.rpm;
    }

    std::int32_t GetTargetRpm() const { return targetRpm_; }
    /// A turning spindle follows at once. `whenLost` runs if it then takes neither this speed nor the former.
    void SetTargetRpm(std::int32_t rpm, const std::function<void()>& whenLost);
    double GetRampLoadSpeed() const { return rampLoadSpeed_; }
    void SetRampLoadSpeed(double speed);

    LoadConfig load;
    LoadConfig unload;
    SsSpindleMode modeAtHome = SSSPINDLE_STOP;

private:
    CVaq& vaq_;
    std::int32_t targetRpm_ = 3000;
    double rampLoadSpeed_ = 0.04; // m/s
};

} // namespace spinstand::component
