// Turns the statuses of module drivers into statuses of the core. Each module class first applies its own table
// of driver codes and then this one.
#pragma once

#include "core/drivers/instruments.h"
#include "core/export.h"

#include <cstdint>

namespace core {

/// Standard codes pass unchanged, three common driver codes become core codes, and every other driver code is
/// marked with the module that it came from.
TKR7300CORE_API std::int32_t convDrvStatus(std::int32_t status, ModuleIndex module);

} // namespace core
