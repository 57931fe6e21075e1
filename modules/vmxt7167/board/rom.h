// The board's memory, in words of 16 bits, and the checked blocks that the driver keeps in its first 1024 words.
#pragma once

#include "modules/common/command_port.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace modules::k7167 {

/// Two words of checksum, high half first; a zero; then numbers and texts, which are put and taken in order.
class RomBlock {
public:
    RomBlock() = default;
    explicit RomBlock(std::vector<std::int32_t> words) : words_(std::move(words)) {}

    // A text fills `size` characters, two a word; the last one is always a terminator.
    void putText(std::string text, std::size_t size);
    std::string takeText(std::size_t size);
    void putNumber(std::uint32_t number);
    std::uint32_t takeNumber();

    /// With the checksum that belongs to the rest.
    std::vector<std::int32_t> sealed() const;

private:
    static constexpr std::size_t kChecksumWords = 2, kHeaderWords = 3;

    std::vector<std::int32_t> words_ = std::vector<std::int32_t>(kHeaderWords);
    std::size_t next_ = kHeaderWords;
};

class Rom {
public:
    static constexpr std::int32_t kReservedWords = 1024;

    explicit Rom(CommandPort& port) : port_(port) {}

    std::int32_t size() const;
    void romSize(std::int32_t words);

    /// Keeps the driver's own blocks out of reach. An array of no words may be null.
    void writeRom(std::int32_t address, std::int32_t count, const std::int32_t* data);
    void readRom(std::int32_t address, std::int32_t count, std::int32_t* data);

    /// Nothing when its checksum is wrong.
    std::optional<RomBlock> loadBlock(std::int32_t address, std::int32_t words);
    /// A block that doesn't read back as it was written is reported with `text`.
    void saveBlock(std::int32_t address, const RomBlock& block, const char* text);

private:
    void checkSpan(std::int32_t lowest, std::int32_t address, std::int32_t count, const std::int32_t* data);
    void write(std::int32_t address, std::span<const std::int32_t> words);

    CommandPort& port_;
};

} // namespace modules::k7167
