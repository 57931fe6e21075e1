// The record of one instrument of a test system: what the resource list named, what was found there and which
// driver serves it. The loader fills it, the module class of the instrument opens and closes its session in it.
#pragma once

#include "core/drivers/instruments.h"
#include "platform/library.h"
#include "platform/visa/visa.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace core {

struct RsrcType {
    std::int32_t status = VI_ERROR_RSRC_NFOUND; // of the last step: identification, loading, or the module's own
    std::optional<std::string> dllName;         // none: the instrument needs no library
    char rsrcName[256] = "";
    std::shared_ptr<platform::Library> hModule;
    std::uint32_t session = 0; // of the driver
    InstrType moduleType = InstrType::none;
    SsDriverType ssDriverType = SsDriverType::none;
    char progId[256] = "";       // of a COM spinstand driver
    char revision = kNoRevision; // 'A' + variant of a VXI module, 'S' plug-in spinstand, 'T' COM spinstand
    std::int16_t selfTestResult = 0;
    char selfTestMessage[1024] = "";
    char model[1024] = "";
    char hardwareRevision[1024] = "";
    char instrRevision[1024] = ""; // of the instrument's firmware
    char serialNumber[1024] = "";

    static constexpr char kNoRevision = '\xFF';
};

/// One record for each place in the resource list.
using RsrcTable = std::array<RsrcType, 10>;

} // namespace core
