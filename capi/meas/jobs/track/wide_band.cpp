#include "capi/meas/jobs/track/wide_band.h"

#include "capi/meas/evaluation/curve.h"
#include "capi/meas/jobs/writing.h"
#include "core/errors/recovery.h"

#include <algorithm>

namespace capi {
namespace {

constexpr Range kRanges{0, 0.0475};
constexpr Range kSearchPitches{6e-8, 6e-6};
constexpr std::int16_t kOnATrack = 0; // the core's track mode

double checkedStep(double range, double pitch, const Range& pitches) {
    requireWithin(kRanges, range, "range", kJobSource);
    requireWithin(pitches, pitch, "pitch", kJobSource);
    const std::int32_t steps = stepsAcross(range, pitch);
    return steps > 0 ? range / steps : pitch;
}

/// As many points as the fine positioner reaches to both sides, or as the band has.
std::int16_t pointsOfBatch(Core& core, double range, double step) {
    const Range reach = trackOffsets(core);
    return static_cast<std::int16_t>(stepsWithin(std::min(range, 2 * std::min(reach.max, -reach.min)), step) + 1);
}

} // namespace

// A positive offset counts towards the spindle, so the points of a batch run outwards like the batches.
WideBandJob::WideBandJob(CTkr7300MeasBase& meas, MeasJobType type, double range, double pitch, const Range& pitches)
    : CMeasSeq(meas, type), range_(range), step_(checkedStep(range, pitch, pitches)),
      batch(meas.core, pointsOfBatch(meas.core, range, step_), {meas.primitives().moveTrack}) {
    const Range reach = trackOffsets(meas.core);
    const double half = std::min({(batch.loops() - 1) * step_ / 2, reach.max, -reach.min});
    batch.sweep(parameter::kTrackOffset, half, -half);
}

/// With the place where the head stands, should that lie outside.
Range WideBandJob::dataArea() const {
    double inner = 0, pitch = 0;
    std::int32_t tracks = 0;
    meas.core.dataArea_Q(&inner, &tracks, &pitch);
    return {std::min(inner, start_.radius), std::max(answer(meas.core, &Core::dataAreaOuterRadius_Q), start_.radius)};
}

void WideBandJob::cross(const AfterBatch& afterBatch) {
    start_ = {};
    hasMoved_ = false;
    meas.core.headPosition_Q(&start_.radius, &start_.skew);
    if (answer(meas.core, &Core::trackMode_Q) == kOnATrack) start_.track = answer(meas.core, &Core::track_Q);

    const double half = (batch.loops() - 1) * step_ / 2;
    const bool isOneBatch = stepsAcross(range_, step_) < batch.loops();
    const double toOutermostStop = isOneBatch ? 0 : range_ / 2 - half;
    const Range area = dataArea();
    const double first = std::max(start_.radius - toOutermostStop, area.min);
    const double last = std::min(start_.radius + toOutermostStop, area.max);
    const auto stops = static_cast<std::size_t>(stepsAcross(last - first, batch.loops() * step_)) + 1;

    const auto takeBatches = [&] {
        for (double stop : evenSteps(first, last, stops)) {
            meas.runner.checkAbort();
            if (!isOneBatch) {
                hasMoved_ = true;
                moveHeadTo(stop);
            }
            CMeasSeq::run();
            if (afterBatch) afterBatch(evenSteps(stop - half, stop + half, batch.loops()));
        }
    };
    core::undoingOnFailure(takeBatches, [this] { returnToStart(); });
}

void WideBandJob::moveHeadTo(double radius) const {
    const Range area = dataArea();
    meas.core.headPosition(area.clamp(radius), start_.skew);
}

void WideBandJob::returnToStart() const {
    if (!hasMoved_ || !answer(meas.core, &Core::driveState_Q)) return; // after a fault nothing may move
    if (start_.track)
        meas.core.track(*start_.track);
    else
        moveHeadTo(start_.radius);
}

CEraseWideBandSeq::CEraseWideBandSeq(CTkr7300MeasBase& meas, double range, double pitch)
    : WideBandJob(meas, MeasJobType::wideErase, range, pitch, kErasePitches) {
    batch.add(meas.primitives().eraseStandard);
    sequence.add(batch);
    sequence.setup();
}

void CEraseWideBandSeq::run() {
    cross();
    returnToStart();
}

CSearchTrackSeq::CSearchTrackSeq(CTkr7300MeasBase& meas, double range, double pitch, std::int16_t measFunc)
    : WideBandJob(meas, MeasJobType::trackSearch, range, pitch, kSearchPitches), function_(measFunc, "measFunc"),
      read_(addRead(sequence, batch, function_.read(meas))) {
    sequence.setup();
}

// Most points lie off any track and some are too weak or too strong for the module, so their statuses say nothing.
void CSearchTrackSeq::run() {
    function_.tune(meas, sequence);
    std::optional<Point> best;
    cross([&](std::span<const double> radii) {
        const Point peak = Curve(radii, seriesOf(function_.amplitudeType(), read_.results()).values).peak();
        if (!best || peak.y > best->y) best = peak;
    });
    core::undoingOnFailure([&] { moveHeadTo(best->x + answer(meas.core, &Core::readTrackOffsetQ)); },
                           [this] { returnToStart(); });
}

} // namespace capi
