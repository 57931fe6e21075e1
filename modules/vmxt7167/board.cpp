// The board's memory (ROM, words of 16 bits), its registers, and the two blocks in which it keeps who it is and which
// read channel definition it needs.
#include "modules/common/bits.h"
#include "modules/vmxt7167/module.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>
#include <numeric>

namespace modules::k7167 {

namespace {

constexpr std::int32_t kReservedWords = 1024; // of the driver's own blocks
constexpr std::int32_t kMostWords = 9216;     // in one command

constexpr std::int32_t kProductBlock = 0, kProductWords = 49;
constexpr std::int32_t kBoardBlock = 256, kBoardWords = 23;
constexpr std::size_t kBlockHeader = 3; // checksum, high half first, and a zero
constexpr std::size_t kFileNameSize = 32;

/// Of the words behind the header.
std::uint32_t checksumOf(std::span<const std::int32_t> block) {
    return std::accumulate(block.begin() + kBlockHeader, block.end(), 1u);
}

std::int32_t highHalf(std::uint32_t value) { return static_cast<std::int32_t>(value >> 16); }
std::int32_t lowHalf(std::uint32_t value) { return static_cast<std::int32_t>(value & 0xFFFF); }

/// Two characters a word, the first one in the high byte, filled up with zeros.
void appendText(std::vector<std::int32_t>& block, std::string text, std::size_t size) {
    text.resize(size);
    const std::vector<std::uint8_t> bytes(text.begin(), text.end());
    const auto words = regroupBits<std::int32_t>(std::span(bytes), {8}, {16});
    block.insert(block.end(), words.begin(), words.end());
}

/// Takes the words of a text of `size` characters off the front. The last character is always its terminator.
std::string takeText(std::span<const std::int32_t>& block, std::size_t size) {
    const auto bytes = regroupBits<std::uint8_t>(block.first(size / 2), {16}, {8});
    block = block.subspan(size / 2);
    return {bytes.begin(), std::find(bytes.begin(), bytes.end() - 1, 0)};
}

} // namespace

void CVmxt7167::writeUserRom(std::int32_t address, std::int32_t count, const std::int32_t* data) {
    require(kReservedWords <= address && address < romSizeVal_);
    require(0 <= count && count <= romSizeVal_ - address);
    writeRom(address, {data, static_cast<std::size_t>(count)});
}

void CVmxt7167::writeRom(std::int32_t address, std::span<const std::int32_t> words) {
    while (!words.empty()) {
        const auto chunk = words.first(std::min<std::size_t>(words.size(), kMostWords));
        CDspExecParam list(dsp_);
        list.pushParam(address, chunk.size());
        for (std::int32_t word : chunk)
            list.pushParam(static_cast<std::uint16_t>(word));
        check(list.exec(800), "in writeRom()");
        address += static_cast<std::int32_t>(chunk.size());
        words = words.subspan(chunk.size());
    }
}

void CVmxt7167::readRom(std::int32_t address, std::int32_t count, std::int32_t* data) {
    require(0 <= address && address < romSizeVal_);
    require(0 <= count && count <= romSizeVal_ - address);
    for (std::int32_t chunk; count > 0; count -= chunk, address += chunk) {
        chunk = std::min(count, kMostWords);
        CDspExecParam list = exec(801, "in readRom()", address, chunk);
        for (std::int32_t i = 0; i < chunk; ++i)
            *data++ = list.popReturnValue<std::uint16_t>();
    }
}

void CVmxt7167::writeIo(std::int32_t address, std::int32_t value) {
    require(0 <= address && address <= 0x7FFFF);
    exec(804, "in writeIo()", address, value);
}

std::int32_t CVmxt7167::readIo(std::int32_t address) {
    require(0 <= address && address <= 0x7FFFF);
    return exec(805, "in readIo()", address).popReturnValue<std::uint16_t>();
}

/// Writes a block with its checksum and reads it back.
void CVmxt7167::saveRomBlock(std::int32_t address, std::vector<std::int32_t> block, const char* text) {
    const std::uint32_t checksum = checksumOf(block);
    block[0] = highHalf(checksum);
    block[1] = lowHalf(checksum);
    writeRom(address, block);
    std::vector<std::int32_t> copy(block.size());
    readRom(address, static_cast<std::int32_t>(copy.size()), copy.data());
    if (copy != block) errorReport(kRomDamaged, text);
}

std::vector<std::int32_t> CVmxt7167::loadRomBlock(std::int32_t address, std::int32_t words, const char* text) {
    std::vector<std::int32_t> block(static_cast<std::size_t>(words));
    readRom(address, words, block.data());
    const std::uint32_t checksum = checksumOf(block);
    if (block[0] != highHalf(checksum) || block[1] != lowHalf(checksum)) errorReport(kRomDamaged, text);
    return block;
}

void CVmxt7167::setProductText(ProductText which, const char* text) {
    productTexts_[which] = std::string(text).substr(0, kProductTextSizes[which] - 1);
}

void CVmxt7167::saveProdInfo() {
    std::vector<std::int32_t> block(kBlockHeader);
    for (std::size_t i = 0; i < productTexts_.size(); ++i)
        appendText(block, productTexts_[i], kProductTextSizes[i]);
    saveRomBlock(kProductBlock, std::move(block), "in saveProdInfo()");
}

void CVmxt7167::loadProdInfo() {
    const auto block = loadRomBlock(kProductBlock, kProductWords, "in loadProdInfo()");
    auto rest = std::span(block).subspan(kBlockHeader);
    for (std::size_t i = 0; i < productTexts_.size(); ++i)
        productTexts_[i] = takeText(rest, kProductTextSizes[i]);
}

void CVmxt7167::readChanBdInfo(std::int32_t romWords, double referenceClock) {
    require(1025 <= romWords && romWords <= 262144);
    if (!(referenceClock >= 0)) errorReport(driver_status::kOutOfRange, "in readChanBdInfo()");
    set(romSize, romWords);
    romSizeVal_ = romWords;
    refClocVal_ = referenceClock;
}

void CVmxt7167::readChanBdInfoQ(std::int32_t* romWords, double* referenceClock) const {
    *romWords = romSizeVal_;
    *referenceClock = refClocVal_;
}

void CVmxt7167::saveReadChanBdInfo() {
    std::vector<std::int32_t> block(kBlockHeader);
    for (std::uint32_t value : {toDspWord(romSizeVal_), toDspWord(refClocVal_)}) {
        block.push_back(highHalf(value));
        block.push_back(lowHalf(value));
    }
    appendText(block, readChanFileName_, kFileNameSize);
    saveRomBlock(kBoardBlock, std::move(block), "in saveReadChanBddInfo()");
}

void CVmxt7167::loadReadChanBdInfo() {
    const auto block = loadRomBlock(kBoardBlock, kBoardWords, "in loadReadChanBdInfo()");
    auto rest = std::span(block).subspan(kBlockHeader);
    auto takeNumber = [&rest] {
        const auto value = static_cast<std::uint32_t>(rest[0]) << 16 | static_cast<std::uint32_t>(rest[1]);
        rest = rest.subspan(2);
        return value;
    };
    const auto romWords = fromDspWord<std::int32_t>(takeNumber());
    const auto referenceClock = fromDspWord<double>(takeNumber());
    set(romSize, romWords);
    romSizeVal_ = romWords;
    refClocVal_ = referenceClock;
    readChanFileName_ = takeText(rest, kFileNameSize);
}

} // namespace modules::k7167
