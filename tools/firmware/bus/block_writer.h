// The flash of the 21k family, written a block at a time: the host fills the module's staging memory, and a loader on
// the DSP erases a sector and programs it. Serves DSP firmware and logic data alike.
#pragma once

#include "tools/firmware/bus/vxi_session.h"
#include "tools/firmware/console.h"

#include <cstdint>
#include <span>
#include <vector>

namespace firmware {

/// Blocks count from the start of the flash; each word of one holds a cell of 16 bits.
class BlockWriter {
public:
    static constexpr std::uint32_t kBlockWords = 0x8000;
    static constexpr std::uint32_t kFirstPage = 3; // the number by which logic files name block 0

    BlockWriter(const CUpVxiSession& session, Console console) : session_(session), console_(console) {}

    void startLoader() const;
    /// Starts the DSP's own firmware again.
    void stopLoader() const;

    /// Needs the loader. Writes as many of the words as a block takes, or all of them and zeros.
    void write(std::uint32_t block, std::span<const std::uint32_t> words) const;
    /// The upper halves of the words mean nothing.
    std::vector<std::uint32_t> read(std::uint32_t block, std::size_t count) const;
    static std::uint32_t busOffset(std::uint32_t block);

private:
    void restart(std::uint16_t inReset, std::uint16_t running) const;
    void command(std::uint32_t block, std::uint32_t code) const;
    void awaitReady() const;

    const CUpVxiSession& session_;
    const Console console_;
};

} // namespace firmware
