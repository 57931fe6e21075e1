#include "tools/widgets/number_text.h"

#include <gtest/gtest.h>

#include <cstdint>

namespace widgets {

TEST(NumberText, ExponentsAreMultiplesOfThree) {
    const struct {
        double x;
        int digits;
        const char* text;
    } cases[] = {
        {0.5, 4, "500.0E-3"},  {12345.6, 4, "12.35E+3"}, {-0.00025, 3, "-250E-6"}, {12096000, 6, "12.0960E+6"},
        {0, 4, "0.000"},       {-0.0, 4, "0.000"},       {15, 4, "15.00"},         {0.001, 4, "1.000E-3"},
        {1000, 4, "1.000E+3"}, {250, 1, "250"},
    };
    for (const auto& [x, digits, text] : cases)
        EXPECT_EQ(formatExp(x, digits), text);
}

TEST(NumberText, OnlyAWholeTextIsANumber) {
    EXPECT_EQ(numberIn(" +1.5E-3 "), 0.0015);
    EXPECT_EQ(numberIn("-.5"), -0.5);
    for (const char* text : {"", " ", "12mm", "1,5", "1 2", "+-1", "nan", "inf", "1e999"})
        EXPECT_EQ(numberIn(text), std::nullopt) << text;
}

TEST(NumberText, WholeNumbersRoundHalvesToEvenAndKeepTheirRange) {
    EXPECT_EQ(wholeNumberIn<std::int16_t>("2.5"), 2);
    EXPECT_EQ(wholeNumberIn<std::int16_t>("3.5"), 4);
    EXPECT_EQ(wholeNumberIn<std::int16_t>("-32768"), -32768);
    EXPECT_EQ(wholeNumberIn<std::int16_t>("32767.5"), std::nullopt);
}

} // namespace widgets
