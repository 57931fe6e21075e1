// Finds the centre of the spindle from the recording itself. A written track is a circle around the spindle, so three
// places of the stage at which the head reads it give the centre. A session runs the three steps as one job
// (capi/meas/alignment/); the alignment library lets its caller start each of them (adapters/alignment/).
#pragma once

#include "alignment/port.h"
#include "tkr7300_status.h"

#include <span>

namespace alignment {

/// In what the two users of the procedure differ.
struct Variant {
    /// A test system that knows the head's skew stretches the moves of the fine positioner, so that offsets count along
    /// the radius. Else they count along X, as it moves.
    bool offsetsAreRadial;
    /// The last move of a search is followed by a profile only when this is 17.
    int searchProfiles;
    int roughSteps;
    platform::Status roughTuneFailure;
    /// The first step of the rough tune is always a long one, and does not centre the head on the track.
    bool startsWithLongStep;
    /// In track widths: the pitch with which a track is erased once its circle has been measured.
    double pitchAfterCircle;
    /// Else only before the first pair of skews.
    bool erasesWideForEachPair;
    /// The written level is taken anew from the track of each pair.
    bool followsWrittenLevel;
    /// The gap's track at skew 0 is erased before the head leaves it.
    bool erasesFirstGapTrack;
};

inline constexpr Variant kInSession = {
    .offsetsAreRadial = true,
    .searchProfiles = 16,
    .roughSteps = 20,
    .roughTuneFailure = tkr7300_ERROR_PEAK_NOT_FOUND,
    .startsWithLongStep = false,
    .pitchAfterCircle = 0.5,
    .erasesWideForEachPair = true,
    .followsWrittenLevel = true,
    .erasesFirstGapTrack = false,
};

inline constexpr platform::Status kAborted = platform::status(0xBFFF0030);

inline constexpr Variant kInLibrary = {
    .offsetsAreRadial = false,
    .searchProfiles = 17,
    .roughSteps = 21,
    .roughTuneFailure = kAborted,
    .startsWithLongStep = true,
    .pitchAfterCircle = 1,
    .erasesWideForEachPair = false,
    .followsWrittenLevel = false,
    .erasesFirstGapTrack = true,
};

/// What the preprocessing learns about this head on this disk.
struct TrackTraits {
    double erasedLevel = 0, writtenLevel = 0;
    double width = 0; // metres
};

/// In degrees.
struct SkewPair {
    double positive, negative;
};

class Procedure {
public:
    Procedure(const Variant& variant, Stage& stage, Head& head, Observer& observer, TrackTraits& track)
        : variant_(variant), stage_(stage), head_(head), observer_(observer), track_(track) {}

    /// Leaves one track under the head and none around it.
    void preprocess();
    /// Follows that track along Y to where its X is largest: there the head has skew 0, whatever the calibration says.
    void roughTune();
    /// Calibrates from a short arc of that track, which has about this radius, then from a new track for each pair of
    /// skews. The centre is that of the writer in the end, and the head stands at the radius with skew 0.
    void fineTune(double radius, std::span<const SkewPair>);

private:
    struct Finding {
        Counts place; // of the stage, at which the reader would be in the middle of the track
        Peak peak;
    };

    void seek(double radius, double skew);
    double alongX(double offset) const;
    Peak checkProfile();
    Finding findTrack();
    void eraseHere();
    void wideErase();
    void calibrateOnShortArc(double radius);
    void calibrateAtSkews(double radius, SkewPair, bool erasesWide);
    void closeCircle(const std::array<Counts, 3>& places);
    double readOffsetAt(double radius, double skew, const char* failure);
    Distance calcReadWriteGap(double radius);

    const Variant& variant_;
    Stage& stage_;
    Head& head_;
    Observer& observer_;
    TrackTraits& track_;
    double skew_ = 0; // of the last seek, in degrees
};

} // namespace alignment
