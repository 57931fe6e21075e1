// The records, enumerations and results that the spinstand plug-in interfaces share. Lengths are metres, skew angles
// degrees, spindle speeds rpm. After a failure the outputs of a method mean nothing.
#pragma once

#include "platform/component/interface.h"

#include <cstddef>
#include <cstdint>

namespace interfaces {

using namespace platform::component;

struct SsRadiusSkew {
    double Radius;
    double Skew;
};

struct SsDataArea {
    double InnerRadius;
    std::int32_t MaxTrack;
    double Pitch;
};

/// In the order of the arguments of tkr7840_hgaDimension.
struct SsHgaDimension {
    double Dimension1;
    double Dimension2;
    double Dimension3;
    double Dimension4;
    double Dimension5;
};

static_assert(sizeof(SsRadiusSkew) == 16 && sizeof(SsHgaDimension) == 40);
static_assert(sizeof(SsDataArea) == 24 && offsetof(SsDataArea, Pitch) == 16);

enum SsHeadFaceType : std::int32_t { SSHEADFACE_UPFACE = 0, SSHEADFACE_DOWNFACE = 1 };
/// What the spindle does while the head is at home: stands, stands with the disk clamped, or turns.
enum SsSpindleMode : std::int32_t { SSSPINDLE_STOP = 1, SSSPINDLE_STANDBY = 2, SSSPINDLE_RUN = 4 };
enum SsLoadConfigType : std::int32_t { SSLOADCONF_LOAD = 1, SSLOADCONF_UNLOAD = 2 };
enum SsEventType : std::int32_t { SSEVENT_UNLOAD = 257, SSEVENT_LOAD = 258 };
enum SsTtlLevel : std::int32_t { SSTTL_LOW = 0, SSTTL_HIGH = 1 };
/// 0 and 1, the two directions of rotation.
enum SsSpindleDirection : std::int32_t {};
enum SsStageMode : std::int32_t { SSSTAGE_BOTH = 0, SSSTAGE_X = 1, SSSTAGE_Y = 2 };

/// A state is also in every state whose bits it has: see isState().
using SsDriveState = std::int32_t;
inline constexpr SsDriveState SSDRIVE_CLOSED = 0x1000;
inline constexpr SsDriveState SSDRIVE_OPEN = 0x2000;
inline constexpr SsDriveState SSDRIVE_UNKNOWN = 0x2100; // opened, not yet initialised
inline constexpr SsDriveState SSDRIVE_INITIALIZED = 0x2200;
inline constexpr SsDriveState SSDRIVE_ATHOMEPOS = 0x2210; // with the SsSpindleMode in the low bits:
inline constexpr SsDriveState SSDRIVE_SSSTOP = 0x2211;
inline constexpr SsDriveState SSDRIVE_SSSTANDBY = 0x2212;
inline constexpr SsDriveState SSDRIVE_SSRUN = 0x2214;
inline constexpr SsDriveState SSDRIVE_HEADONDISK = 0x2220;
inline constexpr SsDriveState SSDRIVE_OTHER = 0x2240; // neither parked nor loaded, or switched by hand

constexpr bool isState(SsDriveState state, SsDriveState mask) { return (state & mask) == mask; }

/// As the speed of a load or an unload: that of the spindle's target.
inline constexpr std::int32_t kAtTargetRpm = -1;

inline constexpr HRESULT kNotOpened = platform::status(0x80040403);
inline constexpr HRESULT kNotInitialized = platform::status(0x80040404);
inline constexpr HRESULT kWrongState = platform::status(0x80040405);
/// A setter took its arguments, but has no use for some of them.
inline constexpr HRESULT kArgumentIgnored = platform::status(0x80048401);

/// What a method answers that needs a state in which the spinstand is not.
constexpr HRESULT resultWithout(SsDriveState needed) {
    return needed == SSDRIVE_OPEN ? kNotOpened : needed == SSDRIVE_INITIALIZED ? kNotInitialized : kWrongState;
}

} // namespace interfaces
