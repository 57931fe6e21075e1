// What all parts of the controller code share: the line to the motion controller, the record of the spinstand type,
// and one way to read a flag.
#pragma once

#include "spinstand/controller/spinstand_types.h"
#include "spinstand/pmac/link.h"

namespace spinstand {

using platform::Clock;
using platform::pollUntil;

struct Machine {
    CPmacLink link;
    const SpinstandType& type;

    /// Waits until the controller can answer, and puts it into the mode in which all else works. One whose type is yet
    /// to be asked may refuse the PLC mode, which is another for other types.
    void initLink(bool isTypeKnown = true) {
        link.resync();
        link.pause();
        link.setVariable({'I', 3}, 2); // ACK or BELL after each line
        const auto setPlcMode = isTypeKnown ? &CPmacLink::setVariable : &CPmacLink::request;
        (link.*setPlcMode)({'I', 5}, type.plcMode);
        link.setVariable({'I', 9}, 0);
        link.setVariable({'M', 99}, 0);
    }

    /// A variable that can only be 0 or 1.
    bool flag(Variable variable) {
        const std::int32_t value = link.getVariable(variable);
        if (value != 0 && value != 1) throw Failure{kInvalidAnswer};
        return value == 1;
    }
};

} // namespace spinstand
