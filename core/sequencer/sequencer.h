// The measurement sequencer of one core: settings, data patterns, built-in measurements and the user's own sequences,
// each a part with the operations of its subject. This class gives them their life cycle and controls the run.
#pragma once

#include "core/interface/core.h"
#include "core/sequencer/built_in/built_in_measurements.h"
#include "core/sequencer/patterns/bert_patterns.h"
#include "core/sequencer/patterns/data_patterns.h"
#include "core/sequencer/settings/head_amp_settings.h"
#include "core/sequencer/settings/position_settings.h"
#include "core/sequencer/settings/precompensation.h"
#include "core/sequencer/settings/read_settings.h"
#include "core/sequencer/settings/write_settings.h"
#include "core/sequencer/user/configuration.h"
#include "core/sequencer/user/parameters.h"
#include "core/sequencer/user/primitives.h"
#include "core/sequencer/user/results.h"
#include "core/sequencer/user/sequences.h"

namespace core {

class CTkr7300Seq {
public:
    explicit CTkr7300Seq(CSysModule& system) : context(system) {}
    ~CTkr7300Seq() { deleteUserObjects(); }

    /// Once, when the modules are open.
    void init();
    /// Makes the patterns and reads the limits of the hardware; follows init() or close().
    void reset();
    /// Deletes the user's objects and all patterns, whatever fails on the way.
    void close();

    // These reach only the run object, so they need no lock.
    void abort() { context.abort(); }
    void wai(double seconds);
    bool seqExecStatusQ() const { return !context.run.isIdle(); }
    void setSeqWaitStartFunc(WaitHook hook, void* user) { context.run.setSeqWaitStartFunc(hook, user); }
    void setSeqWaitStopFunc(WaitHook hook, void* user) { context.run.setSeqWaitStopFunc(hook, user); }

    void checkLastSequenceStatus();

    SequencerContext context;
    ReadSettings read{context};
    WriteSettings write{context};
    HeadAmpSettings headAmp{context};
    PositionSettings position{context};
    DataPatterns patterns{context};
    BertPatterns bertPatterns{context};
    Precompensation precompensation{context, patterns};
    BuiltInMeasurements builtIn{context, patterns};
    UserSequences sequences{context};
    UserConfiguration configuration{context};
    UserPrimitives primitives{context, patterns, bertPatterns};
    UserParameters parameters{context};
    UserResults results{context};

private:
    void updateHeadAmp(std::int32_t changes);
    void deleteUserObjects();
};

} // namespace core
