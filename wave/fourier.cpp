#include "wave/fourier.h"

#include <array>
#include <bit>
#include <cmath>
#include <mutex>
#include <numbers>

namespace tracefold {
namespace {

struct Root {
    double re, im;
};

/// exp(-2πi·k/n) for the first quarter of the circle. The long double functions give the same digits on every
/// processor, the double ones don't.
std::vector<Root> quarterOfRoots(std::size_t n) {
    std::vector<Root> roots(n / 4);
    for (std::size_t k = 0; k < roots.size(); ++k) {
        const long double angle = 2.0L * std::numbers::pi_v<long double> * static_cast<long double>(k) / n;
        roots[k] = {static_cast<double>(std::cos(angle)), static_cast<double>(-std::sin(angle))};
    }
    return roots;
}

/// The factors of all levels, one after the other: n/4 for the whole, n/16 for its quarters and so on.
std::vector<Twiddle> makeTwiddles(std::size_t n) {
    const std::vector<Root> quarter = quarterOfRoots(n);
    const auto root = [&](std::size_t k) -> Root {
        const auto [re, im] = quarter[k % quarter.size()];
        switch (k / quarter.size()) {
        case 0:
            return {re, im};
        case 1:
            return {im, -re};
        default:
            return {-re, -im};
        }
    };
    std::vector<Twiddle> twiddles;
    twiddles.reserve(n / 3 + 1);
    for (std::size_t stride = 1; n / stride >= 4; stride *= 4)
        for (std::size_t j = 0; j < n / stride / 4; ++j) {
            const Root w1 = root(j * stride), w2 = root(2 * j * stride), w3 = root(3 * j * stride);
            twiddles.push_back({{w1.re, w2.re, w3.re}, {w1.im, w2.im, w3.im}});
        }
    return twiddles;
}

} // namespace

const FourierSteps& fourierSteps() {
#ifdef TRACEFOLD_FOUR_WIDE
    if (__builtin_cpu_supports("avx2")) return kFourierSteps4;
#endif
    return kFourierSteps2;
}

const Twiddle* twiddlesFor(std::size_t n) {
    struct Entry {
        std::once_flag made;
        std::vector<Twiddle> twiddles;
    };
    static std::array<Entry, 64> entries; // by the power of two
    Entry& entry = entries[static_cast<std::size_t>(std::countr_zero(n))];
    std::call_once(entry.made, [&] { entry.twiddles = makeTwiddles(n); });
    return entry.twiddles.data();
}

} // namespace tracefold
