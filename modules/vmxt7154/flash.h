// The module's flash memory: bytes in sectors, erased by the sector and programmed by the byte with the JEDEC
// command set. The driver switches flash access on around its use.
#pragma once

#include "modules/common/visa_session.h"

#include <cstdint>

namespace modules::k7154 {

class CFlash {
public:
    /// The step that the flash did not complete, named as the error queue shows it.
    struct Failure {
        const char* step;
    };

    explicit CFlash(const CVisa& visa) : visa_(visa) {}

    void reset();
    void eraseSector(std::uint16_t sector);

    // Words of 32 bits, the lowest byte first.
    std::uint32_t readWord(std::uint16_t sector, std::uint32_t offset) const;
    void writeWord(std::uint16_t sector, std::uint32_t offset, std::uint32_t word);

private:
    std::uint8_t read(std::uint16_t sector, std::uint32_t offset) const;
    void write(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte);
    void command(std::uint8_t code);
    void program(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte);
    void waitFor(std::uint16_t sector, std::uint32_t offset, std::uint8_t byte) const;

    const CVisa& visa_;
};

} // namespace modules::k7154
