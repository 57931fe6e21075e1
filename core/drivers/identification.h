// Finds out which instrument stands behind a resource name, which driver library serves it and which revision it
// has. VXI modules are known by their registers, GPIB instruments by their identification reply, the spinstand by
// the settings of the installation.
#pragma once

#include "core/drivers/resource.h"

#include <cstdint>

namespace core {

/// Fills the record of the name in `record.rsrcName`; 0, or the status that names the trouble.
std::int32_t identifyRsrc(ViSession manager, RsrcType& record);

} // namespace core
