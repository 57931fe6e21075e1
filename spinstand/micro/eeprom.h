// The settings memory of a K7849: the blocks of blocks.h, raw access, and the checksum over the settings.
#pragma once

#include "spinstand/micro/blocks.h"
#include "spinstand/micro/usb_port.h"

#include <bit>
#include <cstdint>
#include <span>
#include <string_view>

namespace spinstand::micro {

class CK7849Eeprom {
public:
    explicit CK7849Eeprom(CK7849UsbPort& port) : port_(port) {}

    /// Values come back as they are stored, whatever they are.
    template <typename Block>
    Block recall() {
        BytesOf<Block> bytes = {};
        inPieces(command::kMemoryRead, Block::kAddress, bytes);
        return std::bit_cast<Block>(bytes);
    }

    template <typename Block>
    void save(const Block& block) {
        auto bytes = std::bit_cast<BytesOf<Block>>(block);
        inPieces(command::kMemoryWrite, Block::kAddress, bytes);
        updateChecksum();
    }

    /// One field of the identity block; a text is cut to fit.
    void saveText(Text IdentityBlock::*field, std::string_view text);
    void saveSettingsUnknown(std::int16_t flag);

    /// One transaction of 1 to 64 bytes. The checksum stays as it is.
    void rawWrite(std::int32_t address, std::int32_t length, const void* data);
    void rawRead(std::int32_t address, std::int32_t length, void* data);

    void updateChecksum();
    /// Throws kChecksumError.
    void check();

private:
    void inPieces(const Command& command, std::uint32_t address, std::span<std::uint8_t> bytes);
    std::uint16_t sum();

    CK7849UsbPort& port_;
};

/// Up to the terminator, if there is one.
std::string_view viewOf(const Text& text);

} // namespace spinstand::micro
