// The plug-in interfaces of the spindle and what belongs to it: motor, shroud, index and disk clamp.
#pragma once

#include "interfaces/types.h"

#include <cstdint>

namespace interfaces {

// clang-format off

/// Speeds and accelerations are those of ISpinstand and ISpindleAccel. The direction is set while the motor stands.
#define K7300_SPINDLE_METHODS(METHOD) \
    METHOD(GetSpeedRange, (std::int32_t*, minRpm), (std::int32_t*, maxRpm)) \
    METHOD(GetAccelRange, (std::int32_t*, minimum), (std::int32_t*, maximum)) \
    METHOD(GetMotorState, (bool*, on)) \
    METHOD(SetMotorState, (bool, on)) \
    METHOD(GetDirection, (SsSpindleDirection*, direction)) \
    METHOD(SetDirection, (SsSpindleDirection, direction)) \
    METHOD(GetSpeed, (std::int32_t*, rpm)) \
    METHOD(SetSpeed, (std::int32_t, rpm)) \
    METHOD(GetAccel, (std::int32_t*, acceleration)) \
    METHOD(SetAccel, (std::int32_t, acceleration))
K7300_INTERFACE(ISpindle, "{853DA840-0FF3-4283-8ACB-06E3E0B6A37A}", K7300_SPINDLE_METHODS);

/// Rpm per second.
#define K7300_SPINDLE_ACCEL_METHODS(METHOD) \
    METHOD(GetSpindleAccelRange, (std::int32_t*, minimum), (std::int32_t*, maximum)) \
    METHOD(GetSpindleAccel, (std::int32_t*, acceleration)) \
    METHOD(SetSpindleAccel, (std::int32_t, acceleration))
K7300_INTERFACE(ISpindleAccel, "{F7B45EBF-BE0D-4219-944D-50180290A52E}", K7300_SPINDLE_ACCEL_METHODS);

/// The cover round the disk.
#define K7300_SPINDLE_SHROUD_METHODS(METHOD) \
    METHOD(GetSpindleShroud, (bool*, closed))
K7300_INTERFACE(ISpindleShroud, "{680D9F93-A620-4AA0-B02F-5D7DC10E63A8}", K7300_SPINDLE_SHROUD_METHODS);

/// The active edge of the index signal.
#define K7300_SPINDLE_INDEX_METHODS(METHOD) \
    METHOD(GetIndexEdge, (bool*, rising))
K7300_INTERFACE(ISpindleIndex, "{5F7E0EF6-867A-48C0-9444-F0CAA63919DD}", K7300_SPINDLE_INDEX_METHODS);

/// What holds the disk on the spindle.
#define K7300_CLAMP_METHODS(METHOD) \
    METHOD(GetDiskClamp, (bool*, on)) \
    METHOD(SetDiskClamp, (bool, on))
K7300_INTERFACE(IClamp, "{BE209F41-5ED8-4454-9D76-08290E70B689}", K7300_CLAMP_METHODS);

/// How late the index signal comes with the head where it is.
#define K7300_DAT_EXT_METHODS(METHOD) \
    METHOD(GetIndexDelay, (double*, seconds))
K7300_INTERFACE(IDatExt, "{A4DA637D-2033-4660-AC3E-A7BF60483020}", K7300_DAT_EXT_METHODS);

// clang-format on

} // namespace interfaces
