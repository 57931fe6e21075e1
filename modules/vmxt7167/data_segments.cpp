#include "modules/vmxt7167/data_segments.h"

#include "modules/common/bits.h"
#include "modules/vmxt7167/commands.h"
#include "modules/vmxt7167/patterns.h"
#include "modules/vmxt7167/statuses.h"

#include <algorithm>
#include <string>

namespace modules::k7167 {

void DataSegments::requireType(std::int16_t segment, Type wanted, const char* member) {
    if (const std::int16_t type = segTypeQ(segment); type != wanted)
        port_.errors.errorReport(kTypeMismatch, "data type(" + std::to_string(type) + ") is mismatch in " + member);
}

void DataSegments::requireDefined(std::int16_t segment, const char* member) {
    if (segTypeQ(segment) != kEmpty) return;
    port_.errors.errorReport(kIllegalSegment,
                             "seg(" + std::to_string(segment) + ") is illegal data segment in " + member);
}

void DataSegments::segCle(std::int16_t segment) {
    const CDspCore::Hold held = port_.dsp.hold();
    port_.run(k7167::segCle, valuesOf(segment));
    places_->free.insert(segment);
}

/// A segment whose number was lost on its way would keep its place until the next reset.
std::int16_t DataSegments::define(const Command& kind, Values values, CommandPort::Words words) {
    port_.checkRange(kind, values);
    const CDspCore::Hold held = port_.dsp.hold();
    if (places_->mayHoldStray)
        for (const std::int16_t segment : places_->free)
            port_.run(k7167::segCle, valuesOf(segment));
    places_->mayHoldStray = true;
    CDspExecParam answer = port_.attempt(kind, values, words);
    places_->mayHoldStray = answer.status() == 0;
    port_.errors.check(answer.status(), kind.failure, kind.line);
    const auto segment = answer.popReturnValue<std::int16_t>();
    if (!kDataSegment.allows(segment)) port_.errors.errorReport(kDataCorrupt, kind.failure);
    places_->free.erase(segment);
    places_->mayHoldStray = false;
    return segment;
}

std::int16_t DataSegments::segPran(std::int32_t coefficient, std::int32_t initialValue) {
    return define(k7167::segPran, valuesOf(coefficient, initialValue));
}

void DataSegments::segPranQ(std::int16_t segment, std::int32_t* coefficient, std::int32_t* initialValue) {
    const CDspCore::Hold held = port_.dsp.hold();
    requireType(segment, kPseudoRandom, "segPranQ()");
    const std::uint32_t which[] = {toDspWord(segment)};
    CDspExecParam answer = port_.ask(k7167::segPran, which);
    give(CommandPort::takeValues(answer, k7167::segPran), coefficient, initialValue);
}

std::int16_t DataSegments::segBloc(std::int32_t bits, const std::uint8_t* data) {
    port_.checkRange(k7167::segBloc, valuesOf(bits));
    const std::span bytes(data, static_cast<std::size_t>(bits + 7) / 8);
    return define(k7167::segBloc, valuesOf(bits), regroupBits<std::uint32_t>(bytes, {8}, {32}));
}

void DataSegments::segBlocQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data) {
    const CDspCore::Hold held = port_.dsp.hold();
    requireType(segment, kBlock, "segBlocQ()");
    segDataBitQ(segment, bits, data);
}

std::int16_t DataSegments::segTypeQ(std::int16_t segment) {
    const auto type = port_.read<std::int32_t>(k7167::segTypeQ, valuesOf(segment));
    return static_cast<std::int16_t>(type == kPseudoRandom || type == kBlock ? type : +kEmpty);
}

void DataSegments::segDataBitQ(std::int16_t segment, std::int32_t* bits, std::uint8_t* data) {
    *bits = 0;
    const CDspCore::Hold held = port_.dsp.hold();
    requireDefined(segment, "segDataBitQ()");
    const ShownPattern shown = showPattern(port_, showDataSegment, valuesOf(segment), kMostSegmentBits);
    *bits = static_cast<std::int32_t>(shown.bits);
    std::ranges::copy(regroupBits<std::uint8_t>(std::span(shown.words), {32}, {8}, (shown.bits + 7) / 8 * 8), data);
}

void DataSegments::clearAll() {
    const CDspCore::Hold held = port_.dsp.hold();
    for (std::int16_t segment = 0; segment <= kDataSegment.highest; ++segment)
        segCle(segment);
    places_->mayHoldStray = false;
}

} // namespace modules::k7167
