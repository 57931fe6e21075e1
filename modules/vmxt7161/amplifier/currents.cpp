#include "modules/vmxt7161/amplifier/currents.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/recovery.h"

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
bool differs(const Number& before, const Number& now) {
    return differs(before.lowest, now.lowest) || differs(before.highest, now.highest);
}

} // namespace

/// The module may have carried out a command whose answer was lost, and currents that count as off must not flow.
void Currents::switchTo(bool on) {
    for (; on && isAnythingOwed(); owed_.pop_back())
        port_.run(*owed_.back(), port_.kept(*owed_.back()));
    const bool wereOff = state_.exchange(State::unknown) == State::off;
    platform::undoingOnFailure([&] { port_.run(command::currStat, valuesOf(on)); },
                               [&] {
                                   if (wereOff && on) switchTo(false);
                                   if (wereOff && !on) state_ = State::off;
                               });
    state_ = on ? State::on : State::off;
}

void Currents::noteOff() {
    state_ = State::off;
    areWanted_ = false;
    owed_.clear();
}

void Currents::putBack(const Command& command) {
    platform::undoingOnFailure([&] { port_.run(command, port_.kept(command)); }, [&] { owed_.push_back(&command); });
}

void Currents::requireReady(const char* text) {
    if ((areWanted_ || currStat_Q()) && !areReady()) port_.errors.errorReport(kAmplifierFailed, text);
}

/// A range that the last refresh could not read may have become narrower.
void Currents::chkRange(double value, const Number& kept, const Command& query, Values values) {
    port_.errors.require(kept.allows(value));
    if (unsure_ & kRangeChanged) port_.errors.require(readRange(query, values).allows(value));
}

void Currents::chkWritCurrRange(double amperes) { chkRange(amperes, haStatus_.writeCurrent, command::writCurrRange_Q); }

void Currents::chkSensStimRange(std::int16_t mode, double value) {
    if (port_.read<std::int16_t>(command::sensStimSupp_Q, valuesOf(mode)) == 0)
        port_.errors.errorReport(kUnsupported, "Sense Stimulus Mode %s (%i)");
    port_.errors.require(0 <= mode && mode < kStimulusModes, kInvalidParameterAt);
    chkRange(value, haStatus_.stimulus[mode], command::sensStimRange_Q, valuesOf(mode));
}

double Currents::writCurrImm(double amperes) {
    chkWritCurrRange(amperes);
    return currStat_Q() ? port_.read<double>(command::writCurrImm, {amperes}) : amperes;
}

double Currents::sensStimImm(std::int16_t mode, double value) {
    chkSensStimRange(mode, value);
    return currStat_Q() ? port_.read<double>(command::sensStimImm, valuesOf(mode, value)) : value;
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

/// The host scales every amplitude by it. An amplifier that inverts has a negative one.
double Currents::readGain() {
    constexpr double largest = 1e6; // more is no sensible answer
    const double gain = port_.read<double>(command::readGain_Q);
    if (!(std::abs(gain) <= largest)) throw platform::Failure{driver_status::kNoAnswer};
    return gain;
}

void Currents::readGain_Q(double* gain) {
    *gain = 1;
    *gain = readGain();
}

void Currents::inpImp_Q(double* ohms) {
    *ohms = HaStatus().inputImpedance;
    *ohms = port_.read<double>(command::inpImp_Q);
}

/// Gives what has changed. An item that can't be read stays as it was known last, since the widest range would let
/// through what burns a head. Unless it could never be read, it counts as changed now and the next time: the host
/// asks for it itself, and then knows more than is kept here.
std::int32_t Currents::readHaStatus() {
    std::int32_t changes = std::exchange(unsure_, 0);
    auto take = [&](Change item, auto& kept, auto read) {
        platform::FirstError error;
        error.attempt([&] {
            const auto now = read();
            if (differs(std::exchange(kept, now), now)) changes |= item;
            everRead_ |= item;
        });
        if (error.occurred()) unsure_ |= item & everRead_;
    };
    take(kRangeChanged, haStatus_.writeCurrent, [&] { return readRange(command::writCurrRange_Q); });
    for (std::int16_t mode = 0; mode < kStimulusModes; ++mode)
        take(kRangeChanged, haStatus_.stimulus[mode],
             [&] { return readRange(command::sensStimRange_Q, valuesOf(mode)); });
    take(kReadGainChanged, haStatus_.readGain, [&] { return readGain(); });
    take(kImpedanceChanged, haStatus_.inputImpedance, [&] { return port_.read<double>(command::inpImp_Q); });
    return changes | unsure_;
}

void Currents::updateHaStatus() {
    const std::int32_t changes = readHaStatus() | std::exchange(untold_, 0);
    if (changes == 0 || !updateHeadAmpInfoCallback_) return;
    platform::undoingOnFailure([&] { updateHeadAmpInfoCallback_(session_, changes, updateHeadAmpInfoUserData_); },
                               [&] { untold_ |= changes; });
}

void Currents::setUpdateHeadAmpInfoCallback(vmxt7161_UpdateHeadAmpCallback callback, void* userData) {
    updateHeadAmpInfoCallback_ = callback;
    updateHeadAmpInfoUserData_ = userData;
    untold_ = 0; // a new host begins with the amplifier as it is
}

} // namespace modules::k7161
