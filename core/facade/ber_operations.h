// Those error-rate settings that change what a sequence measures: each ends the run first, and afterwards the
// sequences that are set up lose their results or get new gates.
#pragma once

#include "core/ber/settings.h"
#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class BerOperations {
public:
    BerOperations(CTkr7300Ber& ber, SequencerContext& sequencer) : ber_(ber), sequencer_(sequencer) {}

    CTkr7300Ber& idle() {
        sequencer_.abort();
        return ber_;
    }

    void userDataBitRate(double rate) { change(&CTkr7300Ber::userDataBitRate, rate); }
    void trackFormat(std::int32_t prePatternLength, std::int16_t sectors, std::uint16_t automaticGap,
                     std::int32_t gapLength) {
        change(&CTkr7300Ber::trackFormat, prePatternLength, sectors, automaticGap, gapLength);
    }
    void sectorFormat(std::int32_t prePatternLength, std::int32_t dataLength) {
        change(&CTkr7300Ber::sectorFormat, prePatternLength, dataLength);
    }
    void sectorCount(std::int16_t sectors) { change(&CTkr7300Ber::sectorCount, sectors); }
    void sectorGatePeriod(double period) { change(&CTkr7300Ber::sectorGatePeriod, period); }
    void readGate(double delay, double aperture) { change(&CTkr7300Ber::readGate, delay, aperture); }
    void berDataLoggingMode(std::uint16_t on, std::int16_t kind) { change(&CTkr7300Ber::berDataLoggingMode, on, kind); }
    void channelIcReferenceClock(double hertz) { change(&CTkr7300Ber::channelIcReferenceClock, hertz); }
    void channelIcProperty(std::int32_t property, const double* values) {
        change(&CTkr7300Ber::channelIcProperty, property, values);
    }
    void channelIcUpdateState() { change(&CTkr7300Ber::channelIcUpdateState); }

    void writeGate(double delay, double aperture) {
        idle().writeGate(delay, aperture);
        sequencer_.updateGate();
    }
    void sectorStateReset() { idle().resetSectorState(); }

private:
    template <typename Setter, typename... Arguments>
    void change(Setter setter, Arguments... arguments) {
        (idle().*setter)(arguments...);
        sequencer_.settingChange();
    }

    CTkr7300Ber& ber_;
    SequencerContext& sequencer_;
};

} // namespace core
