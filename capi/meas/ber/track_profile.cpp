#include "capi/meas/ber/track_profile.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

constexpr std::int16_t kBerDataType = 16;

struct Point {
    double offset;
    double rate;
};

/// Between a point at or below the threshold and its outer neighbour.
double crossing(Point inner, Point outer, double threshold) {
    if (inner.rate == 0 || inner.rate == outer.rate) return outer.offset;
    if (threshold == inner.rate) return inner.offset;
    if (threshold == outer.rate) return outer.offset;
    return inner.offset + (std::log10(threshold) - std::log10(inner.rate)) * (inner.offset - outer.offset) /
                              (std::log10(inner.rate) - std::log10(outer.rate));
}

[[noreturn]] void raiseNotFound() { kBerSource.raise(tkr7300_ERROR_THRESHOLD_NOT_FOUND); }

} // namespace

Range otcEdges(std::span<const double> offsets, std::span<const double> rates, double threshold) {
    if (rates.front() < threshold || rates.back() < threshold) raiseNotFound();
    const auto at = [&](std::ptrdiff_t i) { return Point{offsets[i], rates[i]}; };
    std::ptrdiff_t left = 1, right = std::ssize(rates) - 2;
    while (left <= right && rates[left] > threshold)
        ++left;
    while (left <= right && rates[right] > threshold)
        --right;
    if (right < left) raiseNotFound();
    return {crossing(at(left), at(left - 1), threshold), crossing(at(right), at(right + 1), threshold)};
}

CBerTrackProfileSeq::CBerTrackProfileSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int16_t measFunc,
                                         std::int16_t points, double range, std::int16_t ave,
                                         std::optional<Sequence> outerWriteSequence)
    : CSeqJob(meas, MeasJobType::berTrackProfile), points_(points), ave_(ave), range_(range),
      writesItself_(seqType != seq_type::kRead && !outerWriteSequence), write_(std::move(outerWriteSequence)) {
    requireWithin(kBerSequenceTypes, seqType, "seqType", kBerSource);
    kBerSource.require(measFunc == option::kBer);
    requireWithin(kProfilePoints, points, "points", kBerSource);
    kBerSource.require(0 < range && range <= trackOffsets(meas.core).max, "range");
    requireWithin({1, 100}, ave, "ave", kBerSource);

    if (writesItself_ && seqType == seq_type::kEraseWriteRead) erase_ = bandErasure(meas);
    followAdjacentTracks();
    const auto makeRead = [&](std::optional<ChannelRead>& read, int count) {
        const CMeasPrimitiveSet& p = meas.primitives();
        read.emplace(meas, std::vector<Segment>(), Segment(meas.core, static_cast<std::int16_t>(count), {p.moveTrack}),
                     p.bertReadOption11);
    };
    const int downward = points / 2 + 1;
    if (points > downward) makeRead(up_, points - downward);
    makeRead(down_, downward);
    placeReads();
}

void CBerTrackProfileSeq::followAdjacentTracks() {
    const AdjacentTracks& wanted = meas.settings.berAdjacentTracks;
    if (!writesItself_ || written_ == wanted) return;
    std::vector<Segment> segments;
    if (wanted.backType != Neighbours::kNone) segments.push_back(neighbourSegment(meas, Neighbours::backOf(wanted)));
    segments.push_back(centreWriteSegment(meas));
    if (wanted.foreType != Neighbours::kNone) segments.push_back(neighbourSegment(meas, Neighbours::foreOf(wanted)));
    write_ = Sequence::of(meas.core, segments);
    written_ = wanted;
}

void CBerTrackProfileSeq::placeReads() {
    const double centre = answer(meas.core, &Core::readTrackOffsetQ);
    if (centre_ == centre) return;
    centre_.reset();
    const Range reach = trackOffsets(meas.core);
    offsets_.assign(points_, centre);
    for (int i = 0; points_ > 1 && i < points_; ++i)
        offsets_[i] = reach.clamp((centre - range_) + 2 * i * range_ / (points_ - 1));

    const auto firstUpward = offsets_.begin() + points_ / 2 + 1;
    if (up_) up_->segment.list(parameter::kTrackOffset, {firstUpward, offsets_.end()});
    down_->segment.list(parameter::kTrackOffset, std::vector(std::make_reverse_iterator(firstUpward), offsets_.rend()));
    centre_ = centre;
}

