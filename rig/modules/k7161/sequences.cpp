#include "rig/modules/k7161/sequences.h"

#include "modules/vmxt7161/commands.h"
#include "rig/modules/k7161/refusal.h"

#include <algorithm>
#include <utility>

namespace rig::k7161 {

using namespace modules::k7161;
namespace row = modules::k7161::command;

namespace {

constexpr std::ptrdiff_t kMostOfAType = 256;
constexpr std::int32_t kMostValues = 1024, kMostSteps = 1024;

/// The segments that a step names.
std::vector<std::int32_t> segmentTypesOf(std::int32_t sequenceType) {
    // Never destroyed: the module still runs sequences when the process ends.
    static const auto& types = *new const std::map<std::int32_t, std::vector<std::int32_t>>{
        {kTriggerSequence, {kIntervalSegment, kPatternSegment}},
        {kWriteCurrentSequence, {kWriteCurrentSegment}},
        {kSenseStimulusSequence, {kSenseStimulusSegment}},
        {kHeadPositionSequence, {kHeadPositionSegment}},
        {kBnc1Sequence, {kBnc1Segment}},
        {kBnc2Sequence, {kBnc2Segment}}};
    require(types.contains(sequenceType));
    return types.at(sequenceType);
}

template <typename Thing>
const Thing& known(const std::map<std::int32_t, Thing>& things, std::int32_t handle, std::int32_t type) {
    const auto found = things.find(handle);
    require(found != things.end() && found->second.type == type, kUnknownHandle);
    return found->second;
}

auto isOf(std::int32_t type) {
    return [type](const auto& entry) { return entry.second.type == type; };
}

} // namespace

/// Type, operation and handle come first, and are the results.
template <typename Thing, typename Read>
void Sequences::store(std::map<std::int32_t, Thing>& things, DspCommand& command, Read read) {
    auto [type, operation, handle] = std::array{command.take(), command.take(), command.take()};
    if (operation == kDeleteAll) {
        std::erase_if(things, isOf(type));
    } else if (operation == kDefine) {
        require(std::ranges::count_if(things, isOf(type)) < kMostOfAType, kNoRoom);
        for (handle = 0; things.contains(handle); ++handle) {
        }
        things.emplace(handle, read(type));
    } else {
        require(operation == kRedefine || operation == kDelete);
        known(things, handle, type);
        if (operation == kDelete)
            things.erase(handle);
        else
            things.at(handle) = read(type);
    }
    for (std::int32_t result : {type, operation, handle})
        command.give(result);
}

bool Sequences::execute(DspCommand& command) {
    switch (command.number) {
    case row::baseSegment.code():
        store(bases_, command, [&](std::int32_t type) {
            require(type == kHeadPositionSegment && command.take() == 0);
            return Base{type, command.take<double>()};
        });
        return true;
    case row::segment.code():
        store(segments_, command, [&](std::int32_t type) { return readSegment(type, command); });
        return true;
    case row::sequence.code():
        store(sequences_, command, [&](std::int32_t type) { return readSequence(type, command); });
        return true;
    case row::deleteBaseSegments.code():
        std::erase_if(bases_, isOf(command.take()));
        return true;
    case row::deleteSegments.code():
        std::erase_if(segments_, isOf(command.take()));
        return true;
    default:
        return false;
    }
}

Sequences::Segment Sequences::readSegment(std::int32_t type, DspCommand& command) const {
    const std::int32_t count = command.take();
    Segment segment{type, command.take(), {}};
    require(1 <= count && count <= kMostValues);
    require(0 <= segment.mode && segment.mode < (type == kSenseStimulusSegment ? kStimulusModes : 1));
    for (std::int32_t i = 0; i < count; ++i) {
        const std::int32_t base = command.take();
        if (base != kNoHandle) known(bases_, base, type);
        const bool isWhole = type == kPatternSegment || type == kIntervalSegment;
        segment.entries.push_back({base, isWhole ? command.take() : command.take<double>()});
        if (type == kBnc1Segment || type == kBnc2Segment) require(command.take<double>() > 0); // the pulse's width
    }
    require(command.takeWords().empty());
    return segment;
}

Sequences::Sequence Sequences::readSequence(std::int32_t type, DspCommand& command) const {
    const std::int32_t steps = command.take();
    require(1 <= steps && steps <= kMostSteps);
    Sequence sequence{type, std::vector<Sequence::Step>(static_cast<std::size_t>(steps))};
    for (Sequence::Step& step : sequence.steps) {
        step.points = command.take();
        require(0 <= step.points && step.points <= INT16_MAX);
        for (std::int32_t segmentType : segmentTypesOf(type))
            known(segments_, step.segments.emplace_back(command.take()), segmentType);
    }
    return sequence;
}

std::vector<Sequences::Value> Sequences::unroll(std::int32_t handle, std::int32_t type, std::size_t list,
                                                bool loops) const {
    std::vector<Value> values;
    if (handle == kNoHandle) return values;
    for (const Sequence::Step& step : known(sequences_, handle, type).steps) {
        const Segment& segment = known(segments_, step.segments[list], segmentTypesOf(type)[list]);
        const std::size_t size = segment.entries.size();
        for (std::size_t point = 0; std::cmp_less(point, step.points); ++point) {
            const auto [base, number] = segment.entries[loops ? point % size : std::min(point, size - 1)];
            const double origin = base == kNoHandle ? 0 : known(bases_, base, segment.type).position;
            values.push_back({origin + number, segment.mode});
        }
    }
    return values;
}

} // namespace rig::k7161
