// The one disk and head that all instruments of the simulated rig share. The spinstand and the head interface say
// where the head is and what drives it, the data generator writes, and whoever measures reads what lies under the
// reader. All quantities are in SI units; every function may be called from any thread.
#pragma once

#include "rig/signal/disk.h"

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

namespace rig {

/// The faults of a bad head; the rig's own has none. Its reader can be upset, and is then weaker and noisier.
struct Instability {
    /// Each write of this many upsets it until the next write; 0 for none. So does a sense current above a limit.
    std::uint32_t everyWrites = 0;
    double aboveSenseAmperes = 1;
    double signalFactor = 1, noiseFactor = 1;
    /// The spike that follows such a write, at the head and with its sign.
    double popcornVolts = 0;
};

#pragma GCC visibility push(default)

class SignalModel {
public:
    /// The head stands on a track that was written already.
    SignalModel();
    void reset();

    // Where the head is. The spinstand moves the writer, and a positive offset moves it towards the spindle.
    /// By a stage: X points from the spindle to where the skew is 0, Y to positive skews. Its fine positioner moves
    /// along X, by the offset times the coefficient with which the head interface makes up for the skew.
    void setHeadPlace(double x, double y);
    /// By a spinstand whose fine positioner moves along the radius, by just the offset.
    void setHeadRadius(double metres);
    /// A lifted head reads and writes nothing. It flies while no spinstand is open.
    void setHeadLifted(bool isLifted);
    /// Drift, which no instrument knows of.
    void moveHeadRadius(double metres);
    void setHeadOffset(double metres, double coefficient = 1);
    /// From the writer to the reader; none at first.
    void setReaderGap(double x, double y);
    /// The radius of the writer.
    double headPositionMetres() const;

    // What drives the head, and how much the signal is amplified on its way to the instruments.
    void setWriteCurrent(double amperes);
    void setSenseCurrent(double amperes);
    void setHeadGain(double decibels);
    void setFilterGain(double decibels);
    /// The head interface lets go: offset, currents and head gain are those of the start again.
    void releaseHead();
    /// `listener` is called once, when the writer has left the track that it is on now, whatever moves it; null ends
    /// that. It runs under the model's lock.
    void watchTrack(std::function<void()> listener);

    /// Writes are counted from here on.
    void setInstability(const Instability&);

    // The resistances of the head's two elements.
    static constexpr double kWriterOhms = 12, kReaderOhms = 40;

    /// Whether the head is down and has a write current.
    bool canWrite() const;
    /// Writes under the head with the present write current. Without a current the disk stays as it is.
    void write(const Recording& recording, const Arc& gate = kWholeTurn);
    void write(const Pattern& pattern, const Arc& gate = kWholeTurn) { write(Recording(pattern), gate); }
    /// How well a write current saturates the disk, 0 to 1; the amplitude goes with it.
    static double saturation(double amperes);

    // One reading each of the signal under the head, as it reaches the instruments, with a little noise that is the
    // same in every run. Those that have a gate give the mean over it.
    /// Peak to peak. Falls with the distance from the written track and with frequency.
    double readAmplitudeVolts(const Arc& gate = kMidTurn);
    double readPulseWidthSeconds();
    /// The same two of the positive and of the negative pulses. A sense current the other way round exchanges them.
    std::pair<double, double> readPulseHeightsVolts(const Arc& gate = kMidTurn);
    std::pair<double, double> readPulseWidthsSeconds();
    /// The noise alone, rms.
    double readNoiseVolts();
    /// What a spectrum analyser shows, in dBm into 50 ohm.
    double readLevelDbm(double frequencyHz, double bandwidthHz, const Arc& gate = kMidTurn);
    /// Pulses of one sign in a second that are higher than the threshold.
    double readPulseRateHz(double thresholdVolts, const Arc& gate = kMidTurn);
    /// The spikes that so many writes leave behind them.
    struct Popcorn {
        double volts;
        std::uint32_t count;
    };
    Popcorn readPopcorn(std::uint32_t writes) const;
    /// Samples from `startSeconds` after the beginning of the pattern on, each with its own noise.
    std::vector<double> readWaveformVolts(double startSeconds, double sampleSeconds, std::size_t samples);
    /// Wrong bits among those read of this pattern, or of any, at most 0.5: best on its track, ten times worse for each
    /// quarter micrometre off it. What was cut off that track, and other patterns near the reader, make it worse.
    double readBitErrorRate(const Recording* expected = nullptr);
    double readBitErrorRate(const Pattern& expected);

private:
    struct State {
        double radius, offset, gapX, gapY; // metres
        std::optional<double> skew;        // radians; only on a stage
        double offsetCoefficient;
        double writeCurrent, senseCurrent; // amperes
        double headGain, filterGain;       // decibels
        std::uint32_t noise;
        Disk disk;
        Instability instability = {};
        std::uint32_t writes = 0;
        bool isLifted = false;

        // The radius of each.
        double writer() const;
        double reader() const;
        const Disk& underHead() const;
    };

    static State initialState();
    void noteMove();
    template <typename Power>
    double meanVoltsAtHead(const Arc& gate, double noisePower, Power power) const;
    double amplitude(const Arc& gate) const;
    Disk::Sound loudest(const Arc& gate) const;
    bool isUpset() const;
    double sensitivity() const;
    double noiseAtHead() const;
    double gain() const;
    double nextRandom();
    double withNoise(double value);

    mutable std::mutex mutex_; // guards everything below
    State state_;
    std::function<void()> trackListener_;
    double watchedRadius_ = 0;
};

/// The model of this process.
SignalModel& signalModel();

#pragma GCC visibility pop

} // namespace rig
