// The settings of all measurements, with their defaults. They are plain records: rules.h says what each accepts, and
// include/tkr7300/ what each means. A record's fields stand in the order of its function's arguments. Jobs read them
// when they are built or run; a job that must notice a change keeps a copy and compares.
#pragma once

#include "capi/meas/common.h"

#include <array>
#include <cstdint>
#include <vector>

namespace capi {

struct FrequencySpan {
    double start = 0;
    double stop = 1.8e9;
};

struct BandWidths {
    double resolution = 1e4;
    double video = 1e4;
};

struct EraseBand {
    double range = 3e-6;
    double pitch = 3e-7;
};

struct MicroTrack {
    double start = 0; // these two follow the range of the track offset
    double step = 0;
    double ratio = 0.1;
};

struct PopcornNoise {
    double threshold = 1e-4;
    double writeTime = 1e-5;
    double delay = 0;
    double readTime = 1e-6;
};

struct PopcornNoiseCt {
    double positiveThreshold = 1e-4;
    double negativeThreshold = -1e-4;
    double writeTime = 1e-5;
    double delay = 1e-7;
    double readTime = 1e-6;
};

struct Stability {
    std::int16_t senseMode = 0; // the core's default
    double writeRatio = 0.4;
    double readRatio = 0.4;
};

struct Shnr {
    double frequency = 25e6;
    double writeTime = 0.001;
    double delay = 0;
    double readTime = 0.0008;
};

struct BurstGate {
    double delay = 0;
    double aperture = 1e-6;
};

struct BurstPattern {
    double start = 0;
    double length = 0;
};

/// Where the flanks of a profile are fitted, in fractions of its peak.
struct LevelWindow {
    std::int16_t mode = 1;
    double size = 0.75;
    double high = 1;
    double low = 0;
};

struct TripleTrackPosition {
    double squeeze = 3e-6;
    double otrcWrite = 0.65;
};

struct TripleTrack {
    LevelWindow window;
    TripleTrackPosition position;
    std::int16_t adjacentPattern = pattern::kErase;
};

struct NoiseConstants {
    std::int16_t mode = 1;
    double ng = 1;
    double ni = 1;
};

struct ProfileFilter {
    std::int16_t on = 0;
    std::int16_t factor = 31;
};

struct SnrTripleTrack : TripleTrack {
    EraseBand eraseBand;
    double snrThreshold = 0;
    NoiseConstants noiseConstants;
    double noiseThreshold = 0;
    ProfileFilter filter;
};

struct Profile {
    std::int16_t points;
    double range;

    bool operator==(const Profile&) const = default;
};

struct AutoConfigProfile {
    double range = 2e-6;
    std::int16_t points = 101;
};

struct CompensationPattern {
    double frequency = 1e8;
    double offset = 1e-6;
    double aperture = 0.001;

    bool operator==(const CompensationPattern&) const = default;
};

struct MarkGates {
    double writeDelay;
    double writeAperture;
    double readDelay;
    double readAperture;

    /// From one mark to the next.
    double period() const { return writeDelay + writeAperture; }
    bool operator==(const MarkGates&) const = default;
};

struct Ber747 {
    std::int16_t oldPattern = 32;
    double oldPosition = 1e-6;
    std::int16_t adjacentPattern = 32;
    std::int32_t profilePoints = 21;
    double profileRange = 3e-6;
    std::int16_t profileAverages = 1;

    bool operator==(const Ber747&) const = default;
};

/// The neighbours written before (back) and after (fore) the measured track. Type 0 is none, 1 one at +position, 2 one
/// at -position, 3 both.
struct AdjacentTracks {
    std::int16_t backType = 0;
    std::int16_t backPattern = 32;
    double backPosition = 1e-6;
    std::int16_t foreType = 0;
    std::int16_t forePattern = 32;
    double forePosition = 1e-6;

