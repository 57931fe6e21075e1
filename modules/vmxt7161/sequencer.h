// The sequencer of a K7161: segments and sequences of six kinds, their start, and the free run. The trigger sequence
// leads; the five others go on by one value where its pattern holds their bit. An abort may come from any thread.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/amplifier/currents.h"
#include "modules/vmxt7161/module_store.h"
#include "modules/vmxt7161/positioner.h"
#include "modules/vmxt7161/sequence_kinds.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace modules::k7161 {

class Sequencer {
public:
    Sequencer(CommandPort& port, Positioner& positioner, Currents& currents);
    /// Forgets all segments and sequences, here only: the module's processor is about to start anew.
    void forget();
    void reset();

    void measTrigDest(std::int32_t line);

    std::uint32_t seqTrig(std::int16_t steps, const std::int16_t* counts, const std::uint32_t* intervals,
                          const std::uint32_t* patterns);
    void seqTrig_Q(std::uint32_t sequence, std::int16_t* steps, std::int16_t* counts, std::uint32_t* intervals,
                   std::uint32_t* patterns);

    /// Trigger, BNC 1, BNC 2, head position, write current, sense stimulus; 0 takes no part.
    using Handles = std::array<std::uint32_t, 6>;
    void initImmSeq(Handles sequences) { start(sequences, false, "initImmSeq()"); }
    /// The sequences are repeated until an abort; a wait ends with their first pass.
    void initImmSeqFrun(Handles sequences);

    struct FreeRun {
        std::int32_t interval; // 0: each sector, 1: each revolution
        std::int16_t pattern;  // its bits also say which of the values below are used
        Pulse bnc1, bnc2;
        double writeCurrent;
        std::int16_t stimulusMode;
        double stimulus, headPosition;
    };
    void initFreeRunSensStim(const FreeRun& run);
    void aborFreeRun();
    void abor();
    /// Leaves alone what another session has started.
    void aborOwn();

private:
    std::array<CSeq7161*, 6> sets(); // in the order of Handles
    template <typename Action>
    void forLists(Action action);
    void start(const Handles& sequences, bool isRepeated, const char* text);
    void check(const FreeRun& run);

    CommandPort& port_;
    Positioner& positioner_;
    Currents& currents_;
    SegmentStore segmentStore_, baseStore_;
    std::atomic<bool> mayRunFree_ = false; // from before a free run starts until its abort

public:
    // What others refer to stands first, and so lives longer.
    BaseSegments basePositions;
    SegmentKind<std::int32_t> intervals;
    SegmentKind<std::int16_t> patterns;
    BncSegments bnc1Pulses, bnc2Pulses;
    PositionSegments positions;
    SegmentKind<double> writeCurrents;
    StimulusSegments stimuli;

    CSeq7161 triggerSequences, bnc1Sequences, bnc2Sequences, positionSequences, writeCurrentSequences,
        stimulusSequences;
};

} // namespace modules::k7161
