#include "core/drivers/identification.h"

#include "core/drivers/visa_session.h"
#include "platform/settings.h"
#include "platform/text.h"
#include "platform/visa/maker.h"

#include <string>
#include <string_view>

namespace core {

using platform::copyText;

namespace {

constexpr int kAnyVariant = -1;

struct VxiModuleRow {
    std::uint16_t modelCode;
    int variant;
    const char* model;
    const char* dllName;
    InstrType moduleType;
};

constexpr VxiModuleRow vxiModuleTable[] = {
    {0x288, 1, "K7161", "vmxt7161_32.dll", InstrType::headInterface},
    {0x289, kAnyVariant, "K7162", "tkr7162_32.dll", InstrType::filterMatrix},
    {0x28A, 2, "K7163", "vmxt7163_32.dll", InstrType::dataGenerator},
    {0x28A, 3, "K7163", "vmxt7163_32.dll", InstrType::dataGenerator},
    {0x28B, 1, "K7164", "tkr7164_32.dll", InstrType::parametric},
    {0x26D, 0, "K7167", "tkr7167_32.dll", InstrType::readChannel},
    {0x26D, 1, "K7167", "tkr7167_32.dll", InstrType::readChannel},
    {0x26D, 2, "K7167", "vmxt7167_32.dll", InstrType::readChannel},
    {0x2B8, kAnyVariant, "K7166", "tkr7300sa_32.dll", InstrType::spectrumAnalyser},
    {0x2B9, kAnyVariant, "K7154", "vmxt7154_32.dll", InstrType::dualCounter},
};

/// The model field of an identification reply begins with `model`; instruments of every maker are taken.
struct GpibInstrRow {
    std::string_view model;
    const char* dllName;
    InstrType moduleType;
};

constexpr GpibInstrRow gpibInstrTable[] = {
    {"611", "tkr7300dso_32.dll", InstrType::oscilloscope},
    {"613", "tkr7300dso_32.dll", InstrType::oscilloscope},
    {"7720A", "tkr7300sa_32.dll", InstrType::spectrumAnalyser},
    {"7721", "vmx7721_32.dll", InstrType::optSpectrumAnalyser},
};

std::int32_t identifyVxiRsrc(ViSession manager, RsrcType& record) {
    constexpr ViBusAddress kVariantRegister = 0x0E;
    std::uint16_t maker = 0, modelCode = 0, variantRegister = 0;
    VisaSession session;
    ViStatus status = viOpen(manager, record.rsrcName, VI_NULL, VI_NULL, session.out());
    if (status >= VI_SUCCESS) status = viGetAttribute(session.id(), VI_ATTR_MANF_ID, &maker);
    if (status >= VI_SUCCESS) status = viGetAttribute(session.id(), VI_ATTR_MODEL_CODE, &modelCode);
    if (status >= VI_SUCCESS) status = viIn16(session.id(), VI_A16_SPACE, kVariantRegister, &variantRegister);
    if (status < VI_SUCCESS) return status;

    int variant = variantRegister >> 8 & 0x0F;
    for (const VxiModuleRow& row : vxiModuleTable) {
        if (maker != platform::visa::kMakerId || modelCode != row.modelCode) continue;
        if (row.variant != kAnyVariant && row.variant != variant) continue;
        record.dllName = row.dllName;
        record.moduleType = row.moduleType;
        record.revision = static_cast<char>('A' + variant);
        copyText(record.model, row.model);
        return 0;
    }
    return VI_ERROR_INV_RSRC_NAME;
}

/// "maker,model,serial number,firmware revision"
std::int32_t identifyGpibRsrc(ViSession manager, RsrcType& record) {
    char buffer[4096] = "";
    VisaSession session;
    ViStatus status = viOpen(manager, record.rsrcName, VI_NULL, VI_NULL, session.out());
    if (status >= VI_SUCCESS) status = viClear(session.id());
    if (status >= VI_SUCCESS) status = viQueryf(session.id(), "*IDN?\n", "%t", buffer);
    if (status < VI_SUCCESS) return status;

    std::string_view reply = buffer;
    if (reply.ends_with('\n') || reply.ends_with('\r')) reply.remove_suffix(1);
    std::size_t first = reply.find(',');
    if (first == reply.npos) return VI_ERROR_INV_RSRC_NAME;
    reply.remove_prefix(first + 1);
    for (const GpibInstrRow& row : gpibInstrTable) {
        if (!reply.starts_with(row.model)) continue;
        record.dllName = row.dllName;
        record.moduleType = row.moduleType;
        std::size_t second = reply.find(',');
        if (second == reply.npos) return 0;
        copyText(record.model, reply.substr(0, second));
        std::size_t third = reply.find(',', second + 1);
        if (third == reply.npos) return 0;
        copyText(record.serialNumber, reply.substr(second + 1, third - second - 1));
        copyText(record.instrRevision, reply.substr(third + 1));
        return 0;
    }
    return VI_ERROR_INV_RSRC_NAME;
}

std::string vspKey() { return std::string(platform::kProductKey) + "vsp"; }

/// Empty when it is missing or longer than any name may be.
std::string shortSetting(const std::string& path, const std::string& name) {
    try {
        std::string text = platform::readRegText(path, name.c_str());
        return text.size() < 256 ? text : "";
    } catch (const platform::CErr&) {
        return "";
    }
}

std::string getCurrentSpinstand() { return shortSetting(vspKey(), "CurrentSpinstand"); }

/// The library of a plug-in, or the ProgID of a COM driver.
std::string getSpinstandDriver(const std::string& spinstand) { return shortSetting(vspKey() + "\\Drivers", spinstand); }

std::uint16_t getVspEnable() {
    try {
        return static_cast<std::uint16_t>(platform::readRegLong(vspKey(), "enable"));
    } catch (const platform::CErr&) {
        return 0;
    }
}

std::int32_t identifySsAdapterRsrc(RsrcType& record) {
    record.moduleType = InstrType::spinstand;
    record.ssDriverType = SsDriverType::adapter;
    record.dllName = "tkr7300ss_32.dll";
    return 0;
}

std::int32_t identifyVspDllRsrc(RsrcType& record) {
    std::string spinstand = getCurrentSpinstand();
    if (spinstand.empty()) return VI_ERROR_INV_RSRC_NAME;
    record.moduleType = InstrType::spinstand;
    record.ssDriverType = SsDriverType::plugIn;
    record.revision = 'S';
    record.dllName = getSpinstandDriver(spinstand); // without a name, loading fails
    return 0;
}

/// The name between the first colons of "VSP::name::INSTR"; empty for "VSP0" or a serial line.
std::string spinstandIn(std::string_view resource) {
    resource = resource.substr(0, resource.find("::INSTR"));
    std::size_t colon = resource.find(':');
    std::size_t begin = colon == resource.npos ? colon : resource.find_first_not_of(':', colon);
    if (begin == resource.npos) return "";
    return std::string(resource.substr(begin, resource.find(':', begin) - begin));
}

std::int32_t identifyVspComRsrc(RsrcType& record) {
    std::string spinstand = spinstandIn(record.rsrcName);
    if (spinstand.empty()) spinstand = getCurrentSpinstand();
    std::string progId = spinstand.empty() ? "" : getSpinstandDriver(spinstand);
    if (progId.empty()) return VI_ERROR_INV_RSRC_NAME;
    record.moduleType = InstrType::spinstand;
    record.ssDriverType = SsDriverType::com;
    record.revision = 'T';
    copyText(record.progId, progId);
    return 0;
}

std::int32_t identifySsRsrc(RsrcType& record) {
    switch (getVspEnable()) {
    case 1:
        return identifyVspDllRsrc(record);
    case 2:
        return identifyVspComRsrc(record);
    default:
        return identifySsAdapterRsrc(record);
    }
}

std::int32_t identifySaAdapterRsrc(RsrcType& record) {
    record.moduleType = InstrType::spectrumAnalyser;
    record.dllName = "tkr7300sa_32.dll";
    return 0;
}

} // namespace

std::int32_t identifyRsrc(ViSession manager, RsrcType& record) {
    std::string_view name = record.rsrcName;
    if (name.find(',') != name.npos) return identifySaAdapterRsrc(record);
    if (name == "VSP") return identifySsRsrc(record);
    if (name.starts_with("VSP")) return identifyVspComRsrc(record);
    if (name.starts_with("ASRL")) return identifySsRsrc(record);
    if (name.starts_with("GPIB")) return identifyGpibRsrc(manager, record);
    if (name.starts_with("VXI")) return identifyVxiRsrc(manager, record);
    return VI_ERROR_INV_RSRC_NAME;
}

} // namespace core
