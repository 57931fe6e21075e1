// The error counts that a K7167 keeps: the operation that brings each kind into the processor's memory, and where it
// stands there, one word for each read point or sector. CVmxt7167::fetch() runs every row.
#pragma once

#include <cstdint>

namespace modules::k7167 {

struct CountFetch {
    std::uint32_t operation;
    std::uint32_t errors, notCounted, counted, status; // areas
    std::uint32_t overflow;                            // bits of a status word that say so
    const char* text;
};

// clang-format off
//                                        errors    not counted  counted   status    overflow
inline constexpr CountFetch
    pointErrors  {0, 0x413400, 0x413800, 0x413C00, 0x414800, 0x3, "in fetchQ()"},
    pointBursts  {2, 0x414400, 0x413800, 0x413C00, 0x414800, 0xC, "in fetchBurstQ()"},
    sectorErrors {3, 0x414C00, 0x415000, 0x415400, 0x416000, 0x3, "in fetchSectQ()"},
    sectorBursts {5, 0x415C00, 0x415000, 0x415400, 0x416000, 0xC, "in fetchSectBurstQ()"};

/// Totals of the last read point: three results of the command itself.
struct LastFetch {
    std::uint32_t operation;
    const char* text;
};
inline constexpr LastFetch
    lastErrors {11, "in fetchLastQ()"},
    lastBursts {13, "in fetchLastBurstQ()"};
// clang-format on

} // namespace modules::k7167
