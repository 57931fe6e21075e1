// Preparation of a record for the analyses: resampling at a whole number of points to a bit, on the clock with which
// the pattern was really written, and averaging over the periods of the pattern.
#include "wave/analyses.h"
#include "wave/correlation.h"
#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/polynomial.h"
#include "wave/spline.h"
#include "wave/statistics.h"
#include "wave/write_pattern.h"

#include <limits>
#include <new>

namespace tracefold {
namespace {

/// Number of grid points over `length`. More than an int can count means that the rates make no sense.
std::size_t checkedGridPoints(double length, double interval) {
    const double count = std::floor(length / interval) + 1.0;
    require(count <= std::numeric_limits<std::int32_t>::max(), kInvalidRange, "invalid bit rate.");
    const auto points = static_cast<std::size_t>(count);
    // Up to three numbers a point are held at a time. They are asked for at once before any is used: what is too much
    // fails here, while memory that runs out piece by piece makes the system end the process. The C library also takes
    // the size as a hint to keep that much for the next call, which saves much of the time of a long record.
    ::operator delete(::operator new(3 * points * sizeof(double)));
    return points;
}

void requireLength(double bits, double minimum) {
    require(bits >= minimum, kInvalidRange, "data size is too short or oversampling rate is wrong.");
}

// The record on a grid of `interval` bits from its first sample on. It must be at least `minLength` bits long.

UniformWave toBits(UniformWave wave, double bitRate, double interval, double minLength) {
    wave.start = 0.0;
    wave.step *= bitRate;
    const double length = wave.x(wave.size() - 1);
    requireLength(length, minLength);
    checkedGridPoints(length, interval);
    return resample(wave, 0.0, interval);
}

UniformWave toBits(const cm_wave<double, double>& wave, double bitRate, double interval, double minLength) {
    cm_vector<double> bits = wave.getX();
    const double last = bits.maxval(), first = bits[0];
    requireLength(bitRate * (last - first), minLength);
    for (double& x : bits)
        x = bitRate * (x - first);
    const cm_wave<double, double> knots(bits, wave.getY());
    const cm_vector<double> y2 = fitCspline(knots);
    return {0.0, interval,
            cspline(knots, y2, linspace(0.0, checkedGridPoints(bits.back(), interval), interval)).getY()};
}

/// Starts of pattern periods in the record: x the number of the period, y its position in bits.
using PeriodStarts = cm_wave<double, double>;

void addStart(PeriodStarts& starts, double position, double period) {
    double index = 0.0;
    if (const std::size_t n = starts.size(); n > 0)
        index = starts.x(n - 1) + std::round((position - starts.y(n - 1)) / period); // a missing peak leaves a gap
    starts.append({index, position});
}

/// Where the record looks like the reference (first) and like its inverse (second).
std::pair<PeriodStarts, PeriodStarts> findStarts(const UniformWave& record, const cm_vector<double>& reference,
                                                 double period) {
    const double h = record.step;
    cm_vector<double> correlation = corr(record.samples, reference);
    const std::size_t n = correlation.size();
    const auto at = [n](double share) { return static_cast<std::size_t>(share * static_cast<double>(n)); };
    double lowest, highest, middle, mean;
    stat(correlation.subvector(at(0.2), at(0.8)), lowest, highest, middle, mean);
    const double hi = 0.8 * highest, lo = 0.8 * lowest;

    // Only where the reference lies wholly inside the record.
    const std::size_t margin = reference.size();
    correlation.keepRange(margin, n - margin);
    const UniformWave inside{static_cast<double>(margin + 1) * h, h, std::move(correlation)};
    const double end = static_cast<double>(n) * h - period;

    std::pair<PeriodStarts, PeriodStarts> starts;
    const auto peaks = peakList(inside, hi, lo, 0.7 * period);
    for (std::size_t i = 0; i < peaks.size(); ++i) {
        if (peaks.x(i) < period || peaks.x(i) > end) continue;
        if (peaks.y(i) > hi)
            addStart(starts.first, peaks.x(i), period);
        else if (peaks.y(i) < lo)
            addStart(starts.second, peaks.x(i), period);
    }
    return starts;
}

/// A straight line through period starts.
struct Clock {
    double start;  // of period 0, in nominal bits
    double period; // in nominal bits

    explicit Clock(const PeriodStarts& starts) {
        const cm_vector<double> line = fitPoly(starts, 2);
        start = line[0];
        period = line[1];
    }

