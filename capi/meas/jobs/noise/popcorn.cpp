#include "capi/meas/jobs/noise/popcorn.h"

#include "capi/meas/jobs/recipe.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

constexpr Range kCounts{1, 1000000};
constexpr double kLongestCycle = 0.025, kGapAfterCycle = 1e-4; // seconds
constexpr double kNoWriteDelay = 0;
/// The histogram spans so many thresholds, half of them on either side, so that a spike stands apart from its ends.
constexpr double kThresholdsInRange = 8;

std::int32_t checkedCount(std::int32_t count) {
    requireWithin(kCounts, count, "counts", kJobSource);
    return count;
}

/// A write, its delay and the read must fit into one revolution.
template <typename Times>
void checkTotalTime(Core& core, const Times& times) {
    const Range room{0, std::min(kLongestCycle, usableRevolution(core)) - kGapAfterCycle};
    requireWithin(room, times.writeTime + times.delay + times.readTime, "Total Time", kJobSource);
}

/// The core's built-in measurements take no number that stands for another pattern.
std::int16_t resolved(Core& core, std::int16_t number) {
    if (number == pattern::kSelected) return answer(core, &Core::selectPatternQ);
    if (number != pattern::kErase) return number;
    return static_cast<std::int16_t>(pattern::kEraseOfType0 + answer(core, &Core::eraseTypeQ));
}

} // namespace

CPopcornNoiseSeq::CPopcornNoiseSeq(CTkr7300MeasBase& meas, std::int32_t count)
    : CSeqJob(meas, MeasJobType::popcornNoise), count_(checkedCount(count)) {}

void CPopcornNoiseSeq::run() {
    histogram_.reset();
    const Settings& settings = meas.settings;
    const PopcornNoise& given = settings.popcornNoise;
    checkTotalTime(meas.core, given);
    std::int32_t sections = 0;
    const double range = kThresholdsInRange * given.threshold;
    withInputRange(meas.core, range, [&] {
        meas.runner.execBuiltIn(&Core::execHistSample, count_, resolved(meas.core, settings.popcornNoiseWritePattern),
                                kNoWriteDelay, given.writeTime, given.delay, given.readTime, range,
                                settings.popcornNoiseWriteMode,
                                answer(meas.core, &Core::senseCurrentPolarityModeDefaultQ), &sections);
    });
    Histogram taken{};
    taken.status = meas.core.histSampleQ(taken.levels.data(), taken.counts.data());
    histogram_ = taken;
}

std::int32_t CPopcornNoiseSeq::countQ(std::int32_t* count) const {
    const Histogram& bins = completed(histogram_);
    const auto isBeyond = [&](std::size_t i) {
        return std::abs(bins.levels[i]) > meas.settings.popcornNoise.threshold;
    };
    *count = 0;
    for (std::size_t i = 0; i < kBins; ++i)
        if (isBeyond(i)) *count += bins.counts[i];
    // The two ends also hold all that was larger, and nobody knows by how much.
    for (const std::size_t end : {std::size_t{0}, kBins - 1})
        if (bins.counts[end] > 0 && !isBeyond(end)) return graverOf(bins.status, tkr7300_ERROR_OVERFLOW);
    return bins.status;
}

std::int32_t CPopcornNoiseSeq::histogramQ(double* levels, std::int32_t* counts) const {
    const Histogram& bins = completed(histogram_);
    std::ranges::copy(bins.levels, levels);
    std::ranges::copy(bins.counts, counts);
    return bins.status;
}

CPopcornNoiseCtSeq::CPopcornNoiseCtSeq(CTkr7300MeasBase& meas, std::int32_t count)
    : CSeqJob(meas, MeasJobType::popcornNoiseCt), count_(checkedCount(count)) {}

void CPopcornNoiseCtSeq::run() {
    counts_.reset();
    const Settings& settings = meas.settings;
    const PopcornNoiseCt& given = settings.popcornNoiseCt;
    checkTotalTime(meas.core, given);
    std::int32_t sections = 0;
    meas.runner.execBuiltIn(&Core::execDualCounComptr, count_, resolved(meas.core, settings.popcornNoiseCtWritePattern),
                            kNoWriteDelay, given.writeTime, given.delay, given.readTime, given.positiveThreshold,
                            given.negativeThreshold, settings.popcornNoiseCtWriteMode,
                            answer(meas.core, &Core::senseCurrentPolarityModeDefaultQ),
                            settings.popcornNoiseCtHysteresis, &sections);
    Counts taken{};
    taken.status = meas.core.dualCounComptrQ(&taken.positive, &taken.negative);
    counts_ = taken;
}

std::int32_t CPopcornNoiseCtSeq::countsQ(std::int32_t* positive, std::int32_t* negative) const {
    const Counts& counts = completed(counts_);
    *positive = counts.positive;
    *negative = counts.negative;
    return counts.status;
}

} // namespace capi
