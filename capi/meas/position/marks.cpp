#include "capi/meas/position/marks.h"

#include <algorithm>

namespace capi {
namespace {

constexpr std::size_t kClearingSteps = 41;

/// Around a centre, as far as the fine positioner goes.
std::vector<double> offsetsAround(Core& core, double centre, double range, std::size_t points) {
    std::vector<double> offsets = evenSteps(centre - range, centre + range, points);
    const Range reach = trackOffsets(core);
    for (double& offset : offsets)
        offset = reach.clamp(offset);
    return offsets;
}

/// The same around the place where the reader finds what was written at the centre.
std::vector<double> readerOffsets(Core& core, double centre, double range, std::size_t points) {
    const double readerFromWriter = answer(core, &Core::readTrackOffsetQ) - answer(core, &Core::writeTrackOffsetQ);
    return offsetsAround(core, centre + readerFromWriter, range, points);
}

MarkLevels meanOf(std::span<const MarkLevels> all) {
    MarkLevels mean;
    for (const MarkLevels& each : all) {
        mean.first += each.first / static_cast<double>(all.size());
        mean.second += each.second / static_cast<double>(all.size());
    }
    return mean;
}

} // namespace

MarkReads::MarkReads(const Segment& segment, const std::vector<Primitive>& reads) {
    for (const Primitive& read : reads)
        ids_.push_back(segment.add(read));
}

std::vector<MarkLevels> MarkReads::levels(const Sequence& sequence, std::uint32_t segmentId, const MarkLayout& layout,
                                          std::int32_t* status) const {
    std::vector<MarkLevels> levels;
    const auto add = [&](double MarkLevels::*side, const Readings& readings, std::size_t parts) {
        const Series amplitudes = seriesOf(data_type::kTaa, readings);
        levels.resize(amplitudes.values.size());
        for (std::size_t i = 0; i < levels.size(); ++i)
            levels[i].*side += amplitudes.values[i] / static_cast<double>(parts);
        if (status) *status = graverOf(*status, amplitudes.status);
    };
    const auto addSide = [&](double MarkLevels::*side, std::uint32_t read, const std::vector<std::int16_t>& windows) {
        if (windows.empty()) add(side, sequence.results({segmentId, read}), 1);
        for (const std::int16_t window : windows)
            add(side, sequence.subsegmentResults({segmentId, read}, window), windows.size());
    };
    addSide(&MarkLevels::first, ids_.front(), layout.windowsOfFirst);
    addSide(&MarkLevels::second, ids_.back(), layout.windowsOfSecond);
    return levels;
}

Marks::Scan::Scan(CTkr7300MeasBase& meas, const MarkLayout& layout, std::span<const double> offsets)
    : sequence_(meas.core),
      segment_(meas.core, static_cast<std::int16_t>(offsets.size()), {meas.primitives().moveTrack}),
      reads_(segment_, layout.reads), segmentId_(sequence_.add(segment_.list(parameter::kTrackOffset, offsets))) {
    sequence_.configure(config::kMainTriggerDelayMode, layout.triggerDelay);
    meas.core.seqSubsegConfig(sequence_.handle(), static_cast<std::int16_t>(layout.subsegments.size()),
                              layout.subsegments.data());
    sequence_.setup();
}

std::vector<MarkLevels> Marks::Scan::run(CTkr7300MeasBase& meas, const MarkLayout& layout, std::int32_t* status) const {
    meas.runner.runSequence(sequence_.handle());
    return reads_.levels(sequence_, segmentId_, layout, status);
}

double Marks::write(double centre, double cleared) const {
    Core& core = meas_.core;
    const Range reach = trackOffsets(core);
    if (!reach.holds(centre - layout_.distance) || !reach.holds(centre + layout_.distance))
        kJobSource.raise(tkr7300_ERROR_INV_SETUP, "pitch");

    const Segment clearing(
        core, kClearingSteps,
        {meas_.primitives().moveTrack, Primitive::erase(core).gated({gate::kTimes, 0, layout_.duration})});
    clearing.list(parameter::kTrackOffset,
                  offsetsAround(core, centre, std::max(cleared, 2 * layout_.distance), kClearingSteps));
    meas_.runner.runSequence(Sequence::of(core, {clearing}, layout_.triggerDelay).handle());
    const MarkLevels erased = Scan(meas_, layout_, readerOffsets(core, centre, 0, 1)).run(meas_, layout_).front();

    const Segment writing(core);
    for (const MarkLayout::Side* side : {&layout_.first, &layout_.second}) {
        writing.add(side->move);
        for (const Primitive& write : side->writes)
            writing.add(write);
    }
    writing.value(parameter::kTrackOffset, centre);
    meas_.runner.runSequence(Sequence::of(core, {writing}, layout_.triggerDelay).handle());
    return erased.weaker();
}

void Marks::measureReference(double centre, double range, std::int16_t points, double erasedLevel, Way way) {
    reference_.reset();
    flank_.reset();
    atBalance_.reset();
    const std::vector<double> offsets = readerOffsets(meas_.core, centre, range, points);

    const bool bothWays = way == Way::thereAndBack;
    std::vector<double> visited = offsets;
    if (bothWays) visited.insert(visited.end(), offsets.rbegin(), offsets.rend());
    std::vector<MarkLevels> levels = Scan(meas_, layout_, visited).run(meas_, layout_);
    for (std::size_t i = 0; bothWays && i < offsets.size(); ++i)
        levels[i] = meanOf(std::vector{levels[i], levels[levels.size() - 1 - i]});
    levels.resize(offsets.size());

    reference_ = {offsets, levels};
    flank_ = Flank::of(*reference_, layout_.distance, erasedLevel);
}

const Flank& Marks::flank() const {
    if (!reference_) kJobSource.raise(tkr7300_ERROR_CAL_DATA_CORRUPT);
    if (!flank_) kJobSource.raise(tkr7300_ERROR_CAL_FAILED, "No place where both marks are heard.");
    return *flank_;
}

double Marks::errorOf(const MarkLevels& levels) const {
    const std::optional<double> error = flank().positionError(levels);
    if (!error) kJobSource.raise(tkr7300_ERROR_CAL_FAILED, "The marks are lost.");
    return *error;
}

Marks::Finding Marks::locate(std::int16_t revolutions) {
    const double balance = flank().balance();
    if (!atBalance_ || atBalance_->points() != revolutions)
        atBalance_.emplace(meas_, layout_, std::vector(revolutions, balance));
    std::int32_t status = 0;
    const MarkLevels levels = meanOf(atBalance_->run(meas_, layout_, &status));
    // Levels that are cut off look equal wherever the head is.
    if (status == tkr7300_ERROR_OVERFLOW) kJobSource.raise(status);
    return {levels, errorOf(levels)};
}

void Marks::correct(double error) const {
    meas_.core.trackOffsetCompValue(answer(meas_.core, &Core::trackOffsetCompValueQ) - error);
}

} // namespace capi
