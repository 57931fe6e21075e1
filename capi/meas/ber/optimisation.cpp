#include "capi/meas/ber/optimisation.h"

#include "capi/meas/jobs/writing.h"

#include <algorithm>

namespace capi {
namespace {

constexpr int kLevelTries = 10;

/// The category 0 is not optimised: it says whether the others begin from their initial values.
constexpr std::int16_t kInitialising = 0;
constexpr std::int16_t kCategoryOrder[] = {3, 1, 4, 2};
constexpr std::int16_t kNeverInitialised = 4;
/// These act on the write, so they can't be tuned by reading alone.
constexpr std::int16_t kWriteCategories[] = {3, 4};

Sequence levelSequence(CTkr7300MeasBase& meas, std::int16_t seqType) {
    const CMeasPrimitiveSet& p = meas.primitives();
    const Segment segment =
        seqType == seq_type::kRead ? Segment(meas.core) : Segment(meas.core, 1, {p.moveWriteOffset, p.bertWrite});
    for (const Primitive& step : {p.moveReadOffset, p.bertReadOption0, p.bertReadOption12})
        segment.add(step);
    return Sequence::of(meas.core, {segment});
}

std::int16_t checkedSequenceType(Settings& settings) {
    const auto isOn = [&](std::int16_t category) { return settings.berOptimizeState(category) != 0; };
    if (settings.berOptimizeSequence == seq_type::kRead && std::ranges::any_of(kWriteCategories, isOn))
        kBerSource.raise(tkr7300_ERROR_INV_SETUP);
    return settings.berOptimizeSequence;
}

ChannelRead sweepOf(CTkr7300MeasBase& meas, std::initializer_list<Primitive> beforeEachRead) {
    const Segment steps(meas.core, answer(meas.core, &Core::channelIcOptimizeSweepLengthQ), beforeEachRead);
    return {meas, {}, steps, meas.primitives().bertReadOption12B};
}

} // namespace

QualityLevel::QualityLevel(CTkr7300MeasBase& meas, std::int16_t seqType)
    : meas_(meas), measure_(levelSequence(meas, seqType)), erases_(seqType == seq_type::kEraseWriteRead) {}

void QualityLevel::adjust(std::int32_t failure) const {
    if (erases_) meas_.kept<StandingErase>().setOffset(answer(meas_.core, &Core::writeTrackOffsetQ)).run();
    for (int i = 0; i < kLevelTries; ++i) {
        measure();
        if (!answer(meas_.core, &Core::adjustChannelQualityLevel)) return;
    }
    kBerSource.raise(failure);
}

CBerAutoRangeJob::CBerAutoRangeJob(CTkr7300MeasBase& meas)
    : CSeqJob(meas, MeasJobType::berAutoRange), level_(meas, seq_type::kEraseWriteRead) {}

void CBerAutoRangeJob::run() {
    meas.core.initChannelQualityLevel();
    level_.adjust(tkr7300_ERROR_AUTO_RANGE_FAIL);
}

CBerOptimizeJob::CBerOptimizeJob(CTkr7300MeasBase& meas)
    : CSeqJob(meas, MeasJobType::berOptimize), level_(meas, checkedSequenceType(meas.settings)),
      writingSweep_(sweepOf(
          meas, {meas.primitives().moveWriteOffset, meas.primitives().bertWrite, meas.primitives().moveReadOffset})),
      readingSweep_(sweepOf(meas, {})) {}

void CBerOptimizeJob::run() {
    std::vector<std::int16_t> categories;
    for (const std::int16_t category : kCategoryOrder)
        if (meas.settings.berOptimizeState(category)) categories.push_back(category);
    if (categories.empty()) return;

    meas.core.initChannelQualityLevel();
    std::vector<std::int16_t> initialised = categories;
    std::erase(initialised, kNeverInitialised);
    if (meas.settings.berOptimizeState(kInitialising) && !initialised.empty())
        meas.core.initChannelIcOptimize(static_cast<std::int16_t>(initialised.size()), initialised.data());
    level_.adjust(tkr7300_ERROR_OPT_FAIL);

    // A sweep that writes leaves the track of its last step, not of its best.
    bool trackIsOfASweep = false;
    for (const std::int16_t category : categories) {
        const std::int16_t type = answer(meas.core, &Core::channelIcOptimizeSequenceTypeQ, category);
        if (type != seq_type::kWriteRead && type != seq_type::kRead) continue;
        const bool writes = type == seq_type::kWriteRead;
        if (!writes && trackIsOfASweep) level_.measure();
        optimise(category, writes ? writingSweep_ : readingSweep_);
        trackIsOfASweep = writes;
    }
    level_.measure();
}

void CBerOptimizeJob::optimise(std::int16_t category, const ChannelRead& sweep) const {
    std::uint32_t optimisation = 0;
    meas.core.defineBertChanOptHndl(category, sweep.sequence.handle(), sweep.at.segment, &optimisation);
    const auto search = [&] {
        for (std::uint16_t more = 1; more;) {
            sweep.run();
            meas.core.execBertChanOpt(sweep.sequence.handle(), optimisation, &more);
        }
    };
    platform::followedBy(search, [&] { meas.core.deleteBertChanOptHndl(optimisation); });
}

} // namespace capi