    bool operator==(const AdjacentTracks&) const = default;
};

struct SkewPair {
    double positive;
    double negative;
};

struct Settings {
    /// The defaults below, and those that depend on the instruments.
    static Settings defaultsOf(Core&);

    std::int16_t executionMode = 1;

    // Automatic configuration.
    EraseBand autoConfigEraseBand;
    AutoConfigProfile autoConfigTrackProfile;
    std::int16_t isolatedPulseReferenceTaaAuto = 0;

    // Amplitudes.
    std::int16_t narrowBandFrequencyMode = 0;
    double narrowBandFrequency = 1e8;
    double narrowBandWidth = 1e4;
    double narrowBandOptSaWidth = 1e4;
    double overwriteEraseOffset = 5e-8;

    // Spectra. The first two spans are the analyser's range.
    FrequencySpan spectrumSpan, spectralSnrSpan, spectrumOptSaSpan, spectralSnrOptSaSpan;
    BandWidths spectrumBandWidths, spectralSnrBandWidths, spectrumOptSaBandWidths, spectralSnrOptSaBandWidths;

    // Noise and stability.
    double noiseReference = 1e-4;
    double baselinePoppingFrequency = 25e6;
    PopcornNoise popcornNoise;
    std::int16_t popcornNoiseWriteMode = 0;
    std::int16_t popcornNoiseWritePattern = pattern::kSelected;
    PopcornNoiseCt popcornNoiseCt;
    std::int16_t popcornNoiseCtWriteMode = 0;
    std::int16_t popcornNoiseCtWritePattern = pattern::kSelected;
    std::int16_t popcornNoiseCtHysteresis = 1;
    Stability stability;
    std::int16_t stabilityWriteMode = 0;
    std::int16_t stabilitySequence = 0;
    std::int16_t stabilityAbsSenseMode = 0; // the core's default
    std::int16_t stabilityAbsWriteMode = 0;
    std::int16_t stabilityAbsSequence = 0;
    Shnr shnr;
    std::int16_t shnrWriteMode = 0;

    // Burst.
    double burstFrequency = 1e8;
    BurstGate burstGate;
    BurstPattern burstPattern;

    // Across the track.
    MicroTrack microTrack;
    TripleTrack tripleTrack;
    SnrTripleTrack snrTripleTrack, snrTripleTrackNs;
    std::int16_t snrTripleTrackSectorNormalize = 0;
    std::int16_t snrTripleTrackNsOtrcBase = 1;
    double snrTripleTrackNsEraseOffset = 5e-8;

    // Track offset compensation.
    Profile compensationProfile{51, 3e-6};
    CompensationPattern compensationPattern;
    double compensationPosition = 0;
    std::int16_t compensationRevolutions = 1;
    std::int32_t berCompensationInterval = 100;

    // Position control.
    double markPitch = 1e-6;
    MarkGates markGates{0, 1e-4, 1e-5, 8e-5};
    Profile markProfile{5, 0.4};
    MarkGates profileMarkGates{0, 0.002, 0.0002, 0.00179};
    std::int16_t writeMultiplePositionControlState = 1;

    // Error rates.
    double berByteCount = 1;
    double berErrorBitPerByte = 1;
    double berOtcThreshold = 0.001;
    double berErrorThreshold = 0;
    std::int16_t berErrorThresholdMode = 1;
    Ber747 ber747;
    AdjacentTracks berAdjacentTracks;
    std::int16_t berOptimizeSequence = 0;
    std::array<std::int16_t, 5> berOptimizeStates{1, 1, 1, 1, 1};
    /// Refuses a category that there is not.
    std::int16_t& berOptimizeState(std::int16_t category);

    // Automatic alignment.
    double alignmentRadius = 0; // by the size of the disk
    std::vector<SkewPair> alignmentSkews{{10, -10}, {20, -20}};
    void autoAlignmentFineTuneSkew(std::int16_t count, const double* positive, const double* negative);
    void autoAlignmentFineTuneSkewQ(std::int16_t* count, double* positive, double* negative) const;
};

} // namespace capi
