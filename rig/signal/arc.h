// A part of the disk's turn: where a gate lets an instrument write or read.
#pragma once

namespace rig {

/// In turns after the index. It may reach into the next turn.
struct Arc {
    double start;
    double length;

    /// One of `count` equal pieces.
    constexpr Arc piece(double index, double count) const { return {start + length * index / count, length / count}; }
};

inline constexpr Arc kWholeTurn{0, 1};
/// What an instrument reads that has no gate on the rig: well clear of where writes begin and end.
inline constexpr Arc kMidTurn{0.25, 0.5};

} // namespace rig
