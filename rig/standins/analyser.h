// What the two spectrum analysers of the rig have in common: both measure the level of the read signal at one
// frequency, once for each point of a sequence, or a swept spectrum.
#pragma once

#include "rig/standins/driver.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace rig::standins {

/// What sets one analyser apart from the other. Frequencies in Hz; bandwidths by their step 1, 2, 3 ...
struct AnalyserModel {
    Limited<double> frequency;
    std::span<const double> levelBandwidths, spectrumBandwidths;
    Status noData;
};

class Analyser {
public:
    static constexpr std::int16_t kMostSweepPoints = 801, kLevelTracePoints = 101;

    struct Trace {
        std::vector<double> x, levels; // Hz or seconds; dBm into 50 ohm
    };
    struct Levels {
        std::vector<double> points; // dBm into 50 ohm
        Trace trace;                // over the gate of the last point
    };

    Analyser(std::string name, const AnalyserModel& model);
    std::string resource;
    Limited<double> frequency;

    // After a reset, minimum, maximum.
    Setting<std::int32_t> timeOut{{10000, 1, INT32_MAX}}; // milliseconds
    Setting<std::uint16_t> errorQueryDetect{{1, 0, 1}};
    Setting<std::uint16_t> manualMode{{0, 0, 1}};
    Setting<double> delayTime{{0, 0, 1}};
    Setting<double> apertureTime{{0.005, 0, 1}};
    Setting<double> sweepTime{{0.01, 1e-5, 1000}};
    Setting<std::uint16_t> sweepTimeAuto{{1, 0, 1}};
    Setting<std::int16_t> sweepPoints{{kMostSweepPoints, 2, kMostSweepPoints}};
    Setting<std::int16_t, std::int16_t, std::int16_t> specBw; // bandwidth step, video bandwidth step, gated sweep

    // A start only arms the analyser.
    void startLevels(Lines line, double frequency, std::int16_t bandwidthStep, std::int16_t points);
    void startSpectrum(Lines line, double start, double stop, std::int16_t detector, std::int16_t sweeps);
    Readings readings;

    /// What was measured last, `levels` or `spectrum`; fails when it was not this.
    template <typename Result>
    const Result& measured(std::optional<Result> Analyser::*result) const {
        if (!(this->*result)) throw Failure{model_->noData};
        return *(this->*result);
    }
    std::optional<Levels> levels;
    std::optional<Trace> spectrum;

    double currentSweepTime() const;

private:
    const AnalyserModel* model_;
    double span_ = 0; // of the last spectrum, Hz
    std::vector<double> levelsSoFar_;
};

} // namespace rig::standins
