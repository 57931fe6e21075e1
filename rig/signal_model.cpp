#include "rig/signal_model.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <functional>
#include <numbers>

namespace rig {
namespace {

using std::numbers::pi;

// The head and disk of the rig.
constexpr double kPulseVolts = 1e-3;         // isolated pulse at the head, peak to peak
constexpr double kPulseWidthSeconds = 2e-9;  // at half its height
constexpr double kTrackWidthMetres = 0.5e-6; // a new track replaces those that it covers by half
constexpr double kReadWidthMetres = 0.3e-6;  // distance at which the reader gets 1/e of a track
constexpr double kFarMetres = 3e-6;          // what lies further away is not heard
constexpr double kSaturationAmperes = 0.01;
constexpr double kUsualWriteAmperes = 0.04;
constexpr double kUsualSenseAmperes = 0.005;
constexpr double kUsualHeadGainDecibels = 40;
constexpr double kNoiseVolts = 4e-6; // rms at the head, spread evenly over the bandwidth
constexpr double kNoiseBandwidthHz = 5e8;
constexpr double kBestErrorRate = 1e-6;
constexpr double kMetresForTenfoldErrors = 0.25e-6;
constexpr double kReadingNoise = 0.002; // of a reading

double square(double value) { return value * value; }

/// A square wave of 10 MHz.
const Pattern kFirstPattern{1e8, {true, true, true, true, true, false, false, false, false, false}};

} // namespace

SignalModel& signalModel() {
    // It outlives the threads of the instruments, which may still measure when the process ends.
    static SignalModel& model = *new SignalModel;
    return model;
}

SignalModel::SignalModel() : state_(initialState()) {}

void SignalModel::reset() {
    std::lock_guard lock(mutex_);
    state_ = initialState();
}

SignalModel::State SignalModel::initialState() {
    State state{.radius = 0.025,
                .offset = 0,
                .writeCurrent = kUsualWriteAmperes,
                .senseCurrent = kUsualSenseAmperes,
                .headGain = kUsualHeadGainDecibels,
                .filterGain = 12,
                .noise = 1,
                .tracks = {}};
    write(state, kFirstPattern);
    return state;
}

void SignalModel::setHeadRadius(double metres) {
    std::lock_guard lock(mutex_);
    state_.radius = metres;
}

void SignalModel::setHeadOffset(double metres) {
    std::lock_guard lock(mutex_);
    state_.offset = metres;
}

double SignalModel::headPositionMetres() const {
    std::lock_guard lock(mutex_);
    return state_.radius + state_.offset;
}

void SignalModel::setWriteCurrent(double amperes) {
    std::lock_guard lock(mutex_);
    state_.writeCurrent = amperes;
}

void SignalModel::setSenseCurrent(double amperes) {
    std::lock_guard lock(mutex_);
    state_.senseCurrent = amperes;
}

void SignalModel::setHeadGain(double decibels) {
    std::lock_guard lock(mutex_);
    state_.headGain = decibels;
}

void SignalModel::setFilterGain(double decibels) {
    std::lock_guard lock(mutex_);
    state_.filterGain = decibels;
}

void SignalModel::releaseHead() {
    std::lock_guard lock(mutex_);
    state_.offset = 0;
    state_.writeCurrent = kUsualWriteAmperes;
    state_.senseCurrent = kUsualSenseAmperes;
    state_.headGain = kUsualHeadGainDecibels;
}

void SignalModel::write(const Pattern& pattern) {
    std::lock_guard lock(mutex_);
    write(state_, pattern);
}

void SignalModel::write(State& state, const Pattern& pattern) {
    if (state.writeCurrent == 0) return;
    const auto& bits = pattern.magnetisation;
    Track track{pattern.bitRateHz,
                1 - std::exp(-std::abs(state.writeCurrent) / kSaturationAmperes),
                static_cast<std::uint32_t>(bits.size()),
                {}};
    for (std::uint32_t i = 0; pattern.bitRateHz > 0 && i < track.bits; ++i)
        if (bits[i] != bits[(i + 1) % track.bits]) track.transitions.push_back(i);

    double centre = state.radius + state.offset;
    state.tracks.erase(state.tracks.lower_bound(centre - kTrackWidthMetres / 2),
                       state.tracks.upper_bound(centre + kTrackWidthMetres / 2));
    state.tracks.emplace(centre, std::move(track));
}

/// Peak to peak: pulses lose height as they come closer to their neighbours of the other sign.
double SignalModel::amplitudeAtHead(const Track& track) {
    if (track.transitions.empty()) return 0;
    double spacing = track.bits / (static_cast<double>(track.transitions.size()) * track.bitRateHz);
    double crowding = pi / 2 * kPulseWidthSeconds / spacing;
    return track.strength * kPulseVolts * crowding / std::sinh(crowding);
}

/// Mean square voltage in a band: the pattern is a comb of lines, one for each multiple of its repetition rate.
double SignalModel::linePowerAtHead(const Track& track, double frequencyHz, double bandwidthHz) {
    if (track.transitions.empty()) return 0;
    double spacing = track.bitRateHz / track.bits;
    double line = std::max(1.0, std::round(frequencyHz / spacing));
    double offCentre = 2 * (line * spacing - frequencyHz) / bandwidthHz;

    std::complex<double> sum = 0;
    double sign = 1;
    for (std::uint32_t position : track.transitions) {
        sum += std::polar(sign, -2 * pi * std::fmod(line * position, track.bits) / track.bits);
        sign = -sign;
    }
    double pulse = kPulseVolts / 2 * pi / 2 * kPulseWidthSeconds * std::exp(-pi * line * spacing * kPulseWidthSeconds);
    double peak = 2 * spacing * std::abs(sum) * pulse * track.strength;
    double linesInBand = std::max(1.0, bandwidthHz / spacing);
    return square(peak) / 2 * std::exp2(-square(offCentre)) * linesInBand;
}

/// Each change of the magnetisation gives a Lorentzian pulse, of alternating sign.
double SignalModel::voltsAtHead(const Track& track, double seconds) {
    if (track.transitions.empty()) return 0;
    constexpr double kWidthsHeard = 20;
    const double now = seconds * track.bitRateHz, width = kPulseWidthSeconds * track.bitRateHz; // in bits
    const double earliest = now - kWidthsHeard * width, latest = now + kWidthsHeard * width;
    double patternStart = std::floor(earliest / track.bits) * track.bits;
    auto transition = std::ranges::lower_bound(track.transitions, earliest - patternStart, std::less<double>());
    double sum = 0;
    for (;; ++transition) {
        if (transition == track.transitions.end()) {
            transition = track.transitions.begin();
            patternStart += track.bits;
        }
        const double place = patternStart + *transition;
        if (place > latest) return track.strength * kPulseVolts / 2 * sum;
        sum += ((transition - track.transitions.begin()) % 2 ? -1 : 1) / (1 + square(2 * (now - place) / width));
    }
}

/// Calls `hear(track, distance from the reader in metres)` for each track that the reader can hear.
template <typename Hear>
void SignalModel::forTracksInReach(Hear hear) const {
    double position = state_.radius + state_.offset;
    auto end = state_.tracks.upper_bound(position + kFarMetres);
    for (auto track = state_.tracks.lower_bound(position - kFarMetres); track != end; ++track)
        hear(track->second, std::abs(track->first - position));
}

template <typename Power>
double SignalModel::powerAtHead(Power power) const {
    double sum = 0;
    forTracksInReach([&](const Track& track, double distance) {
        sum += power(track) * std::exp(-2 * square(distance / kReadWidthMetres));
    });
    return sum * square(state_.senseCurrent / kUsualSenseAmperes);
}

double SignalModel::gain() const { return std::pow(10, (state_.headGain + state_.filterGain) / 20); }

/// From -1 to 1, evenly.
double SignalModel::nextRandom() {
    state_.noise = state_.noise * 1664525 + 1013904223;
    return state_.noise / 2147483648.0 - 1;
}

double SignalModel::withNoise(double value) { return value * (1 + kReadingNoise * nextRandom()); }

double SignalModel::readAmplitudeVolts() {
    std::lock_guard lock(mutex_);
    double power = powerAtHead([](const Track& track) { return square(amplitudeAtHead(track)); });
    return withNoise(gain() * std::sqrt(power + square(kNoiseVolts)));
}

double SignalModel::readPulseWidthSeconds() {
    std::lock_guard lock(mutex_);
    return withNoise(kPulseWidthSeconds);
}

double SignalModel::readPulseRateHz(double thresholdVolts) {
    std::lock_guard lock(mutex_);
    double rate = 0;
    forTracksInReach([&](const Track& track, double distance) {
        double height = gain() * std::abs(state_.senseCurrent) / kUsualSenseAmperes * amplitudeAtHead(track) / 2 *
                        std::exp(-square(distance / kReadWidthMetres));
        if (height > thresholdVolts && !track.transitions.empty())
            rate += track.bitRateHz * static_cast<double>(track.transitions.size()) / 2 / track.bits;
    });
    return rate;
}

double SignalModel::readNoiseVolts() {
    std::lock_guard lock(mutex_);
    return withNoise(gain() * kNoiseVolts);
}

double SignalModel::readLevelDbm(double frequencyHz, double bandwidthHz) {
    std::lock_guard lock(mutex_);
    double power = powerAtHead([&](const Track& track) { return linePowerAtHead(track, frequencyHz, bandwidthHz); }) +
                   square(kNoiseVolts) * bandwidthHz / kNoiseBandwidthHz;
    constexpr double kOneMilliwattInto50Ohm = 0.05; // volts squared
    return 10 * std::log10(withNoise(square(gain()) * power) / kOneMilliwattInto50Ohm);
}

std::vector<double> SignalModel::readWaveformVolts(double startSeconds, double sampleSeconds, std::size_t samples) {
    std::lock_guard lock(mutex_);
    std::vector<double> volts(samples);
    for (double& sample : volts) // three random numbers add up to 1 rms, nearly like a bell
        sample = gain() * kNoiseVolts * (nextRandom() + nextRandom() + nextRandom());
    forTracksInReach([&](const Track& track, double distance) {
        const double share =
            gain() * state_.senseCurrent / kUsualSenseAmperes * std::exp(-square(distance / kReadWidthMetres));
        for (std::size_t i = 0; i < samples; ++i)
            volts[i] += share * voltsAtHead(track, startSeconds + static_cast<double>(i) * sampleSeconds);
    });
    return volts;
}

double SignalModel::readBitErrorRate() {
    std::lock_guard lock(mutex_);
    constexpr double guessing = 0.5;
    if (state_.senseCurrent == 0) return guessing;
    double nearest = kFarMetres;
    forTracksInReach([&](const Track& track, double distance) {
        if (!track.transitions.empty()) nearest = std::min(nearest, distance);
    });
    return std::min(guessing, withNoise(kBestErrorRate * std::pow(10, nearest / kMetresForTenfoldErrors)));
}

} // namespace rig
