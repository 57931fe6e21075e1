#include "tracefold_algorithms.h"

#include "read_back.h"

#include <gmock/gmock.h>

using testing::DoubleNear;
using testing::Pointwise;

namespace {

using Wave = cm_wave<double, double>;

cm_vector<double> toVector(const std::vector<double>& samples) { return {samples.begin(), samples.end()}; }

template <class Function>
std::pair<int, std::string> failureOf(Function f) {
    try {
        f();
    } catch (const trfold_errorinfo& e) {
        return {e.getNum(), e.getDesc()};
    }
    return {0, ""};
}

std::pair<int, std::string> failure(int code, std::string text) { return {code, std::move(text)}; }

/// The worked period: a positive pulse of width 12 at 50.3 and a negative one of width 14 at 150.8.
cm_vector<double> twoPulses(double shift = 0.0) {
    const auto lorentz = [](double u) { return 1.0 / (1.0 + 4.0 * u * u); };
    cm_vector<double> y(200, 0.1);
    for (std::size_t i = 0; i < 200; ++i)
        for (const double k : {-200.0, 0.0, 200.0}) {
            const double x = static_cast<double>(i) + k - shift;
            y[i] += 2.0 * lorentz((x - 50.3) / 12.0) - 1.5 * lorentz((x - 150.8) / 14.0);
        }
    return y;
}

} // namespace

TEST(ErrorInfo, KeepsCodeAndFirst255Characters) {
    const trfold_errorinfo error(-3, std::string(300, 'x').c_str());
    EXPECT_EQ(error.getDesc(), std::string(255, 'x'));
    trfold_errorinfo copy(0, "");
    EXPECT_STREQ(copy.getDesc(), "");
    copy = error;
    EXPECT_EQ(copy.getNum(), -3);
    EXPECT_STREQ(copy.getDesc(), error.getDesc());
}

TEST(ErrorInfo, MessageTable) {
    EXPECT_EQ(get_trfold_error_message(0), "No Error");
    EXPECT_EQ(get_trfold_error_message(-9), "calcurated wave length is too short.");
    EXPECT_EQ(get_trfold_error_message(-14), "can't find main peak.");
    EXPECT_EQ(get_trfold_error_message(1), "Unknown status");
    EXPECT_EQ(get_trfold_error_message(-15), "Unknown status");
}

// The clock ratio is recovered whatever the sampling, and the result follows the signal on the new grid.
TEST(ResampleWave, FindsTheBitClock) {
    const ReadBack signal{pseudoRandom127()};
    for (const double clock : {0.81, 0.97, 1.0, 1.003, 1.19})
        for (const int selfReference : {0, 1}) {
            const auto record = toVector(signal.samples(5100, 13.5, clock / 7.3));
            double ratio = 0.0;
            const Wave result =
                resampleWave(Wave(record, 5.0, 1e-9 / 7.3), signal.pattern, 1e9, 10, selfReference, &ratio);
            EXPECT_NEAR(ratio, clock, 1e-6);
            ASSERT_GT(result.size(), 3000u);
            EXPECT_EQ(result.x(25), 2.5);
            for (std::size_t i = 100; i < 1500; i += 7)
                ASSERT_NEAR(result.y(i), result.y(i + 1270), 1e-4) << clock << " at " << i;
        }
}

TEST(ResampleWave, TakesAnyIncreasingAbscissas) {
    const ReadBack signal{pseudoRandom127()};
    cm_vector<double> x(5500), y(5500);
    for (std::size_t i = 0; i < x.size(); ++i) {
        x[i] = 0.1 * (static_cast<double>(i) + 0.3 * std::sin(static_cast<double>(i)));
        y[i] = signal(x[i]);
    }
    double ratio = 0.0;
    const Wave result = resampleWave(Wave(x, y), signal.pattern, 1.0, 8, 1, &ratio);
    EXPECT_NEAR(ratio, 1.0, 1e-6);
    double least = 1.0; // the result may begin a whole bit late
    for (const double lateBy : {0.0, 1.0}) {
        double worst = 0.0;
        for (std::size_t i = 100; i < 2000; ++i)
            worst = std::max(worst, std::abs(result.y(i) - signal(result.x(i) + lateBy)));
        least = std::min(least, worst);
    }
    EXPECT_LT(least, 1e-4);
}

