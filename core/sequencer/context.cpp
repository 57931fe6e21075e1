#include "core/sequencer/context.h"

namespace core {

SequencerContext::SequencerContext(CSysModule& system) : system(system) {
    run.setExecFunc(
        [](void* sequence, void* system) {
            static_cast<CSysModule*>(system)->prepareRun();
            static_cast<CTestSeqBase*>(sequence)->exec();
        },
        &system);
    run.setAborFunc([](void* sequence, void*) { static_cast<CTestSeqBase*>(sequence)->abor(); }, nullptr);
}

Range SequencerContext::limits(TestParameterType type) const {
    Range range;
    environment.getTestParameterInfo(type).qryMinMax(range.min, range.max);
    return range;
}

void SequencerContext::setLimits(TestParameterType type, Range range) {
    environment.getTestParameterInfo(type).setMinMax(range.min, range.max);
}

void SequencerContext::updateAll() {
    abort();
    environment.updateAll();
}

void SequencerContext::updateAmpGain() {
    abort();
    const double gain = system.qryAmpGain();
    if (gain == environment.ampGain) return;
    environment.ampGain = gain;
    environment.updateAmpGain(); // first, so that sequences hear of it also when the table cannot be built
    system.updateCalDataTable();
}

void SequencerContext::updateHeadRadius() {
    abort();
    const double radius = system.qryHeadRadius();
    if (radius == environment.headRadius) return;
    environment.headRadius = radius;
    environment.updateHeadRadius();
}

void SequencerContext::updateSpindleSpeed() {
    abort();
    const std::int32_t rpm = system.qryGateRpm();
    if (rpm == environment.rpm) return;
    environment.rpm = rpm;
    environment.updateRpm();
}

void SequencerContext::settingChange() {
    abort();
    environment.settingChange();
}

} // namespace core
