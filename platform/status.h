// 32-bit status numbers, as every interface of the system returns them: 0 is success, errors have
// the top bit set and are therefore negative, warnings are positive.
#pragma once

#include <cstdint>

namespace platform {

using Status = std::int32_t;

/// Writes a status constant the way tables print it: `status(0x80001003)`.
constexpr Status status(std::uint32_t code) { return static_cast<Status>(code); }

} // namespace platform
