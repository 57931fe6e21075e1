#include "rig/standins/analyser.h"

#include "rig/signal_model.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace rig::standins {

Analyser::Analyser(std::string name, const AnalyserModel& model)
    : resource(std::move(name)), frequency(model.frequency),
      specBw({1, 1, static_cast<std::int16_t>(model.spectrumBandwidths.size())}, {1, 1, 6}, {1, 1, 2}), model_(&model) {
}

void Analyser::startLevels(double centre, std::int16_t bandwidthStep, std::int16_t points) {
    if (!frequency.accepts(centre) || bandwidthStep < 1 ||
        static_cast<std::size_t>(bandwidthStep) > model_->levelBandwidths.size() || points < 1)
        throw Failure{kOutOfRange};
    double bandwidth = model_->levelBandwidths[bandwidthStep - 1];
    arm([=](Analyser& analyser) {
        auto read = [&] { return signalModel().readLevelDbm(centre, bandwidth); };
        Levels& levels = analyser.levels.emplace();
        std::generate_n(std::back_inserter(levels.points), points, read);
        std::generate_n(std::back_inserter(levels.trace.levels), kLevelTracePoints, read);
        for (int i = 0; i < kLevelTracePoints; ++i)
            levels.trace.x.push_back(analyser.apertureTime.value() * i / (kLevelTracePoints - 1));
    });
}

void Analyser::startSpectrum(double start, double stop, std::int16_t detector, std::int16_t sweeps) {
    if (!frequency.accepts(start) || !frequency.accepts(stop) || start > stop || detector < 1 || detector > 2 ||
        sweeps < 1)
        throw Failure{kOutOfRange};
    span_ = stop - start;
    arm([=](Analyser& analyser) {
        double bandwidth = analyser.model_->spectrumBandwidths[analyser.specBw.value() - 1];
        int steps = analyser.sweepPoints.value() - 1;
        Trace& trace = analyser.spectrum.emplace();
        for (int i = 0; i <= steps; ++i) {
            trace.x.push_back(start + (stop - start) * i / steps);
            trace.levels.push_back(signalModel().readLevelDbm(trace.x.back(), bandwidth));
        }
    });
}

void Analyser::arm(std::function<void(Analyser&)> measure) {
    levels.reset();
    spectrum.reset();
    armed_ = std::move(measure);
}

void Analyser::finish() {
    if (auto measure = std::exchange(armed_, nullptr)) measure(*this);
}

double Analyser::currentSweepTime() const {
    if (!sweepTimeAuto.value()) return sweepTime.value();
    double bandwidth = model_->spectrumBandwidths[specBw.value() - 1];
    return std::max(0.01, 2.5 * span_ / (bandwidth * bandwidth)); // the filter has to settle at each frequency
}

} // namespace rig::standins
