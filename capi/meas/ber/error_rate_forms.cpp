#include "capi/meas/ber/error_rate_forms.h"

#include "capi/meas/position/compensation.h"
#include "core/sequence/status_merge.h"

#include <algorithm>
#include <array>

namespace capi {
namespace {

using Plan = CBerSeq::Plan;

constexpr std::size_t kMostSectors = 1024;
constexpr std::size_t kErrorLengths = 10; // the classes of the histogram

/// The steps that write one set of neighbours within another segment's loop.
class NeighbourSteps {
public:
    NeighbourSteps(Core& core, const Neighbours& neighbours, const Segment& into) : neighbours_(neighbours) {
        if (neighbours.type == Neighbours::kNone) return;
        const Primitive write = Primitive::write(core, neighbours.pattern, instrument::kReadChannel);
        for (const double offset : neighbours.offsets()) {
            into.add(moves_.emplace_back(Primitive::move(core).absolute(parameter::kTrackOffset, offset)));
            into.add(write);
        }
    }

    /// False when other steps are needed.
    bool follow(const Neighbours& wanted) {
        if (!neighbours_.differAtMostInPosition(wanted)) return false;
        if (wanted.position == neighbours_.position) return true;
        const std::vector<double> offsets = wanted.offsets();
        for (std::size_t i = 0; i < moves_.size(); ++i)
            moves_[i].absolute(parameter::kTrackOffset, offsets[i]);
        neighbours_ = wanted;
        return true;
    }

private:
    Neighbours neighbours_;
    std::vector<Primitive> moves_;
};

/// Writes the track between its two sets of neighbours.
class TrackWriting {
public:
    TrackWriting(CTkr7300MeasBase& meas, const Segment& into) : wanted_(meas.settings.berAdjacentTracks) {
        back_.emplace(meas.core, Neighbours::backOf(wanted_), into);
        into.add(meas.primitives().moveWriteOffset);
        into.add(meas.primitives().bertWrite);
        fore_.emplace(meas.core, Neighbours::foreOf(wanted_), into);
    }

    bool followSettings() {
        return back_->follow(Neighbours::backOf(wanted_)) && fore_->follow(Neighbours::foreOf(wanted_));
    }

private:
    const AdjacentTracks& wanted_;
    std::optional<NeighbourSteps> back_, fore_;
};

/// A read without results lets the channel adapt to the track.
Segment preparation(CTkr7300MeasBase& meas, const Plan& plan) {
    const CMeasPrimitiveSet& p = meas.primitives();
    if (plan.seqType == seq_type::kRead) return p.berCompensation;
    return Segment(meas.core, 1, {p.moveWriteOffset, p.bertWrite, p.moveReadOffset, p.bertReadOption0});
}

std::optional<Sequence> erasure(CTkr7300MeasBase& meas, const Plan& plan, std::int16_t triggerDelay) {
    if (plan.seqType != seq_type::kEraseWriteRead) return std::nullopt;
    return bandErasure(meas, triggerDelay);
}

/// The core keeps the results, and they are fetched when they are asked for.
class PlainForm : public CBerSeq::Form {
public:
    PlainForm(CTkr7300MeasBase& meas, const Plan& plan)
        : meas_(meas), plan_(plan), erase_(erasure(meas, plan, trigger_delay::kAutomatic)), main_(build()) {}

    void run() override {
        keptPoints_.reset();
        keptSectors_.reset();
        if (main_->writing && !main_->writing->followSettings()) main_ = build();
        if (erase_) meas_.runner.runSequence(erase_->handle());
        main_->read.run(berRepetitionCount(meas_, plan_.ave));
    }

    void keepResults() override {
        platform::ignoreErrors([this] { keptPoints_ = points(); });
        platform::ignoreErrors([this] { keptSectors_ = sectors(); });
    }

    CountList points() const override { return keptPoints_ ? *keptPoints_ : main_->read.points(); }
    CountList sectors() const override { return keptSectors_ ? *keptSectors_ : main_->read.sectors(); }
    std::int32_t histogram(std::int32_t* classes) const override {
        return meas_.core.errLengHistQ(main_->read.sequence.handle(), classes);
    }
    const ChannelRead& lastRead() const override { return main_->read; }

private:
    struct Main {
        std::optional<TrackWriting> writing;
        ChannelRead read;
    };

