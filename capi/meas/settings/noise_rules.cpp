#include "capi/meas/settings/rules.h"

namespace capi::rule {
namespace {

constexpr Range kSenseModes{0, 2};
constexpr Range kDelays{0, 0.01};
constexpr Range kPopcornWriteTimes{1e-5, 0.01};
constexpr Range kPopcornReadTimes{1e-6, 0.01};
constexpr Range kStabilityShares{0.01, 0.98};
constexpr Range kBurstTimes{0, 1e-4};

} // namespace

void writeMode(Meas& meas, std::int16_t mode) {
    if (!answer(meas.core, &Core::writeDataPolarityModeSupportQ, mode))
        kMeasSource.raise(tkr7300_ERROR_NSUP_CONF, "writMode");
}

void senseMode(Meas& meas, std::int16_t mode) {
    requireWithin(kSenseModes, mode, "");
    if (!answer(meas.core, &Core::senseCurrentPolarityModeSupportQ, mode))
        kMeasSource.raise(tkr7300_ERROR_NSUP_SENS_CURR_POL);
}

void writePattern(Meas&, std::int16_t number) { kMeasSource.require(isValidWritePattern(number)); }

void popcornNoise(Meas&, const PopcornNoise& noise) {
    requireWithin({0, 0.1}, noise.threshold, "threshold");
    requireWithin(kPopcornWriteTimes, noise.writeTime, "write time");
    requireWithin(kDelays, noise.delay, "delay");
    requireWithin(kPopcornReadTimes, noise.readTime, "read time");
}

void popcornNoiseCt(Meas&, const PopcornNoiseCt& noise) {
    requireWithin({1e-5, 0.01}, noise.positiveThreshold, "threshold+");
    requireWithin({-0.01, -1e-5}, noise.negativeThreshold, "threshold-");
    requireWithin(kPopcornWriteTimes, noise.writeTime, "write time");
    requireWithin({1e-7, 0.01}, noise.delay, "delay");
    requireWithin(kPopcornReadTimes, noise.readTime, "read time");
}

void stability(Meas& meas, const Stability& stability) {
    requireWithin(kSenseModes, stability.senseMode, "");
    requireWithin(kStabilityShares, stability.writeRatio, "writeRatio");
    requireWithin(kStabilityShares, stability.readRatio, "readRatio");
    requireWithin({0.02, 0.99}, stability.writeRatio + stability.readRatio, "readRatio + writeRatio");
    senseMode(meas, stability.senseMode);
    meas.primitives().stabilityGates(stability);
}

void stabilitySequence(Meas&, std::int16_t type) { kMeasSource.require(type == 0 || type == 2); }

void shnr(Meas& meas, const Shnr& shnr) {
    analyserFrequency(meas, shnr.frequency);
    requireWithin({0.001, 0.01}, shnr.writeTime, "wrTime");
    requireWithin(kDelays, shnr.delay, "delay");
    requireWithin({0.0008, 0.01}, shnr.readTime, "rdTime");
    meas.primitives().shnrGates(shnr);
}

void burstFrequency(Meas& meas, double frequency) { meas.primitives().burstFrequency(frequency); }

void burstGate(Meas& meas, const BurstGate& times) {
    requireWithin(kDelays, times.delay, "gateDelay");
    requireWithin({1e-6, 1e-4}, times.aperture, "gateAper");
    meas.primitives().burstGate(times);
}

void burstPattern(Meas&, const BurstPattern& burst) {
    requireWithin(kBurstTimes, burst.start, "start");
    requireWithin(kBurstTimes, burst.length, "length");
    requireWithin(kBurstTimes, burst.start + burst.length, "total size");
}

} // namespace capi::rule
