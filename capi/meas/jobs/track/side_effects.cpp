#include "capi/meas/jobs/track/side_effects.h"

namespace capi {
namespace {

Primitive moveTo(Core& core, double offset) {
    requireWithin(trackOffsets(core), offset, "offset", kJobSource);
    return Primitive::move(core).absolute(parameter::kTrackOffset, offset);
}

/// What lay beside the track before must not be taken for the track.
Read readWhole(CTkr7300MeasBase& meas, const Sequence& sequence, const Primitive& aside, std::int16_t averages) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    sequence.add(Segment(meas.core, 1, {aside, primitives.eraseStandard}));
    return writeThenRead(meas, sequence, seq_type::kEraseWriteRead, primitives.write, primitives.readTaa, averages);
}

Read readAffected(CTkr7300MeasBase& meas, const Sequence& sequence, MeasJobType kind, const Primitive& aside,
                  std::int16_t averages) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    sequence.add(kind == MeasJobType::sideErase
                     ? Segment(meas.core, 1, {aside, primitives.write, primitives.moveReadOffset})
                     : Segment(meas.core, 1, {aside}));
    return addRead(sequence, Segment(meas.core, averages), primitives.readTaa);
}

} // namespace

CSideEffectSeq::CSideEffectSeq(CTkr7300MeasBase& meas, MeasJobType kind, std::int16_t averages, double offset)
    : SeriesJob(meas, kind, checkedAverages(averages, kMostPairs / 2)), aside_(moveTo(meas.core, offset)),
      whole_(readWhole(meas, sequence, aside_, averages)),
      affected_(readAffected(meas, sequence, kind, aside_, averages)) {
    sequence.setup();
}

} // namespace capi
