#include "capi/meas/primitive_set.h"

#include <algorithm>

namespace capi {

CMeasPrimitiveSet::CMeasPrimitiveSet(Core& core, const Settings& settings) : core_(core) {
    stabilityGates(settings.stability);
    shnrGates(settings.shnr);
    burstFrequency(settings.burstFrequency);
    burstGate(settings.burstGate);
    markPitch(settings.markPitch);
    markGates(settings.markGates);
    profileMarkGates(settings.profileMarkGates);
    dataArea();
    squeeze(tripleTrackNeighbours, settings.tripleTrack.position.squeeze);
    squeeze(tripleTrackMarkedNeighbours, settings.tripleTrack.position.squeeze);
    squeeze(snrTripleTrackNeighbours, settings.snrTripleTrack.position.squeeze);
    squeeze(snrTripleTrackNsNeighbours, settings.snrTripleTrackNs.position.squeeze);
}

CMeasPrimitiveSet::~CMeasPrimitiveSet() = default;

void CMeasPrimitiveSet::dataArea() const {
    double innerRadius = 0, pitch = 0;
    std::int32_t tracks = 0;
    core_.dataArea_Q(&innerRadius, &tracks, &pitch);
    // The band of a coarse pitch ends where the fine positioner does.
    const Range reach = trackOffsets(core_);
    for (std::size_t i = 0; i < moveOffset.size(); ++i) {
        const double offset = reach.clamp((static_cast<double>(i) - 2) * pitch * 0.5);
        moveOffsetStandard[i].absolute(parameter::kTrackOffset, offset);
        moveOffset[i].absolute(parameter::kTrackOffset, offset);
    }
}

void CMeasPrimitiveSet::addStandardPrimitives(std::uint32_t segment) const {
    std::uint32_t id = 0;
    for (const Primitive& move : moveOffsetStandard) {
        core_.addPrimitive(segment, move.handle(), &id);
        core_.addPrimitive(segment, eraseStandard.handle(), &id);
    }
}

Segment CMeasPrimitiveSet::createStandardEraseSegment() const {
    const Segment segment(core_);
    addStandardPrimitives(segment.handle());
    return segment;
}

// The read lies in the middle of what the write leaves.
Gate CMeasPrimitiveSet::readGateOf(const Stability& shares) {
    return {gate::kFractions, shares.writeRatio + (1 - (shares.writeRatio + shares.readRatio)) / 2, shares.readRatio};
}

Gate CMeasPrimitiveSet::readGateOf(const Shnr& times) {
    return {gate::kTimes, times.writeTime + times.delay, times.readTime};
}

void CMeasPrimitiveSet::stabilityGates(const Stability& shares) const {
    for (const Primitive& step : {writeReadStabilityTaa, writeReadStabilityPw, writeReadStabilityModule5})
        step.gated({gate::kFractions, 0, shares.writeRatio}, readGateOf(shares));
}

void CMeasPrimitiveSet::shnrGates(const Shnr& times) const {
    writeReadShnr.gated({gate::kTimes, 0, times.writeTime}, readGateOf(times));
}

void CMeasPrimitiveSet::shnrWriteCurrent(double current) const {
    writeReadShnr.absolute(parameter::kWriteCurrent, current);
}

double CMeasPrimitiveSet::shnrWriteCurrentQ() const {
    double current = 0;
    core_.prmParamQ(writeReadShnr.handle(), parameter::kWriteCurrent, 1, &current);
    return current;
}

void CMeasPrimitiveSet::burstFrequency(double frequency) const { writeBurst.absolute(parameter::kBitRate, frequency); }

void CMeasPrimitiveSet::burstGate(const BurstGate& times) const {
    writeBurst.gated({gate::kTimes, times.delay, times.aperture});
}

void CMeasPrimitiveSet::markPitch(double pitch) const {
    markMove[0].relative(parameter::kTrackOffset, 0);
    markMove[1].relative(parameter::kTrackOffset, pitch);
    markMove[2].relative(parameter::kTrackOffset, -pitch);
}

// One mark after the other, each behind its gap; all else begins after the last.
void CMeasPrimitiveSet::markGates(const MarkGates& times) const {
    for (std::size_t i = 0; i < markWrite.size(); ++i)
        markWrite[i].gated({gate::kTimes, (i + 1) * times.writeDelay + i * times.writeAperture, times.writeAperture});
    const double allMarks = markWrite.size() * times.period();
    markWriteDefault.gated({gate::kDelayOnly, allMarks});
    markErase.gated({gate::kDelayOnly, allMarks});
    core_.positionControlGateTime(allMarks);
}

void CMeasPrimitiveSet::profileMarkGates(const MarkGates& times) const {
    profileMarkWrite[0].gated({gate::kTimes, times.writeDelay, times.writeAperture});
    profileMarkWrite[1].gated({gate::kDelayOnly, times.period()});
    profileMarkWriteAdjacent.gated({gate::kDelayOnly, 2 * times.period()});
    profileMarkWriteLast.gated({gate::kDelayOnly, 2 * times.period()});
}

void CMeasPrimitiveSet::squeeze(const Segment& neighbours, double position) {
    neighbours.sweep(parameter::kTrackOffset, position, -position);
}

} // namespace capi
