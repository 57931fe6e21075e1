#include "capi/meas/settings/rules.h"

namespace capi::rule {
namespace {

void position(Meas& meas, const TripleTrackPosition& at, std::initializer_list<Segment> neighbours) {
    trackOffsets(meas.core).require(at.squeeze, "squeezePos");
    kFraction.require(at.otrcWrite, "otrcWrPos");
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

void eraseOffset(Meas& meas, double offset) { trackDistances(meas.core).require(offset, "eraseOffset"); }

void eraseBand(Meas& meas, const EraseBand& band) {
    trackDistances(meas.core).require(band.range, "range");
    kErasePitches.require(band.pitch, "pitch");
}

void autoConfigTrackProfile(Meas& meas, const AutoConfigProfile& profile) {
    trackDistances(meas.core).require(profile.range, "range");
    kProfilePoints.require(profile.points, "points");
}

void microTrack(Meas& meas, const MicroTrack& track) {
    const Range distances = trackDistances(meas.core);
    distances.require(track.start, "start");
    Range{1e-9, distances.high}.require(track.step, "step");
    Range{0.01, 1}.require(track.ratio, "ratio");
}

void window(Meas&, const LevelWindow& levels) {
    kFraction.require(levels.high, "high");
    kFraction.require(levels.low, "low");
    kFraction.require(levels.high - levels.low, "high - low");
    if (levels.mode != 0) Range{0, levels.high - levels.low}.require(levels.size, "winSize");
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
    Range{0, 10}.require(constants.ng, "ngCost");
    Range{0, 10}.require(constants.ni, "niConst");
}

void profileFilter(Meas&, const ProfileFilter& filter) { Range{1, 31}.require(filter.factor, "filterFactor"); }

void ber747(Meas& meas, const Ber747& curve) {
    const Range patterns = berPatterns(meas.core);
    const Range offsets = trackOffsets(meas.core);
    patterns.require(curve.oldPattern, "old_pat");
    offsets.require(curve.oldPosition, "old_pos");
    patterns.require(curve.adjacentPattern, "adj_pat");
    kProfilePoints.require(curve.profilePoints, "trk_prof_size");
    kMeasSource.require(0 < curve.profileRange && curve.profileRange <= offsets.high, "trk_prof_range");
    Range{1, 100}.require(curve.profileAverages, "trk_prof_ave");
}

void berAdjacentTracks(Meas& meas, const AdjacentTracks& tracks) {
    constexpr Range kTypes{0, 3};
    const Range patterns = berPatterns(meas.core);
    const Range distances = trackDistances(meas.core);
    kTypes.require(tracks.backType, "");
    patterns.require(tracks.backPattern, "backAdjPat");
    distances.require(tracks.backPosition, "backAdjPos");
    kTypes.require(tracks.foreType, "");
    patterns.require(tracks.forePattern, "foreAdjPat");
    distances.require(tracks.forePosition, "foreAdjPos");
}

} // namespace capi::rule
