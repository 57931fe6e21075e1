#include "wave/statistics.h"

#include <gtest/gtest.h>

using namespace tracefold;

TEST(Statistics, Values) {
    double minimum, maximum, middle, mean;
    stat({3, 1, 2, 6}, minimum, maximum, middle, mean);
    EXPECT_EQ(minimum, 1);
    EXPECT_EQ(maximum, 6);
    EXPECT_EQ(middle, 3.5);
    EXPECT_EQ(mean, 3);
    EXPECT_DOUBLE_EQ(stddev({1, 2, 3, 4}), std::sqrt(5.0 / 3.0));
    EXPECT_DOUBLE_EQ(covariance({1, 2, 3}, {2, 4, 6}), 2.0);
    EXPECT_NEAR(corrcoef({1, 2, 3}, {6, 4, 2}), -1.0, 1e-15);
}

TEST(Statistics, EqualElementsHaveNoVarianceAtAll) {
    for (const double value : {0.1, 3.3, 1e9 / 7.0}) {
        const cm_vector<double> constant(1000, value);
        EXPECT_EQ(stddev(constant), 0.0);
        EXPECT_EQ(corrcoef(constant, constant), 0.0);
    }
}

TEST(Statistics, EqualVectorsCorrelateExactly) {
    for (const double unit : {1e-90, 1e-3, 0.7, 1e90}) {
        cm_vector<double> x(37);
        for (std::size_t i = 0; i < x.size(); ++i)
            x[i] = unit * std::sin(static_cast<double>(i * i));
        EXPECT_EQ(corrcoef(x, x), 1.0) << unit;
    }
}

TEST(Statistics, BadSizes) {
    double out;
    EXPECT_THROW(stat({}, out, out, out, out), cm_size_error);
    EXPECT_THROW(stddev({1}), cm_size_error);
    EXPECT_THROW(covariance({1}, {1, 2}), cm_size_error);
    EXPECT_THROW(covariance({1, 2}, {1, 2, 3}), cm_size_error);
    EXPECT_THROW(corrcoef({1, 2}, {1, 2, 3}), cm_size_error);
}
