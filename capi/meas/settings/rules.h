// What each setting accepts. A rule gets the new value before it is stored: it refuses it by the name that users know,
// or rounds it, and passes it on to whatever follows that setting in the core. A fixed range is a row.
#pragma once

#include "capi/meas/measurement_base.h"

#include <cstdint>
#include <limits>

namespace capi::rule {

using Meas = CTkr7300MeasBase;

struct Within {
    Range range;
    const char* name;

    void operator()(Meas&, double value) const { requireWithin(range, value, name); }
};

inline constexpr Within zeroOrOne{{0, 1}, ""};
inline constexpr Within sequenceType{{0, 2}, "seqType"};
inline constexpr Within noiseReference{{0, 0.1}, "Noise Reference"};
inline constexpr Within hysteresis{{0, 2}, "hystLevel"};
inline constexpr Within snrThreshold{{0, 50}, "threshold"};
inline constexpr Within noiseThreshold{{0, 1}, "threshold"};
inline constexpr Within otrcBase{{1, 2}, "otrcBase"};
inline constexpr Within compensationRevolutions{{1, 50}, "rev"};
inline constexpr Within berCompensationInterval{{1, 10000}, "interval"};
inline constexpr Within berByteCount{{1, std::numeric_limits<double>::infinity()}, "byteNum"};
inline constexpr Within berErrorBitPerByte{{1, 18}, "bit"};
inline constexpr Within berOtcThreshold{{0, 1}, "otcThreshold"};
inline constexpr Within berErrorThreshold{{0, 1}, "errThrehold"};

inline void any(Meas&, std::int16_t) {}
inline void onOrOff(Meas&, std::int16_t& on) { on = on != 0; }

// The analysers: analyser_rules.cpp.
void analyserFrequency(Meas&, double frequency);
void narrowBandFrequency(Meas&, double frequency);
void narrowBandWidth(Meas&, double& width);
void narrowBandOptSaWidth(Meas&, double& width);
void span(Meas&, const FrequencySpan&);
void optSaSpan(Meas&, const FrequencySpan&);
void spectrumBandWidths(Meas&, BandWidths&);
void spectralSnrBandWidths(Meas&, BandWidths&);
void optSaBandWidths(Meas&, BandWidths&);

// Noise, stability and burst: noise_rules.cpp.
void writeMode(Meas&, std::int16_t mode);
void senseMode(Meas&, std::int16_t mode);
void writePattern(Meas&, std::int16_t number);
void popcornNoise(Meas&, const PopcornNoise&);
void popcornNoiseCt(Meas&, const PopcornNoiseCt&);
void stability(Meas&, const Stability&);
void stabilitySequence(Meas&, std::int16_t type);
void shnr(Meas&, const Shnr&);
void burstFrequency(Meas&, double frequency);
void burstGate(Meas&, const BurstGate&);
void burstPattern(Meas&, const BurstPattern&);

// Across the track: track_rules.cpp.
void eraseOffset(Meas&, double offset);
void eraseBand(Meas&, const EraseBand&);
void autoConfigTrackProfile(Meas&, const AutoConfigProfile&);
void microTrack(Meas&, const MicroTrack&);
void window(Meas&, const LevelWindow&);
void tripleTrackPosition(Meas&, const TripleTrackPosition&);
void snrTripleTrackPosition(Meas&, const TripleTrackPosition&);
void snrTripleTrackNsPosition(Meas&, const TripleTrackPosition&);
void tripleTrackPattern(Meas&, std::int16_t number);
void snrTripleTrackPattern(Meas&, std::int16_t number);
void snrTripleTrackNsPattern(Meas&, std::int16_t number);
void noiseConstants(Meas&, const NoiseConstants&);
void profileFilter(Meas&, const ProfileFilter&);
void ber747(Meas&, const Ber747&);
void berAdjacentTracks(Meas&, const AdjacentTracks&);

// Compensation, position control and alignment: position_rules.cpp.
void compensationProfile(Meas&, const Profile&);
void compensationPattern(Meas&, const CompensationPattern&);
void compensationPosition(Meas&, double position);
void markPitch(Meas&, double pitch);
void markGates(Meas&, const MarkGates&);
void profileMarkGates(Meas&, const MarkGates&);
void markProfile(Meas&, const Profile&);
void alignmentRadius(Meas&, double radius);

} // namespace capi::rule
