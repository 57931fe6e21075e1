#include "platform/settings.h"

#include "platform/registry.h"
#include "platform/text.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace platform {

namespace {

constexpr char kSourceFile[] = "..\\tkr715x\\cwin32.cpp";

// The lines that an error names, one for each registry operation.
enum Line : std::int32_t {
    kOpenLine = 72,
    kCreateLine = 85,
    kDeleteKeyLine = 98,
    kQueryLine = 112,
    kSetLine = 127,
    kDeleteValueLine = 145,
    kEnumLine = 160,
};

constexpr std::uint32_t kLongestValue = 1024;

/// Fills a caller's buffer with a value.
std::int32_t deliver(const registry::Value& value, std::uint32_t* type, std::uint8_t* data, std::uint32_t* size) {
    std::uint32_t room = *size;
    *size = static_cast<std::uint32_t>(value.data.size());
    if (type) *type = value.type;
    if (value.data.size() > room) return registry::kMoreData;
    std::copy(value.data.begin(), value.data.end(), data);
    if (value.type == registry::kText && room > 0 && (*size == 0 || data[*size - 1] != 0))
        data[std::min(*size, room - 1)] = 0;
    return registry::kSuccess;
}

bool belongsToProduct(std::string_view path) {
    std::string_view product(kProductKey, sizeof kProductKey - 2); // without the closing separator
    return equalNoCase(path.substr(0, product.size()), product) &&
           (path.size() == product.size() || path[product.size()] == '\\');
}

/// The first `size` bytes of a value, or all of it when `size` is 0.
std::vector<std::uint8_t> readValue(std::string_view path, const char* name, std::size_t size) {
    CWin32Reg key;
    try {
        key.RegOpenKeyExA(RegRoot::localMachine, std::string(path).c_str(), RegAccess::queryValue);
    } catch (const CErr& error) {
        if (error.code != registry::kNotFound || !belongsToProduct(path)) throw;
        key.RegOpenKeyExA(RegRoot::localMachine, kVersionKey, RegAccess::queryValue);
    }
    std::vector<std::uint8_t> data(kLongestValue);
    std::uint32_t length = kLongestValue;
    key.RegQueryValueExA(name, nullptr, data.data(), &length);
    if (length < size) throw CErr(registry::kInvalidData, "", kSourceFile, kQueryLine);
    data.resize(size ? size : length);
    return data;
}

void writeValue(std::string_view path, const char* name, registry::Type type, std::span<const std::uint8_t> data) {
    CWin32Reg key;
    key.RegOpenKeyExA(RegRoot::localMachine, std::string(path).c_str(), RegAccess::setValue);
    key.RegSetValueExA(name, type, data.data(), static_cast<std::uint32_t>(data.size()));
}

} // namespace

CErr::CErr(std::int32_t code, const char* text, const char* file, std::int32_t line) : code(code), line(line) {
    copyText(this->text, text);
    copyText(this->file, file);
}

void CWin32Reg::check(std::int32_t result, std::int32_t line) {
    if (result == registry::kSuccess) return;
    RegCloseKey();
    throw CErr(result, "", kSourceFile, line);
}

void CWin32Reg::RegOpenKeyExA(RegRoot, const char* subKey, RegAccess) {
    check(registry::open(subKey), kOpenLine);
    path_ = subKey;
    isOpen_ = true;
}

void CWin32Reg::RegCloseKey() {
    isOpen_ = false;
    path_.clear();
}

void CWin32Reg::RegQueryValueExA(const char* name, std::uint32_t* type, std::uint8_t* data, std::uint32_t* size) {
    registry::Value value;
    std::int32_t result = isOpen_ ? registry::query(path_, name, value) : registry::kInvalidHandle;
    check(result == registry::kSuccess ? deliver(value, type, data, size) : result, kQueryLine);
}

void CWin32Reg::RegEnumValueA(std::uint32_t index, std::uint32_t* type, char name[256], std::uint8_t* data,
                              std::uint32_t* size) {
    registry::Value value;
    std::int32_t result = isOpen_ ? registry::valueAt(path_, index, value) : registry::kInvalidHandle;
    check(result == registry::kSuccess ? deliver(value, type, data, size) : result, kEnumLine);
    copyText(name, 256, value.name);
}

void CWin32Reg::RegCreateKeyExA(const char* subKey, RegDisposition* disposition) {
    registry::Disposition found{};
    check(isOpen_ ? registry::create(below(subKey), found) : registry::kInvalidHandle, kCreateLine);
    *disposition = static_cast<RegDisposition>(found);
}

void CWin32Reg::RegDeleteKeyA(const char* subKey) {
    check(isOpen_ ? registry::deleteKey(below(subKey)) : registry::kInvalidHandle, kDeleteKeyLine);
}

void CWin32Reg::RegSetValueExA(const char* name, std::uint32_t type, const std::uint8_t* data, std::uint32_t size) {
    check(isOpen_ ? registry::set(path_, {name, type, {data, data + size}}) : registry::kInvalidHandle, kSetLine);
}

