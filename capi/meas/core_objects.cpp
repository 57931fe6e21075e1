#include "capi/meas/core_objects.h"

#include "core/errors/recovery.h"

#include <algorithm>

namespace capi {

CoreObject::CoreObject(Core& core, Delete remove) : shared_(std::make_shared<Shared>(core, remove)) {}

// The core refuses to delete what a user's segment still holds; that goes with the core's next reset.
CoreObject::Shared::~Shared() {
    if (handle != 0) core::ignoreErrors([this] { (core.*remove)(handle); });
}

std::uint32_t CoreObject::addPart(Add add, const CoreObject& part) const {
    shared_->parts.push_back(part.shared_);
    std::uint32_t id = 0;
    (core().*add)(handle(), part.handle(), &id);
    return id;
}

void CoreObject::endParts(Add add) const {
    if (shared_->complete) return;
    std::uint32_t none = 0;
    (core().*add)(handle(), 0, &none);
    shared_->complete = true;
}

Primitive Primitive::move(Core& core, std::int16_t module) {
    Primitive made(core);
    core.createPrimitiveMove(module, made.newHandle());
    return made;
}

Primitive Primitive::moveToReadOffset(Core& core) {
    Primitive made(core);
    core.createPrimitiveMoveReadOffset(instrument::kHeadInterface, made.newHandle());
    return made;
}

Primitive Primitive::moveToWriteOffset(Core& core) {
    Primitive made(core);
    core.createPrimitiveMoveWriteOffset(instrument::kHeadInterface, made.newHandle());
    return made;
}

Primitive Primitive::erase(Core& core, Acts acts) {
    Primitive made(core);
    core.createPrimitiveErase(acts == Acts::inEachSector, instrument::kDataGenerator, made.newHandle());
    return made;
}

Primitive Primitive::write(Core& core, std::int16_t dataPattern, std::int16_t module, Acts acts) {
    Primitive made(core);
    core.createPrimitiveWrite(dataPattern, acts == Acts::inEachSector, module, made.newHandle());
    return made;
}

Primitive Primitive::read(Core& core, std::int16_t dataPattern, std::int16_t module, std::int16_t measurement,
                          Acts acts) {
    Primitive made(core);
    core.createPrimitiveRead(dataPattern, acts == Acts::inEachSector, module, measurement, made.newHandle());
    return made;
}

Primitive Primitive::writeRead(Core& core, std::int16_t dataPattern, std::int16_t module, std::int16_t measurement,
                               Acts acts) {
    constexpr double kAperture = 0.4;
    Primitive made(core);
    core.createPrimitiveWriteRead(acts == Acts::inEachSector, dataPattern, instrument::kDataGenerator, kAperture,
                                  pattern::kSelected, module, measurement, kAperture, made.newHandle());
    return made;
}

const Primitive& Primitive::absolute(std::int16_t which, double value) const {
    core().prmParam(handle(), which, value, true);
    return *this;
}

const Primitive& Primitive::relative(std::int16_t which, double difference) const {
    core().prmParam(handle(), which, difference, false);
    return *this;
}

const Primitive& Primitive::followsStimulus() const {
    return follows(parameter::kSenseCurrent).follows(parameter::kSenseVoltage).follows(parameter::kSensePower);
}

const Primitive& Primitive::followsRegisters() const {
    const std::int32_t noAddress = -1;
    const std::int32_t zero = 0;
    core().prmRegParam(handle(), 1, &noAddress, &zero, &zero, &zero, false);
    return *this;
}

const Primitive& Primitive::gated(const Gate& only) const {
    core().prmGateConfig(handle(), only.mode, only.delay, only.aperture);
    return *this;
}

const Primitive& Primitive::gated(const Gate& write, const Gate& read) const {
    core().prmWriteReadGateConfig(handle(), write.mode, write.delay, write.aperture, read.mode, read.delay,
                                  read.aperture);
    return *this;
}

Segment::Segment(Core& core, std::int16_t loops, std::initializer_list<Primitive> steps)
    : CoreObject(core, &Core::deleteSegment), loops_(loops) {
    core.createSegment(loops, newHandle());
    for (const Primitive& step : steps)
        add(step);
}

const Segment& Segment::value(std::int16_t which, double value) const {
    core().segParam(handle(), which, value);
    return *this;
}

const Segment& Segment::sweep(std::int16_t which, double start, double stop) const {
    core().segSweepParam(handle(), which, start, stop);
    return *this;
}

const Segment& Segment::list(std::int16_t which, std::span<const double> values) const {
    core().segListParam(handle(), which, static_cast<std::int16_t>(values.size()), values.data());
    return *this;
}

Sequence::Sequence(Core& core, std::int16_t sectors) : CoreObject(core, &Core::deleteSequence) {
    core.createSequence(sectors, newHandle());
}

Sequence Sequence::of(Core& core, const std::vector<Segment>& segments, std::int16_t triggerDelay) {
    const Sequence sequence(core);
    for (const Segment& segment : segments)
        sequence.add(segment);
    sequence.configure(config::kMainTriggerDelayMode, triggerDelay);
    sequence.setup();
    return sequence;
}

std::uint32_t Sequence::add(const Segment& segment) const {
    segment.complete();
    return addPart(&Core::addSegment, segment);
}

void Sequence::configure(std::int16_t item, double value) const {
    core().seqConfig(handle(), item, value, tkr7300_ERROR_INV_PARAMETER);
}

void Sequence::gateAnalyser(const Gate& only) const {
    core().seqSaGateConfig(handle(), only.mode, only.delay, only.aperture);
}

void Sequence::setup() const {
    endParts(&Core::addSegment);
    core().setupSequence(handle());
}

Readings Sequence::roomForResults(const ReadAddress& at) const {
    std::int16_t loops = 0, points = 0, valuesPerPoint = 0;
    core().prmResultPoinQ(handle(), at.segment, at.read, &loops, &points, &valuesPerPoint);
    Readings readings;
    readings.valuesPerPoint = valuesPerPoint;
    readings.values.resize(readings.valuesPerPoint * loops * points);
    return readings;
}

Readings Sequence::results(const ReadAddress& at) const {
    if (const Readings* readings = kept(at, &NamedRead::results)) return *readings;
    Readings readings = roomForResults(at);
    readings.status = core().prmResultQ(handle(), at.segment, at.read, readings.values.data());
    return readings;
}

Readings Sequence::subsegmentResults(const ReadAddress& at, std::int16_t subsegment) const {
    Readings readings = roomForResults(at);
    readings.status = core().prmSubsegResultQ(handle(), at.segment, at.read, subsegment, readings.values.data());
    return readings;
}

std::vector<std::int32_t> Sequence::statuses(const ReadAddress& at) const {
    std::vector<std::int32_t> statuses(roomForResults(at).values.size());
    core().prmMeasStatQ(handle(), at.segment, at.read, statuses.data());
    return statuses;
}

Readings Sequence::wave(const ReadAddress& at) const {
    if (const Readings* readings = kept(at, &NamedRead::wave)) return *readings;
    std::int32_t points = 0;
    std::int16_t valuesPerPoint = 0;
    core().wavePoinQ(handle(), at.segment, at.read, &points, &valuesPerPoint);
    Readings readings;
    readings.valuesPerPoint = valuesPerPoint;
    readings.values.resize(readings.valuesPerPoint * points);
    if (points > 0) readings.status = core().waveQ(handle(), at.segment, at.read, readings.values.data());
    return readings;
}

std::int32_t Sequence::wavePoints(const ReadAddress& at) const {
    if (const Readings* readings = kept(at, &NamedRead::wave)) return static_cast<std::int32_t>(readings->points());
    std::int32_t points = 0;
    std::int16_t valuesPerPoint = 0;
    core().wavePoinQ(handle(), at.segment, at.read, &points, &valuesPerPoint);
    return points;
}

// What the core has not got stays missing.
void Sequence::keepResults() const {
    for (NamedRead& read : *reads_) {
        core::ignoreErrors([&] { read.results = results(read.at); });
        core::ignoreErrors([&] { read.wave = wave(read.at); });
    }
}

void Sequence::dropResults() const {
    for (NamedRead& read : *reads_)
        read = {read.at};
}

void Sequence::withholdResults() const {
    for (NamedRead& read : *reads_)
        read.isWithheld = true;
}

const Readings* Sequence::kept(const ReadAddress& at, std::optional<Readings> NamedRead::*what) const {
    const auto read = std::ranges::find(*reads_, at, &NamedRead::at);
    if (read == reads_->end()) return nullptr;
    if (read->isWithheld) kJobSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    const std::optional<Readings>& readings = *read.*what;
    return readings ? &*readings : nullptr;
}

} // namespace capi
