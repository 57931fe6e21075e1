// What a measurement takes at each of its points (its measurement function), and the values that a caller can ask of
// such a point (the data types). A point is a pair: the parametric module's two halves, or the levels of two reads.
#pragma once

#include "capi/meas/core_objects.h"
#include "capi/meas/evaluation/series.h"

#include <cstdint>

namespace capi {

namespace meas_func {
enum : std::int16_t { kTaa = 1, kPulseWidth = 2, kOverwrite = 3, kNlts = 4, kNarrowBand = 5 };
}

namespace data_type {
enum : std::int16_t {
    kTaa = 1, // the sum of the pair
    kTaaFirst = 2,
    kTaaSecond = 3,
    kTaaAsymmetry = 4,
    kPulseWidth = 5, // its mean
    kPulseWidthFirst = 6,
    kPulseWidthSecond = 7,
    kPulseWidthAsymmetry = 8,
    kBaseline = 9, // its mean
    kBaselineFirst = 10,
    kBaselineSecond = 11,
    kBaselineDifference = 12,
    kOverwrite = 13,  // dB
    kNlts = 14,       // of a bit
    kNarrowBand = 15, // volts rms, of the first alone
};
}

/// Those that a measurement function gives; none for a number that is no such function.
Range dataTypesOf(std::int16_t measFunc);

/// The data type must be one of the above.
double valueOf(std::int16_t dataType, double first, double second = 0);

/// A value for each point of one read: the data types 1 to 12 and 15.
Series seriesOf(std::int16_t dataType, const Readings&);
/// The same of two reads of levels, point by point: the data types 13 and 14.
Series seriesOf(std::int16_t dataType, const Readings& first, const Readings& second);
/// One of the values of each point, as it was read.
Series columnOf(const Readings&, std::size_t column = 0);
/// Point by point, with the graver of the two statuses.
Series combine(const Series& first, const Series& second, double (*formula)(double first, double second));

/// The graver of two statuses of measurements. An error that is no condition of a measurement outweighs them all.
std::int32_t graverOf(std::int32_t first, std::int32_t second);

} // namespace capi