// An odd number of ones repeats inverted: the true period is two runs of the pattern.
TEST(ResampleWave, OddPatternHasTwiceThePeriod) {
    const cm_vector<int> odd{1, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0};
    const ReadBack signal{concat(odd, odd)};
    double ratio = 0.0;
    const auto record = [&](double bits) {
        return Wave(toVector(signal.samples(static_cast<std::size_t>(bits * 10.0) + 1, 0.0, 0.1)), 0.0, 0.1);
    };
    resampleWave(record(34 * 5), odd, 1.0, 10, 1, &ratio);
    EXPECT_NEAR(ratio, 1.0, 1e-6);
    EXPECT_EQ(failureOf([&] { resampleWave(record(34 * 2.9), odd, 1.0, 10, 1, &ratio); }),
              failure(-2, "data size is too short or oversampling rate is wrong."));
}

TEST(ResampleWave, Failures) {
    const ReadBack signal{pseudoRandom127()};
    const auto record = [&](double clock) { return Wave(toVector(signal.samples(7000, 0.0, 0.1 * clock)), 0.0, 0.1); };
    const Wave good = record(1.0);
    double ratio = -1.0;
    const auto run = [&](const Wave& wave, const cm_vector<int>& bits, double bitRate, int perBit) {
        return failureOf([&] { resampleWave(wave, bits, bitRate, perBit, 1, &ratio); });
    };
    const cm_vector<int>& bits = signal.pattern;
    EXPECT_EQ(run(good, {}, 1.0, 10), failure(-1, "invalid WriteData size."));
    for (const double bitRate : {0.0, -1.0, std::nan(""), HUGE_VAL, 1e9})
        EXPECT_EQ(run(good, bits, bitRate, 10), failure(-2, "invalid bit rate.")) << bitRate;
    EXPECT_EQ(run(good, bits, 1.0, 0), failure(-2, "invalid Oversampling rate."));
    EXPECT_EQ(run(good, {0, 0, 0}, 1.0, 10), failure(-3, "invalid Write Data."));
    EXPECT_EQ(run({}, bits, 1.0, 10), failure(-1, "Common Function Error : invalid size."));
    EXPECT_EQ(run(good.subwave(0, 0), bits, 1.0, 10),
              failure(-2, "data size is too short or oversampling rate is wrong."));
    EXPECT_EQ(run(Wave(cm_vector<double>(7000, 0.1), 0.0, 0.1), bits, 1.0, 10),
              failure(-7, "can't find correlation peak(resample)."));
    for (const double clock : {1.25, 0.77})
        EXPECT_EQ(run(record(clock), bits, 1.0, 10), failure(-8, "can't find valid clock rate(resample).")) << clock;
    EXPECT_EQ(ratio, -1.0);
}

TEST(AveWave, AveragesWholePeriods) {
    const Wave wave(cm_vector<double>{1, 2, 3, 5, 6, 7, 100}, 4.0, 0.5);
    const Wave average = aveWave(wave, 3, 9);
    EXPECT_THAT(average.getY(), testing::ElementsAre(3, 4, 5));
    EXPECT_THAT(average.getX(), testing::ElementsAre(0, 0.5, 1));
    EXPECT_EQ(failureOf([&] { aveWave(wave, 0, 1); }), failure(-2, "invalid range."));
    EXPECT_EQ(failureOf([&] { aveWave(wave, 8, 1); }), failure(-2, "invalid wave size."));
    EXPECT_EQ(failureOf([&] { aveWave(wave.subwave(0, 0), 1, 1); }), failure(-2, "invalid wave size."));
    EXPECT_EQ(failureOf([&] { aveWave(Wave(3), 1, 1); }), failure(-3, "invalid waveform."));
}

TEST(PulseWidth, IsIndependentOfTheUnit) {
    for (const double unit : {1e-10, 1.0, 1e10}) {
        const auto widths = PWxx(Wave(twoPulses(), 0.0, unit), 0.5);
        EXPECT_NEAR(widths[0] / unit, 11.929080633, 2e-9);
        EXPECT_NEAR(widths[1] / unit, 13.888144961, 2e-9);
    }
}

