// The plug-in interfaces that move the head over the disk: the stage, the fine positioner, and the actuator that the
// spinstand imitates. The core needs one of the two fine positioners of every spinstand.
#pragma once

#include "interfaces/types.h"

#include <cstdint>
#include <vector>

namespace interfaces {

// clang-format off

/// Needs the head on the disk.
#define K7300_POSITION_METHODS(METHOD) \
    METHOD(SeekPosition, (const SsRadiusSkew*, position))
K7300_INTERFACE(IPosition, "{463FDC52-FCE8-4245-AC5F-6A6B967527C0}", K7300_POSITION_METHODS);

/// The arrays of one call are equally long: pairs of voltage and position, and a row for each control band. The
/// coefficient leads from the positioner's travel to the head's radial one, here and now; its sign is the polarity.
#define K7300_FINE_POS_PIEZO_METHODS(METHOD) \
    METHOD(GetCalibrationData, (std::vector<double>*, voltages), (std::vector<double>*, positions)) \
    METHOD(GetControlData, (std::vector<double>*, lth), (std::vector<double>*, ta), (std::vector<double>*, ks), \
           (std::vector<double>*, lstep), (std::vector<double>*, tstep)) \
    METHOD(GetResolutionCoef, (double*, coefficient))
K7300_INTERFACE(IFinePosPiezo, "{767B02A0-779C-49DB-A4B5-C559C7FF50CE}", K7300_FINE_POS_PIEZO_METHODS);

/// The same coefficient for a digital fine positioner.
#define K7300_FINE_POS_DIGITAL16_METHODS(METHOD) \
    METHOD(GetResolutionCoef, (double*, coefficient))
K7300_INTERFACE(IFinePosDigital16, "{AFEB3CBB-3501-4AE0-BDBD-2750A0C8C4E1}", K7300_FINE_POS_DIGITAL16_METHODS);

/// Metres per second.
#define K7300_STAGE_SPEED_METHODS(METHOD) \
    METHOD(GetStageSpeedRange, (double*, minimum), (double*, maximum)) \
    METHOD(GetStageSpeed, (double*, speed)) \
    METHOD(SetStageSpeed, (double, speed))
K7300_INTERFACE(IStageSpeed, "{1E148C79-A3FF-48E9-9F62-E733AB61D83D}", K7300_STAGE_SPEED_METHODS);

/// The actuator, by its two lengths or by two points of its arc.
#define K7300_DRIVE_CONFIG_METHODS(METHOD) \
    METHOD(GetDrivePivot, (double*, pivotToCenter), (double*, pivotToGap)) \
    METHOD(SetDrivePivot, (double, pivotToCenter), (double, pivotToGap)) \
    METHOD(GetDriveRadiusSkew, (SsRadiusSkew*, first), (SsRadiusSkew*, second)) \
    METHOD(SetDriveRadiusSkew, (const SsRadiusSkew*, first), (const SsRadiusSkew*, second))
K7300_INTERFACE(IDriveConfig, "{5A774A6C-444D-4720-921C-1D3E303FDC9F}", K7300_DRIVE_CONFIG_METHODS);

/// Whether positions beyond the disk are refused.
#define K7300_DISK_SIZE_RESTRICTION_METHODS(METHOD) \
    METHOD(GetDiskSizeRestriction, (bool*, on)) \
    METHOD(SetDiskSizeRestriction, (bool, on))
K7300_INTERFACE(IDiskSizeRestriction, "{C4967E7C-427A-4A09-A1CB-67223BE8619A}", K7300_DISK_SIZE_RESTRICTION_METHODS);

/// Wait returns when the last motion has settled. Kind 1 is a head load, 2 a move of the stage.
#define K7300_ADDITIONAL_WAITING_METHODS(METHOD) \
    METHOD(Wait) \
    METHOD(GetSettlingTime, (std::int32_t, kind), (double*, seconds)) \
    METHOD(SetSettlingTime, (std::int32_t, kind), (double, seconds))
K7300_INTERFACE(IAdditionalWaiting, "{2507B4EF-306F-4B32-A789-C3D90FE621BB}", K7300_ADDITIONAL_WAITING_METHODS);

/// A stage in encoder counts. No spinstand of ours offers it, and the core does not ask for it.
#define K7300_XY_STAGE_METHODS(METHOD) \
    METHOD(MoveXY, (std::int32_t, x), (std::int32_t, y), (SsStageMode, mode)) \
    METHOD(HomeXY) \
    METHOD(GetXYPosition, (std::int32_t*, x), (std::int32_t*, y)) \
    METHOD(GetXYSpeedRange, (double*, minimum), (double*, maximum)) \
    METHOD(GetXYSpeed, (double*, speed)) \
    METHOD(SetXYSpeed, (double, speed))
K7300_INTERFACE(IXYStage, "{8E1734B5-14BB-43EB-A244-0CB3757DBFF0}", K7300_XY_STAGE_METHODS);

/// Likewise, for a stage that can be locked.
#define K7300_LOCKDOWN_XY_STAGE_METHODS(METHOD) \
    METHOD(MoveAndLockdown, (std::int32_t, x), (std::int32_t, y), (SsStageMode, mode), (bool, lock)) \
    METHOD(GetLockdown, (bool*, locked)) \
    METHOD(SetLockdown, (bool, lock))
K7300_INTERFACE(ILockdownXYStage, "{DE0D9C0D-A5C2-42E2-A3D1-346AE4EB488A}", K7300_LOCKDOWN_XY_STAGE_METHODS);

// clang-format on

} // namespace interfaces
