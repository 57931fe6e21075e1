#include "tools/k7849setup/device_store.h"

#include "platform/text.h"
#include "tools/k7849setup/statuses.h"

#include <algorithm>
#include <charconv>
#include <optional>

namespace k7849setup {

namespace registry = platform::registry;
using platform::Failure;

namespace {

constexpr char kDevicesKey[] = "SOFTWARE\\Corvane\\Devices\\";
constexpr char kDriversKey[] = "SOFTWARE\\Corvane\\Drivers\\";
constexpr char kStoredName[] = "oem0.inf"; // the suite has one INF file

void check(registry::Result result) {
    if (result != registry::kSuccess) throw Failure{result};
}

std::optional<std::string> readText(const std::string& key, const char* name) {
    registry::Value value;
    const registry::Result result = registry::query(key, name, value);
    if (result == registry::kNotFound) return std::nullopt;
    check(result);
    return std::string(value.data.begin(), std::ranges::find(value.data, 0));
}

void writeText(const std::string& key, const char* name, const std::string& text) {
    check(registry::set(key, {name, registry::kText, {text.c_str(), text.c_str() + text.size() + 1}}));
}

} // namespace

std::uint32_t Device::configFlags() const {
    const std::optional<std::string> text = readText(key, "ConfigFlags");
    if (!text) throw Failure{registry::kNotFound};
    std::uint32_t flags = 0;
    if (std::from_chars(text->data(), text->data() + text->size(), flags).ec != std::errc())
        throw Failure{registry::kInvalidData};
    return flags;
}

void Device::setConfigFlags(std::uint32_t flags) const { writeText(key, "ConfigFlags", std::to_string(flags)); }

void Device::remove() const { check(registry::deleteKey(key)); }

std::vector<Device> findDevices(const std::string& enumerator, const std::string& id) {
    std::vector<Device> devices;
    for (std::uint32_t index = 0;; ++index) {
        std::string name;
        const registry::Result result = registry::keyAt(kDevicesKey + enumerator, index, name);
        if (result == registry::kNoMoreItems || result == registry::kNotFound) return devices;
        check(result);
        const std::string key = kDevicesKey + enumerator + '\\' + name;
        const std::string hardwareId = readText(key, "HardwareID").value_or("");
        if (hardwareId.starts_with(id)) devices.push_back({key, hardwareId, readText(key, "Attached") == "1"});
    }
}

void installDriver(const std::vector<Device>& devices, const std::string& id, const InfFile& inf, bool isForced) {
    if (std::ranges::none_of(devices, &Device::isAttached)) throw Failure{kNoSuchDevice};
    const auto offered = inf.drivers.find(platform::lowerCase(id));
    if (offered == inf.drivers.end()) throw Failure{kNoDriverForDevice};
    const std::string driver = offered->second + ' ' + inf.version;
    for (const Device& device : devices) {
        if (!device.isAttached || (!isForced && readText(device.key, "Driver") == driver)) continue;
        writeText(device.key, "Driver", driver);
        device.setConfigFlags(readText(device.key, "ConfigFlags") ? device.configFlags() & ~Device::kReinstall : 0);
    }
}

StoredInf storeInf(const InfFile& inf, const std::string& sourceLocation, CopyStyle style) {
    const std::string key = std::string(kDriversKey) + kStoredName;
    const std::optional<std::string> version = readText(key, "Version");
    if (style == CopyStyle::replaceOnly && !version) throw Failure{kFileNotFound};
    if (style == CopyStyle::addOrReplace && version == inf.version) return {kStoredName, true};
    registry::Disposition disposition{};
    check(registry::create(key, disposition));
    writeText(key, "Source", sourceLocation);
    writeText(key, "Version", inf.version); // last: it says that the entry is whole
    return {kStoredName, false};
}

} // namespace k7849setup
