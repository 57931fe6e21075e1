#include "wave/peaks.h"
#include "wave/spline.h"

#include <gmock/gmock.h>

#include <functional>
#include <numbers>

using namespace tracefold;
using testing::DoubleNear;
using testing::IsEmpty;
using testing::Pointwise;

namespace {

UniformWave sampled(std::size_t size, const std::function<double(double)>& f) {
    UniformWave wave{0.0, 1.0, cm_vector<double>(size)};
    for (std::size_t i = 0; i < size; ++i)
        wave.samples[i] = f(static_cast<double>(i));
    return wave;
}

double pulse(double x, double centre) { return std::exp(-(x - centre) * (x - centre) / 16.0); }

} // namespace

TEST(Peaks, SineHasAlternatingExtremesBetweenSamples) {
    const double omega = 2.0 * std::numbers::pi / 40.0;
    const auto peaks = peakList(sampled(130, [&](double x) { return std::sin(omega * (x - 0.3)); }), 0.5, -0.5);
    EXPECT_THAT(peaks.getX(), Pointwise(DoubleNear(1e-3), cm_vector<double>{10.3, 30.3, 50.3, 70.3, 90.3, 110.3}));
    EXPECT_THAT(peaks.getY(), Pointwise(DoubleNear(1e-5), cm_vector<double>{1, -1, 1, -1, 1, -1}));
}

TEST(Peaks, SymmetricPulsesAreFoundWhereTheyAre) {
    // Wherever the centre lies, a peak reaches at least its highest sample. Half way between two samples the spline is
    // a parabola there; on a sample its slope is 0 but for rounding.
    for (const double centre : {20.0, 20.25, 20.5, 20.75}) {
        const UniformWave wave = sampled(41, [&](double x) { return pulse(x, centre); });
        const auto peaks = peakList(wave, wave.samples.maxval(), -1.0);
        ASSERT_EQ(peaks.size(), 1u) << centre;
        EXPECT_NEAR(peaks.x(0), centre, 0.01);
        EXPECT_GE(peaks.y(0), wave.samples.maxval());
    }
}

TEST(Peaks, FlatTopCountsOnce) {
    const UniformWave wave =
        sampled(40, [](double x) { return std::max(0.0, 5.0 - std::max(3.0, std::abs(x - 20.0))); });
    const auto peaks = peakList(wave, 1.9, -1.0);
    ASSERT_EQ(peaks.size(), 1u);
    EXPECT_NEAR(peaks.x(0), 20.0, 4.0);
    EXPECT_GE(peaks.y(0), 2.0);
}

TEST(Peaks, OfTwoCloseOnesTheHigherStays) {
    const UniformWave wave =
        sampled(100, [](double x) { return pulse(x, 20) + 2 * pulse(x, 40) - pulse(x, 60) + 1.5 * pulse(x, 80); });
    const auto positions = [&](double distance) { return peakList(wave, 0.5, -0.5, distance).getX(); };
    EXPECT_THAT(positions(0.0), Pointwise(DoubleNear(0.1), cm_vector<double>{20, 40, 60, 80}));
    EXPECT_THAT(positions(30.0), Pointwise(DoubleNear(0.1), cm_vector<double>{40, 60, 80}));
    EXPECT_THAT(positions(50.0), Pointwise(DoubleNear(0.1), cm_vector<double>{40, 60}));
}

TEST(Peaks, NothingToFind) {
    const auto find = [](const UniformWave& wave) { return peakList(wave, -100.0, 100.0).getX(); };
    EXPECT_THAT(find(sampled(50, [](double x) { return x * x * x; })), IsEmpty());
    EXPECT_THAT(find(sampled(50, [](double) { return 0.1; })), IsEmpty());
    EXPECT_THAT(find(sampled(50, [](double x) { return x == 25 ? std::nan("") : pulse(x, 20); })), IsEmpty());
    EXPECT_THAT(find(sampled(9, [](double x) { return pulse(x, 4); })), IsEmpty());
    EXPECT_THAT(find({}), IsEmpty());
}

TEST(Peaks, LastSampleIsRefinedFromOneSide) {
    UniformWave wave = sampled(12, [](double x) { return pulse(x, 10.7); });
    const auto peak = findPeak(wave, fitCspline(wave), 11, 1.0);
    ASSERT_EQ(peak.size(), 1u);
    EXPECT_NEAR(peak.x(0), 10.7, 0.25);
    wave.step = 0.0;
    EXPECT_THROW(findPeak(wave, cm_vector<double>(12), 5, 1.0), cm_invalid_arg);
}