void CWin32Reg::RegDeleteValueA(const char* name) {
    if (isOpen_) check(registry::deleteValue(path_, name), kDeleteValueLine);
}

std::string readRegText(std::string_view path, const char* name) {
    std::vector<std::uint8_t> data = readValue(path, name, 0);
    return {data.begin(), std::find(data.begin(), data.end(), 0)};
}

std::int32_t readRegLong(std::string_view path, const char* name) {
    const std::vector<std::uint8_t> data = readValue(path, name, 4);
    return decodeRegLong(std::span(data).first<4>());
}

double readRegDouble(std::string_view path, const char* name) {
    const std::vector<std::uint8_t> data = readValue(path, name, 8);
    return decodeRegDouble(std::span(data).first<8>());
}

void writeRegText(std::string_view path, const char* name, std::string_view text) {
    std::vector<std::uint8_t> data(text.begin(), text.end());
    data.push_back(0);
    writeValue(path, name, registry::kText, data);
}

void writeRegLong(std::string_view path, const char* name, std::int32_t value) {
    writeValue(path, name, registry::kNumber, encodeRegLong(value));
}

void writeRegDouble(std::string_view path, const char* name, double value) {
    writeValue(path, name, registry::kBinary, encodeRegDouble(value));
}

void deleteRegValue(std::string_view path, const char* name) {
    CWin32Reg key;
    key.RegOpenKeyExA(RegRoot::localMachine, std::string(path).c_str(), RegAccess::allAccess);
    key.RegDeleteValueA(name);
}

std::vector<std::string> regValueNames(std::string_view path) {
    CWin32Reg key;
    key.RegOpenKeyExA(RegRoot::localMachine, std::string(path).c_str(), RegAccess::queryValue);
    std::vector<std::string> names;
    try {
        while (true) {
            char name[256];
            std::uint8_t data[kLongestValue];
            std::uint32_t size = kLongestValue;
            key.RegEnumValueA(static_cast<std::uint32_t>(names.size()), nullptr, name, data, &size);
            names.push_back(name);
        }
    } catch (const CErr& error) {
        if (error.code != registry::kNoMoreItems) throw;
    }
    return names;
}

std::string directorySetting(const char* name, std::string_view standard, std::size_t longest) {
    try {
        if (std::string directory = readRegText(kVersionKey, name); directory.size() <= longest) return directory;
    } catch (const CErr&) {
    }
    return std::string(standard);
}

void createRegKey(std::string_view path) {
    CWin32Reg root;
    RegDisposition disposition{};
    root.RegOpenKeyExA(RegRoot::localMachine, "", RegAccess::allAccess);
    root.RegCreateKeyExA(std::string(path).c_str(), &disposition);
}

void deleteRegKey(std::string_view path) {
    CWin32Reg root;
    root.RegOpenKeyExA(RegRoot::localMachine, "", RegAccess::allAccess);
    root.RegDeleteKeyA(std::string(path).c_str());
}

std::array<std::uint8_t, 4> encodeRegLong(std::int32_t value) {
    auto bits = static_cast<std::uint32_t>(value);
    return {static_cast<std::uint8_t>(bits >> 24), static_cast<std::uint8_t>(bits >> 16),
            static_cast<std::uint8_t>(bits >> 8), static_cast<std::uint8_t>(bits)};
}

std::int32_t decodeRegLong(std::span<const std::uint8_t, 4> bytes) {
    return static_cast<std::int32_t>(std::uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
}

std::array<std::uint8_t, 8> encodeRegDouble(double value) {
    int exponent = 0;
    double count = std::frexp(std::fabs(value), &exponent) * 1e9; // of 1e-9
    if (!(count <= 1e9) || exponent > 127) throw CErr(registry::kInvalidData, "", kSourceFile, kSetLine);
    if (exponent < -128) return {}; // too small to be told from 0
    auto high = static_cast<std::uint32_t>(count);
    auto low = static_cast<std::uint32_t>((count - high) * 1e7); // of 1e-16
    if (value < 0) high |= 0x80000000;
    auto first = encodeRegLong(static_cast<std::int32_t>(high));
    return {first[0],
            first[1],
            first[2],
            first[3],
            static_cast<std::uint8_t>(low >> 16),
            static_cast<std::uint8_t>(low >> 8),
            static_cast<std::uint8_t>(low),
            static_cast<std::uint8_t>(exponent)};
}

double decodeRegDouble(std::span<const std::uint8_t, 8> bytes) {
    auto high = static_cast<std::uint32_t>(decodeRegLong(bytes.first<4>()));
    std::uint32_t low = bytes[4] << 16 | bytes[5] << 8 | bytes[6];
    double size = std::ldexp(((high & 0x7FFFFFFF) + low * 1e-7) * 1e-9, static_cast<std::int8_t>(bytes[7]));
    return high & 0x80000000 ? -size : size;
}

} // namespace platform
