#include "capi/meas/measurement_base.h"

namespace capi {

CMeasPrimitiveSet& CTkr7300MeasBase::primitives() {
    if (!primitives_) kMeasSource.raise(tkr7300_ERROR_NOT_INIT);
    return *primitives_;
}

double CTkr7300MeasBase::narrowBandTaaFrequencyQ() {
    if (settings.narrowBandFrequencyMode == 0) settings.narrowBandFrequency = narrowBandTaaOptSaFrequencyQ();
    return settings.narrowBandFrequency;
}

double CTkr7300MeasBase::narrowBandTaaOptSaFrequencyQ() {
    return patternFrequency(core, kNarrowBandPattern, answer(core, &Core::channelBitRateQ));
}

void CTkr7300MeasBase::loadDefaults() {
    settings = Settings::defaultsOf(core);
    primitives_ = std::make_unique<CMeasPrimitiveSet>(core, settings);
    runner.clearLastError();
}

void CTkr7300MeasBase::releaseSharedObjects() noexcept {
    while (!kept_.empty()) {
        const auto newest = std::move(kept_.back().second); // no longer found while it is destroyed
        kept_.pop_back();
    }
    primitives_.reset();
}

void* CTkr7300MeasBase::findKept(std::type_index wanted) const {
    for (const auto& [type, object] : kept_)
        if (type == wanted) return object.get();
    return nullptr;
}

} // namespace capi
