// Turns the resource list of a test system into resource records: identifies every instrument, then loads its
// driver library and binds the driver's functions.
#pragma once

#include "core/drivers/resource.h"
#include "core/export.h"

#include <cstdint>

namespace core {

/// `count` names give as many statuses and the first records; the other records stay as new. `manager` becomes the
/// session of the VISA resource manager. On a failure it is 0, no library stays loaded, and the result is the last
/// failure in the order of the list.
TKR7300CORE_API std::int32_t loadRsrc(std::int16_t count, const char* const* names, std::int32_t* statuses,
                                      RsrcTable& records, ViSession* manager);

/// Releases the records' libraries; gives 0.
TKR7300CORE_API std::int32_t freeAllLibrary(RsrcTable& records);

} // namespace core
