// The limits of a field in a register of the read channel chip, the same for a single access and in user sequences.
#pragma once

#include "core/sequence/primitive/register_element.h"

namespace core {

inline constexpr CBertRegParam kLargestRegisterField{.address = 0x3FFFF, .highBit = 15, .lowBit = 15, .value = 0xFFFF};

} // namespace core
