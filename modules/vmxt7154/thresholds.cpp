// How thresholds in volts at the input become settings of the comparators: an attenuator that brings them into
// the converters' range, and two converter codes, all by the module's calibration data.
#include "modules/vmxt7154/module.h"
#include "modules/vmxt7154/statuses.h"

#include <algorithm>
#include <cmath>

namespace modules::k7154 {

namespace {

constexpr double kLowestThreshold = 0.005; // volts
constexpr double kHighestThreshold = 0.8;
constexpr double kMostUnequal = 10; // ratio of the two thresholds

constexpr std::uint16_t kHighestCode = 4095;
constexpr std::uint16_t kCeilingCode = 1924; // the attenuator keeps threshold codes below it
constexpr double kVoltsPerThresholdStep = 0.00023387763995553757;

constexpr double kHysteresisStepsPerVolt = 1947.0288372093023;
constexpr double kVoltsPerHysteresisStep = 0.0005136030760763209;
constexpr double kHysteresisConverterStart = -6.275;

constexpr std::uint16_t kVoltmeterOverflow = 0x1000;
constexpr std::uint16_t kVoltmeterInputs[] = {5, 7, 6};

/// To a tenth of a millivolt, halves away from zero.
double roundVolts(double volts) {
    constexpr double step = 0.0001;
    if (volts == 0) return 0;
    return (volts > 0 ? std::floor(volts / step + 0.5) : std::ceil(volts / step - 0.5)) * step;
}

} // namespace

const Row CVmxt7154::row(const Table& table, std::int16_t key, const char* text) {
    auto rows = calibration_.rows(table);
    auto found = std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return row.key == key; });
    if (found == rows.end()) errorReport(kCalibrationCorrupt, text);
    return *found;
}

CVmxt7154::PathGains CVmxt7154::gainData_Q(std::int16_t attenuation) {
    const Row attenuator = row(kAttenuationTable, attenuation, "gainData_Q");
    const Gains gains = calibration_.referenceGains();
    return {gains.common * (gains.positivePath * attenuator.positive),
            attenuator.negative * gains.negativePath * gains.common};
}

void CVmxt7154::thr(double positive, double negative) {
    requireRange(positive >= kLowestThreshold && positive <= kHighestThreshold);
    requireRange(negative >= -kHighestThreshold && negative <= -kLowestThreshold);
    auto [smaller, larger] = std::minmax({positive, -negative});
    requireValid(larger <= kMostUnequal * smaller);
    std::lock_guard lock(registers_);
    dataStat_ = false;
    std::int16_t attenuation = calcTargAtt(hyst_, positive, negative);
    PathGains gains = gainData_Q(attenuation);
    auto codes = voltToThrDac(hyst_, gains.positive * positive, gains.negative * negative);
    thrDac(codes.first, codes.second);
    targAtt_ = attenuation; // the attenuator itself follows at the start of a measurement
    thr_ = {positive, negative};
}

std::int16_t CVmxt7154::calcTargAtt(std::int16_t hysteresis, double positive, double negative) {
    auto highest = thrDacToVolt(hysteresis, kCeilingCode, kCeilingCode);
    const Gains gains = calibration_.referenceGains();
    const auto rows = calibration_.rows(kAttenuationTable);
    if (rows.empty()) errorReport(kCalibrationCorrupt, "gainData_Q");

    struct Choice {
        std::int32_t attenuation;
        double gain;
    };
    /// The least attenuation that keeps a threshold below the ceiling, else the last one.
    auto choose = [&](double pathGain, double Row::*attenuatorGain, double allowedGain) {
        auto row = std::find_if(rows.begin(), rows.end(),
                                [&](const Row& row) { return pathGain * row.*attenuatorGain <= allowedGain; });
        if (row == rows.end()) --row;
        return Choice{row->key, pathGain * (*row).*attenuatorGain};
    };
    Choice above = choose(gains.positivePath * gains.common, &Row::positive, highest.first / positive);
    Choice below = choose(gains.negativePath * gains.common, &Row::negative, std::fabs(highest.second / negative));
    return static_cast<std::int16_t>(above.gain >= below.gain ? below.attenuation : above.attenuation);
}

std::pair<std::uint16_t, std::uint16_t> CVmxt7154::voltToThrDac(std::int16_t hysteresis, double positive,
                                                                double negative) {
    const Row offset = row(kThresholdOffsets, hysteresis, "thrDacOffsData_Q");
    double positiveCode = std::trunc(positive * kThresholdStepsPerVolt + offset.positive + 0.5);
    double negativeCode = std::trunc(offset.negative - negative * kThresholdStepsPerVolt + 0.5);
    for (double code : {positiveCode, negativeCode})
        requireRange(code >= 0 && code <= kHighestCode);
    return {static_cast<std::uint16_t>(positiveCode), static_cast<std::uint16_t>(negativeCode)};
}

