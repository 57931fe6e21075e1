#include "core/system/system_module.h"

#include "core/errors/recovery.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace core {

namespace {

constexpr double kSecondsPerMinute = 60;
constexpr double kRevolutionOverlap = 1e-5; // of a gate that goes all round

// The head interface's lines to its own parts, and the one that starts the read channel's measurement.
constexpr ModuleTrigLineType kHeadPositionLine{10}, kWriteCurrentLine{11}, kSenseStimulusLine{12}, kMeasurementLine{16};

} // namespace

// Spindle speed

void CSysModule::setRpm(std::int32_t rpm) {
    const bool downFace = !isSsDrvUpFace();
    // The disk must not turn faster or slower than the gates are timed for.
    undoingOnFailure(
        [&] {
            setSsRpm(downFace, rpm);
            updateSpindleSpeedInfo(rpm);
        },
        [&] { setSsRpm(downFace, timing_.rpm); });
}

void CSysModule::updateSpindleSpeedInfo(std::int32_t rpm) {
    std::int32_t min = 0, max = 0;
    qrySsIfRpmRange(&min, &max);
    kSource.require(rpm <= max, "RPM");

    double unused = 0, longestWrite = 0, longestRead = 0;
    qryDatGenTrigRange(&unused, &unused, &unused, &longestWrite);
    qryParamTrigRange(&unused, &unused, &unused, &longestRead);
    const auto slowest = static_cast<std::int32_t>(std::ceil(kSecondsPerMinute / std::min(longestWrite, longestRead)));
    const std::int32_t gateRpm = std::max({rpm, min, slowest});
    setSsIfRpm(gateRpm);
    timing_.gateRpm = gateRpm;
    timing_.rpm = rpm;
}

double CSysModule::convTimeToLen(double radius, double time) const {
    return timing_.rpm * radius * time * 2 * std::numbers::pi / kSecondsPerMinute;
}

double CSysModule::convLenToTime(double radius, double length) const {
    const double velocity = convTimeToLen(radius, 1.0);
    return velocity == 0 ? 0 : length / velocity;
}

// Gates

double CSysModule::qryGateTime(int sectors) const {
    return (kSecondsPerMinute / timing_.gateRpm - timing_.triggerDelay) / std::max(sectors, 1);
}

double CSysModule::qryGateTime(int sectors, MainTrigDelayMode mode) const {
    return (kSecondsPerMinute / timing_.gateRpm - qrySysTrigDelay(mode)) / std::max(sectors, 1);
}

void CSysModule::qryReadGateMargin(double& before, double& after) const {
    before = 2e-4;
    after = 1e-5;
}

void CSysModule::qrySensCurrGateMargin(double& before, double& after) const {
    before = 1e-3;
    after = 1e-5;
}

void CSysModule::calcGateTiming(int sectors, double startMargin, double endMargin, double startFraction,
                                double lengthFraction, double& delay, double& aperture) const {
    const double sector = qryGateTime(sectors);
    delay = sector * startFraction;
    aperture = sector * lengthFraction;
    if (delay < startMargin) {
        aperture -= startMargin - delay;
        delay = startMargin;
    }
    const double end = sector - (endMargin + qryGateMargin());
    if (delay + aperture > end) aperture = end - delay;
    aperture = std::max(aperture, 0.0);
    if (lengthFraction < 0 && sectors == 1) aperture = sector + kRevolutionOverlap;
}

void CSysModule::calcGateTiming(int sectors, GateMode mode, double minDelay, double endMargin, double minAperture,
                                double wantedDelay, double wantedAperture, double& delay, double& aperture,
                                bool strict) const {
    const double sector = qryGateTime(sectors), end = sector - endMargin;
    switch (mode) {
    case GateMode::wholeSector:
        delay = minDelay;
        aperture = end - minDelay;
        break;
    case GateMode::fractions:
        delay = sector * wantedDelay;
        aperture = sector * wantedAperture;
        break;
    case GateMode::delayAndAperture:
        delay = wantedDelay;
        aperture = wantedAperture;
        break;
    case GateMode::delayAndGap:
        delay = wantedDelay;
        aperture = sector - wantedDelay - wantedAperture;
        break;
    }
    kSource.require(aperture >= minAperture, "Aperture Time");
    // The only gate of a revolution may reach into the next one.
    const double latest = sectors <= 1 && !strict ? HUGE_VAL : end;
    kSource.require(within(delay, minDelay, latest), "Trigger Delay");
    kSource.require(0 < aperture && aperture <= latest, "Aperture Time");
    // The whole sector fits by its making, however the sum is rounded.
    kSource.require(mode == GateMode::wholeSector || delay + aperture <= latest, "Trigger Delay + Aperture Time");
}

// Trigger delays

/// A sequence sends its delay only when that differs from the one remembered here. So a change that fails half-way is
/// taken back, or the next write could begin early and run over the marks at the start of the revolution.
void CSysModule::changeMainTriggerDelay(double delay) {
    change([&] { setSsIfMainTriggerDelay(delay); },
           [this] { setSsIfMainTriggerDelay(timing_.triggerDelay + timing_.indexDelay); });
}