/// Sectors that are worse than this are not counted. Mode 0 puts it a decade or two above the capability's threshold.
void CBerTrackProfileSeq::setErrorThreshold(const RateFormula& rateOf) const {
    if (!answer(meas.core, &Core::errorThresholdSupportQ)) return;
    const Settings& settings = meas.settings;
    double threshold = settings.berErrorThreshold;
    if (settings.berErrorThresholdMode == 0)
        threshold =
            settings.berOtcThreshold == 0 ? 0 : std::pow(10, std::ceil(std::log10(settings.berOtcThreshold)) + 1);
    const double ofBytes = std::min(rateOf.byteRate(threshold), 1.0);
    if (up_) up_->sequence.configure(config::kErrorThreshold, ofBytes);
    down_->sequence.configure(config::kErrorThreshold, ofBytes);
}

/// In the order of the offsets.
CountList CBerTrackProfileSeq::readOnce(std::int32_t revolutions) const {
    const auto entriesOf = [&](const ChannelRead& read) {
        std::vector<Counts> entries;
        resumingAdaptiveRegisters(meas.core, [&] {
            read.run(revolutions);
            entries = read.points().entries;
        });
        return entries;
    };
    const std::vector<Counts> upward = up_ ? entriesOf(*up_) : std::vector<Counts>();
    CountList all{entriesOf(*down_)};
    std::ranges::reverse(all.entries);
    all.entries.insert(all.entries.end(), upward.begin(), upward.end());
    return all;
}

void CBerTrackProfileSeq::run() {
    row_.reset();
    followAdjacentTracks();
    placeReads();
    meas.core.storeChannelIcAdaptiveRegister();
    const std::int32_t revolutions = berRepetitionCount(meas, ave_);
    const RateFormula rateOf(meas);
    setErrorThreshold(rateOf);

    if (erase_) meas.runner.runSequence(erase_->handle());
    RateRow row;
    for (std::int16_t repetition = 0; repetition < ave_; ++repetition) {
        if (write_) meas.runner.runSequence(write_->handle());
        row.add(readOnce(revolutions), rateOf, RateRow::Best::ofRepetition);
    }
    row_ = std::move(row);
}

void CBerTrackProfileSeq::print(std::uint32_t fileDescriptor) {
    meas.core.printSequence(fileDescriptor, down_->sequence.handle());
}

const RateRow& CBerTrackProfileSeq::results() const {
    if (centre_ != answer(meas.core, &Core::readTrackOffsetQ)) kBerSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return completed(row_);
}

const RateRow& CBerTrackProfileSeq::results(std::int16_t dataType, double* offsets) const {
    const RateRow& row = results();
    kBerSource.require(dataType == kBerDataType);
    std::ranges::copy(offsets_, offsets);
    return row;
}

std::int32_t CBerTrackProfileSeq::trackProfileDataQ(std::int16_t dataType, double* offsets, double* rates) const {
    return results(dataType, offsets).copy(rates);
}

std::int32_t CBerTrackProfileSeq::trackProfileDataExQ(std::int16_t dataType, double* offsets, double* rates,
                                                      std::int32_t* errorBytes, std::int32_t* sectorsRead,
                                                      std::int32_t* sectorsNotCounted) const {
    return results(dataType, offsets).copy(rates, errorBytes, sectorsRead, sectorsNotCounted);
}

std::int32_t CBerTrackProfileSeq::calculateOtcQ(double* otc, double* plusSide, double* minusSide) const {
    const RateRow& row = results();
    const Range edges = otcEdges(offsets_, row.rates, meas.settings.berOtcThreshold);
    *otc = edges.max - edges.min;
    *plusSide = edges.max - *centre_;
    *minusSide = *centre_ - edges.min;
    return row.status;
}

} // namespace capi
