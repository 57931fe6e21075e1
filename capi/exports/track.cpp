#include "tkr7300/track.h"

#include "capi/call.h"
#include "capi/meas/jobs/track/micro_track.h"
#include "capi/meas/jobs/track/side_effects.h"
#include "capi/meas/jobs/track/track_profile.h"
#include "capi/meas/jobs/track/triple_track.h"
#include "capi/meas/jobs/track/wide_band.h"
#include "capi/meas/position/marked_profile.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

namespace {

/// What the queries without a `correction` argument give.
constexpr std::int16_t kCorrected = 1;

void createMicroTrack(CTkr7300Meas& meas) {
    meas.run(meas.makeCurrent<CMicroTrackSeq>(), Results::unchanged, Returns::atEnd);
}

void modifyErasePosition(CTkr7300Meas& meas, std::int16_t handle, double position) {
    auto* job = dynamic_cast<CMicroTrackProfileSeq*>(&meas.setupJob(handle));
    kMeasSource.require(job != nullptr, "Specified handle is not Micro Track Profile");
    job->erasePosition(position);
    meas.forget(*job);
}

} // namespace

int32_t tkr7300_measureTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc, int16_t points,
                                    const double* offsets) {
    return measure<CTrackProfileSeq>({session, kDriveOn}, seqType, mode, measFunc, points, offsets);
}
int32_t tkr7300_setupTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc, int16_t points,
                                  const double* offsets, int32_t* handle) {
    return setup<CTrackProfileSeq>(session, handle, seqType, mode, measFunc, points, offsets);
}
int32_t tkr7300_trackProfileData_Q(uint32_t session, int16_t direction, int16_t dataType, double* values) {
    return result(session, MeasJobType::trackProfile, &CTrackProfileSeq::dataQ, direction, dataType, kCorrected,
                  values);
}

int32_t tkr7300_calculateTrackWidth_Q(uint32_t session, int16_t dataType, double* width) {
    return result(session, MeasJobType::trackProfile, &CTrackProfileSeq::trackWidthQ, dataType, width);
}
int32_t tkr7300_calculateReadWriteOffset_Q(uint32_t session, int16_t dataType, double* offset) {
    return result(session, MeasJobType::trackProfile, &CTrackProfileSeq::readWriteOffsetQ, dataType, offset);
}
int32_t tkr7300_calculateRWOffsetAndWidth_Q(uint32_t session, int16_t dataType, double baseLevel, int16_t centre,
                                            double low, double high, double* offset, double* flankWidth,
                                            double* width) {
    clear(offset, flankWidth, width);
    return result(session, MeasJobType::trackProfile, &CTrackProfileSeq::offsetAndWidthQ, dataType, baseLevel, centre,
                  low, high, kCorrected, offset, flankWidth, width);
}

int32_t tkr7300_searchTrack(uint32_t session, double range, double pitch) {
    return measure<CSearchTrackSeq>({session, kDriveOn}, range, pitch, meas_func::kTaa);
}
int32_t tkr7300_searchTrack2(uint32_t session, double range, double pitch) {
    return measure<CSearchTrackSeq>({session, kDriveOn}, range, pitch, meas_func::kTaa);
}
int32_t tkr7300_searchTrack2NarrowBand(uint32_t session, double range, double pitch) {
    return measure<CSearchTrackSeq>({session, kDriveOn}, range, pitch, meas_func::kNarrowBand);
}

int32_t tkr7300_measureSideReading(uint32_t session, int16_t averages, double offset) {
    return measure<CSideEffectSeq>({session, kDriveOn}, MeasJobType::sideReading, averages, offset);
}
int32_t tkr7300_setupSideReading(uint32_t session, int16_t averages, double offset, int32_t* handle) {
    return setup<CSideEffectSeq>(session, handle, MeasJobType::sideReading, averages, offset);
}
int32_t tkr7300_sideReading_Q(uint32_t session, double* share) {
    return result(session, MeasJobType::sideReading, &SeriesJob::meanQ, share);
}
int32_t tkr7300_sideReadingDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result(session, MeasJobType::sideReading, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_sideReadingData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::sideReading, &SeriesJob::dataQ, values);
}
int32_t tkr7300_sideReadingStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                       double* deviation) {
    return result(session, MeasJobType::sideReading, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}
int32_t tkr7300_measureSideErase(uint32_t session, int16_t averages, double offset) {
    return measure<CSideEffectSeq>({session, kDriveOn}, MeasJobType::sideErase, averages, offset);
}
int32_t tkr7300_setupSideErase(uint32_t session, int16_t averages, double offset, int32_t* handle) {
    return setup<CSideEffectSeq>(session, handle, MeasJobType::sideErase, averages, offset);
}
int32_t tkr7300_sideErase_Q(uint32_t session, double* share) {
    return result(session, MeasJobType::sideErase, &SeriesJob::meanQ, share);
}
int32_t tkr7300_sideEraseDataSize_Q(uint32_t session, int32_t* size) {
    clear(size);
    return result(session, MeasJobType::sideErase, &SeriesJob::dataSizeQ, size);
}
int32_t tkr7300_sideEraseData_Q(uint32_t session, double* values) {
    return result(session, MeasJobType::sideErase, &SeriesJob::dataQ, values);
}
int32_t tkr7300_sideEraseStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                     double* deviation) {
    return result(session, MeasJobType::sideErase, &SeriesJob::statisticQ, mean, minimum, maximum, deviation);
}

