#include "core/module/spectrum_driver.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace core {

std::int16_t bandwidthStep(std::span<const double> bandwidths, double bandwidth) {
    auto step = std::ranges::find_if(bandwidths, [=](double limit) { return bandwidth >= limit; });
    if (step == bandwidths.end()) --step;
    return static_cast<std::int16_t>(step - bandwidths.begin() + 1);
}

double bandwidthOf(std::span<const double> bandwidths, std::int16_t step) {
    bool isKnown = 1 <= step && static_cast<std::size_t>(step) <= bandwidths.size();
    return isKnown ? bandwidths[step - 1] : bandwidths.back();
}

void SpectrumDriver::start(const CTestSeqId& sequence, const Functions& functions, std::optional<double> sweepTime,
                           Where where) {
    if (sequence.pointCount <= 0) return;
    measurement_ = Measurement::none;
    if (sequence.spectrum != 0) {
        levelPoints_ = 0;
        call(functions.specBw, where)(spectrum.bandwidthStep, spectrum.videoStep, spectrum.gatedSweep);
        if (sweepTime == 0.0)
            call(functions.sweepTimeAuto, where)(1);
        else if (sweepTime)
            call(functions.sweepTime, where)(*sweepTime);
        call(functions.specMeas, where)(spectrum.start, spectrum.stop, spectrum.detector, spectrum.sweeps);
        measurement_ = Measurement::spectrum;
    } else {
        require(sequence.pointCount <= std::numeric_limits<std::int16_t>::max(), where);
        levelPoints_ = sequence.pointCount;
        call(functions.levelMeas, where)(level.frequency, level.bandwidthStep, sequence.pointCount);
        measurement_ = Measurement::level;
    }
}

void SpectrumDriver::startSpectrum(const Functions& functions, Where where) {
    call(functions.specBw, where)(spectrum.bandwidthStep, spectrum.videoStep, spectrum.gatedSweep);
    call(functions.specMeas, where)(spectrum.start, spectrum.stop, spectrum.detector, spectrum.sweeps);
}

std::int32_t SpectrumDriver::timeOut(double sweepTime) const {
    constexpr double kShortest = 1000.0, kLongest = 1073741823.0, kTransfer = 10000.0;
    if (measurement_ != Measurement::spectrum) return static_cast<std::int32_t>(kTransfer);
    double time = std::ceil(sweepTime * spectrum.sweeps) * 2000.0 + kTransfer;
    return static_cast<std::int32_t>(std::min(std::max(kShortest, time), kLongest));
}

void SpectrumDriver::setDelay(const SetTime& function, double seconds, Where where) {
    send(function, sentDelay_, seconds, where);
}

void SpectrumDriver::setAperture(const SetTime& function, double seconds, Where where) {
    send(function, sentAperture_, seconds, where);
}

void SpectrumDriver::send(const SetTime& function, std::optional<double>& sent, double seconds, Where where) {
    if (!present() || sent == seconds) return;
    sent.reset();
    call(function, where)(seconds);
    sent = seconds;
}

void SpectrumDriver::forget() {
    measurement_ = Measurement::none;
    levelPoints_ = 0;
    sentDelay_ = sentAperture_ = {};
}

} // namespace core
