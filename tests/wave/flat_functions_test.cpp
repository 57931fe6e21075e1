#include "tracefold.h"

#include "read_back.h"

#include <gmock/gmock.h>

#include <functional>
#include <limits>
#include <numbers>
#include <random>
#include <thread>

#include <sys/resource.h>

namespace {

struct Report {
    std::string function;
    int code;
    std::string text;

    bool operator==(const Report&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Report& r) {
    return out << r.function << " " << r.code << " '" << r.text << "'";
}

std::vector<Report> reports;

/// Takes the place of the caller's error handler.
class FlatFunctions : public testing::Test {
protected:
    FlatFunctions() {
        reports.clear();
        previous_ = tracefold_set_error_handler([](const char* function, std::int32_t code, const char* text) {
            reports.push_back({function, code, text});
        });
    }
    ~FlatFunctions() override { tracefold_set_error_handler(previous_); }

private:
    tracefold_ErrorHandler previous_;
};

template <class Function>
std::vector<double> sampled(int size, Function f) {
    std::vector<double> result(static_cast<std::size_t>(size));
    for (int i = 0; i < size; ++i)
        result[static_cast<std::size_t>(i)] = f(i);
    return result;
}

int sizeOf(const std::vector<double>& samples) { return static_cast<int>(samples.size()); }

} // namespace

TEST_F(FlatFunctions, Amplitudes) {
    const auto lorentz = [](double u) { return 1.0 / (1.0 + 4.0 * u * u); };
    const auto gauss = [](double u) { return std::exp(-u * u); };
    const auto sine = [](int n) { return sampled(n, [n](int i) { return std::sin(2.0 * std::numbers::pi * i / n); }); };
    const struct {
        std::vector<double> wave;
        double expected[4];
        double tolerance;
    } cases[] = {
        {sampled(200,
                 [&](int i) {
                     double y = 0.1;
                     for (const int k : {-200, 0, 200})
                         y += 2.0 * lorentz((i + k - 50.3) / 12.0) - 1.5 * lorentz((i + k - 150.8) / 14.0);
                     return y;
                 }),
         {3.476576932892, 1.988260183749, 1.488316749143, 0.143803357227},
         1e-12},
        {sampled(72, [&](int i) { return gauss((i - 17.5) / 4.0) - gauss((i - 53.5) / 4.0); }),
         {1.99971486272, 0.99985743136, 0.99985743136, 0.0},
         1e-11},
        {sine(100), {2.0, 1.0, 1.0, 0.0}, 1e-9},
        {sine(404), {2.0, 1.0, 1.0, 0.0}, 1e-9},
    };
    for (const auto& [wave, expected, tolerance] : cases) {
        double taa, plus, minus, asymmetry;
        ASSERT_EQ(tracefold_waveTaa_Q(sizeOf(wave), wave.data(), &taa, &plus, &minus, &asymmetry), 0);
        EXPECT_NEAR(taa, expected[0], tolerance);
        EXPECT_NEAR(plus, expected[1], tolerance);
        EXPECT_NEAR(minus, expected[2], tolerance);
        EXPECT_NEAR(asymmetry, expected[3], tolerance);
    }
}

// From a record to its numbers, as a measurement does it.
TEST_F(FlatFunctions, RecordToResults) {
    // A positive and a negative pulse, far apart, 64 bits of a pattern.
    const ReadBack signal{.pattern = [] {
        cm_vector<int> bits(64);
        bits[10] = bits[40] = 1;
        return bits;
    }()};
    const auto record = signal.samples(12000, 3.3, 0.04);
    std::vector<double> resampled(64 * 20 * 4), period(64 * 20);
    ASSERT_EQ(tracefold_resampleWaveform(sizeOf(record), record.data(), 64, signal.pattern.data(), 25e8, 1e8, 20,
                                         sizeOf(resampled), resampled.data()),
              0);
    ASSERT_EQ(tracefold_waveAverage(sizeOf(resampled), resampled.data(), sizeOf(period), period.data()), 0);

    double amplitude[4], width[4], base[4], all[4][4];
    const int size = sizeOf(period);
    ASSERT_EQ(tracefold_waveTaa_Q(size, period.data(), &amplitude[2], &amplitude[0], &amplitude[1], &amplitude[3]), 0);
    ASSERT_EQ(tracefold_wavePw_Q(size, period.data(), 20, 0.5, &width[2], &width[0], &width[1], &width[3]), 0);
    ASSERT_EQ(tracefold_waveBaseLine_Q(size, period.data(), &base[2], &base[0], &base[1], &base[3]), 0);
    ASSERT_EQ(tracefold_waveParam_Q(size, period.data(), 20, 0.5, all[0], all[1], all[2], all[3]), 0);
    EXPECT_NEAR(amplitude[2], 2.0, 0.01);
    EXPECT_NEAR(width[2], 2.2, 0.02);
    EXPECT_NEAR(base[2], 0.0, 0.01);
    for (int i = 0; i < 4; ++i) {
        EXPECT_NEAR(all[0][i], amplitude[i], 1e-12);
        EXPECT_NEAR(all[1][i], width[i], 1e-12);
        EXPECT_NEAR(all[2][i], base[i], 1e-12);
    }

    double asymmetry, toNegative, toPositive;
    ASSERT_EQ(tracefold_waveTimAsym_Q(size, period.data(), 20, &asymmetry, &toNegative, &toPositive), 0);
    EXPECT_NEAR(std::min(toNegative, toPositive), 30.0, 0.01);
    EXPECT_NEAR(asymmetry, 1.0, 0.01);
    EXPECT_TRUE(reports.empty());
}

TEST_F(FlatFunctions, TransitionShift) {
    const ReadBack signal{.pattern = pseudoRandom127(), .echo = 0.05, .echoAt = 25.0};
    const auto record = signal.samples(4 * 1270, 0.0, 0.1);
    double deconvolved, correlated, corrected;
    ASSERT_EQ(tracefold_waveDeNlts_Q(1270, record.data(), 127, signal.pattern.data(), 10, 25.0, &deconvolved), 0);
    ASSERT_EQ(tracefold_waveTcNlts_Q(1270, record.data(), 10, 25.0, &correlated), 0);
    ASSERT_EQ(tracefold_waveTcNlts2_Q(4 * 1270, record.data(), 10, 1270, 25.0, &corrected), 0);
    for (const double nlts : {deconvolved, correlated, corrected})
        EXPECT_NEAR(nlts, 0.1, 0.004);

    std::vector<double> x(1270), y(1270);
    ASSERT_EQ(tracefold_waveDipulse_Q(1270, record.data(), 127, signal.pattern.data(), 10, x.data(), y.data()), 0);
    EXPECT_NEAR(x.front(), -63.5, 1e-12);
    ASSERT_EQ(tracefold_waveCorrelation_Q(1270, record.data(), 10, x.data(), y.data()), 0);
    EXPECT_EQ(x[635], 0.0);
    EXPECT_EQ(y[635], 1.0);
}

TEST_F(FlatFunctions, CorrelationOfCyclesFillsTheWholeResult) {
    const auto record = ReadBack{pseudoRandom127()}.samples(4 * 1275, 0.0, 0.1);
    std::vector<double> x(1276, 7.0), y(1276, 7.0);
    // 1275 samples are 127 whole bits: 1270 points, then zeros.
    ASSERT_EQ(tracefold_waveCorrelation2_Q(sizeOf(record), record.data(), 10, 1275, x.data(), y.data()), 0);
    EXPECT_NEAR(y[635], 1.0, 1e-12);
    EXPECT_DOUBLE_EQ(x[1269], 63.4);
    EXPECT_EQ(x[1270], 0.0);
    EXPECT_EQ(y[1274], 0.0);
    EXPECT_EQ(y[1275], 7.0);
}

TEST_F(FlatFunctions, SignalToNoiseHasLimits) {
    const auto repeated = sampled(500, [](int i) { return 0.1 + std::sin((i % 50) * 0.3); });
    const std::vector<double> constant(500, 0.1);
    double snr;
    ASSERT_EQ(tracefold_waveAcSnr_Q(500, repeated.data(), 50, &snr), 0);
    EXPECT_EQ(snr, 200.0);
    ASSERT_EQ(tracefold_waveAcSnr_Q(500, constant.data(), 50, &snr), 0);
    EXPECT_EQ(snr, -200.0);
}

TEST_F(FlatFunctions, FailuresAreReportedOnceAndLeaveResultsAlone) {
    constexpr int kSize = 1000, kMax = std::numeric_limits<int>::max();
    constexpr double kNan = std::numeric_limits<double>::quiet_NaN(), kInfinity = HUGE_VAL;
    const auto wave = sampled(kSize, [](int i) { return std::sin(i * 0.05); });
    const double* const w = wave.data();
    const std::vector<double> constant(kSize, 0.1);
    const std::vector<int> bits(kSize, 1);
    const int* const b = bits.data();
    std::vector<double> out(kSize, 7.0);
    double* const r = out.data();

    const auto resample = [&](int size, int writeSize, double sampleRate, double bitRate, int perBit, int resultSize) {
        return tracefold_resampleWaveform(size, w, writeSize, b, sampleRate, bitRate, perBit, resultSize, r);
    };
    const struct {
        std::function<int()> run;
        Report expected;
    } cases[] = {
        {[&] { return tracefold_waveTaa_Q(0, w, r, r, nullptr, r); },
         {"tracefold_waveTaa_Q", -3, "argument has NULL pointers."}},
        {[&] { return tracefold_waveTaa_Q(0, w, r, r, r, r); }, {"tracefold_waveTaa_Q", -1, "invalid size."}},
        {[&] { return tracefold_waveTaa_Q(kSize, constant.data(), r, r, r, r); },
         {"tracefold_waveTaa_Q", -10, "can't find peak."}},
        {[&] { return resample(kSize, 10, 1.0, 1.0, 1, 0); },
         {"tracefold_resampleWaveform", -1, "invalid array size."}},
        {[&] { return resample(kSize, 10, 0.0, 1.0, 1, 10); }, {"tracefold_resampleWaveform", -2, "invalid rate."}},
        {[&] { return resample(kSize, 10, kNan, 1.0, 1, 10); }, {"tracefold_resampleWaveform", -2, "invalid rate."}},
        {[&] { return resample(kSize, 10, 1.0, kInfinity, 1, 10); },
         {"tracefold_resampleWaveform", -2, "invalid rate."}},
        {[&] { return resample(kSize, 10, 1e-300, 1.0, 1, 10); }, {"tracefold_resampleWaveform", -2, "invalid rate."}},
        {[&] { return resample(kSize, 10, 1.0, 3e6, 1, 10); }, {"tracefold_resampleWaveform", -2, "invalid rate."}},
        {[&] { return resample(kSize, 10, 1.0, 0.01, 10, 99); },
         {"tracefold_resampleWaveform", -2, "invalid wave size."}},
        {[&] { return resample(kSize, kMax, 1.0, 1e-9, kMax, kMax); },
         {"tracefold_resampleWaveform", -2, "invalid wave size."}},
        {[&] { return resample(kSize, 400, 1.0, 1.0, 1, 400); },
         {"tracefold_resampleWaveform", -2, "data size is too short or oversampling rate is wrong."}},
        {[&] { return tracefold_waveAverage(10, w, 11, r); }, {"tracefold_waveAverage", -1, "waveSize is too short."}},
        {[&] { return tracefold_wavePw_Q(kSize, w, 1, 1.0000001, r, r, r, r); },
         {"tracefold_wavePw_Q", -2, "Threshold range(0.0-1.0)"}},
        {[&] { return tracefold_waveParam_Q(kSize, w, 0, kNan, r, r, r, r); },
         {"tracefold_waveParam_Q", -2, "invalid argument(OverSampRate)"}},
        {[&] { return tracefold_waveTimAsym_Q(kSize, w, 0, r, r, r); }, {"tracefold_waveTimAsym_Q", -2, ""}},
        {[&] { return tracefold_waveAcSnr_Q(kSize, w, 0, r); }, {"tracefold_waveAcSnr_Q", -1, ""}},
        {[&] { return tracefold_waveDipulse_Q(999, w, 100, b, 10, r, r); },
         {"tracefold_waveDipulse_Q", -1, "invalid size or OverSampRate."}},
        {[&] { return tracefold_waveDeNlts_Q(kSize, w, kMax, b, kMax, 0.0, r); },
         {"tracefold_waveDeNlts_Q", -1, "invalid size or OverSampRate."}},
        {[&] { return tracefold_waveTcNlts_Q(kSize, w, 1, kNan, r); },
         {"tracefold_waveTcNlts_Q", -2, "invalid bit position."}},
        {[&] { return tracefold_waveTcNlts2_Q(kSize, w, 1, 0, 0.0, r); }, {"tracefold_waveTcNlts2_Q", -2, ""}},
        {[&] { return tracefold_waveCorrelation2_Q(kSize, w, 1, -1, r, r); },
         {"tracefold_waveCorrelation2_Q", -1, "invalid size."}},
        {[&] { return tracefold_waveCorrelation2_Q(kSize, w, 1, kMax / 2 + 1, r, r); },
         {"tracefold_waveCorrelation2_Q", -1, "invalid size."}},
        {[&] { return tracefold_waveCorrelation2_Q(kSize, w, 1, 0, r, r); },
         {"tracefold_waveCorrelation2_Q", -2, "wave data size must be greter than 2."}},
        {[&] { return tracefold_waveCorrelation2_Q(kSize, constant.data(), 1, 250, r, r); },
         {"tracefold_waveCorrelation2_Q", -2, "parameter is wrong."}},
    };
    for (const auto& [run, expected] : cases) {
        reports.clear();
        EXPECT_EQ(run(), expected.code) << expected;
        EXPECT_THAT(reports, testing::ElementsAre(expected));
    }
    EXPECT_THAT(out, testing::Each(7.0));
}

TEST_F(FlatFunctions, MemoryThatCantBeHadIsAFailure) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "the sanitizer needs the address space itself";
#endif
    rlimit before;
    getrlimit(RLIMIT_AS, &before);
    const rlimit narrow{rlim_t{4} << 30, before.rlim_max};
    setrlimit(RLIMIT_AS, &narrow);
    const std::vector<double> wave(1000, 0.1);
    const std::vector<int> bits(4, 1);
    double result[4];
    // A grid of two thousand million points.
    const int code = tracefold_resampleWaveform(1000, wave.data(), 4, bits.data(), 1.0, 2e6, 1, 4, result);
    setrlimit(RLIMIT_AS, &before);
    EXPECT_EQ(code, -5);
    EXPECT_THAT(reports, testing::ElementsAre(Report{"tracefold_resampleWaveform", -5, "Memory Allocation Error"}));
}

