// One period of a pattern with a positive and a negative pulse, prepared for measuring: amplitude, width, baseline and
// timing all start from the period written twice in a row, its spline and its two main peaks.
#pragma once

#include "wave/uniform_wave.h"

namespace tracefold {

class PulsePeriod {
public:
    using Point = cm_wave<double, double>::Point;

    /// `step` is the distance between samples in the unit of the results. Throws when the period has no two peaks.
    PulsePeriod(const cm_vector<double>& samples, double step);

    /// Level after the positive peak, after the negative peak, their mean, their difference. Levels are taken half way
    /// between the peaks.
    cm_vector<double> baseLevels() const;
    /// Positive amplitude, negative amplitude, their sum, their asymmetry.
    cm_vector<double> amplitudes() const;
    /// Width of the positive and of the negative pulse at a fraction of their amplitudes, their mean, their asymmetry.
    cm_vector<double> widths(double level) const;
    /// A quarter of the difference of the two times, time from the positive to the negative peak, from the negative to
    /// the positive peak, 0.
    cm_vector<double> timing() const;

private:
    double pulseWidth(const Point& peak, bool comesFirst, double threshold, double sign) const;
    double pulseWidthAt(double position, double threshold, double sign) const;

    UniformWave twice_; // twice in a row: whichever pulse wraps round the end is whole in the middle
    cm_vector<double> y2_;
    double length_;  // of one period
    Point positive_; // the highest peak, in the first period
    Point negative_; // the lowest peak, in the first period
};

/// Result row of two times between peaks.
cm_vector<double> timingRow(double toNegative, double toPositive);

/// The samples twice in a row.
UniformWave repeated(const cm_vector<double>& samples, double step);

} // namespace tracefold
