#include "core/spinstand/route.h"

#include "core/errors/error_info.h"
#include "core/spinstand/component/component_drive.h"
#include "core/spinstand/component/component_module.h"
#include "core/spinstand/native_drive.h"
#include "core/spinstand/native_module.h"
#include "platform/code_table.h"

namespace core {

namespace {

constexpr ErrorSource kSource{"..\\CSsProgId"};

constexpr platform::CodeStatus kComponentResults[] = {
    {0, 0},
    {0x80004001, tkr7300_ERROR_NSUP_FUNC},     // not implemented
    {0x80004002, tkr7300_ERROR_NSUP_FUNC},     // no such interface
    {0x80004003, tkr7300_ERROR_INV_PARAMETER}, // null pointer
    {0x8007000E, tkr7300_ERROR_MEM_ALLOC},
    {0x80070057, tkr7300_ERROR_INV_PARAMETER},
    // The spinstand interfaces' own
    {0x80040401, VI_ERROR_RSRC_NFOUND},
    {0x80040402, VI_ERROR_IO},
    {0x80040403, tkr7300_ERROR_NOT_INIT},
    {0x80040404, tkr7300_ERROR_NOT_INIT},
    {0x80040405, tkr7300_ERROR_INV_SETUP},
    {0x80040406, tkr7300_ERROR_HARD_MISS},
    {0x80040407, tkr7300_ERROR_HARD_MISS},
    {0x80040408, tkr7300_ERROR_MEMORY},
    {0x80040409, VI_ERROR_RSRC_NFOUND},
    {0x80040410, VI_ERROR_RSRC_NFOUND},
    {0x80040420, tkr7300_ERROR_HARD},
    {0x80048401, tkr7300_WARNING_INV_PARAMETER},
    // Run-time errors 5, 7, 430 and 445 of automation servers
    {0x800A0005, tkr7300_ERROR_INV_PARAMETER},
    {0x800A0007, tkr7300_ERROR_MEM_ALLOC},
    {0x800A01AE, tkr7300_ERROR_NSUP_FUNC},
    {0x800A01BD, tkr7300_ERROR_NSUP_FUNC},
};

/// For the adapter library, a plug-in library, and no spinstand at all.
class CSsNativeDrvFactory final : public CSsDrvFactory {
public:
    std::unique_ptr<Ik7300Drv> createDrv() const override { return std::make_unique<CTkr7300Drv>(); }
    std::unique_ptr<ISsModule> createSsModule(const CSsProgId&) const override { return std::make_unique<CSsModule>(); }
};

class CSsComDrvFactory final : public CSsDrvFactory {
public:
    std::unique_ptr<Ik7300Drv> createDrv() const override { return std::make_unique<CVspv2Drv>(); }
    std::unique_ptr<ISsModule> createSsModule(const CSsProgId& route) const override {
        return std::make_unique<CVspv2SsModule>(route.qryComProgId());
    }
};

} // namespace

CSsProgId CSsProgId::of(std::span<const RsrcType> records) {
    CSsProgId route;
    for (const RsrcType& record : records)
        if (record.moduleType == InstrType::spinstand) route = {record.ssDriverType, record.progId};
    return route;
}

const CSsDrvFactory& CSsProgId::getFactory() const {
    static const CSsNativeDrvFactory native;
    static const CSsComDrvFactory component;
    if (isProgIdKind()) return component;
    return native;
}

const std::string& CSsProgId::qryComProgId() const {
    if (!isProgIdKind()) kSource.raise(tkr7300_ERROR_INV_REGISTRY_DATA, "Spinstand Driver Type");
    return progId_;
}

std::int32_t CSsProgId::convHresult(std::int32_t result) {
    return platform::lookUp(kComponentResults, result).value_or(tkr7300_ERROR_SPINSTAND_SPECIFIC);
}

void CSsModuleBridge::CreateSsModule(const CSsProgId& route) { impl_ = route.getFactory().createSsModule(route); }

void Ck7300DrvBridge::CreateDrv(const CSsProgId& route) { impl_ = route.getFactory().createDrv(); }

} // namespace core
