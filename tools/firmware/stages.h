// A whole run on one module, as the console program and the library both make it: the stages in their order, each
// with its files, its pause, and the proof that the module holds what was written.
#pragma once

#include "uptool.h"

#include <optional>
#include <string>

namespace firmware {

struct Run {
    std::string rsrc;
    std::string path; // the directory of the module's files, or the one file
    bool isUserFile = false;
    std::optional<OpeType> only = std::nullopt;
    bool onlyVerifies = false;
};

/// Throws what stops it; no later stage runs then.
[[gnu::visibility("default")]] void runStages(const Run& run, std::FILE* output, EqualRevisions rule);

} // namespace firmware
