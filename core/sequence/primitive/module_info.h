// What each kind of test module can do: its operations and measurements, the limits of its gate, and the modules with
// which it cannot share a primitive. Only the trigger line to which it is routed ever changes.
#pragma once

#include "core/drivers/instruments.h"
#include "core/export.h"

#include <iosfwd>

namespace core {

inline constexpr int kTestModules = 8;

/// In seconds.
struct GateLimit {
    double minDelay;
    double endMargin;
    double minAperture;
};

class TKR7300CORE_API CTestModuleInfo {
public:
    explicit CTestModuleInfo(TestModule module) : module_(module) {}

    TestModule qryTestModule() const { return module_; }
    bool isValidOpe(TestOperation operation) const;
    bool isValidOpt(TestOption option) const;
    /// Whether the operation needs an option.
    bool isOpt(TestOperation operation) const;
    bool isSectored(bool wanted) const;
    /// Whether a primitive that holds this module refuses the other one. It need not be so the other way round.
    bool isConflict(TestModule other) const;
    GateLimit qryGateLimits(TestOption option) const;

    void setTrig(ModuleTrigLineType line) { line_ = line; }
    ModuleTrigLineType qryTrig() const { return line_; }

private:
    TestModule module_;
    ModuleTrigLineType line_ = ModuleTrigLineType::none;
};

/// Whether a module's operation or option is one that a search asks for.
constexpr bool matches(TestOperation wanted, TestOperation operation) {
    using enum TestOperation;
    return wanted == any || wanted == operation || (wanted == eraseWrite && (operation == erase || operation == write));
}
constexpr bool matches(TestOption wanted, TestOption option) {
    using enum TestOption;
    return wanted == any || wanted == option ||
           (wanted == bitErrorRateOrQuality && (option == bitErrorRate || option == channelQuality));
}

TKR7300CORE_API std::ostream& operator<<(std::ostream& out, TestOperation operation);
TKR7300CORE_API std::ostream& operator<<(std::ostream& out, TestOption option);

} // namespace core