TEST_F(FlatFunctions, MessagesAndHandler) {
    char message[37];
    EXPECT_EQ(tracefold_error_message(-7, message), 0);
    EXPECT_STREQ(message, "can't find correlation peak.");
    EXPECT_EQ(tracefold_error_message(3, message), 0);
    EXPECT_STREQ(message, "Unknown status");
    EXPECT_EQ(tracefold_error_message(3, nullptr), -3);

    const auto installed = tracefold_set_error_handler(nullptr);
    EXPECT_NE(installed, nullptr);
    reports.clear();
    EXPECT_EQ(tracefold_waveAverage(0, nullptr, 0, nullptr), -3);
    EXPECT_TRUE(reports.empty());
    EXPECT_EQ(tracefold_set_error_handler([](const char*, std::int32_t, const char*) { throw 1; }), nullptr);
    EXPECT_EQ(tracefold_waveAverage(0, nullptr, 0, nullptr), -3);
}

TEST_F(FlatFunctions, ThreadsDontDisturbEachOther) {
    const ReadBack signal{pseudoRandom127()};
    const auto record = signal.samples(6000, 0.0, 0.1);
    std::vector<std::vector<double>> results(4, std::vector<double>(4 * 1016));
    std::vector<std::thread> threads;
    for (auto& result : results)
        threads.emplace_back([&] {
            if (tracefold_resampleWaveform(6000, record.data(), 127, signal.pattern.data(), 10.0, 1.0, 8,
                                           sizeOf(result), result.data()) != 0)
                result.clear();
        });
    for (auto& thread : threads)
        thread.join();
    EXPECT_FALSE(results[0].empty());
    EXPECT_THAT(results, testing::Each(results[0]));
}

