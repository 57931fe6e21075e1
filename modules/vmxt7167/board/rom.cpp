#include "modules/vmxt7167/board/rom.h"

#include "modules/common/bits.h"
#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>
#include <numeric>

namespace modules::k7167 {

namespace {

constexpr std::int32_t kMostWords = 9216; // in one command

std::int32_t highHalf(std::uint32_t value) { return static_cast<std::int32_t>(value >> 16); }
std::int32_t lowHalf(std::uint32_t value) { return static_cast<std::int32_t>(value & 0xFFFF); }

} // namespace

void RomBlock::putText(std::string text, std::size_t size) {
    text.resize(size);
    const std::vector<std::uint8_t> bytes(text.begin(), text.end());
    const auto words = regroupBits<std::int32_t>(std::span(bytes), {8}, {16});
    words_.insert(words_.end(), words.begin(), words.end());
}

std::string RomBlock::takeText(std::size_t size) {
    const auto words = std::span<const std::int32_t>(words_).subspan(next_, size / 2);
    next_ += words.size();
    const auto bytes = regroupBits<std::uint8_t>(words, {16}, {8});
    return {bytes.begin(), std::find(bytes.begin(), bytes.end() - 1, 0)};
}

void RomBlock::putNumber(std::uint32_t number) { words_.insert(words_.end(), {highHalf(number), lowHalf(number)}); }

std::uint32_t RomBlock::takeNumber() {
    const auto high = static_cast<std::uint32_t>(words_[next_++]);
    return high << 16 | static_cast<std::uint32_t>(words_[next_++]);
}

std::vector<std::int32_t> RomBlock::sealed() const {
    const std::uint32_t checksum = std::accumulate(words_.begin() + kChecksumWords, words_.end(), 1u);
    std::vector<std::int32_t> words = words_;
    words[0] = highHalf(checksum);
    words[1] = lowHalf(checksum);
    return words;
}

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
        std::ranges::transform(words.first(chunk.size()), chunk.begin(), lowHalf);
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
    RomBlock block(words);
    if (block.sealed() != words) return std::nullopt;
    return block;
}

void Rom::saveBlock(std::int32_t address, const RomBlock& block, const char* text) {
    const std::vector<std::int32_t> words = block.sealed();
    std::vector<std::int32_t> copy(words.size());
    const CDspCore::Hold held = port_.dsp.hold();
    write(address, words);
    readRom(address, static_cast<std::int32_t>(copy.size()), copy.data());
    if (copy != words) port_.errors.errorReport(kRomDamaged, text);
}

} // namespace modules::k7167
