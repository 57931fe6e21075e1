// The tests that the module runs on itself, and its status light.
#pragma once

#include "modules/common/dsp/command_port.h"

#include <cstdint>
#include <string>
#include <vector>

namespace modules::k7167 {

struct test_t {
    std::int16_t code = 0;
    std::string text;
};

class Diagnostics {
public:
    static constexpr std::int32_t kMemTestSecondsAtReset = 30;

    explicit Diagnostics(CommandPort& port) : port_(port) {}

    /// Leaves the module in need of a reset.
    test_t runSelfTest();
    /// Of the last self test; `lines` are 32 buffers.
    void self_test_resultQ(std::int16_t* total, std::int16_t* passed, std::int16_t* failed, std::int16_t* skipped,
                           char** lines);

    void memTest(std::int16_t selection);
    void memTestResultQ(std::int16_t* result, std::int32_t* value1, std::int32_t* value2, std::int32_t* value3);
    void memTestTimeout(std::int32_t seconds);
    std::int32_t memTestTimeoutQ() const { return memTestTimeoutVal_; }

    void statLED(std::int16_t state) { port_.showState(state, "statLED()"); }

private:
    struct SelfTestReport {
        std::int16_t total = 0, passed = 0, failed = 0, skipped = 0;
        std::vector<std::string> lines;
    };
    SelfTestReport selfTestReport(const char* text);

    CommandPort& port_;
    std::int32_t memTestTimeoutVal_ = kMemTestSecondsAtReset;
};

} // namespace modules::k7167
