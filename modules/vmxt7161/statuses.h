// What the K7161's processor answers, and the driver's own statuses with their texts.
#pragma once

#include "platform/code_table.h"

#include <cstdint>

namespace modules::k7161 {

inline constexpr platform::Status kRefused = platform::status(0xBFFC0D04);
inline constexpr platform::Status kNoMemory = platform::status(0xBFFC0D30);
inline constexpr platform::Status kDataMissing = platform::status(0xBFFC0D31);
inline constexpr platform::Status kInvalidData = platform::status(0xBFFC0D33);
inline constexpr platform::Status kUnsupported = platform::status(0xBFFC0D34);
inline constexpr platform::Status kNoCassette = platform::status(0xBFFC0D35);
inline constexpr platform::Status kNoHeadLoader = platform::status(0xBFFC0D36);
inline constexpr platform::Status kRomDamaged = platform::status(0xBFFC0D38);
inline constexpr platform::Status kSelfTestFailed = platform::status(0xBFFC0D3C);
inline constexpr platform::Status kAmplifierFailed = platform::status(0xBFFC0D3E);

/// A text that names a place, like those of error_sys.h.
inline constexpr char kInvalidDataAt[] = "Invalid Data %s (%i)";

inline constexpr platform::CodeStatus kReturnCodeTable[] = {
    {0, 0x00000000},   {-1, 0xBFFC0D40},  {-2, 0xBFFC0D13},  {-3, 0xBFFC0D13},  {-4, 0xBFFC0D33},
    {-6, 0xBFFC0D38},  {-7, 0xBFFC0D36},  {-8, 0xBFFC0D35},  {-9, 0xBFFC0D37},  {-10, 0xBFFC0D11},
    {-11, 0xBFFF0015}, {-12, 0xBFFC0D3B}, {-13, 0xBFFC0D3D}, {-14, 0xBFFC0D3C}, {-20, 0xBFFC0D12},
    {-21, 0xBFFC0D13}, {-22, 0xBFFC0D11}, {-50, 0xBFFC0D34}, {-53, 0xBFFC0D3F},
};

/// Some commands also have return codes among their results.
constexpr platform::Status dspRetCodeToStatus(std::int16_t code) {
    return platform::lookUp(kReturnCodeTable, code).value_or(kRefused);
}

inline constexpr platform::StatusText kErrorTable[] = {
    {0x3FFC0D30, "This function is not supported."},
    {0xBFFC0D30, "Insufficient system resources to define a sequence/segment."},
    {0xBFFC0D31, "Required data does not defined or invalid."},
    {0xBFFC0D33, "Installed head amplifier is not supported by this driver."},
    {0xBFFC0D34, "Installed head amplifier does not support this functionarity."},
    {0xBFFC0D35, "Head (cassette) is not mounted on a HLM."},
    {0xBFFC0D36, "Head Loader Module is not Connected"},
    {0xBFFC0D37, "DCR data overflow or underflow"},
    {0xBFFC0D38, "Flash ROM access failed."},
    {0xBFFC0D3A, "HLM load/unload failed."},
    {0xBFFC0D3B, "Hardware not detected."},
    {0xBFFC0D3C, "Self test failed."},
    {0xBFFC0D3D, "Hardware error occurred."},
    {0xBFFC0D3E, "Hardware error(headamp) occurred."},
    {0xBFFC0D3F, "Hardware error(headamp limitter worked.) occurred."},
    {0xBFFC0D40, "Hardware error occurred."},
};

} // namespace modules::k7161
