// The blocks in which a board keeps facts about itself in its ROM, shared with the modules of the simulated rig. A
// block is words of 16 bits: two of checksum, a zero, then its content.
#pragma once

#include <algorithm>
#include <array>
#include <cassert>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

namespace modules {

class RomBlock {
public:
    static constexpr std::size_t kHeaderWords = 3;

    /// An empty one, to be filled.
    RomBlock() = default;
    /// As it was read from a ROM, to be taken apart in the order in which it was filled.
    explicit RomBlock(std::vector<std::uint16_t> words) : words_(std::move(words)) {
        assert(words_.size() >= kHeaderWords);
    }

    const std::vector<std::uint16_t>& words() const { return words_; }
    bool isSound() const { return numberAt(0) == checksum(); }

    /// The high half first.
    void addNumber(std::uint32_t value) {
        words_.insert(words_.end(), {highHalf(value), static_cast<std::uint16_t>(value)});
        seal();
    }
    /// `size` characters, two a word with the first one in the high byte, filled up with zeros.
    void addText(std::string text, std::size_t size) {
        text.resize(size);
        for (std::size_t i = 0; i < size; i += 2)
            words_.push_back(static_cast<std::uint16_t>(std::uint8_t(text[i]) << 8 | std::uint8_t(text[i + 1])));
        seal();
    }

    std::uint32_t takeNumber() { return numberAt(std::exchange(taken_, taken_ + 2)); }
    /// The last of its `size` characters is always its terminator.
    std::string takeText(std::size_t size) {
        std::string text;
        for (std::size_t i = 0; i < size; i += 2, ++taken_)
            text += {static_cast<char>(words_.at(taken_) >> 8), static_cast<char>(words_.at(taken_))};
        return text.substr(0, std::min(text.find('\0'), size - 1));
    }

private:
    static constexpr std::size_t kChecksumWords = 2;

    static std::uint16_t highHalf(std::uint32_t value) { return static_cast<std::uint16_t>(value >> 16); }
    std::uint32_t numberAt(std::size_t word) const {
        return std::uint32_t{words_.at(word)} << 16 | words_.at(word + 1);
    }
    std::uint32_t checksum() const { return std::accumulate(words_.begin() + kChecksumWords, words_.end(), 1u); }
    void seal() {
        words_[0] = highHalf(checksum());
        words_[1] = static_cast<std::uint16_t>(checksum());
    }

    std::vector<std::uint16_t> words_ = {0, 1, 0};
    std::size_t taken_ = kHeaderWords;
};

/// Who a board is: the block at the beginning of its ROM.
struct ProductInfo {
    enum Text { kRevision, kBoardStep, kPartNumber, kSerialNumber, kName, kDescription, kLogicRevision, kTexts };
    static constexpr std::size_t kSizes[kTexts] = {6, 6, 14, 12, 16, 32, 6}; // with the terminator
    static constexpr std::size_t kWords = 49;

    std::array<std::string, kTexts> texts;

    static ProductInfo from(RomBlock block) {
        ProductInfo info;
        for (std::size_t i = 0; i < kTexts; ++i)
            info.texts[i] = block.takeText(kSizes[i]);
        return info;
    }
    RomBlock block() const {
        RomBlock block;
        for (std::size_t i = 0; i < kTexts; ++i)
            block.addText(texts[i], kSizes[i]);
        return block;
    }
};

} // namespace modules
