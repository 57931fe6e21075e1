#include "tools/firmware/bus/flash_rom.h"

#include "platform/recovery.h"
#include "tools/firmware/statuses.h"

namespace firmware {

namespace {

constexpr std::uint32_t kPageRegister = 0x20006; // in A24 space, under the flash

constexpr std::uint32_t kFirstUnlock = 0x5555;
constexpr std::uint32_t kSecondUnlock = 0x2AAA;
enum Code : std::uint16_t { kEraseSector = 0x30, kErase = 0x80, kProgram = 0xA0, kReset = 0xF0 };
constexpr std::uint16_t kErased = 0xFF;

// While the chip works, bit 7 reads inverted; bit 5 says that it has given up.
constexpr std::uint16_t kDataPolling = 0x80;
constexpr std::uint16_t kGivenUp = 0x20;

} // namespace

CUpFlashRom::CUpFlashRom(const CUpVxiSession& session, const FlashMap& map) : session_(session), map_(map) {
    session_.setMode(map_.mode);
}

void CUpFlashRom::selectPage(std::uint32_t page) {
    if (map_.cellsPerPage != 0 || currentPage_ == page) return;
    currentPage_.reset();
    session_.setMode(kRegistersShown);
    session_.out16(VI_A24_SPACE, kPageRegister, static_cast<std::uint16_t>(page));
    session_.setMode(map_.mode);
    currentPage_ = page;
}

std::uint32_t CUpFlashRom::busOffset(std::uint32_t page, std::uint32_t address) const {
    return map_.window + 4 * (page * map_.cellsPerPage + address);
}

std::uint16_t CUpFlashRom::read(std::uint32_t page, std::uint32_t address) {
    selectPage(page);
    return session_.in16(map_.space, busOffset(page, address)) & map_.cellMask;
}

void CUpFlashRom::write(std::uint32_t page, std::uint32_t address, std::uint16_t value) {
    selectPage(page);
    session_.out16(map_.space, busOffset(page, address), value);
}

void CUpFlashRom::unlock() {
    command(kFirstUnlock, 0xAA);
    command(kSecondUnlock, 0x55);
}

// A chip that has given up, or has seen half a command, would spoil the next run, so it is reset. The reset goes to the
// cell that is lost anyway, as the chip may take it for the value to program.

void CUpFlashRom::eraseSector(std::uint32_t page, std::uint32_t address) {
    platform::undoingOnFailure(
        [&] {
            unlock();
            command(kFirstUnlock, kErase);
            unlock();
            write(page, address, kEraseSector);
            poll(page, address, kErased);
        },
        [&] { write(page, address, kReset); });
}

void CUpFlashRom::program(std::uint32_t page, std::uint32_t address, std::uint16_t value) {
    platform::undoingOnFailure(
        [&] {
            unlock();
            command(kFirstUnlock, kProgram);
            write(page, address, value);
            poll(page, address, value);
        },
        [&] { write(page, address, kReset); });
}

void CUpFlashRom::poll(std::uint32_t page, std::uint32_t address, std::uint16_t expected) {
    const auto isDone = [&](std::uint16_t value) { return ((value ^ expected) & kDataPolling) == 0; };
    awaitModule([&] {
        const std::uint16_t value = read(page, address);
        if (isDone(value)) return true;
        if (!(value & kGivenUp)) return false;
        if (isDone(read(page, address))) return true; // it has ended between the two bits
        throw Refusal("the flash chip has given up");
    });
}

} // namespace firmware
