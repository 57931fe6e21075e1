#include "capi/meas/jobs/amplitude.h"

#include <algorithm>

namespace capi {
namespace {

/// From the data type of a pair's whole to that of its asymmetry or difference.
constexpr std::int16_t kImbalance = data_type::kTaaAsymmetry - data_type::kTaa;
constexpr std::size_t kHistogramBins = 256;

PairRead readPairs(CTkr7300MeasBase& meas, const Sequence& sequence, MeasJobType kind, std::int16_t seqType,
                   std::int16_t averages) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    const auto read = [&](const Primitive& step) {
        return writeThenRead(meas, sequence, seqType, primitives.write, step, checkedAverages(averages, kMostPairs));
    };
    if (kind == MeasJobType::pulseWidth) return {read(primitives.readPw), data_type::kPulseWidth};
    if (kind == MeasJobType::baseline) return {read(primitives.readBaseline), data_type::kBaseline};
    return {read(primitives.readTaa), data_type::kTaa};
}

Series voltsOfTrace(const Readings& trace) {
    Series volts = columnOf(trace, kLevelOfTrace);
    std::ranges::transform(volts.values, volts.values.begin(), voltsOfLevel);
    return volts;
}

} // namespace

std::int16_t PairRead::checked(std::int16_t dataType) const {
    kJobSource.require(whole_ <= dataType && dataType <= whole_ + kImbalance, "dataType");
    return dataType;
}

Pair PairRead::means() const {
    const Readings pairs = read_.results();
    return {columnOf(pairs, 0).statistics().mean, columnOf(pairs, 1).statistics().mean, pairs.status};
}

double PairRead::value() const {
    const Pair pair = means();
    return valueOf(whole_, pair.first, pair.second);
}

std::int32_t PairRead::summaryQ(double* whole, double* first, double* second, double* imbalance) const {
    const Pair pair = means();
    *whole = valueOf(whole_, pair.first, pair.second);
    *first = pair.first;
    *second = pair.second;
    *imbalance = valueOf(static_cast<std::int16_t>(whole_ + kImbalance), pair.first, pair.second);
    return pair.status;
}

std::int32_t PairRead::statisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                                  double* deviation) const {
    return series(dataType).statisticsTo(mean, minimum, maximum, deviation);
}

std::int32_t PairRead::rawStatisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                                     double* deviation) const {
    return raw(dataType).statisticsTo(mean, minimum, maximum, deviation);
}

std::int32_t PairRead::modulationQ(double* modulation, double* positive, double* negative) const {
    *modulation = *positive = *negative = 0;
    const Series amplitudes = raw(whole_);
    const Statistics round = amplitudes.statistics();
    *modulation = quotient(round.maximum - round.minimum, round.mean);
    *positive = quotient(round.maximum - round.mean, round.mean);
    *negative = quotient(round.minimum - round.mean, round.mean);
    return amplitudes.status;
}

std::int32_t PairRead::histogramQ(double* levels, std::int32_t* firstCounts, std::int32_t* secondCounts) const {
    const Readings bins = read_.wave();
    if (bins.points() != kHistogramBins) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    // The counts have travelled as real numbers.
    const auto countOf = [](double value) { return static_cast<std::int32_t>(value + 0.1); };
    for (std::size_t bin = 0; bin < kHistogramBins; ++bin) {
        levels[bin] = bins.at(bin, 0);
        firstCounts[bin] = countOf(bins.at(bin, 1));
        secondCounts[bin] = countOf(bins.at(bin, 2));
    }
    return bins.status;
}

CTaaSeq::CTaaSeq(CTkr7300MeasBase& meas, MeasJobType kind, std::int16_t seqType, std::int16_t averages)
    : CMeasSeq(meas, kind), pairs(readPairs(meas, sequence, kind, seqType, averages)) {
    sequence.setup();
}

CNarrowBandTaaSeq::CNarrowBandTaaSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::narrowBandTaa, checkedAverages(averages, kMostLevels)),
      level_(writeThenRead(meas, sequence, seqType, meas.primitives().write, meas.primitives().*kAnalyser.level,
                           averages)) {
    sequence.setup();
}

void CNarrowBandTaaSeq::run() {
    kAnalyser.tune(meas, sequence, meas.narrowBandTaaFrequencyQ());
    CMeasSeq::run();
}

std::int32_t CNarrowBandTaaSeq::rawDataQ(double* times, double* amplitudes) const {
    const Readings trace = level_.wave();
    columnOf(trace).copyTo(times);
    return voltsOfTrace(trace).copyTo(amplitudes);
}

std::int32_t CNarrowBandTaaSeq::rawStatisticQ(double* mean, double* minimum, double* maximum, double* deviation) const {
    return voltsOfTrace(level_.wave()).statisticsTo(mean, minimum, maximum, deviation);
}

} // namespace capi
