#include "tools/firmware/bus/block_writer.h"

#include "tools/firmware/statuses.h"

#include <algorithm>

namespace firmware {

namespace {

enum Mode : std::uint16_t {
    kLoaderInReset = 0xFF2C,
    kLoaderRuns = 0xFF3C,
    kFirmwareInReset = 0xFFEC,
    kFirmwareRuns = 0xFFFC,
};
constexpr std::uint16_t kBusy = 0x0100;
constexpr std::chrono::milliseconds kStartTime{100};
constexpr std::uint32_t kReadsPerDot = 2048;

// A32 space. A message register takes 32 bits as two writes, the low half first.
enum Message : std::uint32_t { kAddress = 0x32, kCommand = 0x36, kParameter = 0x3A, kStart = 0x3E };
constexpr std::uint32_t kStaging = 0x400000;
constexpr std::uint32_t kFlashWindow = 0x800000;

constexpr std::uint32_t kFlashForDsp = 0x10400000; // counts in words
enum Command : std::uint32_t { kErase = 2, kProgram = 3 };
constexpr std::uint32_t kGo = 0xFFFF0000;

} // namespace

void BlockWriter::startLoader() const { restart(kLoaderInReset, kLoaderRuns); }

void BlockWriter::stopLoader() const { restart(kFirmwareInReset, kFirmwareRuns); }

void BlockWriter::restart(std::uint16_t inReset, std::uint16_t running) const {
    session_.setMode(inReset);
    session_.setMode(running);
    platform::sleepFor(kStartTime);
    awaitReady();
}

void BlockWriter::write(std::uint32_t block, std::span<const std::uint32_t> words) const {
    std::vector<std::uint32_t> whole(kBlockWords);
    std::copy_n(words.begin(), std::min(words.size(), whole.size()), whole.begin());
    session_.moveOut32(VI_A32_SPACE, kStaging, whole);
    command(block, kErase);
    command(block, kProgram);
}

std::uint32_t BlockWriter::busOffset(std::uint32_t block) { return kFlashWindow + 4 * block * kBlockWords; }

std::vector<std::uint32_t> BlockWriter::read(std::uint32_t block, std::size_t count) const {
    std::vector<std::uint32_t> words(count);
    session_.moveIn32(VI_A32_SPACE, busOffset(block), words);
    return words;
}

void BlockWriter::command(std::uint32_t block, std::uint32_t code) const {
    const auto send = [this](Message message, std::uint32_t value) {
        session_.out16(VI_A32_SPACE, message, static_cast<std::uint16_t>(value));
        session_.out16(VI_A32_SPACE, message, static_cast<std::uint16_t>(value >> 16));
    };
    send(kAddress, kFlashForDsp + block * kBlockWords);
    send(kCommand, code);
    send(kParameter, kGo);
    send(kStart, kGo);
    awaitReady();
}

void BlockWriter::awaitReady() const {
    std::uint32_t reads = 0;
    const auto isReady = [&] {
        if (++reads % kReadsPerDot == 0) console_.print(".");
        return !(session_.status() & kBusy);
    };
    awaitModule(isReady, kFailed);
}

} // namespace firmware
