// The one disk and head that all instruments of the simulated rig share. The spinstand and the head interface say
// where the head is and what drives it, the data generator writes, and whoever measures reads what lies under the
// reader. All quantities are in SI units; every function may be called from any thread.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

namespace rig {

/// What one write leaves on a track: the magnetisation of each channel bit, repeated all round. A pattern without a
/// change of magnetisation is a DC erase.
struct Pattern {
    double bitRateHz = 0;
    std::vector<bool> magnetisation;
};

#pragma GCC visibility push(default)

class SignalModel {
public:
    /// The head stands on a track that was written already.
    SignalModel();
    void reset();

    // Where the head is: its radius as the spinstand moves it, plus the offset of the fine positioner.
    void setHeadRadius(double metres);
    void setHeadOffset(double metres);
    double headPositionMetres() const;

    // What drives the head, and how much the signal is amplified on its way to the instruments.
    void setWriteCurrent(double amperes);
    void setSenseCurrent(double amperes);
    void setHeadGain(double decibels);
    void setFilterGain(double decibels);
    /// The head interface lets go: offset, currents and head gain are those of the start again.
    void releaseHead();

    // The resistances of the head's two elements.
    static constexpr double kWriterOhms = 12, kReaderOhms = 40;

    /// Writes the track under the head with the present write current, over everything that lay there. Without a
    /// current the disk stays as it is.
    void write(const Pattern& pattern);

    // One reading each of the signal under the head, as it reaches the instruments, with a little noise that is the
    // same in every run.
    /// Peak to peak, averaged round the track. Falls with the distance from the written track and with frequency.
    double readAmplitudeVolts();
    double readPulseWidthSeconds();
    /// The noise alone, rms.
    double readNoiseVolts();
    /// What a spectrum analyser shows, in dBm into 50 ohm.
    double readLevelDbm(double frequencyHz, double bandwidthHz);
    /// Pulses of one sign in a second that are higher than the threshold.
    double readPulseRateHz(double thresholdVolts);
    /// Samples from `startSeconds` after the beginning of the pattern on, each with its own noise.
    std::vector<double> readWaveformVolts(double startSeconds, double sampleSeconds, std::size_t samples);
    /// Wrong bits among those read, at most 0.5: best on the track, ten times worse for each quarter micrometre off it.
    double readBitErrorRate();

private:
    struct Track {
        double bitRateHz;
        double strength; // 0 to 1, how well the write current saturated the disk
        std::uint32_t bits;
        std::vector<std::uint32_t> transitions; // the bits after which the magnetisation changes
    };
    struct State {
        double radius, offset;             // metres
        double writeCurrent, senseCurrent; // amperes
        double headGain, filterGain;       // decibels
        std::uint32_t noise;
        std::map<double, Track> tracks; // by radius in metres
    };

    static State initialState();
    static void write(State& state, const Pattern& pattern);
    static double amplitudeAtHead(const Track& track);
    static double linePowerAtHead(const Track& track, double frequencyHz, double bandwidthHz);
    static double voltsAtHead(const Track& track, double seconds);
    template <typename Hear>
    void forTracksInReach(Hear hear) const;
    template <typename Power>
    double powerAtHead(Power power) const;
    double gain() const;
    double nextRandom();
    double withNoise(double value);

    mutable std::mutex mutex_; // guards state_
    State state_;
};

/// The model of this process.
SignalModel& signalModel();

#pragma GCC visibility pop

} // namespace rig
