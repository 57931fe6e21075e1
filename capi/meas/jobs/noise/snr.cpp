#include "capi/meas/jobs/noise/snr.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace capi {
namespace {

constexpr std::int16_t kMostAverages = 50;
/// About so many make a record of noise, well within what the oscilloscope holds.
constexpr double kSamples = 2000;

} // namespace

CSnrSeq::CSnrSeq(CTkr7300MeasBase& meas, std::int16_t averages)
    : SeriesJob(meas, MeasJobType::snr, checkedAverages(averages, kMostAverages)),
      amplitude_(writeThenRead(meas, sequence, seq_type::kEraseWriteRead, meas.primitives().write,
                               meas.primitives().readTaa, averages)),
      erasure_(Sequence::of(
          meas.core, {Segment(meas.core, 1, {meas.primitives().moveWriteOffset, meas.primitives().eraseStandard})})),
      samples_(writeThenRead(meas, Sequence(meas.core), seq_type::kRead, meas.primitives().write,
                             meas.primitives().readModule4Option8, 1)) {
    sequence.setup();
    samples_.sequence.setup();
}

void CSnrSeq::run() {
    results_.reset();
    CMeasSeq::run();
    Results results{seriesOf(data_type::kTaa, amplitude_.results()), {}, {}};
    meas.runner.runSequence(erasure_.handle());
    withInputRange(meas.core, 2 * meas.settings.noiseReference, [&] { measureNoise(results); });
    results_ = std::move(results);
}

void CSnrSeq::measureNoise(Results& results) const {
    // The core takes a length in bits, for each of the periods that a waveform averages.
    const double bits =
        kSamples / answer(meas.core, &Core::waveOverSampleRateQ) / answer(meas.core, &Core::waveAverageQ);
    samples_.sequence.configure(config::kWavePoints, std::max(2.0, bits));
    // Noise has no bits to follow, and the session's rate may be more than the oscilloscope can sample.
    samples_.sequence.configure(config::kWaveSampleRate, rangeOf(meas.core, &Core::channelBitRateRangeQ).min);
    for (std::int16_t i = 0; i < averages; ++i) {
        meas.runner.runSequence(samples_.sequence.handle());
        const Readings record = samples_.wave();
        // About their mean, for the oscilloscope's offset is no noise.
        const Statistics volts = statisticsOf(record.values);
        const double peak = std::max(volts.maximum - volts.mean, volts.mean - volts.minimum);
        results.noise.values.push_back(volts.deviation);
        results.crestFactor.values.push_back(quotient(peak, volts.deviation));
        results.noise.status = results.crestFactor.status = graverOf(results.noise.status, record.status);
    }
}

void CSnrSeq::print(std::uint32_t fileDescriptor) {
    for (const Sequence& each : {sequence, erasure_, samples_.sequence})
        meas.core.printSequence(fileDescriptor, each.handle());
}

Series CSnrSeq::series() const {
    Series ratios = combine(results().signal, results().noise,
                            [](double signal, double noise) { return decibelsOfRatio(quotient(signal, noise)); });
    ratios.summarise = statisticsOfDecibels;
    return ratios;
}

std::int32_t CSnrSeq::snrQ(double* signal, double* noise, double* decibels, double* crestFactor) const {
    results().signal.meanTo(signal);
    results().noise.meanTo(noise);
    results().crestFactor.meanTo(crestFactor);
    return series().meanTo(decibels);
}

} // namespace capi
