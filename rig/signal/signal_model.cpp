#include "rig/signal/signal_model.h"

#include <algorithm>
#include <cmath>

namespace rig {
namespace {

// The head of the rig.
constexpr double kSaturationAmperes = 0.01;
constexpr double kUsualWriteAmperes = 0.04;
constexpr double kUsualSenseAmperes = 0.005;
constexpr double kUsualHeadGainDecibels = 40;
constexpr double kNoiseVolts = 4e-6; // rms at the head, spread evenly over the bandwidth
constexpr double kNoiseBandwidthHz = 5e8;
constexpr double kBestErrorRate = 1e-6;
constexpr double kMetresForTenfoldErrors = 0.25e-6;
constexpr double kDecadesOfALostTrack = 6;         // that the rate rises while a track is written over from its side
constexpr double kDisturbanceUnderTheReader = 1e3; // by another pattern; it fades as fast as the own does
constexpr double kReadingNoise = 0.002;            // of a reading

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
                .gapX = 0,
                .gapY = 0,
                .skew = {},
                .offsetCoefficient = 1,
                .writeCurrent = kUsualWriteAmperes,
                .senseCurrent = kUsualSenseAmperes,
                .headGain = kUsualHeadGainDecibels,
                .filterGain = 12,
                .noise = 1,
                .disk = {}};
    state.disk.write(state.writer(), kWholeTurn, Recording(kFirstPattern), saturation(state.writeCurrent));
    return state;
}

// Over micrometres a track is straight.
double SignalModel::State::writer() const { return radius - offset * (skew ? offsetCoefficient * std::cos(*skew) : 1); }

double SignalModel::State::reader() const {
    return writer() + gapX * std::cos(skew.value_or(0)) + gapY * std::sin(skew.value_or(0));
}

const Disk& SignalModel::State::underHead() const {
    static const Disk& nothing = *new Disk; // lives as long as the model
    return isLifted ? nothing : disk;
}

void SignalModel::setHeadPlace(double x, double y) {
    std::lock_guard lock(mutex_);
    state_.radius = std::hypot(x, y);
    state_.skew = std::atan2(y, std::abs(x));
    noteMove();
}

void SignalModel::setHeadRadius(double metres) {
    std::lock_guard lock(mutex_);
    state_.radius = metres;
    state_.skew.reset();
    noteMove();
}

void SignalModel::setHeadLifted(bool isLifted) {
    std::lock_guard lock(mutex_);
    state_.isLifted = isLifted;
}

void SignalModel::moveHeadRadius(double metres) {
    std::lock_guard lock(mutex_);
    state_.radius += metres;
}

void SignalModel::setReaderGap(double x, double y) {
    std::lock_guard lock(mutex_);
    state_.gapX = x;
    state_.gapY = y;
}

void SignalModel::setHeadOffset(double metres, double coefficient) {
    std::lock_guard lock(mutex_);
    state_.offset = metres;
    state_.offsetCoefficient = coefficient;
    noteMove();
}

void SignalModel::watchTrack(std::function<void()> listener) {
    std::lock_guard lock(mutex_);
    trackListener_ = std::move(listener);
    watchedRadius_ = state_.writer();
}

void SignalModel::noteMove() {
    if (trackListener_ && std::abs(state_.writer() - watchedRadius_) > Disk::kTrackWidthMetres / 2)
        std::exchange(trackListener_, nullptr)();
}

