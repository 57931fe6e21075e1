#include "capi/meas/jobs/writing.h"

#include "capi/meas/measurement_base.h"

#include <cmath>
#include <string>

namespace capi {
namespace {

constexpr Range kBandRanges{0, 6e-6};
constexpr Range kBurstSectors{1, 128};
constexpr double kRoundingError = 1e-6; // of a step: it must neither add nor cost one
constexpr std::int16_t kPlainPolarity = 0;

double checkedOffset(Core& core, double offset, const char* name = "offset") {
    requireWithin(trackOffsets(core), offset, name, kJobSource);
    return offset;
}

/// A character for each bit of the gate. A burst without a length fills it.
std::string burstBits(const Settings& settings) {
    const auto bitsOf = [&](double seconds) {
        return static_cast<std::size_t>(std::llround(seconds * settings.burstFrequency));
    };
    const auto [start, length] = settings.burstPattern;
    const std::size_t gate = bitsOf(settings.burstGate.aperture);
    std::string bits(bitsOf(start), '0');
    bits.append(length > 0 ? bitsOf(length) : gate, '1');
    bits.resize(gate, '0');
    return bits;
}

} // namespace

CWriteEraseSeq::CWriteEraseSeq(CTkr7300MeasBase& meas, MeasJobType kind, double offset)
    : CMeasSeq(meas, kind), steps_(meas.core), offset_(checkedOffset(meas.core, offset)) {
    const CMeasPrimitiveSet& primitives = meas.primitives();
    steps_.add(primitives.moveTrack);
    if (kind != MeasJobType::write) steps_.add(primitives.eraseNearFullTurn);
    if (kind != MeasJobType::erase) steps_.add(primitives.write);
    sequence.add(steps_.value(parameter::kTrackOffset, offset));
    sequence.setup();
}

CWriteEraseSeq& CWriteEraseSeq::setOffset(double offset) {
    if (checkedOffset(meas.core, offset) != offset_) steps_.value(parameter::kTrackOffset, offset);
    offset_ = offset;
    return *this;
}

std::int32_t stepsAcross(double distance, double pitch) {
    return static_cast<std::int32_t>(std::ceil(std::abs(distance) / pitch - kRoundingError));
}

std::int32_t stepsWithin(double distance, double step) {
    return static_cast<std::int32_t>(std::abs(distance) / step + kRoundingError);
}

Segment eraseBandSegment(CTkr7300MeasBase& meas, double start, double stop, double pitch) {
    const auto tracks = static_cast<std::int16_t>(stepsAcross(stop - start, pitch) + 1);
    const Segment band(meas.core, tracks, {meas.primitives().moveTrack, meas.primitives().eraseNearFullTurn});
    return band.sweep(parameter::kTrackOffset, start, stop);
}

CEraseBandSeq::CEraseBandSeq(CTkr7300MeasBase& meas, double start, double stop, double pitch)
    : CMeasSeq(meas, MeasJobType::other) {
    checkedOffset(meas.core, start, "offsStart");
    requireWithin(kErasePitches, pitch, "pitch", kJobSource);
    sequence.add(eraseBandSegment(meas, start, checkedOffset(meas.core, stop, "offsStop"), pitch));
    sequence.setup();
}

CEraseBandSeq::CEraseBandSeq(CTkr7300MeasBase& meas, double range, double pitch) : CMeasSeq(meas, MeasJobType::other) {
    if (kBandRanges.holds(range)) checkedOffset(meas.core, -range, "offsStart");
    requireWithin(kErasePitches, pitch, "pitch", kJobSource);
    requireWithin(kBandRanges, range, "range", kJobSource);
    sequence.add(eraseBandSegment(meas, -range, checkedOffset(meas.core, range, "offsStop"), pitch));
    sequence.setup();
}

CMultipleWriteSeq::CMultipleWriteSeq(CTkr7300MeasBase& meas, MeasJobType kind, double offset, std::int32_t count)
    : CSeqJob(meas, kind), offset_(checkedOffset(meas.core, offset)), count_(count) {
    requireWithin(kCounts, count, "counts", kJobSource);
}

void CMultipleWriteSeq::run() {
    const auto repeat = typeId() == MeasJobType::write ? &Core::execMultiWrite : &Core::execMultiErase;
    meas.runner.execBuiltIn(repeat, count_, offset_);
}

CWriteBurstSeq::CWriteBurstSeq(CTkr7300MeasBase& meas, std::int16_t sectors, double offset)
    : CSeqJob(meas, MeasJobType::writeBurst), sectors_(sectors), offset_(offset) {
    requireWithin(kBurstSectors, sectors, "segment", kJobSource);
    checkedOffset(meas.core, offset);
}

void CWriteBurstSeq::run() {
    const Settings& settings = meas.settings;
    requireWithin(rangeOf(meas.core, &Core::channelBitRateRangeQ), settings.burstFrequency, "frequency", kJobSource);
    const std::string bits = burstBits(settings);
    OptionalPatterns& patterns = meas.primitives().patterns;
    patterns.burstPattern(core::kBinaryText, static_cast<std::int32_t>(bits.size()), bits.c_str());
    meas.runner.execBuiltIn(
        &Core::execSegmentWrite, sectors_, offset_, settings.burstFrequency, patterns[OptPatternKind::burst],
        answer(meas.core, &Core::systemTriggerDelayQ, trigger_delay::kAutomatic), settings.burstGate.delay,
        settings.burstGate.aperture, kPlainPolarity, answer(meas.core, &Core::senseCurrentPolarityModeDefaultQ));
}

void CFreeRunWriteSeq::run() { meas.runner.execFreeRunWrite(); }

} // namespace capi
