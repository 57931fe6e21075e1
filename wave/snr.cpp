// Signal-to-noise ratio of a repeating signal: what repeats is signal, what doesn't is noise.
#include "wave/errors.h"
#include "wave/statistics.h"

using namespace tracefold;

double ACSNR(const cm_vector<double>& data, int nCycle) {
    return analyse([&] {
        require(nCycle >= 1, kInvalidRange, "nCycle must be greter than 0.");
        const auto length = static_cast<std::size_t>(nCycle);
        const std::size_t cycles = data.size() / length;
        require(cycles >= 2, kInvalidSize, "data size is too short.");

        const auto cycle = [&](std::size_t k) { return data.subvector(k * length, (k + 1) * length - 1); };
        const cm_vector<double> reference = cycle(0);
        double sum = 0.0;
        for (std::size_t k = 1; k < cycles; ++k) {
            const double r = corrcoef(reference, cycle(k));
            sum += std::clamp(r / std::max(1.0 - r, 1e-21), 1e-21, 1e21);
        }
        // The long double logarithm gives the same digits on every processor.
        const long double ratio = sum / static_cast<double>(cycles - 1);
        return std::clamp(static_cast<double>(10.0L * std::log10(ratio)), -200.0, 200.0);
    });
}
