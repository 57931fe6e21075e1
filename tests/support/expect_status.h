// Compares a returned status with a constant written the way tables print it.
#pragma once

#include <gtest/gtest.h>

#include <cstdint>

#define EXPECT_STATUS(call, status) EXPECT_EQ(static_cast<std::uint32_t>(call), std::uint32_t{status}) << #call
#define ASSERT_STATUS(call, status) ASSERT_EQ(static_cast<std::uint32_t>(call), std::uint32_t{status}) << #call