TEST_F(FlatFunctions, TheHighestSampleOfANoisyCrestIsAPeak) {
    for (int raised = 0; raised < 400; ++raised) {
        auto sine = sampled(400, [](int i) { return std::sin(2 * std::numbers::pi * i / 400); });
        sine[static_cast<std::size_t>(raised)] *= 1.02;
        double results[4] = {};
        ASSERT_EQ(tracefold_waveTaa_Q(400, sine.data(), results, results + 1, results + 2, results + 3), 0);
        ASSERT_NEAR(std::ranges::max(results), 2.0, 0.03) << raised;
    }
}

TEST_F(FlatFunctions, TheClockIsFoundForRepeatedRunsAndForAnOddNumberOfOnes) {
    cm_vector<int> runs, odd = pseudoRandom127();
    for (int i = 0; i < 6; ++i)
        runs = concat(runs, cm_vector<int>{1, 0, 0, 1, 0, 0, 0, 0});
    odd[0] = 0;
    std::mt19937 random(1);
    std::normal_distribution noise(0.0, 0.01);
    for (const auto& [written, onDisk] : {std::pair{runs, runs}, {odd, concat(odd, odd)}}) {
        const ReadBack signal{onDisk};
        const auto period = static_cast<std::int32_t>(onDisk.size()) * 8;
        for (int round = 0; round < 6; ++round) {
            auto record = signal.samples(static_cast<std::size_t>(period) * 10, 7.3 * round, 1.002 / 8);
            for (double& sample : record)
                sample += noise(random);
            std::vector<double> result(static_cast<std::size_t>(period) * 9);
            ASSERT_EQ(tracefold_resampleWaveform(period * 10, record.data(), static_cast<std::int32_t>(written.size()),
                                                 written.data(), 8.0, 1.0, 8, period * 9, result.data()),
                      0);
            double drift = 0; // between the first period and the last one
            for (auto first = result.begin(), last = result.end() - period; last != result.end(); ++first, ++last)
                drift = std::max(drift, std::abs(*first - *last));
            EXPECT_LT(drift, 0.1) << written.size() << " bits, round " << round;
        }
    }
}
