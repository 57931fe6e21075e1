#include "core/sequencer/patterns/pattern_text.h"

#include "core/sequencer/context.h"

#include <charconv>
#include <cstring>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

int bitsPerDigit(std::int16_t format) { return format == kHexadecimalText ? 4 : 1; }
std::size_t groupsOf(std::size_t bits, std::size_t size) { return (bits + size - 1) / size; }
unsigned maskOf(std::size_t bit) { return 0x80U >> bit % 8; }

/// Fills bytes bit by bit, and drops what comes after the last.
class BitWriter {
public:
    explicit BitWriter(std::size_t bits) : bits_(bits), bytes_(groupsOf(bits, 8)) {}

    void append(std::uint64_t value, int width) {
        for (; width > 0 && next_ < bits_; ++next_)
            if (value >> --width & 1) bytes_[next_ / 8] = static_cast<char>(bytes_[next_ / 8] | maskOf(next_));
    }
    const std::vector<char>& bytes() const { return bytes_; }

private:
    std::size_t bits_;
    std::size_t next_ = 0;
    std::vector<char> bytes_;
};

} // namespace

void checkTextFormat(std::int16_t format) { kSource.require(format == kHexadecimalText || format == kBinaryText); }

std::vector<char> convModulePatternData(std::int16_t format, std::int32_t bits, const char* text) {
    kSource.require(text != nullptr);
    const int width = bitsPerDigit(format);
    const std::size_t digits = groupsOf(bits, width);
    if (strnlen(text, digits) < digits) kSource.raise(tkr7300_ERROR_INV_DATA_SIZE);

    BitWriter writer(bits);
    for (const char* digit = text; digit != text + digits; ++digit) {
        unsigned value = 0;
        if (std::from_chars(digit, digit + 1, value, 1 << width).ec != std::errc())
            kSource.raise(tkr7300_ERROR_INV_DATA_TYPE);
        writer.append(value, width);
    }
    return writer.bytes();
}

void convSystemPatternData(std::int16_t format, std::int32_t bits, const char* bytes, char* text) {
    if (format != kHexadecimalText && format != kBinaryText) {
        std::copy_n(bytes, groupsOf(bits, 8), text);
        return;
    }
    const int width = bitsPerDigit(format);
    for (std::int32_t first = 0; first < bits; first += width) {
        unsigned value = 0;
        for (std::int32_t bit = first; bit < first + width; ++bit)
            value = value << 1 | (bit < bits && (bytes[bit / 8] & maskOf(bit)) != 0);
        *text++ = "0123456789ABCDEF"[value];
    }
    *text = '\0';
}

std::vector<char> packWords(const std::vector<std::int32_t>& words, int bitsPerWord) {
    BitWriter writer(words.size() * bitsPerWord);
    for (const std::int32_t word : words)
        writer.append(static_cast<std::uint32_t>(word), bitsPerWord);
    return writer.bytes();
}

} // namespace core
