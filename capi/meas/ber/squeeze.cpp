#include "capi/meas/ber/squeeze.h"

#include "capi/meas/position/compensation.h"

namespace capi {

class CBerAdjacentTrackSqueezeSeq::Form {
public:
    virtual ~Form() = default;

    /// Erases, writes, and gives the counts after each step.
    virtual CountList squeezeOnce(std::int32_t revolutions) const = 0;
    virtual const Sequence& reading() const = 0;
};

namespace {

using Job = CBerAdjacentTrackSqueezeSeq;

/// The band, which follows the pitch of the data area, and each place where the job writes neighbours: a repetition
/// must not hear those of the one before.
Sequence erasure(CTkr7300MeasBase& meas, const Job::Plan& plan, std::int16_t triggerDelay) {
    std::vector<double> places = plan.back.offsets();
    for (const Neighbours& step : plan.steps)
        for (const double offset : step.offsets())
            places.push_back(offset);
    const CMeasPrimitiveSet& p = meas.primitives();
    const Segment neighbours(meas.core, static_cast<std::int16_t>(places.size()), {p.moveTrack, p.eraseNearFullTurn});
    return Sequence::of(meas.core, {p.createStandardEraseSegment(), neighbours.list(parameter::kTrackOffset, places)},
                        triggerDelay);
}

std::vector<Segment> backgroundAndTrack(CTkr7300MeasBase& meas, const Job::Plan& plan) {
    std::vector<Segment> segments;
    if (plan.back.type != Neighbours::kNone) segments.push_back(neighbourSegment(meas, plan.back));
    segments.push_back(Segment(meas.core, 1, {meas.primitives().moveWriteOffset, meas.primitives().bertWrite}));
    return segments;
}

class PlainForm : public Job::Form {
public:
    PlainForm(CTkr7300MeasBase& meas, const Job::Plan& plan)
        : meas_(meas), erase_(erasure(meas, plan, trigger_delay::kAutomatic)), main_(meas.core) {
        for (const Segment& segment : backgroundAndTrack(meas, plan))
            main_.add(segment);
        const Segment reading(meas.core, 1, {meas.primitives().moveReadOffset});
        const std::uint32_t read = reading.add(meas.primitives().bertReadOption11);
        for (const Neighbours& step : plan.steps) {
            main_.add(neighbourSegment(meas, step));
            reads_.push_back({main_.add(reading), read});
        }
        main_.setup();
    }

    CountList squeezeOnce(std::int32_t revolutions) const override {
        main_.configure(config::kReadErrorRepetition, revolutions);
        meas_.runner.runSequence(erase_.handle());
        meas_.runner.runSequence(main_.handle());
        CountList steps;
        for (const ReadAddress& at : reads_)
            steps.entries.push_back(pointCounts(main_, at).total());
        return steps;
    }
    const Sequence& reading() const override { return main_; }

private:
    CTkr7300MeasBase& meas_;
    const Sequence erase_, main_;
    std::vector<ReadAddress> reads_;
};

class CBerSqueezeSubSeq : public Job::Form {
public:
    CBerSqueezeSubSeq(CTkr7300MeasBase& meas, const Job::Plan& plan)
        : meas_(meas), steps_(plan.steps), erase_(erasure(meas, plan, kDelay)),
          write_(Sequence::of(meas.core, backgroundAndTrack(meas, plan), kDelay)),
          neighbours_(neighbourSegment(meas, plan.steps.front())),
          squeeze_(Sequence::of(meas.core, {neighbours_}, kDelay)),
          read_(meas, {}, Segment(meas.core, 1, {meas.primitives().moveReadOffset}), meas.primitives().bertReadOption11,
                kDelay) {}

    CountList squeezeOnce(std::int32_t revolutions) const override {
        auto& compensation = meas_.kept<CTrackOffsetCompensation>();
        meas_.runner.runSequence(erase_.handle());
        compensation.runOnTrack(write_);
        CountList steps;
        for (const Neighbours& step : steps_) {
            neighbours_.list(parameter::kTrackOffset, step.offsets());
            compensation.runOnTrack(squeeze_);
            Counts& counts = steps.entries.emplace_back();
            read_.runCompensated(revolutions, [&] { counts += read_.points().total(); });
        }
        return steps;
    }
    const Sequence& reading() const override { return read_.sequence; }

private:
    static constexpr std::int16_t kDelay = trigger_delay::kBehindCompensationPattern;

    CTkr7300MeasBase& meas_;
    const std::vector<Neighbours> steps_;
    const Sequence erase_, write_;
    const Segment neighbours_;
    const Sequence squeeze_;
    const ChannelRead read_;
};

} // namespace

Job::CBerAdjacentTrackSqueezeSeq(CTkr7300MeasBase& meas, std::int16_t backType, std::int16_t backPattern,
                                 double backPosition, std::int16_t foreType, std::int16_t forePattern,
                                 std::int16_t points, const double* offsets, std::int16_t ave)
    : CSeqJob(meas, MeasJobType::adjacentTrackSqueeze), plan_{{backType, backPattern, backPosition}, {}}, ave_(ave) {
    const Range patterns{pattern::kFirstBert, static_cast<double>(answer(meas.core, &Core::bertDataPatternMaxQ))};
    const Range distances = trackDistances(meas.core);
    requireWithin({Neighbours::kNone, Neighbours::kBoth}, backType, "backAdjType", kBerSource);
    requireWithin(patterns, backPattern, "backAdjPat", kBerSource);
    requireWithin(distances, backPosition, "backAdjPos", kBerSource);
    requireWithin({Neighbours::kOutside, Neighbours::kBoth}, foreType, "foreAdjType", kBerSource);
    requireWithin(patterns, forePattern, "foreAdjPat", kBerSource);
    requireWithin({1, 101}, points, "points", kBerSource);
    for (std::int16_t i = 0; i < points; ++i) {
        requireWithin(distances, offsets[i], "offset[]", kBerSource);
        plan_.steps.push_back({foreType, forePattern, offsets[i]});
    }
    requireWithin({1, 64}, ave, "ave", kBerSource);
    form_ = std::make_unique<PlainForm>(meas, plan_);
}

Job::~CBerAdjacentTrackSqueezeSeq() = default;

void Job::run() {
    row_.reset();
    if (const bool wanted = isCompensating(meas.core); wanted != compensated_) {
        if (wanted)
            form_ = std::make_unique<CBerSqueezeSubSeq>(meas, plan_);
        else
            form_ = std::make_unique<PlainForm>(meas, plan_);
        compensated_ = wanted;
    }
    if (compensated_) {
        meas.kept<CTrackOffsetCompensation>().measureReference();
        meas.kept<CTrackOffsetCompensation>().computeCompensation();
    }

    const RateFormula rateOf(meas);
    const std::int32_t revolutions = berRepetitionCount(meas, ave_);
    RateRow row;
    for (std::int16_t repetition = 0; repetition < ave_; ++repetition) {
        meas.core.storeChannelIcAdaptiveRegister();
        resumingAdaptiveRegisters(meas.core,
                                  [&] { row.add(form_->squeezeOnce(revolutions), rateOf, RateRow::Best::ofSums); });
    }
    row_ = std::move(row);
}

void Job::print(std::uint32_t fileDescriptor) { meas.core.printSequence(fileDescriptor, form_->reading().handle()); }

} // namespace capi
