#include "wave/polynomial.h"
#include "wave/spline.h"

#include <gmock/gmock.h>

using namespace tracefold;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

namespace {

template <class Function>
std::string messageOf(Function f) {
    try {
        f();
    } catch (const cm_exception& e) {
        return e.what();
    }
    return "";
}

} // namespace

TEST(Spline, NaturalSplineThroughFourKnots) {
    const UniformWave even{0.0, 1.0, {0, 1, 0, 1}};
    const cm_wave<double, double> knots = even.points();
    const auto near = Pointwise(DoubleNear(1e-13), cm_vector<double>{0, -4, 4, 0});
    EXPECT_THAT(fitCspline(even), near);
    EXPECT_THAT(fitCspline(knots), near);

    const cm_vector<double> at{0, 0.5, 1, 1.5, 3}, expected{0, 0.75, 1, 0.5, 1};
    EXPECT_THAT(cspline(knots, fitCspline(knots), at).getY(), Pointwise(DoubleNear(1e-13), expected));
    for (std::size_t i = 0; i < at.size(); ++i)
        EXPECT_NEAR(cspline(even, fitCspline(even), at[i]), expected[i], 1e-13);
}

TEST(Spline, BothFitsAgreeOnEvenKnots) {
    UniformWave wave{3.0, 1e-9, cm_vector<double>(200)};
    for (std::size_t i = 0; i < wave.size(); ++i)
        wave.samples[i] = std::sin(0.3 * static_cast<double>(i * i % 71));
    const cm_vector<double> expected = fitCspline(wave.points());
    EXPECT_THAT(fitCspline(wave), Pointwise(DoubleNear(1e-5 * expected.maxval()), expected)); // x has few digits left
    wave.start = 0.0;
    EXPECT_THAT(fitCspline(wave), Pointwise(DoubleNear(1e-12 * expected.maxval()), fitCspline(wave.points())));
}

TEST(Spline, UnevenKnotsOnALineGiveTheLineEverywhere) {
    const cm_wave<double, double> line(cm_vector<double>{0, 1, 3, 4, 10}, {1, 3, 7, 9, 21});
    const auto y = cspline(line, fitCspline(line), {-1, 0.5, 3, 9, 12}).getY();
    EXPECT_THAT(y, Pointwise(DoubleNear(1e-12), cm_vector<double>{-1, 2, 7, 19, 25}));
}

TEST(Spline, BadArguments) {
    const cm_wave<double, double> knots(cm_vector<double>{0, 1, 2, 3}, 0.0, 1.0);
    const cm_vector<double> y2(4);
    const std::pair<std::string, std::string> cases[] = {
        {messageOf([&] { fitCspline(knots.subwave(0, 2)); }), "Waveform size is invalid."},
        {messageOf([&] { fitCspline(cm_wave<double, double>(4)); }), "Waveform data is invalid."},
        {messageOf([&] { cspline(cm_wave<double, double>(), y2, {1.0}); }), "x is invalid size."},
        {messageOf([&] { cspline(knots, {}, {1.0}); }), "y2 is invalid size."},
        {messageOf([&] {
             cspline(knots, {0, 0}, {1.0});
         }),
         "size of x and y2 must be equal."},
        {messageOf([&] {
             cspline(knots, y2, {1.0, 0.5});
         }),
         "invalid data Xin."},
    };
    for (const auto& [actual, expected] : cases)
        EXPECT_EQ(actual, expected);
    EXPECT_EQ(cspline(knots, y2, cm_vector<double>{}).size(), 0u);
}

TEST(Resample, GridRunsFromTheOffsetToTheLastSample) {
    const UniformWave line{1.0, 1.0, {0, 10, 20, 30}};
    const UniformWave finer = resample(line, 0.0, 0.5);
    EXPECT_THAT(finer.samples, Pointwise(DoubleNear(1e-13), cm_vector<double>{0, 5, 10, 15, 20, 25, 30}));
    EXPECT_THAT(resample(line, -0.5, 3.0).samples, Pointwise(DoubleNear(1e-13), cm_vector<double>{-5, 25}));
    EXPECT_THAT(resample(line, 0.0, 100.0).samples, ElementsAre(0));
    EXPECT_EQ(messageOf([&] { resample(line, 3.5, 1.0); }), "invalid argument(x,interval).");
    EXPECT_EQ(messageOf([&] { resample(line, 0.0, 1e-10); }), "invalid argument(x,interval).");
    EXPECT_EQ(messageOf([&] { resample(line, 0.0, std::nan("")); }), "invalid argument(interval).");
    EXPECT_EQ(messageOf([&] { resample({}, 0.0, 1.0); }), "invalid argument(size of x).");
}

TEST(Polynomial, LeastSquaresFit) {
    const cm_wave<double, double> parabola(cm_vector<double>{3, 1, 1, 3, 7}, -1.0, 1.0); // 1 - x + x²
    EXPECT_THAT(fitPoly(parabola, 3), Pointwise(DoubleNear(1e-13), cm_vector<double>{1, -1, 1}));
    EXPECT_THAT(fitPoly(parabola, 2), Pointwise(DoubleNear(1e-13), cm_vector<double>{2, 1}));
    EXPECT_THAT(fitPoly(parabola, 5), Pointwise(DoubleNear(1e-12), cm_vector<double>{1, -1, 1, 0, 0}));
    EXPECT_DOUBLE_EQ(poly(cm_vector<double>{1, 2, 3}, 10.0), 321.0);

    // Points above each other determine the mean only.
    const cm_wave<double, double> stack(cm_vector<double>{2, 2, 2}, {1, 2, 6});
    EXPECT_THAT(fitPoly(stack, 2), Pointwise(DoubleNear(1e-13), cm_vector<double>{3, 0}));

    EXPECT_EQ(messageOf([&] { fitPoly(stack, 0); }), "order neff must be greter than 0.");
    EXPECT_EQ(messageOf([&] { fitPoly(stack, 4); }),
              "order neff must be smaller than or equal to the size of waveform.");
    EXPECT_EQ(messageOf([] { poly(cm_vector<double>{}, 1.0); }), "size of coeff  must be greter than 0.");
}
