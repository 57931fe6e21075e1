#include "capi/meas/ber/curve_747.h"

#include "capi/meas/ber/track_profile.h"

#include <algorithm>
#include <tuple>

namespace capi {

/// The sequences of the curve. They depend on the session's settings alone, so all of its 747 jobs share them.
class CBer747SequenceSet {
public:
    explicit CBer747SequenceSet(CTkr7300MeasBase& meas) : meas_(meas), erase_(bandErasure(meas)) { refresh(); }

    /// Builds anew what no longer fits the settings.
    void refresh() {
        const Ber747& wanted = meas_.settings.ber747;
        const auto profileOf = [](const Ber747& c) {
            return std::tie(c.profilePoints, c.profileRange, c.profileAverages);
        };
        if (!old_ || old_->pattern != wanted.oldPattern) old_ = writesOnBothSides(wanted.oldPattern, {});
        placeAt(*old_, wanted.oldPosition);
        if (!profile_ || adjacent_->pattern != wanted.adjacentPattern || profileOf(profiled_) != profileOf(wanted)) {
            profile_.reset();
            adjacent_ = writesOnBothSides(wanted.adjacentPattern, {centreWriteSegment(meas_)});
            profile_.emplace(meas_, seq_type::kRead, option::kBer, static_cast<std::int16_t>(wanted.profilePoints),
                             wanted.profileRange, wanted.profileAverages, adjacent_->sequence);
            profiled_ = wanted;
        }
    }

    void prepareBand() const {
        meas_.runner.runSequence(erase_.handle());
        meas_.runner.runSequence(old_->sequence.handle());
    }

    const CBerTrackProfileSeq& profileWithNeighboursAt(double offset) {
        placeAt(*adjacent_, offset);
        profile_->run();
        return *profile_;
    }

private:
    struct Writes {
        std::int16_t pattern;
        Segment pair;
        Sequence sequence;
    };

    Writes writesOnBothSides(std::int16_t pattern, std::vector<Segment> segments) const {
        const Segment pair(
            meas_.core, 2,
            {meas_.primitives().moveTrack, Primitive::write(meas_.core, pattern, instrument::kReadChannel)});
        segments.push_back(pair);
        return {pattern, pair, Sequence::of(meas_.core, segments)};
    }
    static void placeAt(const Writes& writes, double offset) {
        writes.pair.sweep(parameter::kTrackOffset, -offset, offset);
    }

    CTkr7300MeasBase& meas_;
    const Sequence erase_;
    std::optional<Writes> old_, adjacent_;
    std::optional<CBerTrackProfileSeq> profile_;
    Ber747 profiled_;
};

namespace {

/// Finds the set for as long as a job holds it.
class SharedSet {
public:
    explicit SharedSet(CTkr7300MeasBase& meas) : meas_(meas) {}

    std::shared_ptr<CBer747SequenceSet> acquire() {
        std::shared_ptr<CBer747SequenceSet> set = set_.lock();
        if (!set) set_ = set = std::make_shared<CBer747SequenceSet>(meas_);
        return set;
    }

private:
    CTkr7300MeasBase& meas_;
    std::weak_ptr<CBer747SequenceSet> set_;
};

} // namespace

CBer747Seq::CBer747Seq(CTkr7300MeasBase& meas, std::int32_t points, const double* offsets)
    : CSeqJob(meas, MeasJobType::ber747) {
    requireWithin(kProfilePoints, points, "points", kBerSource);
    offsets_.assign(offsets, offsets + points);
    Range allowed = trackDistances(meas.core);
    for (const double offset : offsets_) {
        requireWithin(allowed, offset, "offset[]", kBerSource);
        allowed.max = offset;
    }
    set_ = meas.kept<SharedSet>().acquire();
}

// Where the neighbours have left no capability the curve ends, and the rest of it is 0.
void CBer747Seq::run() {
    capabilities_.reset();
    set_->refresh();
    set_->prepareBand();
    std::vector<double> capabilities(offsets_.size());
    for (std::size_t i = 0; i < offsets_.size(); ++i) {
        const CBerTrackProfileSeq& profile = set_->profileWithNeighboursAt(offsets_[i]);
        try {
            double plusSide = 0, minusSide = 0;
            profile.calculateOtcQ(&capabilities[i], &plusSide, &minusSide);
        } catch (const CTestErrorInfo&) {
            if (i == 0) throw;
            break;
        }
    }
    capabilities_ = std::move(capabilities);
}

void CBer747Seq::data747Q(double* capabilities) const { std::ranges::copy(completed(capabilities_), capabilities); }

} // namespace capi