int32_t tkr7300_microTrackConfig(uint32_t session, double start, double step, double ratio) {
    return store(session, &Settings::microTrack, rule::microTrack, {start, step, ratio});
}
int32_t tkr7300_microTrackConfig_Q(uint32_t session, double* start, double* step, double* ratio) {
    return recall(session, &Settings::microTrack, start, step, ratio);
}

int32_t tkr7300_createMicroTrack(uint32_t session) { return call(session, createMicroTrack); }

int32_t tkr7300_measureMicroTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t eraseMode,
                                         double erasePosition, int16_t points, const double* offsets) {
    return measure<CMicroTrackProfileSeq>({session, kDriveOn}, seqType, mode, eraseMode, erasePosition, points,
                                          offsets);
}
int32_t tkr7300_setupMicroTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t eraseMode,
                                       double erasePosition, int16_t points, const double* offsets, int32_t* handle) {
    return setup<CMicroTrackProfileSeq>(session, handle, seqType, mode, eraseMode, erasePosition, points, offsets);
}
int32_t tkr7300_modifyMicroTrackProfileErasePosition(uint32_t session, int16_t handle, double erasePosition) {
    return call(session, modifyErasePosition, handle, erasePosition);
}
int32_t tkr7300_microTrackProfileData_Q(uint32_t session, int16_t direction, double* values) {
    return result(session, MeasJobType::microTrackProfile, &CTrackProfileSeq::dataQ, direction, data_type::kNarrowBand,
                  kCorrected, values);
}
int32_t tkr7300_microTrackProfileTrackWidth_Q(uint32_t session, double* width) {
    return result(session, MeasJobType::microTrackProfile, &CTrackProfileSeq::trackWidthQ, data_type::kNarrowBand,
                  width);
}

int32_t tkr7300_measureTrackProfilePositionControl(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc,
                                                   int16_t points, const double* offsets, int16_t controlled) {
    const Entry entry{session, kPositionControl | kDriveOn};
    return controlled ? measure<CMarkedProfileSeq>(entry, seqType, mode, measFunc, points, offsets)
                      : measure<CTrackProfileSeq>(entry, seqType, mode, measFunc, points, offsets);
}
int32_t tkr7300_setupTrackProfilePositionControl(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc,
                                                 int16_t points, const double* offsets, int16_t controlled,
                                                 int32_t* handle) {
    const Entry entry{session, kPositionControl};
    return controlled ? setup<CMarkedProfileSeq>(entry, handle, seqType, mode, measFunc, points, offsets)
                      : setup<CTrackProfileSeq>(entry, handle, seqType, mode, measFunc, points, offsets);
}
int32_t tkr7300_trackProfilePositionControlData_Q(uint32_t session, int16_t direction, int16_t dataType,
                                                  int16_t correction, double* values) {
    return result({session, kPositionControl}, MeasJobType::trackProfile, &CTrackProfileSeq::dataQ, direction, dataType,
                  correction, values);
}
int32_t tkr7300_calculateRWOffsetAndWidthPositionControl_Q(uint32_t session, int16_t dataType, double baseLevel,
                                                           int16_t centre, double low, double high, int16_t correction,
                                                           double* offset, double* flankWidth, double* width) {
    clear(offset, flankWidth, width);
    return result({session, kPositionControl}, MeasJobType::trackProfile, &CTrackProfileSeq::offsetAndWidthQ, dataType,
                  baseLevel, centre, low, high, correction, offset, flankWidth, width);
}
int32_t tkr7300_trackProfileOffsetCorrected_Q(uint32_t session, int32_t, double* offsets) {
    return result(session, MeasJobType::trackProfile, &CMarkedProfileSeq::positionsQ, offsets);
}
int32_t tkr7300_trackProfilePositionControlMarkData_Q(uint32_t session, int16_t direction, int16_t markType,
                                                      double* levels) {
    return result({session, kPositionControl}, MeasJobType::trackProfile, &CMarkedProfileSeq::markDataQ, direction,
                  markType, levels);
}
int32_t tkr7300_trackProfilePositionControlPesData_Q(uint32_t session, int16_t* count, double* offsets,
                                                     double* upperLevels, double* lowerLevels) {
    return result({session, kPositionControl}, MeasJobType::trackProfile, &CMarkedProfileSeq::referenceQ, count,
                  offsets, upperLevels, lowerLevels);
}

