#include "capi/meas/evaluation/series.h"

#include "capi/meas/common.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace capi {

// In two passes: sums of squares lose the spread of values that lie close together.
Statistics statisticsOf(std::span<const double> values) {
    if (values.empty()) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    const auto [minimum, maximum] = std::ranges::minmax(values);
    if (maximum == kNotANumber) return {kNotANumber, kNotANumber, kNotANumber, kNotANumber};
    const auto count = static_cast<double>(values.size());
    const double mean = std::accumulate(values.begin(), values.end(), 0.0) / count;
    double squares = 0;
    for (double value : values)
        squares += (value - mean) * (value - mean);
    return {mean, minimum, maximum, count > 1 ? std::sqrt(squares / (count - 1)) : 0};
}

Statistics statisticsOfDecibels(std::span<const double> decibels) {
    if (std::ranges::count(decibels, kNotANumber) > 0) return statisticsOf(decibels);
    std::vector<double> ratios(decibels.size());
    std::ranges::transform(decibels, ratios.begin(), ratioOfDecibels);
    const Statistics of = statisticsOf(ratios);
    return {decibelsOfRatio(of.mean), decibelsOfRatio(of.minimum), decibelsOfRatio(of.maximum), of.deviation};
}

double quotient(double dividend, double divisor) { return divisor != 0 ? dividend / divisor : kNotANumber; }

double ratioOfDecibels(double decibels) { return std::pow(10, decibels / 20); }

double decibelsOfRatio(double ratio) {
    return ratio > 0 && ratio != kNotANumber ? 20 * std::log10(ratio) : kNotANumber;
}

double voltsOfLevel(double dBm) {
    constexpr double kOneMilliwattInto50Ohm = 0.05; // volts squared
    return std::sqrt(kOneMilliwattInto50Ohm) * ratioOfDecibels(dBm);
}

std::int32_t Series::copyTo(double* out) const {
    std::ranges::copy(values, out);
    return status;
}

std::int32_t Series::meanTo(double* mean) const {
    *mean = statistics().mean;
    return status;
}

std::int32_t Series::statisticsTo(double* mean, double* minimum, double* maximum, double* deviation) const {
    const Statistics all = statistics();
    *mean = all.mean;
    *minimum = all.minimum;
    *maximum = all.maximum;
    *deviation = all.deviation;
    return status;
}

} // namespace capi
