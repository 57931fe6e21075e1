#include "tracefold_containers.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Containers, ExtremesTakeTheFirstOfEquals) {
    EXPECT_EQ((cm_vector<double>{1, 3, 3, 2}.maxindex()), 1u);
    EXPECT_EQ((cm_vector<double>{2, 1, 1}.minindex()), 1u);
    EXPECT_EQ((cm_vector<double>{1, 2, 3}.nearestIndex(2.5)), 1);
    EXPECT_EQ(cm_vector<double>{}.nearestIndex(2.5), -1);
}

TEST(Containers, EmptyVectorHasNoExtremes) {
    const cm_vector<double> empty;
    try {
        empty.maxval();
        FAIL();
    } catch (const std::exception& e) {
        const auto& error = dynamic_cast<const cm_size_error&>(e);
        EXPECT_STREQ(error.what(), "invalid size.");
        EXPECT_STREQ(error.where(), "cm_vector<T>::maxval()");
        EXPECT_EQ(error.kind(), -3);
        EXPECT_EQ(error.hasArgPos(), 0);
    }
    EXPECT_THROW(empty.minindex(), cm_size_error);
}

TEST(Containers, RaisedCopyIsOfTheBaseClass) {
    const cm_range_error error("f(x,y)", "too far", 1, 2);
    EXPECT_EQ(error.hasArgPos(), 1);
    EXPECT_EQ(error.argPos2(), 2);
    try {
        error.raise();
    } catch (const cm_invalid_arg&) {
        FAIL();
    } catch (const cm_exception& e) {
        EXPECT_EQ(e.kind(), -4);
        EXPECT_STREQ(e.what(), "too far");
    }
}

TEST(Containers, RangesIncludeBothEnds) {
    cm_vector<int> v{1, 2, 3, 4};
    EXPECT_THAT(v.subvector(1, 2), ElementsAre(2, 3));
    v.eraseRange(1, 2);
    EXPECT_THAT(v, ElementsAre(1, 4));

    cm_wave<double, double> wave(cm_vector<double>{5, 6, 7, 8}, 10.0, 0.5);
    wave.keepRange(1, 2);
    EXPECT_THAT(wave.getX(), ElementsAre(10.5, 11.0));
    wave.insert(0, {9.0, 1.0});
    wave.resize(4);
    EXPECT_THAT(wave.getY(), ElementsAre(1, 6, 7, 0));
}

TEST(Containers, RotationCountsBothWaysRound) {
    const std::pair<int, cm_vector<int>> cases[] = {{1, {2, 3, 1}}, {-1, {3, 1, 2}}, {4, {2, 3, 1}}, {-3, {1, 2, 3}}};
    for (const auto& [steps, expected] : cases) {
        cm_vector<int> v{1, 2, 3};
        v.rotate(steps);
        EXPECT_EQ(v, expected) << steps;
    }
}

TEST(Containers, VectorArithmetic) {
    const cm_vector<double> x{1, 2}, y{10, 20, 30};
    EXPECT_THAT(x + y, ElementsAre(11, 22));
    EXPECT_THAT(product(x, y), ElementsAre(10, 40));
    EXPECT_THAT((x - 1.0) / 2.0, ElementsAre(0, 0.5));
    EXPECT_THAT(concat(x, y), ElementsAre(1, 2, 10, 20, 30));
    EXPECT_THAT(linspace(1.0, 3, 0.25), ElementsAre(1, 1.25, 1.5));
}

TEST(Containers, MatrixOfRows) {
    cm_mat<double> m(2, {1, 2, 3});
    m(1, 0) = 7;
    m.swapRows(0, 1);
    EXPECT_THAT(m.row(0), ElementsAre(7, 2, 3));
    EXPECT_EQ(m.cols(), 3u);
    EXPECT_EQ(cm_mat<double>().cols(), 0u);
}
