// The sensors that tell whether stage and spindle may move.
#pragma once

#include "spinstand/controller/machine.h"

namespace spinstand {

class Safety {
public:
    explicit Safety(Machine& machine) : machine_(machine) {}

    /// Air pressure lost or the interlock tripped.
    bool interlock();
    bool shroudClosed();
    /// Four bits that the controller collects; reading clears them.
    std::int32_t takeStatusBits();

    /// These throw the first reason not to move.
    void checkForMotion();
    void checkForSpindle();

private:
    bool anySet(const MotorFlags& flags);
    void require(bool good, Status status);

    Machine& machine_;
};

} // namespace spinstand
