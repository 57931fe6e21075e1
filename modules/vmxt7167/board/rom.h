// The board's memory, in words of 16 bits, and the checked blocks that the driver keeps in its first 1024 words.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/rom_block.h"

#include <cstdint>
#include <optional>
#include <span>

namespace modules::k7167 {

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
