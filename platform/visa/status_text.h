// The texts of VISA's own statuses.
#pragma once

#include "platform/visa/visa.h"

namespace platform::visa {

/// Null for a status that VISA does not know.
const char* statusText(ViStatus status);

} // namespace platform::visa
