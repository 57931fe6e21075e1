#include "core/sequencer/settings/read_settings.h"

#include <cmath>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

constexpr Range kFilters{0, 3};
constexpr Range kThresholdLevels{0.2, 0.8};
constexpr Range kSamplePhases{-90.0, 90.0};
constexpr std::int32_t kLeastOverSampling = 4;
constexpr std::int32_t kLeastAverage = 3;

// What a threshold is a fraction of. The parametric module calls the first automatic.
constexpr std::int16_t kOfMeasuredPeak = 1, kOfReference = 2;

void checkThreshold(double level, std::int16_t mode) {
    kSource.require(kThresholdLevels.holds(level) && (mode == kOfMeasuredPeak || mode == kOfReference));
}

} // namespace

std::int16_t ReadSettings::checkedFilter(std::int16_t filter) {
    kSource.require(kFilters.holds(filter));
    return filter;
}

// The modules get the nearest level that they take, so any will do. But it is kept and sent again with every new gain.
double ReadSettings::checkedLevel(double volts) {
    kSource.require(!std::isnan(volts));
    return volts;
}

void ReadSettings::selectFilter(std::int16_t filter) {
    checkedFilter(filter);
    idleSystem().setFilterSelect(filter);
    context_.updateAmpGain();
}

void ReadSettings::filterGain(double decibels) {
    idleSystem().setFilterGain(decibels);
    context_.updateAmpGain();
}

void ReadSettings::ampGain(double gain) {
    idleSystem().setAmpGain(gain);
    context_.updateAmpGain();
}

void ReadSettings::isolatedPulseReference(double amplitude, double width) {
    kSource.require(amplitude > 0 && width > 0);
    idleSystem().setIsolatedPulseReference(amplitude, width);
    context_.environment.updateIsoPulseRef();
    context_.updateAmpGain();
}

void ReadSettings::measurementMode(std::int16_t mode) {
    kSource.require(mode == 0 || mode == 1);
    idleSystem().setAutoRangeMode(mode == 0);
    context_.environment.updateRangMode();
    context_.updateAmpGain();
}

void ReadSettings::inputRange(double volts) {
    kSource.require(volts > 0);
    idleSystem().setInputRange(volts);
    context_.environment.updateInpRange();
    context_.updateAmpGain();
}

void ReadSettings::pwReference(double seconds) {
    Range range;
    pwReferenceRangeQ(&range.min, &range.max);
    kSource.require(range.holds(seconds));
    idleSystem().setPwReference(seconds);
}

void ReadSettings::pwThreshold(double level, std::int16_t mode) {
    checkThreshold(level, mode);
    idleSystem().setPwThreshold(level, mode == kOfMeasuredPeak);
}

void ReadSettings::pwThresholdQ(double* level, std::int16_t* mode) const {
    bool automatic = false;
    system_.qryPwThreshold(level, &automatic);
    *mode = automatic ? kOfMeasuredPeak : kOfReference;
}

void ReadSettings::baselinePllThreshold(double level, std::int16_t mode) {
    checkThreshold(level, mode);
    idleSystem().setBaselinePllThreshold(level, mode == kOfMeasuredPeak);
}

void ReadSettings::baselinePllThresholdQ(double* level, std::int16_t* mode) const {
    bool automatic = false;
    system_.qryBaselinePllThreshold(level, &automatic);
    *mode = automatic ? kOfMeasuredPeak : kOfReference;
}

void ReadSettings::baselineSamplePhase(double degrees) {
    kSource.require(kSamplePhases.holds(degrees));
    idleSystem().setBaselineSamplePhase(degrees);
}

void ReadSettings::waveOverSampleRate(std::int32_t samplesPerBit) {
    kSource.require(samplesPerBit >= kLeastOverSampling);
    idleSystem().setWaveOverSampleRate(samplesPerBit);
    context_.updateAll();
}

void ReadSettings::waveAverage(std::int32_t periods) {
    kSource.require(periods >= kLeastAverage);
    idleSystem().setWaveAverage(periods);
    context_.updateAll();
}

void ReadSettings::waveDelayTime(double seconds) {
    idleSystem().setWaveDelayTime(seconds);
    context_.updateAll();
}

std::int16_t ReadSettings::specSweepPointsQ() const {
    std::int16_t points = 0;
    system_.qrySaSweepPoints(&points);
    return points;
}

} // namespace core
