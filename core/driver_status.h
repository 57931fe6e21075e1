// Turns the statuses of module drivers into statuses of the core. Each module class first applies its own table
// of driver codes and then this one.
#pragma once

#include "core/export.h"
#include "core/instruments.h"

#include <cstdint>

/// Standard codes pass unchanged, three common driver codes become core codes, and every other driver code is
/// marked with the module that it came from.
TKR7300CORE_API std::int32_t convDrvStatus(std::int32_t status, ModuleIndex module);
