// What all firmware files have in common: text with one item on a line, a hexadecimal value or, behind an underscore,
// the start of a section. A file is read whole, and its image is built and judged, before anything is written.
#pragma once

#include "tools/firmware/console.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace firmware {

using Lines = std::span<const std::string>;
using Words = std::vector<std::uint32_t>;

/// The lines keep their ends. What a line has beyond 199 characters counts as further lines.
std::vector<std::string> readLines(const char* file, const Console& console);

inline bool isSectionLine(std::string_view line) { return line.starts_with('_'); }

/// The number that the leading hexadecimal digits give, 0 for a blank line. Throws a Refusal for any other.
std::uint32_t valueOf(std::string_view line);

/// The characters that stand one in each word, up to a zero or to erased flash.
std::string textOf(std::span<const std::uint32_t> characters);

} // namespace firmware
