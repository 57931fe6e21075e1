// The registry store: one readable text file, named by K7300_REGISTRY, that stands for the settings tree
// under HKEY_LOCAL_MACHINE. A change replaces the whole file at once, under a lock that holds between
// processes and between several copies of this layer in one process, so no change is lost and no reader
// sees half a file. Keys and value names compare without case. Results are the numbers that callers have
// always relied on.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace platform::registry {

enum Result : std::int32_t {
    kSuccess = 0,
    kNotFound = 2,
    kAccessDenied = 5, // also: the key still has subkeys
    kInvalidHandle = 6,
    kInvalidData = 13,
    kWriteFault = 29,
    kInvalidParameter = 87,
    kMoreData = 234,
    kNoMoreItems = 259,
    kDamagedStore = 1009, // file and line have been reported on the standard error output
};

enum Type : std::uint32_t { kText = 1, kBinary = 3, kNumber = 4 };

struct Value {
    std::string name;
    std::uint32_t type = kText;
    std::vector<std::uint8_t> data; // raw; a text with its terminator
};

enum class Disposition : std::uint32_t { createdNew = 1, openedExisting = 2 };

// A path names the keys from the root down with "\" between them and may end in one; the empty path is the root. A
// key name may hold "/".
Result open(std::string_view path);
Result create(std::string_view path, Disposition& disposition); // with the keys between
Result deleteKey(std::string_view path);
Result keyAt(std::string_view path, std::uint32_t index, std::string& name);

Result query(std::string_view path, std::string_view name, Value& value);
Result set(std::string_view path, const Value& value);
Result deleteValue(std::string_view path, std::string_view name);
Result valueAt(std::string_view path, std::uint32_t index, Value& value);

} // namespace platform::registry
