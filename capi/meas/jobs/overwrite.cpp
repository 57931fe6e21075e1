#include "capi/meas/jobs/overwrite.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

SideErasures addErasures(CTkr7300MeasBase& meas, const Sequence& sequence) {
    const Segment segment(meas.core);
    const SideErasures erasures(meas, segment, meas.primitives().eraseStandard);
    sequence.add(segment);
    return erasures;
}

Read levelAfter(CTkr7300MeasBase& meas, const Sequence& sequence, const Primitive& write, std::int16_t averages) {
    return writeThenRead(meas, sequence, seq_type::kWriteRead, write, meas.primitives().*kAnalyser.level, averages);
}

double frequencyOf(Core& core) { return overwriteFrequency(core, answer(core, &Core::channelBitRateQ)); }

/// A written sector and the gap around it are one sector of the sequence.
std::int16_t checkedGroups(std::int16_t sectors, std::int16_t gapSectors, std::int16_t averages) {
    requireWithin({2, core::kMaxSectors}, sectors, "sectors", kJobSource);
    requireWithin({1, sectors - 1.0}, gapSectors, "gapSectors", kJobSource);
    checkedAverages(averages, kMostLevels / 2);
    if (sectors % (gapSectors + 1) != 0)
        kJobSource.raise(tkr7300_ERROR_INV_SETUP, "\"sectors mod (gapSectors + 1)\" is not 0");
    return static_cast<std::int16_t>(sectors / (gapSectors + 1));
}

/// The analyser hears neither the beginning nor the end of a revolution. So it is the middle sector of its group, or
/// the last before that which leaves the data generator its time.
Primitive sectorWrite(Core& core, std::int16_t number, std::int16_t sectors, std::int16_t gapSectors) {
    const double after = std::ceil(kGapAfterSector * sectors / usableRevolution(core));
    const double before = std::clamp<double>(gapSectors - after, 0, gapSectors / 2), share = 1.0 / (gapSectors + 1);
    return Primitive::write(core, number, instrument::kDataGenerator, Acts::inEachSector)
        .gated({gate::kFractions, before * share, share});
}

const std::vector<double>& acquired(const Series& series) {
    if (series.status < 0) kJobSource.raise(series.status);
    return series.values;
}

} // namespace

COverwriteSeq::COverwriteSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::overwrite, checkedAverages(averages, kMostLevels / 2)),
      erasures_(addErasures(meas, sequence)),
      written_(levelAfter(meas, sequence, meas.primitives().writePattern7, averages)),
      left_(levelAfter(meas, sequence, meas.primitives().writePattern6, averages)) {
    sequence.setup();
}

void COverwriteSeq::run() {
    erasures_.place(meas);
    kAnalyser.tune(meas, sequence, frequencyOf(meas.core));
    CMeasSeq::run();
}

Series COverwriteSeq::series() const {
    Series decibels = seriesOf(data_type::kOverwrite, written_.results(), left_.results());
    decibels.summarise = statisticsOfDecibels;
    return decibels;
}

CSectoredOverwriteSeq::CSectoredOverwriteSeq(CTkr7300MeasBase& meas, std::int16_t sectors, std::int16_t gapSectors,
                                             std::int16_t averages)
    : SeriesJob(meas, MeasJobType::sectoredOverwrite, averages, checkedGroups(sectors, gapSectors, averages)),
      erasures_(addErasures(meas, sequence)),
      written_(writeThenRead(meas, sequence, seq_type::kEraseWriteRead, // no write reaches what lies in the gaps
                             sectorWrite(meas.core, pattern::kOverwriteLf, sectors, gapSectors),
                             meas.primitives().*kAnalyser.level, 1)),
      overwriting_(meas.core, checkedGroups(sectors, gapSectors, averages)),
      left_(addRead(Sequence(meas.core), Segment(meas.core), meas.primitives().*kAnalyser.level)),
      residuals_(averages) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    overwriting_.add(
        Segment(meas.core, 1,
                {primitives.moveWriteOffset, sectorWrite(meas.core, pattern::kOverwriteHf, sectors, gapSectors),
                 primitives.moveReadOffset}));
    for (const Sequence& each : {sequence, overwriting_, left_.sequence})
        each.setup();
}

void CSectoredOverwriteSeq::run() {
    reference_ = {};
    std::ranges::fill(residuals_, Turn{});
    const double frequency = frequencyOf(meas.core);
    erasures_.place(meas);
    reference_ = take(written_, frequency);
    meas.runner.runSequence(overwriting_.handle());
    for (Turn& residual : residuals_)
        residual = take(left_, frequency);
}

void CSectoredOverwriteSeq::print(std::uint32_t fileDescriptor) {
    for (const Sequence& each : {sequence, overwriting_, left_.sequence})
        meas.core.printSequence(fileDescriptor, each.handle());
}

// Not every analyser has a trace. Then only the queries for it fail.
CSectoredOverwriteSeq::Turn CSectoredOverwriteSeq::take(const Read& read, double frequency) {
    kAnalyser.tune(meas, read.sequence, frequency);
    meas.runner.runSequence(read.sequence.handle());
    Turn turn{.level = columnOf(read.results())};
    try {
        turn.trace = columnOf(read.wave(), kLevelOfTrace);
    } catch (const CTestErrorInfo& error) {
        turn.trace.status = error.qryCode();
    }
    return turn;
}

Series CSectoredOverwriteSeq::series() const {
    Series decibels{.values = {}, .summarise = statisticsOfDecibels};
    for (const Turn& residual : residuals_)
        decibels.values.push_back(
            valueOf(data_type::kOverwrite, acquired(reference_.level).at(0), acquired(residual.level).at(0)));
    return decibels;
}

std::size_t CSectoredOverwriteSeq::tracePoints() const {
    std::size_t points = acquired(reference_.trace).size();
    for (const Turn& residual : residuals_)
        points = std::min(points, acquired(residual.trace).size());
    return points;
}

void CSectoredOverwriteSeq::copyTrace(const Turn& turn, double* levels) const {
    std::copy_n(turn.trace.values.begin(), tracePoints(), levels);
}

void CSectoredOverwriteSeq::rawDataSizeQ(std::int32_t* size) const { *size = static_cast<std::int32_t>(tracePoints()); }

void CSectoredOverwriteSeq::residualRawDataQ(std::int16_t revolution, double* levels) const {
    kJobSource.require(0 <= revolution && revolution < averages, "rev");
    copyTrace(residuals_[revolution], levels);
}

} // namespace capi
