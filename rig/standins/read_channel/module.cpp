#include "rig/standins/read_channel/module.h"

#include "rig/signal/signal_model.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace rig::standins::read_channel {

namespace {

constexpr std::int32_t kLongestPeriod = 128, kLongestBlock = 131060, kMostPoints = 1024;
constexpr std::int32_t kAcErase = 2; // 0 and 1 are the levels of a DC erase

void require(bool valid) {
    if (!valid) throw Failure{kOutOfRange};
}

template <typename List>
auto& element(List& list, std::int32_t index) {
    require(0 <= index && index < std::ssize(list));
    return list[index];
}

ChannelData blockOf(std::int32_t count, const std::uint8_t* bits) {
    require(1 <= count && count <= kLongestBlock && bits);
    std::vector<std::uint32_t> numbers(1 + (count + 31) / 32);
    numbers[0] = count;
    for (std::int32_t i = 0; i < count; ++i)
        numbers[1 + i / 32] |= (bits[i / 8] >> (7 - i % 8) & 1u) << i % 32;
    return {ChannelData::kBlock, std::move(numbers)};
}

ChannelData dataOf(Module::PatternType type, std::int32_t first, std::int32_t second, const std::uint8_t* bits) {
    const std::vector numbers{static_cast<std::uint32_t>(first), static_cast<std::uint32_t>(second)};
    switch (type) {
    case Module::repetitive:
        require(1 <= first && first <= kLongestPeriod);
        return {ChannelData::kRepeat, numbers};
    case Module::chirp:
        require(1 <= std::min(first, second) && std::max(first, second) <= kLongestPeriod);
        return {ChannelData::kChirp, numbers};
    case Module::erase:
        require(0 <= first && first <= kAcErase);
        return first == kAcErase ? ChannelData{ChannelData::kRepeat, {1}} : ChannelData{ChannelData::kErase, numbers};
    case Module::pseudoRandom:
        require(3 <= first && first <= UINT16_MAX && 1 <= second && second <= UINT16_MAX);
        return {ChannelData::kPseudoRandom, numbers};
    default:
        return blockOf(first, bits);
    }
}

} // namespace

Setting<double>& Module::precVal(std::int16_t pattern) { return element(precVals_, pattern); }
Setting<double>& Module::property(std::int32_t number) { return element(properties_, number); }

double Module::trackPeriod() const {
    return byteSeconds() * (tracPrePattLeng.value() + 1.0 * sectCoun.value() * (sectorBytes() + gapLeng.value()));
}

void Module::setTrackPeriod(double seconds) {
    const double gap = (seconds / byteSeconds() - tracPrePattLeng.value()) / sectCoun.value() - sectorBytes();
    if (!(gapLeng.limits().minimum <= gap && gap <= gapLeng.limits().maximum)) throw Failure{kInvalidSetup};
    gapLeng.set(static_cast<std::int32_t>(gap));
}

std::int16_t Module::addPattern(PatternType type, std::int32_t first, std::int32_t second, const std::uint8_t* bits) {
    Pattern made{type, first, second, dataOf(type, first, second, bits)};
    auto place = std::ranges::find_if(patterns_, [](const auto& pattern) { return !pattern; });
    if (place == patterns_.end()) throw Failure{kNoPatternPlace};
    *place = std::move(made);
    return static_cast<std::int16_t>(place - patterns_.begin());
}

const Module::Pattern& Module::pattern(std::int16_t number, std::optional<PatternType> type) const {
    const std::optional<Pattern>& place = element(patterns_, number);
    if (!place || (type && place->type != *type)) throw Failure{kWrongPattern};
    return *place;
}

void Module::clearPattern(std::int16_t number) { element(patterns_, number).reset(); }

std::vector<std::uint16_t> Module::sectorData(std::int16_t number) const {
    const std::vector<bool>& bits = pattern(number).data.bits;
    std::vector<std::uint16_t> data(sectDataLeng.value());
    for (std::size_t i = 0; i < data.size() * kByteBits; ++i)
        data[i / kByteBits] = static_cast<std::uint16_t>(data[i / kByteBits] << 1 | bits[i % bits.size()]);
    return data;
}

bool Module::isUsed(std::uint32_t segment) const {
    auto uses = [&](const Step& step) {
        return step.oper == segment || step.dataSeg == segment || step.registers == segment;
    };
    return sequences.any([&](const std::vector<Step>& steps) { return std::ranges::any_of(steps, uses); });
}

