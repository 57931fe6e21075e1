// The DC resistance of a head's two elements: the K7161 drives one of them, reads the buffer board's monitor and works
// out the ohms. Currents and sources are as before afterwards, also when a step fails; when a source can't be put
// back, the currents go off.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/amplifier/amplifier.h"
#include "modules/vmxt7161/amplifier/boards.h"
#include "modules/vmxt7161/amplifier/currents.h"

#include <cstdint>
#include <functional>

namespace modules::k7161 {

class Resistance {
public:
    Resistance(CommandPort& port, Boards& boards, Currents& currents, Amplifier& amplifier)
        : port_(port), boards_(boards), currents_(currents), amplifier_(amplifier) {}

    /// The mode counts for the sense element only. `ohms` is 0 when it fails.
    void measDCR(std::int16_t element, std::int16_t mode, double stimulus, double* ohms);
    /// The ranges of an amplifier depend on the resistance that it is told to expect.
    void setReference(const Command* reference, double ohms);

private:
    struct Reading {
        double stimulus; // as the module has set it
        double volts;
    };
    Reading readWriteElement(double amperes);
    Reading readSenseElement(std::int16_t mode, double stimulus);
    double readMonitor(MonitorSource source);
    void withSetting(const Command& setting, Values values, const std::function<void()>& work);

    CommandPort& port_;
    Boards& boards_;
    Currents& currents_;
    Amplifier& amplifier_;
};

} // namespace modules::k7161
