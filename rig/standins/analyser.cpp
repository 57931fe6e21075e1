#include "rig/standins/analyser.h"

#include "rig/signal/signal_model.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace rig::standins {

Analyser::Analyser(std::string name, const AnalyserModel& model)
    : resource(std::move(name)), frequency(model.frequency),
      specBw({1, 1, static_cast<std::int16_t>(model.spectrumBandwidths.size())}, {1, 1, 6}, {1, 1, 2}), model_(&model) {
}

void Analyser::startLevels(Lines line, double centre, std::int16_t bandwidthStep, std::int16_t points) {
    if (!frequency.accepts(centre) || bandwidthStep < 1 ||
        static_cast<std::size_t>(bandwidthStep) > model_->levelBandwidths.size() || points < 1)
        throw Failure{kOutOfRange};
    double bandwidth = model_->levelBandwidths[bandwidthStep - 1];
    levels.reset();
    spectrum.reset();
    levelsSoFar_.clear();
    readings.start(resource, line, points, [=, this](std::size_t) {
        const Arc gate = readings.gate(delayTime.value(), apertureTime.value());
        levelsSoFar_.push_back(signalModel().readLevelDbm(centre, bandwidth, gate));
        if (std::ssize(levelsSoFar_) < points) return;
        levels = Levels{std::move(levelsSoFar_), {}};
        for (int i = 0; i < kLevelTracePoints; ++i) {
            levels->trace.x.push_back(apertureTime.value() * i / (kLevelTracePoints - 1));
            levels->trace.levels.push_back(
                signalModel().readLevelDbm(centre, bandwidth, gate.piece(i, kLevelTracePoints)));
        }
    });
}

void Analyser::startSpectrum(Lines line, double start, double stop, std::int16_t detector, std::int16_t sweeps) {
    if (!frequency.accepts(start) || !frequency.accepts(stop) || start > stop || detector < 1 || detector > 2 ||
        sweeps < 1)
        throw Failure{kOutOfRange};
    span_ = stop - start;
    levels.reset();
    spectrum.reset();
    auto sweep = [=, this](std::size_t) {
        double bandwidth = model_->spectrumBandwidths[specBw.value() - 1];
        int steps = sweepPoints.value() - 1;
        Trace& trace = spectrum.emplace();
        for (int i = 0; i <= steps; ++i) {
            trace.x.push_back(start + (stop - start) * i / steps);
            trace.levels.push_back(signalModel().readLevelDbm(trace.x.back(), bandwidth));
        }
    };
    constexpr std::int16_t gated = 1;
    std::int16_t gating = 0;
    specBw.get(nullptr, nullptr, &gating);
    readings.start(resource, line, 1, sweep, gating == gated ? Readings::Need::trigger : Readings::Need::noTrigger);
}

double Analyser::currentSweepTime() const {
    if (!sweepTimeAuto.value()) return sweepTime.value();
    double bandwidth = model_->spectrumBandwidths[specBw.value() - 1];
    return std::max(0.01, 2.5 * span_ / (bandwidth * bandwidth)); // the filter has to settle at each frequency
}

} // namespace rig::standins
