// Values for registers of the read channel. An element is what one test point sets: a few fields of registers.
#pragma once

#include "core/export.h"

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <vector>

namespace core {

struct CBertRegParam {
    std::int32_t address = -1; // negative: no register
    std::int32_t highBit = 0;
    std::int32_t lowBit = 0;
    std::int32_t value = 0;

    bool operator==(const CBertRegParam&) const = default;
};

// These comparisons serve limits and are no order: one field beyond its limit is enough.
constexpr bool operator<(const CBertRegParam& a, const CBertRegParam& b) {
    return a.address < b.address || a.highBit < b.highBit || a.lowBit < b.lowBit || a.value < b.value;
}
constexpr bool operator>(const CBertRegParam& a, const CBertRegParam& b) { return b < a; }

class TKR7300CORE_API CBertRegElem {
public:
    explicit CBertRegElem(std::size_t count = 1, const CBertRegParam& entry = {}) : entries_(count, entry) {}
    CBertRegElem(std::initializer_list<CBertRegParam> entries) : entries_(entries) {}

    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }
    std::size_t size() const { return entries_.size(); }
    void resize(std::size_t count, const CBertRegParam& fill = {}) { entries_.resize(count, fill); }
    CBertRegParam& operator[](std::size_t index) { return entries_[index]; }
    const CBertRegParam& operator[](std::size_t index) const { return entries_[index]; }
    /// Beyond the end there is no register.
    CBertRegParam entry(std::size_t index) const { return index < size() ? entries_[index] : CBertRegParam(); }

private:
    std::vector<CBertRegParam> entries_;
};

/// Every entry of the one is compared with every entry of the other.
template <typename Test>
bool anyPair(const CBertRegElem& a, const CBertRegElem& b, Test passes) {
    for (const CBertRegParam& ofA : a)
        for (const CBertRegParam& ofB : b)
            if (passes(ofA, ofB)) return true;
    return false;
}
inline bool operator<(const CBertRegElem& a, const CBertRegElem& b) {
    return anyPair(a, b, [](const auto& x, const auto& y) { return x < y; });
}
inline bool operator>(const CBertRegElem& a, const CBertRegElem& b) { return b < a; }
inline bool operator==(const CBertRegElem& a, const CBertRegElem& b) {
    return a.size() == b.size() && !anyPair(a, b, [](const auto& x, const auto& y) { return x != y; });
}

/// Elements laid out as modules and clients take them: four lists, in which entry k of element i stands at
/// i x registers + k.
struct RegisterLists {
    RegisterLists(const std::vector<CBertRegElem>& elements, int registers) {
        for (const CBertRegElem& element : elements)
            for (int k = 0; k < registers; ++k) {
                CBertRegParam entry = element.entry(k);
                addresses.push_back(entry.address);
                highBits.push_back(entry.highBit);
                lowBits.push_back(entry.lowBit);
                values.push_back(entry.value);
            }
    }

    std::vector<std::int32_t> addresses, highBits, lowBits, values;
};

} // namespace core
