// What the parts of the facade share: the name under which they raise errors, and the interface's numbers for
// instruments, which are not those of the resource records.
#pragma once

#include "core/drivers/instruments.h"
#include "core/errors/error_info.h"

#include <cstdint>
#include <iterator>

namespace core {

inline constexpr ErrorSource kFacadeSource{"..\\ctkr7300"};

inline InstrType getInstrType(std::int16_t instrument) {
    using enum InstrType;
    constexpr InstrType byNumber[] = {headInterface, filterMatrix,     dataGenerator,      parametric,
                                      oscilloscope,  spectrumAnalyser, spinstand,          none,
                                      readChannel,   dualCounter,      optSpectrumAnalyser};
    kFacadeSource.require(0 <= instrument && instrument < std::ssize(byNumber));
    return byNumber[instrument];
}

/// A choice between two things, which unlike a flag may only be 0 or 1.
inline bool isOne(std::int16_t choice, ErrorSource::Line at = ErrorSource::Line::current()) {
    kFacadeSource.require(choice == 0 || choice == 1, "", "", at);
    return choice == 1;
}

} // namespace core
