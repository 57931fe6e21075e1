#include "spinstand/controller/safety.h"

#include <algorithm>

namespace spinstand {

bool Safety::interlock() {
    const bool tripped = machine_.flag({'M', 11});
    constexpr std::int32_t kStoppedByInterlock = -2;
    return machine_.link.getVariable({'P', 2}) == kStoppedByInterlock || tripped;
}

bool Safety::shroudClosed() { return machine_.flag({'M', 13}); }

std::int32_t Safety::takeStatusBits() {
    const Variable bits = machine_.type.data.statusBits;
    const std::int32_t value = machine_.link.getVariable(bits) & 0xF;
    machine_.link.setVariable(bits, 0);
    return value;
}

/// A flag that reads neither 0 nor 1 counts as not set, unless all three read so.
bool Safety::anySet(const MotorFlags& flags) {
    std::array<std::int32_t, 3> values;
    std::ranges::transform(flags, values.begin(), [this](Variable flag) { return machine_.link.getVariable(flag); });
    if (std::ranges::count(values, 1) > 0) return true;
    if (std::ranges::count(values, 0) == 0) throw Failure{kInvalidAnswer};
    return false;
}

void Safety::require(bool good, Status status) {
    if (!good) throw Failure{status};
}

void Safety::checkForMotion() {
    require(!interlock(), kInterlock);
    require(!anySet(machine_.type.atLimit), kOutOfLimit);
    require(!anySet(machine_.type.encoderFault), kEncoderFault);
    require(!anySet(machine_.type.amplifierFault), kAmplifierFault);
}

void Safety::checkForSpindle() {
    require(!interlock(), kInterlock);
    require(shroudClosed(), kShroudOpen);
    require(!anySet(machine_.type.encoderFault), kEncoderFault);
    require(!anySet(machine_.type.amplifierFault), kAmplifierFault);
}

} // namespace spinstand
