#include "capi/meas/jobs/recipe.h"

#include "platform/recovery.h"

#include <algorithm>

namespace capi {

std::int16_t checkedAverages(std::int16_t averages, std::int16_t most) {
    kJobSource.require(1 <= averages && averages <= most, "ave");
    return averages;
}

std::vector<double> checkedList(std::int32_t count, std::int32_t most, const char* countName, const double* values,
                                const Range& range, const char* valuesName) {
    kJobSource.require(1 <= count && count <= most, countName);
    const std::vector<double> list(values, values + count);
    for (double value : list)
        requireWithin(range, value, valuesName, kJobSource);
    return list;
}

double usableRevolution(Core& core) {
    return 60.0 / answer(core, &Core::spindleSpeed_Q) -
           answer(core, &Core::systemTriggerDelayQ, trigger_delay::kAutomatic);
}

void withInputRange(Core& core, double volts, const std::function<void()>& step) {
    constexpr std::int16_t kFixedRange = 1;
    constexpr double kSmallestRange = 1e-6; // the core takes no range of 0
    const std::int16_t mode = answer(core, &Core::measurementModeQ);
    const double range = answer(core, &Core::inputRangeQ);
    const std::int16_t gain = answer(core, &Core::filterGainQ);
    platform::FirstError first;
    first.attempt([&] {
        core.measurementMode(kFixedRange);
        core.inputRange(volts + kSmallestRange);
        step();
    });
    first.attempt([&] { core.inputRange(range); });
    first.attempt([&] { core.measurementMode(mode); });
    // Both choose a gain, but the session may have been given another since.
    first.attempt([&] {
        if (answer(core, &Core::filterGainQ) != gain) core.filterGain(gain);
    });
    first.raise();
}

Read addRead(const Sequence& sequence, const Segment& segment, const Primitive& read) {
    const std::uint32_t readId = segment.add(read);
    const ReadAddress at{sequence.add(segment), readId};
    sequence.nameRead(at);
    return {sequence, at, segment.loops()};
}

Read writeThenRead(CTkr7300MeasBase& meas, const Sequence& sequence, std::int16_t seqType, const Primitive& write,
                   const Primitive& read, std::int16_t averages) {
    return writeThenRead(meas, sequence, seqType, meas.primitives().eraseStandard, write, read, averages);
}

Read writeThenRead(CTkr7300MeasBase& meas, const Sequence& sequence, std::int16_t seqType, const Primitive& erase,
                   const Primitive& write, const Primitive& read, std::int16_t averages) {
    using namespace seq_type;
    requireWithin({kEraseWriteRead, kRead}, seqType, "seqType", kJobSource);
    const CMeasPrimitiveSet& primitives = meas.primitives();
    const Segment preparation(meas.core);
    if (seqType != kRead) {
        preparation.add(primitives.moveWriteOffset);
        if (seqType == kEraseWriteRead) preparation.add(erase);
        preparation.add(write);
    }
    preparation.add(primitives.moveReadOffset);
    sequence.add(preparation);
    return addRead(sequence, Segment(meas.core, averages), read);
}

Series amplitudeRatios(const Read& dividend, const Read& divisor) {
    return combine(seriesOf(data_type::kTaa, dividend.results()), seriesOf(data_type::kTaa, divisor.results()),
                   quotient);
}

SideErasures::SideErasures(CTkr7300MeasBase& meas, const Segment& segment, const Primitive& erase)
    : outside_(Primitive::move(meas.core)), inside_(Primitive::move(meas.core)) {
    for (const Primitive& step : {outside_, erase, inside_, erase})
        segment.add(step);
    place(meas);
}

void SideErasures::place(CTkr7300MeasBase& meas) const {
    const Range reach = trackOffsets(meas.core);
    const double track = answer(meas.core, &Core::writeTrackOffsetQ), aside = meas.settings.overwriteEraseOffset;
    outside_.absolute(parameter::kTrackOffset, std::min(track + aside, reach.max));
    inside_.absolute(parameter::kTrackOffset, std::max(track - aside, reach.min));
}

double overwriteFrequency(Core& core, double bitRate) {
    return quotient(bitRate, patternCycleLength(core, pattern::kOverwriteLf));
}

void Analyser::tune(CTkr7300MeasBase& meas, const Sequence& sequence, double frequency) const {
    sequence.configure(centreItem, frequency);
    sequence.configure(bandWidthItem, meas.settings.*bandWidth);
}

AmplitudeFunction::AmplitudeFunction(std::int16_t measFunc, const char* name) : measFunc_(measFunc) {
    kJobSource.require(measFunc == meas_func::kTaa || measFunc == meas_func::kNarrowBand, name);
}

const Primitive& AmplitudeFunction::read(CTkr7300MeasBase& meas) const {
    return measFunc_ == meas_func::kTaa ? meas.primitives().readTaa : meas.primitives().*kAnalyser.level;
}

void AmplitudeFunction::tune(CTkr7300MeasBase& meas, const Sequence& sequence) const {
    if (measFunc_ == meas_func::kNarrowBand) kAnalyser.tune(meas, sequence, meas.narrowBandTaaFrequencyQ());
}

} // namespace capi