int32_t tkr7300_trackProfilePositionControlMarkGateConfig(uint32_t session, double writeDelay, double writeAperture,
                                                          double readDelay, double readAperture) {
    return store({session, kPositionControl}, &Settings::profileMarkGates, rule::profileMarkGates,
                 {writeDelay, writeAperture, readDelay, readAperture});
}
int32_t tkr7300_trackProfilePositionControlMarkGateConfig_Q(uint32_t session, double* writeDelay, double* writeAperture,
                                                            double* readDelay, double* readAperture) {
    return recall({session, kPositionControl}, &Settings::profileMarkGates, writeDelay, writeAperture, readDelay,
                  readAperture);
}

int32_t tkr7300_tripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low) {
    return store(session, in(&Settings::tripleTrack, &TripleTrack::window), rule::window, {mode, size, high, low});
}
int32_t tkr7300_tripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low) {
    return recall(session, in(&Settings::tripleTrack, &TripleTrack::window), mode, size, high, low);
}
int32_t tkr7300_tripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition) {
    return store(session, in(&Settings::tripleTrack, &TripleTrack::position), rule::tripleTrackPosition,
                 {squeezePosition, otrcWritePosition});
}
int32_t tkr7300_tripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition) {
    return recall(session, in(&Settings::tripleTrack, &TripleTrack::position), squeezePosition, otrcWritePosition);
}
int32_t tkr7300_tripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern) {
    return store({session, plainPattern(pattern)}, in(&Settings::tripleTrack, &TripleTrack::adjacentPattern),
                 rule::tripleTrackPattern, pattern);
}
int32_t tkr7300_tripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern) {
    return recall(session, in(&Settings::tripleTrack, &TripleTrack::adjacentPattern), pattern);
}

int32_t tkr7300_measureTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                   int16_t points) {
    return measure<CTripleTrackSeq>({session, kDriveOn}, MeasJobType::tripleTrack, seqType, measFunc, start, stop,
                                    points);
}
int32_t tkr7300_setupTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                 int16_t points, int32_t* handle) {
    return setup<CTripleTrackSeq>(session, handle, MeasJobType::tripleTrack, seqType, measFunc, start, stop, points);
}
int32_t tkr7300_tripleTrack_Q(uint32_t session, int16_t dataType, int16_t centre, double* width, double* flankWidth,
                              double* offset, double* peak, double* squeezed, double* offTrackCapability,
                              double* clearance) {
    clear(width, flankWidth, offset, peak, squeezed, offTrackCapability, clearance);
    return result(session, MeasJobType::tripleTrack, &CTripleTrackSeq::resultsQ, dataType, centre, width, flankWidth,
                  offset, peak, squeezed, offTrackCapability, clearance);
}
int32_t tkr7300_tripleTrackProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                     double* leftSlope, double* leftIntercept, double* rightSlope,
                                     double* rightIntercept) {
    clear(leftSlope, leftIntercept, rightSlope, rightIntercept);
    return result(session, MeasJobType::tripleTrack, &CTripleTrackSeq::profileQ, dataType, profileType, kCorrected,
                  values, leftSlope, leftIntercept, rightSlope, rightIntercept);
}