// Both pulses are measured whole wherever the period begins, also when both lie near its end.
TEST(PulseWidth, IsIndependentOfTheStartOfThePeriod) {
    cm_vector<double> y(100);
    for (std::size_t i = 0; i < y.size(); ++i) {
        const double x = static_cast<double>(i);
        y[i] = 1.0 / (1.0 + (x - 40.0) * (x - 40.0) / 16.0) - 1.0 / (1.0 + (x - 60.0) * (x - 60.0) / 25.0);
    }
    const auto expected = PWxx(Wave(y, 0.0, 1.0), 0.5);
    EXPECT_NEAR(expected[0], 8.0, 0.4);
    EXPECT_NEAR(expected[1], 10.0, 0.8);
    for (std::size_t start = 1; start < y.size(); ++start) {
        y.rotate(1);
        ASSERT_THAT(PWxx(Wave(y, 0.0, 1.0), 0.5), Pointwise(DoubleNear(1e-4), expected)) << start;
    }
}

TEST(PulseWidth, Failures) {
    const Wave wave(twoPulses(), 0.0, 1.0);
    EXPECT_EQ(failureOf([&] { PWxx(wave, 1.1); }), failure(-2, "invalid range"));
    EXPECT_EQ(failureOf([&] { PWxx(wave, std::nan("")); }), failure(-2, "invalid range"));
    EXPECT_EQ(failureOf([&] { PWxx(Wave(200), 0.5); }), failure(-3, "invalid waveform."));
    EXPECT_EQ(failureOf([&] { PWxx(wave.subwave(0, 0), 0.5); }), failure(-1, "invalid size"));
    EXPECT_EQ(failureOf([&] { PWxx(wave.subwave(0, 3), 0.5); }), failure(-10, "can't find peak."));
}

TEST(ParamAll, JoinsTheSingleAnalyses) {
    for (const double shift : {0.0, 77.0, 130.0}) {
        const Wave wave(twoPulses(shift), 0.0, 0.1);
        const cm_mat<double> all = ParamAll(wave, 0.3);
        EXPECT_THAT(all.row(0), Pointwise(DoubleNear(1e-12), TAA(wave)));
        EXPECT_EQ(all.row(1), PWxx(wave, 0.3));
        EXPECT_THAT(all.row(2), Pointwise(DoubleNear(1e-12), BaseLine(wave)));
        EXPECT_THAT(all.row(3), Pointwise(DoubleNear(1e-9), TimeAsym(wave)));
        EXPECT_NEAR(all(3, 1), 10.05, 1e-3); // 150.8 - 50.3 samples of 0.1
        EXPECT_NEAR(all(3, 0), 0.025, 1e-3);
    }
}

TEST(AcSnr, ComparesEveryCycleWithTheFirst) {
    cm_vector<double> data;
    for (int cycle = 0; cycle < 4; ++cycle)
        for (int i = 0; i < 100; ++i)
            data.push_back(std::sin(0.0628318530718 * i) + 0.1 * std::sin(0.0628318530718 * i * (cycle + 2)));
    // Orthogonal disturbances of a hundredth of the power: r = 1/1.01 and r/(1 - r) = 100.
    EXPECT_NEAR(ACSNR(data, 100), 20.0, 1e-6);
    data.resize(390); // the last cycle is no longer whole
    EXPECT_NEAR(ACSNR(data, 100), 20.0, 1e-6);
    EXPECT_EQ(failureOf([&] { ACSNR(data, 0); }), failure(-2, "nCycle must be greter than 0."));
    EXPECT_EQ(failureOf([&] { ACSNR(data, 200); }), failure(-1, "data size is too short."));
    EXPECT_EQ(failureOf([&] { ACSNR(data, 1); }), failure(-1, "Common Function Error : size must be greater than 1"));
}

