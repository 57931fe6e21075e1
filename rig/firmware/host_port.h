// The side of a module's processor that only firmware updates see: the register that holds it in reset, the window on
// its flash, and the loader that it runs to store firmware. There is one for each family of processors; the module
// hands it the accesses to its windows, with its lock held.
#pragma once

#include "rig/firmware/jedec_flash.h"

#include <cstdint>
#include <memory>
#include <span>

namespace rig {

/// In A16 space. What is written switches the module's mode; what is read is a status.
inline constexpr std::uint32_t kModeRegister = 4;
inline constexpr std::uint16_t kReadyAndPassed = 0x000C;

class HostPort {
public:
    struct Window {
        ViUInt16 space;
        std::uint32_t first;
        std::uint32_t size; // bytes
    };

    virtual ~HostPort() = default;
    virtual std::span<const Window> windows() const = 0;
    virtual std::uint16_t read(ViUInt16 space, std::uint32_t offset) = 0;
    virtual void write(ViUInt16 space, std::uint32_t offset, std::uint16_t value) = 0;
};

/// The 96k family's loader takes firmware word by word. Its steps are "loader start 0x000000" (Fault::timeOut: it does
/// not answer) and "loader word" with the byte address (refuse: error bit; timeOut: never ready again; else: stored
/// wrongly).
inline constexpr JedecFlash::Chip kChip96k = {.sectors = 8, .sectorSize = 0x10000};
std::unique_ptr<HostPort> makeHostPort96k(JedecFlash& flash, WorkStep step);

/// The 21k family's loader copies staging memory to a sector. Its steps are "loader erase" and "loader program" with
/// the address of the cell (refuse: nothing is done; timeOut: busy until reset; else: only half of it is programmed).
inline constexpr JedecFlash::Chip kChip21k = {.sectors = 16, .sectorSize = 0x8000, .bytesPerCell = 2};
std::unique_ptr<HostPort> makeHostPort21k(JedecFlash& flash, WorkStep step);

} // namespace rig
