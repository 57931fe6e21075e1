#include "modules/vmxt7161/amplifier/currents.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/recovery.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace modules::k7161 {

namespace {

enum Change : std::int32_t { kReadGainChanged = 0x01, kImpedanceChanged = 0x02, kRangeChanged = 0x20 };

constexpr int kRangeDigits = 5;

/// Half away from zero.
double roundToDigits(double value, int digits) {
    if (value == 0) return 0;
    const double scale = std::pow(10, std::ceil(-std::log10(std::abs(value))) + digits - 1);
    return std::copysign(std::floor(std::abs(value) * scale + 0.5), value) / scale;
}

/// Not-a-number is no change.
bool differs(double before, double now) { return before < now || before > now; }
bool isSameRange(const Number& before, const Number& now) {
    return !differs(before.lowest, now.lowest) && !differs(before.highest, now.highest);
}

} // namespace

/// The module may have carried out a command whose answer was lost, and currents that count as off must not flow.
void Currents::switchTo(bool on) {
    auto send = [this](bool state) { port_.run(command::currStat, valuesOf(state)); };
    platform::undoingOnFailure([&] { send(on); },
                               [&] {
                                   if (on && !isOn_) send(false);
                               });
    isOn_ = on;
}

void Currents::chkWritCurrRange(double amperes) { port_.errors.require(haStatus_.writeCurrent.allows(amperes)); }

void Currents::chkSensStimRange(std::int16_t mode, double value) {
    if (port_.read<std::int16_t>(command::sensStimSupp_Q, valuesOf(mode)) == 0)
        port_.errors.errorReport(kUnsupported, "Sense Stimulus Mode %s (%i)");
    port_.errors.require(0 <= mode && mode < kStimulusModes, kInvalidParameterAt);
    port_.errors.require(haStatus_.stimulus[mode].allows(value));
}

double Currents::writCurrImm(double amperes) {
    chkWritCurrRange(amperes);
    return isOn_ ? port_.read<double>(command::writCurrImm, {amperes}) : amperes;
}

double Currents::sensStimImm(std::int16_t mode, double value) {
    chkSensStimRange(mode, value);
    return isOn_ ? port_.read<double>(command::sensStimImm, valuesOf(mode, value)) : value;
}

void Currents::sensStimSupp_Q(std::int16_t mode, std::uint16_t* supported, std::uint16_t* calibrated) {
    CDspExecParam answer = port_.run(command::sensStimSupp_Q, valuesOf(mode));
    const bool isSupported = answer.popReturnValue<std::int16_t>() != 0;
    *calibrated = answer.popReturnValue<std::int16_t>() != 0;
    *supported = isSupported;
}

Number Currents::readRange(const Command& query, Values values) {
    CDspExecParam answer = port_.run(query, values);
    const double lowest = roundToDigits(answer.popReturnValue<double>(), kRangeDigits);
    return real(lowest, roundToDigits(answer.popReturnValue<double>(), kRangeDigits));
}

void Currents::writCurrRange_Q(double* minimum, double* maximum) {
    *minimum = *maximum = 0;
    const Number range = readRange(command::writCurrRange_Q);
    give({range.lowest, range.highest}, minimum, maximum);
}

void Currents::sensStimRange_Q(std::int16_t mode, double* minimum, double* maximum) {
    *minimum = *maximum = 0;
    const Number range = readRange(command::sensStimRange_Q, valuesOf(mode));
    give({range.lowest, range.highest}, minimum, maximum);
}

void Currents::readGain_Q(double* gain) {
    *gain = 1;
    *gain = port_.read<double>(command::readGain_Q);
}

void Currents::inpImp_Q(double* ohms) {
    *ohms = HaStatus().inputImpedance;
    *ohms = port_.read<double>(command::inpImp_Q);
}

/// A range that can't be read stays as it was known last: the widest one would let through what burns a head.
Currents::HaStatus Currents::readHaStatus() {
    HaStatus now{haStatus_.writeCurrent, haStatus_.stimulus};
    platform::ignoreErrors([&] { now.writeCurrent = readRange(command::writCurrRange_Q); });
    for (std::int16_t mode = 0; mode < kStimulusModes; ++mode)
        platform::ignoreErrors([&] { now.stimulus[mode] = readRange(command::sensStimRange_Q, valuesOf(mode)); });
    platform::ignoreErrors([&] { now.readGain = port_.read<double>(command::readGain_Q); });
    platform::ignoreErrors([&] { now.inputImpedance = port_.read<double>(command::inpImp_Q); });
    return now;
}

void Currents::updateHaStatus() {
    const HaStatus now = readHaStatus();
    const HaStatus before = std::exchange(haStatus_, now);
    std::int32_t changes = 0;
    if (!isSameRange(before.writeCurrent, now.writeCurrent) ||
        !std::ranges::equal(before.stimulus, now.stimulus, isSameRange))
        changes |= kRangeChanged;
    if (differs(before.readGain, now.readGain)) changes |= kReadGainChanged;
    if (differs(before.inputImpedance, now.inputImpedance)) changes |= kImpedanceChanged;
    if (changes != 0 && updateHeadAmpInfoCallback_)
        updateHeadAmpInfoCallback_(session_, changes, updateHeadAmpInfoUserData_);
}

void Currents::setUpdateHeadAmpInfoCallback(vmxt7161_UpdateHeadAmpCallback callback, void* userData) {
    updateHeadAmpInfoCallback_ = callback;
    updateHeadAmpInfoUserData_ = userData;
}

} // namespace modules::k7161
