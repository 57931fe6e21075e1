// The steps of which most measurements are made: write a track, read it so many times, and tune an analyser for its
// level. A job names its primitives, gets a Read back, and adds its formula:
//
//     const Read read = writeThenRead(meas, sequence, seqType, p.write, p.readTaa, checkedAverages(averages, 100));
//     sequence.setup();
//     ...
//     const Series amplitudes = seriesOf(data_type::kTaa, read.results());
#pragma once

#include "capi/meas/evaluation/data_types.h"
#include "capi/meas/job.h"
#include "capi/meas/measurement_base.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace capi {

/// How much a measurement does before it reads.
namespace seq_type {
enum : std::int16_t { kEraseWriteRead = 0, kWriteRead = 1, kRead = 2 };
}

/// The most averages of the parametric module and of the analyser. A job with two reads has half as many of each.
inline constexpr std::int16_t kMostPairs = 100, kMostLevels = 50;
/// A point of an analyser's trace is a time or a frequency, and then its level.
inline constexpr std::size_t kLevelOfTrace = 1;

/// Gives back what it has accepted, so that a job can check its arguments while it initialises its members.
std::int16_t checkedAverages(std::int16_t averages, std::int16_t most);
/// The job's own copy of a caller's list of 1 to `most` values.
std::vector<double> checkedList(std::int32_t count, std::int32_t most, const char* countName, const double* values,
                                const Range& range, const char* valuesName);

/// The seconds of a revolution that are left after the main trigger.
double usableRevolution(Core&);
/// What the data generator needs at the end of a sector, which is more than the parametric module does.
inline constexpr double kGapAfterSector = 1e-4;

/// Runs a step with a fixed input range, and gives the session its own range and gain back, whatever becomes of the
/// step.
void withInputRange(Core&, double volts, const std::function<void()>& step);

/// A read in its sequence, which is repeated `loops` times.
struct Read {
    Sequence sequence;
    ReadAddress at;
    std::int16_t loops;

    // Of the last run; see Sequence.
    Readings results() const { return sequence.results(at); }
    std::vector<std::int32_t> statuses() const { return sequence.statuses(at); }
    Readings wave() const { return sequence.wave(at); }
    std::int32_t wavePoints() const { return sequence.wavePoints(at); }
};

/// Ends the segment with the read, and adds it to the sequence.
Read addRead(const Sequence&, const Segment&, const Primitive& read);

/// Erases and writes at the write offset as far as the sequence type says ("seqType" when it is none), and reads at
/// the read offset.
Read writeThenRead(CTkr7300MeasBase&, const Sequence&, std::int16_t seqType, const Primitive& write,
                   const Primitive& read, std::int16_t averages);
/// The same with another erasure than the standard one.
Read writeThenRead(CTkr7300MeasBase&, const Sequence&, std::int16_t seqType, const Primitive& erase,
                   const Primitive& write, const Primitive& read, std::int16_t averages);

/// Revolution by revolution, the amplitude of one read of the parametric module over that of another.
Series amplitudeRatios(const Read& dividend, const Read& divisor);

/// Makes room for an overwrite: erases on both sides of where the track is written, by the overwrite's erase offset.
class SideErasures {
public:
    SideErasures(CTkr7300MeasBase&, const Segment&, const Primitive& erase);
    /// Before each run, because a set-up follows the session's write offset.
    void place(CTkr7300MeasBase&) const;

private:
    const Primitive outside_, inside_;
};

/// Where the overwrite takes its two levels: at the frequency of the pattern that is written over.
double overwriteFrequency(Core&, double bitRate);
/// And the transition shift: at the fifth harmonic of a cycle of 30 bits.
inline double nltsFrequency(double bitRate) { return bitRate / 6; }

/// One of the two spectrum analysers, as far as levels go.
struct Analyser {
    const Primitive CMeasPrimitiveSet::*level;
    std::int16_t centreItem;
    std::int16_t bandWidthItem;
    double Settings::*bandWidth;

    /// Frequency and band width belong to the sequence. A job tunes it whenever it runs, because a set-up follows the
    /// session's bit rate and patterns.
    void tune(CTkr7300MeasBase&, const Sequence&, double frequency) const;
};

inline constexpr Analyser kAnalyser{&CMeasPrimitiveSet::readModule5Option7, config::kSaCenterFrequency,
                                    config::kSaLevelBandwidth, &Settings::narrowBandWidth};
inline constexpr Analyser kSecondAnalyser{&CMeasPrimitiveSet::readModule10Option7, config::kOptSaCenterFrequency,
                                          config::kOptSaLevelBandwidth, &Settings::narrowBandOptSaWidth};

/// The amplitude of the selected pattern, as the parametric module or the analyser takes it.
class AmplitudeFunction {
public:
    /// Refuses, by this name, any measurement function but those two.
    AmplitudeFunction(std::int16_t measFunc, const char* name);

    const Primitive& read(CTkr7300MeasBase&) const;
    /// Before each run of a sequence with that read.
    void tune(CTkr7300MeasBase&, const Sequence&) const;
    Range dataTypes() const { return dataTypesOf(measFunc_); }
    /// The data type of the amplitude itself.
    std::int16_t amplitudeType() const { return static_cast<std::int16_t>(dataTypes().min); }

private:
    std::int16_t measFunc_;
};

/// A job whose result is one value for each average.
class SeriesJob : public CMeasSeq {
public:
    SeriesJob(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t averages, std::int16_t sectors = 1)
        : CMeasSeq(meas, type, sectors), averages(averages) {}

    /// Of the last run.
    virtual Series series() const = 0;

    std::int32_t meanQ(double* mean) const { return series().meanTo(mean); }
    void dataSizeQ(std::int32_t* size) const { *size = averages; }
    std::int32_t dataQ(double* values) const { return series().copyTo(values); }
    std::int32_t statisticQ(double* mean, double* minimum, double* maximum, double* deviation) const {
        return series().statisticsTo(mean, minimum, maximum, deviation);
    }

protected:
    const std::int16_t averages;
};

} // namespace capi
