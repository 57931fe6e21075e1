// The drive on the route through a driver component. The component knows the state of head and spindle; the drive
// checks ranges and keeps where the head goes after a load. Without a driver it takes everything and gives standard
// answers. Settings and moves are in component_drive.cpp, all that starts, loads or stops in
// component_drive_sequences.cpp.
#pragma once

#include "core/spinstand/component/driver_calls.h"
#include "core/spinstand/drive.h"
#include "platform/range.h"

#include <atomic>
#include <cstdint>

namespace core {

using platform::Range;
using platform::WholeRange;

class CVspv2Drv final : public Ik7300Drv {
public:
#define OPERATIONS "core/spinstand/drive.def"
#include "core/spinstand/operations.inc"

private:
    using SsRadiusSkew = interfaces::SsRadiusSkew;
    static constexpr ErrorSource kSource{"..\\CVspv2Drv"};

    static constexpr Range kSkews = {-60, 30};

    /// Where, and at which spindle speed, the head meets or leaves the disk.
    struct Landing {
        SsRadiusSkew position{};
        std::int32_t rpm = interfaces::kAtTargetRpm;
    };
    struct Landings {
        Landing load, unload;
    };

    static void put(SsRadiusSkew position, double* radius, double* skew) {
        *radius = position.Radius;
        *skew = position.Skew;
    }

    DriverCalls driver() const;
    /// For an operation that a component can't do: it fails when there is one.
    void refuse(std::int32_t status, const char* description = "") const;
    /// Checks the result of a call that needs the head on the disk.
    void checkOnDisk(interfaces::HRESULT result) const;
    Range radiusLimits() const;
    WholeRange tracks() const;

    Landings readLandings() const;
    /// A driver's word that it ignores a part is the result, and no failure.
    interfaces::HRESULT writeLanding(interfaces::SsLoadConfigType type, const Landing& landing) const;
    std::int32_t applyLoadConfig(const Landings& landings) const;

    void resume(bool wasOff);
    void driveOn();
    void driveOff();
    void keepSpeedOrSwitchOff();
    void unload(interfaces::SsSpindleMode modeAtHome);
    void loadSequence();
    void unloadSequence();
    void moveAfterLoad();
    template <typename Steps>
    void driveOffOnFailure(Steps steps);
    void spindleMode(MotorState mode, bool forced);

    CDriveManager* driveManager_ = nullptr;
    bool loadConfigRpmHonoured_ = true;
    std::int16_t loadTypeId_ = kNormalLoad;
    SsRadiusSkew afterLoadPosition_{}, rampLoadPosition_{};
    std::int32_t afterLoadTrack_ = 0;
    bool afterLoadByTrack_ = false;

    // chkDrvStat() uses these without the core's lock.
    std::atomic<bool> interlockSupported_ = false;
    std::atomic<bool> interlockLatched_ = false;
    std::atomic<bool> offByFault_ = false; // until the next start, whatever the spindle does
    std::atomic<bool> positionedByTrack_ = false;
};

} // namespace core
