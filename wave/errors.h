// How failures leave the library: every exported analysis throws a trfold_errorinfo and nothing else. Checks throw one
// directly; whatever the numeric routines and the run time throw is turned into one here.
#pragma once

#include "tracefold_algorithms.h"

namespace tracefold {

// Codes of the message table that the analyses raise.
enum ErrorCode : std::int32_t {
    kInvalidSize = -1,
    kInvalidRange = -2,
    kInvalidArgument = -3,
    kRuntimeError = -4,
    kOutOfMemory = -5,
    kInternalError = -6,
    kNoCorrelationPeak = -7,
    kNoClockRate = -8,
    kWaveTooShort = -9,
    kNoPeak = -10,
    kThresholdTooHigh = -12,
    kThresholdTooLow = -13,
    kNoMainPeak = -14,
};

inline void require(bool condition, ErrorCode code, const char* text) {
    if (!condition) throw trfold_errorinfo(code, text);
}

/// The exception being handled, as an error record. Call it in a catch block.
trfold_errorinfo currentError();

/// Runs the body of an exported analysis.
template <class Body>
auto analyse(Body body) {
    try {
        return body();
    } catch (...) {
        throw currentError();
    }
}

} // namespace tracefold
