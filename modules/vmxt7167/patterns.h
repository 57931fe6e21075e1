// The patterns that frame a sector: preamble, sync marks and the user's own sync pattern, and the byte length in which
// the module counts them. The definition in use decides them; without one they are set by hand. A byte stands at the
// low end of its element.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7167/board/read_channel.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace modules::k7167 {

struct ShownPattern {
    std::size_t bits;
    std::vector<std::uint32_t> words; // first bit at the top
};

/// Runs one of the commands that show a pattern, and reads it. `readText` is for members that report a failure of the
/// reading under another name.
ShownPattern showPattern(CommandPort& port, const Command& show, Values values, std::size_t mostBits,
                         const char* readText = nullptr);

class Patterns {
public:
    Patterns(CommandPort& port, ReadChannel& readChannel) : port_(port), readChannel_(readChannel) {}

    void userSyncPattQ(std::int16_t* position, std::int16_t* bits, std::uint32_t* pattern);
    void byteLeng(std::int16_t bits);
    void prePatt(std::uint32_t pattern);
    std::uint32_t prePattQ();
    void firstSyncPatt(std::int16_t count, const std::uint32_t* bytes);
    void firstSyncPattQ(std::int16_t* count, std::uint32_t* bytes);
    void syncPattQ(std::int16_t* count, std::uint32_t* bytes);
    std::int16_t prePattRepPerQ();

    /// Sends what belongs to the state of the read channel's registers.
    void updateState();
    /// Takes over what the module has after a restart.
    void readBack();

private:
    using Bytes = std::vector<std::uint32_t>;

    std::int16_t bitsPerByte();
    void setBitsPerByte(std::int16_t bits);
    void send(const Command& command, std::span<const std::uint32_t> bytes);
    void sendFirstSync(Bytes bytes);
    Bytes syncMark(const Command& show, const char* readText);
    void giveSyncMark(const Command& show, const char* readText, std::int16_t* count, std::uint32_t* bytes);
    void updateHeaderPatt();

    CommandPort& port_;
    ReadChannel& readChannel_;

    // What the module was told last; unknown in a session that began without a reset.
    std::optional<std::int16_t> byteLengVal_;
    std::optional<std::uint32_t> prePattVal_;
    std::optional<Bytes> firstSyncPattVal_;
    bool areInDoubt_ = false; // the two patterns: sending one has failed, or the byte length has changed under them
};

} // namespace modules::k7167
