// The modules that can be updated, by model code and hardware revision, and the names of their files.
#pragma once

#include "tools/firmware/programmers/programmer.h"

#include <cstdint>

namespace firmware {

struct ModuleRow {
    const char* digits;
    char revision;
    DspType type;
    std::uint16_t modelCode;
    std::int16_t pldCount;
    std::int32_t pldList[2]; // a logic chip goes by the number of its first flash page
    const char* firmwareFile;
    const char* driverLibrary;
};

// clang-format off
inline constexpr ModuleRow UpModuleTable[] = {
    {"7161", 'B', DspType::dsp21k, 648, 2, {15, 16}, "dsp7161b.mod", "vmxt7161_32.dll"},
    {"7162", 'A', DspType::none,   649, 0, {-1},     "",             "tkr7162_32.dll"},
    {"7163", 'C', DspType::dsp21k, 650, 1, {15},     "dsp7163c.mod", "vmxt7163_32.dll"},
    {"7163", 'D', DspType::dsp21k, 650, 1, {15},     "dsp7163d.mod", "vmxt7163_32.dll"},
    {"7164", 'B', DspType::dsp96k, 651, 0, {-1},     "dsp7164b.mod", "tkr7164_32.dll"},
    {"7167", 'A', DspType::dsp96k, 621, 1, {4},      "dsp7167a.mod", "tkr7167_32.dll"},
    {"7167", 'B', DspType::dsp96k, 621, 1, {4},      "dsp7167a.mod", "tkr7167_32.dll"},
    {"7167", 'C', DspType::dsp21k, 621, 1, {11},     "dsp7167c.mod", "vmxt7167_32.dll"},
    {"7166", 'A', DspType::dsp21k, 696, 1, {16},     "dsp7166a.mod", "vmxt7166_32.dll"},
    {"7154", 'A', DspType::none,   697, 1, {0},      "",             "vmxt7154_32.dll"},
};
// clang-format on

/// By DSP type.
inline constexpr const char* UpBootFileTable[] = {"", "boot56k.mod", "boot96k.mod", "boot21k.mod"};

} // namespace firmware
