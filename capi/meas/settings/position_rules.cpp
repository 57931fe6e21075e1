#include "capi/meas/settings/rules.h"

#include "platform/recovery.h"

#include <algorithm>

namespace capi::rule {
namespace {

/// As long as a revolution is taken to be at most, in seconds.
constexpr double kLongestRevolution = 0.025;
/// What the compensation pattern leaves of a revolution at least.
constexpr double kRestOfRevolution = 0.0015;

double revolutionTime(Core& core) {
    const std::int32_t rpm = answer(core, &Core::spindleSpeed_Q);
    return rpm > 0 ? std::min(60.0 / rpm, kLongestRevolution) : kLongestRevolution;
}

void requireMarkGates(const MarkGates& times) {
    constexpr Range kDelays{0, 0.005};
    constexpr Range kApertures{1e-6, 0.005};
    requireWithin(kDelays, times.writeDelay, "writeDelay");
    requireWithin(kApertures, times.writeAperture, "writeAper");
    requireWithin(kDelays, times.readDelay, "readDelay");
    requireWithin(kApertures, times.readAperture, "readAper");
}

} // namespace

void compensationProfile(Meas& meas, const Profile& profile) {
    requireWithin(kProfilePoints, profile.points, "size");
    requireWithin(trackDistances(meas.core), profile.range, "range");
}

void compensationPattern(Meas& meas, const CompensationPattern& written) {
    requireWithin(rangeOf(meas.core, &Core::channelBitRateRangeQ), written.frequency, "freq");
    requireWithin(trackDistances(meas.core), written.offset, "offset");
    requireWithin({0.001, 0.01}, written.aperture, "aper");
    kMeasSource.require(revolutionTime(meas.core) - written.aperture >= kRestOfRevolution, "aper");
    meas.core.trackOffsetCompPatternGateTime(written.aperture);
}

void compensationPosition(Meas& meas, double position) { requireWithin(trackOffsets(meas.core), position, "compPos"); }

void markPitch(Meas& meas, double pitch) {
    requireWithin(trackDistances(meas.core), pitch, "pitch");
    meas.primitives().markPitch(pitch);
}

void markGates(Meas& meas, const MarkGates& times) {
    requireMarkGates(times);
    platform::undoingOnFailure([&] { meas.primitives().markGates(times); },
                               [&] { meas.primitives().markGates(meas.settings.markGates); });
}

void profileMarkGates(Meas& meas, const MarkGates& times) {
    requireMarkGates(times);
    meas.primitives().profileMarkGates(times);
}

void markProfile(Meas&, const Profile& profile) {
    requireWithin({2, 10}, profile.points, "size");
    requireWithin(kFraction, profile.range, "rang");
}

void alignmentRadius(Meas& meas, double radius) {
    double inner = 0, pitch = 0;
    std::int32_t tracks = 0;
    meas.core.dataArea_Q(&inner, &tracks, &pitch);
    requireWithin({inner, answer(meas.core, &Core::dataAreaOuterRadius_Q)}, radius, "radius");
}

} // namespace capi::rule
