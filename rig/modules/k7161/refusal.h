// How the parts of the simulated K7161 refuse a command, with the return codes of the module's manual.
#pragma once

#include <cstdint>

namespace rig::k7161 {

enum ReturnCode : std::int16_t {
    kHardwareError = -1,
    kOutOfRange = -2,
    kInvalidBlock = -4,
    kNotNow = -5, // also a command that is not known
    kOverflow = -9,
    kNoRoom = -10,
    kAborted = -11,
    kUnknownHandle = -20,
    kUnsupported = -50,
};

struct Refusal {
    ReturnCode code;
};

inline void require(bool good, ReturnCode code = kOutOfRange) {
    if (!good) throw Refusal{code};
}

} // namespace rig::k7161
