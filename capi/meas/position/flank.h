// Two marks lie on either side of a place, and the reader hears both. The difference of their levels tells where it is
// between them, whatever the gain; a reference profile says which difference belongs to which position.
#pragma once

#include "capi/meas/evaluation/curve.h"
#include "platform/range.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace capi {

/// In volts. The first mark is the one at the higher track offset.
struct MarkLevels {
    double first = 0;
    double second = 0;

    /// The position error signal.
    double decibels() const;
    double sum() const { return first + second; }
    double weaker() const { return std::min(first, second); }
};

/// The levels at ascending offsets.
struct MarkProfile {
    std::vector<double> offsets;
    std::vector<MarkLevels> levels;

    /// Three arrays with an entry for each offset.
    void copyTo(double* offsetArray, double* firstArray, double* secondArray) const;
};

/// The part of a reference profile in which the signal rises through 0.
class Flank {
public:
    /// None when the marks, which lie `distance` from their middle, are not both heard at any place of the profile.
    /// The erased level is what the reader heard there before they were written.
    static std::optional<Flank> of(const MarkProfile&, double distance, double erasedLevel);

    /// The offset at which the two were equally strong.
    double balance() const { return offsetAt(0); }
    /// How far above the balance the head is when it hears these. None unless it hears both marks.
    std::optional<double> positionError(const MarkLevels&) const;

private:
    Flank(Curve sums, double leastLevel) : sums_(std::move(sums)), leastLevel_(leastLevel) {}
    double offsetAt(double decibels) const;

    std::vector<Point> points_; // offset and signal, both ascending; at least two
    Curve sums_;                // of both levels, by offset
    platform::Range reach_;     // the offsets that it can tell
    double leastLevel_;         // of a mark that is heard
};

} // namespace capi
