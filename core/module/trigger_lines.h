// What each trigger port of the modules calls the trigger lines. Lines 0 to 7 run along the backplane and reach every
// module; the others reach only some.
#pragma once

#include "core/drivers/instruments.h"

#include <cstdint>
#include <optional>

namespace core {

enum class TrigPort {
    // Inputs, which take the number of a line.
    backplane,
    withBnc,
    dataGenerator,
    // Outputs of the head interface, which take a bit for each line.
    measurement,
    pattern,
    olderPattern,
};

/// Nothing for a line that does not reach the port.
constexpr std::optional<std::uint16_t> trigLineCode(ModuleTrigLineType line, TrigPort port) {
    constexpr std::int32_t kBackplaneLines = 8;
    constexpr std::int32_t no = -1;
    // clang-format off
    constexpr std::int32_t kCodes[][10] = {
        // line 8       9      10      11      12      13      14  15      16  none
        {      no,     no,     no,     no,     no,     no,     no, no,     no, no}, // backplane
        {       8,      8,     no,     no,     no,     no,     no, no,     no, no}, // withBnc
        {      no,     no,     no,     no,     no,      8,      9, 10,     no, no}, // dataGenerator
        {      no,     no,     no,     no,     no, 0x0100, 0x0200, no,     no,  0}, // measurement
        {  0x0400, 0x0800, 0x4000, 0x1000, 0x2000, 0x0100, 0x0200, no, 0x8000,  0}, // pattern
        {  0x0100, 0x0200, 0x4000, 0x1000, 0x2000,     no,     no, no,     no,  0}, // olderPattern
    };
    // clang-format on
    auto number = static_cast<std::int32_t>(line);
    if (number < 0 || line > ModuleTrigLineType::none) return std::nullopt;
    if (number < kBackplaneLines) return port < TrigPort::measurement ? number : 1 << number;
    std::int32_t code = kCodes[static_cast<int>(port)][number - kBackplaneLines];
    if (code == no) return std::nullopt;
    return code;
}

} // namespace core
