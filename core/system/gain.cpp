#include "core/system/system_module.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace core {

namespace {

/// The nearest value that the parametric module takes.
double clipped(const CParamModule& module, void (CParamModule::*range)(double&, double&) const, double value) {
    double min = 0, max = 0;
    (module.*range)(min, max);
    return std::min(std::max(value, min), max);
}

} // namespace

// The gain: that of the head amplifier, calibrated, and that of the filter matrix

void CSysModule::setFilterSelect(std::int16_t filter) {
    setFMatFilterSelect(filter);
    updateAmpGain();
}

void CSysModule::setCalibrateOutputPort(std::int16_t port) {
    kSource.require(1 <= port && port <= 6, "Filter Matrix Output Port");
    levels_.outputPort = port;
}

double CSysModule::calcAmpGain() const { return std::pow(10.0, (headAmp_.gain + qryFilterGain()) * 0.05); }

void CSysModule::setFilterGain(double decibels) {
    setFMatFilterGain(decibels);
    levels_.ampGain = calcAmpGain();
    updateLevels();
}

void CSysModule::setAmpGain(double gain) {
    double decibels = 20 * std::log10(gain) - headAmp_.gain;
    clipFMatFilterGain(decibels);
    setFilterGain(decibels);
}

void CSysModule::updateAmpGain() {
    setAmpGain(kPulseLevel / (levels_.autoRange ? levels_.pulseAmplitude : levels_.inputRange));
}

double CSysModule::qryAmpGainAt(double frequency) const {
    return levels_.ampGain * std::pow(10.0, (calData_.qryCalData(frequency) - headAmp_.calibration) * 0.05);
}

void CSysModule::addCalibrationGain(Amplifier& amplifier) {
    calData_.updateCalDataTable();
    amplifier.calibration = calData_.qryCalData(CCalData::kReferenceFrequency);
    amplifier.gain += amplifier.calibration;
}

void CSysModule::updateHeadAmpGain() {
    Amplifier whole = headAmp_;
    readHeadAmpInfo(whole);
    addCalibrationGain(whole);
    headAmp_ = whole;
    levels_.ampGain = calcAmpGain();
    updateInputRange();
    updateBertInputRange();
    setTaaReference(levels_.taaReference);
    setBaselineReference(levels_.baselineReference);
}

// References

void CSysModule::updateLevels() {
    updateInputRange();
    updateBertInputRange();
    setTaaReference(levels_.taaReference);
    setPwReference(levels_.pwReference);
    setBaselineReference(levels_.baselineReference);
}

void CSysModule::setTaaReference(double volts) {
    levels_.taaReference = volts;
    setParamTaaReference(clipped(*this, &CParamModule::qryParamTaaRefMinMax, levels_.ampGain * volts));
}

void CSysModule::setBaselineReference(double volts) {
    levels_.baselineReference = volts;
    setParamBaselineReference(clipped(*this, &CParamModule::qryParamBaseRefMinMax, levels_.ampGain * volts));
}

void CSysModule::setPwReference(double seconds) {
    const double reference = clipped(*this, &CParamModule::qryParamPwRefMinMax, seconds);
    setParamPwReference(reference);
    levels_.pwReference = reference;
    updateHeadAmpGain();
}

// Input ranges

void CSysModule::setAutoRangeMode(bool on) {
    levels_.autoRange = on;
    updateAmpGain();
}

void CSysModule::setIsolatedPulseReference(double amplitude, double width) {
    levels_.pulseAmplitude = amplitude;
    levels_.pulseWidth = width;
    updateAmpGain();
}

void CSysModule::qryIsolatedPulseReference(double* amplitude, double* width) const {
    *amplitude = levels_.pulseAmplitude;
    *width = levels_.pulseWidth;
}

void CSysModule::setInputRange(double volts) {
    levels_.inputRange = volts;
    updateAmpGain();
}

void CSysModule::setBitRate(double rate) {
    if (rate == levels_.bitRate) return;
    levels_.bitRate = rate;
    updateInputRange();
}

void CSysModule::setRepPer(int bits) {
    if (bits == levels_.repPer) return;
    levels_.repPer = bits;
    updateInputRange();
}

double CSysModule::calcPw50() const { return convLenToTime(head_.radius, levels_.pulseWidth); }

/// The amplitude to expect of a pattern: the closer its pulses stand, the more they cancel each other.
double CSysModule::calcTaaRef(double bitRate, int repPer) const {
    if (!levels_.autoRange) return levels_.inputRange;
    const double pw50 = calcPw50();
    const double density = pw50 == 0 ? 1.0 : 0.75 * (std::numbers::pi / 2) * pw50 / (repPer / bitRate);
    double amplitude = 0; // of pulses that have no distance
    if (density == 0)
        amplitude = levels_.pulseAmplitude;
    else if (std::isfinite(density))
        amplitude = density * levels_.pulseAmplitude / std::sinh(density);
    return std::max(amplitude, 2 * levels_.noise);
}

void CSysModule::updateInputRange() {
    if (levels_.autoRange) {
        levels_.pwReference = calcPw50();
        levels_.inputRange = calcTaaRef(levels_.bitRate, levels_.repPer);
    }
    setDsoInputRange(levels_.inputRange * levels_.ampGain);
}

void CSysModule::updateBertInputRange() {
    if (!checkBertMod() || !qryBertInpRangeSupport()) return;
    const double userDataRate = qryBertUserDataRate();
    const double channelRate = qryBertCodeRate() * userDataRate;
    setBertInpRang(calcTaaRef(channelRate, qryBertPrePattRepPer()) * levels_.ampGain);
}

double CSysModule::qryParamRang(double bitRate, int repPer) const {
    return clipped(*this, &CParamModule::qryParamRangMinMax, calcTaaRef(bitRate, repPer) * levels_.ampGain);
}

void CSysModule::initHistSample(std::int32_t samples, double delay, double aperture, double level) {
    paramInitHistSample(samples, delay, aperture, clipped(*this, &CParamModule::qryParamRangMinMax, level));
}

void CSysModule::qryChanBitRateRange(double* min, double* max) const {
    double measuredMin = 0, measuredMax = 0;
    qryDatGenChanBitRateRange(min, max);
    qryParamChanBitRateRange(&measuredMin, &measuredMax);
    *min = std::max(*min, measuredMin);
    *max = std::min(*max, measuredMax);
}

} // namespace core
