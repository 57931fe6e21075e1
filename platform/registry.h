// The registry store: one readable text file, named by K7300_REGISTRY, that stands for the settings
// tree under HKEY_LOCAL_MACHINE. Each operation reads or replaces the whole file under a lock that holds
// between processes and threads, so no change is lost and no reader sees half a file. Keys and value
// names compare without case; results are the numbers that callers have always relied on.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace platform::registry {

enum Result : std::int32_t {
    kSuccess = 0,
    kNotFound = 2,
    kAccessDenied = 5, // also: the key still has subkeys
    kInvalidHandle = 6,
    kWriteFault = 29,
    kInvalidParameter = 87,
    kMoreData = 234,
    kNoMoreItems = 259,
    kDamaged = 1009, // lastError() names the file and the line
};

enum Type : std::uint32_t { kText = 1, kBinary = 3, kNumber = 4 };

struct Value {
    std::string name;
    std::uint32_t type = kText;
    std::vector<std::uint8_t> data; // raw, a text with its terminator
};

enum class Disposition : std::uint32_t { createdNew = 1, openedExisting = 2 };

// Paths lead from the root with "\" between the keys and may end in one; a key name may hold "/". The empty path
// is the root itself.
Result open(std::string_view path);
Result create(std::string_view path, Disposition& disposition); // makes the keys between
Result deleteKey(std::string_view path);
Result keyAt(std::string_view path, std::uint32_t index, std::string& name);

Result query(std::string_view path, std::string_view name, Value& value);
Result set(std::string_view path, const Value& value);
Result deleteValue(std::string_view path, std::string_view name);
Result valueAt(std::string_view path, std::uint32_t index, Value& value);

/// What the last kDamaged or kWriteFault of this thread was about.
std::string lastError();

} // namespace platform::registry
