// A module's flash chip as the host reaches it: where its cells stand on the bus, and its commands to erase a sector
// and to program a cell. A cell has 8 or 16 bits and takes four bytes of the bus.
#pragma once

#include "tools/firmware/bus/vxi_session.h"

#include <cstdint>
#include <optional>

namespace firmware {

// Modes of the module.
inline constexpr std::uint16_t kFlashShown = 0xFFEC;
inline constexpr std::uint16_t kRegistersShown = 0xFFAC;

struct FlashMap {
    std::uint16_t mode; // that shows the flash
    ViUInt16 space;
    std::uint32_t window;        // bus offset of the first cell
    std::uint32_t cellsPerPage;  // 0: all pages share one place, and the page register chooses
    std::uint32_t commandOffset; // added to the addresses of command cycles, which go to page 0
    std::uint16_t cellMask;
};

// clang-format off
//                                           mode         space         window    page     commands  cell
inline constexpr FlashMap kFlashRom56k    = {kFlashShown, VI_A24_SPACE, 2,        0,       0x8000,   0xFF};
inline constexpr FlashMap kFlashRom96k    = {kFlashShown, VI_A24_SPACE, 2,        0x10000, 0,        0xFF};
inline constexpr FlashMap kFlashRom21k    = {0xFFDC,      VI_A32_SPACE, 0x800002, 0x8000,  0,        0xFFFF};
inline constexpr FlashMap kFlashRomDirect = {kFlashShown, VI_A24_SPACE, 2,        0x4000,  0,        0xFF};
// clang-format on

class CUpFlashRom {
public:
    /// Switches the module to show its flash.
    CUpFlashRom(const CUpVxiSession& session, const FlashMap& map);

    std::uint16_t read(std::uint32_t page, std::uint32_t address);

    // Both wait for the chip. They throw kFailed when it gives up, and VI_ERROR_TMO when it does not end.
    void eraseSector(std::uint32_t page, std::uint32_t address);
    void program(std::uint32_t page, std::uint32_t address, std::uint16_t value);

private:
    void selectPage(std::uint32_t page);
    std::uint32_t busOffset(std::uint32_t page, std::uint32_t address) const;
    void write(std::uint32_t page, std::uint32_t address, std::uint16_t value);
    void unlock();
    void command(std::uint32_t address, std::uint16_t code) { write(0, map_.commandOffset + address, code); }
    void poll(std::uint32_t page, std::uint32_t address, std::uint16_t expected);

    const CUpVxiSession& session_;
    const FlashMap& map_;
    std::optional<std::uint32_t> currentPage_;
};

} // namespace firmware
