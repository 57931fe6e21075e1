// The five sequences that program the modules directly. Making one checks its arguments and touches no hardware; it is
// then run once, by the sequencer's run object. Times are seconds from the start of a section of the revolution.
#pragma once

#include "core/sequencer/context.h"

#include <array>
#include <cstdint>
#include <optional>

namespace core {

/// What the head is driven with.
struct HeadDrive {
    double trackOffset;
    double writeCurrent;
    double senseStimulus;
};

struct Polarities {
    ModuleWritDataPolModeType writeData;
    ModuleSensCurrPolModeType senseCurrent;
};

struct WriteGate {
    double delay;
    double width;
};

class FixedSequence : public CTestSeqBase {
public:
    void abor() override { system_.abor(); }
    /// Results are copies, which no other run spoils.
    void execOtherSequence() override {}

protected:
    FixedSequence(SequencerContext& context, const CTestDataPattern& pattern)
        : context_(context), system_(context.system), pattern_(pattern) {}

    double senseStimulus() const;
    /// Of the orders 0 to 3; all 0 unless the pattern is precompensated.
    std::array<double, 4> precompDelays() const;
    /// An AC erase has a frequency of its own.
    double patternFrequency() const;
    void checkWriteGate(WriteGate gate) const;
    void setPolarities(Polarities polarities);
    void startTriggers(bool sectored, const TriggerUse& use, const HeadDrive& head);
    /// Leaves data generator and triggers stopped, whatever becomes of the two steps.
    template <typename Start, typename Wait>
    void runHardware(Start start, Wait wait);
    /// Writes the pattern in as many sections, or revolutions if it is not sectored.
    void write(std::int32_t count, bool sectored, double frequency, WriteGate gate, Polarities polarities,
               const HeadDrive& head);

    SequencerContext& context_;
    CSysModule& system_;
    const CTestDataPattern& pattern_;
};

/// Writes without a trigger until it is aborted.
class CFreeRunWritSeq final : public FixedSequence {
public:
    CFreeRunWritSeq(SequencerContext& context, const CTestDataPattern& pattern) : FixedSequence(context, pattern) {}
    void exec() override;
    void abor() override {}

private:
    void insistOnStop();
};

class CSegmentWriteSeq final : public FixedSequence {
public:
    struct Setup {
        std::int16_t sections;
        std::int16_t writeSections;
        double trackOffset;
        double bitRate;
        double triggerDelay;
        WriteGate gate;
        Polarities polarities;
    };
    CSegmentWriteSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup);
    void exec() override;

private:
    Setup setup_;
};

/// Writes or erases whole revolutions.
class CMultiWriteSeq final : public FixedSequence {
public:
    CMultiWriteSeq(SequencerContext& context, const CTestDataPattern& pattern, std::int32_t count, double trackOffset,
                   const Parameter& current);
    void exec() override;

private:
    std::int32_t count_;
    double trackOffset_, current_;
};

/// Measures what the head gives just after a write, in as many sections as fit into a revolution.
class WriteThenRead : public FixedSequence {
public:
    struct Setup {
        std::int32_t count;
        std::optional<HeadDrive> head; // else as the sequencer's settings say
        WriteGate gate;
        double extraDelay; // from the end of the write to the measurement
        double aperture;
        Polarities polarities;
    };
    void exec() final;
    std::int32_t sections() const { return sections_; }

protected:
    /// The limits are those of the measuring module.
    struct ReadLimits {
        Range delay, aperture;
    };
    WriteThenRead(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup, ReadLimits limits);

    /// `gain` leads from the head to the module.
    virtual void startMeasurement(double gain) = 0;
    virtual void fetch(double gain) = 0;
    double readDelay() const { return setup_.gate.delay + setup_.gate.width + setup_.extraDelay; }

    Setup setup_;

private:
    std::int16_t sectionsThatFit(double triggerDelay) const;

    std::int16_t sections_ = 0;
};

class CHistSampleSeq final : public WriteThenRead {
public:
    static constexpr std::size_t kBins = 256;
    struct Result {
        std::int32_t status = 0;
        std::array<double, kBins> volts{}; // at the head
        std::array<std::int32_t, kBins> counts{};
    };
    CHistSampleSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup, double level);
    Result result;

private:
    static ReadLimits limitsOf(const CSysModule& system);
    void startMeasurement(double gain) override;
    void fetch(double gain) override;

    double level_;
};

class CDualCounComptrSeq final : public WriteThenRead {
public:
    struct Comparator {
        double positiveThreshold, negativeThreshold; // volts at the head
        ModuleComptrHystLevelType hysteresis;
    };
    struct Result {
        std::int32_t status = 0, firstCount = 0, secondCount = 0;
    };
    CDualCounComptrSeq(SequencerContext& context, const CTestDataPattern& pattern, const Setup& setup,
                       const Comparator& comparator);
    Result result;

private:
    static ReadLimits limitsOf(const CSysModule& system);
    void startMeasurement(double gain) override;
    void fetch(double gain) override;

    Comparator comparator_;
};

} // namespace core
