// The head amplifier behind the simulated K7161, as the blocks of its definition make it: ranges from the calibration,
// gain and impedance from the table's cell that its registers choose. It leaves the factory with a saved definition
// that agrees with the files in config/headamp.
#pragma once

#include "modules/vmxt7161/definition/blocks.h"
#include "rig/bus/dsp_module.h"

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <vector>

namespace rig::k7161 {

class Amplifier {
public:
    using Words = std::vector<std::uint32_t>;

    /// `module` hears of harm.
    explicit Amplifier(Instrument& module);
    /// Back to the saved blocks, with the currents off.
    void restart();
    /// False for a command that is not about the amplifier.
    bool execute(DspCommand& command);

    // What a sequence sets; a value outside the range is taken to its end, and a stronger one is harm. They give
    // what was set.
    double setWriteCurrent(double amperes);
    double setStimulus(std::int32_t mode, double value);

    // What reaches the head, and what becomes of its signal.
    bool areCurrentsOn() const { return areCurrentsOn_; }
    double writeAmperes() const { return areCurrentsOn_ ? writeAmperes_ : 0; }
    double senseAmperes() const;
    std::int32_t channel() const { return channels_[0]; }
    std::int32_t polarity() const { return polarity_; }
    double readGain() const { return gainCell().gain; }
    /// What the buffer board's monitor shows of the sense element.
    double senseMonitorVolts() const;

    const Words& block(std::uint32_t code) { return blocks_[code]; }
    void invalidate(std::int16_t kind) { invalidKinds_.insert(kind); }
    void setFault(std::int16_t code, std::uint16_t bits) { fault_ = {code, bits}; }

private:
    bool executeOnBlocks(DspCommand& command);
    bool executeOnCurrents(DspCommand& command);
    bool executeOnChip(DspCommand& command);

    void take(std::uint32_t code, Words words);
    void giveBlock(std::uint32_t code, DspCommand& command);
    std::int16_t statusOf(std::int16_t kind) const;
    bool supports(std::int32_t mode) const;
    const modules::k7161::calLine_t& senseLine(std::int32_t mode) const;
    double admit(const char* what, double value, const modules::k7161::calLine_t& line);
    bool biasesWithVoltage() const;
    double ohms(std::int32_t element, double stimulus, double volts) const;
    void moveRegisterField(DspCommand& command);
    std::int32_t valueOf(const modules::k7161::RoleMap& role) const;
    modules::k7161::GainCell gainCell() const;

    Instrument& module_;
    std::map<std::uint32_t, Words> blocks_, savedBlocks_; // by block code, as they came
    std::set<std::int16_t> invalidKinds_;
    modules::k7161::haBdDefInfo_t board_;
    modules::k7161::haIcDepInfo_t ic_{};
    modules::k7161::haCalInfo_t calibration_;

    std::array<std::uint16_t, 32> registers_{};
    std::array<bool, 3> lines_{};            // the two outputs, then the line that goes both ways
    std::array<std::int32_t, 2> channels_{}; // active, dummy
    std::int32_t polarity_ = 0;
    struct {
        std::int16_t code;
        std::uint16_t bits;
    } fault_{};

    bool areCurrentsOn_ = false;
    double writeAmperes_ = 0;
    std::int32_t stimulusMode_ = 0;
    double stimulus_ = 0;
};

} // namespace rig::k7161
