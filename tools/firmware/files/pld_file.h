// Logic data (".pld"), and the three images in which modules keep it. The header holds "REV:" with the revision and
// "PAGE:" with the flash page; behind the first line that begins with "-" stands one value on each line. An image has
// a slot for each cell of the flash.
#pragma once

#include "tools/firmware/files/lines.h"

namespace firmware {

inline constexpr std::size_t kLongestRevision = 256;

/// Empty when the header names none.
std::string readFileRevision(Lines lines);
/// Throws a Refusal when the file names none.
std::uint32_t readFilePage(Lines lines);

struct PldFile {
    explicit PldFile(Lines lines);

    std::uint32_t page;
    std::string revision;
    Words values;
};

/// Without a DSP: the values, zeros, and the revision in the last slots.
inline constexpr std::size_t kDirectImageSlots = 0x8000;
inline constexpr std::size_t kDirectRevisionSlots = 4;
Words directImage(const PldFile& file);

/// 96k family: blocks of a page, each headed by the number of its groups of four values; then the revision.
inline constexpr std::uint32_t kBlockSlots96k = 0x10000;
inline constexpr std::uint32_t kGroupSlots96k = 4; // also those of a block's header
Words image96k(const PldFile& file);

/// 21k family: a title, the revision, the number of values, the values, and their sum.
Words image21k(const PldFile& file);

} // namespace firmware
