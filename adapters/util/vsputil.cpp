// The list of spinstand plug-in drivers in the registry. The core library reads the same values when it
// chooses the route to the spinstand.
#include "vsputil.h"

#include "platform/settings.h"
#include "platform/status.h"
#include "platform/text.h"

namespace {

using platform::status;

constexpr platform::Status kDriverNotRead = status(0xBFFC0DC1);
constexpr platform::Status kTooManyDrivers = status(0xBFFC0DC2);
constexpr platform::Status kNotWritten = status(0xBFFC0DC3);
constexpr platform::Status kListFull = status(0xBFFC0DC4);
constexpr platform::Status kOutOfMemory = status(0xBFFC0D62);

constexpr std::size_t kMostDrivers = 50;
constexpr std::size_t kNameSize = 256;
constexpr std::size_t kTextSize = 1024;

const std::string kVspKey = std::string(platform::kProductKey) + "vsp";
const std::string kDriversKey = kVspKey + "\\Drivers";

/// `failure` is what a registry error means here.
template <typename Operation>
std::int32_t call(platform::Status failure, Operation operation) noexcept {
    try {
        return operation();
    } catch (const std::bad_alloc&) {
        return kOutOfMemory;
    } catch (...) {
        return failure;
    }
}

template <typename Write>
std::int32_t writeSetting(Write write) {
    return call(kNotWritten, [&] {
        platform::createRegKey(kVspKey);
        write();
        return 0;
    });
}

} // namespace

int32_t vsputil_addDriver(const char* name, const char* file) {
    return call(kNotWritten, [&] {
        platform::createRegKey(kDriversKey);
        if (platform::regValueNames(kDriversKey).size() >= kMostDrivers) return kListFull;
        platform::writeRegText(kDriversKey, name, file);
        return 0;
    });
}

int32_t vsputil_deleteDriver(const char* name) {
    return call(kDriverNotRead, [&] {
        platform::deleteRegValue(kDriversKey, name);
        return 0;
    });
}

int32_t vsputil_spinstandList_Q(char** names, int32_t* count) {
    *count = 0;
    return call(kDriverNotRead, [&] {
        std::vector<std::string> drivers = platform::regValueNames(kDriversKey);
        if (drivers.size() > kMostDrivers) return kTooManyDrivers;
        for (const std::string& driver : drivers)
            platform::copyText(names[(*count)++], kNameSize, driver);
        return 0;
    });
}

int32_t vsputil_driver_Q(const char* name, char* file) {
    platform::copyText(file, kTextSize, "");
    return call(kDriverNotRead, [&] {
        platform::copyText(file, kTextSize, platform::readRegText(kDriversKey, name));
        return 0;
    });
}

int32_t vsputil_currentSpinstand(const char* name) {
    return writeSetting([&] { platform::writeRegText(kVspKey, "CurrentSpinstand", name); });
}

int32_t vsputil_currentSpinstand_Q(char* name) {
    platform::copyText(name, kTextSize, "");
    return call(0, [&] {
        platform::copyText(name, kTextSize, platform::readRegText(kVspKey, "CurrentSpinstand"));
        return 0;
    });
}

int32_t vsputil_enable(int16_t on) { return vsputil_type(static_cast<uint16_t>(on)); }

int32_t vsputil_enable_Q(int16_t* on) {
    int32_t type = 0;
    int32_t status = vsputil_type_Q(&type);
    *on = static_cast<int16_t>(type);
    return status;
}

int32_t vsputil_type(int32_t type) {
    return writeSetting([&] { platform::writeRegLong(kVspKey, "enable", type); });
}

int32_t vsputil_type_Q(int32_t* type) {
    *type = 0;
    return call(0, [&] {
        *type = platform::readRegLong(kVspKey, "enable");
        return 0;
    });
}

int32_t vsputil_installDriver(const char* name, const char* file) {
    int32_t status = vsputil_addDriver(name, file);
    if (status == 0) status = vsputil_currentSpinstand(name);
    return status == 0 ? vsputil_enable(1) : status;
}

int32_t vsputil_uninstallDriver(const char* name) {
    int32_t status = vsputil_enable(0);
    if (status == 0) status = vsputil_currentSpinstand("");
    return status == 0 ? vsputil_deleteDriver(name) : status;
}
