// The measurements of one pattern's amplitude and shape. The parametric module gives a pair for each revolution, of the
// positive and of the negative pulses; the analyser gives the level in a narrow band.
#pragma once

#include "capi/meas/jobs/recipe.h"

#include <cstdint>

namespace capi {

struct Pair {
    double first;
    double second;
    std::int32_t status;
};

/// The results of one read of the parametric module. Its four data types are the pair's whole, its halves, and how
/// they differ; any other is refused as "dataType".
class PairRead {
public:
    /// `whole` is data_type::kTaa, kPulseWidth or kBaseline.
    PairRead(Read read, std::int16_t whole) : read_(std::move(read)), whole_(whole) {}

    /// The means of the halves over all revolutions.
    Pair means() const;
    /// The whole of these.
    double value() const;
    /// Of each half in each revolution.
    std::vector<std::int32_t> statuses() const { return read_.statuses(); }
    Series series(std::int16_t dataType) const { return seriesOf(checked(dataType), read_.results()); }

    std::int32_t summaryQ(double* whole, double* first, double* second, double* imbalance) const;
    void dataSizeQ(std::int32_t* size) const { *size = read_.loops; }
    std::int32_t dataQ(std::int16_t dataType, double* values) const { return series(dataType).copyTo(values); }
    std::int32_t statisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                            double* deviation) const;

    // Along the track, in the last revolution.
    void rawDataSizeQ(std::int32_t* size) const { *size = read_.wavePoints(); }
    std::int32_t rawDataQ(std::int16_t dataType, double* values) const { return raw(dataType).copyTo(values); }
    std::int32_t rawStatisticQ(std::int16_t dataType, double* mean, double* minimum, double* maximum,
                               double* deviation) const;
    std::int32_t modulationQ(double* modulation, double* positive, double* negative) const;
    /// The baseline has this in their place.
    std::int32_t histogramQ(double* levels, std::int32_t* firstCounts, std::int32_t* secondCounts) const;

private:
    std::int16_t checked(std::int16_t dataType) const;
    Series raw(std::int16_t dataType) const { return seriesOf(checked(dataType), read_.wave()); }

    Read read_;
    std::int16_t whole_;
};

/// Track average amplitude, pulse width or baseline of the selected pattern.
class CTaaSeq : public CMeasSeq {
public:
    CTaaSeq(CTkr7300MeasBase&, MeasJobType kind, std::int16_t seqType, std::int16_t averages);

    const PairRead pairs;
};

/// The amplitude of the selected pattern at the narrow-band frequency, in volts rms.
class CNarrowBandTaaSeq : public SeriesJob {
public:
    CNarrowBandTaaSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t averages);

    void run() override;
    Series series() const override { return seriesOf(data_type::kNarrowBand, level_.results()); }

    // The analyser's trace of the last revolution.
    void rawDataSizeQ(std::int32_t* size) const { *size = level_.wavePoints(); }
    std::int32_t rawDataQ(double* times, double* amplitudes) const;
    std::int32_t rawStatisticQ(double* mean, double* minimum, double* maximum, double* deviation) const;

private:
    const Read level_;
};

} // namespace capi
