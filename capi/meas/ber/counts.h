// The arithmetic of error rates: what the read channel counts, how many revolutions it has to read, and how counts
// become a rate. Counts stay real numbers until they are handed out, so a rate is exact where 32 bits are too few.
#pragma once

#include "capi/meas/core_objects.h"

#include <cstdint>
#include <vector>

namespace capi {

class CTkr7300MeasBase;

/// Of one point or one sector, or the sum of several.
struct Counts {
    double sectorsRead = 0;
    double sectorsNotCounted = 0;
    double errorBytes = 0;
    double quality = 0;
    double furtherErrors = 0;
    std::int32_t status = 0; // of this point alone

    Counts& operator+=(const Counts&);
};

/// The counts of several points or sectors, and the status of their measurement.
struct CountList {
    std::vector<Counts> entries;
    std::int32_t status = 0;

    /// Entry by entry; the list grows to the longer of the two.
    CountList& operator+=(const CountList&);
    Counts total() const;
    /// Gives one count of each entry to the caller's array.
    void copy(double Counts::*count, std::int32_t* array) const;
    void copyQualities(double* array) const;
};

/// Stops at the largest number of 32 bits.
std::int32_t asCount(double value);

/// Of a read in the last run of its sequence.
CountList pointCounts(const Sequence&, const ReadAddress&);
CountList sectorCounts(const Sequence&, const ReadAddress&);

/// With the format and the settings of the moment at which it is made.
class RateFormula {
public:
    explicit RateFormula(CTkr7300MeasBase&);
    RateFormula(CTkr7300MeasBase&, std::int32_t sectorDataLength);

    /// 1 when no sector was counted.
    double operator()(const Counts&) const;
    std::vector<double> operator()(const CountList&) const;
    /// The share of wrong bytes that gives this error rate.
    double byteRate(double bitErrorRate) const { return bitErrorRate / bitsRatio_; }

private:
    double bitsRatio_; // the share of a wrong byte's bits that count as wrong
    std::int32_t sectorDataLength_;
};

/// In bytes.
std::int32_t sectorDataLengthOf(Core&);

/// The revolutions that each of so many points reads, so that together they reach the byte count.
std::int32_t berRepetitionCount(CTkr7300MeasBase&, std::int16_t avePoints);

/// Error rates at a row of offsets. Far from the track a read is expected to go wrong, so only the status at the best
/// rate is that of the measurement.
struct RateRow {
    CountList sums;
    std::vector<double> rates;
    std::int32_t status = 0;

    /// Where the best rate is looked for: in the new repetition alone, or in all so far.
    enum class Best { ofRepetition, ofSums };
    void add(const CountList& repetition, const RateFormula&, Best);
    /// Give the status.
    std::int32_t copy(double* rateArray) const;
    std::int32_t copy(double* rateArray, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                      std::int32_t* sectorsNotCounted) const;
};

} // namespace capi
