#include "rig/standins/read_channel/channel_ic.h"

#include "rig/standins/read_channel/statuses.h"

#include <algorithm>

namespace rig::standins::read_channel {

namespace {

constexpr std::int32_t kLastAddress = 0x3FFFF;
constexpr std::uint16_t kTuningAfterReset = 8;
constexpr double kLossOfOneStep = 0.1; // grows with the square of the distance from the best value

std::uint32_t maskOf(const Field& field) { return (2u << field.upperBit) - (1u << field.lowerBit); }

} // namespace

void Field::check() const {
    if (address < -1 || address > kLastAddress || lowerBit < 0 || upperBit < lowerBit || upperBit > 15)
        throw Failure{kOutOfRange};
}

const ChannelIc::Tuning& ChannelIc::tuning(std::int16_t category) {
    if (category < 1 || category > std::ssize(kTunings)) throw Failure{kOutOfRange};
    return kTunings[category - 1];
}

std::size_t ChannelIc::checked(std::int16_t slot) {
    if (slot < 0 || slot > 3) throw Failure{kOutOfRange};
    return slot;
}

std::uint16_t ChannelIc::valueOf(std::int32_t address) const {
    if (auto written = registers_.find(address); written != registers_.end()) return written->second;
    return std::ranges::count(kTunings, address, &Tuning::address) ? kTuningAfterReset : 0;
}

void ChannelIc::write(const Field& field) {
    field.check();
    if (field.address < 0) return;
    const std::uint32_t mask = maskOf(field), bits = static_cast<std::uint32_t>(field.value) << field.lowerBit;
    registers_[field.address] = static_cast<std::uint16_t>((valueOf(field.address) & ~mask) | (bits & mask));
}

std::int32_t ChannelIc::read(Field field) const {
    field.check();
    return static_cast<std::int32_t>((valueOf(field.address) & maskOf(field)) >> field.lowerBit);
}

void ChannelIc::resumeAdaptive() {
    if (collected_) registers_[kFirTaps] = *collected_;
}

double ChannelIc::mistuning() const {
    double factor = 1;
    for (const Tuning& tuning : kTunings) {
        const int distance = valueOf(tuning.address) % kTuningValues - tuning.best;
        factor *= 1 + kLossOfOneStep * distance * distance;
    }
    return factor;
}

Optimisation::Optimisation(const ChannelIc& ic, std::int16_t category, std::uint32_t segment)
    : segment_(segment), before_{ChannelIc::tuning(category).address, 3, 0, 0} {
    before_.value = ic.read(before_);
}

void Optimisation::prepare(ChannelIc& ic) const {
    if (!isDone() && run_.size() < kSweep) ic.write(with(qualities_.size() + run_.size()));
}

void Optimisation::note(double quality) {
    if (run_.size() < kSweep) run_.push_back(quality);
}

bool Optimisation::endRun(ChannelIc& ic) {
    if (isDone()) return false;
    if (run_.size() < kSweep) throw Failure{kNoData};
    qualities_.insert(qualities_.end(), run_.begin(), run_.end());
    run_.clear();
    if (!isDone()) return true;
    // Where all values read alike there was no signal to tune to.
    const auto [best, worst] = std::ranges::minmax_element(qualities_);
    ic.write(*best < *worst ? with(best - qualities_.begin()) : before_);
    return false;
}

void Optimisation::abandon(ChannelIc& ic) const {
    if (!isDone()) ic.write(before_);
}

} // namespace rig::standins::read_channel
