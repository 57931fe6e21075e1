#include "capi/meas/ber/steps.h"

#include "capi/meas/position/compensation.h"

namespace capi {

std::vector<double> Neighbours::offsets() const {
    std::vector<double> all;
    if (type & kOutside) all.push_back(position);
    if (type & kInside) all.push_back(-position);
    return all;
}

Segment neighbourSegment(CTkr7300MeasBase& meas, const Neighbours& neighbours) {
    const std::vector<double> offsets = neighbours.offsets();
    const Primitive write = Primitive::write(meas.core, neighbours.pattern, instrument::kReadChannel);
    return Segment(meas.core, static_cast<std::int16_t>(offsets.size()), {meas.primitives().moveTrack, write})
        .list(parameter::kTrackOffset, offsets);
}

Segment centreWriteSegment(CTkr7300MeasBase& meas) {
    const CMeasPrimitiveSet& p = meas.primitives();
    return Segment(meas.core, 1, {p.moveTrack, p.bertWrite}).value(parameter::kTrackOffset, 0);
}

Sequence bandErasure(CTkr7300MeasBase& meas, std::int16_t triggerDelay) {
    return Sequence::of(meas.core, {meas.primitives().createStandardEraseSegment()}, triggerDelay);
}

ChannelRead::ChannelRead(CTkr7300MeasBase& meas, const std::vector<Segment>& before, const Segment& upToRead,
                         const Primitive& read, std::int16_t triggerDelay)
    : segment(upToRead), sequence(meas.core), meas_(meas) {
    for (const Segment& earlier : before)
        sequence.add(earlier);
    at.read = segment.add(read);
    at.segment = sequence.add(segment);
    sequence.configure(config::kMainTriggerDelayMode, triggerDelay);
    sequence.setup();
}

void ChannelRead::run(std::int32_t revolutions) const {
    sequence.configure(config::kReadErrorRepetition, revolutions);
    run();
}

void ChannelRead::runCompensated(std::int32_t revolutions, const std::function<void()>& collect) const {
    const std::int32_t interval = meas_.settings.berCompensationInterval;
    for (std::int32_t left = revolutions; left > 0;) {
        const std::int32_t part = (left - 1) % interval + 1;
        meas_.kept<CTrackOffsetCompensation>().applyCompensation();
        run(part);
        collect();
        left -= part;
    }
}

bool isCompensating(Core& core) { return answer(core, &Core::trackOffsetCompPatternStateQ) != 0; }

} // namespace capi
