// The steps that the jobs of the read channel have in common: neighbours of the measured track, the sequences that
// stand by themselves, and long reads that are cut up so that the head can be put back on the track between the parts.
#pragma once

#include "capi/meas/ber/counts.h"
#include "capi/meas/jobs/recipe.h"
#include "platform/recovery.h"

#include <cstdint>
#include <functional>
#include <vector>

namespace capi {

inline constexpr ErrorSource kBerSource{"..\\meas\\cberseq"};

inline constexpr Range kBerSequenceTypes{seq_type::kEraseWriteRead, seq_type::kRead};

/// The tracks that are written either before the measured one, or after it.
struct Neighbours {
    enum : std::int16_t { kNone = 0, kOutside = 1, kInside = 2, kBoth = 3 }; // at plus and minus the position

    std::int16_t type = kNone;
    std::int16_t pattern = 0;
    double position = 0;

    static Neighbours backOf(const AdjacentTracks& all) { return {all.backType, all.backPattern, all.backPosition}; }
    static Neighbours foreOf(const AdjacentTracks& all) { return {all.foreType, all.forePattern, all.forePosition}; }
    std::vector<double> offsets() const;
    /// Whether the steps that write these can write those, too, once they have been moved.
    bool differAtMostInPosition(const Neighbours& other) const {
        return type == other.type && pattern == other.pattern;
    }
};

/// Writes the neighbours, one in each loop. There must be some.
Segment neighbourSegment(CTkr7300MeasBase&, const Neighbours&);
/// Writes the selected pattern at offset 0.
Segment centreWriteSegment(CTkr7300MeasBase&);

/// The data generator erases, and it can't share a sequence with the read channel.
Sequence bandErasure(CTkr7300MeasBase&, std::int16_t triggerDelay = trigger_delay::kAutomatic);

/// A sequence that ends with a segment that ends with a read of the read channel.
class ChannelRead {
public:
    ChannelRead(CTkr7300MeasBase&, const std::vector<Segment>& before, const Segment& upToRead, const Primitive& read,
                std::int16_t triggerDelay = trigger_delay::kAutomatic);

    void run() const { meas_.runner.runSequence(sequence.handle()); }
    /// Each point of the segment reads so many revolutions.
    void run(std::int32_t revolutions) const;
    /// The same in parts no longer than the compensation interval, the shortest first. Before each part the head is
    /// put back on the track; `collect` takes its results.
    void runCompensated(std::int32_t revolutions, const std::function<void()>& collect) const;

    CountList points() const { return pointCounts(sequence, at); }
    CountList sectors() const { return sectorCounts(sequence, at); }

    const Segment segment;
    const Sequence sequence;
    ReadAddress at;

private:
    CTkr7300MeasBase& meas_;
};

/// Whether the jobs that can do so are to follow the compensation pattern.
bool isCompensating(Core&);

/// The channel adapts to what it reads. This takes back what it learned in a step, however the step ends.
template <typename Step>
void resumingAdaptiveRegisters(Core& core, Step&& step) {
    platform::followedBy(step, [&] { core.resumeChannelIcAdaptiveRegister(); });
}

} // namespace capi
