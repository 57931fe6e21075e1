// How the function interface raises errors of its own, and what it makes of anything that is thrown at it.
#pragma once

#include "capi/meas/common.h"

namespace capi {

inline constexpr ErrorSource kAppSource{"..\\ctkr7300app"};
inline constexpr platform::Border kBorder = core::kCoreBorder;

/// The record of the exception that is being handled.
inline CTestErrorInfo caughtError() noexcept {
    try {
        throw;
    } catch (const CTestErrorInfo& error) {
        return error;
    } catch (...) {
        return {kBorder.statusOfCaught(), "", kAppSource.file, "", __LINE__};
    }
}

} // namespace capi
