#include "capi/meas/jobs/pattern_comparison.h"

namespace capi {
namespace {

using Set = CMeasPrimitiveSet;

/// On an erased track.
Read patternRead(CTkr7300MeasBase& meas, const Sequence& sequence, const Primitive Set::*write,
                 const Primitive Set::*read, std::int16_t averages) {
    const Set& primitives = meas.primitives();
    return writeThenRead(meas, sequence, seq_type::kEraseWriteRead, primitives.*write, primitives.*read, averages);
}

PairRead amplitudeRead(CTkr7300MeasBase& meas, const Sequence& sequence, const Primitive Set::*write,
                       const Primitive Set::*read, std::int16_t averages) {
    return {patternRead(meas, sequence, write, read, checkedAverages(averages, kMostPairs / 2)), data_type::kTaa};
}

} // namespace

CParametricSeq::CParametricSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : CMeasSeq(meas, MeasJobType::parametric),
      hf(amplitudeRead(meas, sequence, &Set::writePattern0, &Set::readTaaPattern0, averages)),
      lf(amplitudeRead(meas, sequence, &Set::writePattern1, &Set::readTaaPattern1, averages)),
      isolatedPulse(amplitudeRead(meas, sequence, &Set::writePattern2, &Set::readTaaPattern2, averages)),
      pulseWidth(addRead(sequence, Segment(meas.core, averages), meas.primitives().readPwPattern2),
                 data_type::kPulseWidth) {
    sequence.setup();
}

std::int32_t CParametricSeq::summaryQ(double* hfTaa, double* lfTaa, double* isolatedTaa, double* width,
                                      double* ratio) const {
    std::int32_t status = 0;
    const auto valueOf = [&](const PairRead& read) {
        status = graverOf(status, read.means().status);
        return read.value();
    };
    const double high = *hfTaa = valueOf(hf);
    const double low = *lfTaa = valueOf(lf);
    *isolatedTaa = valueOf(isolatedPulse);
    *width = valueOf(pulseWidth);
    *ratio = low > 0 ? high / low : 0;
    return status;
}

CAbsolutePolaritySeq::CAbsolutePolaritySeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : CMeasSeq(meas, MeasJobType::absolutePolarity),
      isolatedPulse(amplitudeRead(meas, sequence, &Set::writePattern2, &Set::readTaaPattern2, averages)),
      tribit(amplitudeRead(meas, sequence, &Set::writeAbsolutePolarity, &Set::readAbsolutePolarity, averages)) {
    sequence.setup();
}

void CAbsolutePolaritySeq::run() {
    meas.primitives().patterns.updateAbsolutePolarityDefaultPattern(false);
    CMeasSeq::run();
}

// The isolated pulses take the head's own asymmetry out.
std::int32_t CAbsolutePolaritySeq::polarityQ(double* polarity, double* isolatedTaa) const {
    const Pair single = isolatedPulse.means(), triple = tribit.means();
    const double first = quotient(triple.first, single.first), second = quotient(triple.second, single.second);
    const bool isKnown = first != kNotANumber && second != kNotANumber;
    *polarity = isKnown ? quotient(first - second, first + second) : kNotANumber;
    *isolatedTaa = single.first + single.second;
    return graverOf(single.status, triple.status);
}

CResolutionSeq::CResolutionSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::resolution, checkedAverages(averages, kMostPairs / 2)),
      lf_(patternRead(meas, sequence, &Set::writePattern1, &Set::readTaaPattern1, averages)),
      hf_(patternRead(meas, sequence, &Set::writePattern0, &Set::readTaaPattern0, averages)) {
    sequence.setup();
}

Series CResolutionSeq::series() const { return amplitudeRatios(hf_, lf_); }

CNlts5thSeq::CNlts5thSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::nlts5th, checkedAverages(averages, kMostLevels / 2)),
      shifted_(patternRead(meas, sequence, &Set::writePattern5, kAnalyser.level, averages)),
      square_(patternRead(meas, sequence, &Set::writePeriod15, kAnalyser.level, averages)) {
    sequence.setup();
}

void CNlts5thSeq::run() {
    kAnalyser.tune(meas, sequence, nltsFrequency(answer(meas.core, &Core::channelBitRateQ)));
    CMeasSeq::run();
}

CPartialErasureSeq::CPartialErasureSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::partialErasure, checkedAverages(averages, kMostLevels / 2)),
      sparse_(patternRead(meas, sequence, &Set::writePeriod3, kAnalyser.level, averages)),
      dense_(patternRead(meas, sequence, &Set::writePeriod1, kAnalyser.level, averages)) {
    sequence.setup();
}

// The fundamental of the one is the third harmonic of the other.
void CPartialErasureSeq::run() {
    kAnalyser.tune(meas, sequence, answer(meas.core, &Core::channelBitRateQ) / 2);
    CMeasSeq::run();
}

Series CPartialErasureSeq::series() const {
    return combine(columnOf(sparse_.results()), columnOf(dense_.results()),
                   [](double sparse, double dense) { return (1 - ratioOfDecibels(dense - sparse) / 3) / 2; });
}

} // namespace capi
