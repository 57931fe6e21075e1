// Marks on the disk that tell where the head is: written on both sides of a place, at the start of the revolution, and
// read for a reference profile at once. Track offset compensation and position control differ only in their layout.
#pragma once

#include "capi/meas/jobs/recipe.h"
#include "capi/meas/position/flank.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace capi {

struct MarkLayout {
    struct Side {
        Primitive move; // from the offset of its segment
        std::vector<Primitive> writes;
    };

    /// From the middle to each side.
    double distance;
    /// One of trigger_delay::, which the gates of the primitives count from, and the seconds that the marks take.
    std::int16_t triggerDelay;
    double duration;
    Side first, second;

    /// One read for each side, or one for all that is cut into sub-segments, with the numbers of each side's.
    std::vector<Primitive> reads;
    std::vector<double> subsegments = {};
    std::vector<std::int16_t> windowsOfFirst = {}, windowsOfSecond = {};
};

/// The reads of a layout as steps of a segment.
class MarkReads {
public:
    MarkReads(const Segment&, const std::vector<Primitive>& reads);

    /// For each loop of the segment, in the last run.
    std::vector<MarkLevels> levels(const Sequence&, std::uint32_t segmentId, const MarkLayout&,
                                   std::int32_t* status = nullptr) const;

private:
    std::vector<std::uint32_t> ids_;
};

class Marks {
public:
    enum class Way { there, thereAndBack };
    struct Finding {
        MarkLevels levels;
        /// How far the head has moved to higher offsets since the reference, less the corrections.
        double error;
    };

    Marks(CTkr7300MeasBase& meas, MarkLayout layout) : meas_(meas), layout_(std::move(layout)) {}

    const MarkLayout& layout() const { return layout_; }

    /// Erases their part of the revolution first, well beyond them and at least `cleared` to each side. Gives
    /// the level that the reader heard after that, by which a reference tells a faint mark from none.
    [[nodiscard]] double write(double centre, double cleared = 0) const;
    /// Within `range` of the place where the reader finds what was written at `centre`. Each level is the mean of
    /// its readings.
    void measureReference(double centre, double range, std::int16_t points, double erasedLevel, Way = Way::there);
    const std::optional<MarkProfile>& reference() const { return reference_; }
    bool tellPosition() const { return flank_.has_value(); }

    // These fail with tkr7300_ERROR_CAL_DATA_CORRUPT without a reference, and with tkr7300_ERROR_CAL_FAILED when the
    // marks tell no position.
    const Flank& flank() const;
    double errorOf(const MarkLevels&) const;
    /// Reads at the balance.
    Finding locate(std::int16_t revolutions = 1);

    /// Moves the zero of all track offsets against an error.
    void correct(double error) const;

private:
    class Scan {
    public:
        Scan(CTkr7300MeasBase&, const MarkLayout&, std::span<const double> offsets);
        std::vector<MarkLevels> run(CTkr7300MeasBase&, const MarkLayout&, std::int32_t* status = nullptr) const;
        std::int16_t points() const { return segment_.loops(); }

    private:
        Sequence sequence_;
        Segment segment_;
        MarkReads reads_;
        std::uint32_t segmentId_;
    };

    CTkr7300MeasBase& meas_;
    const MarkLayout layout_;
    std::optional<MarkProfile> reference_;
    std::optional<Flank> flank_;
    std::optional<Scan> atBalance_; // kept, because long jobs locate the head many times
};

} // namespace capi
