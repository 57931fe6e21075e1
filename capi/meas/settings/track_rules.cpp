#include "capi/meas/settings/rules.h"

namespace capi::rule {
namespace {

void position(Meas& meas, const TripleTrackPosition& at, std::initializer_list<Segment> neighbours) {
    requireWithin(trackOffsets(meas.core), at.squeeze, "squeezePos");
    requireWithin(kFraction, at.otrcWrite, "otrcWrPos");
    for (const Segment& segment : neighbours)
        CMeasPrimitiveSet::squeeze(segment, at.squeeze);
}

void adjacentPattern(Meas& meas, const TripleTrack& form, OptPatternKind kind, std::int16_t number) {
    if (number == form.adjacentPattern) return;
    kMeasSource.require(number != pattern::kSelected, "Invalid Pattern");
    meas.primitives().patterns.select(kind, number);
}

Range berPatterns(Core& core) { return {pattern::kFirstBert, double(answer(core, &Core::bertDataPatternMaxQ))}; }

} // namespace

void eraseOffset(Meas& meas, double offset) { requireWithin(trackDistances(meas.core), offset, "eraseOffset"); }

void eraseBand(Meas& meas, const EraseBand& band) {
    requireWithin(trackDistances(meas.core), band.range, "range");
    requireWithin(kErasePitches, band.pitch, "pitch");
}

void autoConfigTrackProfile(Meas& meas, const AutoConfigProfile& profile) {
    requireWithin(trackDistances(meas.core), profile.range, "range");
    requireWithin(kProfilePoints, profile.points, "points");
}

void microTrack(Meas& meas, const MicroTrack& track) {
    const Range distances = trackDistances(meas.core);
    requireWithin(distances, track.start, "start");
    requireWithin({1e-9, distances.max}, track.step, "step");
    requireWithin({0.01, 1}, track.ratio, "ratio");
}

void window(Meas&, const LevelWindow& levels) {
    requireWithin(kFraction, levels.high, "high");
    requireWithin(kFraction, levels.low, "low");
    requireWithin(kFraction, levels.high - levels.low, "high - low");
    if (levels.mode != 0) requireWithin({0, levels.high - levels.low}, levels.size, "winSize");
}

void tripleTrackPosition(Meas& meas, const TripleTrackPosition& at) {
    position(meas, at, {meas.primitives().tripleTrackNeighbours, meas.primitives().tripleTrackMarkedNeighbours});
}

void snrTripleTrackPosition(Meas& meas, const TripleTrackPosition& at) {
    position(meas, at, {meas.primitives().snrTripleTrackNeighbours});
}

void snrTripleTrackNsPosition(Meas& meas, const TripleTrackPosition& at) {
    position(meas, at, {meas.primitives().snrTripleTrackNsNeighbours});
}

void tripleTrackPattern(Meas& meas, std::int16_t number) {
    adjacentPattern(meas, meas.settings.tripleTrack, OptPatternKind::tripleTrackAdjacent, number);
}

void snrTripleTrackPattern(Meas& meas, std::int16_t number) {
    adjacentPattern(meas, meas.settings.snrTripleTrack, OptPatternKind::snrTripleTrackAdjacent, number);
}

void snrTripleTrackNsPattern(Meas& meas, std::int16_t number) {
    adjacentPattern(meas, meas.settings.snrTripleTrackNs, OptPatternKind::snrTripleTrackNsAdjacent, number);
}

void noiseConstants(Meas&, const NoiseConstants& constants) {
    requireWithin({0, 10}, constants.ng, "ngCost");
    requireWithin({0, 10}, constants.ni, "niConst");
}

void profileFilter(Meas&, const ProfileFilter& filter) { requireWithin({1, 31}, filter.factor, "filterFactor"); }

void ber747(Meas& meas, const Ber747& curve) {
    const Range patterns = berPatterns(meas.core);
    const Range offsets = trackOffsets(meas.core);
    requireWithin(patterns, curve.oldPattern, "old_pat");
    requireWithin(offsets, curve.oldPosition, "old_pos");
    requireWithin(patterns, curve.adjacentPattern, "adj_pat");
    requireWithin(kProfilePoints, curve.profilePoints, "trk_prof_size");
    kMeasSource.require(0 < curve.profileRange && curve.profileRange <= offsets.max, "trk_prof_range");
    requireWithin({1, 100}, curve.profileAverages, "trk_prof_ave");
}

void berAdjacentTracks(Meas& meas, const AdjacentTracks& tracks) {
    constexpr Range kTypes{0, 3};
    const Range patterns = berPatterns(meas.core);
    const Range distances = trackDistances(meas.core);
    requireWithin(kTypes, tracks.backType, "");
    requireWithin(patterns, tracks.backPattern, "backAdjPat");
    requireWithin(distances, tracks.backPosition, "backAdjPos");
    requireWithin(kTypes, tracks.foreType, "");
    requireWithin(patterns, tracks.forePattern, "foreAdjPat");
    requireWithin(distances, tracks.forePosition, "foreAdjPos");
}

} // namespace capi::rule
