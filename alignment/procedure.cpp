#include "alignment/procedure.h"

#include "platform/recovery.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <numeric>

namespace alignment {
namespace {

// Lengths are metres.
constexpr double kFirstErasePitch = 1e-7; // while the width of a track is not known
/// Searching and erasing go by the same steps, in which the reaches of the fine positioner overlap.
constexpr double kBandStep = 8e-6;
constexpr int kBands = 16;

constexpr double kProbeStep = 1e-4, kShortStep = 2e-4, kLongStep = 3e-4; // of the rough tune, along Y
constexpr double kSmallDrift = 1e-5, kNoDrift = 1e-6;                    // of the track along X, in one step
constexpr int kMostStepsDownhill = 10;                                   // in a row

constexpr double kShortArcDegrees = 3;
constexpr double kGapSkewDegrees = -20;

constexpr double radians(double degrees) { return degrees * std::numbers::pi / 180; }

/// The track will drift as it did in the last step, and the head is still `offset` beside it.
Distance nextStep(double drift, double lastStep, double direction, double offset) {
    const double length = std::abs(drift) < kSmallDrift ? kShortStep : kLongStep;
    return {std::abs(length / lastStep) * drift - offset, direction * length};
}

} // namespace

void Procedure::preprocess() {
    head_.automaticReference(false);
    const auto measureErasedLevel = [this] {
        head_.eraseBand(kFirstErasePitch);
        const Profile erased = head_.measureProfile();
        track_.erasedLevel = std::accumulate(erased.begin(), erased.end(), 0.0) / kProfilePoints;
    };
    platform::followedBy(measureErasedLevel, [this] { head_.automaticReference(true); });

    head_.write();
    track_.writtenLevel = std::max(0.0, std::ranges::max(head_.measureProfile()));
    track_.width = head_.measureTrackWidth();
    wideErase();
    head_.write();
}

void Procedure::seek(double radius, double skew) {
    head_.seek(radius, skew);
    skew_ = skew;
}

double Procedure::alongX(double offset) const {
    return variant_.offsetsAreRadial ? offset / std::cos(radians(skew_)) : offset;
}

Peak Procedure::checkProfile() {
    const Profile profile = head_.measureProfile();
    const Peak peak = peakOf(profile, head_.offsets(), (track_.erasedLevel + track_.writtenLevel) / 2);
    observer_.profileChecked(profile, peak);
    return peak;
}

/// Looks where the head is, then at -1, +1, -2, +2 ... bands from there along X. The stage stays where the track is.
Procedure::Finding Procedure::findTrack() {
    for (int look = 1; look <= variant_.searchProfiles; ++look) {
        const Peak peak = checkProfile();
        observer_.searched(peak);
        if (peak.isOneTrack) {
            const Counts here = stage_.readCounters();
            return {{here.x - alongX(peak.offset) * kCountsPerMetre, here.y}, peak};
        }
        if (look <= kBands) stage_.stageJog({(look % 2 == 0 ? look : -look) * kBandStep, 0});
    }
    throw Error{{tkr7300_ERROR_PEAK_NOT_FOUND}, "track search failed"};
}

void Procedure::eraseHere() { head_.eraseBand(track_.width / 2); }

/// Clears what a search would look at.
void Procedure::wideErase() {
    const Counts start = stage_.readCounters();
    stage_.stageJog({-kBands / 2 * kBandStep, 0});
    for (int band = 0; band < kBands; ++band) {
        eraseHere();
        stage_.stageJog({kBandStep, 0});
    }
    stage_.moveToCounters(start);
}

void Procedure::roughTune() {
    Finding last = findTrack();
    const auto driftToNextFinding = [&] {
        const double before = last.place.x;
        last = findTrack();
        return (last.place.x - before) / kCountsPerMetre;
    };

    stage_.stageJog({0, kProbeStep});
    const double probed = driftToNextFinding();
    // The last estimate is the result, so there must be one even when no step is needed.
    if (std::abs(probed) < kNoDrift) return observer_.estimated(stage_.readCounters());

    const double uphill = probed > 0 ? 1 : -1;
    Distance step = variant_.startsWithLongStep
                        ? Distance{kLongStep / kProbeStep * std::abs(probed), uphill * kLongStep}
                        : nextStep(std::abs(probed), kProbeStep, uphill, last.peak.offset);
    int stepsDownhill = 0;
    for (int steps = 0; steps < variant_.roughSteps; ++steps) {
        stage_.stageJog(step);
        observer_.estimated(stage_.readCounters());
        const double drift = driftToNextFinding();
        stepsDownhill = drift < 0 ? stepsDownhill + 1 : 0;
        if (stepsDownhill > kMostStepsDownhill)
            throw Error{{variant_.roughTuneFailure}, "too many fails on rough tune"};
        if (std::abs(drift) < kNoDrift) return;
        step = nextStep(drift, step.y, uphill, last.peak.offset);
    }
    throw Error{{variant_.roughTuneFailure}, "too many steps on rough tune"};
}

void Procedure::fineTune(double radius, std::span<const SkewPair> pairs) {
    observer_.stateEntered("Fine tune first step");
    calibrateOnShortArc(radius);
    for (const SkewPair& skews : pairs) {
        char state[64];
        std::snprintf(state, sizeof state, "Fine tune at skew=0, %g, %g", skews.positive, skews.negative);
        observer_.stateEntered(state);
        calibrateAtSkews(radius, skews, variant_.erasesWideForEachPair || &skews == &pairs.front());
    }

    // So far the centre is that of the reader.
    observer_.gapMeasured({});
    const Distance gap = calcReadWriteGap(radius);
    observer_.gapMeasured(gap);
    stage_.shiftCentre(gap);
    seek(radius, 0);
}

/// No seek can be trusted yet, so the stage is moved along the arc by hand.
void Procedure::calibrateOnShortArc(double radius) {
    const double angle = radians(kShortArcDegrees);
    const Distance toEnd{-radius * (1 - std::cos(angle)), radius * std::sin(angle)};
    const Counts middle = findTrack().place;
    stage_.stageJog(toEnd);
    const Counts end = findTrack().place;
    stage_.stageJog({0, -2 * toEnd.y});
    closeCircle({middle, end, findTrack().place});
}

void Procedure::calibrateAtSkews(double radius, SkewPair skews, bool erasesWide) {
    seek(radius, 0);
    if (erasesWide) wideErase();
    head_.write();
    const Finding middle = findTrack();
    if (variant_.followsWrittenLevel) track_.writtenLevel = middle.peak.level;

    seek(radius, skews.positive);
    const Counts end = findTrack().place;
    seek(radius, skews.negative);
    closeCircle({middle.place, end, findTrack().place});
}

/// The track has served; left on the disk it would mislead a later search.
void Procedure::closeCircle(const std::array<Counts, 3>& places) {
    head_.eraseBand(track_.width * variant_.pitchAfterCircle);
    stage_.calculateData(places);
}

/// Where the reader finds what the writer has just written.
double Procedure::readOffsetAt(double radius, double skew, const char* failure) {
    seek(radius, skew);
    eraseHere();
    head_.write();
    const Peak peak = checkProfile();
    if (!peak.isOneTrack) throw Error{{tkr7300_ERROR_PEAK_NOT_FOUND}, failure};
    return alongX(peak.offset);
}

/// At skew 0 the track runs along Y, and the offset is the gap's X. At another skew its Y adds to the offset.
Distance Procedure::calcReadWriteGap(double radius) {
    const double straight = readOffsetAt(radius, 0, "calcReadWriteGap skew=0");
    if (variant_.erasesFirstGapTrack) eraseHere();
    const double skewed = readOffsetAt(radius, kGapSkewDegrees, "calcReadWriteGap skew=-20");

    const double writerAngle = radians(-kGapSkewDegrees);
    const double readerCosine = std::cos(writerAngle) - (skewed - straight) / radius;
    return {straight, radius * (std::sin(writerAngle) - std::sqrt(1 - readerCosine * readerCosine))};
}

} // namespace alignment
