#include "capi/meas/jobs/noise/stability.h"

#include <algorithm>

namespace capi {
namespace {

using namespace meas_func;

constexpr Range kRevolutions{1, 100}, kReads{1, 1000};
constexpr double kLongestTime = 0.01;
constexpr double kShortestSector = 1.5e-4; // that the core runs

/// The analyser takes one level in a revolution, the parametric module a pair in each sector.
bool usesAnalyser(std::int16_t measFunc) {
    kJobSource.require(measFunc == kTaa || measFunc == kPulseWidth || measFunc == kNarrowBand);
    return measFunc == kNarrowBand;
}

std::int16_t sectorsFor(Core& core, std::int16_t count, double seconds) {
    const double fitting = usableRevolution(core) / std::max(seconds + kGapAfterSector, kShortestSector);
    std::int16_t sectors = core::kMaxSectors;
    while (sectors > 1 && (sectors > fitting || count % sectors != 0))
        --sectors;
    return sectors;
}

} // namespace

// The read of the last sector ends later than an ordinary write does. A full turn would run on into the marks that may
// lie behind the index.
StabilityJob::StabilityJob(CTkr7300MeasBase& meas, MeasJobType type, const Plan& plan)
    : CMeasSeq(meas, type, plan.sectors), measFunc_(plan.measFunc), sectors_(plan.sectors),
      read_(writeThenRead(meas, sequence, plan.seqType, meas.primitives().eraseNearFullTurn,
                          meas.primitives().writeNearFullTurn, plan.writeRead, plan.revolutions)) {
    sequence.setup();
}

void StabilityJob::runWith(std::int16_t senseMode, std::int16_t writeMode, const Gate& read) {
    sequence.configure(config::kSenseCurrentPolarity, senseMode);
    sequence.configure(config::kWriteDataPolarity, writeMode);
    if (measFunc_ == kNarrowBand) {
        kAnalyser.tune(meas, sequence, meas.narrowBandTaaFrequencyQ());
        sequence.gateAnalyser(read);
    }
    CMeasSeq::run();
}

Series StabilityJob::series(std::int16_t dataType) const {
    requireWithin(dataTypesOf(measFunc_), dataType, "dataType", kJobSource);
    return seriesOf(dataType, read_.results());
}

Series StabilityJob::series(std::int16_t sector, std::int16_t dataType) const {
    kJobSource.require(0 <= sector && sector < sectors_, "segment_no");
    const Series all = series(dataType);
    Series own{{}, all.status};
    for (std::size_t i = sector; i < all.values.size(); i += sectors_)
        own.values.push_back(all.values[i]);
    return own;
}

void StabilityJob::dataSizeQ(std::int16_t* sectors, std::int16_t* revolutions) const {
    *revolutions = static_cast<std::int16_t>(read_.results().points() / sectors_);
    *sectors = sectors_;
}

std::int32_t StabilityJob::dataQ(std::int16_t sector, std::int16_t dataType, double* values) const {
    return series(sector, dataType).copyTo(values);
}

std::int32_t StabilityJob::sectorStatisticQ(std::int16_t sector, std::int16_t dataType, double* mean, double* minimum,
                                            double* maximum, double* deviation) const {
    return series(sector, dataType).statisticsTo(mean, minimum, maximum, deviation);
}

std::int32_t StabilityJob::statisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                                      double* deviation) const {
    return series(dataType).statisticsTo(mean, minimum, maximum, deviation);
}

CStabilitySeq::CStabilitySeq(CTkr7300MeasBase& meas, std::int16_t measFunc, std::int16_t sectors,
                             std::int16_t revolutions)
    : StabilityJob(meas, MeasJobType::stability, plan(meas, measFunc, sectors, revolutions)) {}

StabilityJob::Plan CStabilitySeq::plan(CTkr7300MeasBase& meas, std::int16_t measFunc, std::int16_t sectors,
                                       std::int16_t revolutions) {
    const bool levels = usesAnalyser(measFunc);
    kJobSource.require(1 <= sectors && sectors <= (levels ? 1 : core::kMaxSectors), "segment");
    requireWithin(kRevolutions, revolutions, "rev", kJobSource);
    requireWithin(kReads, sectors * revolutions, "total count", kJobSource);
    const CMeasPrimitiveSet& set = meas.primitives();
    const Primitive& pairs = measFunc == kTaa ? set.writeReadStabilityTaa : set.writeReadStabilityPw;
    return {measFunc, meas.settings.stabilitySequence, sectors, revolutions,
            levels ? set.writeReadStabilityModule5 : pairs};
}

void CStabilitySeq::run() {
    const Stability& given = meas.settings.stability;
    runWith(given.senseMode, meas.settings.stabilityWriteMode, CMeasPrimitiveSet::readGateOf(given));
}

CStabilityAbsSeq::CStabilityAbsSeq(CTkr7300MeasBase& meas, std::int16_t measFunc, double writeTime, double delay,
                                   double readTime, std::int16_t count)
    : StabilityJob(meas, MeasJobType::stabilityAbs, plan(meas, measFunc, writeTime, delay, readTime, count)),
      readGate_{gate::kTimes, writeTime + delay, readTime} {}

StabilityJob::Plan CStabilityAbsSeq::plan(CTkr7300MeasBase& meas, std::int16_t measFunc, double writeTime, double delay,
                                          double readTime, std::int16_t count) {
    const bool levels = usesAnalyser(measFunc);
    requireWithin({1e-6, kLongestTime}, writeTime, "writeTime", kJobSource);
    requireWithin({0, kLongestTime}, delay, "delay", kJobSource);
    requireWithin({levels ? 8e-4 : 5e-6, kLongestTime}, readTime, "readTime", kJobSource);
    requireWithin(levels ? kRevolutions : kReads, count, "counts", kJobSource);

    const std::int16_t written = meas.primitives().patterns[OptPatternKind::stabilityAbs];
    const Primitive step =
        levels ? Primitive::writeRead(meas.core, written, instrument::kSpectrumAnalyser, option::kLevel, Acts::once)
               : Primitive::writeRead(meas.core, written, instrument::kParametric,
                                      measFunc == kTaa ? option::kTaa : option::kPulseWidth, Acts::inEachSector);
    step.gated({gate::kTimes, 0, writeTime}, {gate::kTimes, writeTime + delay, readTime});
    const std::int16_t sectors = levels ? 1 : sectorsFor(meas.core, count, writeTime + delay + readTime);
    return {measFunc, meas.settings.stabilityAbsSequence, sectors, static_cast<std::int16_t>(count / sectors), step};
}

void CStabilityAbsSeq::run() {
    runWith(meas.settings.stabilityAbsSenseMode, meas.settings.stabilityAbsWriteMode, readGate_);
}

} // namespace capi
