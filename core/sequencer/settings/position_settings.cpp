#include "core/sequencer/settings/position_settings.h"

#include "core/errors/recovery.h"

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

template <typename Change>
void PositionSettings::changeTriggerDelay(Change change) {
    const CSysModule::Corrections former = system_.qryCorrections();
    change();
    undoingOnFailure([&] { system_.setTriggerDelay(system_.qrySysTrigDelay(TestMainTrigDelayMode::automatic)); },
                     [&] { system_.setCorrections(former); });
    context_.updateGate();
}

void PositionSettings::trackOffsetCompPatternState(std::uint16_t on) {
    changeTriggerDelay([&] { system_.setTrackOffsetCompPatternState(on); });
}

void PositionSettings::trackOffsetCompPatternGateTime(double seconds) {
    changeTriggerDelay([&] { system_.setTrackOffsetCompPatternGateTime(seconds); });
}

void PositionSettings::positionControlState(std::uint16_t on) {
    changeTriggerDelay([&] { system_.setPositionControlState(on); });
}

void PositionSettings::positionControlGateTime(double seconds) {
    changeTriggerDelay([&] { system_.setPositionControlGateTime(seconds); });
}

double PositionSettings::systemTriggerDelayQ(std::int16_t mode) const {
    return system_.qrySysTrigDelay(enumerated<TestMainTrigDelayMode>(mode, 2));
}

} // namespace core
