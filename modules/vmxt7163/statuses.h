// What the K7163's processor answers, and the driver's own statuses with their texts.
#pragma once

#include "modules/common/dsp/dsp_core.h"
#include "modules/common/statuses.h"

namespace modules::k7163 {

inline constexpr platform::Status kHardwareError = platform::status(0xBFFC0D31);
inline constexpr platform::Status kNoMemory = platform::status(0xBFFC0D33);

inline constexpr platform::CodeStatus kReturnCodeTable[] = {
    {-1, 0xBFFC0D31},  {-2, 0xBFFC0D20},  {-3, 0xBFFC0D11},  {-10, 0xBFFC0D41}, {-11, 0xBFFC0D13},
    {-12, 0xBFFC0D43}, {-13, 0xBFFC0D12}, {-14, 0xBFFC0D45}, {-15, 0xBFFC0D46}, {-20, 0xBFFC0D51},
    {-21, 0xBFFC0D52}, {-22, 0xBFFC0D53}, {-23, 0xBFFC0D54}, {-24, 0xBFFC0D55}, {-25, 0xBFFC0D56},
    {-29, 0xBFFC0D59}, {-30, 0xBFFC0D61}, {-40, 0xBFFC0D91}, {-41, 0xBFFC0D81}, {-50, 0xBFFC0D72},
    {-51, 0xBFFC0D73}, {-52, 0xBFFC0D74}, {-53, 0xBFFC0D75}, {-54, 0xBFFC0D76}, {-100, 0xBFFC0D35},
};
inline constexpr ReturnCodes kReturnCodes{kReturnCodeTable, platform::status(0xBFFC0D39)};

inline constexpr platform::StatusText kErrorTable[] = {
    {0xBFFC0D31, "Hardware error. (fatal error)"},
    {0xBFFC0D33, "Out of memory"},
    {0xBFFC0D35, "Function is not supported"},
    {0xBFFC0D38, "Option is not installed"},
    {0xBFFC0D39, "Error code is not correct"},
    {0xBFFC0D41, "Invalid DSP command (fatal error)"},
    {0xBFFC0D45, "Invalid Data Handle"},
    {0xBFFC0D43, "Invalid Status"},
    {0xBFFC0D46, "Invalid Data Type"},
    {0xBFFC0D51, "Data pattern is full"},
    {0xBFFC0D52, "Segment is full"},
    {0xBFFC0D53, "Sequence is full"},
    {0xBFFC0D54, "Data is not defined"},
    {0xBFFC0D55, "Segment is not defined"},
    {0xBFFC0D56, "Sequence is not created"},
    {0xBFFC0D59, "Out of pattern memory"},
    {0xBFFC0D61, "Sequence has been aborted"},
    {0xBFFC0D71, "Diagnosis failed"},
    {0xBFFC0D72, "Diagnosis failed. (DC bus test)"},
    {0xBFFC0D73, "Diagnosis failed. (FPGA test)"},
    {0xBFFC0D74, "Diagnosis failed. (Write gate test)"},
    {0xBFFC0D75, "Diagnosis failed. (Channel clock test)"},
    {0xBFFC0D76, "Diagnosis failed. (Pattern memory test)"},
    {0xBFFC0D81, "Calibration fail"},
    {0xBFFC0D91, "Calibration data corrupted"},
};

} // namespace modules::k7163
