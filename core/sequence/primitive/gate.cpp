#include "core/sequence/primitive/gate.h"

#include "core/sequence/base/errors.h"
#include "core/sequence/system_view.h"

#include <limits>

namespace core {

struct Gate::Rules {
    double firstAperture;       // in seconds
    double maxApertureFraction; // of the sector
    bool readsZero;             // what the mode has not reads as 0, and is not refused
    bool knowsDelayOnly;        // if not, that mode takes no values and works as delayAndGap
};

const Gate::Rules& Gate::rulesOf(Of owner) {
    static constexpr Rules kRules[] = {
        {1e-4, std::numeric_limits<double>::infinity(), true, true}, // test module
        {0.003, 1.0, false, true},                                   // analyser
        {0.003, 1.0, true, false},                                   // optional analyser
    };
    return kRules[static_cast<int>(owner)];
}

Gate::Gate(Of owner) : rules_(&rulesOf(owner)), aperture_(rules_->firstAperture) {}

bool Gate::ignoresValues() const { return mode == TestGateMode::delayOnly && !rules_->knowsDelayOnly; }

double Gate::noValue() const {
    kTestSource.require(mode != TestGateMode::none && rules_->readsZero);
    return 0.0;
}

bool Gate::delaysInSeconds() const {
    return mode == TestGateMode::delayAndAperture || mode == TestGateMode::delayAndGap ||
           (mode == TestGateMode::delayOnly && rules_->knowsDelayOnly);
}

void Gate::setDelay(double delay) {
    if (mode == TestGateMode::fractions) {
        kTestSource.require(0.0 <= delay && delay <= 1.0);
        delayFraction_ = delay;
    } else if (!ignoresValues()) {
        kTestSource.require(delaysInSeconds() && delay >= 0.0);
        delay_ = delay;
    }
}

double Gate::delay() const {
    if (mode == TestGateMode::fractions) return delayFraction_;
    return delaysInSeconds() ? delay_ : noValue();
}

void Gate::setAperture(double aperture) {
    switch (mode) {
    case TestGateMode::fractions:
        kTestSource.require(0.0 < aperture && aperture <= rules_->maxApertureFraction);
        apertureFraction_ = aperture;
        break;
    case TestGateMode::delayAndAperture:
        kTestSource.require(aperture > 0.0);
        aperture_ = aperture;
        break;
    case TestGateMode::delayAndGap:
        gap_ = aperture;
        break;
    default:
        kTestSource.require(ignoresValues());
    }
}

double Gate::aperture() const {
    switch (mode) {
    case TestGateMode::fractions:
        return apertureFraction_;
    case TestGateMode::delayAndAperture:
        return aperture_;
    case TestGateMode::delayAndGap:
        return gap_;
    default:
        return noValue();
    }
}

GateTiming Gate::timing(const ISysModule& system, const Frame& frame) const {
    if (ignoresValues()) {
        Gate other = *this;
        other.mode = TestGateMode::delayAndGap;
        return other.timing(system, frame);
    }
    GateTiming result;
    if (mode == TestGateMode::none || mode == TestGateMode::delayOnly) {
        const double start = mode == TestGateMode::delayOnly ? delay_ : frame.startMargin;
        system.calcGateTiming(frame.sectors, start, frame.endMargin, 0.0, 1.0, result.delay, result.aperture);
    } else {
        const auto [minDelay, endMargin, minAperture] = frame.limits;
        system.calcGateTiming(frame.sectors, static_cast<ISysModule::GateMode>(mode), minDelay, endMargin, minAperture,
                              delay(), aperture(), result.delay, result.aperture, frame.strict);
    }
    return result;
}

} // namespace core
