// The list of spinstand plug-in drivers in the registry. The core library reads the same values when it
// chooses the route to the spinstand.
#include "vsputil.h"

#include "platform/failure.h"
#include "platform/settings.h"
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

/// `failure` is what a registry error means to the function, and a null among the pointers that it needs.
template <typename Operation, typename... Pointers>
std::int32_t call(platform::Status failure, Operation operation, Pointers... pointers) {
    return platform::Border{.noMemory = kOutOfMemory, .unexpected = failure}.statusOf([&] {
        platform::requirePointers(failure, pointers...);
        return operation();
    });
}

/// A setting that can't be read is no failure: the caller keeps the preset.
template <typename Read, typename Result>
std::int32_t readSetting(Read read, Result* result) {
    return result ? call(0, read) : kDriverNotRead;
}

template <typename Write, typename Value>
std::int32_t writeSetting(Write write, const char* name, Value value) {
    const auto createAndWrite = [&] {
        platform::createRegKey(kVspKey);
        write(kVspKey, name, value);
    };
    return call(kNotWritten, createAndWrite, value);
}

} // namespace

int32_t vsputil_addDriver(const char* name, const char* file) {
    const auto add = [&] {
        platform::createRegKey(kDriversKey);
        if (platform::regValueNames(kDriversKey).size() >= kMostDrivers) throw platform::Failure{kListFull};
        platform::writeRegText(kDriversKey, name, file);
    };
    return call(kNotWritten, add, name, file);
}

int32_t vsputil_deleteDriver(const char* name) {
    return call(
        kDriverNotRead, [&] { platform::deleteRegValue(kDriversKey, name); }, name);
}

int32_t vsputil_spinstandList_Q(char** names, int32_t* count) {
    if (count) *count = 0;
    const auto list = [&] {
        const std::vector<std::string> drivers = platform::regValueNames(kDriversKey);
        if (drivers.size() > kMostDrivers) throw platform::Failure{kTooManyDrivers};
        for (const std::string& driver : drivers)
            platform::copyText(names[(*count)++], kNameSize, driver);
    };
    return call(kDriverNotRead, list, names, count);
}

int32_t vsputil_driver_Q(const char* name, char* file) {
    platform::copyText(file, kTextSize, "");
    const auto read = [&] { platform::copyText(file, kTextSize, platform::readRegText(kDriversKey, name)); };
    return call(kDriverNotRead, read, name, file);
}

int32_t vsputil_currentSpinstand(const char* name) {
    return writeSetting(platform::writeRegText, "CurrentSpinstand", name);
}

int32_t vsputil_currentSpinstand_Q(char* name) {
    platform::copyText(name, kTextSize, "");
    const auto read = [&] { platform::copyText(name, kTextSize, platform::readRegText(kVspKey, "CurrentSpinstand")); };
    return readSetting(read, name);
}

int32_t vsputil_enable(int16_t on) { return vsputil_type(static_cast<uint16_t>(on)); }

int32_t vsputil_enable_Q(int16_t* on) {
    if (on) *on = 0;
    return readSetting([&] { *on = static_cast<int16_t>(platform::readRegLong(kVspKey, "enable")); }, on);
}

int32_t vsputil_type(int32_t type) { return writeSetting(platform::writeRegLong, "enable", type); }

int32_t vsputil_type_Q(int32_t* type) {
    if (type) *type = 0;
    return readSetting([&] { *type = platform::readRegLong(kVspKey, "enable"); }, type);
}

int32_t vsputil_installDriver(const char* name, const char* file) {
    int32_t status = vsputil_addDriver(name, file);
    if (status == 0) status = vsputil_currentSpinstand(name);
    return status == 0 ? vsputil_enable(1) : status;
}

int32_t vsputil_uninstallDriver(const char* name) {
    int32_t status = name ? vsputil_enable(0) : kDriverNotRead;
    if (status == 0) status = vsputil_currentSpinstand("");
    return status == 0 ? vsputil_deleteDriver(name) : status;
}
