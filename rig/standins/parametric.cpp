#include "rig/standins/parametric.h"

#include "rig/signal/signal_model.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace rig::standins {
namespace {

constexpr std::size_t kRawPoints = 256;
constexpr std::int32_t kBaselineSamples = 65536, kMostHistogramSamples = 1000000;
constexpr double kHeadroom = 1.5; // the input clips this far above its range

/// What `samples` samples of the noise alone give.
Parametric::Histogram histogramOfNoise(std::int32_t samples, double range) {
    Parametric::Histogram histogram;
    const std::size_t bins = histogram.volts.size();
    const double width = range / bins, sigma = signalModel().readNoiseVolts();
    auto samplesBelow = [&](std::size_t bin) -> std::int32_t {
        if (bin == 0) return 0;
        if (bin == bins) return samples;
        double edge = bin * width - range / 2;
        return static_cast<std::int32_t>(std::lround(samples * 0.5 * (1 + std::erf(edge / sigma / std::sqrt(2.0)))));
    };
    for (std::size_t bin = 0; bin < bins; ++bin) {
        std::int32_t count = samplesBelow(bin + 1) - samplesBelow(bin);
        histogram.volts[bin] = (bin + 0.5) * width - range / 2;
        histogram.positiveCounts[bin] = (count + 1) / 2;
        histogram.negativeCounts[bin] = count / 2;
    }
    return histogram;
}

/// A sample after each of so many writes: noise, or a spike. What lies beyond the range is counted at its end.
Parametric::Histogram histogramAfterWrites(std::int32_t writes, double range) {
    const auto [volts, spikes] = signalModel().readPopcorn(static_cast<std::uint32_t>(writes));
    Parametric::Histogram histogram = histogramOfNoise(writes - static_cast<std::int32_t>(spikes), range);
    const auto bins = static_cast<double>(histogram.volts.size());
    const auto bin = static_cast<std::size_t>(std::clamp((volts / range + 0.5) * bins, 0.0, bins - 1));
    histogram.positiveCounts[bin] += static_cast<std::int32_t>(spikes);
    return histogram;
}

} // namespace

bool Parametric::isMeasurement(std::int16_t code) {
    return code == taa || code == baseline || code == pulseWidth || code == peakNoise || code == baselineNoise;
}

bool Parametric::Step::uses(std::uint32_t segment) const {
    for (std::uint32_t own : {measPar, chanBitRate, chanBitRepPer, aper, trigDel, rang})
        if (own == segment) return true;
    return false;
}

bool Parametric::isUsed(std::uint32_t segment) const {
    return sequences.any([&](const std::vector<Step>& steps) {
        return std::any_of(steps.begin(), steps.end(), [&](const Step& step) { return step.uses(segment); });
    });
}

std::uint32_t Parametric::defineSequence(std::vector<Step> steps) {
    std::int32_t points = 0;
    for (const Step& step : steps) {
        if (step.points < 0) throw Failure{kOutOfRange};
        points += step.points;
        measPar.at(step.measPar);
        chanBitRate.at(step.chanBitRate);
        chanBitRepPer.at(step.chanBitRepPer);
        aper.at(step.aper);
        trigDel.at(step.trigDel);
        rang.at(step.rang);
    }
    if (points > INT16_MAX) throw Failure{kOutOfRange}; // results are counted in 16 bits
    return sequences.add(std::move(steps));
}

std::vector<Parametric::Point> Parametric::pointsOf(const std::vector<Step>& steps) {
    std::vector<Point> points;
    for (const Step& step : steps) {
        for (std::size_t point = 0; point < static_cast<std::size_t>(step.points); ++point) {
            // A segment shorter than the step's points goes on with its last value, or from its beginning.
            auto valueAt = [&](const auto& segment) {
                return segment[segLoopMode.value() ? point % segment.size() : std::min(point, segment.size() - 1)];
            };
            points.push_back({valueAt(measPar.at(step.measPar)), valueAt(rang.at(step.rang)),
                              valueAt(trigDel.at(step.trigDel)), valueAt(aper.at(step.aper))});
        }
    }
    return points;
}

void Parametric::start(std::size_t count, Readings::Take take) {
    results_ = {};
    isComplete_ = count == 0;
    readings.start(resource, backplaneLine(trigSour.value()), count, [=, this](std::size_t reading) {
        take(reading);
        isComplete_ = reading + 1 == count;
    });
}

void Parametric::startSequence(std::uint32_t sequence) {
    const std::vector<Point> points = pointsOf(sequences.at(sequence));
    start(points.size(), [this, points](std::size_t reading) {
        measurePoint(points[reading]);
        if (reading + 1 == points.size()) measureAlongTrack(points.back());
    });
    results_.subsegments.resize(subsegmentLengths.size());
}

void Parametric::startHistogram(std::int32_t samples, double triggerDelay, double aperture, double range) {
    if (samples < 1 || samples > kMostHistogramSamples || !trigDel.limits().accepts(triggerDelay) ||
        !histAper.accepts(aperture) || !rang.limits().accepts(range))
        throw Failure{kOutOfRange};
    start(1, [=, this](std::size_t) { results_.histogram = histogramAfterWrites(samples, range); });
}

const Parametric::Results& Parametric::results() const {
    if (!isComplete_) throw Failure{kNoData};
    return results_;
}

void Parametric::measurePoint(const Point& point) {
    const Arc gate = readings.gate(point.delay, point.aperture);
    results_.points.push_back(measure(point.measurement, gate));
    double delay = point.delay;
    for (std::size_t i = 0; i < std::min(subsegmentLengths.size(), results_.subsegments.size()); ++i) {
        results_.subsegments[i].push_back(measure(point.measurement, readings.gate(delay, subsegmentLengths[i])));
        delay += subsegmentLengths[i];
    }
    bool clipped = signalModel().readAmplitudeVolts(gate) > kHeadroom * point.range;
    results_.statuses.push_back(clipped ? kOverRange : 0);
    results_.raw[point.measurement];
}

/// The raw data are those of the last point, for each measurement that the sequence holds.
void Parametric::measureAlongTrack(const Point& point) {
    const Arc gate = readings.gate(point.delay, point.aperture);
    for (auto& [measurement, pairs] : results_.raw)
        for (std::size_t i = 0; i < kRawPoints; ++i)
            pairs.push_back(measure(measurement, gate.piece(static_cast<double>(i), kRawPoints)));
    if (results_.raw.contains(baseline)) results_.histogram = histogramOfNoise(kBaselineSamples, point.range);
}

Parametric::Pair Parametric::measure(std::int16_t measurement, const Arc& gate) const {
    SignalModel& signal = signalModel();
    switch (measurement) {
    case taa: {
        const auto [positive, negative] = signal.readPulseHeightsVolts(gate);
        return {positive, negative};
    }
    case pulseWidth: {
        // The pulses are Lorentzian; the signal model gives their width at half the height.
        double widening = std::sqrt(1 / pwThr.value() - 1);
        const auto [positive, negative] = signal.readPulseWidthsSeconds();
        return {widening * positive, widening * negative};
    }
    case baseline:
        return {signal.readNoiseVolts(), -signal.readNoiseVolts()};
    default:
        return {signal.readNoiseVolts(), signal.readNoiseVolts()};
    }
}

} // namespace rig::standins
