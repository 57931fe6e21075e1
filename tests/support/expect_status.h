// Compares a returned or thrown status with a constant written the way tables print it.
#pragma once

#include "platform/failure.h"

#include <gtest/gtest.h>

#include <cstdint>

#define EXPECT_STATUS(call, status) EXPECT_EQ(static_cast<std::uint32_t>(call), std::uint32_t{status}) << #call
#define ASSERT_STATUS(call, status) ASSERT_EQ(static_cast<std::uint32_t>(call), std::uint32_t{status}) << #call

namespace test {

/// The status that the call throws; 0 when it succeeds.
template <typename Call>
std::int32_t statusThrownBy(Call call) {
    try {
        call();
        return 0;
    } catch (const platform::Failure& failure) {
        return failure.status;
    }
}

} // namespace test
