// The surface of the rig's disk: what the writes have left on it, and how much of that a reader hears. A write takes
// the width of the writer and the part of the turn that its gate names. The reader is narrow, but has soft edges.
#pragma once

#include "rig/signal/arc.h"
#include "rig/signal/recording.h"

#include <map>
#include <memory>
#include <vector>

namespace rig {

class [[gnu::visibility("default")]] Disk {
public:
    static constexpr double kTrackWidthMetres = 0.5e-6;
    /// The reader's sensitivity falls to 1/e at this distance.
    static constexpr double kReaderMetres = 0.15e-6;
    /// What lies further away is not heard.
    static constexpr double kFarMetres = 3e-6;

    /// How much of another pattern a write leaves that saturates the disk so well (0 to 1). A DC erase leaves nothing.
    static double remnant(double saturation) { return 0.01 + 0.99 * (1 - saturation) * (1 - saturation); }

    void write(double radius, const Arc&, const Recording&, double saturation);

    /// What one write has left under the reader.
    struct Sound {
        const Recording* recording;
        /// Of its amplitude; 1 in the middle of a whole, saturated track.
        double share;
    };
    /// A piece of an arc in which the reader hears the same all along.
    struct Stretch {
        double weight; // its part of the arc
        std::vector<Sound> sounds;
    };
    std::vector<Stretch> listen(double radius, const Arc&) const;

    /// What is left of one write, but for its remnants under later ones.
    struct Trace {
        const Recording* recording;
        /// From the reader to where its middle was written, outwards.
        double distance;
        /// The part of its width that is whole, and the share of it that is heard; both as means over the arc.
        double whole;
        double share;
    };
    std::vector<Trace> tracesNear(double radius, const Arc&) const;

private:
    /// A rectangle of the surface, between two radii and two places of one turn.
    struct Patch {
        double inner, outer, from, to;
        double strength;
        bool isRemnant;
    };
    struct Track {
        std::shared_ptr<const Recording> recording;
        std::vector<Patch> patches;
    };

    static std::vector<Patch> cover(const std::vector<Patch>&, const Patch& fresh, double left);
    static double shareOf(const Patch&, double radius);

    std::multimap<double, Track> tracks_; // by the radius of their middle
};

} // namespace rig
