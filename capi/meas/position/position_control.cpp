#include "capi/meas/position/position_control.h"

#include "capi/meas/jobs/writing.h"

#include <algorithm>
#include <limits>

namespace capi {
namespace {

/// The lengths of the sub-segments: a gap before each mark's window, and one after the last.
std::vector<double> positionControlMarkReadGates(const MarkGates& gates) {
    const double window = gates.readAperture, gap = gates.period() - window;
    return {gates.readDelay, window, gap, window, gap, window, gap, window, gap};
}

/// The outer two marks lie on the first side and the inner two on the second, so a level that changes along the track
/// favours neither.
MarkLayout layoutOf(CTkr7300MeasBase& meas) {
    const CMeasPrimitiveSet& p = meas.primitives();
    const MarkGates& gates = meas.settings.markGates;
    if (gates.readAperture > gates.period()) kJobSource.raise(tkr7300_ERROR_INV_SETUP, "readAper");
    return {.distance = meas.settings.markPitch,
            .triggerDelay = trigger_delay::kMinimum,
            .duration = static_cast<double>(p.markWrite.size()) * gates.period(),
            .first = {p.markMove[1], {p.markWrite[0], p.markWrite[3]}},
            .second = {p.markMove[2], {p.markWrite[1], p.markWrite[2]}},
            .reads = {p.markRead},
            .subsegments = positionControlMarkReadGates(gates),
            .windowsOfFirst = {1, 7},
            .windowsOfSecond = {3, 5}};
}

} // namespace

void CPositionControlMarkSeq::write(double centre, const Profile& profile) {
    marks_.reset();
    gates_ = meas_.settings.markGates;
    marks_.emplace(meas_, layoutOf(meas_));
    const double erasedLevel = marks_->write(centre);
    marks_->measureReference(centre, profile.range * meas_.settings.markPitch, profile.points, erasedLevel);
}

Marks& CPositionControlMarkSeq::marks() {
    if (!marks_ || gates_ != meas_.settings.markGates || marks_->layout().distance != meas_.settings.markPitch)
        kJobSource.raise(tkr7300_ERROR_CAL_DATA_CORRUPT);
    return *marks_;
}

// The levels are given even when they tell no position: they show why.
void CPositionControlMarkSeq::profileDataQ(std::int16_t* count, double* offsets, double* firstLevels,
                                           double* secondLevels, double* signals) const {
    if (!marks_) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    const MarkProfile& profile = completed(marks_->reference());
    *count = static_cast<std::int16_t>(profile.offsets.size());
    profile.copyTo(offsets, firstLevels, secondLevels);
    if (!marks_->tellPosition()) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT, "PES data corrupt");
    std::ranges::transform(profile.levels, signals, &MarkLevels::decibels);
}

void MarkWriteJob::run() {
    meas.kept<CPositionControlMarkSeq>().write(answer(meas.core, &Core::writeTrackOffsetQ), meas.settings.markProfile);
}

void MarkCompensationJob::run() {
    Marks& marks = meas.kept<CPositionControlMarkSeq>().marks();
    marks.correct(marks.locate().error);
}

CControlledWriteSeq::CControlledWriteSeq(CTkr7300MeasBase& meas, MeasJobType kind, double offset, std::int32_t count,
                                         std::int32_t interval)
    : CSeqJob(meas, MeasJobType::controlledWrite), offset_(offset), count_(count), interval_(interval),
      profile_(meas.settings.markProfile), marks_(meas) {
    requireWithin(trackOffsets(meas.core), offset, "offset", kJobSource);
    requireWithin(CMultipleWriteSeq::kCounts, count, "counts", kJobSource);
    requireWithin({1, 1000}, interval, "interval", kJobSource);

    const CMeasPrimitiveSet& p = meas.primitives();
    const auto blockOf = [&](std::int32_t repeats) {
        const Segment toTrack = Segment(meas.core, 1, {p.markMove[0]}).value(parameter::kTrackOffset, offset);
        const Segment behindMarks(meas.core, static_cast<std::int16_t>(repeats),
                                  {kind == MeasJobType::write ? p.markWriteDefault : p.markErase});
        return Sequence::of(meas.core, {toTrack, behindMarks}, trigger_delay::kMinimum);
    };
    if (count >= interval) block_ = blockOf(interval);
    if (count % interval != 0) lastBlock_ = blockOf(count % interval);
}

CControlledWriteSeq::Entry CControlledWriteSeq::control() {
    const Marks::Finding found = marks_.marks().locate();
    if (meas.settings.writeMultiplePositionControlState != 0) marks_.marks().correct(found.error);
    return {found, answer(meas.core, &Core::trackOffsetCompValueQ)};
}

void CControlledWriteSeq::run() {
    entries_.reset();
    marks_.write(offset_, profile_);
    std::vector<Entry> entries{control()};
    for (std::int32_t left = count_; left > 0; left -= interval_) {
        meas.runner.runSequence((left >= interval_ ? block_ : lastBlock_)->handle());
        entries.push_back(control());
    }
    entries_ = std::move(entries);
}

void CControlledWriteSeq::markDataQ(std::int16_t* count, double* offsets, double* firstLevels, double* secondLevels,
                                    double* signals) const {
    completed(entries_);
    marks_.profileDataQ(count, offsets, firstLevels, secondLevels, signals);
}

/// The count stops at the largest number of 16 bits; the entries don't.
const std::vector<CControlledWriteSeq::Entry>& CControlledWriteSeq::entries(std::int16_t* count) const {
    const std::vector<Entry>& all = completed(entries_);
    *count = static_cast<std::int16_t>(std::min<std::size_t>(all.size(), std::numeric_limits<std::int16_t>::max()));
    return all;
}

void CControlledWriteSeq::infoDataQ(std::int16_t* count, double* firstLevels, double* secondLevels,
                                    double* errors) const {
    for (const Entry& entry : entries(count)) {
        *firstLevels++ = entry.found.levels.first;
        *secondLevels++ = entry.found.levels.second;
        *errors++ = entry.found.error;
    }
}

void CControlledWriteSeq::zeroOffsetDataQ(std::int16_t* count, double* zeros) const {
    std::ranges::transform(entries(count), zeros, &Entry::zero);
}

} // namespace capi
