// Profiles under position control. Two long marks lie before the track's data; before each point of a scan the head
// goes between them and learns how far it has drifted, so the point's true position is known and its value can be moved
// to where it was meant to be.
#pragma once

#include "capi/meas/jobs/track/track_profile.h"
#include "capi/meas/position/marks.h"

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace capi {

/// Which of the two marks a query gives.
namespace mark_type {
enum : std::int16_t { kFirst = 101, kSecond = 102 };
inline constexpr Range kAll{kFirst, kSecond};
} // namespace mark_type

/// A scan that has run. Its lists are in the order in which it was read.
struct MarkedScan {
    Readings readings;
    std::vector<MarkLevels> marks;
    std::vector<double> positions;

    /// Of one of mark_type::.
    std::vector<double> markLevels(std::int16_t markType) const;
    /// What the values of its points would have been at these offsets.
    Series movedTo(std::span<const double> offsets, Series values) const;
};

/// The marks of one run of a job. What the job writes must begin behind the marks.
class ProfileMarks {
public:
    /// Writes the marks around the write offset and measures their reference.
    explicit ProfileMarks(CTkr7300MeasBase&);

    const MarkProfile& reference() const { return *marks_.reference(); }
    MarkedScan scan(std::span<const double> offsets, const AmplitudeFunction&) const;

private:
    CTkr7300MeasBase& meas_;
    Marks marks_;
};

class CMarkedProfileSeq : public CTrackProfileSeq {
public:
    CMarkedProfileSeq(CTkr7300MeasBase&, std::int16_t seqType, std::int16_t mode, std::int16_t measFunc,
                      std::int16_t points, const double* offsets);

    void run() override;
    Series profile(std::int16_t direction, std::int16_t dataType, bool corrected) const override;

    // In the order of the list of offsets.
    std::int32_t markDataQ(std::int16_t direction, std::int16_t markType, double* levels) const;
    std::int32_t positionsQ(double* positions) const;

    void referenceQ(std::int16_t* count, double* offsets, double* firstLevels, double* secondLevels) const;

private:
    /// What `of` makes of the scan in one direction, or the mean of both. It works in the order of the scan.
    template <typename Of>
    Series inListOrder(std::int16_t direction, Of of) const;

    std::optional<MarkedScan> forward_, backward_;
    std::optional<MarkProfile> reference_; // once a run is complete
};

} // namespace capi
