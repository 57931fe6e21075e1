// A list of measured values together with the status of their measurement, and its statistics. Most result queries are
// one line over this: they give out the values, or what is made of them, and return the status.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace capi {

struct Statistics {
    double mean = 0;
    double minimum = 0;
    double maximum = 0;
    /// With n - 1 in the denominator; 0 for a single value.
    double deviation = 0;
};

/// Fails with tkr7300_ERROR_DATA_CORRUPT when there are no values. When one of them is kNotANumber, all four are.
Statistics statisticsOf(std::span<const double> values);
/// Of values in dB, taken as ratios of amplitudes. The deviation is that of the ratios, the others are dB again.
Statistics statisticsOfDecibels(std::span<const double> decibels);

/// kNotANumber where a measured zero would divide.
double quotient(double dividend, double divisor);
/// Between a ratio of amplitudes and dB.
double ratioOfDecibels(double decibels);
double decibelsOfRatio(double ratio);
/// Volts rms of an analyser's level in dBm into 50 ohm.
double voltsOfLevel(double dBm);

struct Series {
    std::vector<double> values;
    std::int32_t status = 0;
    /// How the values are averaged.
    Statistics (*summarise)(std::span<const double>) = statisticsOf;

    Statistics statistics() const { return summarise(values); }

    // For result queries: these fill the caller's outputs and return the status.
    std::int32_t copyTo(double* out) const;
    std::int32_t meanTo(double* mean) const;
    std::int32_t statisticsTo(double* mean, double* minimum, double* maximum, double* deviation) const;
};

} // namespace capi
