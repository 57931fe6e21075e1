// The read channel IC: its registers, and how well they are tuned to the head. Four registers matter, one for each
// category of optimisation; after a reset each stands a little beside its best value, so that a sweep finds something.
#pragma once

#include "rig/standins/segments.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace rig::standins::read_channel {

/// Bits of a register, and their value. Address -1 stands for no register.
struct Field {
    std::int32_t address, upperBit, lowerBit, value;
    void check() const;
};

class ChannelIc {
public:
    struct Tuning {
        std::int32_t address; // the value stands in the low four bits
        std::int32_t best;
        bool affectsWriting;
    };
    /// By category 1 to 4: filter, FIR taps, precompensation, write equalisation.
    static constexpr std::array<Tuning, 4> kTunings = {
        {{0x10, 10, false}, {0x11, 7, false}, {0x12, 9, true}, {0x13, 7, true}}};
    static constexpr std::int32_t kFirTaps = kTunings[1].address; // the one that adapts
    static constexpr std::int32_t kTuningValues = 16;
    static const Tuning& tuning(std::int16_t category);

    void write(const Field& field);
    std::int32_t read(Field field) const;
    void reset() { registers_.clear(); }
    void reset(std::int32_t address) { registers_.erase(address); }

    void save(std::int16_t slot) { saved_[checked(slot)] = registers_; }
    void recall(std::int16_t slot) { registers_ = saved_[checked(slot)]; }
    void collectAdaptive() { collected_ = valueOf(kFirTaps); }
    void resumeAdaptive();

    /// How much more noise and errors there are than with the best tuning: 1 or more.
    double mistuning() const;

private:
    using Registers = std::map<std::int32_t, std::uint16_t>; // those that were written since the reset
    static std::size_t checked(std::int16_t slot);
    std::uint16_t valueOf(std::int32_t address) const;

    Registers registers_;
    std::array<Registers, 4> saved_;
    std::optional<std::uint16_t> collected_;
};

/// Tries every value of one tuning register, kSweep of them in each run of a sequence, and keeps the best.
class Optimisation {
public:
    static constexpr std::size_t kSweep = 8;

    Optimisation(const ChannelIc& ic, std::int16_t category, std::uint32_t segment);
    /// The register segment whose reads belong to it.
    std::uint32_t segment() const { return segment_; }

    void beginRun() { run_.clear(); }
    void prepare(ChannelIc& ic) const;
    void note(double quality);
    /// Whether there are values left for another run.
    bool endRun(ChannelIc& ic);
    /// One that is given up leaves the register as it found it.
    void abandon(ChannelIc& ic) const;

private:
    bool isDone() const { return qualities_.size() == ChannelIc::kTuningValues; }
    Field with(std::size_t value) const { return {before_.address, 3, 0, static_cast<std::int32_t>(value)}; }

    std::uint32_t segment_;
    Field before_;
    std::vector<double> qualities_, run_; // by value; lower is better
};

} // namespace rig::standins::read_channel
