// Runs another program for a front end. No shell reads the texts, and the program inherits only the standard streams.
#pragma once

#include <cstdint>
#include <string_view>

namespace crateflash {

/// The result is that of crateflash_exec.
std::int32_t runProgram(std::string_view program, std::string_view arguments);

} // namespace crateflash
