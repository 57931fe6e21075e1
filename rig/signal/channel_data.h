// What the data generator writes: a pattern of bits, each of which is a change of the magnetisation or none.
#pragma once

#include "rig/signal/arc.h"
#include "rig/signal/recording.h"

#include <cstdint>
#include <vector>

namespace rig {

struct __attribute__((visibility("default"))) ChannelData {
    enum Kind : std::uint32_t { kErase = 1, kRepeat, kChirp, kPseudoRandom, kHarmonicElimination, kBlock };

    std::uint32_t kind;
    std::vector<std::uint32_t> definition; // the numbers that describe it, and for a block its bits, lowest first
    std::vector<bool> bits;
    bool firstLevel; // before the first bit

    ChannelData() = default;
    ChannelData(std::uint32_t kind, std::vector<std::uint32_t> definition);

    /// The level before the first bit and after each one, lowest bit first.
    std::vector<std::uint32_t> packedLevels() const;
    /// As it lies on a track.
    Pattern onTrack(double bitRateHz) const;
    /// Writes it to the disk of the signal model.
    void write(double bitRateHz, const Arc& gate = kWholeTurn) const;
};

} // namespace rig
