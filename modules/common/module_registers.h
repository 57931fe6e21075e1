// The registers in A16 space by which every module says what it is, shared with the modules of the simulated rig.
#pragma once

#include <cstdint>

namespace module_registers {

// Offsets in bytes; registers of 16 bits.
inline constexpr std::uint16_t kRevision = 14;        // bits 8 to 11: 0 for A, 1 for B ...; low byte: board step
inline constexpr std::uint16_t kSerial = 0x28;        // two characters a register, the first one in the high byte
inline constexpr std::uint16_t kSerialRegisters = 12; // filled up with zeros

} // namespace module_registers
