// From the numbers that a client has for the pieces of its sequences to the objects and enumerations behind them.
// A handle that names nothing of its kind has an error of that kind; every other wrong number is an invalid parameter.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

CTestSequence& getTestSequence(const SequencerContext& context, std::uint32_t handle);
CTestSegment& getTestSegment(const SequencerContext& context, std::uint32_t handle);
CTestPrimitive& getTestPrimitive(const SequencerContext& context, std::uint32_t handle);
const CTestSegmentList& getTestSegmentList(const SequencerContext& context, std::uint32_t id);
const CTestPrimitiveList& getTestPrimitiveList(const SequencerContext& context, std::uint32_t id);
/// The ID must be one of this sequence's.
const CTestSegment& segmentOf(const SequencerContext& context, const CTestSequence& sequence, std::uint32_t id);

/// The filter matrix, the spinstand and the dual counter take no part in sequences.
CTestModuleInfo& moduleInfoOf(SequencerContext& context, std::int16_t instrument);
TestOption optionOf(std::int16_t code);
TestParameterType parameterTypeOf(std::int16_t code);

/// The interface gives numbers of points in 16 bits, and clients size their buffers by them: a larger one is refused.
std::int16_t pointCount(std::int64_t points);

/// A gate as the interface has it.
struct UserGate {
    /// Checks the mode, and each value that the mode uses.
    static UserGate checked(std::int16_t mode, double delay, double aperture);
    /// What is not in force becomes kNotANumber.
    void copyTo(std::int16_t* mode, double* delay, double* aperture) const;

    bool usesDelay() const { return mode != TestGateMode::none; }
    bool usesAperture() const { return usesDelay() && mode != TestGateMode::delayOnly; }

    TestGateMode mode = TestGateMode::none;
    double delay = 0.0;
    double aperture = 0.0;
};

} // namespace core
