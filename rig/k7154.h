// The simulated K7154 dual counter: registers, flash with calibration data, and counts of the pulses that the
// signal model gives above the thresholds. A measurement appears as "measure" in the log and can be told to time
// out: then it runs until it is aborted.
#pragma once

#include "rig/jedec_flash.h"
#include "rig/vxi_module.h"

namespace rig {

class [[gnu::visibility("default")]] K7154 : public VxiModule {
public:
    explicit K7154(const BenchEntry& entry);

    /// The module's flash, for a look or for damage; nobody else may use the module meanwhile.
    JedecFlash& flash() { return flash_; }

private:
    std::uint16_t readRegister(std::uint32_t offset);
    void writeRegister(std::uint32_t offset, std::uint16_t value);
    void writeMeasure(std::uint16_t value);
    void measure();
    std::uint32_t count(std::uint16_t thresholdCode, double seconds) const;
    std::uint32_t pair(std::uint32_t high, std::uint32_t low) const;

    JedecFlash flash_;
    bool isArmed_ = false;
};

} // namespace rig
