// The numbers with which device installation fails, thrown as platform::Failure beside those of the registry store.
#pragma once

#include "platform/failure.h"
#include "platform/registry.h"

namespace k7849setup {

inline constexpr platform::Status kFileNotFound = platform::registry::kNotFound;
inline constexpr platform::Status kWrongClass = platform::status(0xE0000201);
inline constexpr platform::Status kNoSuchDevice = platform::status(0xE000020B);
inline constexpr platform::Status kNoDriverForDevice = platform::status(0xE0000228);

inline constexpr platform::Border kBorder = {.noMemory = 8, .unexpected = platform::registry::kInvalidData};

} // namespace k7849setup
