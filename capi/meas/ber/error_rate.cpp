#include "capi/meas/ber/error_rate.h"

#include "capi/meas/ber/error_rate_forms.h"

#include <algorithm>

namespace capi {
namespace {

/// The head interface takes 1024 steps in a sequence.
constexpr int kMostWritesAfterAMove = 1023;

CBerSeq::Plan checkedPlan(CTkr7300MeasBase& meas, std::int16_t measFunc, std::int16_t seqType, std::int16_t ave) {
    requireWithin(kBerSequenceTypes, seqType, "seqType", kBerSource);
    requireWithin({option::kBer, option::kChannelQuality}, measFunc, "measFunc", kBerSource);
    requireWithin({1, 64}, ave, "ave", kBerSource);
    const CMeasPrimitiveSet& p = meas.primitives();
    return {measFunc == option::kBer ? p.bertReadOption11 : p.bertReadOption12, seqType, ave};
}

std::int32_t copyErrors(const CountList& list, std::int32_t* errorBytes, std::int32_t* furtherErrors,
                        std::int32_t* notCounted) {
    list.copy(&Counts::errorBytes, errorBytes);
    if (furtherErrors) list.copy(&Counts::furtherErrors, furtherErrors);
    list.copy(&Counts::sectorsNotCounted, notCounted);
    return list.status;
}

} // namespace

BerWriteJob::BerWriteJob(CTkr7300MeasBase& meas, double offset, std::int16_t counts)
    : CMeasSeq(meas, MeasJobType::berWrite) {
    requireWithin(trackOffsets(meas.core), offset, "offset", kBerSource);
    requireWithin({1, 1024}, counts, "counts", kBerSource);
    const Segment move = Segment(meas.core, 1, {meas.primitives().moveTrack}).value(parameter::kTrackOffset, offset);
    const auto writes = [&](int count) {
        return Segment(meas.core, static_cast<std::int16_t>(count), {meas.primitives().bertWrite});
    };
    sequence.add(move);
    sequence.add(writes(std::min<int>(counts, kMostWritesAfterAMove)));
    sequence.setup();
    if (counts > kMostWritesAfterAMove) rest_ = Sequence::of(meas.core, {move, writes(counts - kMostWritesAfterAMove)});
}

void BerWriteJob::run() {
    CMeasSeq::run();
    if (rest_) meas.runner.runSequence(rest_->handle());
}

CBerSeq::CBerSeq(CTkr7300MeasBase& meas, std::int16_t measFunc, std::int16_t seqType, std::int16_t ave)
    : CSeqJob(meas, measFunc == option::kBer ? MeasJobType::ber : MeasJobType::channelQuality),
      plan_(checkedPlan(meas, measFunc, seqType, ave)), form_(Form::plain(meas, plan_)) {}

CBerSeq::~CBerSeq() = default;

void CBerSeq::run() {
    format_.reset();
    if (const bool wanted = isCompensating(meas.core); wanted != compensated_) {
        form_ = wanted ? Form::compensated(meas, plan_) : Form::plain(meas, plan_);
        compensated_ = wanted;
    }
    std::uint16_t logsSectors = 0;
    std::int16_t loggingMode = 0;
    meas.core.berDataLoggingModeQ(&logsSectors, &loggingMode);
    const Format format{sectorDataLengthOf(meas.core), logsSectors != 0};
    form_->run();
    format_ = format;
}

void CBerSeq::print(std::uint32_t fileDescriptor) {
    meas.core.printSequence(fileDescriptor, form_->lastRead().sequence.handle());
}

void CBerSeq::keepResults() { form_->keepResults(); }

const CBerSeq::Form& CBerSeq::results() const {
    completed(format_);
    return *form_;
}

/// Leaves `value` not a number.
std::int32_t CBerSeq::sums(Counts& total, double* value, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                           std::int32_t* sectorsNotCounted) const {
    *value = kNotANumber;
    *errorBytes = *sectorsRead = *sectorsNotCounted = 0;
    const CountList points = results().points();
    total = points.total();
    *errorBytes = asCount(total.errorBytes);
    *sectorsRead = asCount(total.sectorsRead);
    *sectorsNotCounted = asCount(total.sectorsNotCounted);
    return points.status;
}

std::int32_t CBerSeq::berQ(double* ber, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                           std::int32_t* sectorsNotCounted) const {
    std::int32_t furtherErrors = 0;
    return berExQ(ber, errorBytes, &furtherErrors, sectorsRead, sectorsNotCounted);
}

std::int32_t CBerSeq::berExQ(double* ber, std::int32_t* errorBytes, std::int32_t* furtherErrors,
                             std::int32_t* sectorsRead, std::int32_t* sectorsNotCounted) const {
    *furtherErrors = 0;
    Counts total;
    const std::int32_t status = sums(total, ber, errorBytes, sectorsRead, sectorsNotCounted);
    *ber = RateFormula(meas, format_->sectorDataLength)(total);
    *furtherErrors = asCount(total.furtherErrors);
    return status;
}

std::int32_t CBerSeq::channelQualityQ(double* quality, std::int32_t* errorBytes, std::int32_t* sectorsRead,
                                      std::int32_t* sectorsNotCounted) const {
    Counts total;
    const std::int32_t status = sums(total, quality, errorBytes, sectorsRead, sectorsNotCounted);
    *quality = total.quality / plan_.ave;
    return status;
}

std::int32_t CBerSeq::berDataQ(std::int32_t* errorBytes, std::int32_t* sectorsNotCounted) const {
    return berDataExQ(errorBytes, nullptr, sectorsNotCounted);
}

std::int32_t CBerSeq::berDataExQ(std::int32_t* errorBytes, std::int32_t* furtherErrors,
                                 std::int32_t* sectorsNotCounted) const {
    return copyErrors(results().points(), errorBytes, furtherErrors, sectorsNotCounted);
}

CountList CBerSeq::loggedSectors() const {
    if (!completed(format_).logsSectors) kBerSource.raise(tkr7300_ERROR_DATA_CORRUPT);
    return form_->sectors();
}

void CBerSeq::sectorErrorCountSizeQ(std::int32_t* sectors) const {
    *sectors = static_cast<std::int32_t>(loggedSectors().entries.size());
}

std::int32_t CBerSeq::sectorErrorCountQ(std::int32_t* errorBytes, std::int32_t* notCounted) const {
    return sectorErrorCountExQ(errorBytes, nullptr, notCounted);
}

std::int32_t CBerSeq::sectorErrorCountExQ(std::int32_t* errorBytes, std::int32_t* furtherErrors,
                                          std::int32_t* notCounted) const {
    return copyErrors(loggedSectors(), errorBytes, furtherErrors, notCounted);
}

void CBerSeq::channelQualityRawDataSizeQ(std::int32_t* sectors) const {
    *sectors = static_cast<std::int32_t>(results().sectors().entries.size());
}

std::int32_t CBerSeq::channelQualityRawDataQ(double* qualities, std::int32_t* errorBytes) const {
    const CountList sectors = results().sectors();
    sectors.copyQualities(qualities);
    sectors.copy(&Counts::errorBytes, errorBytes);
    return sectors.status;
}

std::int32_t CBerSeq::errorLengthHistogramQ(std::int32_t* histogram) const {
    if (!answer(meas.core, &Core::bertHistogramSupportQ)) kBerSource.raise(tkr7300_ERROR_NSUP_FUNC);
    return results().histogram(histogram);
}

void CBerSeq::errorRawDataSizeQ(std::int32_t* errors) const {
    const ChannelRead& read = results().lastRead();
    meas.core.rawErrPoinQ(read.sequence.handle(), read.at.segment, read.at.read, errors);
}

std::int32_t CBerSeq::errorRawDataQ(std::int32_t* sectors, std::int32_t* positions, std::int32_t* readBytes,
                                    std::int32_t* writtenBytes) const {
    const ChannelRead& read = results().lastRead();
    return meas.core.rawErrQ(read.sequence.handle(), read.at.segment, read.at.read, sectors, positions, readBytes,
                             writtenBytes);
}

} // namespace capi
