#include "capi/meas/position/marked_profile.h"

#include <algorithm>

namespace capi {
namespace {

MarkLayout layoutOf(CTkr7300MeasBase& meas) {
    const CMeasPrimitiveSet& p = meas.primitives();
    const MarkGates& gates = meas.settings.profileMarkGates;
    const auto read = [&](double start) {
        return Primitive::read(meas.core, pattern::kSelected, instrument::kParametric, option::kTaa)
            .gated({gate::kTimes, start + gates.readDelay, gates.readAperture});
    };
    // It must end before the data begin, or it would lie beside them as a track of its own.
    const Primitive second = Primitive::write(meas.core, pattern::kSelected)
                                 .gated({gate::kTimes, gates.period() + gates.writeDelay, gates.writeAperture});
    return {.distance = meas.settings.markPitch,
            .triggerDelay = trigger_delay::kAutomatic,
            .duration = 2 * gates.period(),
            .first = {p.markMove[1], {p.profileMarkWrite[0]}},
            .second = {p.markMove[2], {second}},
            .reads = {read(0), read(gates.period())}};
}

} // namespace

std::vector<double> MarkedScan::markLevels(std::int16_t markType) const {
    requireWithin(mark_type::kAll, markType, "", kJobSource);
    std::vector<double> levels;
    for (const MarkLevels& both : marks)
        levels.push_back(markType == mark_type::kFirst ? both.first : both.second);
    return levels;
}

Series MarkedScan::movedTo(std::span<const double> offsets, Series values) const {
    const Curve measured(positions, values.values);
    std::ranges::transform(offsets, values.values.begin(), [&](double offset) { return measured.at(offset); });
    return values;
}

ProfileMarks::ProfileMarks(CTkr7300MeasBase& meas) : meas_(meas), marks_(meas, layoutOf(meas)) {
    const Profile& across = meas.settings.markProfile;
    const double centre = answer(meas.core, &Core::writeTrackOffsetQ);
    const double erasedLevel = marks_.write(centre);
    marks_.measureReference(centre, across.range * meas.settings.markPitch,
                            static_cast<std::int16_t>(2 * across.points), erasedLevel, Marks::Way::thereAndBack);
}

// Five steps for each of 201 points nearly fill the head interface, so each scan is a sequence of its own.
MarkedScan ProfileMarks::scan(std::span<const double> offsets, const AmplitudeFunction& function) const {
    Core& core = meas_.core;
    const Segment points(core, static_cast<std::int16_t>(offsets.size()),
                         {Primitive::move(core).absolute(parameter::kTrackOffset, marks_.flank().balance())});
    const MarkReads markReads(points, marks_.layout().reads);
    points.add(meas_.primitives().moveTrack);
    points.list(parameter::kTrackOffset, offsets);

    // The parametric module's gate belongs to a primitive, the analyser's to the sequence.
    const double behindMarks = marks_.layout().duration + meas_.settings.profileMarkGates.readDelay;
    const Sequence sequence(core);
    core.seqSaGateConfig(sequence.handle(), gate::kDelayOnly, behindMarks, 0);
    const Primitive data = function.amplitudeType() == data_type::kTaa
                               ? Primitive::read(core, pattern::kSelected, instrument::kParametric, option::kTaa)
                                     .gated({gate::kDelayOnly, behindMarks})
                               : function.read(meas_);
    const Read read = addRead(sequence, points, data);
    sequence.setup();
    function.tune(meas_, sequence);
    meas_.runner.runSequence(sequence.handle());

    MarkedScan done{read.results(), markReads.levels(sequence, read.at.segment, marks_.layout()), {}};
    for (std::size_t i = 0; i < offsets.size(); ++i)
        done.positions.push_back(offsets[i] + marks_.errorOf(done.marks.at(i)));
    return done;
}

CMarkedProfileSeq::CMarkedProfileSeq(CTkr7300MeasBase& meas, std::int16_t seqType, std::int16_t mode,
                                     std::int16_t measFunc, std::int16_t points, const double* offsets)
    : CTrackProfileSeq(meas, MeasJobType::trackProfile, mode, measFunc, points, offsets) {
    requireWithin({seq_type::kEraseWriteRead, seq_type::kRead}, seqType, "seqType", kJobSource);
    if (seqType == seq_type::kRead) kJobSource.raise(tkr7300_ERROR_INV_SETUP);
    const CMeasPrimitiveSet& p = meas.primitives();
    if (seqType == seq_type::kEraseWriteRead) sequence.add(p.createStandardEraseSegment());
    sequence.add(Segment(meas.core, 1, {p.moveWriteOffset, p.profileMarkWriteLast}));
    sequence.setup();
}

void CMarkedProfileSeq::run() {
    reference_.reset();
    forward_.reset();
    backward_.reset();
    CMeasSeq::run();
    const ProfileMarks marks(meas);
    if (mode != scan_mode::kBackward) forward_ = marks.scan(offsets, function);
    if (mode != scan_mode::kForward) backward_ = marks.scan(std::vector(offsets.rbegin(), offsets.rend()), function);
    reference_ = marks.reference();
}

template <typename Of>
Series CMarkedProfileSeq::inListOrder(std::int16_t direction, Of of) const {
    completed(reference_);
    return byDirection(direction, [&](bool forward) {
        return forward ? of(*forward_, offsets) : of(*backward_, std::vector(offsets.rbegin(), offsets.rend()));
    });
}

Series CMarkedProfileSeq::profile(std::int16_t direction, std::int16_t dataType, bool corrected) const {
    return inListOrder(direction, [&](const MarkedScan& scan, const std::vector<double>& meant) {
        const Series values = valuesOf(scan.readings, dataType);
        return corrected ? scan.movedTo(meant, values) : values;
    });
}

std::int32_t CMarkedProfileSeq::markDataQ(std::int16_t direction, std::int16_t markType, double* levels) const {
    const auto of = [&](const MarkedScan& scan, const auto&) { return Series{scan.markLevels(markType)}; };
    return inListOrder(direction, of).copyTo(levels);
}

std::int32_t CMarkedProfileSeq::positionsQ(double* positions) const {
    const auto of = [](const MarkedScan& scan, const auto&) { return Series{scan.positions}; };
    return inListOrder(direction::kMean, of).copyTo(positions);
}

void CMarkedProfileSeq::referenceQ(std::int16_t* count, double* sampled, double* firstLevels,
                                   double* secondLevels) const {
    *count = static_cast<std::int16_t>(completed(reference_).offsets.size());
    reference_->copyTo(sampled, firstLevels, secondLevels);
}

} // namespace capi
