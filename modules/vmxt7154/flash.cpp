#include "modules/vmxt7154/flash.h"

#include "modules/vmxt7154/registers.h"
#include "platform/clock.h"

namespace modules::k7154 {

namespace {

constexpr std::uint8_t kReset = 0xF0;
constexpr std::uint8_t kErase = 0x80;
constexpr std::uint8_t kEraseSector = 0x30;
constexpr std::uint8_t kProgram = 0xA0;

// While the flash works, bit 7 reads inverted; bit 5 says that it has given up.
constexpr std::uint8_t kDataPolling = 0x80;
constexpr std::uint8_t kTimeLimitExceeded = 0x20;
constexpr std::chrono::seconds kLongestWait{10};
constexpr int kMostVerifyReads = 20;

constexpr std::uint64_t address(std::uint16_t sector, std::uint32_t offset) {
    return 4 * (std::uint64_t{sector} * kFlashSectorSize + offset) + 2;
}

} // namespace

std::uint8_t CFlash::read(std::uint16_t sector, std::uint32_t offset) const {
    return static_cast<std::uint8_t>(visa_.viIn16(VI_A24_SPACE, address(sector, offset)));
}

void CFlash::write(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte) {
    visa_.viOut16(VI_A24_SPACE, address(sector, offset), byte);
}

void CFlash::command(std::uint8_t code) {
    write(0, 0x5555, 0xAA);
    write(0, 0x2AAA, 0x55);
    write(0, 0x5555, code);
}

void CFlash::reset() {
    command(kReset);
    read(0, 0);
}

void CFlash::eraseSector(std::uint16_t sector) {
    command(kErase);
    write(0, 0x5555, 0xAA);
    write(0, 0x2AAA, 0x55);
    write(sector, 0, kEraseSector);
    waitFor(sector, 0, 0xFF);
}

void CFlash::program(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte) {
    command(kProgram);
    write(sector, offset, byte);
    waitFor(sector, offset, byte);
    for (int reads = 1; read(sector, offset) != byte; ++reads)
        if (reads == kMostVerifyReads) throw Failure{"flashWrit"};
}

void CFlash::waitFor(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte) const {
    const auto isDone = [&](std::uint8_t value) { return ((value ^ byte) & kDataPolling) == 0; };
    const auto hasEnded = [&] {
        const std::uint8_t value = read(sector, offset);
        if (isDone(value)) return true;
        if (!(value & kTimeLimitExceeded)) return false;
        if (isDone(read(sector, offset))) return true;
        throw Failure{"flashWaitCmp"};
    };
    if (!platform::pollUntil(kLongestWait, hasEnded, platform::kNoPause)) throw Failure{"flashWaitCmp"};
}

std::uint32_t CFlash::readWord(std::uint16_t sector, std::uint32_t offset) const {
    std::uint32_t word = 0;
    for (std::uint32_t i = 0; i < 4; ++i)
        word |= std::uint32_t{read(sector, offset + i)} << 8 * i;
    return word;
}

void CFlash::writeWord(std::uint16_t sector, std::uint32_t offset, std::uint32_t word) {
    for (std::uint32_t i = 0; i < 4; ++i) {
        reset();
        program(sector, offset + i, static_cast<std::uint8_t>(word >> 8 * i));
    }
}

} // namespace modules::k7154
