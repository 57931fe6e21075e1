// Spectra and the spectral signal-to-noise ratio, on each of the two simulated analysers. The bench's head has 4 uV of
// noise, spread evenly over 500 MHz.
#include "tests/capi/measuring.h"

#include <algorithm>

namespace test {
namespace {

struct Analyser {
    const char* name;
    decltype(&tkr7300_spectrumFrequency) span, bandWidths, snrSpan;
    decltype(&tkr7300_measureSpectrum) measure;
    decltype(&tkr7300_spectrumData_Q) level;
    decltype(&tkr7300_spectrumDataAll_Q) trace;
    decltype(&tkr7300_spectrumNoise_Q) noise;
    decltype(&tkr7300_measureSpectralSnr) measureSnr;
    decltype(&tkr7300_spectralSnr_Q) snr;
};
void PrintTo(const Analyser& analyser, std::ostream* out) { *out << analyser.name; }

const Analyser kAnalysers[] = {
    {"first", tkr7300_spectrumFrequency, tkr7300_spectrumBandWidth, tkr7300_spectralSnrFrequency,
     tkr7300_measureSpectrum, tkr7300_spectrumData_Q, tkr7300_spectrumDataAll_Q, tkr7300_spectrumNoise_Q,
     tkr7300_measureSpectralSnr, tkr7300_spectralSnr_Q},
    {"optional", tkr7300_spectrumOptSaFrequency, tkr7300_spectrumOptSaBandWidth, tkr7300_spectralSnrOptSaFrequency,
     tkr7300_measureSpectrumOptSa, tkr7300_spectrumOptSaData_Q, tkr7300_spectrumOptSaDataAll_Q,
     tkr7300_spectrumOptSaNoise_Q, tkr7300_measureSpectralSnrOptSa, tkr7300_spectralSnrOptSa_Q},
};

/// Writes 50 MHz, whose line has these volts rms.
constexpr double kLineVolts = 140.3e-6;

class CapiSpectrum : public MeasuringSession, public testing::WithParamInterface<Analyser> {
protected:
    void SetUp() override {
        MeasuringSession::SetUp();
        ASSERT_STATUS(tkr7300_channelBitRate(session, 1e8), 0);
        ASSERT_STATUS(tkr7300_hfPattern(session, 1), 0);
        ASSERT_STATUS(tkr7300_selectPattern(session, 0), 0);
    }

    const Analyser& its = GetParam();
};

TEST_P(CapiSpectrum, ThePatternIsALineAboveTheNoise) {
    ASSERT_STATUS(its.span(session, 1e7, 9e7), 0);
    ASSERT_STATUS(its.bandWidths(session, 1e6, 1e5), 0);
    ASSERT_STATUS(its.measure(session, 0, 1), 0) << nextError().text;
    ASSERT_STATUS(its.span(session, 2e8, 3e8), 0); // the trace keeps its own

    std::int16_t points = 0;
    std::vector<double> frequencies(801), levels(801);
    ASSERT_STATUS(its.trace(session, &points, frequencies.data(), levels.data()), 0);
    levels.resize(points);
    EXPECT_EQ(frequencies[0], 1e7);
    EXPECT_EQ(frequencies[points - 1], 9e7);
    const auto peak = std::ranges::max_element(levels) - levels.begin();
    EXPECT_EQ(frequencies[peak], 5e7);
    EXPECT_NEAR(levels[peak], 20 * std::log10(kLineVolts / std::sqrt(0.05)), 0.2);

    const double between = (frequencies[peak] + frequencies[peak + 1]) / 2;
    EXPECT_EQ(value(its.level, between - 1), levels[peak]);
    EXPECT_EQ(value(its.level, between), levels[peak + 1]);
    EXPECT_THAT(value(its.noise, 1e7, 3e7), near(4e-6 * std::sqrt(2e7 / 5e8)));
    EXPECT_THAT(value(its.noise, 7.001e7, 7.002e7), near(4e-6 * std::sqrt(1e4 / 5e8))); // between two points
    EXPECT_THAT(value(its.noise, 1e7, 9e7), near(kLineVolts, 0.05));

    double out = 0;
    EXPECT_ERROR(its.level(session, 2.5e8, &out), 0x80001003, "freq");
    EXPECT_ERROR(its.noise(session, 9e6, 2e7, &out), 0x80001003, "freqLow");
    EXPECT_ERROR(its.noise(session, 2e7, NAN, &out), 0x80001003, "freqHigh");
    EXPECT_ERROR(its.noise(session, 2e7, 2e7, &out), 0x80001003, "freqHigh or freqLow");
    EXPECT_ERROR(its.measure(session, 3, 0), 0x80001003, "detMode");
    EXPECT_ERROR(its.measure(session, 3, 2), 0x80001003, "seqType");
}

TEST_P(CapiSpectrum, TheSignalToNoiseRatioLeavesTheHarmonicsOutOfTheNoise) {
    // The first span has points on the harmonics, the second steps over them.
    for (double start : {0.0, 1.23e5}) {
        ASSERT_STATUS(its.snrSpan(session, start, start + 2e8), 0);
        ASSERT_STATUS(its.measureSnr(session, 0), 0) << nextError().text;
        const double noise = 4e-6 * std::sqrt(2e8 / 5e8);
        EXPECT_THAT(read(its.snr),
                    testing::FieldsAre(near(kLineVolts, 0.02), near(noise), near(20 * std::log10(kLineVolts / noise))));
    }

    ASSERT_STATUS(its.snrSpan(session, 4.999e7, 5.001e7), 0);
    ASSERT_STATUS(its.measureSnr(session, 2), 0);
    EXPECT_THAT(read(its.snr), testing::FieldsAre(near(kLineVolts, 0.02), 9.91e37, 9.91e37));

    ASSERT_STATUS(its.measure(session, 2, 2), 0);
    double values[3] = {};
    EXPECT_ERROR(its.snr(session, values, values + 1, values + 2), 0x80001005, "");
    EXPECT_THAT(values, testing::Each(9.91e37));
}

INSTANTIATE_TEST_SUITE_P(CapiSpectrum, CapiSpectrum, testing::ValuesIn(kAnalysers));

} // namespace
} // namespace test
