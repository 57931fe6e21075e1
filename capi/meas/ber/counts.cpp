#include "capi/meas/ber/counts.h"

#include "capi/meas/measurement_base.h"
#include "core/sequence/status_merge.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace capi {
namespace {

constexpr double kMostRevolutions = 1e6;

/// The core gives five values for each point and each sector.
CountList countsOf(const Readings& readings) {
    CountList list{.entries = {}, .status = readings.status};
    for (std::size_t i = 0; i < readings.points(); ++i) {
        const auto count = [&](std::size_t column) { return std::trunc(readings.at(i, column) + 0.5); };
        list.entries.push_back({.sectorsRead = count(0),
                                .sectorsNotCounted = count(1),
                                .errorBytes = count(2),
                                .quality = readings.at(i, 3),
                                .furtherErrors = count(4)});
    }
    return list;
}

} // namespace

Counts& Counts::operator+=(const Counts& more) {
    sectorsRead += more.sectorsRead;
    sectorsNotCounted += more.sectorsNotCounted;
    errorBytes += more.errorBytes;
    quality += more.quality;
    furtherErrors += more.furtherErrors;
    core::accumlateStatus(status, more.status);
    return *this;
}

CountList& CountList::operator+=(const CountList& more) {
    entries.resize(std::max(entries.size(), more.entries.size()));
    for (std::size_t i = 0; i < more.entries.size(); ++i)
        entries[i] += more.entries[i];
    core::accumlateStatus(status, more.status);
    return *this;
}

Counts CountList::total() const {
    Counts sum;
    for (const Counts& entry : entries)
        sum += entry;
    return sum;
}

void CountList::copy(double Counts::*count, std::int32_t* array) const {
    for (const Counts& entry : entries)
        *array++ = asCount(entry.*count);
}

void CountList::copyQualities(double* array) const { std::ranges::transform(entries, array, &Counts::quality); }

std::int32_t asCount(double value) {
    return static_cast<std::int32_t>(std::min<double>(value, std::numeric_limits<std::int32_t>::max()));
}

CountList pointCounts(const Sequence& sequence, const ReadAddress& at) {
    const Readings readings = sequence.results(at);
    CountList list = countsOf(readings);
    if (readings.status != 0) {
        const std::vector<std::int32_t> statuses = sequence.statuses(at);
        for (std::size_t i = 0; i < list.entries.size(); ++i)
            list.entries[i].status = statuses.at(i * readings.valuesPerPoint);
    }
    return list;
}

CountList sectorCounts(const Sequence& sequence, const ReadAddress& at) { return countsOf(sequence.wave(at)); }

RateFormula::RateFormula(CTkr7300MeasBase& meas) : RateFormula(meas, sectorDataLengthOf(meas.core)) {}

RateFormula::RateFormula(CTkr7300MeasBase& meas, std::int32_t sectorDataLength)
    : bitsRatio_(meas.settings.berErrorBitPerByte / answer(meas.core, &Core::channelIcByteSizeQ)),
      sectorDataLength_(sectorDataLength) {}

double RateFormula::operator()(const Counts& counts) const {
    const double counted = counts.sectorsRead - counts.sectorsNotCounted;
    return counted > 0 ? counts.errorBytes * bitsRatio_ / (counted * sectorDataLength_) : 1.0;
}

std::vector<double> RateFormula::operator()(const CountList& list) const {
    std::vector<double> rates;
    for (const Counts& entry : list.entries)
        rates.push_back((*this)(entry));
    return rates;
}

std::int32_t sectorDataLengthOf(Core& core) {
    std::int32_t preamble = 0, data = 0;
    core.sectorFormatQ(&preamble, &data);
    return data;
}

std::int32_t berRepetitionCount(CTkr7300MeasBase& meas, std::int16_t avePoints) {
    const double bytesPerRevolution = 1.0 * answer(meas.core, &Core::sectorCountQ) * sectorDataLengthOf(meas.core);
    if (bytesPerRevolution < 1) return 1;
    const double revolutions = std::ceil(meas.settings.berByteCount / avePoints / bytesPerRevolution);
    if (revolutions > kMostRevolutions)
        kMeasSource.raise(tkr7300_ERROR_PARAMETER_SET_FAILED, "Exceeds the limit of BER number of measurement byte.");
    return static_cast<std::int32_t>(std::max(revolutions, 1.0));
}

void RateRow::add(const CountList& repetition, const RateFormula& rateOf, Best best) {
    sums += repetition;
    rates = rateOf(sums);
    const std::vector<double> compared = best == Best::ofSums ? rates : rateOf(repetition);
    core::accumlateStatus(status, repetition.entries.at(std::ranges::min_element(compared) - compared.begin()).status);
}

std::int32_t RateRow::copy(double* rateArray) const {
    std::ranges::copy(rates, rateArray);
    return status;
}

std::int32_t RateRow::copy(double* rateArray, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                           std::int32_t* sectorsNotCounted) const {
    sums.copy(&Counts::errorBytes, errorBytes);
    sums.copy(&Counts::sectorsRead, sectorsRead);
    sums.copy(&Counts::sectorsNotCounted, sectorsNotCounted);
    return copy(rateArray);
}

} // namespace capi
