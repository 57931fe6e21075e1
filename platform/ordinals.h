// Some libraries are bound by ordinal: a number in their export list in place of a name. Such a
// library defines its list with K7300_EXPORT_ORDINALS in one source file:
//
//     K7300_EXPORT_ORDINALS({1, "tkr7840_init"}, {2, "tkr7840_close"})
//
// Library::find(ordinal) asks the one function that this makes for the name.
#pragma once

#include <cstdint>

namespace platform {

struct Ordinal {
    std::uint32_t number;
    const char* function;
};

} // namespace platform

#define K7300_EXPORT_ORDINALS(...)                                                                                     \
    extern "C" __attribute__((visibility("default"))) const char* k7300_nameOfOrdinal(std::uint32_t number) {          \
        static constexpr ::platform::Ordinal ordinals[] = {__VA_ARGS__};                                               \
        for (const auto& ordinal : ordinals)                                                                           \
            if (ordinal.number == number) return ordinal.function;                                                     \
        return nullptr;                                                                                                \
    }
