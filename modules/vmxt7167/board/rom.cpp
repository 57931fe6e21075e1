#include "modules/vmxt7167/board/rom.h"

#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>
#include <vector>

namespace modules::k7167 {

namespace {

constexpr std::int32_t kMostWords = 9216; // in one command

} // namespace

std::int32_t Rom::size() const { return static_cast<std::int32_t>(port_.kept(k7167::romSize)[0]); }

void Rom::romSize(std::int32_t words) { port_.set(k7167::romSize, valuesOf(words)); }

void Rom::checkSpan(std::int32_t lowest, std::int32_t address, std::int32_t count, const std::int32_t* data) {
    port_.errors.require(lowest <= address && address < size());
    port_.errors.require(0 <= count && count <= size() - address);
    if (count > 0) platform::requirePointers(driver_status::kOutOfRange, data);
}

void Rom::writeRom(std::int32_t address, std::int32_t count, const std::int32_t* data) {
    checkSpan(kReservedWords, address, count, data);
    write(address, {data, static_cast<std::size_t>(count)});
}

void Rom::write(std::int32_t address, std::span<const std::int32_t> words) {
    const CDspCore::Hold held = port_.dsp.hold();
    while (!words.empty()) {
        std::vector<std::uint32_t> chunk(std::min<std::size_t>(words.size(), kMostWords));
        std::ranges::transform(words.first(chunk.size()), chunk.begin(),
                               [](std::int32_t word) { return word & 0xFFFF; });
        port_.run(k7167::writeRom, valuesOf(address, chunk.size()), chunk);
        address += static_cast<std::int32_t>(chunk.size());
        words = words.subspan(chunk.size());
    }
}

void Rom::readRom(std::int32_t address, std::int32_t count, std::int32_t* data) {
    checkSpan(0, address, count, data);
    const CDspCore::Hold held = port_.dsp.hold();
    for (std::int32_t chunk; count > 0; count -= chunk, address += chunk) {
        chunk = std::min(count, kMostWords);
        CDspExecParam answer = port_.run(k7167::readRom, valuesOf(address, chunk));
        for (std::int32_t i = 0; i < chunk; ++i)
            *data++ = answer.popReturnValue<std::uint16_t>();
    }
}

std::optional<RomBlock> Rom::loadBlock(std::int32_t address, std::int32_t count) {
    std::vector<std::int32_t> words(static_cast<std::size_t>(count));
    readRom(address, count, words.data());
    RomBlock block(std::vector<std::uint16_t>(words.begin(), words.end()));
    if (!block.isSound()) return std::nullopt;
    return block;
}

void Rom::saveBlock(std::int32_t address, const RomBlock& block, const char* text) {
    const std::vector<std::int32_t> words(block.words().begin(), block.words().end());
    std::vector<std::int32_t> copy(words.size());
    const CDspCore::Hold held = port_.dsp.hold();
    write(address, words);
    readRom(address, static_cast<std::int32_t>(copy.size()), copy.data());
    if (copy != words) port_.errors.errorReport(kRomDamaged, text);
}

} // namespace modules::k7167
