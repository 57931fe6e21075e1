#include "core/errors/driver_status.h"

#include "platform/status.h"
#include "tkr7300_status.h"

namespace core {

std::int32_t convDrvStatus(std::int32_t status, ModuleIndex module) {
    auto code = static_cast<std::uint32_t>(status);
    bool isVisa = (code & 0x7FFF0000) == 0x3FFF0000;
    bool isStandardDriver = (code & 0x7FFC0800) == 0x3FFC0000;
    bool isDriver = (code & 0x3FFC0000) == 0x3FFC0000;
    if (isVisa || isStandardDriver || !isDriver) return status;
    switch (code) {
    case 0xBFFC0D11:
        return tkr7300_ERROR_MEM_ALLOC;
    case 0xBFFC0D13:
        return tkr7300_ERROR_INV_PARAMETER;
    case 0xBFFC0D23:
        return tkr7300_ERROR_REVISION;
    }
    return platform::status((code & 0x8003FFFF) | 1u << (static_cast<int>(module) + 18));
}

} // namespace core