void CSysModule::setTriggerDelay(double delay) {
    changeMainTriggerDelay(delay + timing_.indexDelay);
    timing_.triggerDelay = delay;
}

void CSysModule::setIndexTriggerDelay(double delay) {
    changeMainTriggerDelay(timing_.triggerDelay + delay);
    timing_.indexDelay = delay;
}

double CSysModule::qrySysTrigDelay(MainTrigDelayMode mode) const {
    const double least = qrySsIfMainTriggerDelayMin();
    const bool automatic = mode == MainTrigDelayMode::automatic;
    if (mode == MainTrigDelayMode::trackOffsetCompensation || (automatic && corrections_.compensation.state))
        return least + corrections_.compensation.gateTime;
    return automatic && corrections_.positionControl.state ? least + corrections_.positionControl.gateTime : least;
}

void CSysModule::setTrackOffsetCompPatternState(std::uint16_t on) {
    corrections_.compensation.state = on;
    if (on) corrections_.positionControl.state = 0;
}

void CSysModule::setPositionControlState(std::uint16_t on) {
    corrections_.positionControl.state = on;
    if (on) corrections_.compensation.state = 0;
}

// Trigger lines

bool CSysModule::qryVxiTriggerSupport(InstrType instrument) const {
    switch (instrument) {
    case InstrType::dataGenerator:
    case InstrType::parametric:
    case InstrType::readChannel:
    case InstrType::dualCounter:
        return true;
    case InstrType::spectrumAnalyser:
        return qrySaVxiTriggerSupport();
    default:
        requireTriggered(instrument);
        return false;
    }
}

void CSysModule::requireTriggered(InstrType instrument) {
    kSource.require(InstrType::dataGenerator <= instrument && instrument <= InstrType::none &&
                    instrument != InstrType::spinstand);
}

void CSysModule::setTriggerPort(InstrType instrument, ModuleTrigLineType line) {
    requireTriggered(instrument);
    change([&] { sendTriggerPort(instrument, line); },
           [this, instrument] {
               if (triggerPorts_.contains(instrument)) sendTriggerPort(instrument, triggerPorts_[instrument]);
           });
    triggerPorts_[instrument] = line;
}

void CSysModule::sendTriggerPort(InstrType instrument, ModuleTrigLineType line) {
    if (instrument == InstrType::dataGenerator) setDatGenTrigPort(line);
    if (instrument == InstrType::parametric) setParamTrigPort(line);
    if (instrument == InstrType::readChannel) qryBertArmingSupport() ? setBertArmPort(line) : setBertTrigPort(line);
    if (instrument == InstrType::spectrumAnalyser) setSaTrigPort(line);
    if (instrument == InstrType::dualCounter) setDualCounArmPort(line);
}

ModuleTrigLineType CSysModule::qryTriggerPort(InstrType instrument) const {
    requireTriggered(instrument);
    auto port = triggerPorts_.find(instrument);
    return port != triggerPorts_.end() ? port->second : ModuleTrigLineType::none;
}

bool CSysModule::qryVxiMeasTriggerSupport(InstrType instrument) const {
    if (instrument == InstrType::headInterface) return qrySsIfMeasTrigSupport();
    return instrument == InstrType::readChannel && qryBertArmingSupport();
}

void CSysModule::setMeasTriggerPort(ModuleTrigLineType line) {
    setSsIfMeasTrigDest(line);
    measTriggerPort_ = line;
    if (qryBertArmingSupport()) setBertTrigPort(line);
}

std::int16_t CSysModule::qryTrigPat(const TriggerUse& use) const {
    const std::pair<bool, ModuleTrigLineType> lines[] = {
        {use.move, kHeadPositionLine},
        {use.read, kSenseStimulusLine},
        {use.write, kWriteCurrentLine},
        {use.dataGenerator, qryTriggerPort(InstrType::dataGenerator)},
        {use.parametric, qryTriggerPort(InstrType::parametric)},
        {use.oscilloscope, qryTriggerPort(InstrType::oscilloscope)},
        {use.spectrumAnalyser, qryTriggerPort(InstrType::spectrumAnalyser)},
        {use.spectrumAnalyser, ModuleTrigLineType::bnc2},
        {use.gateOutput, qryTriggerPort(InstrType::none)},
        {use.readChannel, qryTriggerPort(InstrType::readChannel)},
        {use.dualCounter, qryTriggerPort(InstrType::dualCounter)},
        {use.optSpectrumAnalyser, qryTriggerPort(InstrType::optSpectrumAnalyser)},
        {use.readChannel && measTriggerPort_ != ModuleTrigLineType::none, kMeasurementLine},
    };
    std::uint16_t pattern = 0;
    for (auto [used, line] : lines)
        pattern |= qrySsIfTrigPat(used, line);
    return static_cast<std::int16_t>(pattern);
}

std::int32_t CSysModule::qryMaxRepCoun() const { return std::min(qryBertMaxRepCoun(), qrySsIfTrigRepCounMax()); }

} // namespace core
