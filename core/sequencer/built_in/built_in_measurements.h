// The operations that run a fixed sequence, with their arguments as the interface has them, and the results of the two
// that measure. A result stays until its measurement is started again. Every run ends before its operation returns,
// so the last argument, `wait`, means nothing here.
#pragma once

#include "core/sequencer/built_in/fixed_sequences.h"
#include "core/sequencer/patterns/data_patterns.h"

#include <cstdint>
#include <optional>

namespace core {

class BuiltInMeasurements {
public:
    BuiltInMeasurements(SequencerContext& context, const DataPatterns& patterns)
        : context_(context), patterns_(patterns) {}

    /// Ends only by an abort, and so always with the error "Aborted".
    void initFreeRunWrit();
    void aborFreeRunWrit() { context_.abort(); }

    void execHistSample(std::int32_t count, std::int16_t pattern, double writeDelay, double writeWidth,
                        double extraDelay, double aperture, double level, std::int16_t writePolarity,
                        std::int16_t sensePolarity, std::int32_t* sections, bool) {
        *sections = 0;
        const Polarities polarities = polaritiesOf(writePolarity, sensePolarity);
        *sections = sample(patterns_.slotOrEraseOfType(pattern),
                           {count, std::nullopt, {writeDelay, writeWidth}, extraDelay, aperture, polarities}, level);
    }
    void execHistSampleEx(std::int32_t count, std::int16_t pattern, double trackOffset, double writeCurrent,
                          double senseStimulus, double writeDelay, double writeWidth, double extraDelay,
                          double aperture, double level, std::int16_t writePolarity, std::int16_t sensePolarity,
                          std::int32_t* sections, bool) {
        *sections = 0;
        const HeadDrive head{trackOffset, writeCurrent, senseStimulus};
        const Polarities polarities = polaritiesOf(writePolarity, sensePolarity);
        *sections = sample(patterns_.slot(pattern),
                           {count, head, {writeDelay, writeWidth}, extraDelay, aperture, polarities}, level);
    }
    std::int32_t histSampleQ(double* volts, std::int32_t* counts);

    void execDualCounComptr(std::int32_t count, std::int16_t pattern, double writeDelay, double writeWidth,
                            double extraDelay, double aperture, double positiveThreshold, double negativeThreshold,
                            std::int16_t writePolarity, std::int16_t sensePolarity, std::int16_t hysteresis,
                            std::int32_t* sections, bool) {
        *sections = 0;
        const Polarities polarities = polaritiesOf(writePolarity, sensePolarity);
        *sections = compare(patterns_.slotOrEraseOfType(pattern),
                            {count, std::nullopt, {writeDelay, writeWidth}, extraDelay, aperture, polarities},
                            {positiveThreshold, negativeThreshold, hysteresisOf(hysteresis)});
    }
    void execDualCounComptrEx(std::int32_t count, std::int16_t pattern, double trackOffset, double writeCurrent,
                              double senseStimulus, double writeDelay, double writeWidth, double extraDelay,
                              double aperture, double positiveThreshold, double negativeThreshold,
                              std::int16_t writePolarity, std::int16_t sensePolarity, std::int16_t hysteresis,
                              std::int32_t* sections, bool) {
        *sections = 0;
        const HeadDrive head{trackOffset, writeCurrent, senseStimulus};
        const Polarities polarities = polaritiesOf(writePolarity, sensePolarity);
        *sections =
            compare(patterns_.slot(pattern), {count, head, {writeDelay, writeWidth}, extraDelay, aperture, polarities},
                    {positiveThreshold, negativeThreshold, hysteresisOf(hysteresis)});
    }
    std::int32_t dualCounComptrQ(std::int32_t* firstCount, std::int32_t* secondCount);

    void execSegmentWrite(std::int16_t sections, double trackOffset, double bitRate, std::int16_t pattern,
                          double triggerDelay, double writeDelay, double writeWidth, std::int16_t writePolarity,
                          std::int16_t sensePolarity, bool wait) {
        execSegmentWriteEx(sections, trackOffset, bitRate, pattern, triggerDelay, writeDelay, writeWidth, writePolarity,
                           sensePolarity, sections, wait);
    }
    void execSegmentWriteEx(std::int16_t sections, double trackOffset, double bitRate, std::int16_t pattern,
                            double triggerDelay, double writeDelay, double writeWidth, std::int16_t writePolarity,
                            std::int16_t sensePolarity, std::int16_t writeSections, bool);

    void execMultiWrite(std::int32_t count, double trackOffset, bool) {
        writeRevolutions(pattern::kSelected, count, trackOffset, context_.writeCurrent);
    }
    void execMultiErase(std::int32_t count, double trackOffset, bool) {
        writeRevolutions(pattern::kErase, count, trackOffset, context_.eraseCurrent);
    }

private:
    static Polarities polaritiesOf(std::int16_t write, std::int16_t sense) {
        return {writePolarityOf(write), sensePolarityOf(sense)};
    }
    static ModuleComptrHystLevelType hysteresisOf(std::int16_t level) {
        return enumerated<ModuleComptrHystLevelType>(level, 2);
    }

    // Both give the number of sections.
    std::int32_t sample(const CTestDataPattern& pattern, const WriteThenRead::Setup& setup, double level);
    std::int32_t compare(const CTestDataPattern& pattern, const WriteThenRead::Setup& setup,
                         const CDualCounComptrSeq::Comparator& comparator);
    void writeRevolutions(std::int16_t code, std::int32_t count, double trackOffset, const Parameter& current);

    SequencerContext& context_;
    const DataPatterns& patterns_;
    std::optional<CHistSampleSeq::Result> histogram_;
    std::optional<CDualCounComptrSeq::Result> counts_;
};

} // namespace core