TEST(Dipulse, IsCentredAndShowsEchoes) {
    const ReadBack signal{.pattern = pseudoRandom127(), .echo = 0.08, .echoAt = 30.0};
    const Wave period(toVector(signal.samples(1270, 41.0, 0.1)), 0.0, 0.1);
    const Wave dipulse = echoDeconv(period, signal.pattern);
    ASSERT_EQ(dipulse.size(), 1270u);
    EXPECT_NEAR(dipulse.x(0), -63.5, 1e-12);
    EXPECT_NEAR(dipulse.y(635), 0.0, 0.02); // half way between the two halves
    EXPECT_NEAR(std::abs(dipulse.getY().maxval()), 1.0, 0.02);
    EXPECT_NEAR(DeVal(dipulse, 30.0, 6.0), 0.16, 0.005); // swing to swing: twice the echo
    EXPECT_LT(DeVal(dipulse, -30.0, 6.0), 0.01);
    EXPECT_EQ(DeVal(Wave(cm_vector<double>(10), 0.0, 1.0), 5.0, 2.0), 0.0);

    EXPECT_EQ(failureOf([&] { echoDeconv(period, {1, 1}); }), failure(-1, "invalid data size(WriteData)."));
    EXPECT_EQ(failureOf([&] { echoDeconv(Wave(1270), signal.pattern); }), failure(-3, "invalid waveform."));
    EXPECT_EQ(failureOf([&] { echoDeconv(Wave(cm_vector<double>(1270, 0.1), 0.0, 0.1), signal.pattern); }),
              failure(-14, "can't find correlation peak"));
    EXPECT_EQ(failureOf([&] { DeVal(dipulse, 64.0, 6.0); }), failure(-2, "invalid bit position."));
    EXPECT_EQ(failureOf([&] { DeVal(dipulse, 0.0, 0.0); }), failure(-2, "width must be greater than 0.0."));
}

// After an odd number of ones the signal comes again inverted, so a whole period holds two dipulses.
TEST(Dipulse, IsCentredForAnOddNumberOfOnes) {
    cm_vector<int> odd = pseudoRandom127();
    for (int& bit : odd)
        bit = 1 - bit;
    const ReadBack signal{.pattern = concat(odd, odd), .echo = 0.08, .echoAt = 30.0};
    for (const double first : {0.0, 41.0, 63.7, 100.0, 127.0, 190.3, 253.5}) {
        SCOPED_TRACE(first);
        const Wave period(toVector(signal.samples(2540, first, 0.1)), 0.0, 0.1);
        for (const auto& writeData : {odd, signal.pattern}) {
            const Wave dipulse = echoDeconv(period, writeData);
            EXPECT_NEAR(dipulse.y(1270), 0.0, 0.02);
            EXPECT_NEAR(DeVal(dipulse, 0.0, 6.0), 2.0, 0.02);
            EXPECT_NEAR(DeVal(dipulse, 30.0, 6.0), 0.16, 0.005);
            EXPECT_LT(DeVal(dipulse, -30.0, 6.0), 0.02);
        }
    }
}

TEST(AutoCorrelation, LagZeroStandsInTheMiddle) {
    const Wave correlation = AutoCorr(Wave(cm_vector<double>{1, -2, 0.5, 0, 0.5}, 0.0, 0.5));
    EXPECT_THAT(correlation.getX(), testing::ElementsAre(-1, -0.5, 0, 0.5, 1));
    const double zero = 5.5; // sum of squares
    const cm_vector<double> expected{0.5 - 1.0 + 0.25, -2.0 - 1.0 + 0.5, zero, -2.0 - 1.0 + 0.5, 0.5 - 1.0 + 0.25};
    EXPECT_THAT(correlation.getY(), Pointwise(DoubleNear(1e-14), expected / zero));
    EXPECT_EQ(correlation.y(2), 1.0);
    EXPECT_NEAR(ACVal(correlation, 0.6, 0.0), 2.0 * 2.5 / 5.5, 1e-14);
    EXPECT_EQ(AutoCorr(Wave(cm_vector<double>(4), 0.0, 1.0)).getY(), cm_vector<double>(4));
}

TEST(AutoCorrelation, ShowsEchoes) {
    const ReadBack signal{.pattern = pseudoRandom127(), .echo = 0.08, .echoAt = 30.0};
    const Wave record(toVector(signal.samples(5 * 1270, 0.0, 0.1)), 0.0, 0.1);
    const double expected = 2.0 * 0.08 / (1.0 + 0.08 * 0.08);
    EXPECT_NEAR(ACVal(AutoCorr(record.subwave(0, 1269)), 30.0, 6.0), expected, 0.005);
    EXPECT_NEAR(ac_nlts(record, 127, 0, 1, 30.0, 6.0), expected, 0.005);
    EXPECT_EQ(ac_nlts(record, 127, 0, 1, -30.0, 6.0), ac_nlts(record, 127, 0, 1, 30.0, 6.0));
}

