// A pattern as it lies on the disk, and the signal that it gives under a reader that hears all of it. Each change of
// the magnetisation is a Lorentzian pulse. The volts are those at the head, of a saturated disk and the usual sense
// current.
#pragma once

#include <cstdint>
#include <vector>

namespace rig {

/// What one write leaves on a track: the magnetisation of each channel bit, repeated all round. A pattern without a
/// change of magnetisation is a DC erase.
struct Pattern {
    double bitRateHz = 0;
    std::vector<bool> magnetisation;
};

class [[gnu::visibility("default")]] Recording {
public:
    /// An isolated pulse and one of the other sign, peak to peak.
    static constexpr double kPulseVolts = 1e-3;
    /// At half the height.
    static constexpr double kPulseWidthSeconds = 2e-9;
    /// The first half of a pair of pulses is higher and narrower than their mean by this share, the second the reverse.
    static constexpr double kAsymmetry = 0.03;
    /// A transition that follows another after one bit is written so much too early.
    static constexpr double kNonlinearShiftSeconds = 5e-11;

    explicit Recording(const Pattern&);
    bool operator==(const Recording&) const = default;

    bool isBlank() const { return transitions_.empty(); }
    /// Peak to peak: pulses lose height as they come closer to their neighbours of the other sign.
    double amplitude() const;
    /// (positive - negative) / (positive + negative) of the highest pulses.
    double imbalance() const { return imbalance_; }
    /// Pulses of one sign in a second.
    double pulseRateHz() const { return bitRateHz_ * static_cast<double>(transitions_.size()) / 2 / bits_; }
    /// Mean square voltage in a band: the pattern is a comb of lines, one for each multiple of its repetition rate.
    double linePower(double frequencyHz, double bandwidthHz) const;
    /// So long after the beginning of the pattern.
    double volts(double seconds) const;

private:
    double bitRateHz_;
    double bits_;
    std::vector<double> transitions_; // in bits from the beginning, rising
    double imbalance_ = 0;
};

} // namespace rig
