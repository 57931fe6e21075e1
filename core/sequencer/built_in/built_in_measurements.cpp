#include "core/sequencer/built_in/built_in_measurements.h"

#include <algorithm>

namespace core {

void BuiltInMeasurements::initFreeRunWrit() {
    context_.endRun();
    CFreeRunWritSeq sequence(context_, patterns_.byCode(pattern::kSelected));
    context_.execute(sequence);
}

std::int32_t BuiltInMeasurements::sample(const CTestDataPattern& pattern, const WriteThenRead::Setup& setup,
                                         double level) {
    context_.endRun();
    histogram_.reset();
    CHistSampleSeq sequence(context_, pattern, setup, level);
    context_.execute(sequence);
    histogram_ = sequence.result;
    return sequence.sections();
}

std::int32_t BuiltInMeasurements::histSampleQ(double* volts, std::int32_t* counts) {
    context_.abort();
    if (!histogram_) kSequencerSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    std::ranges::copy(histogram_->volts, volts);
    std::ranges::copy(histogram_->counts, counts);
    return histogram_->status;
}

std::int32_t BuiltInMeasurements::compare(const CTestDataPattern& pattern, const WriteThenRead::Setup& setup,
                                          const CDualCounComptrSeq::Comparator& comparator) {
    context_.endRun();
    counts_.reset();
    CDualCounComptrSeq sequence(context_, pattern, setup, comparator);
    context_.execute(sequence);
    counts_ = sequence.result;
    return sequence.sections();
}

std::int32_t BuiltInMeasurements::dualCounComptrQ(std::int32_t* firstCount, std::int32_t* secondCount) {
    context_.abort();
    if (!counts_) kSequencerSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    *firstCount = counts_->firstCount;
    *secondCount = counts_->secondCount;
    return counts_->status;
}

void BuiltInMeasurements::execSegmentWriteEx(std::int16_t sections, double trackOffset, double bitRate,
                                             std::int16_t pattern, double triggerDelay, double writeDelay,
                                             double writeWidth, std::int16_t writePolarity, std::int16_t sensePolarity,
                                             std::int16_t writeSections, bool) {
    context_.endRun();
    const WriteGate gate{writeDelay, writeWidth};
    const Polarities polarities = polaritiesOf(writePolarity, sensePolarity);
    CSegmentWriteSeq sequence(context_, patterns_.slot(pattern),
                              {sections, writeSections, trackOffset, bitRate, triggerDelay, gate, polarities});
    context_.execute(sequence);
}

void BuiltInMeasurements::writeRevolutions(std::int16_t code, std::int32_t count, double trackOffset,
                                           const Parameter& current) {
    context_.endRun();
    CMultiWriteSeq sequence(context_, patterns_.byCode(code), count, trackOffset, current);
    context_.execute(sequence);
}

} // namespace core
