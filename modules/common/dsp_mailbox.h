// How a driver and the processor (DSP) of its module exchange commands: the whole contract, shared with the modules
// of the simulated rig.
//
// The processor's memory appears in the module's A32 space, word by word. A command is one block of 32-bit words:
// number, state, return code and parameter count, directly followed by the parameters, which fill the parameter area.
// Writing kStart lets the processor take it. It consumes the parameters before it writes results to the same area;
// then the header holds the state kDone, the return code and the number of results. So a command takes three
// accesses, whatever its size, and one more when the answer is long.
//
// When a measurement ends, the module raises the VXI signal kMeasurementEnded.
#pragma once

#include <cstdint>

namespace modules {

namespace dsp_mailbox {

// Memory, in word addresses of the processor.
inline constexpr std::uint32_t kMemory = 0x400000;
inline constexpr std::uint32_t kMemoryWords = 0x40000;
inline constexpr std::uint32_t kParameters = 0x43CE00;
inline constexpr std::uint32_t kParameterWords = 0x3000;
inline constexpr std::uint32_t kFirmwareText = 0x43FE00; // one character a word, terminated
inline constexpr std::uint32_t kFirmwareWords = 64;

/// Where a word stands in A32 space, in bytes.
constexpr std::uint64_t busOffset(std::uint32_t address) { return std::uint64_t{4} * address; }

/// The words directly before the parameter area.
enum Header : std::uint32_t { kCommand, kState, kReturnCode, kCount, kHeaderWords };
inline constexpr std::uint32_t kHeader = kParameters - kHeaderWords;
enum State : std::uint32_t { kDone = 0, kSent = 1 };

// Registers in A16 space, offsets in bytes, 16 bits each.
inline constexpr std::uint16_t kControl = 0x10;
enum ControlBits : std::uint16_t { kStart = 1, kAbort = 2, kReset = 4 };     // written
enum StatusBits : std::uint16_t { kBusy = 1, kMeasuring = 2, kBooting = 4 }; // read
inline constexpr std::uint16_t kLights = 0x12;                               // pattern of the status lights, 0 to 3

/// High byte of the signal's status word; the low one is the module's logical address.
inline constexpr std::uint16_t kMeasurementEnded = 0x0100;

} // namespace dsp_mailbox

} // namespace modules
