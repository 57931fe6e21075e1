// The open sessions of the process, by their handles. A session is found only while it is complete, and whoever has
// found one keeps it alive, so closing it under a running call is harmless.
#pragma once

#include <cstdint>
#include <memory>

namespace capi {

class CTkr7300App;

void openSession(std::int16_t count, const char* const* resources, std::int32_t* statuses, std::uint32_t* handle);
void closeSession(std::uint32_t handle, std::int32_t* statuses);
/// Null for a handle that names none.
std::shared_ptr<CTkr7300App> findSession(std::uint32_t handle);

/// One flag for the process: the session that was opened last decides.
bool positionControlOptionInstalled();

} // namespace capi
