// When the instruments start: the line on which each gets its trigger, the delays from the spinstand's index to those
// triggers, and the time that is left of a revolution.
#pragma once

#include "core/ber/settings.h"
#include "core/facade/source.h"
#include "core/sequencer/settings/position_settings.h"

#include <cstdint>

namespace core {

class TriggerOperations {
public:
    TriggerOperations(SequencerContext& sequencer, PositionSettings& position, CTkr7300Ber& ber)
        : system_(sequencer.system), sequencer_(sequencer), position_(position), ber_(ber) {}

    void setDefaultPorts();

    /// Lines 0 to 7 are those of the crate, 8 and 9 the head interface's two outputs. What is refused changes nothing.
    void triggerPort(std::int16_t instrument, std::int16_t line);
    std::int16_t triggerPortQ(std::int16_t instrument) const;

    void triggerDelayTime(double seconds);
    double triggerDelayTimeQ() const { return system_.qryTriggerDelay(); }
    double triggerGateTimeQ(std::int16_t sectors) const;
    void trackOffsetCompPatternState(std::uint16_t on);
    void trackOffsetCompPatternGateTime(double seconds);
    void positionControlState(std::uint16_t on);
    void positionControlGateTime(double seconds);

    void spinStandInterface_indexTriggerDelay(double seconds);
    double spinStandInterface_indexTriggerDelayQ() const { return system_.qryIndexTriggerDelay(); }
    void dat_indexDelayMode(std::uint16_t mode);
    std::uint16_t dat_indexDelayModeQ() const { return system_.qryIndexDelayMode(); }
    // These two come without the core's lock; the module's driver has its own.
    void spinStandInterface_indexTriggerSource(std::int16_t external) { system_.setSsIfTrigSourExt(isOne(external)); }
    std::uint16_t spinStandInterface_indexTriggerSourceQ() const { return system_.qrySsIfTrigSourExt(); }

private:
    /// Whether a line of the crate is taken by the measurement trigger, which the head interface sends to the read
    /// channel. Fails when the read channel needs it and the head interface has none.
    bool chkVxiMeasTriggerSupport() const;

    CSysModule& system_;
    SequencerContext& sequencer_;
    PositionSettings& position_;
    CTkr7300Ber& ber_;
    ModuleTrigLineType formerLine_ = ModuleTrigLineType::none; // of instrument::kNone
};

} // namespace core
