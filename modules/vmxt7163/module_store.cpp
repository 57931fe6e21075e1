#include "modules/vmxt7163/module_store.h"

namespace modules::k7163 {

namespace {

enum Command : std::uint32_t {
    kCreateSequence = 500,
    kLoadSequence = 501,
    kDeleteSequence = 504,
    kDefineSegment = 511,
    kRedefineSegment = 512,
    kDeleteSegment = 514,
};

void check(platform::Status status) {
    if (status != 0) throw CSeqSegErr(status);
}

} // namespace

std::int32_t ModuleStore::define(const SegmentMessage& segment) {
    CDspExecParam list(dsp_);
    check(list.pushParam(segment.type, segment.count).pushWords(segment.words).exec(kDefineSegment));
    return list.popReturnValue<std::uint16_t>();
}

void ModuleStore::redefine(std::int32_t dspHandle, const SegmentMessage& segment) {
    CDspExecParam list(dsp_);
    check(list.pushParam(dspHandle, segment.type, segment.count).pushWords(segment.words).exec(kRedefineSegment));
}

void ModuleStore::remove(int type, std::int32_t dspHandle) {
    check(CDspExecParam(dsp_).pushParam(dspHandle, type).exec(kDeleteSegment));
}

std::int32_t ModuleStore::define(std::size_t steps, std::span<const std::uint32_t> stepWords) {
    CDspExecParam list(dsp_);
    check(list.pushParam(steps).exec(kCreateSequence));
    auto dspHandle = list.popReturnValue<std::uint16_t>();
    try {
        check(list.pushParam(dspHandle).pushWords(stepWords).exec(kLoadSequence));
    } catch (...) {
        list.pushParam(dspHandle).execUndo(kDeleteSequence);
        throw;
    }
    return dspHandle;
}

void ModuleStore::remove(std::int32_t dspHandle) {
    check(CDspExecParam(dsp_).pushParam(dspHandle).exec(kDeleteSequence));
}

} // namespace modules::k7163
