// The serial number of the test system as a whole, which the installation keeps in the registry.
#pragma once

#include "core/export.h"

#include <string>

namespace core {

/// At most 49 characters; throws CErr when there is none or a longer one.
TKR7300CORE_API std::string getRegSerialNumber();

} // namespace core
