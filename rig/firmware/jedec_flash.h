// A flash memory of 8-bit or 16-bit cells with the JEDEC command set: unlock cycles, erase by the sector, program by
// the cell, data polling. Modules map it into their address space.
//
// Its work appears in the module's log as "flash erase 0x004000" and "flash program 0x004001", and can be told to
// fail. Fault::refuse: the chip gives up and shows bit 5 until it is reset; timeOut: it never ends; garbage and cut: it
// ends as usual, but bit 0 of the cell is wrong.
#pragma once

#include "rig/firmware/flash_cells.h"
#include "rig/instrument.h"

#include <cstdint>

namespace rig {

/// Logs a step of the work at an address and says how it is to fail.
using WorkStep = std::function<Fault(const char* name, std::uint32_t address)>;

class [[gnu::visibility("default")]] JedecFlash {
public:
    /// Sizes and addresses count in cells.
    struct Chip {
        std::uint32_t sectors;
        std::uint32_t sectorSize;
        std::uint32_t bytesPerCell = 1;
        constexpr std::uint32_t size() const { return sectors * sectorSize; }
    };

    JedecFlash(Chip chip, WorkStep step, const std::string& file = "", FlashCells::Factory factory = {});

    // The cycles of the bus.
    std::uint16_t read(std::uint32_t address);
    void write(std::uint32_t address, std::uint16_t value);

    // The cells themselves, for a module's processor and for tests.
    std::uint16_t cell(std::uint32_t address);
    void setCell(std::uint32_t address, std::uint16_t value);
    /// Clears the bits that are 0 in the value; only an erase sets them again.
    void program(std::uint32_t address, std::uint16_t value) { setCell(address, cell(address) & value); }
    void eraseSector(std::uint32_t address);

    const Chip chip;

private:
    enum class State { idle, unlocking, unlocked, program };
    enum class Work { done, busy, endless, givenUp };

    void takeCommand(State state, std::uint32_t address, std::uint8_t code);
    void startWork(Fault fault, std::uint32_t address, std::uint16_t expected);

    const WorkStep step_;
    FlashCells cells_;
    State state_ = State::idle;
    bool isErasing_ = false; // the first half of an erase command has come
    Work work_ = Work::done;
    int busyReads_ = 0;          // until the work is done
    std::uint16_t expected_ = 0; // what data polling waits for
};

} // namespace rig
