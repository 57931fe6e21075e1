#include "spinstand/micro/stage.h"

#include "spinstand/micro/statuses.h"

namespace spinstand::micro {

namespace {

constexpr std::int32_t kLongestJog = 3600; // pulses

using Wire = std::array<std::uint8_t, kStageBlockBytes>;

/// The values follow the one byte of GearInvert.
std::span<std::uint8_t> fieldOf(Wire& wire, std::size_t value) { return std::span(wire).subspan(1 + 2 * value, 2); }

} // namespace

void CK7849Stage::write(const StageBlock& block) {
    Wire wire = {block.GearInvert != 0};
    for (std::size_t i = 0; i < block.values.size(); ++i)
        putNumber(fieldOf(wire, i), block.values[i]);
    port_.run(command::kStageBlock, 0, wire);
    kept_ = block;
}

StageBlock CK7849Stage::read() {
    Wire wire = {};
    port_.run(command::kStageBlockQ, 0, wire);
    StageBlock block = {.GearInvert = wire[0] == 1};
    for (std::size_t i = 0; i < block.values.size(); ++i)
        block.values[i] = static_cast<std::int32_t>(numberIn(fieldOf(wire, i)));
    return kept_ = block;
}

void CK7849Stage::jog(bool inwards, std::int32_t pulses) {
    if (pulses > kLongestJog) throw Failure{kInvalidArgument};
    port_.run(command::kJog, inwards << 16 | static_cast<std::uint16_t>(pulses));
}

void CK7849Stage::compensatedMove(std::int32_t pulses) {
    using enum BacklashBlock::Use;
    const auto play = [&](BacklashBlock::Use use) { return static_cast<std::uint32_t>(backlash_.pulses[use]); };
    const std::int32_t from = port_.run(command::kStagePositionQ);
    std::uint32_t count = pulses;
    if (from == kInner) count += pulses < 0 ? -play(kOutwardsFromInner) : play(kInwardsFromInner);
    if (from == kOuter) count += pulses > 0 ? play(kInwardsFromOuter) : -play(kOutwardsFromOuter);
    port_.run(command::kMove, count);
}

void CK7849Stage::loadPositionPulseCnt(std::int32_t pulses) {
    port_.run(command::kLoadPosition,
              static_cast<std::uint32_t>(pulses) + backlash_.pulses[BacklashBlock::kLoadPosition]);
}

} // namespace spinstand::micro
