#include "capi/meas/jobs/track/track_profile.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace capi {
namespace {

constexpr double kLowestValue = -1; // as a base level

std::int16_t checkedMode(std::int16_t mode) {
    requireWithin({scan_mode::kForward, scan_mode::kBoth}, mode, "mode", kJobSource);
    return mode;
}

std::int16_t checkedEraseMode(std::int16_t mode) {
    using Job = CMicroTrackProfileSeq;
    requireWithin({Job::kOneSide, Job::kBothSides}, mode, "erasMode", kJobSource);
    return mode;
}

} // namespace

Read addScan(CTkr7300MeasBase& meas, const Sequence& sequence, std::span<const double> offsets, const Primitive& read) {
    const Segment scan(meas.core, static_cast<std::int16_t>(offsets.size()), {meas.primitives().moveTrack});
    return addRead(sequence, scan.list(parameter::kTrackOffset, offsets), read);
}

double TrackShape::centre(std::int16_t which) const {
    if (which == kAtPeak) return peak.x;
    return which == kAtApex ? flanks.apex() : flanks.at((base + peak.y) / 2).middle();
}

CTrackProfileSeq::CTrackProfileSeq(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t mode, std::int16_t measFunc,
                                   std::int16_t points, const double* offsets)
    : CMeasSeq(meas, type), mode(checkedMode(mode)),
      offsets(checkedList(points, static_cast<std::int32_t>(kProfilePoints.max), "points", offsets,
                          trackOffsets(meas.core), "offset[]")),
      function(measFunc, "") {}

CTrackProfileSeq::CTrackProfileSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int16_t mode,
                                   std::int16_t measFunc, std::int16_t points, const double* offsets)
    : CTrackProfileSeq(meas, MeasJobType::trackProfile, mode, measFunc, points, offsets) {
    addWriting(seqType, seq_type::kRead);
    addScans();
}

void CTrackProfileSeq::addWriting(std::int16_t seqType, std::int16_t lastType) {
    kJobSource.require(seq_type::kEraseWriteRead <= seqType && seqType <= lastType, "seqType");
    const CMeasPrimitiveSet& primitives = meas.primitives();
    if (seqType == seq_type::kEraseWriteRead) sequence.add(primitives.createStandardEraseSegment());
    if (seqType != seq_type::kRead) sequence.add(Segment(meas.core, 1, {primitives.moveWriteOffset, primitives.write}));
}

void CTrackProfileSeq::addScans() {
    const std::vector<double> reversed(offsets.rbegin(), offsets.rend());
    if (mode != scan_mode::kBackward) forward_ = addScan(meas, sequence, offsets, function.read(meas));
    if (mode != scan_mode::kForward) backward_ = addScan(meas, sequence, reversed, function.read(meas));
    sequence.setup();
}

void CTrackProfileSeq::run() {
    function.tune(meas, sequence);
    CMeasSeq::run();
}

Series CTrackProfileSeq::byDirection(std::int16_t which, const std::function<Series(bool forward)>& scan) const {
    requireWithin({direction::kMean, direction::kBackward}, which, "", kJobSource);
    const bool forward = mode != scan_mode::kBackward && which != direction::kBackward,
               backward = mode != scan_mode::kForward && which != direction::kForward;
    if (!forward && !backward) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);

    if (!backward) return scan(true);
    Series back = scan(false);
    std::ranges::reverse(back.values);
    if (!forward) return back;
    return combine(scan(true), back, [](double a, double b) { return std::midpoint(a, b); });
}

Series CTrackProfileSeq::valuesOf(const Readings& readings, std::int16_t dataType) const {
    kJobSource.require(dataTypesOf(meas_func::kTaa).holds(dataType) || dataType == data_type::kNarrowBand);
    if (!function.dataTypes().holds(dataType)) kJobSource.raise(tkr7300_ERROR_INV_DATA_TYPE);
    return seriesOf(dataType, readings);
}

Series CTrackProfileSeq::profile(std::int16_t direction, std::int16_t dataType, bool) const {
    return byDirection(direction,
                       [&](bool forward) { return valuesOf((forward ? forward_ : backward_)->results(), dataType); });
}

void CTrackProfileSeq::requireTwoPoints() const {
    if (offsets.size() < 2) kJobSource.raise(tkr7300_ERROR_PEAK_NOT_FOUND);
}

Edges CTrackProfileSeq::halfHeight(std::int16_t dataType) const {
    requireTwoPoints();
    return Curve(offsets, profile(direction::kMean, dataType).values).halfHeight();
}

std::int32_t CTrackProfileSeq::dataQ(std::int16_t direction, std::int16_t dataType, std::int16_t correction,
                                     double* values) const {
    return profile(direction, dataType, correction != 0).copyTo(values);
}

std::int32_t CTrackProfileSeq::trackWidthQ(std::int16_t dataType, double* width) const {
    *width = halfHeight(dataType).width();
    return profile(direction::kMean, dataType).status;
}

std::int32_t CTrackProfileSeq::readWriteOffsetQ(std::int16_t dataType, double* offset) const {
    *offset = halfHeight(dataType).middle();
    return profile(direction::kMean, dataType).status;
}

std::int32_t CTrackProfileSeq::offsetAndWidthQ(std::int16_t dataType, double baseLevel, std::int16_t centre, double low,
                                               double high, std::int16_t correction, double* offset, double* flankWidth,
                                               double* width) const {
    requireWithin(kFraction, low, "thresLow", kJobSource);
    requireWithin(kFraction, high, "thresHigh", kJobSource);
    kJobSource.require(high > low, "thresHigh or thresLow");
    kJobSource.require(baseLevel == kLowestValue || kFraction.holds(baseLevel), "level0pct");
    TrackShape::check(centre);
    requireTwoPoints();

    const Series values = profile(direction::kMean, dataType, correction != 0);
    const Curve curve(offsets, values.values);
    const double base = baseLevel == kLowestValue ? curve.lowest() : baseLevel, top = curve.peak().y;
    const TrackShape shape{curve.flanks(std::lerp(base, top, low), std::lerp(base, top, high)), base, curve.peak()};
    *offset = shape.centre(centre);
    *flankWidth = shape.flankWidth();
    *width = shape.width();
    return values.status;
}

// The erase mode is also the number of erasures.
CMicroTrackProfileSeq::CMicroTrackProfileSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int16_t mode,
                                             std::int16_t eraseMode, double position, std::int16_t points,
                                             const double* offsets)
    : CTrackProfileSeq(meas, MeasJobType::microTrackProfile, mode, meas_func::kNarrowBand, points, offsets),
      trimming_(meas.core, checkedEraseMode(eraseMode),
                {meas.primitives().moveTrack, meas.primitives().eraseStandard}) {
    addWriting(seqType, seq_type::kWriteRead);
    erasePosition(position);
    sequence.add(trimming_);
    addScans();
}

void CMicroTrackProfileSeq::erasePosition(double position) {
    requireWithin(trackOffsets(meas.core), position, "erasPos", kJobSource);
    trimming_.list(parameter::kTrackOffset, evenSteps(position, -position, trimming_.loops()));
}

} // namespace capi
