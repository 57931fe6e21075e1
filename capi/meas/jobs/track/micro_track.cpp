#include "capi/meas/jobs/track/micro_track.h"

#include "capi/meas/jobs/writing.h"

#include <algorithm>

namespace capi {
namespace {

double amplitudeBy(CNarrowBandTaaSeq& job) {
    job.run();
    const Series amplitudes = job.series();
    if (amplitudes.status < 0) kJobSource.raise(amplitudes.status);
    return amplitudes.statistics().mean;
}

} // namespace

CMicroTrackSeq::CMicroTrackSeq(CTkr7300MeasBase& meas)
    : CSeqJob(meas, MeasJobType::microTrack), writing_(meas, seq_type::kEraseWriteRead, 1),
      reading_(meas, seq_type::kRead, 1) {}

void CMicroTrackSeq::run() {
    const auto [start, step, ratio] = meas.settings.microTrack;
    const double wanted = ratio * amplitudeBy(writing_);
    for (std::int32_t steps = 0; steps <= stepsWithin(start, step); ++steps) {
        trim(start - steps * step);
        if (amplitudeBy(reading_) <= wanted) return;
    }
    kJobSource.raise(tkr7300_ERROR_MICRO_TRACK_FAILED);
}

void CMicroTrackSeq::trim(double distance) {
    const Range reach = trackOffsets(meas.core);
    const double track = answer(meas.core, &Core::writeTrackOffsetQ);
    for (double offset : {track + distance, track - distance})
        meas.kept<StandingErase>().setOffset(reach.clamp(offset)).run();
}

} // namespace capi
