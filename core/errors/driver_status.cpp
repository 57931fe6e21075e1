#include "core/errors/driver_status.h"

#include "platform/code_table.h"
#include "tkr7300_status.h"

namespace core {

namespace {

constexpr platform::CodeStatus kCommonStatuses[] = {
    {0xBFFC0D11, tkr7300_ERROR_MEM_ALLOC},
    {0xBFFC0D13, tkr7300_ERROR_INV_PARAMETER},
    {0xBFFC0D23, tkr7300_ERROR_REVISION},
};

} // namespace

std::int32_t convDrvStatus(std::int32_t status, ModuleIndex module) {
    auto code = static_cast<std::uint32_t>(status);
    bool isVisa = (code & 0x7FFF0000) == 0x3FFF0000;
    bool isStandardDriver = (code & 0x7FFC0800) == 0x3FFC0000;
    bool isDriver = (code & 0x3FFC0000) == 0x3FFC0000;
    if (isVisa || isStandardDriver || !isDriver) return status;
    auto marked = platform::status((code & 0x8003FFFF) | 1u << (static_cast<int>(module) + 18));
    return platform::lookUp(kCommonStatuses, status).value_or(marked);
}

} // namespace core
