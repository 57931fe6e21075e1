#include "capi/meas/configuration/searches.h"

#include "capi/meas/jobs/track/track_profile.h"

#include <algorithm>
#include <cmath>

namespace capi {
namespace {

// About 1 dB, 2 dB and 6 dB.
constexpr double kFineStep = 1.12, kSmallStep = 1.26, kLargeStep = 2;

struct Peak {
    double offset;
    double amplitude;
    std::int32_t status;
};

/// The amplifier has steps. When a gain is too close to change it, it is pushed on by one dB, and by another.
void setGain(Core& core, double wanted) {
    const double before = answer(core, &Core::ampGainQ);
    if (wanted == before) return;
    core.ampGain(wanted);
    double decibels = decibelsOfRatio(before);
    for (int push = 0; push < 2 && answer(core, &Core::ampGainQ) == before; ++push) {
        decibels += wanted > before ? 1 : -1;
        core.ampGain(ratioOfDecibels(decibels));
    }
}

/// What would bring the peak to the level of the reference.
double gainFor(Core& core, const Peak& peak) {
    return peak.amplitude > 0 ? PulseReference::of(core).amplitude / peak.amplitude * answer(core, &Core::ampGainQ) : 1;
}

/// The steps become fine when they change direction.
double correctedGain(Core& core, const Peak& peak, std::int32_t previous) {
    const double gain = answer(core, &Core::ampGainQ);
    if (isTooWeak(peak.status)) return gain * (previous == tkr7300_ERROR_OVERFLOW ? kFineStep : kLargeStep);
    if (peak.status == tkr7300_WARNING_MEAS_OVER) return gain * (1 / kSmallStep);
    if (peak.status == tkr7300_ERROR_OVERFLOW) return gain * (1 / (isTooWeak(previous) ? kFineStep : kLargeStep));
    return gainFor(core, peak);
}

} // namespace

double adjustGain(CTkr7300MeasBase& meas, const AutoConfigProfile& across) {
    std::vector<double> offsets = evenSteps(-across.range, across.range, across.points);
    offsets.back() = across.range;
    CTrackProfileSeq profile(meas, seq_type::kRead, scan_mode::kForward, meas_func::kTaa, across.points,
                             offsets.data());
    const auto measurePeak = [&] {
        profile.run();
        const std::vector<double> amplitudes = profile.profile(direction::kMean, data_type::kTaa).values;
        const auto at = std::ranges::max_element(amplitudes) - amplitudes.begin();
        const std::vector<std::int32_t> statuses = profile.forwardStatuses();
        return Peak{offsets[at], amplitudes[at], combinedStatus(statuses.at(2 * at), statuses.at(2 * at + 1))};
    };

    setGain(meas.core, gainFor(meas.core, measurePeak()));
    std::int32_t previous = 0;
    for (int i = 0; i < kAutoConfigTries; ++i) {
        const Peak peak = measurePeak();
        if (peak.status == 0) return peak.offset;
        setGain(meas.core, correctedGain(meas.core, peak, previous));
        previous = peak.status;
    }
    kAutoConfigSource.raise(tkr7300_ERROR_AUTO_CONFIG_FAILED);
}

} // namespace capi
