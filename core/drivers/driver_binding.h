// Fills the function tables of core/drivers/function_tables.h from loaded driver libraries.
#pragma once

#include "core/drivers/resource.h"
#include "core/export.h"

#include <cstdint>
#include <memory>

namespace core {

/// Binds the functions of the record's instrument from its library; tkr7300_ERROR_FUNCTION_NOT_LOADED when one that
/// the instrument needs is missing.
std::int32_t getModuleFunction(const RsrcType& record);

/// Lets go of the record's library. Its table is emptied when no other core object uses the library.
void releaseModuleFunction(RsrcType& record);

// Bind one table from a library that the caller loaded and keeps; null empties the table.
TKR7300CORE_API std::int32_t getSsifFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getSsifK7161BFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getDgenFunction(const std::shared_ptr<platform::Library>& library);
TKR7300CORE_API std::int32_t getDgenK7163CFunction(const std::shared_ptr<platform::Library>& library);

} // namespace core
