// The unit of a caller's list of sense stimuli: amperes, volts or watts, as the stimulus mode was when the list was
// given. A job that keeps such a list can only run in that mode.
#pragma once

#include "capi/meas/common.h"

#include <cstdint>

namespace capi {

class StimulusUnit {
public:
    /// That of the present mode.
    explicit StimulusUnit(Core& core) : core_(core), mode_(answer(core, &Core::senseStimulusMode_Q)) {}

    Range range() const {
        Range range{};
        core_.senseStimulusRangeQ(mode_, &range.min, &range.max);
        return range;
    }

    /// The parameter of a segment that takes such a list.
    std::int16_t parameter() const {
        if (mode_ == core::kSenseVoltageMode) return parameter::kSenseVoltage;
        return mode_ == core::kSensePowerMode ? parameter::kSensePower : parameter::kSenseCurrent;
    }

    /// Before each run. In another mode the core would pass the list over and measure all points alike.
    void requireUnchanged() const {
        if (answer(core_, &Core::senseStimulusMode_Q) != mode_)
            kJobSource.raise(tkr7300_ERROR_INV_SETUP, "Sense Stimulus Mode");
    }

private:
    Core& core_;
    const std::int16_t mode_;
};

} // namespace capi