std::pair<double, double> CVmxt7154::thrDacToVolt(std::int16_t hysteresis, std::uint16_t positive,
                                                  std::uint16_t negative) {
    const Row offset = row(kThresholdOffsets, hysteresis, "thrDacOffsData_Q");
    requireValid(positive >= offset.positive && negative >= offset.negative);
    return {roundVolts((positive - offset.positive) * kVoltsPerThresholdStep),
            roundVolts((negative - offset.negative) * -kVoltsPerThresholdStep)};
}

std::pair<double, double> CVmxt7154::calcThr(std::int16_t attenuation, std::int16_t hysteresis,
                                             std::uint16_t positiveCode, std::uint16_t negativeCode) {
    requireRange(attenuation >= 0 && attenuation <= kAttenuationTable.highestKey);
    requireValid(hysteresis >= 0 && hysteresis <= kHysteresisTable.highestKey);
    requireRange(positiveCode <= kHighestCode && negativeCode <= kHighestCode);
    PathGains gains = gainData_Q(attenuation);
    auto volts = thrDacToVolt(hysteresis, positiveCode, negativeCode);
    if (!(gains.positive > 0 && gains.negative > 0)) errorReport(kInvalidCalibration, "dacToThr");
    return {volts.first / gains.positive, volts.second / gains.negative};
}

void CVmxt7154::thrDac(std::uint16_t positive, std::uint16_t negative) {
    requireRange(positive <= kHighestCode && negative <= kHighestCode);
    std::lock_guard lock(registers_);
    out(a24::kPositiveThresholdDac, positive);
    out(a24::kNegativeThresholdDac, negative);
}

std::pair<std::uint16_t, std::uint16_t> CVmxt7154::thrDac_Q() const {
    std::lock_guard lock(registers_);
    std::uint16_t positive = in(a24::kPositiveThresholdDac)&kHighestCode;
    return {positive, in(a24::kNegativeThresholdDac)&kHighestCode};
}

void CVmxt7154::thrDacVolt(double positive, double negative) {
    auto codes = voltToThrDac(hyst_, positive, negative);
    thrDac(codes.first, codes.second);
}

std::pair<double, double> CVmxt7154::thrDacVolt_Q() {
    auto codes = thrDac_Q();
    return thrDacToVolt(hyst_, codes.first, codes.second);
}

void CVmxt7154::attMode(std::int16_t followsThresholds) {
    requireValid(followsThresholds == 0 || followsThresholds == 1);
    attMode_ = followsThresholds;
}

void CVmxt7154::att(std::int16_t decibels) {
    requireRange(decibels >= 0 && decibels <= kAttenuationTable.highestKey);
    std::lock_guard lock(registers_);
    out(a24::kAttenuator, kAttenuatorCodes[decibels]);
}

std::int16_t CVmxt7154::att_Q() const {
    std::lock_guard lock(registers_);
    std::uint16_t code = in(a24::kAttenuator);
    int decibels = 37 - 5 * (code >> 3 & 7);
    if (code & 4) decibels -= 2;
    if (!(code & 2)) decibels += 2;
    if (!(code & 1)) decibels += 1;
    return static_cast<std::int16_t>(decibels);
}

void CVmxt7154::hyst(std::int16_t selection) {
    requireValid(selection >= 0 && selection <= kHysteresisTable.highestKey);
    dataStat_ = false;
    hystProgVolt(row(kHysteresisTable, selection, "hystData_Q").positive);
    hyst_ = selection;
}

void CVmxt7154::hystProgVolt(double volts) {
    // As the calibration data keeps it, so that a limit that was stored there passes.
    auto stored = static_cast<float>(volts);
    requireRange(stored >= kLowestHysteresisVolts && stored <= kHighestHysteresisVolts);
    double code = std::max(0.0, (volts - kHysteresisConverterStart) * kHysteresisStepsPerVolt + 0.5);
    std::lock_guard lock(registers_);
    out(a24::kHysteresisDac, static_cast<std::uint16_t>(code));
}

double CVmxt7154::hystProgVolt_Q() const {
    std::lock_guard lock(registers_);
    return roundVolts((in(a24::kHysteresisDac)&kHighestCode) * kVoltsPerHysteresisStep + kHysteresisConverterStart);
}

void CVmxt7154::measDCV_Q(std::int16_t input, double* volts) {
    requireValid(input >= 0 && input <= 2);
    std::lock_guard lock(registers_);
    out(a24::kVoltmeterInput, kVoltmeterInputs[input]);
    std::uint16_t reading = in(a24::kVoltmeter);
    *volts = (reading & kHighestCode) / 2048.0;
    if (reading & kVoltmeterOverflow) errorReport(kOverflow, "measDCV_Q");
}

} // namespace modules::k7154
