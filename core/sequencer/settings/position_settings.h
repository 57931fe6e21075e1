// Offsets of the head from the centre of its track, and the two ways to keep it there: a compensation pattern and
// position control. Either needs a part of each revolution, by which the trigger of all measurements is delayed.
#pragma once

#include "core/sequencer/context.h"

#include <cstdint>

namespace core {

class PositionSettings {
public:
    explicit PositionSettings(SequencerContext& context) : context_(context), system_(context.system) {}

    void readLimits();

    void readTrackOffset(double meters) { context_.set(context_.readTrackOffset, meters); }
    double readTrackOffsetQ() const { return context_.readTrackOffset.qryValue(); }
    void writeTrackOffset(double meters) { context_.set(context_.writeTrackOffset, meters); }
    double writeTrackOffsetQ() const { return context_.writeTrackOffset.qryValue(); }
    void trackOffsetRangeQ(double* min, double* max) const { system_.qryTrackOffsetRange(min, max); }
    void trackOffsetImmediate(double meters);
    void trackOffsetCompValue(double meters);
    double trackOffsetCompValueQ() const { return system_.qryHeadPosZero(); }

    void trackOffsetCompPatternState(std::uint16_t on);
    std::uint16_t trackOffsetCompPatternStateQ() const { return system_.qryTrackOffsetCompPatternState(); }
    void trackOffsetCompPatternGateTime(double seconds);
    double trackOffsetCompPatternGateTimeQ() const { return system_.qryTrackOffsetCompPatternGateTime(); }
    void positionControlState(std::uint16_t on);
    std::uint16_t positionControlStateQ() const { return system_.qryPositionControlState(); }
    void positionControlGateTime(double seconds);
    double positionControlGateTimeQ() const { return system_.qryPositionControlGateTime(); }
    double systemTriggerDelayQ(std::int16_t mode) const;

private:
    /// A change that asks for a delay which the head interface refuses is taken back.
    template <typename Change>
    void changeTriggerDelay(Change change);

    SequencerContext& context_;
    CSysModule& system_;
};

} // namespace core
