// What all parts of the sequencer stand on: the instruments, the run object, the environment of test sequences and the
// settings that sequences take as their defaults. It also carries changes of the system into that environment, so that
// a sequence that is set up is programmed again before its next run.
#pragma once

#include "core/interface/codes.h"
#include "core/sequence/sequence.h"
#include "core/sequencer/range.h"
#include "core/sequencer/seq_thread.h"
#include "core/system/system_module.h"

#include <array>
#include <cstdint>

namespace core {

inline constexpr ErrorSource kSequencerSource{"..\\ctkr7300seq"};
/// For the few checks that the interface makes itself.
inline constexpr ErrorSource kInterfaceSource{"..\\ctkr7300core"};

using Parameter = CTestParameter<double>;

struct TKR7300CORE_API SequencerContext {
    explicit SequencerContext(CSysModule& system);

    /// Every setting does this before it acts. Inside the running sequence it does nothing.
    void abort() { run.abort(); }
    /// For what cannot be done beside a run: fails when a hook of the running sequence asks for it.
    void endRun() {
        run.requireOutsideRun();
        abort();
    }
    /// To its end, on this thread.
    void execute(CTestSeqBase& sequence) { run.exec(&sequence, true); }

    Range limits(TestParameterType type) const;
    void setLimits(TestParameterType type, Range range);
    void set(Parameter& parameter, double value) {
        abort();
        parameter.setValue(value);
    }

    void updateAll();
    void updateAmpGain();
    void updateHeadRadius();
    void updateSpindleSpeed();
    void updateGate() { environment.update(changed::kGate); }
    void settingChange();

    CSysModule& system;
    CSeqThread run{true};
    CTestEnvironment environment;

    // The hardware gets these when a sequence runs.
    Parameter bitRate{&environment, TestParameterType::bitRate};
    Parameter eraseCurrent{&environment, TestParameterType::eraseCurrent};
    Parameter writeCurrent{&environment, TestParameterType::writeCurrent};
    /// By SenseStimulusMode.
    std::array<Parameter, 3> senseStimuli{{{&environment, TestParameterType::senseCurrent},
                                           {&environment, TestParameterType::senseVoltage},
                                           {&environment, TestParameterType::sensePower}}};
    Parameter writeTrackOffset{&environment, TestParameterType::headPosition};
    Parameter readTrackOffset{&environment, TestParameterType::headPosition};
    /// By order; that of order 0 stays 0.
    std::array<Parameter, 4> precompDelays{{{&environment, TestParameterType::precompensation0},
                                            {&environment, TestParameterType::precompensation1},
                                            {&environment, TestParameterType::precompensation2},
                                            {&environment, TestParameterType::precompensation3}}};
};

/// A client's number as one of the enumerations that count from 0 to `last`.
template <typename Enumeration>
Enumeration enumerated(std::int16_t number, std::int16_t last, ErrorSource::Line at = ErrorSource::Line::current()) {
    kSequencerSource.require(0 <= number && number <= last, "", "", at);
    return static_cast<Enumeration>(number);
}

inline auto sensePolarityOf(std::int16_t mode) { return enumerated<ModuleSensCurrPolModeType>(mode, 2); }
inline auto writePolarityOf(std::int16_t mode) { return enumerated<ModuleWritDataPolModeType>(mode, 1); }

} // namespace core