std::uint32_t Module::defineSequence(std::vector<Step> steps) {
    std::int32_t points = 0;
    for (const Step& step : steps) {
        points += step.points;
        require(step.points >= 0 && points <= kMostPoints);
        oper.at(step.oper);
        dataSeg.at(step.dataSeg);
        registers.at(step.registers);
    }
    return sequences.add(std::move(steps));
}

/// A segment shorter than its step goes on with its last value, or its last group of registers.
std::vector<Module::Point> Module::pointsOf(const std::vector<Step>& steps) {
    std::vector<Point> points;
    for (const Step& step : steps) {
        const Registers& groups = registers.at(step.registers);
        for (std::size_t point = 0; std::cmp_less(point, step.points); ++point) {
            auto valueAt = [&](const std::vector<std::int16_t>& values) {
                return values[std::min(point, values.size() - 1)];
            };
            auto group =
                groups.fields.begin() + std::min(point * groups.perPoint, groups.fields.size() - groups.perPoint);
            points.push_back({.operation = valueAt(oper.at(step.oper)),
                              .pattern = valueAt(dataSeg.at(step.dataSeg)),
                              .fields = {group, group + groups.perPoint},
                              .isOptimised = optimisation_ && optimisation_->segment() == step.registers});
        }
    }
    return points;
}

void Module::startSequence(std::uint32_t sequence) {
    const std::vector<Point> points = pointsOf(sequences.at(sequence));
    for (const Point& point : points)
        pattern(point.pattern);
    points_.clear();
    lastReading_.reset();
    isComplete_ = false;
    if (optimisation_) optimisation_->beginRun();
    readings.start(resource, backplaneLine(trigSour.value()), points.size(), [this, points](std::size_t point) {
        // A pattern that was cleared meanwhile ends the run: a trigger has nobody to throw to.
        if (!patterns_[points[point].pattern]) return readings.cancel();
        doPoint(points[point]);
        if (points[point].operation == countErrors) readings.prolong(readErrRep.value() - 1);
        isComplete_ = point + 1 == points.size();
    });
}

rig::Pattern Module::onTrack(std::int16_t number) {
    const Pattern& chosen = pattern(number);
    return chosen.data.onTrack(chosen.type == erase ? 2 * erasFreq.value() : kCodeRate * userDataRate.value());
}

void Module::doPoint(const Point& point) {
    for (const Field& field : point.fields)
        ic.write(field);
    const bool isOptimised = point.isOptimised && optimisation_;
    if (isOptimised) optimisation_->prepare(ic);
    if (point.operation == write) return signalModel().write(onTrack(point.pattern), readings.restOfTurn());
    readTrack(point.pattern);
    if (isOptimised) optimisation_->note(points_.back().quality);
}

void Module::readTrack(std::int16_t number) {
    constexpr double kGuessing = 0.5;
    SignalModel& disk = signalModel();
    const double mistuning = ic.mistuning();
    noise_ = std::min(1000 * mistuning * disk.readNoiseVolts() / disk.readAmplitudeVolts(), kWidestRange);
    const TrackReading::Format format{sectCoun.value(), sectDataLeng.value(), readErrRep.value()};
    lastReading_.emplace(format, sectorData(number),
                         std::min(mistuning * disk.readBitErrorRate(onTrack(number)), kGuessing),
                         format.bytes * std::min(noise_, qualityRange_), chance_);
    points_.push_back(lastReading_->total());
}

const std::vector<Count>& Module::points() const {
    if (!isComplete_) throw Failure{kNoData};
    return points_;
}

const TrackReading& Module::lastReading() const {
    if (points().empty()) throw Failure{kNoData};
    return *lastReading_;
}

std::uint32_t Module::beginOptimisation(std::int16_t category, std::uint32_t registerSegment) {
    if (optimisation_) throw Failure{kInvalidSetup};
    registers.at(registerSegment);
    optimisation_.emplace(ic, category, registerSegment);
    return optimisationHandle_ = newHandle();
}

Optimisation& Module::optimisation(std::uint32_t handle) {
    if (!optimisation_ || handle != optimisationHandle_) throw Failure{kSegmentInUse};
    return *optimisation_;
}

void Module::endOptimisation(std::uint32_t handle) {
    optimisation(handle).abandon(ic);
    optimisation_.reset();
}

bool Module::adjustQualityRange(std::optional<double> noise) {
    if (!noise) lastReading();
    if (!(noise.value_or(noise_) > qualityRange_) || qualityRange_ == kWidestRange) return false;
    qualityRange_ *= 4;
    return true;
}

} // namespace rig::standins::read_channel
