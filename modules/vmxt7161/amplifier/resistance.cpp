#include "modules/vmxt7161/amplifier/resistance.h"

#include "modules/vmxt7161/statuses.h"
#include "platform/clock.h"
#include "platform/recovery.h"

#include <chrono>
#include <cmath>

namespace modules::k7161 {

namespace {

constexpr char kText[] = "measDCR()";
constexpr auto kSettlingTime = std::chrono::milliseconds(20);
constexpr std::uint16_t kMonitorChannel = 1;

} // namespace

void Resistance::measDCR(std::int16_t element, std::int16_t mode, double stimulus, double* ohms) {
    *ohms = 0;
    port_.errors.require(element == kWriteElement || element == kSenseElement, kText);
    const bool wereOn = currents_.areSurelyOn();
    if (!wereOn) amplifier_.switchOn();
    Reading reading{};
    platform::followedBy(
        [&] { reading = element == kWriteElement ? readWriteElement(stimulus) : readSenseElement(mode, stimulus); },
        [&] {
            if (!wereOn || currents_.isAnythingOwed()) currents_.switchTo(false);
        });
    *ohms =
        port_.read<double>(command::calcDCR, valuesOf(element, std::abs(reading.stimulus), std::abs(reading.volts)));
}

/// A write current flows only while the gate is open, and is a direct one only without changes of the data.
Resistance::Reading Resistance::readWriteElement(double amperes) {
    Reading reading{currents_.writCurrImm(amperes), 0};
    withSetting(command::bufBdWritDataSour, valuesOf(kConstantWriteData, kConstantWriteData), [&] {
        withSetting(command::writGateSour, valuesOf(kGateHeldOpen), [&] {
            platform::sleepFor(kSettlingTime);
            reading.volts = readMonitor(kWriteMonitor);
        });
    });
    return reading;
}

Resistance::Reading Resistance::readSenseElement(std::int16_t mode, double stimulus) {
    if (port_.read<std::int16_t>(command::stimModeSuppDCR_Q, valuesOf(mode)) == 0)
        port_.errors.errorReport(kUnsupported, kText);
    Reading reading{currents_.sensStimImm(mode, stimulus), 0};
    platform::sleepFor(kSettlingTime);
    const auto leave = [&] { currents_.putBack(command::sensDCRMeasPostSeq); };
    platform::Status refusal = 0; // leaves nothing to undo, unlike an answer that is lost
    platform::undoingOnFailure([&] { refusal = port_.attempt(command::sensDCRMeasPreSeq).status(); }, leave);
    port_.errors.check(refusal, kPlace);
    platform::followedBy([&] { reading.volts = readMonitor(kSenseMonitor); }, leave);
    return reading;
}

/// A reading counts only when the amplifier was in order meanwhile.
double Resistance::readMonitor(MonitorSource source) {
    std::int32_t adcCount = 0;
    double volts = 0;
    withSetting(command::bufBdDCMonSour, valuesOf(source),
                [&] { boards_.bufBdDcMon_Q(kMonitorChannel, &adcCount, &volts); });
    port_.errors.check(amplifier_.headAmpStatus_Q(), kText);
    return volts;
}

/// Also a setting whose answer was lost is put back: the module may have taken it.
void Resistance::withSetting(const Command& setting, Values values, const std::function<void()>& work) {
    platform::followedBy(
        [&] {
            port_.run(setting, values);
            work();
        },
        [&] { currents_.putBack(setting); });
}

void Resistance::setReference(const Command* reference, double ohms) {
    port_.set(*reference, {ohms});
    currents_.updateHaStatus();
}

} // namespace modules::k7161