double SignalModel::headPositionMetres() const {
    std::lock_guard lock(mutex_);
    return state_.writer();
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

void SignalModel::setInstability(const Instability& instability) {
    std::lock_guard lock(mutex_);
    state_.instability = instability;
    state_.writes = 0;
}

double SignalModel::saturation(double amperes) { return 1 - std::exp(-std::abs(amperes) / kSaturationAmperes); }

bool SignalModel::canWrite() const {
    std::lock_guard lock(mutex_);
    return state_.writeCurrent != 0 && !state_.isLifted;
}

void SignalModel::write(const Recording& recording, const Arc& gate) {
    std::lock_guard lock(mutex_);
    if (state_.writeCurrent == 0 || state_.isLifted) return;
    ++state_.writes;
    state_.disk.write(state_.writer(), gate, recording, saturation(state_.writeCurrent));
}

/// No two writes are in phase: they and the noise add up as powers; `power` gives that of a whole recording.
template <typename Power>
double SignalModel::meanVoltsAtHead(const Arc& gate, double noisePower, Power power) const {
    double volts = 0;
    for (const Disk::Stretch& stretch : state_.underHead().listen(state_.reader(), gate)) {
        double sum = noisePower;
        for (const Disk::Sound& sound : stretch.sounds)
            sum += square(sensitivity() * sound.share) * power(*sound.recording);
        volts += stretch.weight * std::sqrt(sum);
    }
    return volts;
}

double SignalModel::amplitude(const Arc& gate) const {
    return gain() *
           meanVoltsAtHead(gate, square(noiseAtHead()), [](const Recording& it) { return square(it.amplitude()); });
}

/// The pulses of the others only ride on its own. Where nothing was written it has no recording.
Disk::Sound SignalModel::loudest(const Arc& gate) const {
    Disk::Sound loudest{nullptr, 0};
    double most = 0;
    for (const Disk::Stretch& stretch : state_.underHead().listen(state_.reader(), gate))
        for (const Disk::Sound& sound : stretch.sounds)
            if (const double volts = sound.share * sound.recording->amplitude(); volts > most) {
                most = volts;
                loudest = sound;
            }
    return loudest;
}

bool SignalModel::isUpset() const {
    const Instability& head = state_.instability;
    return std::abs(state_.senseCurrent) > head.aboveSenseAmperes ||
           (head.everyWrites > 0 && state_.writes > 0 && state_.writes % head.everyWrites == 0);
}

double SignalModel::sensitivity() const {
    return state_.senseCurrent / kUsualSenseAmperes * (isUpset() ? state_.instability.signalFactor : 1);
}

double SignalModel::noiseAtHead() const { return kNoiseVolts * (isUpset() ? state_.instability.noiseFactor : 1); }

double SignalModel::gain() const { return std::pow(10, (state_.headGain + state_.filterGain) / 20); }

/// From -1 to 1, evenly.
double SignalModel::nextRandom() {
    state_.noise = state_.noise * 1664525 + 1013904223;
    return state_.noise / 2147483648.0 - 1;
}

double SignalModel::withNoise(double value) { return value * (1 + kReadingNoise * nextRandom()); }

double SignalModel::readAmplitudeVolts(const Arc& gate) {
    std::lock_guard lock(mutex_);
    return withNoise(amplitude(gate));
}

double SignalModel::readPulseWidthSeconds() {
    std::lock_guard lock(mutex_);
    return withNoise(Recording::kPulseWidthSeconds);
}

std::pair<double, double> SignalModel::readPulseHeightsVolts(const Arc& gate) {
    std::lock_guard lock(mutex_);
    const Recording* recording = loudest(gate).recording;
    const double half = amplitude(gate) / 2;
    const double imbalance = recording ? recording->imbalance() * std::copysign(1, sensitivity()) : 0;
    return {withNoise(half * (1 + imbalance)), withNoise(half * (1 - imbalance))};
}

std::pair<double, double> SignalModel::readPulseWidthsSeconds() {
    std::lock_guard lock(mutex_);
    const double width = Recording::kPulseWidthSeconds, asymmetry = std::copysign(Recording::kAsymmetry, sensitivity());
    return {withNoise(width * (1 - asymmetry)), withNoise(width * (1 + asymmetry))};
}

double SignalModel::readPulseRateHz(double thresholdVolts, const Arc& gate) {
    std::lock_guard lock(mutex_);
    const auto volts = [](const Disk::Sound& sound) { return sound.share * sound.recording->amplitude() / 2; };
    double rate = 0;
    for (const Disk::Stretch& stretch : state_.disk.listen(state_.reader(), gate)) {
        const auto loudest = std::ranges::max_element(stretch.sounds, {}, volts);
        if (loudest != stretch.sounds.end() && gain() * std::abs(sensitivity()) * volts(*loudest) > thresholdVolts)
            rate += stretch.weight * loudest->recording->pulseRateHz();
    }
    return rate;
}

SignalModel::Popcorn SignalModel::readPopcorn(std::uint32_t writes) const {
    std::lock_guard lock(mutex_);
    const Instability& head = state_.instability;
    return {gain() * head.popcornVolts, head.everyWrites > 0 && head.popcornVolts != 0 ? writes / head.everyWrites : 0};
}

double SignalModel::readNoiseVolts() {
    std::lock_guard lock(mutex_);
    return withNoise(gain() * noiseAtHead());
}

double SignalModel::readLevelDbm(double frequencyHz, double bandwidthHz, const Arc& gate) {
    std::lock_guard lock(mutex_);
    const double volts = meanVoltsAtHead(gate, square(noiseAtHead()) * bandwidthHz / kNoiseBandwidthHz,
                                         [&](const Recording& it) { return it.linePower(frequencyHz, bandwidthHz); });
    constexpr double kOneMilliwattInto50Ohm = 0.05; // volts squared
    return 10 * std::log10(withNoise(square(gain() * volts)) / kOneMilliwattInto50Ohm);
}

std::vector<double> SignalModel::readWaveformVolts(double startSeconds, double sampleSeconds, std::size_t samples) {
    std::lock_guard lock(mutex_);
    std::vector<double> volts(samples);
    for (double& sample : volts) // three random numbers add up to 1 rms, nearly like a bell
        sample = gain() * noiseAtHead() * (nextRandom() + nextRandom() + nextRandom());
    // The samples of an oscilloscope are one place of the turn.
    const std::vector<Disk::Stretch> place = state_.underHead().listen(state_.reader(), {kMidTurn.start, 0});
    for (const auto& [recording, share] : place.front().sounds)
        for (std::size_t i = 0; i < samples; ++i)
            volts[i] += gain() * sensitivity() * share *
                        recording->volts(startSeconds + static_cast<double>(i) * sampleSeconds);
    return volts;
}

double SignalModel::readBitErrorRate(const Pattern& expected) {
    const Recording recording(expected);
    return readBitErrorRate(&recording);
}

/// The channel locks to the nearest track of which at least half is left.
double SignalModel::readBitErrorRate(const Recording* expected) {
    std::lock_guard lock(mutex_);
    constexpr double guessing = 0.5;
    if (state_.senseCurrent == 0) return guessing;
    double alone = guessing, disturbance = 1;
    for (const Disk::Trace& trace : state_.underHead().tracesNear(state_.reader(), kMidTurn)) {
        const double decades = std::abs(trace.distance) / kMetresForTenfoldErrors;
        if (!expected || *trace.recording == *expected)
            alone = std::min(alone, kBestErrorRate * std::pow(10, decades + kDecadesOfALostTrack * (1 - trace.whole)));
        else
            disturbance += kDisturbanceUnderTheReader * trace.whole * std::pow(10, -decades);
    }
    return alone < guessing ? std::min(guessing, withNoise(alone) * disturbance) : guessing;
}

} // namespace rig
