#include "capi/meas/configuration/searches.h"

#include "capi/meas/jobs/amplitude.h"
#include "core/errors/recovery.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace capi {
namespace {

/// A reference fits when the measurement is within this share of it.
constexpr double kTolerance = 0.1;
constexpr double kStepAfterOverflow = 1.25, kStepAfterWarning = 1.1;
constexpr double kRadiansASecondOfOneRpm = 2 * std::numbers::pi / 60;

[[noreturn]] void giveUp() { kAutoConfigSource.raise(tkr7300_ERROR_AUTO_CONFIG_FAILED); }

std::int32_t statusOfRun(CTaaSeq& job) {
    job.run();
    const std::vector<std::int32_t> statuses = job.pairs.statuses();
    return combinedStatus(statuses.at(0), statuses.at(1));
}

/// Raises the reference until the signal is within the range that follows from it.
void fitRange(Core& core, CTaaSeq& job) {
    for (int i = 0; i < kAutoConfigTries; ++i) {
        PulseReference reference = PulseReference::of(core);
        const std::int32_t status = statusOfRun(job);
        if (status == 0) return;
        if (status == tkr7300_ERROR_OVERFLOW) reference.amplitude *= kStepAfterOverflow;
        if (status == tkr7300_WARNING_MEAS_OVER) reference.amplitude *= kStepAfterWarning;
        reference.apply(core);
    }
    giveUp();
}

} // namespace

std::int32_t checkSignal(CTkr7300MeasBase& meas) {
    CTaaSeq job(meas, MeasJobType::pulseWidth, seq_type::kRead, 1);
    return statusOfRun(job);
}

void findReferenceAmplitude(CTkr7300MeasBase& meas) {
    Core& core = meas.core;
    const double baseline = answer(core, &Core::baselineReferenceQ);
    CTaaSeq job(meas, MeasJobType::taa, seq_type::kRead, 1);
    for (int i = 0; i < kAutoConfigTries; ++i) {
        const PulseReference reference = PulseReference::of(core);
        job.run();
        const Pair pulses = job.pairs.means();
        const double amplitude = 2 * std::max(pulses.first + baseline, pulses.second - baseline);
        if (std::abs(reference.amplitude - amplitude) < kTolerance * reference.amplitude) {
            core::ignoreErrors([&] { fitRange(core, job); });
            return fitRange(core, job);
        }
        PulseReference{amplitude, reference.width}.apply(core);
    }
    giveUp();
}

void findReferenceWidth(CTkr7300MeasBase& meas) {
    Core& core = meas.core;
    double radius = 0, skew = 0;
    core.headPosition_Q(&radius, &skew);
    const double metresASecond = answer(core, &Core::spindleSpeed_Q) * kRadiansASecondOfOneRpm * radius;
    CTaaSeq job(meas, MeasJobType::pulseWidth, seq_type::kRead, 1);
    for (int i = 0; i < kAutoConfigTries; ++i) {
        const PulseReference reference = PulseReference::of(core);
        job.run();
        const double width = job.pairs.value() * metresASecond;
        if (width == 0 || std::abs(width - reference.width) < kTolerance * width) return;
        PulseReference{reference.amplitude, width}.apply(core);
    }
    giveUp();
}

} // namespace capi
