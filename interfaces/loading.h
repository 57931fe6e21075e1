// The plug-in interfaces for bringing the head onto the disk and off it: where, how fast, and the loader by hand.
#pragma once

#include "interfaces/types.h"

#include <cstdint>

namespace interfaces {

// clang-format off

/// Where and at which spindle speed the head is loaded or unloaded; the speed may be kAtTargetRpm.
#define K7300_LOAD_CONFIG_METHODS(METHOD) \
    METHOD(GetLoadConfig, (SsLoadConfigType, type), (SsRadiusSkew*, position), (std::int32_t*, rpm)) \
    METHOD(SetLoadConfig, (SsLoadConfigType, type), (const SsRadiusSkew*, position), (std::int32_t, rpm))
K7300_INTERFACE(ILoadConfig, "{CECB1F49-A4A2-4EEF-BD39-8BC4327131B8}", K7300_LOAD_CONFIG_METHODS);

/// The speed of the stage while the head slides between ramp and disk.
#define K7300_RAMPLOAD_CONFIG_METHODS(METHOD) \
    METHOD(GetRampLoadSpeed, (double*, speed)) \
    METHOD(SetRampLoadSpeed, (double, speed))
K7300_INTERFACE(IRamploadConfig, "{7D9C5BF2-95A5-406E-BDA0-C5544B4BFFB0}", K7300_RAMPLOAD_CONFIG_METHODS);

/// The loader alone, without a sequence: the state may become SSDRIVE_OTHER.
#define K7300_HEAD_LOADER_METHODS(METHOD) \
    METHOD(GetHeadLoader, (bool*, lowered)) \
    METHOD(SetHeadLoader, (bool, lowered))
K7300_INTERFACE(IHeadLoader, "{7777B492-B8F0-4225-8E98-C34858E4D7ED}", K7300_HEAD_LOADER_METHODS);

/// A ramp with two positions; true is the one that the core calls 1.
#define K7300_RAMP_METHODS(METHOD) \
    METHOD(GetRampPosition, (bool*, position)) \
    METHOD(SetRampPosition, (bool, position))
K7300_INTERFACE(IRamp, "{2FD5C2BD-D900-4CFC-A4AB-5D1792E649C5}", K7300_RAMP_METHODS);

// clang-format on

} // namespace interfaces
