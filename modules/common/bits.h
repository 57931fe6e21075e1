// Cuts a stream of bits into elements of another width: sector bytes into memory words, characters into ROM words,
// patterns into what a module's processor takes, and back.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace modules {

/// Which bit of an element comes first in the stream.
enum class FirstBit { highest, lowest };

/// How the elements at one end hold the stream: right-aligned, `bits` (1 to 32) in each.
struct Packing {
    int bits;
    FirstBit first = FirstBit::highest;
};

/// Takes the first `bitCount` bits of `from`. The last element is filled up with zeros.
template <typename To, typename From>
std::vector<To> regroupBits(std::span<const From> from, Packing fromPacking, Packing toPacking, std::size_t bitCount) {
    auto place = [](Packing packing, std::size_t bit) {
        int position = static_cast<int>(bit % packing.bits);
        return packing.first == FirstBit::highest ? packing.bits - 1 - position : position;
    };
    std::vector<std::uint32_t> to((bitCount + toPacking.bits - 1) / toPacking.bits);
    for (std::size_t bit = 0; bit < bitCount; ++bit) {
        std::uint32_t value = static_cast<std::uint32_t>(from[bit / fromPacking.bits]) >> place(fromPacking, bit) & 1u;
        to[bit / toPacking.bits] |= value << place(toPacking, bit);
    }
    return {to.begin(), to.end()};
}

/// Takes all of `from`.
template <typename To, typename From>
std::vector<To> regroupBits(std::span<const From> from, Packing fromPacking, Packing toPacking) {
    return regroupBits<To>(from, fromPacking, toPacking, from.size() * fromPacking.bits);
}

} // namespace modules