    std::unique_ptr<Main> build() const {
        const Segment point(meas_.core, plan_.ave);
        std::optional<TrackWriting> writing;
        if (plan_.seqType != seq_type::kRead) writing.emplace(meas_, point);
        point.add(meas_.primitives().moveReadOffset);
        return std::make_unique<Main>(writing, ChannelRead(meas_, {preparation(meas_, plan_)}, point, plan_.read));
    }

    CTkr7300MeasBase& meas_;
    const Plan plan_;
    const std::optional<Sequence> erase_;
    std::unique_ptr<Main> main_;
    std::optional<CountList> keptPoints_, keptSectors_;
};

/// The core keeps only the results of the last read, so this form adds them up itself.
class CBerSubSeq : public CBerSeq::Form {
public:
    CBerSubSeq(CTkr7300MeasBase& meas, const Plan& plan)
        : meas_(meas), plan_(plan), erase_(erasure(meas, plan, kDelay)),
          preparation_(Sequence::of(meas.core, {preparation(meas, plan)}, kDelay)),
          write_(plan.seqType == seq_type::kRead ? nullptr : buildWrite()),
          read_(meas, {}, Segment(meas.core, 1, {meas.primitives().moveReadOffset}), plan.read, kDelay) {}

    void run() override {
        auto& compensation = meas_.kept<CTrackOffsetCompensation>();
        sums_ = {};
        if (write_ && !write_->writing.followSettings()) write_ = buildWrite();
        if (erase_) {
            compensation.measureReference();
            compensation.computeCompensation();
            meas_.runner.runSequence(erase_->handle());
        }
        const std::int32_t revolutions = berRepetitionCount(meas_, plan_.ave);
        compensation.runOnTrack(preparation_);
        for (std::int16_t point = 0; point < plan_.ave; ++point) {
            if (write_) compensation.runOnTrack(write_->sequence);
            sums_.points.entries.emplace_back();
            read_.runCompensated(revolutions, [this] { collect(); });
        }
    }

    CountList points() const override { return withMeanQualities(sums_.points, sums_.reads / plan_.ave); }
    CountList sectors() const override { return withMeanQualities(sums_.sectors, sums_.reads); }
    std::int32_t histogram(std::int32_t* classes) const override {
        std::ranges::transform(sums_.histogram, classes, asCount);
        return sums_.histogramStatus;
    }
    const ChannelRead& lastRead() const override { return read_; }

private:
    static constexpr std::int16_t kDelay = trigger_delay::kBehindCompensationPattern;

    struct Write {
        TrackWriting writing;
        Sequence sequence;
    };
    struct Sums {
        CountList points, sectors;
        std::array<double, kErrorLengths> histogram{};
        std::int32_t histogramStatus = 0;
        std::int32_t reads = 0;
    };

    static CountList withMeanQualities(CountList list, std::int32_t reads) {
        for (Counts& entry : list.entries)
            entry.quality /= reads;
        return list;
    }

    std::unique_ptr<Write> buildWrite() const {
        const Segment segment(meas_.core);
        const TrackWriting writing(meas_, segment);
        return std::make_unique<Write>(writing, Sequence::of(meas_.core, {segment}, kDelay));
    }

    void collect() {
        ++sums_.reads;
        const CountList point = read_.points();
        sums_.points.entries.back() += point.total();
        core::accumlateStatus(sums_.points.status, point.status);

        CountList sectors = read_.sectors();
        sectors.entries.resize(std::min(sectors.entries.size(), kMostSectors));
        sums_.sectors += sectors;

        if (!answer(meas_.core, &Core::bertHistogramSupportQ)) return;
        std::array<std::int32_t, kErrorLengths> classes{};
        core::accumlateStatus(sums_.histogramStatus, meas_.core.errLengHistQ(read_.sequence.handle(), classes.data()));
        for (std::size_t i = 0; i < kErrorLengths; ++i)
            sums_.histogram[i] += classes[i];
    }

    CTkr7300MeasBase& meas_;
    const Plan plan_;
    const std::optional<Sequence> erase_;
    const Sequence preparation_;
    std::unique_ptr<Write> write_;
    const ChannelRead read_;
    Sums sums_;
};

} // namespace

std::unique_ptr<CBerSeq::Form> CBerSeq::Form::plain(CTkr7300MeasBase& meas, const Plan& plan) {
    return std::make_unique<PlainForm>(meas, plan);
}

std::unique_ptr<CBerSeq::Form> CBerSeq::Form::compensated(CTkr7300MeasBase& meas, const Plan& plan) {
    return std::make_unique<CBerSubSeq>(meas, plan);
}

} // namespace capi
