#include "capi/meas/jobs/immediate_trigger.h"

#include "capi/meas/measurement_base.h"
#include "platform/recovery.h"

namespace capi {
namespace {

constexpr Range kLines{0, 9}, kConnectors{8, 9};
constexpr double kShortestPulse = 1e-6;

Primitive pulse(Core& core, double delay, double aperture) {
    kJobSource.require(delay >= 0, "delay");
    kJobSource.require(aperture >= kShortestPulse, "aperture");
    requireWithin({0, answer(core, &Core::triggerGateTimeQ, 1)}, delay + aperture, "delay+aperture", kJobSource);
    return Primitive::move(core, instrument::kNone).gated({gate::kTimes, delay, aperture});
}

} // namespace

CTriggerImmediateSeq::CTriggerImmediateSeq(CTkr7300MeasBase& meas, std::int16_t line, double delay, double aperture)
    : CMeasSeq(meas, MeasJobType::immediateTrigger), line_(line) {
    requireWithin(kLines, line, "trigPort", kJobSource);
    const Primitive step =
        kConnectors.holds(line) ? pulse(meas.core, delay, aperture) : meas.primitives().moveTrackModule7;
    sequence.add(Segment(meas.core, 1, {step}));
    sequence.setup();
}

// The line without an instrument belongs to the user's own sequences; it is only borrowed.
void CTriggerImmediateSeq::run() {
    meas.core.triggerPort(instrument::kNone, line_);
    platform::followedBy([this] { CMeasSeq::run(); },
                         [this] { meas.core.triggerPort(instrument::kNone, core::kFormerLine); });
}

} // namespace capi
