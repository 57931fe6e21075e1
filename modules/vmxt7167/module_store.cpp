#include "modules/vmxt7167/module_store.h"

namespace modules::k7167 {

namespace {

enum Command : std::uint32_t {
    kCreateSequence = 100,
    kLoadSequence = 101,
    kDeleteSequence = 102,
    kDeleteSequences = 103,
    kCreateSegment = 105,
    kLoadSegment = 106,
    kDeleteSegment = 107,
    kDeleteSegments = 108,
};

void check(platform::Status status) {
    if (status != 0) throw CSeqSegErr(status);
}

} // namespace

std::int32_t ModuleStore::define(const SegmentMessage& segment) {
    CDspExecParam list(dsp_);
    check(list.pushParam(segment.type).exec(kCreateSegment));
    auto dspHandle = list.popReturnValue<std::int32_t>();
    try {
        redefine(dspHandle, segment);
    } catch (...) {
        list.pushParam(segment.type, dspHandle).execUndo(kDeleteSegment);
        throw;
    }
    return dspHandle;
}

void ModuleStore::redefine(std::int32_t dspHandle, const SegmentMessage& segment) {
    CDspExecParam list(dsp_);
    check(list.pushParam(segment.type, dspHandle, segment.words.size()).pushWords(segment.words).exec(kLoadSegment));
}

void ModuleStore::remove(int type, std::int32_t dspHandle) {
    check(CDspExecParam(dsp_).pushParam(type, dspHandle).exec(kDeleteSegment));
}

void ModuleStore::removeAll(int type) { check(CDspExecParam(dsp_).pushParam(type).exec(kDeleteSegments)); }

std::int32_t ModuleStore::define(std::size_t steps, std::span<const std::uint32_t> stepWords) {
    CDspExecParam list(dsp_);
    check(list.exec(kCreateSequence));
    auto dspHandle = list.popReturnValue<std::int32_t>();
    try {
        check(list.pushParam(dspHandle, steps).pushWords(stepWords).exec(kLoadSequence));
    } catch (...) {
        list.pushParam(dspHandle).execUndo(kDeleteSequence);
        throw;
    }
    return dspHandle;
}

void ModuleStore::remove(std::int32_t dspHandle) {
    check(CDspExecParam(dsp_).pushParam(dspHandle).exec(kDeleteSequence));
}

void ModuleStore::removeAll() { check(CDspExecParam(dsp_).exec(kDeleteSequences)); }

} // namespace modules::k7167
