#include "capi/meas/jobs/track/triple_track.h"

#include "capi/meas/jobs/writing.h"

#include <algorithm>
#include <numeric>

namespace capi {
namespace {

constexpr Range kSnrProfileTypes{1, 10};

/// The first signal-to-noise form writes in fifths of the turn: its neighbours in the second, both side tracks in the
/// fourth. These gates lie well inside.
constexpr Gate kSecondFifth{gate::kFractions, 0.22, 0.16}, kFourthFifth{gate::kFractions, 0.62, 0.16};

AmplitudeFunction checkedFunction(MeasJobType kind, std::int16_t seqType, std::int16_t measFunc) {
    requireWithin({seq_type::kEraseWriteRead, seq_type::kWriteRead}, seqType, "seqType", kJobSource);
    kJobSource.require(kind != MeasJobType::snrTripleTrack || measFunc == meas_func::kTaa, "measFunc");
    return {measFunc, "measFunc"};
}

std::vector<double> checkedOffsets(Core& core, double start, double stop, std::int16_t points) {
    requireWithin(kProfilePoints, points, "points", kJobSource);
    requireWithin(trackOffsets(core), start, "start", kJobSource);
    requireWithin(trackOffsets(core), stop, "stop", kJobSource);
    return evenSteps(start, stop, points);
}

/// Between which shares of a peak its flank is fitted. A window lies in the middle of the two bounds.
Range levelsOf(const LevelWindow& window) {
    if (window.mode == 0) return {window.low, window.high};
    const double middle = std::midpoint(window.low, window.high);
    return {middle - window.size / 2, middle + window.size / 2};
}

Line flankOf(const Curve& curve, const Range& levels, Side side) {
    return fitLine(curve.flank(levels.min * curve.peak().y, levels.max * curve.peak().y, side));
}

std::optional<Flanks> flanksOfTrack(const Curve& curve, const Range& levels) {
    const Flanks flanks{flankOf(curve, levels, Side::left), flankOf(curve, levels, Side::right)};
    return flanks.left.rises() && flanks.right.falls() ? std::optional(flanks) : std::nullopt;
}

/// Each is the inner flank of one of the two tracks.
std::optional<Flanks> flanksOfGap(const Curve& curve, double middle, const Range& levels) {
    const std::optional<Curve> left = curve.beyond(middle, Side::left), right = curve.beyond(middle, Side::right);
    if (!left || !right) return std::nullopt;
    const Flanks flanks{flankOf(*left, levels, Side::right), flankOf(*right, levels, Side::left)};
    return flanks.left.falls() && flanks.right.rises() ? std::optional(flanks) : std::nullopt;
}

} // namespace

CTripleTrackSeq::CTripleTrackSeq(CTkr7300MeasBase& meas, MeasJobType kind, std::int16_t seqType, std::int16_t measFunc,
                                 double start, double stop, std::int16_t points, bool controlled)
    : CSeqJob(meas, kind), function_(checkedFunction(kind, seqType, measFunc)),
      offsets_(checkedOffsets(meas.core, start, stop, points)), controlled_(controlled),
      gapErasure_(Primitive::erase(meas.core)), reads_(addParts(seqType)) {}

const TripleTrack& CTripleTrackSeq::settings() const {
    if (!isSnrForm()) return meas.settings.tripleTrack;
    return typeId() == MeasJobType::snrTripleTrack ? meas.settings.snrTripleTrack : meas.settings.snrTripleTrackNs;
}

std::array<Read, CTripleTrackSeq::kParts> CTripleTrackSeq::addParts(std::int16_t seqType) const {
    const CMeasPrimitiveSet& set = meas.primitives();
    std::vector<Segment> track{
        Segment(meas.core, 1, {set.moveWriteOffset, controlled_ ? set.profileMarkWriteLast : set.write})};
    if (seqType == seq_type::kEraseWriteRead && isSnrForm()) {
        const EraseBand& band = static_cast<const SnrTripleTrack&>(settings()).eraseBand;
        track.insert(track.begin(), eraseBandSegment(meas, -band.range, band.range, band.pitch));
    } else if (seqType == seq_type::kEraseWriteRead) {
        track.insert(track.begin(), set.createStandardEraseSegment());
    }

    const Segment gap(meas.core, 1, {set.moveWriteOffset, gapErasure_});
    const auto parts = [&](const Segment& neighbours, const std::vector<Segment>& sideTracks) {
        return std::array{addPart(track, kAlone), addPart({neighbours}, kSqueezed), addPart(sideTracks, kGap)};
    };
    if (controlled_) return parts(set.tripleTrackMarkedNeighbours, {set.tripleTrackMarkedWrites, gap});
    if (!isSnrForm()) return parts(set.tripleTrackNeighbours, {set.tripleTrackWrites, gap});
    if (typeId() == MeasJobType::snrTripleTrackNs)
        return parts(set.snrTripleTrackNsNeighbours, {set.snrTripleTrackNsWrites, gap});
    return parts(set.snrTripleTrackNeighbours, {set.snrTripleTrackWriteB, set.snrTripleTrackWriteC, gap});
}

// Each is a sequence of its own, because the first says where the third writes.
Read CTripleTrackSeq::addPart(const std::vector<Segment>& writes, Part part) const {
    if (controlled_) return {Sequence::of(meas.core, writes), {}, 0};
    const Sequence sequence(meas.core);
    for (const Segment& segment : writes)
        sequence.add(segment);
    const bool readsAFifth = typeId() == MeasJobType::snrTripleTrack && part != kAlone;
    const Primitive step = readsAFifth
                               ? Primitive::read(meas.core, pattern::kSelected, instrument::kParametric, option::kTaa)
                                     .gated(part == kSqueezed ? kSecondFifth : kFourthFifth)
                               : function_.read(meas);
    const Read read = addScan(meas, sequence, offsets_, step);
    sequence.setup();
    return read;
}

void CTripleTrackSeq::run() {
    profiles_ = {};
    failure_ = 0;
    try {
        takeParts();
    } catch (const CTestErrorInfo& error) {
        failure_ = error.qryCode();
        throw;
    }
}

void CTripleTrackSeq::takeParts() {
    if (controlled_) gapErasure_.gated({gate::kDelayOnly, 2 * meas.settings.profileMarkGates.period()});
    squeeze_ = settings().position.squeeze;
    const Range levels = levelsOf(settings().window);
    for (Part part : {kAlone, kSqueezed}) {
        Profile& profile = take(part);
        profile.flanks = flanksOfTrack(profile.curve, levels);
    }

    const Profile& alone = *profiles_[kAlone];
    if (!alone.flanks) return;
    const Edges track = alone.flanks->at(alone.curve.peak().y / 2);
    placeSideTracks(settings().position.otrcWrite * track.width());
    Profile& gap = take(kGap);
    gap.flanks = flanksOfGap(gap.curve, track.middle(), levels);
}

CTripleTrackSeq::Profile& CTripleTrackSeq::take(Part part) {
    const Read& read = reads_[part];
    function_.tune(meas, read.sequence);
    meas.runner.runSequence(read.sequence.handle());
    std::optional<MarkedScan> scan;
    if (controlled_) {
        if (part == kAlone) marks_.emplace(meas); // now that the band has been erased
        scan = marks_->scan(offsets_, function_);
    }
    Series amplitudes = seriesOf(function_.amplitudeType(), scan ? scan->readings : read.results());
    if (scan) amplitudes = scan->movedTo(offsets_, amplitudes);
    return profiles_[part].emplace(Profile{Curve(offsets_, amplitudes.values), amplitudes.status, {}, scan});
}

void CTripleTrackSeq::placeSideTracks(double distance) const {
    const CMeasPrimitiveSet& set = meas.primitives();
    const Range reach = trackOffsets(meas.core);
    const double track = answer(meas.core, &Core::writeTrackOffsetQ);
    const double one = reach.clamp(track + distance);
    const double other = reach.clamp(track - distance);
    if (typeId() == MeasJobType::snrTripleTrack) {
        set.snrTripleTrackWriteB.value(parameter::kTrackOffset, one);
        set.snrTripleTrackWriteC.value(parameter::kTrackOffset, other);
    } else if (controlled_) {
        set.tripleTrackMarkedWrites.sweep(parameter::kTrackOffset, one, other);
    } else {
        (isSnrForm() ? set.snrTripleTrackNsWrites : set.tripleTrackWrites).sweep(parameter::kTrackOffset, one, other);
    }
}

void CTripleTrackSeq::print(std::uint32_t fileDescriptor) {
    for (const Read& read : reads_)
        meas.core.printSequence(fileDescriptor, read.sequence.handle());
}

void CTripleTrackSeq::checkDataType(std::int16_t dataType) const {
    kJobSource.require(dataType == function_.amplitudeType(), "dataType");
}

std::int32_t CTripleTrackSeq::resultsQ(std::int16_t dataType, std::int16_t centre, double* width, double* flankWidth,
                                       double* offset, double* peak, double* squeezed, double* offTrackCapability,
                                       double* clearance) const {
    checkDataType(dataType);
    TrackShape::check(centre);
    const auto& [alone, between, gap] = profiles_;
    if (!alone) return tkr7300_ERROR_DATA_CORRUPT;
    const Point top = alone->curve.peak();
    *peak = top.y;
    if (between) *squeezed = quotient(between->curve.at(top.x), top.y);

    // An error of the measurement says more than the flanks that it has spoilt.
    std::int32_t status = failure_;
    for (const std::optional<Profile>& profile : profiles_)
        if (profile) status = graverOf(status, profile->status);
    const std::int32_t withoutFlanks = status < 0 ? status : tkr7300_ERROR_PEAK_NOT_FOUND;
    if (!alone->flanks) return withoutFlanks;

    const TrackShape shape{*alone->flanks, 0, top};
    *width = shape.width();
    *flankWidth = shape.flankWidth();
    *offset = shape.centre(centre);
    *clearance = squeeze_ - shape.flanks.at(0).width() / 2;
    if (!gap) return status < 0 ? status : tkr7300_ERROR_DATA_CORRUPT;
    if (!gap->flanks) return withoutFlanks;
    *offTrackCapability = gap->flanks->at(0).width() / 2;
    return status;
}

std::int32_t CTripleTrackSeq::profileQ(std::int16_t dataType, std::int16_t profileType, std::int16_t correction,
                                       double* values, double* leftSlope, double* leftIntercept, double* rightSlope,
                                       double* rightIntercept) const {
    if (isSnrForm()) checkDataType(dataType);
    requireWithin(isSnrForm() ? kSnrProfileTypes : Range{1, kParts}, profileType, "profileType", kJobSource);
    checkDataType(dataType);
    const auto part = static_cast<std::size_t>(profileType - 1);
    if (part >= kParts || !profiles_[part]) return tkr7300_ERROR_DATA_CORRUPT;

    const Profile& profile = *profiles_[part];
    const double unit = isSnrForm() ? 1 : profiles_[kAlone]->curve.peak().y;
    const Curve curve = profile.scan && correction == 0
                            ? Curve(offsets_, seriesOf(dataType, profile.scan->readings).values)
                            : profile.curve;
    std::ranges::transform(curve.points(), values, [&](const Point& point) { return quotient(point.y, unit); });
    if (profile.flanks) {
        *leftSlope = quotient(profile.flanks->left.slope, unit);
        *leftIntercept = quotient(profile.flanks->left.intercept, unit);
        *rightSlope = quotient(profile.flanks->right.slope, unit);
        *rightIntercept = quotient(profile.flanks->right.intercept, unit);
    }
    return profile.status;
}

void CTripleTrackSeq::markDataQ(std::int16_t markType, std::int16_t profileType, double* levels) const {
    requireWithin(mark_type::kAll, markType, "dataType", kJobSource);
    if (!controlled_) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    requireWithin({1, kParts}, profileType, "profileType", kJobSource);
    const Curve byOffset(offsets_, completed(profiles_[profileType - 1]).scan->markLevels(markType));
    std::ranges::transform(byOffset.points(), levels, &Point::y);
}

} // namespace capi
