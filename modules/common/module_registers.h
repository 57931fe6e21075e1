// The registers in A16 space by which every module says what it is, shared with the modules of the simulated rig.
#pragma once

#include <cstdint>

namespace modules {

namespace module_registers {

// Offsets in bytes; registers of 16 bits. They stay clear of those by which firmware is loaded into a module.
inline constexpr std::uint16_t kRevision = 14; // bits 8 to 11: 0 for A, 1 for B ...; low byte: board step
// The serial number, two characters at a time, the first one in the high byte and zeros behind the last one: the pair
// whose number stands in the index register shows in the other.
inline constexpr std::uint16_t kSerialIndex = 0x14;
inline constexpr std::uint16_t kSerialText = 0x16;
inline constexpr std::uint16_t kSerialPairs = 12;

} // namespace module_registers

} // namespace modules
