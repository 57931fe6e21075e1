#include "modules/common/bits.h"

#include <gtest/gtest.h>

#include <numeric>

using namespace modules;

using Words = std::vector<std::uint32_t>;

namespace {

Words regroup(const Words& from, Packing fromPacking, Packing toPacking, std::size_t bits) {
    return regroupBits<std::uint32_t>(std::span(from), fromPacking, toPacking, bits);
}

} // namespace

TEST(ModuleBits, StreamsAreCutAsTheModulesWantThem) {
    struct {
        Words from;
        Packing fromPacking, toPacking;
        std::size_t bits;
        Words to;
    } const cases[] = {
        {{0x12, 0x34, 0x56}, {8}, {16}, 24, {0x1234, 0x5600}},
        {{1, 2, 3, 4}, {10}, {32}, 40, {0x0040200C, 0x04000000}},
        {{0xA1, 0xB2, 0xC3, 0xD4, 0xE5}, {8}, {32}, 40, {0xA1B2C3D4, 0xE5000000}},
        {{0, 1, 0, 1}, {1}, {32, FirstBit::lowest}, 4, {0xA}},
        {{0x80, 0, 0, 0, 0xFF}, {8}, {32, FirstBit::lowest}, 33, {1, 1}},
    };
    for (const auto& [from, fromPacking, toPacking, bits, to] : cases)
        EXPECT_EQ(regroup(from, fromPacking, toPacking, bits), to);
}

TEST(ModuleBits, ElementsOfAnyWidthComeBack) {
    for (int bits = 1; bits <= 32; ++bits)
        for (FirstBit first : {FirstBit::highest, FirstBit::lowest}) {
            Words elements(16);
            std::iota(elements.begin(), elements.end(), 0x89ABCDE0);
            for (std::uint32_t& element : elements)
                element &= 0xFFFFFFFFu >> (32 - bits);
            const std::size_t all = elements.size() * bits;
            Words packed = regroup(elements, {bits}, {32, first}, all);
            EXPECT_EQ(regroup(packed, {32, first}, {bits}, all), elements) << bits;
        }
}
