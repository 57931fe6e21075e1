// The five kinds of segments, the sequences that are made of them, and the starts of a measurement.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/common/sequences/module_store.h"
#include "modules/common/sequences/segment_kind.h"
#include "modules/common/sequences/seq_set.h"

#include <array>
#include <cstdint>

namespace modules::k7167 {

class Sequences {
public:
    explicit Sequences(CommandPort& port);

    // Register segments; the other kinds need no members. `setting` is how many registers belong to a point.
    struct RegisterEntry {
        std::int32_t address;
        std::uint32_t field; // upper bit, lower bit (8 bits each), value (16 bits)
    };
    std::uint32_t seqSegReadChanRegDef(std::int16_t setting, std::int16_t count, const std::int32_t* addresses,
                                       const std::int32_t* upperBits, const std::int32_t* lowerBits,
                                       const std::int32_t* values);
    void seqSegReadChanRegRedef(std::uint32_t handle, std::int16_t setting, std::int16_t count,
                                const std::int32_t* addresses, const std::int32_t* upperBits,
                                const std::int32_t* lowerBits, const std::int32_t* values);
    void seqSegReadChanRegQ(std::uint32_t handle, std::int16_t* setting, std::int16_t* count, std::int32_t* addresses,
                            std::int32_t* upperBits, std::int32_t* lowerBits, std::int32_t* values);

    /// Handles of segments, one array for each kind in the order of the lists below.
    template <typename Handle>
    using SegmentArrays = std::array<Handle*, 5>;
    std::uint32_t seqDef(std::int16_t steps, const std::int16_t* counts, SegmentArrays<const std::uint32_t> segments);
    void seqQ(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts, SegmentArrays<std::uint32_t> segments);
    /// Its failure leaves no record.
    void seqDel(std::uint32_t sequence);
    /// Of all sequences and segments, here and in the module.
    void deleteAll();

    void initImmSeq(std::uint32_t sequence);
    // One operation on a data segment: once, or until an abort.
    void execWrit(std::int16_t segment);
    void execRead(std::int16_t segment);
    void frunWrit(std::int16_t segment);
    void frunRead(std::int16_t segment);

private:
    enum Operation : std::uint32_t { kWrite = 1, kRead = 2 };

    CSegList<RegisterEntry>::Segment registerSegment(std::int16_t setting, std::int16_t count,
                                                     const std::int32_t* addresses, const std::int32_t* upperBits,
                                                     const std::int32_t* lowerBits, const std::int32_t* values);
    void start(const char* text, const Command& select, Values selection, const Command& go, std::uint32_t value);
    void operate(const char* text, Operation operation, std::int16_t segment, const Command& go);

    CommandPort& port_;
    ModuleStore store_;

public:
    // The kinds outlive the sequences.
    SegmentKind<std::int16_t> operSegList;
    SegmentKind<std::int16_t> dataSegList;
    SegmentKind<RegisterEntry> readChanRegSegList;
    SegmentKind<double> extWritGateDelSegList;
    SegmentKind<double> extWritGateAperSegList;

private:
    CSeqSet seqSet_;
};

} // namespace modules::k7167