// Correlation coefficients of a cycle with all stretches round another, by the definition.
TEST(AutoCorrelation, OfTwoCyclesEqualsTheDefinition) {
    constexpr std::size_t m = 51, half = 26;
    cm_vector<double> y(4 * m);
    for (std::size_t i = 0; i < y.size(); ++i)
        y[i] = 1000.0 + std::sin(0.7 * static_cast<double>(i % m)) + 0.01 * std::cos(static_cast<double>(i * i));
    const Wave result = AutoCorr2(Wave(y, 0.0, 1.0), m, 0, 1);

    cm_vector<double> expected(m);
    for (std::size_t k = 0; k < m; ++k) {
        const auto mean = [](const cm_vector<double>& v) { return v.sum() / static_cast<double>(m); };
        const cm_vector<double> reference = y.subvector(0, m - 1) - 1000.0;
        const cm_vector<double> stretch = y.subvector(m + half + k, 2 * m + half + k - 1) - 1000.0;
        expected[k] = (mean(product(reference, stretch)) - mean(reference) * mean(stretch)) /
                      std::sqrt(mean(product(stretch, stretch)) - mean(stretch) * mean(stretch));
    }
    EXPECT_THAT(result.getY(), Pointwise(DoubleNear(1e-11), expected / expected[m - half]));
    EXPECT_EQ(result.x(m - half), 0.0);
}

// Of the stretches only those at the m lags need a deviation; the one after them may be constant.
TEST(AutoCorrelation, OfTwoCyclesTakesAConstantEnd) {
    constexpr std::size_t m = 10, half = 5;
    cm_vector<double> y = twoPulses().subvector(40, 40 + 4 * m - 1);
    std::fill(y.begin() + 2 * m + half, y.end(), 0.1);
    EXPECT_EQ(AutoCorr2(Wave(y, 0.0, 1.0), m, 0, 1).size(), m);
    y[2 * m + half - 1] = 0.1;
    EXPECT_EQ(failureOf([&] { AutoCorr2(Wave(y, 0.0, 1.0), m, 0, 1); }), failure(-2, "parameter is wrong."));
}

TEST(AutoCorrelation, Failures) {
    const Wave wave(twoPulses(), 0.0, 0.1);
    const Wave constant(cm_vector<double>(200, 0.1), 0.0, 0.1);
    const auto wrong = failure(-2, "parameter is wrong.");
    EXPECT_EQ(failureOf([&] { AutoCorr2(wave, 5, 1, 1); }), wrong);
    EXPECT_EQ(failureOf([&] { AutoCorr2(wave, 5, 0, 3); }), wrong);
    EXPECT_EQ(failureOf([&] { AutoCorr2(constant, 5, 0, 1); }), wrong);
    EXPECT_EQ(failureOf([&] { AutoCorr2(Wave(twoPulses(), 0.0, 100.0), 1, 0, 1); }), wrong);
    EXPECT_EQ(failureOf([&] { AutoCorr2(wave, 7, 0, 1); }), failure(-1, "invalid data size"));
    EXPECT_EQ(failureOf([&] { AutoCorr2(Wave(200), 5, 0, 1); }), failure(-3, "invalid wave data."));
    EXPECT_EQ(failureOf([&] { ac_nlts(wave, 5, 0, 3, 2.0, 1.0); }), wrong);
    EXPECT_EQ(failureOf([&] { ac_nlts(Wave(twoPulses(), 0.0, 100.0), 1, 0, 1, 0.5, 0.1); }), wrong);
    EXPECT_EQ(failureOf([&] { ac_nlts(wave, 7, 0, 1, 2.0, 1.0); }), failure(-1, "data size is too short."));
    EXPECT_EQ(failureOf([&] { ac_nlts(wave, 5, 0, 1, 4.5, 1.0); }), failure(-2, "invalid bit position."));
    EXPECT_EQ(failureOf([&] { ac_nlts(wave, 5, 0, 1, std::nan(""), 1.0); }), failure(-2, "invalid bit position."));
    EXPECT_EQ(failureOf([&] { ACVal(wave, 21.0, 1.0); }), failure(-2, "invalid bit position."));
}
