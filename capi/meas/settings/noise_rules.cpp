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
    kSenseModes.require(mode, "");
    if (!answer(meas.core, &Core::senseCurrentPolarityModeSupportQ, mode))
        kMeasSource.raise(tkr7300_ERROR_NSUP_SENS_CURR_POL);
}

void writePattern(Meas&, std::int16_t number) { kMeasSource.require(isValidWritePattern(number)); }

void popcornNoise(Meas&, const PopcornNoise& noise) {
    Range{0, 0.1}.require(noise.threshold, "threshold");
    kPopcornWriteTimes.require(noise.writeTime, "write time");
    kDelays.require(noise.delay, "delay");
    kPopcornReadTimes.require(noise.readTime, "read time");
}

void popcornNoiseCt(Meas&, const PopcornNoiseCt& noise) {
    Range{1e-5, 0.01}.require(noise.positiveThreshold, "threshold+");
    Range{-0.01, -1e-5}.require(noise.negativeThreshold, "threshold-");
    kPopcornWriteTimes.require(noise.writeTime, "write time");
    Range{1e-7, 0.01}.require(noise.delay, "delay");
    kPopcornReadTimes.require(noise.readTime, "read time");
}

void stability(Meas& meas, const Stability& stability) {
    kSenseModes.require(stability.senseMode, "");
    kStabilityShares.require(stability.writeRatio, "writeRatio");
    kStabilityShares.require(stability.readRatio, "readRatio");
    Range{0.02, 0.99}.require(stability.writeRatio + stability.readRatio, "readRatio + writeRatio");
    senseMode(meas, stability.senseMode);
    meas.primitives().stabilityGates(stability);
}

void stabilitySequence(Meas&, std::int16_t type) { kMeasSource.require(type == 0 || type == 2); }

void shnr(Meas& meas, const Shnr& shnr) {
    analyserFrequency(meas, shnr.frequency);
    Range{0.001, 0.01}.require(shnr.writeTime, "wrTime");
    kDelays.require(shnr.delay, "delay");
    Range{0.0008, 0.01}.require(shnr.readTime, "rdTime");
    meas.primitives().shnrGates(shnr);
}

void burstFrequency(Meas& meas, double frequency) { meas.primitives().burstFrequency(frequency); }

void burstGate(Meas& meas, const BurstGate& times) {
    kDelays.require(times.delay, "gateDelay");
    Range{1e-6, 1e-4}.require(times.aperture, "gateAper");
    meas.primitives().burstGate(times);
}

void burstPattern(Meas&, const BurstPattern& burst) {
    kBurstTimes.require(burst.start, "start");
    kBurstTimes.require(burst.length, "length");
    kBurstTimes.require(burst.start + burst.length, "total size");
}

} // namespace capi::rule
