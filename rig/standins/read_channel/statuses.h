// The statuses that only the driver of the older read channel has.
#pragma once

#include "rig/standins/driver.h"

namespace rig::standins::read_channel {

constexpr Status kNoData = status(0xBFFC0D40);
constexpr Status kOverflow = status(0xBFFC0D41);
constexpr Status kNoPatternPlace = status(0xBFFC0D42);
constexpr Status kWrongPattern = status(0xBFFC0D44);
constexpr Status kInvalidSetup = status(0xBFFC0D4B);

} // namespace rig::standins::read_channel
