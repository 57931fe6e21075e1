// How the statuses of many measured points become the one status of a result: the gravest stays.
#pragma once

#include "tkr7300_status.h"

#include <cstdint>

namespace core {

/// 0 for success, and for every status that is no condition of a measurement.
constexpr int gravityOf(std::int32_t status) {
    switch (status) {
    case tkr7300_ERROR_THERMAL_ASPERITY:
        return 1;
    case tkr7300_WARNING_MEAS_UNDER:
        return 2;
    case tkr7300_WARNING_MEAS_OVER:
        return 3;
    case tkr7300_ERROR_UNDERFLOW:
        return 4;
    case tkr7300_ERROR_OVERFLOW:
        return 5;
    case tkr7300_ERROR_PLL_UNLOCK:
    case tkr7300_ERROR_INACCURATE_BER:
        return 6;
    default:
        return 0;
    }
}

/// Of two that are equally grave the first stays.
constexpr void accumlateStatus(std::int32_t& merged, std::int32_t status) {
    if (gravityOf(status) > gravityOf(merged)) merged = status;
}

} // namespace core
