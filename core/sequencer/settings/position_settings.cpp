#include "core/sequencer/settings/position_settings.h"

namespace core {

void PositionSettings::readLimits() {
    context_.setLimits(TestParameterType::headPosition, rangeOf(system_, &CSysModule::qryTrackOffsetRange));
}

void PositionSettings::trackOffsetImmediate(double meters) {
    kSequencerSource.require(context_.limits(TestParameterType::headPosition).holds(meters));
    context_.abort();
    system_.headPosImm(meters);
}

void PositionSettings::trackOffsetCompValue(double meters) {
    kSequencerSource.require(context_.limits(TestParameterType::headPosition).holds(meters));
    context_.abort();
    system_.setHeadPosZero(meters);
}

void PositionSettings::trackOffsetCompPatternState(std::uint16_t on) {
    system_.setTrackOffsetCompPatternState(on);
    updateTriggerDelay();
}

void PositionSettings::trackOffsetCompPatternGateTime(double seconds) {
    system_.setTrackOffsetCompPatternGateTime(seconds);
    updateTriggerDelay();
}

void PositionSettings::positionControlState(std::uint16_t on) {
    system_.setPositionControlState(on);
    updateTriggerDelay();
}

void PositionSettings::positionControlGateTime(double seconds) {
    system_.setPositionControlGateTime(seconds);
    updateTriggerDelay();
}

double PositionSettings::systemTriggerDelayQ(std::int16_t mode) const {
    return system_.qrySysTrigDelay(enumerated<TestMainTrigDelayMode>(mode, 2));
}

void PositionSettings::updateTriggerDelay() {
    system_.setTriggerDelay(system_.qrySysTrigDelay(TestMainTrigDelayMode::automatic));
    context_.updateGate();
}

} // namespace core
