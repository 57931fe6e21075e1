#include "spinstand/micro/eeprom.h"

#include "spinstand/micro/statuses.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace spinstand::micro {

namespace {

std::vector<std::uint8_t> rawBuffer(std::int32_t address, std::int32_t length) {
    if (length < 1 || length > std::int32_t{kLongestBlock} || address < 0 || address > kMemoryBytes - length)
        throw Failure{kInvalidArgument};
    return std::vector<std::uint8_t>(length);
}

} // namespace

std::string_view viewOf(const Text& text) { return {text.begin(), std::ranges::find(text, '\0')}; }

void CK7849Eeprom::inPieces(const Command& command, std::uint32_t address, std::span<std::uint8_t> bytes) {
    while (!bytes.empty()) {
        const auto length = static_cast<std::uint32_t>(std::min(bytes.size(), kLongestBlock));
        port_.run(command, twoArguments(address, length), bytes.first(length));
        address += length;
        bytes = bytes.subspan(length);
    }
}

void CK7849Eeprom::saveText(Text IdentityBlock::*field, std::string_view text) {
    auto identity = recall<IdentityBlock>();
    identity.*field = {};
    text.copy((identity.*field).data(), sizeof(Text));
    save(identity);
}

void CK7849Eeprom::saveSettingsUnknown(std::int16_t flag) {
    auto identity = recall<IdentityBlock>();
    identity.settingsUnknown = flag;
    save(identity);
}

void CK7849Eeprom::rawWrite(std::int32_t address, std::int32_t length, const void* data) {
    auto bytes = rawBuffer(address, length);
    std::memcpy(bytes.data(), data, bytes.size());
    inPieces(command::kMemoryWrite, address, bytes);
}

void CK7849Eeprom::rawRead(std::int32_t address, std::int32_t length, void* data) {
    auto bytes = rawBuffer(address, length);
    inPieces(command::kMemoryRead, address, bytes);
    std::memcpy(data, bytes.data(), bytes.size());
}

std::uint16_t CK7849Eeprom::sum() {
    std::array<std::uint8_t, kSummedBytes> settings = {};
    inPieces(command::kMemoryRead, 0, settings);
    return checksumOf(settings);
}

void CK7849Eeprom::updateChecksum() {
    std::array<std::uint8_t, 2> checksum = {};
    putNumber(checksum, sum());
    inPieces(command::kMemoryWrite, kChecksumAddress, checksum);
}

void CK7849Eeprom::check() {
    const std::uint16_t expected = sum();
    std::array<std::uint8_t, 2> stored = {};
    inPieces(command::kMemoryRead, kChecksumAddress, stored);
    if (numberIn(stored) != expected) throw Failure{kChecksumError};
}

} // namespace spinstand::micro
