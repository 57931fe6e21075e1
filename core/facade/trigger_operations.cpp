#include "core/facade/trigger_operations.h"

#include "core/sequencer/user/lookup.h"

namespace core {
namespace {

constexpr const ErrorSource& kSource = kFacadeSource;

constexpr std::int16_t kMeasurementLine = 7;
constexpr std::int16_t kBnc1 = static_cast<std::int16_t>(ModuleTrigLineType::bnc1);
constexpr std::int16_t kBnc2 = static_cast<std::int16_t>(ModuleTrigLineType::bnc2);

} // namespace

void TriggerOperations::setDefaultPorts() {
    triggerPort(instrument::kDataGenerator, 0);
    triggerPort(instrument::kParametric, 1);
    triggerPort(instrument::kReadChannel, 2);
    triggerPort(instrument::kOscilloscope, kBnc1);
    triggerPort(instrument::kSpectrumAnalyser, system_.qryVxiTriggerSupport(InstrType::spectrumAnalyser) ? 3 : kBnc2);
    triggerPort(instrument::kOptionalAnalyser, kBnc2);
    if (!chkVxiMeasTriggerSupport()) return;
    system_.setMeasTriggerPort(ModuleTrigLineType{kMeasurementLine});
    sequencer_.updateAll();
}

bool TriggerOperations::chkVxiMeasTriggerSupport() const {
    if (!system_.qryVxiMeasTriggerSupport(InstrType::readChannel)) return false;
    if (!system_.qryVxiMeasTriggerSupport(InstrType::headInterface)) kSource.raise(tkr7300_ERROR_NO_OPTION);
    return true;
}

void TriggerOperations::triggerPort(std::int16_t instrument, std::int16_t line) {
    const InstrType type = getInstrType(instrument);
    const bool goesBack = type == InstrType::none && line == kFormerLine;
    kSource.require(goesBack || (0 <= line && line <= kBnc2));
    if (line == kMeasurementLine && chkVxiMeasTriggerSupport()) kSource.raise(tkr7300_ERROR_INV_TRIG_PORT);
    CTestModuleInfo& inSequences = moduleInfoOf(sequencer_, instrument);

    const ModuleTrigLineType next = goesBack ? formerLine_ : ModuleTrigLineType{line};
    sequencer_.abort();
    if (type == InstrType::none) formerLine_ = inSequences.qryTrig();
    system_.setTriggerPort(type, next);
    inSequences.setTrig(next);
    sequencer_.updateAll();
}

std::int16_t TriggerOperations::triggerPortQ(std::int16_t instrument) const {
    const auto line = static_cast<std::int16_t>(system_.qryTriggerPort(getInstrType(instrument)));
    return line <= kBnc2 ? line : 0;
}

void TriggerOperations::triggerDelayTime(double seconds) {
    sequencer_.abort();
    system_.setTriggerDelay(seconds);
    sequencer_.updateAll();
}

double TriggerOperations::triggerGateTimeQ(std::int16_t sectors) const {
    kSource.require(1 <= sectors && sectors <= kMaxSectors);
    return system_.qryGateTime(sectors) - system_.qryGateMargin();
}

void TriggerOperations::trackOffsetCompPatternState(std::uint16_t on) {
    sequencer_.abort();
    position_.trackOffsetCompPatternState(on);
    ber_.updateGapLength(false);
}

void TriggerOperations::trackOffsetCompPatternGateTime(double seconds) {
    sequencer_.abort();
    position_.trackOffsetCompPatternGateTime(seconds);
    ber_.updateGapLength(false);
}

void TriggerOperations::positionControlState(std::uint16_t on) {
    position_.positionControlState(on);
    ber_.updateGapLength(false);
}

void TriggerOperations::positionControlGateTime(double seconds) {
    position_.positionControlGateTime(seconds);
    ber_.updateGapLength(false);
}

void TriggerOperations::spinStandInterface_indexTriggerDelay(double seconds) {
    sequencer_.abort();
    system_.setIndexTriggerDelay(seconds);
    sequencer_.updateAll();
}

void TriggerOperations::dat_indexDelayMode(std::uint16_t mode) {
    sequencer_.abort();
    system_.setIndexTriggerMode(mode);
}

} // namespace core
