// The drive under test as test programs see it: a head over a spinning disk, with its geometry and its ways to load.
// The test system is a bridge to the drive of its spinstand's route. The operations stand in drive.def.
#pragma once

#include "core/export.h"

#include <cstdint>
#include <memory>

namespace platform::component {
class IUnknown;
}

namespace core {

class CDriveManager;
class CSsProgId;
class CSysModule;

/// The load types that every route knows.
inline constexpr std::int16_t kNormalLoad = 0, kRampLoad = 1, kTiltLoad = 0x1010;

enum class MotorState : std::int16_t { start = 0, stopAndRelease = 1, stopClamped = 2 };

class TKR7300CORE_API Ik7300Drv {
    friend class Ck7300DrvBridge;

public:
    virtual ~Ik7300Drv() = default;

#define AS_INTERFACE
#define OPERATIONS "core/spinstand/drive.def"
#include "core/spinstand/operations.inc"
};

/// Owns the drive of one route and forwards every operation to it.
class TKR7300CORE_API Ck7300DrvBridge : public Ik7300Drv {
public:
    /// Comes before any other operation.
    void CreateDrv(const CSsProgId& route);

#define AS_BRIDGE
#define OPERATIONS "core/spinstand/drive.def"
#include "core/spinstand/operations.inc"

private:
    std::unique_ptr<Ik7300Drv> impl_;
};

} // namespace core