int32_t tkr7300_measureTripleTrackPositionControl(uint32_t session, int16_t seqType, int16_t measFunc, double start,
                                                  double stop, int16_t points, int16_t controlled) {
    return measure<CTripleTrackSeq>({session, kPositionControl | kDriveOn}, MeasJobType::tripleTrack, seqType, measFunc,
                                    start, stop, points, controlled != 0);
}
int32_t tkr7300_setupTripleTrackPositionControl(uint32_t session, int16_t seqType, int16_t measFunc, double start,
                                                double stop, int16_t points, int16_t controlled, int32_t* handle) {
    return setup<CTripleTrackSeq>({session, kPositionControl}, handle, MeasJobType::tripleTrack, seqType, measFunc,
                                  start, stop, points, controlled != 0);
}
int32_t tkr7300_tripleTrackPositionControlProfile_Q(uint32_t session, int16_t dataType, int16_t profileType,
                                                    int16_t correction, double* values, double* leftSlope,
                                                    double* leftIntercept, double* rightSlope, double* rightIntercept) {
    clear(leftSlope, leftIntercept, rightSlope, rightIntercept);
    return result({session, kPositionControl}, MeasJobType::tripleTrack, &CTripleTrackSeq::profileQ, dataType,
                  profileType, correction, values, leftSlope, leftIntercept, rightSlope, rightIntercept);
}
int32_t tkr7300_tripleTrackPositionControlMarkData_Q(uint32_t session, int16_t markType, int16_t profileType,
                                                     double* levels) {
    return result({session, kPositionControl}, MeasJobType::tripleTrack, &CTripleTrackSeq::markDataQ, markType,
                  profileType, levels);
}

int32_t tkr7300_snrTripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::window), rule::window,
                 {mode, size, high, low});
}
int32_t tkr7300_snrTripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::window), mode, size, high, low);
}
int32_t tkr7300_snrTripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::position), rule::snrTripleTrackPosition,
                 {squeezePosition, otrcWritePosition});
}
int32_t tkr7300_snrTripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::position), squeezePosition,
                  otrcWritePosition);
}
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::adjacentPattern), rule::snrTripleTrackPattern,
                 pattern);
}
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::adjacentPattern), pattern);
}
int32_t tkr7300_snrTripleTrackEraseBandConfig(uint32_t session, double range, double pitch) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::eraseBand), rule::eraseBand, {range, pitch});
}
int32_t tkr7300_snrTripleTrackEraseBandConfig_Q(uint32_t session, double* range, double* pitch) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::eraseBand), range, pitch);
}
int32_t tkr7300_snrTripleTrackSnrThresholdConfig(uint32_t session, double threshold) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::snrThreshold), rule::snrThreshold, threshold);
}
int32_t tkr7300_snrTripleTrackSnrThresholdConfig_Q(uint32_t session, double* threshold) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::snrThreshold), threshold);
}
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig(uint32_t session, double threshold) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::noiseThreshold), rule::noiseThreshold,
                 threshold);
}
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig_Q(uint32_t session, double* threshold) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::noiseThreshold), threshold);
}
int32_t tkr7300_snrTripleTrackNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant,
                                                  double niConstant) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::noiseConstants), rule::noiseConstants,
                 {mode, ngConstant, niConstant});
}
int32_t tkr7300_snrTripleTrackNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                    double* niConstant) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::noiseConstants), mode, ngConstant,
                  niConstant);
}
int32_t tkr7300_snrTripleTrackFilterConfig(uint32_t session, int16_t on, int16_t factor) {
    return store(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::filter), rule::profileFilter, {on, factor});
}
int32_t tkr7300_snrTripleTrackFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor) {
    return recall(session, in(&Settings::snrTripleTrack, &SnrTripleTrack::filter), on, factor);
}
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig(uint32_t session, int16_t on) {
    return store(session, &Settings::snrTripleTrackSectorNormalize, rule::any, on);
}
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig_Q(uint32_t session, int16_t* on) {
    return recall(session, &Settings::snrTripleTrackSectorNormalize, on);
}

