// The device and the interfaces of its component say the same things in different ways, and clients rely on each:
//
//                     device            plug-in interfaces   service interface
//     head loader     true is up        true is lowered      true is up
//     stopper         true is down      -                    true is up
//     head face       true is down      1 is down            1 is down, any other number up
//     stage position  StagePosition     a radius             StagePositionType, see below
#pragma once

#include "interfaces/micro_service.h"
#include "spinstand/micro/usb_port.h"

namespace spinstand::micro {

/// A truth value of an interface that is a flag of the device.
struct Switch {
    Flag command, query;
    bool isInverted;

    void set(CK7849UsbPort& port, bool on) const { port.set(command, on != isInverted); }
    bool get(CK7849UsbPort& port) const { return port.is(query) != isInverted; }
};

inline constexpr Switch kHeadLowered = {command::kLoaderUp, command::kLoaderUpQ, true};
inline constexpr Switch kHeadUp = {command::kLoaderUp, command::kLoaderUpQ, false};
inline constexpr Switch kStopperUp = {command::kStopperDown, command::kStopperDownQ, true};
inline constexpr Switch kLockedDown = {command::kLockdown, command::kLockdownQ, false};

inline constexpr struct PositionCodes {
    interfaces::StagePositionType service;
    StagePosition device;
} kPositionCodes[] = {{interfaces::STAGEPOS_HOME, kHome},
                      {interfaces::STAGEPOS_OUTER, kOuter},
                      {interfaces::STAGEPOS_INNER, kInner},
                      {interfaces::STAGEPOS_LOAD, kLoad}};

inline interfaces::SsHeadFaceType faceOf(bool isDown) {
    return isDown ? interfaces::SSHEADFACE_DOWNFACE : interfaces::SSHEADFACE_UPFACE;
}

} // namespace spinstand::micro
