// Write current and sense stimulus of a K7161, and what the installed amplifier makes of them: its ranges, its read
// gain and its input impedance. The host hears when one of these changes.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/commands.h"
#include "vmxt7161.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

namespace modules::k7161 {

// What no amplifier exceeds: amperes, and by the mode amperes, volts and watts.
inline constexpr Number kWidestWriteCurrent = real(0, 0.5);
inline constexpr std::array<Number, kStimulusModes> kWidestStimulus = {real(-0.1, 0.1), real(-5, 5), real(-0.5, 0.5)};

class Currents {
public:
    Currents(CommandPort& port, std::uint32_t session) : port_(port), session_(session) {}

    /// Only the switch; Amplifier::currStat() does what belongs to it.
    void switchTo(bool on);
    /// Whether they may be on; after a switch that failed, nobody knows.
    bool currStat_Q() const { return state_ != State::off; }
    bool areSurelyOn() const { return state_ == State::on; }
    /// What the host has asked for last. The driver may switch them meanwhile for work of its own.
    void want(bool on) { areWanted_ = on; }
    bool areWanted() const { return areWanted_; }
    /// The module's processor has started anew.
    void noteOff();

    /// Ends a temporary setting: sends the command with its kept numbers. When that fails it is owed, and is sent
    /// before the currents next go on.
    void putBack(const Command& command);
    bool isAnythingOwed() const { return !owed_.empty(); }
    bool areReady() const { return areSurelyOn() && !isAnythingOwed() && untold_ == 0; }
    /// Refuses a run after a failure that has left the head without its currents, or the host with the limits and the
    /// gain of another amplifier: its results would be wrong.
    void requireReady(const char* text);

    void chkWritCurrRange(double amperes);
    void chkSensStimRange(std::int16_t mode, double value);
    // These give the value that the module has set. With the currents off they only check it.
    double writCurrImm(double amperes);
    double sensStimImm(std::int16_t mode, double value);

    void sensStimSupp_Q(std::int16_t mode, std::uint16_t* supported, std::uint16_t* calibrated);
    // These leave 0 and 0, 1 and 50 ohms in their results when they fail.
    void writCurrRange_Q(double* minimum, double* maximum);
    void sensStimRange_Q(std::int16_t mode, double* minimum, double* maximum);
    void readGain_Q(double* gain);
    void inpImp_Q(double* ohms);

    /// Reads what the amplifier can do and calls the host when that has changed. The host may call back into this
    /// session, so no hold on the processor may be open. What a call that throws was to tell, the next one tells.
    void updateHaStatus();
    void setUpdateHeadAmpInfoCallback(vmxt7161_UpdateHeadAmpCallback callback, void* userData);

private:
    struct HaStatus {
        Number writeCurrent = kWidestWriteCurrent;
        std::array<Number, kStimulusModes> stimulus = kWidestStimulus;
        double readGain = 50, inputImpedance = 50;
    };
    double readGain();
    Number readRange(const Command& query, Values values = {});
    void chkRange(double value, const Number& kept, const Command& query, Values values = {});
    std::int32_t readHaStatus();

    CommandPort& port_;
    const std::uint32_t session_;
    enum class State { off, on, unknown };
    std::atomic<State> state_ = State::off;
    bool areWanted_ = false;
    std::vector<const Command*> owed_;
    HaStatus haStatus_;
    std::int32_t everRead_ = 0, unsure_ = 0, untold_ = 0; // items of the status, as the bits of their changes
    vmxt7161_UpdateHeadAmpCallback updateHeadAmpInfoCallback_ = nullptr;
    void* updateHeadAmpInfoUserData_ = nullptr;
};

} // namespace modules::k7161
