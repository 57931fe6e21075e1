// Waveforms from the simulated oscilloscope, and their analyses. The bench's head gives pulses of 2 ns and, written
// with 20 mA, 0.865 mV peak to peak; the first of a pair is 3 % higher and narrower. Its noise is 4 uV.
#include "rig/instrument.h"
#include "tests/capi/measuring.h"

#include <algorithm>

namespace test {
namespace {

using testing::FieldsAre;

class CapiWaveform : public MeasuringSession {
protected:
    static constexpr double kBitRate = 1e8;

    void SetUp() override {
        MeasuringSession::SetUp();
        ASSERT_STATUS(tkr7300_channelBitRate(session, kBitRate), 0);
        ASSERT_STATUS(tkr7300_isolatedPulsePattern(session, 10), 0);
        ASSERT_STATUS(tkr7300_selectPattern(session, 2), 0);
        ASSERT_STATUS(tkr7300_waveOverSampleRate(session, 10), 0);
        ASSERT_STATUS(tkr7300_waveAverage(session, 4), 0);
    }
};

TEST_F(CapiWaveform, AnIsolatedPulseHasTheShapeOfTheHead) {
    ASSERT_STATUS(tkr7300_measureWave(session, 0), 0) << nextError().text;
    // The results keep the settings of their run.
    ASSERT_STATUS(tkr7300_waveAverage(session, 3), 0);
    ASSERT_STATUS(tkr7300_channelBitRate(session, 5e7), 0);

    // One transition in 10 bits makes a period of 20.
    EXPECT_EQ(read(tkr7300_waveDataSize_Q), 20 * 10 * 4);
    for (auto size :
         {tkr7300_waveAverageDataSize_Q, tkr7300_waveDipulseExtractionDataSize_Q, tkr7300_waveCorrelationDataSize_Q})
        EXPECT_EQ(read(size), 20 * 10);
    const auto all = array(800, tkr7300_waveData_Q), average = array(200, tkr7300_waveAverageData_Q);
    const auto peak = std::ranges::max_element(average) - average.begin();
    EXPECT_THAT(average[peak], near((all[peak] + all[peak + 200] + all[peak + 400] + all[peak + 600]) / 4, 1e-9));

    EXPECT_THAT(read(tkr7300_waveTaa_Q),
                FieldsAre(near(0.865e-3, 0.02), near(0.445e-3, 0.02), near(0.42e-3, 0.02), near(0.03, 0.3)));
    double width = 0, positive = 0, negative = 0, asymmetry = 0;
    ASSERT_STATUS(tkr7300_wavePw_Q(session, 0.5, &width, &positive, &negative, &asymmetry), 0);
    EXPECT_THAT(std::tie(width, positive, negative, asymmetry),
                FieldsAre(near(2e-9, 0.03), near(1.94e-9, 0.03), near(2.06e-9, 0.03), near(-0.03, 0.5)));
    EXPECT_THAT(read(tkr7300_waveTimeAsymmetry_Q), FieldsAre(testing::DoubleNear(0, 2e-10), near(1e-7), near(1e-7)));
    const auto [baseline, first, second, difference] = read(tkr7300_waveBaseline_Q);
    EXPECT_NEAR(baseline, 0, 5e-6);
    EXPECT_DOUBLE_EQ(difference, first - second);
    // 54 uV rms against the head's noise and the steps of the converter.
    EXPECT_NEAR(read(tkr7300_waveAutoCorrelationSnr_Q), 21.5, 1.5);
}

TEST_F(CapiWaveform, ItIsLongEnoughWhereverInThePatternItBegins) {
    ASSERT_STATUS(tkr7300_measureWave(session, 0), 0) << nextError().text;
    for (int bit = 0; bit < 20; bit += 3) {
        ASSERT_STATUS(tkr7300_waveDelayTime(session, bit / kBitRate), 0);
        ASSERT_STATUS(tkr7300_measureWave(session, 2), 0) << bit << nextError().text;
        EXPECT_THAT(std::get<0>(read(tkr7300_waveTaa_Q)), near(0.865e-3, 0.02)) << bit;
    }
}

TEST_F(CapiWaveform, APseudoRandomPatternShowsTheTransitionShift) {
    ASSERT_STATUS(tkr7300_prbsPattern(session, 0x89), 0) << nextError().text;
    ASSERT_STATUS(tkr7300_selectPattern(session, 3), 0);
    ASSERT_STATUS(tkr7300_channelBitRate(session, 2.5e8), 0);
    ASSERT_STATUS(tkr7300_waveOverSampleRate(session, 4), 0);
    ASSERT_STATUS(tkr7300_waveAverage(session, 12), 0);
    ASSERT_STATUS(tkr7300_measureWave(session, 0), 0) << nextError().text;
    const std::int32_t size = read(tkr7300_waveDipulseExtractionDataSize_Q);
    ASSERT_EQ(size, 127 * 4);
    std::vector<double> x(size), y(size);
    ASSERT_STATUS(tkr7300_waveCorrelation_Q(session, x.data(), y.data()), 0);
    EXPECT_EQ(x[std::ranges::max_element(y) - y.begin()], 0);
    ASSERT_STATUS(tkr7300_waveDipulseExtraction_Q(session, x.data(), y.data()), 0);
    EXPECT_NEAR(x[std::ranges::max_element(y) - y.begin()], -0.5, 0.3);
    EXPECT_NEAR(x[std::ranges::min_element(y) - y.begin()], 0.5, 0.3);

    // The head writes a transition 50 ps early. With this polynomial the echo of that lies 25.5 bits behind.
    // Both methods take a pulse's slope for a dipulse, which holds for wide pulses only. Of exact Lorentzian pulses
    // without noise they read 1.1 times the shift at a width of three bits, and these factors at our half of a bit.
    const double shift = 5e-11 * 2.5e8;
    for (const auto& [nlts, factor] :
         {std::pair{&tkr7300_waveDipulseExtractionNlts_Q, 1.95}, {&tkr7300_waveTimeCorrelationNlts_Q, 1.25}}) {
        EXPECT_THAT(value(nlts, 25.5), near(factor * shift, 0.25));
        EXPECT_LT(std::abs(value(nlts, 45)), shift / 2);
    }
}

TEST_F(CapiWaveform, AFailedAnalysisNamesItselfAndLeavesZeros) {
    ASSERT_STATUS(tkr7300_measureWave(session, 0), 0) << nextError().text;
    double values[4] = {1, 1, 1, 1};
    const auto widthAt = [&](double threshold) {
        return tkr7300_wavePw_Q(session, threshold, values, values + 1, values + 2, values + 3);
    };
    EXPECT_ERROR(widthAt(1.5), 0x80001100, "Waveform(PW) (waveform internal error code = -2)");
    EXPECT_THAT(values, testing::Each(0));
    EXPECT_ERROR(widthAt(1), 0x80001102, "Waveform(PW)");
    EXPECT_STATUS(tkr7300_waveTcNlts2_Q(session, nullptr, nullptr, nullptr), 0);

    // A head without a sense current gives a flat line.
    ASSERT_STATUS(tkr7300_senseCurrent(session, 0), 0);
    ASSERT_STATUS(tkr7300_measurementMode(session, 1), 0);
    ASSERT_STATUS(tkr7300_inputRange(session, 0.2), 0);
    EXPECT_ERROR(tkr7300_measureWave(session, 2), 0x80001101, "Waveform(Resampling)");
}

TEST_F(CapiWaveform, ASetUpWhoseRunFailsHasNoWaveform) {
    std::int32_t handle = 0, size = 1;
    EXPECT_ERROR(tkr7300_setupWave(session, 3, &handle), 0x80001003, "seqType");
    ASSERT_STATUS(tkr7300_setupWave(session, 0, &handle), 0);
    ASSERT_STATUS(tkr7300_measure(session, handle), 0);
    rig::instrument(kOscilloscope)->fail(rig::Fault::refuse, "wave?");
    EXPECT_LT(tkr7300_measure(session, handle), 0);
    EXPECT_ERROR(tkr7300_waveDataSize_Q(session, &size), 0x80001005, "");
    EXPECT_EQ(size, 0);
    EXPECT_STATUS(tkr7300_measure(session, handle), 0);

    // More than the oscilloscope holds.
    ASSERT_STATUS(tkr7300_waveAverage(session, INT32_MAX), 0);
    EXPECT_LT(tkr7300_measure(session, handle), 0);
}

} // namespace
} // namespace test
