#include "capi/meas/jobs/signal/spectrum.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

namespace capi {

/// One of the two analysers, as far as sweeps go: its read, and its items of a sequence's configuration.
struct SweepingAnalyser {
    const Analyser& levels;
    const Primitive CMeasPrimitiveSet::*sweep;
    std::int16_t start, stop, detector, resolution, video;
};

struct SpectrumKind {
    MeasJobType type;
    const SweepingAnalyser& analyser;
    FrequencySpan Settings::*span;
    BandWidths Settings::*bandWidths;
};

namespace {

using namespace config;

// clang-format off
constexpr SweepingAnalyser kFirst{
    kAnalyser, &CMeasPrimitiveSet::readModule5Option13,
    kSaStartFrequency, kSaStopFrequency, kSaDetector, kSaResolutionBandwidth, kSaVideoBandwidth};
constexpr SweepingAnalyser kSecond{
    kSecondAnalyser, &CMeasPrimitiveSet::readModule10Option13,
    kOptSaStartFrequency, kOptSaStopFrequency, kOptSaDetector, kOptSaResolutionBandwidth, kOptSaVideoBandwidth};

constexpr SpectrumKind kKinds[] = {
    {MeasJobType::spectrum,         kFirst,  &Settings::spectrumSpan,         &Settings::spectrumBandWidths},
    {MeasJobType::spectralSnr,      kFirst,  &Settings::spectralSnrSpan,      &Settings::spectralSnrBandWidths},
    {MeasJobType::spectrumOptSa,    kSecond, &Settings::spectrumOptSaSpan,    &Settings::spectrumOptSaBandWidths},
    {MeasJobType::spectralSnrOptSa, kSecond, &Settings::spectralSnrOptSaSpan, &Settings::spectralSnrOptSaBandWidths},
};
// clang-format on

constexpr std::int16_t kFirstDetector = 1, kLastDetector = 2;
/// Callers have room for so many.
constexpr std::size_t kMostPoints = 801;
/// How far to either side the resolution filter still hears a line, in its band widths.
constexpr double kSkirt = 3;

const SpectrumKind& kindOf(MeasJobType type) {
    const SpectrumKind* kind = std::ranges::find(kKinds, type, &SpectrumKind::type);
    assert(kind != std::end(kKinds));
    return *kind;
}

std::int16_t checkedDetector(std::int16_t detector) {
    requireWithin({kFirstDetector, kLastDetector}, detector, "detMode", kJobSource);
    return detector;
}

/// Volts squared in each hertz.
double densityOf(double level, double resolution) { return std::pow(voltsOfLevel(level), 2) / resolution; }

/// Volts rms over the span, from the points that no multiple of the frequency touches; kNotANumber without any.
double noiseBetweenLines(const CSpectrumSeq::Trace& trace, double frequency) {
    const std::vector<Point>& points = trace.levels.points();
    const double span = trace.span.stop - trace.span.start;
    // A point may show the highest level on the way to its neighbours.
    const double clearance = kSkirt * trace.resolution + span / static_cast<double>(points.size()) / 2;
    std::vector<double> densities;
    for (const Point& point : points)
        if (std::abs(std::remainder(point.x, frequency)) > clearance)
            densities.push_back(densityOf(point.y, trace.resolution));
    return densities.empty() ? kNotANumber : std::sqrt(statisticsOf(densities).mean * span);
}

} // namespace

CSpectrumSeq::CSpectrumSeq(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t seqType, std::int16_t detector)
    : CMeasSeq(meas, type), kind_(kindOf(type)), detector_(checkedDetector(detector)),
      sweep_(
          writeThenRead(meas, sequence, seqType, meas.primitives().write, meas.primitives().*kind_.analyser.sweep, 1)) {
    sequence.setup();
}

void CSpectrumSeq::run() {
    trace_.reset();
    const FrequencySpan span = meas.settings.*kind_.span;
    const BandWidths widths = meas.settings.*kind_.bandWidths;
    const SweepingAnalyser& items = kind_.analyser;
    sequence.configure(items.start, span.start);
    sequence.configure(items.stop, span.stop);
    sequence.configure(items.detector, detector_);
    sequence.configure(items.resolution, widths.resolution);
    sequence.configure(items.video, widths.video); // a step below the resolution, so after it
    CMeasSeq::run();

    Readings points = sweep_.wave();
    points.values.resize(std::min(points.points(), kMostPoints) * points.valuesPerPoint);
    trace_ = {Curve(columnOf(points).values, columnOf(points, kLevelOfTrace).values), span, widths.resolution,
              points.status};
}

std::int32_t CSpectrumSeq::dataQ(double frequency, double* level) const {
    const Trace& all = trace();
    requireWithin({all.span.start, all.span.stop}, frequency, "freq", kJobSource);
    // From the end, so that of two which are equally near the higher one is taken.
    const std::vector<Point>& points = all.levels.points();
    *level = std::ranges::min_element(points.rbegin(), points.rend(), {}, [&](const Point& point) {
                 return std::abs(point.x - frequency);
             })->y;
    return all.status;
}

std::int32_t CSpectrumSeq::dataAllQ(std::int16_t* points, double* frequencies, double* levels) const {
    const Trace& all = trace();
    *points = static_cast<std::int16_t>(all.levels.points().size());
    std::ranges::transform(all.levels.points(), frequencies, &Point::x);
    std::ranges::transform(all.levels.points(), levels, &Point::y);
    return all.status;
}

// Each point stands for the frequencies to which it is the nearest.
std::int32_t CSpectrumSeq::noiseQ(double low, double high, double* volts) const {
    const Trace& all = trace();
    const Range span{all.span.start, all.span.stop};
    requireWithin(span, low, "freqLow", kJobSource);
    requireWithin(span, high, "freqHigh", kJobSource);
    kJobSource.require(high > low, "freqHigh or freqLow");

    const std::vector<Point>& points = all.levels.points();
    double power = 0, from = low;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const double to = i + 1 < points.size() ? std::clamp((points[i].x + points[i + 1].x) / 2, low, high) : high;
        power += densityOf(points[i].y, all.resolution) * (to - from);
        from = to;
    }
    *volts = std::sqrt(power);
    return all.status;
}

