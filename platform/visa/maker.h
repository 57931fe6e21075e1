// The numbers by which the maker's VXI modules and USB devices make themselves known, for those who look for a module
// and for those who play one.
#pragma once

#include <cstdint>

namespace platform::visa {

/// VXI manufacturer identifier, 12 bits.
inline constexpr std::uint16_t kMakerId = 0xC7A;

/// Model codes of the two slot-0 controllers: the first moves 32-bit words and whole blocks by itself, behind the
/// second every word takes two 16-bit accesses.
inline constexpr std::uint16_t kSlot0BlockController = 0x240;
inline constexpr std::uint16_t kSlot0WordController = 0x241;

inline constexpr std::uint16_t kUsbVendorId = 0xFC7A;

} // namespace platform::visa
