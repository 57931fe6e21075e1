#include "rig/jedec_flash.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace rig {

namespace {

constexpr std::uint32_t kFirstUnlock = 0x5555;
constexpr std::uint32_t kSecondUnlock = 0x2AAA;
constexpr int kReadsOfWork = 2;

} // namespace

std::uint8_t JedecFlash::read(std::uint32_t address) {
    if (address >= bytes.size()) return 0xFF;
    if (busyReads_ == 0) return bytes[address];
    if (busyReads_ != INT_MAX) --busyReads_;
    return static_cast<std::uint8_t>(~expected_ & 0x80);
}

void JedecFlash::work(std::uint8_t expected) {
    expected_ = expected;
    busyReads_ = hangs_ ? INT_MAX : kReadsOfWork;
    hangs_ = isErasing_ = false;
}

void JedecFlash::write(std::uint32_t address, std::uint8_t value) {
    if (address >= bytes.size()) return;
    const State state = std::exchange(state_, State::idle);
    if (state == State::program) {
        bytes[address] &= value; // only an erase sets bits
        work(value);
    } else if (state == State::idle && address == kFirstUnlock && value == 0xAA) {
        state_ = State::unlocking;
    } else if (state == State::unlocking && address == kSecondUnlock && value == 0x55) {
        state_ = State::unlocked;
    } else if (state == State::unlocked && isErasing_ && (value == 0x30 || value == 0x10)) {
        std::uint32_t first = value == 0x10 ? 0 : address / sectorSize_ * sectorSize_;
        std::uint32_t last = value == 0x10 ? static_cast<std::uint32_t>(bytes.size()) : first + sectorSize_;
        std::fill(bytes.begin() + first, bytes.begin() + last, std::uint8_t{0xFF});
        work(0xFF);
    } else if (state == State::unlocked && address == kFirstUnlock) {
        if (value == 0xA0) state_ = State::program;
        if (value == 0xF0) busyReads_ = 0;
        isErasing_ = value == 0x80;
    }
}

} // namespace rig
