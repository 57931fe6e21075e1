// The dipulse response of the recording channel, taken out of a pattern by deconvolution, and the transition shift that
// shows in it as an echo.
#include "wave/analyses.h"
#include "wave/correlation.h"
#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/spline.h"
#include "wave/window.h"
#include "wave/write_pattern.h"

namespace tracefold {
namespace {

/// The main peak of the correlation and its nearest neighbour, the two halves of the dipulse.
struct PeakPair {
    double middle;    // in bits
    double amplitude; // mean magnitude
};

/// The correlation spans two periods of the pattern; a dipulse, upright or inverted, comes every `repeat` bits.
PeakPair findMainPair(const UniformWave& correlation, double period, double repeat) {
    const double hi = 0.8 * correlation.samples.maxval();
    const double lo = 0.8 * correlation.samples.minval();
    auto peaks = peakList(correlation, hi, lo, 0.7 * period);
    require(peaks.size() == 3 || peaks.size() == 4, kNoMainPeak, "can't find correlation peak");
    // One a period can be halves of different dipulses when there are more.
    if (repeat < period) peaks = peakList(correlation, hi, lo, 0.7 * repeat);
    const auto takeNearest = [&](double x) {
        const auto i = static_cast<std::size_t>(peaks.getX().nearestIndex(x));
        const auto peak = peaks.subwave(i, i);
        peaks.eraseRange(i, i);
        return peak;
    };
    const auto main = takeNearest(static_cast<double>(correlation.size() / 2) * correlation.step);
    const auto partner = takeNearest(main.x(0));
    return {(main.x(0) + partner.x(0)) / 2.0, (std::abs(main.y(0)) + std::abs(partner.y(0))) / 2.0};
}

UniformWave extractDipulse(const UniformWave& wave, const cm_vector<int>& pattern) {
    require(wave.step > 0.0, kInvalidArgument, "invalid waveform.");
    const double perBit = std::round(1.0 / wave.step);
    const auto bits = static_cast<double>(pattern.size());
    const std::size_t length = wave.size();
    require(bits * perBit == static_cast<double>(length), kInvalidSize, "invalid data size(WriteData).");

    const cm_vector<double>& samples = wave.samples;
    require(samples.maxval() > samples.minval(), kNoMainPeak, "can't find correlation peak");
    const cm_vector<double> ideal = idealWaveform(pattern, static_cast<std::size_t>(perBit));
    const cm_vector<double> thrice = concat(concat(samples, samples), samples);
    UniformWave correlation{0.0, wave.step, corr(thrice, ideal).subvector(length, 3 * length - 1)};

    // Turn the middle of the dipulse to the middle of the wave, in whole samples, and place it at x = 0.
    const PeakPair pair = findMainPair(correlation, bits, isDoubled(pattern) ? bits / 2.0 : bits);
    const double middleSample = std::floor(perBit * pair.middle);
    correlation.samples.rotate(static_cast<std::ptrdiff_t>(middleSample) - static_cast<std::ptrdiff_t>(length));
    correlation.samples = correlation.samples / pair.amplitude;
    correlation.start = -(bits + (pair.middle - middleSample / perBit));
    return cspline(correlation, fitCspline(correlation), -bits / 2.0, wave.step, length);
}

} // namespace

UniformWave echoDeconv(const UniformWave& aveData, const cm_vector<int>& writeData) {
    require(aveData.size() >= 2, kInvalidSize, "invalid data size(aveData).");
    require(!writeData.empty(), kInvalidSize, "invalid data size(WriteData).");
    return extractDipulse(aveData, fullPeriod(writeData));
}

} // namespace tracefold

using namespace tracefold;

double DeVal(const cm_wave<double, double>& wave, double bitPosition, double width) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidRange, "data size is too short.");
        require(width > 0.0, kInvalidRange, "width must be greater than 0.0.");
        const cm_vector<double> window = samplesAround(wave, bitPosition, width);
        const cm_vector<double> y = wave.getY();
        const double amplitude = (y.maxval() - y.minval()) / 2.0;
        return amplitude == 0.0 ? 0.0 : (window.maxval() - window.minval()) / amplitude;
    });
}
