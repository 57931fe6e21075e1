#include "capi/meas/jobs/noise/head_noise.h"

#include <span>
#include <vector>

namespace capi {
namespace {

constexpr std::int16_t kMostPoints = 101;
constexpr Range kAverages{1, 50}, kReads{1, 500};

/// Each value so many times in a row, and all of that so many rounds.
std::vector<double> repeated(const std::vector<double>& values, std::size_t times, std::size_t rounds = 1) {
    std::vector<double> list;
    for (std::size_t round = 0; round < rounds; ++round)
        for (double value : values)
            list.insert(list.end(), times, value);
    return list;
}

/// A segment with a loop for each of the stimuli.
Segment segmentOver(Core& core, const StimulusUnit& unit, const std::vector<double>& stimuli) {
    return Segment(core, static_cast<std::int16_t>(stimuli.size())).list(unit.parameter(), stimuli);
}

/// Volts, each the mean of so many levels in a row.
Series meanVolts(const Readings& levels, std::size_t averages) {
    const Series all = seriesOf(data_type::kNarrowBand, levels);
    Series means{{}, all.status};
    for (std::size_t first = 0; first < all.values.size(); first += averages)
        means.values.push_back(statisticsOf(std::span(all.values).subspan(first, averages)).mean);
    return means;
}

} // namespace

CBaselinePoppingSeq::CBaselinePoppingSeq(CTkr7300MeasBase& meas, std::int16_t points, const double* stimuli)
    : CMeasSeq(meas, MeasJobType::baselinePopping), unit_(meas.core) {
    const std::vector<double> list = checkedList(points, kMostPoints, "points", stimuli, unit_.range(), "ib[]");
    const CMeasPrimitiveSet& set = meas.primitives();
    reference_ = addRead(sequence, Segment(meas.core, 1, {set.moveReadOffset}), set.readModule5Option7).at;
    levels_ = addRead(sequence, segmentOver(meas.core, unit_, list), set.readModule5Option7Params).at;
    sequence.setup();
}

void CBaselinePoppingSeq::run() {
    kAnalyser.tune(meas, sequence, meas.settings.baselinePoppingFrequency);
    unit_.requireUnchanged();
    CMeasSeq::run();
}

Series CBaselinePoppingSeq::series() const {
    const Series reference = seriesOf(data_type::kNarrowBand, sequence.results(reference_));
    Series ratios = seriesOf(data_type::kNarrowBand, sequence.results(levels_));
    for (double& value : ratios.values)
        value = quotient(value, reference.values.at(0));
    ratios.status = graverOf(reference.status, ratios.status);
    return ratios;
}

std::int32_t CBaselinePoppingSeq::maximumQ(double* ratio) const {
    const Series ratios = series();
    *ratio = ratios.statistics().maximum;
    return ratios.status;
}

CShnrSeq::CShnrSeq(CTkr7300MeasBase& meas, std::int16_t stimulusCount, const double* stimuli, std::int16_t offsetCount,
                   const double* offsets, std::int16_t averages)
    : CMeasSeq(meas, MeasJobType::shnr), unit_(meas.core), averages_(averages), before_(meas.core) {
    const auto offsetList =
        checkedList(offsetCount, kMostPoints, "offtrk_pos_points", offsets, trackOffsets(meas.core), "offtrk_pos[]");
    const auto stimulusList = checkedList(stimulusCount, kMostPoints, "ib_points", stimuli, unit_.range(), "ib[]");
    requireWithin(kAverages, averages, "aveerage", kJobSource);
    requireWithin(kReads, stimulusCount * offsetCount * averages, "total counts", kJobSource);

    const CMeasPrimitiveSet& set = meas.primitives();
    before_.add(Segment(meas.core, 1, {set.moveReadOffset}));
    const Segment plain = segmentOver(meas.core, unit_, repeated(stimulusList, averages));
    references_ = addRead(before_, plain, set.readModule5Option7Params).at;
    before_.setup();

    const Segment points = segmentOver(meas.core, unit_, repeated(stimulusList, offsetList.size() * averages));
    points.list(parameter::kTrackOffset, repeated(offsetList, averages, stimulusList.size())).add(set.moveTrack);
    levels_ = addRead(sequence, points, set.writeReadShnr).at;
    sequence.setup();
}

void CShnrSeq::run() {
    referenceVolts_.reset();
    for (const Sequence& each : {before_, sequence}) {
        kAnalyser.tune(meas, each, meas.settings.shnr.frequency);
        each.gateAnalyser(CMeasPrimitiveSet::readGateOf(meas.settings.shnr));
    }
    sequence.configure(config::kWriteDataPolarity, meas.settings.shnrWriteMode);
    unit_.requireUnchanged();
    meas.runner.runSequence(before_.handle());
    referenceVolts_ = meanVolts(before_.results(references_), averages_);
    CMeasSeq::run();
}

void CShnrSeq::print(std::uint32_t fileDescriptor) {
    meas.core.printSequence(fileDescriptor, before_.handle());
    CMeasSeq::print(fileDescriptor);
}

double CShnrSeq::Means::decibelsAt(std::size_t point) const {
    return decibelsOfRatio(quotient(levels.values[point], references.values[point / offsets]));
}

CShnrSeq::Means CShnrSeq::means() const {
    Means all{completed(referenceVolts_), meanVolts(sequence.results(levels_), averages_), 0};
    all.offsets = all.levels.values.size() / all.references.values.size();
    return all;
}

std::int32_t CShnrSeq::shnrQ(double* volts, double* reference, double* decibels) const {
    const Means all = means();
    std::size_t best = 0;
    for (std::size_t point = 1; point < all.levels.values.size(); ++point)
        if (all.decibelsAt(point) > all.decibelsAt(best)) best = point;
    *volts = all.levels.values[best];
    *reference = all.references.values[best / all.offsets];
    *decibels = all.decibelsAt(best);
    return all.status();
}

std::int32_t CShnrSeq::dataQ(std::int16_t stimulus, double* volts, double* reference, double* decibels) const {
    const Means all = means();
    kJobSource.require(0 <= stimulus && stimulus < std::ssize(all.references.values), "ib_index");
    *reference = all.references.values[stimulus];
    for (std::size_t i = 0, point = stimulus * all.offsets; i < all.offsets; ++i, ++point) {
        volts[i] = all.levels.values[point];
        decibels[i] = all.decibelsAt(point);
    }
    return all.status();
}

} // namespace capi
