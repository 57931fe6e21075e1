// What the patterns of the data generator and those of the read channel module have in common: how they are owned,
// given up and read back.
#pragma once

#include "core/errors/recovery.h"
#include "core/sequencer/context.h"
#include "core/sequencer/patterns/pattern_text.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

namespace core {

/// Empty in a slot that is not in use, and everywhere while the sequencer is closed.
using OwnedPattern = std::unique_ptr<CTestDataPattern>;

inline CTestDataPattern& existing(const OwnedPattern& pattern, ErrorSource::Line at = ErrorSource::Line::current()) {
    kSequencerSource.require(pattern != nullptr, "", "", at);
    return *pattern;
}

/// The pattern is gone afterwards, also when its module refuses to free it.
inline void discard(OwnedPattern& pattern, FirstError& errors) {
    if (pattern) errors.attempt([&] { pattern->close(); });
    pattern.reset();
}

/// The bits as the module holds them; it has room for `capacity` bytes.
inline void readBack(const CTestDataPattern& pattern, int capacity, std::int16_t format, std::int32_t* bits,
                     char* text) {
    std::vector<char> bytes(capacity);
    std::int32_t count = 0;
    pattern.qryPatData(&count, bytes.data());
    *bits = std::clamp(count, 0, 8 * capacity);
    convSystemPatternData(format, *bits, bytes.data(), text);
}

} // namespace core
