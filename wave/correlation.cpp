#include "wave/correlation.h"

#include "wave/fourier.h"

#include <bit>

namespace tracefold {
namespace {

/// A record is convolved in overlapping blocks. The first `leadIn` results of each are spoilt by what went before it;
/// the remaining `yield` count. Two blocks travel through the transform together, one as the real and one as the
/// imaginary part. All sizes are whole fours.
struct Blocks {
    std::size_t leadIn;
    std::size_t yield;

    std::size_t size() const { return leadIn + yield; }
};

/// The blocks with the least work for the two lengths.
Blocks chooseBlocks(std::size_t pattern, std::size_t results) {
    constexpr std::size_t kCached = 1 << 17; // larger blocks leave the near cache, which doubles their time
    const std::size_t leadIn = (pattern + 2) / 4 * 4;
    Blocks best{};
    double leastWork = 0.0;
    for (std::size_t size = std::bit_ceil(leadIn + 4);; size *= 2) {
        const std::size_t yield = size - leadIn;
        const std::size_t pairs = (results + 2 * yield - 1) / (2 * yield);
        const double work = static_cast<double>(pairs * size) * std::bit_width(size) * (size > kCached ? 2.0 : 1.0);
        if (best.yield == 0 || work < leastWork) {
            best = {leadIn, yield};
            leastWork = work;
        }
        if (pairs == 1) return best;
    }
}

using Part = double (Four::*)[4];

/// Fills one part of a block with the samples from `first` on; what lies outside the record is 0.
void fill(std::vector<Four>& block, Part part, const cm_vector<double>& record, std::ptrdiff_t first) {
    const auto size = static_cast<std::ptrdiff_t>(record.size());
    for (Four& four : block) {
        const bool isInside = first >= 0 && first + 4 <= size;
        for (std::ptrdiff_t i = 0; i < 4; ++i)
            (four.*part)[i] = isInside || (first + i >= 0 && first + i < size) ? record[first + i] : 0.0;
        first += 4;
    }
}

/// Appends the results in one part of a block, up to `total` in all.
void take(const std::vector<Four>& block, Part part, std::size_t leadIn, cm_vector<double>& result, std::size_t total) {
    std::size_t n = result.size();
    result.resize(std::min(n + 4 * block.size() - leadIn, total));
    const Four* four = &block[leadIn / 4];
    for (; n + 4 <= result.size(); n += 4, ++four)
        for (std::size_t i = 0; i < 4; ++i)
            result[n + i] = (four->*part)[i];
    for (std::size_t i = 0; n + i < result.size(); ++i)
        result[n + i] = (four->*part)[i];
}

std::vector<DelayedFour> spectrumOf(const cm_vector<double>& pattern, std::size_t fours) {
    const FourierSteps& steps = fourierSteps();
    std::vector<Four> now(fours);
    fill(now, &Four::re, pattern, 0);
    std::vector<Four> delayed(now);
    std::rotate(delayed.begin(), delayed.end() - 1, delayed.end());
    steps.forward(now.data(), fours, twiddlesFor(fours));
    steps.forward(delayed.data(), fours, twiddlesFor(fours));

    std::vector<DelayedFour> spectrum(fours);
    const double scale = 1.0 / static_cast<double>(fours); // a power of two: exact
    for (std::size_t i = 0; i < fours; ++i)
        for (std::size_t place = 0; place < 4; ++place) {
            spectrum[i].re[place] = delayed[i].re[place] * scale;
            spectrum[i].im[place] = delayed[i].im[place] * scale;
            spectrum[i].re[place + 4] = now[i].re[place] * scale;
            spectrum[i].im[place + 4] = now[i].im[place] * scale;
        }
    return spectrum;
}

/// result[n] = sum of pattern[k]·record[n - k]
cm_vector<double> convolve(const cm_vector<double>& pattern, const cm_vector<double>& record) {
    const std::size_t total = pattern.size() + record.size() - 1;
    const Blocks blocks = chooseBlocks(pattern.size(), total);
    const std::size_t fours = blocks.size() / 4;
    const std::vector<DelayedFour> spectrum = spectrumOf(pattern, fours);
    const Twiddle* twiddles = twiddlesFor(fours);
    const FourierSteps& steps = fourierSteps();

    cm_vector<double> result;
    result.reserve(total);
    std::vector<Four> block(fours);
    while (result.size() < total) {
        const auto first = static_cast<std::ptrdiff_t>(result.size()) - static_cast<std::ptrdiff_t>(blocks.leadIn);
        fill(block, &Four::re, record, first);
        fill(block, &Four::im, record, first + static_cast<std::ptrdiff_t>(blocks.yield));
        steps.forward(block.data(), fours, twiddles);
        steps.multiply(block.data(), fours, spectrum.data());
        steps.inverse(block.data(), fours, twiddles);
        take(block, &Four::re, blocks.leadIn, result, total);
        take(block, &Four::im, blocks.leadIn, result, total);
    }
    return result;
}

} // namespace

cm_vector<double> corr(const cm_vector<double>& x, const cm_vector<double>& y) {
    if (x.empty()) throw cm_size_error("corr(x,y)", "invalid size of vector x .", 1);
    if (y.empty()) throw cm_size_error("corr(x,y)", "invalid size of vector y.", 2);
    const cm_vector<double> mirrored(y.rbegin(), y.rend());
    return x.size() < y.size() ? convolve(x, mirrored) : convolve(mirrored, x);
}

} // namespace tracefold
