// The simulated K7154 dual counter: registers, flash with calibration data, and counts of the pulses that the
// signal model gives above the thresholds. A measurement appears as "measure" in the log and can be told to time
// out: then it runs until it is aborted. Its two inputs on the front panel get every trigger of the head interface,
// the trigger input only when the data generator has closed its gate.
#pragma once

#include "rig/bus/vxi_module.h"
#include "rig/signal/trigger_lines.h"

#include <array>
#include <optional>

namespace rig {

class [[gnu::visibility("default")]] K7154 : public VxiModule {
public:
    explicit K7154(const BenchEntry& entry);

private:
    std::uint16_t readRegister(std::uint32_t offset);
    void writeRegister(std::uint32_t offset, std::uint16_t value);
    void writeMeasure(std::uint16_t value);
    void measure(bool isArmed);
    void onTrigger(const Trigger& trigger);
    double windowSeconds() const;
    void countWindows(std::uint32_t windows, const Arc& place);
    void deliver();
    double thresholdVolts(std::uint32_t dac) const;
    std::uint32_t pair(std::uint32_t high, std::uint32_t low) const;

    bool isReady_ = false;
    struct Measurement {
        bool isArmed;
        std::uint32_t windowsLeft; // one for each trigger
        std::array<double, 2> pulses = {};
    };
    std::optional<Measurement> measurement_;
    TriggerInput triggers_; // the last member: no trigger comes while the others go
};

} // namespace rig
