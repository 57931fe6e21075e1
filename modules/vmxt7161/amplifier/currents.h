// Write current and sense stimulus of a K7161, and what the installed amplifier makes of them: its ranges, its read
// gain and its input impedance. The host hears when one of these changes.
#pragma once

#include "modules/common/dsp/command_port.h"
#include "modules/vmxt7161/commands.h"
#include "vmxt7161.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace modules::k7161 {

// What no amplifier exceeds: amperes, and by the mode amperes, volts and watts.
inline constexpr Number kWidestWriteCurrent = real(0, 0.5);
inline constexpr std::array<Number, kStimulusModes> kWidestStimulus = {real(-0.1, 0.1), real(-5, 5), real(-0.5, 0.5)};

class Currents {
public:
    Currents(CommandPort& port, std::uint32_t session) : port_(port), session_(session) {}

    /// Only the switch; Amplifier::currStat() does what belongs to it.
    void switchTo(bool on);
    bool currStat_Q() const { return isOn_; }
    /// The module's processor has started anew.
    void noteOff() { isOn_ = false; }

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
    /// session, so no hold on the processor may be open.
    void updateHaStatus();
    void setUpdateHeadAmpInfoCallback(vmxt7161_UpdateHeadAmpCallback callback, void* userData);

private:
    struct HaStatus {
        Number writeCurrent = kWidestWriteCurrent;
        std::array<Number, kStimulusModes> stimulus = kWidestStimulus;
        double readGain = 50, inputImpedance = 50;
    };
    Number readRange(const Command& query, Values values = {});
    HaStatus readHaStatus();

    CommandPort& port_;
    const std::uint32_t session_;
    std::atomic<bool> isOn_ = false;
    HaStatus haStatus_;
    vmxt7161_UpdateHeadAmpCallback updateHeadAmpInfoCallback_ = nullptr;
    void* updateHeadAmpInfoUserData_ = nullptr;
};

} // namespace modules::k7161
