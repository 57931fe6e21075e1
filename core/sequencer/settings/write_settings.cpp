#include "core/sequencer/settings/write_settings.h"

#include <algorithm>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr std::int16_t kModes[] = {kSenseCurrentMode, kSenseVoltageMode, kSensePowerMode};
constexpr double kLowestBitRate = 50e6;
constexpr Range kReferenceResistances{0.1, 1000.0};

void checkMode(std::int16_t mode) {
    kSource.require(kSenseCurrentMode <= mode && mode <= kSensePowerMode, "sensStimMode");
}

struct StimulusSupport {
    StimulusSupport(CSysModule& system, std::int16_t mode) { system.qrySensStimSupport(mode, &supported, &calibrated); }

    std::uint16_t supported = 0;
    std::uint16_t calibrated = 0;
};

} // namespace

void WriteSettings::reset() {
    const auto first =
        std::ranges::find_if(kModes, [&](auto mode) { return StimulusSupport(system_, mode).supported; });
    mode_ = first != std::end(kModes) ? *first : kModes[0];
    system_.setSensStimMode(mode_);
    readHeadAmpLimits();
    context_.setLimits(TestParameterType::bitRate, rangeOf(system_, &CSysModule::qryChanBitRateRange));
}

void WriteSettings::readHeadAmpLimits() {
    const Range currents = rangeOf(system_, &CSysModule::qryWritCurrRange);
    context_.setLimits(TestParameterType::eraseCurrent, currents);
    context_.setLimits(TestParameterType::writeCurrent, currents);
    for (const std::int16_t mode : kModes) {
        Range stimuli;
        system_.qrySensStimRange(mode, &stimuli.min, &stimuli.max);
        context_.setLimits(senseParameter(mode), stimuli);
    }
}

void WriteSettings::followHeadAmp() {
    readHeadAmpLimits();
    const auto clamp = [&](Parameter& parameter) {
        context_.set(parameter, context_.limits(parameter.qryType()).clamp(parameter.qryValue()));
    };
    clamp(context_.eraseCurrent);
    clamp(context_.writeCurrent);
    std::ranges::for_each(context_.senseStimuli, clamp);
    context_.environment.update(changed::kEraseCurrent | changed::kWriteCurrent | changed::kSenseStimulus);
}

Range WriteSettings::bitRates() const {
    Range rates = rangeOf(system_, &CSysModule::qryChanBitRateRange);
    rates.min = std::max(rates.min, kLowestBitRate);
    return rates;
}

void WriteSettings::channelBitRate(double bitsPerSecond) {
    kSource.require(bitRates().holds(bitsPerSecond));
    context_.set(context_.bitRate, bitsPerSecond);
    system_.setBitRate(bitsPerSecond);
}

void WriteSettings::writeCurrentImmediate(double amperes) {
    kSource.require(writeCurrents().holds(amperes));
    context_.abort();
    system_.writCurrImm(amperes);
}

double WriteSettings::checkedResistance(double ohms) {
    kInterfaceSource.require(kReferenceResistances.holds(ohms));
    return ohms;
}

void WriteSettings::senseStimulusMode(std::int16_t mode) {
    checkMode(mode);
    if (mode == mode_) return;
    const StimulusSupport support(system_, mode);
    if (!support.supported) kSource.raise(tkr7300_ERROR_NSUP_CONF);
    mode_ = mode;
    system_.setSensStimMode(mode);
    context_.environment.update(changed::kSenseStimulus);
    if (!support.calibrated) kSource.raise(tkr7300_ERROR_CAL_FAILED);
}

Range WriteSettings::senseStimuli(std::int16_t mode) const {
    checkMode(mode);
    return context_.limits(senseParameter(mode));
}

void WriteSettings::applyStimulus(std::int16_t modeOfLimits, double stimulus) {
    kSource.require(senseStimuli(modeOfLimits).holds(stimulus));
    context_.abort();
    system_.sensCurrImm(stimulus);
}

} // namespace core
