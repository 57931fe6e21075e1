#include "core/errors/driver_status.h"
#include "platform/status.h"

#include <gtest/gtest.h>

using namespace core;

using platform::status;

TEST(DriverStatus, IsMarkedWithItsModuleUnlessItIsKnown) {
    struct Case {
        std::uint32_t driver;
        ModuleIndex module;
        std::uint32_t core;
    };
    constexpr Case cases[] = {
        {0, ModuleIndex::readChannel, 0},
        {0xBFFF0015, ModuleIndex::readChannel, 0xBFFF0015},   // VISA
        {0x3FFF0005, ModuleIndex::readChannel, 0x3FFF0005},   //
        {0xBFFC0011, ModuleIndex::readChannel, 0xBFFC0011},   // standard driver code
        {0x3FFC07FF, ModuleIndex::readChannel, 0x3FFC07FF},   //
        {0x80001106, ModuleIndex::readChannel, 0x80001106},   // core
        {0xBFFC0D11, ModuleIndex::headInterface, 0x80000002}, // common driver codes
        {0xBFFC0D13, ModuleIndex::optSpectrumAnalyser, 0x80001003},
        {0xBFFC0D23, ModuleIndex::dualCounter, 0x80000008},
        {0xBFFC0D05, ModuleIndex::readChannel, 0x84000D05},
        {0xBFFC0D05, ModuleIndex::headInterface, 0x80040D05},
        {0xBFFC0D05, ModuleIndex::optSpectrumAnalyser, 0x90000D05},
        {0xBFFC0D77, ModuleIndex::oscilloscope, 0x80400D77},
        {0x3FFC0D01, ModuleIndex::headInterface, 0x00040D01}, // a warning stays one
    };
    for (const Case& c : cases)
        EXPECT_EQ(convDrvStatus(status(c.driver), c.module), status(c.core)) << std::hex << c.driver;
}
