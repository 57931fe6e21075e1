#include "modules/vmxt7161/module_store.h"

#include <vector>

namespace modules::k7161 {

namespace {

void check(const CDspExecParam& answer) {
    if (answer.status() != 0) throw CSeqSegErr(answer.status());
}

std::int32_t handleIn(CDspExecParam answer) {
    check(answer);
    answer.popReturnValue<std::uint32_t>();
    answer.popReturnValue<std::uint32_t>();
    return answer.popReturnValue<std::int32_t>();
}

/// A senseless one would spoil every sequence that names it.
std::int32_t checkedNew(std::int32_t dspHandle) {
    if (dspHandle < 0) throw CSeqSegErr(driver_status::kNoAnswer);
    return dspHandle;
}

} // namespace

std::int32_t SegmentStore::sendSegDsp(StoreOperation operation, std::int32_t dspHandle, const SegmentMessage& segment) {
    std::vector<std::uint32_t> words{0};
    if (!isBase_) words = {toDspWord(segment.count), toDspWord(segment.mode)};
    words.insert(words.end(), segment.words.begin(), segment.words.end());
    return handleIn(port_.attempt(isBase_ ? command::baseSegment : command::segment,
                                  valuesOf(segment.type, operation, dspHandle), words));
}

std::int32_t SegmentStore::define(const SegmentMessage& segment) {
    return checkedNew(sendSegDsp(kDefine, kNoHandle, segment));
}

void SegmentStore::redefine(std::int32_t dspHandle, const SegmentMessage& segment) {
    sendSegDsp(kRedefine, dspHandle, segment);
}

void SegmentStore::remove(int type, std::int32_t dspHandle) {
    SegmentMessage empty{type, 0, 0, {}};
    if (isBase_) empty.words = {toDspWord(0.0)};
    sendSegDsp(kDelete, dspHandle, empty);
}

void SegmentStore::removeAll(int type) {
    check(port_.attempt(isBase_ ? command::deleteBaseSegments : command::deleteSegments, valuesOf(type)));
}

std::int32_t SequenceStore::define(std::size_t steps, std::span<const std::uint32_t> stepWords) {
    return checkedNew(send(kDefine, kNoHandle, steps, stepWords));
}

std::int32_t SequenceStore::send(StoreOperation operation, std::int32_t dspHandle, std::size_t steps,
                                 std::span<const std::uint32_t> stepWords) {
    std::vector<std::uint32_t> words{toDspWord(steps)};
    words.insert(words.end(), stepWords.begin(), stepWords.end());
    return handleIn(port_.attempt(command::sequence, valuesOf(type_, operation, dspHandle), words));
}

} // namespace modules::k7161
