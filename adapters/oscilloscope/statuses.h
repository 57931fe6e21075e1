// The statuses of the oscilloscope adapter, and how those of the maker's driver become them.
#pragma once

#include "platform/code_table.h"

namespace adapters::dso {

using platform::Status;

inline constexpr Status kInvalidParameter = platform::status(0xBFFC0003);
inline constexpr Status kNoDriver = platform::status(0xBFFC0D01);
inline constexpr Status kSetUpFailed = platform::status(0xBFFC0D02);
inline constexpr Status kInvalidSession = platform::status(0xBFFC0D04);
inline constexpr Status kNoMemory = platform::status(0xBFFC0D08);
inline constexpr Status kUnexpected = platform::status(0xBFFF0000);

inline constexpr platform::CodeStatus dsoStatusMap[] = {
    {0x00000000, 0x00000000}, {0xBFFC0D03, 0xBFFC0D02}, {0xBFFC0D04, 0xBFFC0D03}, {0xBFFC0D05, 0xBFFC0D04},
    {0xBFFC0D06, 0xBFFC0D05}, {0xBFFC0D07, 0xBFFC0D06}, {0xBFFC0D08, 0xBFFC0D07}, {0xBFFF003C, 0xBFFC0D08},
};

constexpr Status mapDsoStatus(Status status) { return platform::lookUp(dsoStatusMap, status).value_or(status); }

} // namespace adapters::dso
