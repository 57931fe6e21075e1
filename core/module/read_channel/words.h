// The driver of revisions A and B has lists of 16-bit words where the core and the newer driver have 32 bits.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace core {

/// The low 16 bits of each value, on the way to the driver.
template <typename Word>
std::vector<Word> narrowed(const std::int32_t* values, int count) {
    std::vector<Word> words(std::max(count, 0));
    std::transform(values, values + words.size(), words.begin(),
                   [](std::int32_t value) { return static_cast<Word>(value); });
    return words;
}

/// Room for what the driver answers.
class Words {
public:
    explicit Words(int count) : words_(std::max(count, 0)) {}
    std::uint16_t* data() { return words_.data(); }
    void widenTo(std::int32_t* values) const { std::ranges::copy(words_, values); }

private:
    std::vector<std::uint16_t> words_;
};

} // namespace core
