// The ways in which the core goes on after a failure: those of all libraries, and one that looks at the code.
#pragma once

#include "core/errors/error_info.h"
#include "platform/recovery.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>

namespace core {

using platform::FirstError;
using platform::followedBy;
using platform::ignoreErrors;
using platform::tryTwice;
using platform::undoingOnFailure;

/// Runs a step whose failures with one of these codes do no harm.
template <typename Step>
void tolerating(std::initializer_list<std::int32_t> codes, Step&& step) {
    try {
        step();
    } catch (const CTestErrorInfo& error) {
        if (std::ranges::find(codes, error.qryCode()) == codes.end()) throw;
    }
}

} // namespace core
