#include "capi/meas/position/compensation.h"

namespace capi {
namespace {

/// Of a burst, at each end; it is not read.
constexpr double kMargin = 0.1;

MarkLayout layoutOf(CTkr7300MeasBase& meas, const CompensationPattern& pattern) {
    Core& core = meas.core;
    const std::int16_t data = meas.primitives().patterns[OptPatternKind::period1];
    const double burst = pattern.aperture / 2;
    const auto side = [&](double offset, double start) {
        return MarkLayout::Side{Primitive::move(core).relative(parameter::kTrackOffset, offset),
                                {Primitive::write(core, data)
                                     .absolute(parameter::kBitRate, pattern.frequency)
                                     .gated({gate::kTimes, start, burst})}};
    };
    const auto read = [&](double start) {
        return Primitive::read(core, data, instrument::kParametric, option::kTaa)
            .absolute(parameter::kBitRate, pattern.frequency)
            .gated({gate::kTimes, start + kMargin * burst, (1 - 2 * kMargin) * burst});
    };
    return {.distance = pattern.offset,
            .triggerDelay = trigger_delay::kMinimum,
            .duration = pattern.aperture,
            .first = side(pattern.offset, 0),
            .second = side(-pattern.offset, burst),
            .reads = {read(0), read(burst)}};
}

void requireWithinReach(Core& core, double position, double offset) {
    const Range reach = trackOffsets(core);
    if (position - offset < reach.min) kMeasSource.raise(tkr7300_ERROR_INV_SETUP, "compPos - offset");
    if (position + offset > reach.max) kMeasSource.raise(tkr7300_ERROR_INV_SETUP, "compPos + offset");
}

} // namespace

CTrackOffsetCompensation::Shape CTrackOffsetCompensation::wanted() const {
    const Settings& settings = meas_.settings;
    return {settings.compensationPattern, settings.compensationPosition, settings.compensationProfile};
}

void CTrackOffsetCompensation::writePattern() {
    const Shape shape = wanted();
    requireWithinReach(meas_.core, shape.position, shape.pattern.offset);
    marks_.reset();
    erasedLevel_ = Marks(meas_, layoutOf(meas_, shape.pattern)).write(shape.position, shape.profile.range);
    measureReference();
}

void CTrackOffsetCompensation::writePatternAuto() {
    Shape trial = wanted();
    trial.pattern.offset = 0;
    marks_.reset();
    Marks burst(meas_, layoutOf(meas_, trial.pattern));
    const double erasedLevel = burst.write(trial.position, trial.profile.range);
    burst.measureReference(trial.position, trial.profile.range, trial.profile.points, erasedLevel);

    std::vector<double> amplitudes;
    for (const MarkLevels& levels : burst.reference()->levels)
        amplitudes.push_back(levels.sum());
    const double offset = Curve(burst.reference()->offsets, amplitudes).halfHeight().width() / 2;
    requireWithinReach(meas_.core, trial.position, offset);
    meas_.settings.compensationPattern.offset = offset;
    writePattern();
    computeCompensation();
}

void CTrackOffsetCompensation::measureReference() {
    marks_.reset();
    shape_ = wanted();
    marks_.emplace(meas_, layoutOf(meas_, shape_.pattern));
    marks_->measureReference(shape_.position, shape_.profile.range, shape_.profile.points, erasedLevel_);
}

Marks& CTrackOffsetCompensation::referenced() {
    if (!marks_ || shape_ != wanted()) kJobSource.raise(tkr7300_ERROR_CAL_DATA_CORRUPT);
    return *marks_;
}

double CTrackOffsetCompensation::measurePositionError() {
    return referenced().locate(meas_.settings.compensationRevolutions).error;
}

void CTrackOffsetCompensation::applyCompensation() {
    const double error = measurePositionError();
    marks_->correct(error);
}

void CTrackOffsetCompensation::runOnTrack(const Sequence& sequence) {
    applyCompensation();
    meas_.runner.runSequence(sequence.handle());
}

void PositionErrorJob::run() {
    error_.reset();
    error_ = meas.kept<CTrackOffsetCompensation>().measurePositionError();
}

void PositionErrorJob::positionErrorQ(double* error) const { *error = completed(error_); }

} // namespace capi
