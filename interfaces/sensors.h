// The plug-in interfaces for a spinstand's sensors and its spare TTL lines.
#pragma once

#include "interfaces/types.h"

#include <cstdint>

namespace interfaces {

// clang-format off

/// The face of the mounted head.
#define K7300_FACE_SENSE_METHODS(METHOD) \
    METHOD(SenseFace, (SsHeadFaceType*, face))
K7300_INTERFACE(IFaceSense, "{C09F69B8-B1AF-42B7-BD80-ED9B5AA323EA}", K7300_FACE_SENSE_METHODS);

/// Active while an emergency or another condition holds the spinstand.
#define K7300_INTERLOCK_METHODS(METHOD) \
    METHOD(GetInterlock, (bool*, active))
K7300_INTERFACE(IInterlock, "{1C54F307-E7CD-43D6-BB7B-B2C2992D7C4E}", K7300_INTERLOCK_METHODS);

/// The channels are the spinstand's own.
#define K7300_EXT_IO_METHODS(METHOD) \
    METHOD(GetTtlOutput, (std::int32_t, channel), (SsTtlLevel*, level)) \
    METHOD(SetTtlOutput, (std::int32_t, channel), (SsTtlLevel, level)) \
    METHOD(GetTtlInput, (std::int32_t, channel), (SsTtlLevel*, level))
K7300_INTERFACE(IExtIO, "{6247B086-8841-4E8C-9E7C-254DEAEE99BD}", K7300_EXT_IO_METHODS);

// clang-format on

} // namespace interfaces
