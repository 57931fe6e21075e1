#include "capi/meas/jobs/writing.h"

#include "capi/meas/measurement_base.h"

#include <cmath>

namespace capi {
namespace {

constexpr Range kBandRanges{0, 6e-6};

double checkedOffset(Core& core, double offset, const char* name = "offset") {
    trackOffsets(core).require(offset, name, kJobSource);
    return offset;
}

void checkBandStart(Core& core, double start, double pitch) {
    checkedOffset(core, start, "offsStart");
    kErasePitches.require(pitch, "pitch", kJobSource);
}

} // namespace

CWriteEraseSeq::CWriteEraseSeq(CTkr7300MeasBase& meas, MeasJobType kind, double offset)
    : CMeasSeq(meas, kind), steps_(meas.core), offset_(checkedOffset(meas.core, offset)) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    steps_.add(primitives.moveTrack);
    if (kind != MeasJobType::write) steps_.add(primitives.eraseStandard);
    if (kind != MeasJobType::erase) steps_.add(primitives.write);
    sequence.add(steps_.value(parameter::kTrackOffset, offset));
    sequence.setup();
}

CWriteEraseSeq& CWriteEraseSeq::setOffset(double offset) {
    if (checkedOffset(meas.core, offset) != offset_) steps_.value(parameter::kTrackOffset, offset);
    offset_ = offset;
    return *this;
}

std::int32_t stepsAcross(double distance, double pitch) {
    constexpr double kRoundingError = 1e-6; // must not cost a step
    return static_cast<std::int32_t>(std::ceil(std::abs(distance) / pitch - kRoundingError));
}

Segment eraseBandSegment(CTkr7300MeasBase& meas, double start, double stop, double pitch) {
    const auto tracks = static_cast<std::int16_t>(stepsAcross(stop - start, pitch) + 1);
    const Segment band(meas.core, tracks, {meas.primitives().moveTrack, meas.primitives().eraseStandard});
    return band.sweep(parameter::kTrackOffset, start, stop);
}

CEraseBandSeq::CEraseBandSeq(CTkr7300MeasBase& meas, double start, double stop, double pitch)
    : CMeasSeq(meas, MeasJobType::other) {
    checkBandStart(meas.core, start, pitch);
    sequence.add(eraseBandSegment(meas, start, checkedOffset(meas.core, stop, "offsStop"), pitch));
    sequence.setup();
}

CEraseBandSeq::CEraseBandSeq(CTkr7300MeasBase& meas, double range, double pitch) : CMeasSeq(meas, MeasJobType::other) {
    checkBandStart(meas.core, -range, pitch);
    kBandRanges.require(range, "range", kJobSource);
    sequence.add(eraseBandSegment(meas, -range, checkedOffset(meas.core, range, "offsStop"), pitch));
    sequence.setup();
}

CMultipleWriteSeq::CMultipleWriteSeq(CTkr7300MeasBase& meas, MeasJobType kind, double offset, std::int32_t count)
    : CSeqJob(meas, kind), offset_(checkedOffset(meas.core, offset)), count_(count) {
    kCounts.require(count, "counts", kJobSource);
}

void CMultipleWriteSeq::run() {
    const auto repeat = typeId() == MeasJobType::write ? &Core::execMultiWrite : &Core::execMultiErase;
    meas.runner.execBuiltIn(repeat, count_, offset_);
}

void CFreeRunWriteSeq::run() { meas.runner.execFreeRunWrite(); }

} // namespace capi
