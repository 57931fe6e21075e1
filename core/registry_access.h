// Reads single settings of the system from the registry. Each read names its key, so core objects on different
// threads do not meet. A key that can't be opened is replaced by the version key; what fails then is thrown as CErr.
#pragma once

#include "core/export.h"

#include <cstdint>
#include <string>
#include <string_view>

/// Four bytes, the most significant first.
TKR7300CORE_API std::int32_t getRegLong(std::string_view keyPath, const char* name);

/// Eight bytes in the registry's own format for doubles.
TKR7300CORE_API double getRegDouble(std::string_view keyPath, const char* name);

/// At most 1023 characters.
TKR7300CORE_API std::string getRegString(std::string_view keyPath, const char* name);

/// Of the test system; at most 49 characters.
TKR7300CORE_API std::string getRegSerialNumber();
