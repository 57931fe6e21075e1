// All that the alignment needs of a test system: a stage that carries the head, and a head that writes and reads.
// Whatever fails throws, and so does the next thing that the head is to do after an abort.
//
// The alignment has a frame of its own, the same on all spinstands and faces: X points from the spindle to the head at
// skew 0, Y to positive skews. A positive track offset moves the head towards the spindle.
#pragma once

#include "alignment/profile.h"
#include "platform/failure.h"

#include <array>

namespace alignment {

inline constexpr double kCountsPerMetre = 1e7;

/// A place of the stage, in encoder counts.
struct Counts {
    double x = 0, y = 0;
};

/// In metres.
struct Distance {
    double x = 0, y = 0;
};

struct Error : platform::Failure {
    const char* description;
};

class Stage {
public:
    virtual ~Stage() = default;

    virtual Counts readCounters() = 0;
    virtual void moveToCounters(Counts) = 0;
    virtual void stageJog(Distance) = 0;
    /// The centre of the circle through these places is the spindle's from now on.
    virtual void calculateData(const std::array<Counts, 3>&) = 0;
    virtual void shiftCentre(Distance) = 0;
};

class Head {
public:
    virtual ~Head() = default;

    /// By the present calibration; metres and degrees.
    virtual void seek(double radius, double skew) = 0;
    virtual void write() = 0;
    /// All that the fine positioner reaches.
    virtual void eraseBand(double pitch) = 0;
    virtual const Profile& offsets() const = 0;
    virtual Profile measureProfile() = 0;
    virtual double measureTrackWidth() = 0;
    /// tkr7300_isolatedPulseReferenceTaaAuto, which the session only keeps. This works after an abort, too.
    virtual void automaticReference(bool on) = 0;
};

/// Hears how the alignment gets on.
class Observer {
public:
    virtual ~Observer() = default;

    virtual void stateEntered(const char* /*text*/) {}
    /// Every profile in which a track was looked for.
    virtual void profileChecked(const Profile&, const Peak&) {}
    /// After that, for those that belong to a search.
    virtual void searched(const Peak&) {}
    /// Where the rough tune expects the track next.
    virtual void estimated(Counts) {}
    /// From the writer to the reader; zero while it is being measured.
    virtual void gapMeasured(Distance) {}
};

} // namespace alignment
