// When in a sector a module writes or measures. A gate has a mode, and keeps the delay and the aperture of each mode
// apart, since they mean different things. Test modules have one, and a sequence has one for each spectrum analyser.
#pragma once

#include "core/sequence/primitive/module_info.h"

#include <cstdint>

namespace core {

class ISysModule;

enum class TestGateMode : std::int32_t {
    none = 0,             // the whole sector, within margins
    fractions = 1,        // delay and aperture as parts of the sector
    delayAndAperture = 2, // both in seconds
    delayAndGap = 3,      // the aperture is what stays closed at the sector's end
    delayOnly = 4,        // open to the sector's end
};

/// In seconds.
struct GateTiming {
    double delay = 0.0;
    double aperture = 0.0;
};

class Gate {
public:
    /// Their rules differ in details.
    enum class Of { testModule, analyser, optionalAnalyser };
    explicit Gate(Of owner);

    TestGateMode mode = TestGateMode::none;

    // Of the mode in force. What is refused changes nothing.
    void setDelay(double delay);
    void setAperture(double aperture);
    double delay() const;
    double aperture() const;

    /// Where the gate is to lie. The margins serve a gate that spans the sector, the limits any other.
    struct Frame {
        int sectors = 1;
        double startMargin = 0.0;
        double endMargin = 0.0;
        GateLimit limits{};
        bool strict = true;
    };
    GateTiming timing(const ISysModule& system, const Frame& frame) const;

private:
    struct Rules;
    static const Rules& rulesOf(Of owner);
    bool ignoresValues() const;
    bool delaysInSeconds() const;
    double noValue() const;

    const Rules* rules_;
    double delayFraction_ = 0.0;
    double apertureFraction_ = 1.0;
    double delay_ = 0.0;
    double aperture_;
    double gap_ = 4e-4;
};

} // namespace core
