// The values that the user's segments and primitives take: a segment one for each loop, a primitive one for each of
// its sectors, and a test point of a sequence what comes of both. The values of the read channel's registers are
// elements of `count` fields each, which cross the interface as four lists, one element after the other.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class UserParameters {
public:
    using List = const std::int32_t*;
    using ListOut = std::int32_t*;

    explicit UserParameters(SequencerContext& context) : context_(context) {}

    void segParam(std::uint32_t segment, std::int16_t code, double value);
    void segSweepParam(std::uint32_t segment, std::int16_t code, double start, double stop);
    void segListParam(std::uint32_t segment, std::int16_t code, std::int16_t count, const double* values);
    void segParamPoin(std::uint32_t segment, std::int16_t loops);
    std::int16_t segParamPoinQ(std::uint32_t segment) const;
    void segParamQ(std::uint32_t segment, std::int16_t code, double* values) const;

    /// A value that is not absolute is added to the segment's.
    void prmParam(std::uint32_t primitive, std::int16_t code, double value, bool absolute);
    std::int16_t prmParamPoinQ(std::uint32_t primitive, std::int16_t sectors) const;
    void prmParamQ(std::uint32_t primitive, std::int16_t code, std::int16_t sectors, double* values) const;

    std::int16_t testParamPoinQ(std::uint32_t sequence, std::uint32_t segmentId) const;
    void testParamQ(std::uint32_t sequence, std::uint32_t segmentId, std::int16_t code, double* values) const;

    void segRegParam(std::uint32_t segment, std::int16_t count, List addresses, List highBits, List lowBits,
                     List values) {
        segSweepRegParam(segment, count, addresses, highBits, lowBits, values, values);
    }
    void segSweepRegParam(std::uint32_t segment, std::int16_t count, List addresses, List highBits, List lowBits,
                          List startValues, List stopValues);
    void segListRegParam(std::uint32_t segment, std::int16_t length, std::int16_t count, List addresses, List highBits,
                         List lowBits, List values);
    void prmRegParam(std::uint32_t primitive, std::int16_t count, List addresses, List highBits, List lowBits,
                     List values, bool absolute);

    // How long the lists of the queries below are.
    std::int16_t segRegParamPoinQ(std::uint32_t segment) const;
    std::int16_t prmRegParamPoinQ(std::uint32_t primitive) const;
    std::int16_t testRegParamPoinQ(std::uint32_t sequence, std::uint32_t segmentId) const;

    // Without a point these write nothing.
    void segRegParamQ(std::uint32_t segment, std::int16_t* count, ListOut addresses, ListOut highBits, ListOut lowBits,
                      ListOut values) const;
    void prmRegParamQ(std::uint32_t primitive, std::int16_t* count, ListOut addresses, ListOut highBits,
                      ListOut lowBits, ListOut values) const;
    void testRegParamQ(std::uint32_t sequence, std::uint32_t segmentId, std::int16_t* count, ListOut addresses,
                       ListOut highBits, ListOut lowBits, ListOut values) const;

private:
    CTestSegment& idleSegment(std::uint32_t handle);
    CTestPrimitive& idlePrimitive(std::uint32_t handle);
    CBertRegElem elementOf(std::int16_t count, List addresses, List highBits, List lowBits, List values) const;

    SequencerContext& context_;
};

} // namespace core
