#include "rig/signal/channel_data.h"

#include "rig/signal/signal_model.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace rig {

namespace {

/// A feedback shift register whose polynomial is the coefficient, once round.
std::vector<bool> pseudoRandomBits(std::uint32_t coefficient, std::uint32_t initialValue) {
    const std::uint32_t highest = std::bit_floor(std::max(coefficient, 2u)) >> 1; // of the register
    const std::uint32_t start = initialValue & (2 * highest - 1);
    std::vector<bool> bits;
    std::uint32_t state = start;
    do {
        bits.push_back(state & 1);
        state = state >> 1 | (std::popcount(state & coefficient) % 2 ? highest : 0);
    } while (state != start && bits.size() < 2 * highest);
    return bits;
}

std::vector<bool> bitsOf(std::uint32_t kind, std::vector<std::uint32_t> numbers) {
    numbers.resize(std::max<std::size_t>(numbers.size(), 2));
    std::vector<bool> bits;
    auto addPeriod = [&](std::uint32_t length) {
        bits.push_back(true);
        bits.resize(bits.size() + std::max(length, 1u) - 1);
    };
    switch (kind) {
    case ChannelData::kRepeat:
        addPeriod(numbers[0]);
        return bits;
    case ChannelData::kChirp:
        for (std::uint32_t length = numbers[0]; length != numbers[1]; length < numbers[1] ? ++length : --length)
            addPeriod(length);
        addPeriod(numbers[1]);
        return bits;
    case ChannelData::kPseudoRandom:
        return pseudoRandomBits(numbers[0], numbers[1]);
    case ChannelData::kHarmonicElimination:
        // The fifth harmonic vanishes unless the second of the two close changes is shifted.
        bits.resize(15);
        bits[0] = bits[1] = bits[8] = true;
        return bits;
    case ChannelData::kBlock:
        bits.resize(std::min<std::size_t>(numbers[0], 32 * (numbers.size() - 1)));
        for (std::size_t i = 0; i < bits.size(); ++i)
            bits[i] = numbers[1 + i / 32] >> i % 32 & 1;
        return bits;
    default: // erase
        return {false};
    }
}

} // namespace

ChannelData::ChannelData(std::uint32_t kind, std::vector<std::uint32_t> numbers)
    : kind(kind), definition(std::move(numbers)), bits(bitsOf(kind, definition)),
      firstLevel(kind == kErase && !definition.empty() && definition[0] != 0) {}

std::vector<std::uint32_t> ChannelData::packedLevels() const {
    std::vector<std::uint32_t> words(bits.size() / 32 + 1);
    words[0] = firstLevel;
    bool level = firstLevel;
    for (std::size_t i = 0; i < bits.size(); ++i) {
        level ^= bits[i];
        words[(i + 1) / 32] |= static_cast<std::uint32_t>(level) << (i + 1) % 32;
    }
    return words;
}

/// A track is a ring: a pattern with an odd number of changes goes round twice.
Pattern ChannelData::onTrack(double bitRateHz) const {
    std::vector<bool> levels;
    bool level = firstLevel;
    do {
        for (bool changes : bits)
            levels.push_back(level ^= changes);
    } while (level != firstLevel);
    return {bitRateHz, levels};
}

void ChannelData::write(double bitRateHz, const Arc& gate) const { signalModel().write(onTrack(bitRateHz), gate); }

} // namespace rig
