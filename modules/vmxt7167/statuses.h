// What the K7167's processor answers, and the driver's own statuses with their texts.
#pragma once

#include "modules/common/dsp/dsp_core.h"
#include "modules/common/statuses.h"

namespace modules::k7167 {

using platform::status;

inline constexpr platform::Status kInvalidSession = status(0xBFFC0D30);
inline constexpr platform::Status kNoMemory = status(0xBFFC0D31);
inline constexpr platform::Status kDataCorrupt = status(0xBFFC0D40);
inline constexpr platform::Status kOverflow = status(0xBFFC0D41);
inline constexpr platform::Status kDataIncorrect = status(0xBFFC0D42);
inline constexpr platform::Status kTypeMismatch = status(0xBFFC0D44);
inline constexpr platform::Status kIllegalSegment = status(0xBFFC0D45);
inline constexpr platform::Status kRomDamaged = status(0xBFFC0D49);
inline constexpr platform::Status kHardware = status(0xBFFC0D4A);
inline constexpr platform::Status kUnsupported = status(0xBFFC0D4C);
inline constexpr platform::Status kNoDefinition = status(0xBFFC0D4E);
inline constexpr platform::Status kFileLoadFailed = status(0xBFFC0D4F);
inline constexpr platform::Status kTimeOut = status(0xBFFF0015);

inline constexpr platform::CodeStatus kReturnCodeTable[] = {
    {-1, 0xBFFC0D13},  {-2, 0xBFFC0D13},  {-3, 0xBFFC0D32},   {-10, 0xBFFC0D12},  {-11, 0xBFFC0D4B}, {-12, 0xBFFC0D11},
    {-13, 0xBFFC0D11}, {-14, 0xBFFC0D11}, {-15, 0xBFFF0015},  {-20, 0xBFFC0D4B},  {-21, 0xBFFC0D46}, {-27, 0xBFFC0D11},
    {-30, 0xBFFC0D41}, {-31, 0xBFFC0D40}, {-32, 0xBFFC0D42},  {-50, 0xBFFC0D4D},  {-80, 0xBFFC0D43}, {-81, 0xBFFC0D47},
    {-82, 0xBFFC0D48}, {-90, 0xBFFC0D49}, {-100, 0xBFFC0D4A}, {-101, 0xBFFC0D04},
};
inline constexpr ReturnCodes kReturnCodes{kReturnCodeTable, status(0x80000000)};

inline constexpr platform::StatusText kErrorTable[] = {
    {0xBFFC0D30, "vmxt7167_INSTR_ERROR_INV_HANDLE"},
    {0xBFFC0D31, "vmxt7167_INSTR_ERROR_ALLOC"},
    {0xBFFC0D32, "vmxt7167_INSTR_ERROR_TEST_FAIL"},
    {0xBFFC0D40, "vmxt7167_INSTR_ERROR_DATA_CORRUPT"},
    {0xBFFC0D41, "vmxt7167_INSTR_ERROR_OVERFLOW"},
    {0xBFFC0D42, "vmxt7167_INSTR_ERROR_DATA_INCORRECT"},
    {0xBFFC0D43, "vmxt7167_INSTR_ERROR_ALL_SEG_DEFINED"},
    {0xBFFC0D44, "vmxt7167_INSTR_ERROR_DATA_TYPE_MISMATCH"},
    {0xBFFC0D45, "vmxt7167_INSTR_ERROR_ILLEGAL_SEG_HANDLER"},
    {0xBFFC0D46, "vmxt7167_INSTR_ERROR_INV_GATE_TIME"},
    {0xBFFC0D4D, "vmxt7167_INSTR_ERROR_CPLD_CONF_FAILED"},
    {0xBFFC0D47, "vmxt7167_INSTR_ERROR_OUT_OF_PATT_MEM"},
    {0xBFFC0D48, "vmxt7167_INSTR_ERROR_INV_PATT_MEM_DATA"},
    {0xBFFC0D49, "vmxt7167_INSTR_ERROR_MEMORY"},
    {0xBFFC0D4A, "vmxt7167_INSTR_ERROR_HARD"},
    {0xBFFC0D4B, "vmxt7167_INSTR_ERROR_INV_SETUP"},
    {0xBFFC0D4C, "vmxt7167_INSTR_ERROR_NSUP_CONF"},
    {0xBFFC0D4E, "vmxt7167_INSTR_ERROR_NSUP_READ_CHAN_IC"},
    {0xBFFC0D4F, "vmxt7167_INSTR_ERROR_FILE_LOAD_FAILED"},
};

} // namespace modules::k7167
