#include "capi/meas/evaluation/data_types.h"

#include "core/sequence/status_merge.h"

#include <algorithm>
#include <numbers>

namespace capi {
namespace {

using Formula = double (*)(double, double);

double sum(double first, double second) { return first + second; }
double mean(double first, double second) { return (first + second) / 2; }
double firstOf(double first, double) { return first; }
double secondOf(double, double second) { return second; }
double difference(double first, double second) { return first - second; }
double asymmetry(double first, double second) { return first + second != 0 ? (first - second) / (first + second) : 0; }
double overwrite(double written, double left) { return left - written; }
double nlts(double shifted, double reference) { return 3 / std::numbers::pi * ratioOfDecibels(shifted - reference); }
double volts(double level, double) { return voltsOfLevel(level); }

Formula formulaOf(std::int16_t dataType) {
    // clang-format off
    static constexpr Formula kFormulas[] = {
        sum,  firstOf, secondOf, asymmetry,
        mean, firstOf, secondOf, asymmetry,
        mean, firstOf, secondOf, difference,
        overwrite, nlts, volts};
    // clang-format on
    requireWithin({data_type::kTaa, data_type::kNarrowBand}, dataType, "", kJobSource);
    return kFormulas[dataType - data_type::kTaa];
}

} // namespace

Range dataTypesOf(std::int16_t measFunc) {
    using namespace data_type;
    switch (measFunc) {
    case meas_func::kTaa:
        return {kTaa, kTaaAsymmetry};
    case meas_func::kPulseWidth:
        return {kPulseWidth, kPulseWidthAsymmetry};
    case meas_func::kOverwrite:
        return {kOverwrite, kOverwrite};
    case meas_func::kNlts:
        return {kNlts, kNlts};
    case meas_func::kNarrowBand:
        return {kNarrowBand, kNarrowBand};
    default:
        return {1, 0};
    }
}

double valueOf(std::int16_t dataType, double first, double second) { return formulaOf(dataType)(first, second); }

Series seriesOf(std::int16_t dataType, const Readings& readings) {
    const std::size_t second = dataType == data_type::kNarrowBand ? 0 : 1;
    return combine(columnOf(readings), columnOf(readings, second), formulaOf(dataType));
}

Series seriesOf(std::int16_t dataType, const Readings& first, const Readings& second) {
    return combine(columnOf(first), columnOf(second), formulaOf(dataType));
}

Series columnOf(const Readings& readings, std::size_t column) {
    Series series{std::vector<double>(readings.points()), readings.status};
    for (std::size_t point = 0; point < series.values.size(); ++point)
        series.values[point] = readings.at(point, column);
    return series;
}

Series combine(const Series& first, const Series& second, Formula formula) {
    if (first.values.size() != second.values.size()) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    Series both{std::vector<double>(first.values.size()), graverOf(first.status, second.status)};
    std::ranges::transform(first.values, second.values, both.values.begin(), formula);
    return both;
}

std::int32_t graverOf(std::int32_t first, std::int32_t second) {
    for (std::int32_t status : {first, second})
        if (status < 0 && core::gravityOf(status) == 0) return status;
    core::accumlateStatus(first, second);
    return first;
}

} // namespace capi
