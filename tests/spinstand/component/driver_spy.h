// Stands between the component and the real spinstand driver. It writes down the calls that move something, can make
// one of them fail, and lets the driver claim a type of spinstand for which there is no controller library here.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>

namespace test {

struct DriverSpy {
    std::string calls;   // "spindleMotor 1, homePosition"
    std::string failing; // the calls that begin like this do not reach the driver
    std::uint32_t failure = 0xBFFC0D34;
    std::optional<std::int16_t> type;

    void note(const std::string& call) { calls += (calls.empty() ? "" : ", ") + call; }
    std::string take() { return std::exchange(calls, ""); }
};

inline DriverSpy spy;

} // namespace test
