#include "modules/common/sequences/module_store.h"

namespace modules {

namespace {

void check(platform::Status status) {
    if (status != 0) throw CSeqSegErr(status);
}

} // namespace

/// A parameter list that begins with which segment is meant.
CDspExecParam ModuleStore::naming(int type, std::int32_t dspHandle) {
    CDspExecParam list(dsp_);
    return createsEmpty() ? list.pushParam(type, dspHandle) : list.pushParam(dspHandle, type);
}

/// A senseless one would spoil every sequence that names it.
std::int32_t ModuleStore::takeHandle(CDspExecParam& answer) const {
    const auto handle = answer.popReturnValue<std::int32_t>();
    if (handle < 0) throw CSeqSegErr(driver_status::kNoAnswer);
    return createsEmpty() ? handle : static_cast<std::uint16_t>(handle);
}

std::int32_t ModuleStore::define(const SegmentMessage& segment) {
    const CDspCore::Hold held = dsp_.hold();
    CDspExecParam list(dsp_);
    list.pushParam(segment.type);
    if (!createsEmpty()) list.pushParam(segment.words.size()).pushWords(segment.words);
    check(list.exec(commands_.createSegment));
    const std::int32_t dspHandle = takeHandle(list);
    try {
        if (createsEmpty()) redefine(dspHandle, segment);
    } catch (...) {
        naming(segment.type, dspHandle).execUndo(commands_.deleteSegment);
        throw;
    }
    return dspHandle;
}

void ModuleStore::redefine(std::int32_t dspHandle, const SegmentMessage& segment) {
    CDspExecParam list = naming(segment.type, dspHandle);
    check(list.pushParam(segment.words.size()).pushWords(segment.words).exec(commands_.loadSegment));
}

void ModuleStore::remove(int type, std::int32_t dspHandle) {
    check(naming(type, dspHandle).exec(commands_.deleteSegment));
}

void ModuleStore::removeAll(int type) {
    if (commands_.deleteSegments != 0) check(CDspExecParam(dsp_).pushParam(type).exec(commands_.deleteSegments));
}

std::int32_t ModuleStore::define(std::size_t steps, std::span<const std::uint32_t> stepWords) {
    const CDspCore::Hold held = dsp_.hold();
    CDspExecParam list(dsp_);
    if (!createsEmpty()) list.pushParam(steps);
    check(list.exec(commands_.createSequence));
    const std::int32_t dspHandle = takeHandle(list);
    try {
        list.pushParam(dspHandle);
        if (createsEmpty()) list.pushParam(steps);
        check(list.pushWords(stepWords).exec(commands_.loadSequence));
    } catch (...) {
        list.pushParam(dspHandle).execUndo(commands_.deleteSequence);
        throw;
    }
    return dspHandle;
}

void ModuleStore::remove(std::int32_t dspHandle) {
    check(CDspExecParam(dsp_).pushParam(dspHandle).exec(commands_.deleteSequence));
}

void ModuleStore::removeAll() {
    if (commands_.deleteSequences != 0) check(CDspExecParam(dsp_).exec(commands_.deleteSequences));
}

} // namespace modules
