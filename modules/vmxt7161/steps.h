// Steps whose failure must not end a call, or must not hide an earlier one.
#pragma once

#include "platform/failure.h"

namespace modules::k7161 {

template <typename Step>
void ignoringFailure(Step step) {
    try {
        step();
    } catch (const platform::Failure&) {
    }
}

/// Runs `work`, then `after` on every path. The first failure ends the call.
template <typename Work, typename After>
void followedBy(Work work, After after) {
    try {
        work();
    } catch (...) {
        ignoringFailure(after);
        throw;
    }
    after();
}

} // namespace modules::k7161