int32_t tkr7300_snrTripleTrackNsWindowConfig(uint32_t session, int16_t mode, double size, double high, double low) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::window), rule::window,
                 {mode, size, high, low});
}
int32_t tkr7300_snrTripleTrackNsWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high,
                                               double* low) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::window), mode, size, high, low);
}
int32_t tkr7300_snrTripleTrackNsPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::position), rule::snrTripleTrackNsPosition,
                 {squeezePosition, otrcWritePosition});
}
int32_t tkr7300_snrTripleTrackNsPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::position), squeezePosition,
                  otrcWritePosition);
}
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig(uint32_t session, int16_t pattern) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::adjacentPattern),
                 rule::snrTripleTrackNsPattern, pattern);
}
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::adjacentPattern), pattern);
}
int32_t tkr7300_snrTripleTrackNsEraseBandConfig(uint32_t session, double range, double pitch) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::eraseBand), rule::eraseBand, {range, pitch});
}
int32_t tkr7300_snrTripleTrackNsEraseBandConfig_Q(uint32_t session, double* range, double* pitch) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::eraseBand), range, pitch);
}
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig(uint32_t session, double threshold) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::snrThreshold), rule::snrThreshold,
                 threshold);
}
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig_Q(uint32_t session, double* threshold) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::snrThreshold), threshold);
}
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig(uint32_t session, double threshold) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::noiseThreshold), rule::noiseThreshold,
                 threshold);
}
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig_Q(uint32_t session, double* threshold) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::noiseThreshold), threshold);
}
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant,
                                                    double niConstant) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::noiseConstants), rule::noiseConstants,
                 {mode, ngConstant, niConstant});
}
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                      double* niConstant) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::noiseConstants), mode, ngConstant,
                  niConstant);
}
int32_t tkr7300_snrTripleTrackNsFilterConfig(uint32_t session, int16_t on, int16_t factor) {
    return store(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::filter), rule::profileFilter, {on, factor});
}
int32_t tkr7300_snrTripleTrackNsFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor) {
    return recall(session, in(&Settings::snrTripleTrackNs, &SnrTripleTrack::filter), on, factor);
}
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig(uint32_t session, int16_t base) {
    return store(session, &Settings::snrTripleTrackNsOtrcBase, rule::otrcBase, base);
}
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig_Q(uint32_t session, int16_t* base) {
    return recall(session, &Settings::snrTripleTrackNsOtrcBase, base);
}
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig(uint32_t session, double offset) {
    return store(session, &Settings::snrTripleTrackNsEraseOffset, rule::eraseOffset, offset);
}
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig_Q(uint32_t session, double* offset) {
    return recall(session, &Settings::snrTripleTrackNsEraseOffset, offset);
}

int32_t tkr7300_measureSnrTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                      int16_t points) {
    return measure<CTripleTrackSeq>({session, kDriveOn}, MeasJobType::snrTripleTrack, seqType, measFunc, start, stop,
                                    points);
}
int32_t tkr7300_setupSnrTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                    int16_t points, int32_t* handle) {
    return setup<CTripleTrackSeq>(session, handle, MeasJobType::snrTripleTrack, seqType, measFunc, start, stop, points);
}
int32_t tkr7300_snrTripleTrack_Q(uint32_t session, int16_t dataType, int16_t centre, double* width, double* flankWidth,
                                 double* offset, double* peak, double* squeezed, double* offTrackCapability,
                                 double* clearance) {
    clear(width, flankWidth, offset, peak, squeezed, offTrackCapability, clearance);
    return result(session, MeasJobType::snrTripleTrack, &CTripleTrackSeq::resultsQ, dataType, centre, width, flankWidth,
                  offset, peak, squeezed, offTrackCapability, clearance);
}
int32_t tkr7300_snrTripleTrackProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                        double* leftSlope, double* leftIntercept, double* rightSlope,
                                        double* rightIntercept) {
    clear(leftSlope, leftIntercept, rightSlope, rightIntercept);
    return result(session, MeasJobType::snrTripleTrack, &CTripleTrackSeq::profileQ, dataType, profileType, kCorrected,
                  values, leftSlope, leftIntercept, rightSlope, rightIntercept);
}
int32_t tkr7300_measureSnrTripleTrackNs(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                        int16_t points) {
    return measure<CTripleTrackSeq>({session, kDriveOn}, MeasJobType::snrTripleTrackNs, seqType, measFunc, start, stop,
                                    points);
}
int32_t tkr7300_setupSnrTripleTrackNs(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                      int16_t points, int32_t* handle) {
    return setup<CTripleTrackSeq>(session, handle, MeasJobType::snrTripleTrackNs, seqType, measFunc, start, stop,
                                  points);
}
int32_t tkr7300_snrTripleTrackNs_Q(uint32_t session, int16_t dataType, int16_t centre, double* width,
                                   double* flankWidth, double* offset, double* peak, double* squeezed,
                                   double* offTrackCapability, double* clearance) {
    clear(width, flankWidth, offset, peak, squeezed, offTrackCapability, clearance);
    return result(session, MeasJobType::snrTripleTrackNs, &CTripleTrackSeq::resultsQ, dataType, centre, width,
                  flankWidth, offset, peak, squeezed, offTrackCapability, clearance);
}
int32_t tkr7300_snrTripleTrackNsProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                          double* leftSlope, double* leftIntercept, double* rightSlope,
                                          double* rightIntercept) {
    clear(leftSlope, leftIntercept, rightSlope, rightIntercept);
    return result(session, MeasJobType::snrTripleTrackNs, &CTripleTrackSeq::profileQ, dataType, profileType, kCorrected,
                  values, leftSlope, leftIntercept, rightSlope, rightIntercept);
}
