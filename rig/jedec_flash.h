// A byte-wide flash memory with the JEDEC command set: unlock cycles, erase by the sector, program by the byte,
// data polling. Modules map it into their address space.
#pragma once

#include <cstdint>
#include <vector>

namespace rig {

class JedecFlash {
public:
    JedecFlash(std::uint32_t size, std::uint32_t sectorSize) : bytes(size, 0xFF), sectorSize_(sectorSize) {}

    std::uint8_t read(std::uint32_t address);
    void write(std::uint32_t address, std::uint8_t value);

    /// The next erase or program command never comes to its end.
    void hang() { hangs_ = true; }

    std::vector<std::uint8_t> bytes;

private:
    enum class State { idle, unlocking, unlocked, program };

    void work(std::uint8_t expected);

    const std::uint32_t sectorSize_;
    State state_ = State::idle;
    bool isErasing_ = false;    // the first half of an erase command has come
    int busyReads_ = 0;         // until the work is done
    std::uint8_t expected_ = 0; // what data polling waits for
    bool hangs_ = false;
};

} // namespace rig
