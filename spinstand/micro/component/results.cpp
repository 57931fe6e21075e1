#include "spinstand/micro/component/results.h"

#include "platform/code_table.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace spinstand::micro {

namespace {

constexpr char kPrefix[] = "K7849A: ";
constexpr std::uint32_t kFirstHardwareFault = 0x80040500, kLastHardwareFault = 0x80040520;
constexpr std::uint32_t kUnknownStatus = 0x80040580; // plus the status

struct DeviceStatus {
    Status status;
    std::uint32_t result;
    bool isInterlock;
    const char* text;
};

// clang-format off
constexpr DeviceStatus kDeviceStatuses[] = {
    {0x00, 0x00000000, false, ""},
    {0x50, 0x80040480, false, "Load to prohibited area"},
    {0x21, 0x80040481, false, "Spindle up/down timeout"},
    {0x15, 0x80040482, false, "Outer cover timeout"},
    {0x33, 0x80040483, true,  "Spindle not set"},
    {0x34, 0x80040484, true,  "Spindle driver pll unlock"},
    {0x32, 0x80040485, false, "PCBd Overheat"},
    {0x22, 0x80040486, false, "Spindle cable not connected"},
    {0x52, 0x80040487, false, "Argument is invalid"},
    {0x13, 0x80040500, true,  "Lock down sensor failed"},
    {0x10, 0x80040501, true,  "Home sensor timeout"},
    {0x11, 0x80040502, true,  "OUTER"},
    {0x12, 0x80040503, true,  "Inner sensor timeout"},
    {0x01, 0x80040504, true,  "USB Command failed"},
    {0x16, 0x80040505, true,  "Sensor timeout"},
    {0x14, 0x80040506, true,  "Stopper sensor timeout"},
    {0x20, 0x80040507, true,  "Spindle lock timeout"},
    {0x36, 0x80040508, true,  "Checksum error"},
    {0x37, 0x80040509, true,  "EEPROM not configured"},
    {0x30, 0x8004050A, true,  "Emergency switch on"},
    {0x31, 0x8004050B, true,  "Power failure"},
    {0x35, 0x8004050C, true,  "Vacuum lost"},
    {0x39, 0x8004050D, true,  "Spindle driver power mismatch"},
    {0x3A, 0x8004050E, true,  "Spindle driver up/down mismatch"},
    {0x3B, 0x8004050F, true,  "Spindle driver media size mismatch"},
    {0x51, 0x80040510, true,  "Wrong measurement position settings"},
    {0x38, 0x80040520, false, "Communication failure"},
};

constexpr platform::StatusText kOtherTexts[] = {
    {0x80004005, "Failure"},
    {0x80070057, "Argument is invalid"},
    {0x80004001, "Method is not supported"},
    {0x8007000E, "Insufficient memory"},
    {0x80004003, "NULL pointer argument"},
    {0x8000FFFF, "Unexpected error"},
    {0x00000001, "Success"},
    {0x80040401, "Resource Not Found"},
    {0x80040405, "Wrong spinstand state"},
    {0x80040403, "Spinstand not opened"},
    {0x80040404, "Spinstand not initialized"},
    {0x80048401, "Argument is ignored"},
};
// clang-format on

template <typename Value>
const DeviceStatus* rowWith(Value DeviceStatus::*column, Value value) {
    const auto row = std::ranges::find(kDeviceStatuses, value, column);
    return row == std::end(kDeviceStatuses) ? nullptr : row;
}

} // namespace

HRESULT MapDeviceStatus(Status status) {
    if (failed(status)) return status;
    const DeviceStatus* row = rowWith(&DeviceStatus::status, status);
    return platform::status(row ? row->result : kUnknownStatus + (status & 0x7FFF));
}

std::string ErrorText(HRESULT result) {
    const DeviceStatus* row = rowWith(&DeviceStatus::result, static_cast<std::uint32_t>(result));
    return std::string(kPrefix) + (row ? row->text : platform::lookUp(kOtherTexts, result).value_or(""));
}

bool isHardwareFault(HRESULT result) {
    return platform::status(kFirstHardwareFault) <= result && result <= platform::status(kLastHardwareFault);
}

bool isInterlock(Status status) {
    const DeviceStatus* row = rowWith(&DeviceStatus::status, status);
    return row && row->isInterlock;
}

HRESULT resultOfCaught() { return MapDeviceStatus(platform::Border{E_FAIL, E_FAIL}.statusOfCaught()); }

std::int32_t wholeNumber(double value) {
    using Limits = std::numeric_limits<std::int32_t>;
    return std::isnan(value) ? 0 : static_cast<std::int32_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

} // namespace spinstand::micro