    /// Counts the periods from the one that starts nearest to `position`.
    void countFrom(double position) { start += period * std::round((position - start) / period); }
};

/// The mean of the clocks of both polarities, with the first start at or after 0.
Clock averageClock(PeriodStarts positive, PeriodStarts negative) {
    require(positive.size() >= 2 || negative.size() >= 2, kNoCorrelationPeak, "can't find correlation peak(resample).");
    // A polarity that shows up much less than the other one is left out.
    if (positive.size() > negative.size() + 2 || negative.size() < 2) negative = positive;
    if (negative.size() > positive.size() + 2 || positive.size() < 2) positive = negative;

    Clock clock(positive), other(negative);
    const double start = std::max(clock.start, other.start);
    require(clock.period > 0.0 && other.period > 0.0, kNoClockRate, "can't find valid clock rate(resample).");
    clock.countFrom(start);
    other.countFrom(start);
    clock.start = (clock.start + other.start) / 2.0;
    clock.period = (clock.period + other.period) / 2.0;
    clock.start += clock.period * std::ceil(-clock.start / clock.period);
    return clock;
}

template <class Wave>
UniformWave resampleOnClock(Wave wave, const cm_vector<int>& writeData, double bitRate, int overSampRate,
                            int selfReference, double& clockRatio) {
    require(!writeData.empty(), kInvalidSize, "invalid WriteData size.");
    require(bitRate > 0.0 && std::isfinite(bitRate), kInvalidRange, "invalid bit rate.");
    require(overSampRate >= 1, kInvalidRange, "invalid Oversampling rate.");
    require(countOnes(writeData) >= 1, kInvalidArgument, "invalid Write Data.");

    // Every run of a pattern looks like the start of a period, and so does the inverted half of an odd one. Only the
    // shortest period has one start, and only the record itself tells the halves apart.
    const cm_vector<int> run = shortestRun(writeData);
    if (countOnes(run) % 2 != 0) selfReference = 1;
    const cm_vector<int> pattern = fullPeriod(run);
    const auto period = static_cast<double>(pattern.size());
    const auto perBit = static_cast<std::size_t>(overSampRate);
    const double h = 1.0 / overSampRate;
    UniformWave record = toBits(std::move(wave), bitRate, h, 3.0 * static_cast<double>(fullPeriod(writeData).size()));
    require(record.samples.maxval() > record.samples.minval(), kNoCorrelationPeak,
            "can't find correlation peak(resample).");

    const cm_vector<double> reference =
        selfReference != 0 ? record.samples.subvector(0, pattern.size() * perBit - 1) : idealWaveform(pattern, perBit);
    auto [positive, negative] = findStarts(record, reference, period);
    if (selfReference != 0) negative = {};
    const Clock clock = averageClock(positive, negative);
    const double ratio = period / clock.period;
    const double offset = ratio * clock.start;
    require(offset >= 0.0 && 0.8 <= ratio && ratio <= 1.2, kNoClockRate, "can't find valid clock rate(resample).");

    // Only the part of a bit by which the grid misses the clock is shifted.
    double shift = offset - 0.5 * std::round(2.0 * offset);
    if (shift < 0.0) shift += 1.0;
    record.start = -shift;
    record.step = h * ratio;
    checkedGridPoints(record.x(record.size() - 1), h);
    clockRatio = ratio;
    return resample(record, shift, h);
}

} // namespace

UniformWave resampleWave(UniformWave wave, const cm_vector<int>& writeData, double bitRate, int overSampRate,
                         int selfReference, double& clockRatio) {
    return resampleOnClock(std::move(wave), writeData, bitRate, overSampRate, selfReference, clockRatio);
}

UniformWave resampleWave(const cm_wave<double, double>& wave, const cm_vector<int>& writeData, double bitRate,
                         int overSampRate, int selfReference, double& clockRatio) {
    return resampleOnClock<const cm_wave<double, double>&>(wave, writeData, bitRate, overSampRate, selfReference,
                                                           clockRatio);
}

UniformWave aveWave(const UniformWave& wave, int period, int count) {
    require(period >= 1 && count >= 1, kInvalidRange, "invalid range.");
    const auto samples = static_cast<std::size_t>(period);
    require(wave.size() >= samples && wave.size() >= 2, kInvalidRange, "invalid wave size.");
    require(wave.step > 0.0, kInvalidArgument, "invalid waveform.");

    const std::size_t periods = std::min(static_cast<std::size_t>(count), wave.size() / samples);
    cm_vector<double> sums(samples);
    for (std::size_t k = 0; k < periods; ++k)
        for (std::size_t i = 0; i < samples; ++i)
            sums[i] += wave.y(k * samples + i);
    return {0.0, wave.step, sums / static_cast<double>(periods)};
}

} // namespace tracefold
