// Text helpers for the borders of the system: fixed character buffers of C callers, and names that
// compare without regard to case.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <string>
#include <string_view>

namespace platform {

/// Copies `text` into a caller's buffer of `size` characters, cuts it to fit and terminates it.
/// A null buffer or a size of 0 takes nothing.
inline void copyText(char* buffer, std::size_t size, std::string_view text) {
    if (!buffer || size == 0) return;
    std::size_t length = std::min(text.size(), size - 1);
    std::memcpy(buffer, text.data(), length);
    buffer[length] = '\0';
}

template <std::size_t N>
void copyText(char (&buffer)[N], std::string_view text) {
    copyText(buffer, N, text);
}

/// ASCII only and the same in every locale.
constexpr char lowerCase(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

inline std::string lowerCase(std::string_view text) {
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), [](char c) { return lowerCase(c); });
    return lower;
}

inline bool equalNoCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return lowerCase(x) == lowerCase(y); });
}

} // namespace platform
