#include "core/drivers/loader.h"

#include "core/drivers/driver_binding.h"
#include "core/drivers/identification.h"
#include "core/drivers/visa_session.h"
#include "platform/text.h"
#include "tkr7300_status.h"

#include <cstring>
#include <span>

namespace core {

namespace {

/// The status of the last name that failed; 0 when all are known and no two are of one kind.
std::int32_t identifyAll(ViSession manager, const char* const* names, std::span<RsrcType> records) {
    std::int32_t result = 0;
    for (std::size_t i = 0; i < records.size(); ++i) {
        RsrcType& record = records[i];
        platform::copyText(record.rsrcName, names[i]);
        bool isWhole = std::strlen(names[i]) < sizeof record.rsrcName;
        record.status = isWhole ? identifyRsrc(manager, record) : VI_ERROR_INV_RSRC_NAME;
        if (record.status != 0) {
            result = record.status;
            continue;
        }
        for (RsrcType& earlier : records.first(i))
            if (earlier.moduleType == record.moduleType) earlier.status = record.status = result = tkr7300_ERROR_OPEN;
    }
    return result;
}

std::int32_t loadLibrary(RsrcType& record) {
    if (!record.dllName) return 0;
    try {
        // The setting that names a plug-in may say where it lies.
        record.hModule = record.ssDriverType == SsDriverType::plugIn
                             ? platform::Library::loadFromSetting(*record.dllName)
                             : platform::Library::load(*record.dllName);
    } catch (const platform::LibraryError&) {
        return tkr7300_ERROR_FUNCTION_NOT_LOADED;
    }
    return getModuleFunction(record);
}

std::int32_t loadAllLibrary(RsrcTable& records) {
    for (RsrcType& record : records) {
        std::int32_t status = loadLibrary(record);
        if (status == 0) continue;
        record.status = status;
        freeAllLibrary(records);
        return status;
    }
    return 0;
}

} // namespace

std::int32_t loadRsrc(std::int16_t count, const char* const* names, std::int32_t* statuses, RsrcTable& records,
                      ViSession* manager) {
    *manager = VI_NULL;
    freeAllLibrary(records);
    records = {};
    if (count < 0 || static_cast<std::size_t>(count) > records.size()) return tkr7300_ERROR_INV_PARAMETER;

    VisaSession opened;
    ViStatus status = viOpenDefaultRM(opened.out());
    if (status < VI_SUCCESS) return status;

    std::span named(records.data(), static_cast<std::size_t>(count));
    std::int32_t result = identifyAll(opened.id(), names, named);
    if (result == 0) result = loadAllLibrary(records);
    for (std::size_t i = 0; i < named.size(); ++i)
        statuses[i] = named[i].status;

    if (result == 0) *manager = opened.release();
    return result;
}

std::int32_t freeAllLibrary(RsrcTable& records) {
    for (RsrcType& record : records)
        releaseModuleFunction(record);
    return 0;
}

} // namespace core
