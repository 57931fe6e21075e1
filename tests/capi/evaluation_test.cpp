// The formulas behind the result queries, on numbers that no simulated instrument would give.
#include "capi/meas/evaluation/curve.h"
#include "capi/meas/evaluation/data_types.h"
#include "tests/support/expect_status.h"

#include <gmock/gmock.h>

namespace capi {
namespace {

using testing::DoubleEq;
using testing::DoubleNear;
using testing::FieldsAre;
using Values = std::vector<double>;

TEST(CapiEvaluation, EachDataTypeHasItsFormula) {
    const double ofPair[] = {1, 0.6, 0.4, 0.2, 0.5, 0.6, 0.4, 0.2, 0.5, 0.6, 0.4, 0.2};
    for (std::int16_t type = 1; type <= 12; ++type)
        EXPECT_NEAR(valueOf(type, 0.6, 0.4), ofPair[type - 1], 1e-15) << type;
    EXPECT_EQ(valueOf(4, 3, 1), 0.5);
    EXPECT_EQ(valueOf(12, 3, 1), 2);
    EXPECT_EQ(valueOf(4, 1, -1), 0);
    EXPECT_EQ(valueOf(13, -10, -40), -30);
    EXPECT_NEAR(valueOf(14, -30, -10), 0.0954929659, 1e-10);
    EXPECT_NEAR(valueOf(15, -20), 0.0223606798, 1e-10);
}

TEST(CapiEvaluation, StatisticsKeepASmallSpreadAndKnowWhatIsNoNumber) {
    EXPECT_THAT(statisticsOf(Values{1e9 + 1, 1e9 + 3, 1e9 + 2}), FieldsAre(1e9 + 2, 1e9 + 1, 1e9 + 3, 1));
    EXPECT_THAT(statisticsOf(Values{5}), FieldsAre(5, 5, 5, 0));
    EXPECT_EQ(statisticsOf(Values{1, quotient(1, 0)}).mean, 9.91e37);
    EXPECT_STATUS(test::statusThrownBy([] { statisticsOf({}); }), 0x80001005);
    EXPECT_THAT(statisticsOfDecibels(Values{-30, -40}),
                FieldsAre(DoubleNear(-33.634, 1e-3), DoubleEq(-40), DoubleEq(-30), DoubleNear(0.01529, 1e-5)));
}

TEST(CapiEvaluation, TheGraverStatusOfTwoReadsStays) {
    const auto merged = [](std::uint32_t first, std::uint32_t second) {
        const auto of = [](std::uint32_t status) { return Series{{1}, static_cast<std::int32_t>(status)}; };
        return combine(of(first), of(second), quotient).status;
    };
    EXPECT_STATUS(merged(0x80001113, 0x1121), 0x1121);
    EXPECT_STATUS(merged(0x80001107, 0x80001108), 0x80001107);
    EXPECT_STATUS(merged(0x80001109, 0x80001118), 0x80001109);
    EXPECT_STATUS(merged(0x80001107, 0x80001005), 0x80001005) << "is no condition of a measurement";
}

TEST(CapiEvaluation, EdgesAndFlanksAreThoseNextToThePeak) {
    // A neighbour on the right, and a right flank half as steep as the left one.
    const Curve curve(Values{0, 1, 2, 3, 4, 5, 6, 7, 8}, Values{0, 2, 4, 3, 2, 1, 0, 3, 0});
    EXPECT_THAT(curve.halfHeight(), FieldsAre(1, 4));
    const Flanks flanks = curve.flanks(0.5, 4);
    EXPECT_THAT(flanks.at(0), FieldsAre(DoubleNear(0, 1e-12), DoubleNear(6, 1e-12)));
    EXPECT_NEAR(flanks.apex(), 2, 1e-12);

    const Curve ragged(Values{0, 1, 2, 3, 4, 5, 6, 7}, Values{0, 2, 4, 1, 3.9, 1, 3.8, 1});
    EXPECT_STATUS(test::statusThrownBy([&] { ragged.flanks(0, 4); }), 0x80001006);
    EXPECT_STATUS(test::statusThrownBy([] { Curve(Values{0, 1, 2}, Values{0, 0, 0}).halfHeight(); }), 0x80001006);
}

} // namespace
} // namespace capi
