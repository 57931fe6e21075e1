// The segments and sequences that the simulated K7161 holds, and the points that a sequence unrolls to.
#pragma once

#include "rig/bus/dsp_module.h"

#include <array>
#include <cstdint>
#include <map>
#include <vector>

namespace rig::k7161 {

class Sequences {
public:
    /// Of one point. A head position has its base added; only a sense stimulus has a mode.
    struct Value {
        double number;
        std::int32_t mode;
    };

    /// False for a command that is not about segments or sequences.
    bool execute(DspCommand& command);

    /// The values of all points of a sequence of this type, from the first or the second segment of each step. A
    /// segment shorter than its step repeats its last value, or with `loops` all of them.
    std::vector<Value> unroll(std::int32_t handle, std::int32_t type, std::size_t list, bool loops) const;

private:
    struct Segment {
        std::int32_t type, mode;
        struct Entry {
            std::int32_t base;
            double number;
        };
        std::vector<Entry> entries;
    };
    struct Sequence {
        std::int32_t type;
        struct Step {
            std::int32_t points;
            std::vector<std::int32_t> segments;
        };
        std::vector<Step> steps;
    };
    struct Base {
        std::int32_t type;
        double position;
    };

    template <typename Thing, typename Read>
    static void store(std::map<std::int32_t, Thing>& things, DspCommand& command, Read read);
    Segment readSegment(std::int32_t type, DspCommand& command) const;
    Sequence readSequence(std::int32_t type, DspCommand& command) const;

    // By their handles
    std::map<std::int32_t, Base> bases_;
    std::map<std::int32_t, Segment> segments_;
    std::map<std::int32_t, Sequence> sequences_;
};

} // namespace rig::k7161
