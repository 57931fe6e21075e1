// The bits of a pattern as clients write them and as the modules take them: eight to a byte, the first bit the most
// significant, and 0 beyond the last.
#pragma once

#include <cstdint>
#include <vector>

namespace core {

/// Fails unless it is a TextFormat.
void checkTextFormat(std::int16_t format);

/// Reads no more of the text than the bits need.
std::vector<char> convModulePatternData(std::int16_t format, std::int32_t bits, const char* text);

/// A format that is no TextFormat gives the bytes themselves, without a terminator.
void convSystemPatternData(std::int16_t format, std::int32_t bits, const char* bytes, char* text);

/// The low `bitsPerWord` bits of each word, in a row.
std::vector<char> packWords(const std::vector<std::int32_t>& words, int bitsPerWord);

} // namespace core
