#include "rig/firmware/jedec_flash.h"

#include <cstring>
#include <utility>

namespace rig {

namespace {

constexpr std::uint32_t kFirstUnlock = 0x5555;
constexpr std::uint32_t kSecondUnlock = 0x2AAA;
enum Code : std::uint8_t { kEraseChip = 0x10, kEraseSector = 0x30, kErase = 0x80, kProgram = 0xA0, kReset = 0xF0 };
constexpr std::uint16_t kDataPolling = 0x80;
constexpr std::uint16_t kGivenUp = 0x20;
constexpr std::uint16_t kErased = 0xFFFF;
constexpr int kReadsOfWork = 2;

bool isAttempted(Fault fault) { return fault != Fault::refuse && fault != Fault::timeOut; }

} // namespace

JedecFlash::JedecFlash(Chip chip, WorkStep step, const std::string& file, FlashCells::Factory factory)
    : chip(chip), step_(std::move(step)), cells_(chip.size() * chip.bytesPerCell, file, std::move(factory)) {}

std::uint16_t JedecFlash::cell(std::uint32_t address) {
    if (address >= chip.size()) return chip.bytesPerCell == 1 ? 0xFF : kErased;
    const std::uint8_t* bytes = &cells_.bytes()[address * chip.bytesPerCell];
    return static_cast<std::uint16_t>(chip.bytesPerCell == 1 ? bytes[0] : bytes[1] << 8 | bytes[0]);
}

void JedecFlash::setCell(std::uint32_t address, std::uint16_t value) {
    if (address >= chip.size()) return;
    std::uint8_t* bytes = &cells_.bytes()[address * chip.bytesPerCell];
    for (std::uint32_t i = 0; i < chip.bytesPerCell; ++i)
        bytes[i] = static_cast<std::uint8_t>(value >> 8 * i);
}

void JedecFlash::eraseSector(std::uint32_t address) {
    if (address >= chip.size()) return;
    const std::size_t bytes = chip.sectorSize * chip.bytesPerCell;
    std::memset(&cells_.bytes()[address / chip.sectorSize * bytes], 0xFF, bytes);
}

std::uint16_t JedecFlash::read(std::uint32_t address) {
    if (work_ == Work::done) return cell(address);
    if (work_ == Work::busy && --busyReads_ == 0) work_ = Work::done;
    return static_cast<std::uint16_t>((~expected_ & kDataPolling) | (work_ == Work::givenUp ? kGivenUp : 0));
}

void JedecFlash::write(std::uint32_t address, std::uint16_t value) {
    if (address >= chip.size()) return;
    const State state = std::exchange(state_, State::idle);
    if (state == State::program) {
        const Fault fault = step_("flash program", address);
        if (isAttempted(fault)) program(address, value);
        startWork(fault, address, value);
    } else if (static_cast<std::uint8_t>(value) == kReset) {
        work_ = Work::done;
        isErasing_ = false;
    } else if (work_ == Work::done || work_ == Work::busy) {
        takeCommand(state, address, static_cast<std::uint8_t>(value));
    }
}

void JedecFlash::takeCommand(State state, std::uint32_t address, std::uint8_t code) {
    if (state == State::idle && address == kFirstUnlock && code == 0xAA) {
        state_ = State::unlocking;
    } else if (state == State::unlocking && address == kSecondUnlock && code == 0x55) {
        state_ = State::unlocked;
    } else if (state == State::unlocked && isErasing_ && (code == kEraseSector || code == kEraseChip)) {
        const Fault fault = step_("flash erase", address);
        for (std::uint32_t sector = 0; sector < chip.sectors && isAttempted(fault); ++sector)
            if (code == kEraseChip || sector == address / chip.sectorSize) eraseSector(sector * chip.sectorSize);
        startWork(fault, address, kErased);
    } else if (state == State::unlocked && address == kFirstUnlock) {
        if (code == kProgram) state_ = State::program;
        isErasing_ = code == kErase;
    }
}

void JedecFlash::startWork(Fault fault, std::uint32_t address, std::uint16_t expected) {
    if (fault == Fault::garbage || fault == Fault::cut) setCell(address, cell(address) ^ 1);
    work_ = fault == Fault::refuse ? Work::givenUp : fault == Fault::timeOut ? Work::endless : Work::busy;
    busyReads_ = kReadsOfWork;
    expected_ = expected;
    isErasing_ = false;
}

} // namespace rig
