// Transition shift by the time-correlation method: a shifted transition shows as an echo in the correlation of a
// pattern with itself.
#include "wave/analyses.h"
#include "wave/correlation.h"
#include "wave/errors.h"
#include "wave/peaks.h"
#include "wave/statistics.h"
#include "wave/window.h"

#include <cassert>

namespace tracefold {
namespace {

double largestMagnitude(const cm_vector<double>& y) {
    return y.apply([](double value) { return std::abs(value); }).maxval();
}

/// The largest magnitude among the samples and the peaks between them.
double largestPeak(const UniformWave& wave) {
    const auto peaks = peakList(wave, 0.8 * wave.samples.maxval(), 0.8 * wave.samples.minval());
    const double largest = largestMagnitude(wave.samples);
    return peaks.size() > 0 ? std::max(largest, largestMagnitude(peaks.getY())) : largest;
}

bool hasConstantRun(const cm_vector<double>& y, std::size_t length) {
    std::size_t run = 1;
    for (std::size_t i = 1; i < y.size() && run < length; ++i)
        run = y[i] == y[i - 1] ? run + 1 : 1;
    return run >= length;
}

/// Sums over the m stretches of m elements of a vector of 2m - 1. Each is the sum of a tail of the first m and a head
/// of the rest, so nothing outside the stretch costs it digits.
cm_vector<double> movingSums(const cm_vector<double>& y, std::size_t m) {
    cm_vector<double> sums(m);
    double tail = 0.0;
    for (std::size_t k = m; k-- > 0;)
        sums[k] = tail += y[k];
    double head = 0.0;
    for (std::size_t k = 1; k < m; ++k)
        sums[k] += head += y[m + k - 1];
    return sums;
}

/// The normalised covariance of a cycle with each of the m stretches of m samples in `compared`, which has 2m - 1.
cm_vector<double> correlateWithStretches(const cm_vector<double>& cycle, const cm_vector<double>& compared) {
    const std::size_t m = cycle.size();
    const auto count = static_cast<double>(m);
    // Without its mean the cycle needs no correction for the means of the stretches.
    const cm_vector<double> fromFirst = cycle - cycle[0];
    const cm_vector<double> reference = fromFirst - fromFirst.sum() / count;
    const cm_vector<double> signal = compared - cycle[0] - fromFirst.sum() / count;

    const cm_vector<double> products = corr(signal, reference).subvector(m - 1, 2 * m - 2);
    const cm_vector<double> sums = movingSums(signal, m);
    const cm_vector<double> squares = movingSums(product(signal, signal), m);
    cm_vector<double> result(m);
    for (std::size_t k = 0; k < m; ++k) {
        const double mean = sums[k] / count;
        result[k] = products[k] / count / std::sqrt(squares[k] / count - mean * mean);
    }
    return result;
}

} // namespace

UniformWave AutoCorr(const UniformWave& wave) {
    require(wave.size() >= 2, kInvalidSize, "invalid data size");
    require(wave.step > 0.0, kInvalidRange, "invalid data");

    const cm_vector<double>& y = wave.samples;
    const std::size_t n = y.size();
    const double mean = y.sum() / static_cast<double>(n);
    cm_vector<double> correlation = corr(concat(y, y), y).subvector(n - 1, 2 * n - 2) - mean * mean;
    const double largest = correlation.maxval();
    if (largest != 0.0) correlation = correlation / largest;

    const auto middle = static_cast<std::ptrdiff_t>(n / 2);
    correlation.rotate(-middle);
    return {-static_cast<double>(middle) * wave.step, wave.step, correlation};
}

UniformWave AutoCorr2(const UniformWave& wave, int nCycle, int refCycle, int cmpCycle) {
    require(wave.size() >= 2, kInvalidRange, "wave data size must be greter than 2.");
    require(wave.step > 0.0, kInvalidArgument, "invalid wave data.");
    require(nCycle >= 1, kInvalidRange, "nCycle must be greter than 0.");

    constexpr const char* kWrong = "parameter is wrong.";
    const double cycleLength = std::round(nCycle / wave.step);
    require(3.0 * cycleLength <= static_cast<double>(wave.size()), kInvalidSize, "invalid data size");
    const auto m = static_cast<std::size_t>(cycleLength);
    const std::size_t half = (m + 1) / 2;
    require(0 <= refCycle && refCycle < cmpCycle, kInvalidRange, kWrong);
    const std::size_t begin = static_cast<std::size_t>(cmpCycle) * m + half;
    require(m > 0 && begin + 2 * m - 1 < wave.size(), kInvalidRange, kWrong);

    const cm_vector<double>& y = wave.samples;
    const std::size_t reference = static_cast<std::size_t>(refCycle) * m;
    const cm_vector<double> compared = y.subvector(begin, begin + 2 * m - 2);
    require(!hasConstantRun(compared, m), kInvalidRange, kWrong); // it has no deviation to divide by
    cm_vector<double> result = correlateWithStretches(y.subvector(reference, reference + m - 1), compared);
    const double aligned = result[m - half];
    require(aligned != 0.0, kInvalidRange, kWrong);
    return {-static_cast<double>(m - half) * wave.step, wave.step, result / aligned};
}

double ac_nlts(const UniformWave& wave, int nCycle, int refCycle, int cmpCycle, double bitPosition, double width) {
    require(wave.size() >= 2, kInvalidRange, "wavedata size must be greter than 2.");
    require(wave.step > 0.0, kInvalidArgument, "invalid wave data.");
    require(nCycle >= 1, kInvalidRange, "nCycle must be greter than 0.");

    constexpr const char* kWrong = "parameter is wrong.";
    const double cycleLength = std::round(nCycle / wave.step);
    require(cycleLength > 0.0, kInvalidRange, kWrong);
    require(3.0 * cycleLength <= static_cast<double>(wave.size()), kInvalidSize, "data size is too short.");
    require(width >= 0.0, kInvalidRange, "width must be greater or equal 0.0.");
    const double low = std::abs(bitPosition) - width;
    const double high = std::abs(bitPosition) + width;
    require(low >= 0.0 && high <= nCycle, kInvalidRange, "invalid bit position.");

    const auto m = static_cast<std::size_t>(cycleLength);
    const auto isCycle = [last = wave.size() / m - 1](int k) { return k >= 0 && static_cast<std::size_t>(k) < last; };
    require(isCycle(refCycle) && isCycle(cmpCycle), kInvalidRange, kWrong);
    const auto firstLag = static_cast<std::size_t>(low / wave.step);
    const auto lastLag = static_cast<std::size_t>(high / wave.step);
    const std::size_t compared = static_cast<std::size_t>(cmpCycle) * m;
    assert(compared + m + lastLag <= wave.size()); // a lag is at most a cycle, and a cycle follows the compared one

    const cm_vector<double>& y = wave.samples;
    const auto stretch = [&](std::size_t begin) { return y.subvector(begin, begin + m - 1); };
    const cm_vector<double> reference = stretch(static_cast<std::size_t>(refCycle) * m);
    const double signal = corrcoef(reference, stretch(compared));
    const double noise = signal != 0.0 ? (1.0 - signal) / signal : 0.0;

    UniformWave window{0.0, 1.0, cm_vector<double>(lastLag - firstLag + 1)};
    for (std::size_t lag = firstLag; lag <= lastLag; ++lag)
        window.samples[lag - firstLag] = corrcoef(reference, stretch(compared + lag));
    return 2.0 * largestPeak(window) * (1.0 + noise);
}

} // namespace tracefold

using namespace tracefold;

double ACVal(const cm_wave<double, double>& wave, double bitPosition, double width) {
    return analyse([&] {
        require(wave.size() >= 2, kInvalidSize, "data size is too short.");
        require(width >= 0.0, kInvalidRange, "width must be greater or equal 0.0.");
        return 2.0 * largestMagnitude(samplesAround(wave, bitPosition, width));
    });
}
