// The configuration utility: each function reads or writes settings below the product's registry key.
#include "vmxt7300util.h"

#include "platform/failure.h"
#include "platform/library.h"
#include "platform/paths.h"
#include "platform/settings.h"
#include "platform/text.h"

#include <algorithm>

namespace {

constexpr platform::Status kFailed = platform::status(0x80000000);
constexpr std::size_t kTextSize = 1024;
constexpr std::size_t kFileNameSize = 260;

const std::string kCalibrationKey = std::string(platform::kProductKey) + "Calibration";

constexpr platform::Border kBorder = {.noMemory = kFailed, .unexpected = kFailed};

/// Runs an operation that needs all of these pointers.
template <typename Operation, typename... Pointers>
std::int32_t call(Operation operation, Pointers... pointers) {
    return kBorder.statusOf([&] {
        platform::requirePointers(kFailed, pointers...);
        operation();
    });
}

std::int32_t queryText(const char* path, const char* name, char* text) {
    platform::copyText(text, kTextSize, "");
    return call([&] { platform::copyText(text, kTextSize, platform::readRegText(path, name)); }, path, name, text);
}

/// The answer is 0 after a failure.
template <typename Number>
std::int32_t ask(Number (*read)(std::string_view, const char*), const char* path, const char* name, Number* value) {
    if (value) *value = 0;
    return call([&] { *value = read(path, name); }, path, name, value);
}

template <typename Write, typename Value>
std::int32_t set(Write write, const char* path, const char* name, Value value) {
    const auto createAndWrite = [&] {
        platform::createRegKey(path);
        write(path, name, value);
    };
    return call(createAndWrite, path, name, value);
}

std::vector<std::string> libraries(const std::filesystem::path& directory) {
    return platform::Library::namesIn(directory);
}

std::vector<std::string> lumoFiles(const std::filesystem::path& directory) {
    std::vector<std::string> names;
    std::error_code failure;
    for (const auto& entry : std::filesystem::directory_iterator(directory, failure))
        if (platform::equalNoCase(entry.path().extension().native(), ".lumo")) names.push_back(entry.path().filename());
    std::sort(names.begin(), names.end());
    return names;
}

using Listing = std::vector<std::string> (*)(const std::filesystem::path& directory);

std::vector<std::string> filesIn(const char* directoryValue, Listing list) {
    return list(platform::localPath(platform::readRegText(platform::kVersionKey, directoryValue)));
}

std::int32_t count(const char* directoryValue, Listing list, std::int32_t* count) {
    return call([&] { *count = static_cast<std::int32_t>(filesIn(directoryValue, list).size()); }, count);
}

std::int32_t list(const char* directoryValue, Listing list, char** names) {
    const auto copyNames = [&] {
        std::vector<std::string> files = filesIn(directoryValue, list);
        if (files.empty()) files.emplace_back();
        for (const std::string& file : files)
            platform::copyText(*names++, kFileNameSize, file);
    };
    return call(copyNames, names);
}

} // namespace

int32_t vmxt7300util_getInstallDir(char* directory) {
    return queryText(platform::kVersionKey, "InstallDir", directory);
}
int32_t vmxt7300util_getCassFileDir(char* directory) {
    return queryText(platform::kVersionKey, "CassPluginsDir", directory);
}
int32_t vmxt7300util_getHampFileDir(char* directory) {
    return queryText(platform::kVersionKey, "HampPluginsDir", directory);
}
int32_t vmxt7300util_getHampLumoFileDir(char* directory) {
    return queryText(platform::kVersionKey, "LumoPluginsDir", directory);
}
int32_t vmxt7300util_getCassConfigDir(char* directory) {
    return queryText(platform::kVersionKey, "CassConfigDir", directory);
}
int32_t vmxt7300util_getHampConfigDir(char* directory) {
    return queryText(platform::kVersionKey, "HampConfigDir", directory);
}
int32_t vmxt7300util_getReadChanBdConfigDir(char* directory) {
    return queryText(platform::kVersionKey, "ReadChanBdConfigDir", directory);
}

int32_t vmxt7300util_getCassFileListNum(int32_t* number) { return count("CassPluginsDir", libraries, number); }
int32_t vmxt7300util_getCassFileList(char** names) { return list("CassPluginsDir", libraries, names); }
int32_t vmxt7300util_getHampFileListNum(int32_t* number) { return count("HampPluginsDir", libraries, number); }
int32_t vmxt7300util_getHampFileList(char** names) { return list("HampPluginsDir", libraries, names); }
int32_t vmxt7300util_getHampLumoFileListNum(int32_t* number) { return count("LumoPluginsDir", lumoFiles, number); }
int32_t vmxt7300util_getHampLumoFileList(char** names) { return list("LumoPluginsDir", lumoFiles, names); }

int32_t vmxt7300util_setCableCoef(double coefficient) {
    return vmxt7300util_setValueDbl(kCalibrationKey.c_str(), "coef", coefficient);
}

int32_t vmxt7300util_getCableCoef(double* coefficient) {
    return vmxt7300util_getValueDbl(kCalibrationKey.c_str(), "coef", coefficient);
}

int32_t vmxt7300util_setValueInt(const char* keyPath, const char* name, int32_t value) {
    return set(platform::writeRegLong, keyPath, name, value);
}

int32_t vmxt7300util_setValueDbl(const char* keyPath, const char* name, double value) {
    return set(platform::writeRegDouble, keyPath, name, value);
}

int32_t vmxt7300util_setValueStr(const char* keyPath, const char* name, const char* text) {
    return set(platform::writeRegText, keyPath, name, text);
}

int32_t vmxt7300util_getValueInt(const char* keyPath, const char* name, int32_t* value) {
    return ask(platform::readRegLong, keyPath, name, value);
}

int32_t vmxt7300util_getValueDbl(const char* keyPath, const char* name, double* value) {
    return ask(platform::readRegDouble, keyPath, name, value);
}

int32_t vmxt7300util_getValueStr(const char* keyPath, const char* name, char* text) {
    return queryText(keyPath, name, text);
}

int32_t vmxt7300util_deleteKey(const char* keyPath) {
    return call([&] { platform::deleteRegKey(keyPath); }, keyPath);
}

int32_t vmxt7300util_deleteValue(const char* keyPath, const char* name) {
    return call([&] { platform::deleteRegValue(keyPath, name); }, keyPath, name);
}
