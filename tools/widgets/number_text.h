// Numbers as operators read and type them. The decimal separator is a period in every locale. Nothing here needs a
// display.
#pragma once

#include <cmath>
#include <concepts>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

namespace widgets {

/// Engineering notation with so many significant digits: (0.5, 4) is "500.0E-3", (15, 4) is "15.00".
std::string formatExp(double x, int digits);

/// The finite number that the whole text is, but for blanks around it.
std::optional<double> numberIn(std::string_view text);

/// The same, rounded with halves to even; nothing when the type can't hold it.
template <std::integral Whole>
std::optional<Whole> wholeNumberIn(std::string_view text) {
    const auto number = numberIn(text);
    if (!number) return std::nullopt;
    const double whole = std::nearbyint(*number);
    if (whole < std::numeric_limits<Whole>::min() || whole > std::numeric_limits<Whole>::max()) return std::nullopt;
    return static_cast<Whole>(whole);
}

} // namespace widgets
