#include "wave/correlation.h"
#include "wave/fourier.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>

using namespace tracefold;
using testing::DoubleNear;
using testing::Pointwise;

namespace {

cm_vector<double> noise(std::size_t size, unsigned seed) {
    std::mt19937 random(seed);
    cm_vector<double> result(size);
    for (double& x : result)
        x = static_cast<double>(random()) / 2147483648.0 - 1.0;
    return result;
}

/// The definition.
cm_vector<double> directCorrelation(const cm_vector<double>& x, const cm_vector<double>& y) {
    cm_vector<double> result(x.size() + y.size() - 1);
    for (std::size_t i = 0; i < x.size(); ++i)
        for (std::size_t k = 0; k < y.size(); ++k)
            result[i + y.size() - 1 - k] += x[i] * y[k];
    return result;
}

} // namespace

TEST(Correlation, SmallVectors) {
    const auto near = [](const cm_vector<double>& expected) { return Pointwise(DoubleNear(1e-14), expected); };
    EXPECT_THAT(corr({1, 2, 3}, {1, 1}), near({1, 3, 5, 3}));
    EXPECT_THAT(corr({1, 0, 0}, {0, 1}), near({1, 0, 0, 0}));
    EXPECT_THAT(corr({2}, {3}), near({6}));
}

TEST(Correlation, EqualsDirectSummation) {
    // One block, two blocks, many blocks, both powers of four and of two, either argument the longer one.
    const std::pair<std::size_t, std::size_t> sizes[] = {{1, 9},   {5, 4},    {8, 8},      {63, 65},    {100, 3},
                                                         {3, 100}, {700, 40}, {4000, 129}, {500, 3000}, {20000, 33}};
    for (const auto& [p, q] : sizes) {
        const auto x = noise(p, 1), y = noise(q, 2);
        EXPECT_THAT(corr(x, y), Pointwise(DoubleNear(1e-12), directCorrelation(x, y))) << p << " with " << q;
    }
}

TEST(Correlation, EmptyVectorFails) {
    const auto messageOf = [](const cm_vector<double>& x, const cm_vector<double>& y) -> std::string {
        try {
            corr(x, y);
        } catch (const cm_size_error& e) {
            return e.what();
        }
        return "";
    };
    EXPECT_EQ(messageOf({}, {1}), "invalid size of vector x .");
    EXPECT_EQ(messageOf({1}, {}), "invalid size of vector y.");
}

TEST(Fourier, EveryRegisterWidthGivesTheSameDigits) {
    for (const std::size_t fours : {1u, 2u, 4u, 8u, 64u, 2048u}) {
        const auto values = noise(24 * fours, 3);
        const auto convolve = [&](const FourierSteps& steps) {
            std::vector<Four> samples(fours);
            std::vector<DelayedFour> factor(fours);
            std::memcpy(samples.data(), values.data(), fours * sizeof(Four));
            std::memcpy(factor.data(), &values[8 * fours], fours * sizeof(DelayedFour));
            steps.forward(samples.data(), fours, twiddlesFor(fours));
            steps.multiply(samples.data(), fours, factor.data());
            steps.inverse(samples.data(), fours, twiddlesFor(fours));
            return samples;
        };
        const auto narrow = convolve(kFourierSteps2), widest = convolve(fourierSteps());
        EXPECT_EQ(std::memcmp(narrow.data(), widest.data(), fours * sizeof(Four)), 0) << fours;
    }
}
