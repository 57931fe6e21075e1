// A session of rigcom on a simulated spinstand.
#pragma once

#include "rigcom.h"
#include "tests/support/expect_status.h"
#include "tests/tools/spinstand_bench.h"

#include <gmock/gmock.h>

namespace test {

class RigcomTest : public testing::Test, protected SpinstandBench {
protected:
    ~RigcomTest() override { rigcomSerialClose(session); }

    /// Type k is of family A, type h of family F.
    void open(const std::string& options = "type=k") {
        rigcomSerialClose(session);
        powerOn(options);
        ASSERT_EQ(rigcomSerialOpen("ASRL1::INSTR", &session), 0);
        takeTraffic();
    }

    std::uint32_t session = 0;
};

} // namespace test
