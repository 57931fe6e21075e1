// Turns a resource list into resource records: identifies each instrument, loads its driver library and binds the
// driver's functions into the tables of core/function_tables.h.
#pragma once

#include "core/export.h"
#include "core/resource.h"

#include <cstdint>
#include <memory>

/// `count` names give as many statuses and the first records; the others stay as new. `manager` becomes the session
/// of the VISA resource manager, 0 on any failure; then no library stays loaded either.
TKR7300CORE_API std::int32_t loadRsrc(std::int16_t count, const char* const* names, std::int32_t* statuses,
                                      RsrcTable& records, ViSession* manager);

/// Releases the records' libraries. A function table is emptied when nobody uses its library any more.
TKR7300CORE_API std::int32_t freeAllLibrary(RsrcTable& records);

// Bind one table from a library that the caller loaded and keeps; null empties the table.
TKR7300CORE_API std::int32_t getSsifFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getSsifK7161BFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getDgenFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getDgenK7163CFunction(const std::shared_ptr<platform::Library>& library);
