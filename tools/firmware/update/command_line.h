// The arguments of `update`: a logical address, options, and a directory, in any order.
#pragma once

#include "tools/firmware/stages.h"

#include <span>
#include <string>

namespace firmware {

/// Thrown when the arguments ask for no run, with what to tell the user. The program's exit code follows from the line.
struct Stop {
    std::string line;
    const char* before = "";
};

Run parseCommandLine(std::span<const char* const> arguments);

} // namespace firmware
