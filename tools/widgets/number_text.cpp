#include "tools/widgets/number_text.h"

#include <algorithm>
#include <charconv>
#include <iterator>

namespace widgets {

namespace {

/// Single precision makes the logarithm of 0.001 exactly -3, so powers of ten fall on their own exponent.
float log10Single(double x) { return x > 0 ? static_cast<float>(std::log10(x)) : 0; }

} // namespace

std::string formatExp(double x, int digits) {
    if (!std::isfinite(x)) return std::to_string(x);
    const int power = static_cast<int>(std::floor(log10Single(std::abs(x))));
    const int remainder = (power % 3 + 3) % 3;
    const int exponent = power - remainder;
    const double mantissa = x == 0 ? 0 : x / std::pow(10.0, exponent);

    char characters[64];
    const int decimals = std::clamp(digits - 1 - remainder, 0, std::numeric_limits<double>::max_digits10);
    std::string text(characters,
                     std::to_chars(characters, std::end(characters), mantissa, std::chars_format::fixed, decimals).ptr);
    if (exponent != 0) text += (exponent > 0 ? "E+" : "E") + std::to_string(exponent);
    return text;
}

std::optional<double> numberIn(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    text = text.substr(0, text.find_last_not_of(" \t") + 1);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    double number = 0;
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    return error == std::errc() && rest == end && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

} // namespace widgets