CSpectralSnrSeq::CSpectralSnrSeq(CTkr7300MeasBase& meas, MeasJobType type, std::int16_t seqType)
    : CMeasSeq(meas, type), analyser_(kindOf(type).analyser.levels),
      level_(writeThenRead(meas, sequence, seqType, meas.primitives().write, meas.primitives().*analyser_.level, 1)),
      spectrum_(meas, type, seq_type::kRead, kFirstDetector) {
    sequence.setup();
}

void CSpectralSnrSeq::run() {
    result_.reset();
    const double frequency = patternFrequency(meas.core, pattern::kSelected, answer(meas.core, &Core::channelBitRateQ));
    analyser_.tune(meas, sequence, frequency);
    CMeasSeq::run();
    const Series signal = seriesOf(data_type::kNarrowBand, level_.results());
    spectrum_.run();
    const CSpectrumSeq::Trace& trace = spectrum_.trace();
    result_ = {signal.statistics().mean, noiseBetweenLines(trace, frequency), graverOf(signal.status, trace.status)};
}

void CSpectralSnrSeq::print(std::uint32_t fileDescriptor) {
    CMeasSeq::print(fileDescriptor);
    spectrum_.print(fileDescriptor);
}

std::int32_t CSpectralSnrSeq::snrQ(double* signal, double* noise, double* decibels) const {
    const Result& result = completed(result_);
    *signal = result.signal;
    *noise = result.noise;
    *decibels = *noise == kNotANumber ? kNotANumber : decibelsOfRatio(quotient(*signal, *noise));
    return result.status;
}

} // namespace capi
