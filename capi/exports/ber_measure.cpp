#include "tkr7300/ber_measure.h"

#include "capi/call.h"
#include "capi/meas/ber/curve_747.h"
#include "capi/meas/ber/error_rate.h"
#include "capi/meas/ber/optimisation.h"
#include "capi/meas/ber/register_sweep.h"
#include "capi/meas/ber/squeeze.h"
#include "capi/meas/ber/track_profile.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

constexpr std::int16_t kOnePoint = 1;

int32_t tkr7300_BER_berMeasByteCount(uint32_t session, double bytes) {
    return store({session, kReadChannel}, &Settings::berByteCount, rule::berByteCount, bytes);
}
int32_t tkr7300_BER_berMeasByteCount_Q(uint32_t session, double* bytes) {
    return recall({session, kReadChannel}, &Settings::berByteCount, bytes);
}
int32_t tkr7300_BER_errorBitPerByte(uint32_t session, double bits) {
    return store({session, kReadChannel}, &Settings::berErrorBitPerByte, rule::berErrorBitPerByte, bits);
}
int32_t tkr7300_BER_errorBitPerByte_Q(uint32_t session, double* bits) {
    return recall({session, kReadChannel}, &Settings::berErrorBitPerByte, bits);
}

int32_t tkr7300_BER_otcThreshold(uint32_t session, double threshold) {
    return store({session, kReadChannel}, &Settings::berOtcThreshold, rule::berOtcThreshold, threshold);
}
int32_t tkr7300_BER_otcThreshold_Q(uint32_t session, double* threshold) {
    return recall({session, kReadChannel}, &Settings::berOtcThreshold, threshold);
}

int32_t tkr7300_BER_errorThreshold(uint32_t session, double threshold) {
    return store({session, kReadChannel | kErrorThreshold}, &Settings::berErrorThreshold, rule::berErrorThreshold,
                 threshold);
}
int32_t tkr7300_BER_errorThreshold_Q(uint32_t session, double* threshold) {
    return recall({session, kReadChannel | kErrorThreshold}, &Settings::berErrorThreshold, threshold);
}
int32_t tkr7300_BER_errorThresholdMode(uint32_t session, int16_t mode) {
    return store({session, kReadChannel | kErrorThreshold}, &Settings::berErrorThresholdMode, rule::zeroOrOne, mode);
}
int32_t tkr7300_BER_errorThresholdMode_Q(uint32_t session, int16_t* mode) {
    return recall({session, kReadChannel | kErrorThreshold}, &Settings::berErrorThresholdMode, mode);
}

int32_t tkr7300_BER_adjacentTrackPattern(uint32_t session, int16_t backType, int16_t backPattern, double backPosition,
                                         int16_t foreType, int16_t forePattern, double forePosition) {
    return store({session, kReadChannel}, &Settings::berAdjacentTracks, rule::berAdjacentTracks,
                 {backType, backPattern, backPosition, foreType, forePattern, forePosition});
}
int32_t tkr7300_BER_adjacentTrackPattern_Q(uint32_t session, int16_t* backType, int16_t* backPattern,
                                           double* backPosition, int16_t* foreType, int16_t* forePattern,
                                           double* forePosition) {
    return recall({session, kReadChannel}, &Settings::berAdjacentTracks, backType, backPattern, backPosition, foreType,
                  forePattern, forePosition);
}

int32_t tkr7300_BER_747Config(uint32_t session, int16_t oldPattern, double oldPosition, int16_t adjacentPattern,
                              int32_t profilePoints, double profileRange, int16_t profileAverages) {
    return store({session, kReadChannel}, &Settings::ber747, rule::ber747,
                 {oldPattern, oldPosition, adjacentPattern, profilePoints, profileRange, profileAverages});
}
int32_t tkr7300_BER_747Config_Q(uint32_t session, int16_t* oldPattern, double* oldPosition, int16_t* adjacentPattern,
                                int32_t* profilePoints, double* profileRange, int16_t* profileAverages) {
    return recall({session, kReadChannel}, &Settings::ber747, oldPattern, oldPosition, adjacentPattern, profilePoints,
                  profileRange, profileAverages);
}

int32_t tkr7300_BER_optimizeState(uint32_t session, int16_t category, int16_t on) {
    return call({session, kReadChannel | kOptimization},
                [&](Settings& settings) { settings.berOptimizeState(category) = on; });
}
int32_t tkr7300_BER_optimizeState_Q(uint32_t session, int16_t category, int16_t* on) {
    return ask({session, kReadChannel | kOptimization}, on,
               [&](Settings& settings) { return settings.berOptimizeState(category); });
}
int32_t tkr7300_BER_optimizeSequenceConfig(uint32_t session, int16_t seqType) {
    return store({session, kReadChannel | kOptimization}, &Settings::berOptimizeSequence, rule::sequenceType, seqType);
}
int32_t tkr7300_BER_optimizeSequenceConfig_Q(uint32_t session, int16_t* seqType) {
    return recall({session, kReadChannel | kOptimization}, &Settings::berOptimizeSequence, seqType);
}

int32_t tkr7300_BER_trackOffsetCompInterval(uint32_t session, int32_t revolutions) {
    return store(session, &Settings::berCompensationInterval, rule::berCompensationInterval, revolutions);
}
int32_t tkr7300_BER_trackOffsetCompInterval_Q(uint32_t session, int32_t* revolutions) {
    return recall(session, &Settings::berCompensationInterval, revolutions);
}

int32_t tkr7300_BER_write(uint32_t session, double offset) {
    return runOnce<BerWriteJob>({session, kReadChannel | kDriveOn}, offset);
}
int32_t tkr7300_BER_writeMultiple(uint32_t session, double offset, int16_t counts) {
    return runOnce<BerWriteJob>({session, kReadChannel | kDriveOn}, offset, counts);
}
int32_t tkr7300_BER_setupWriteMultiple(uint32_t session, double offset, int16_t counts, int32_t* handle) {
    return setup<BerWriteJob>({session, kReadChannel}, handle, offset, counts);
}

int32_t tkr7300_BER_optimize(uint32_t session) {
    return runOnce<CBerOptimizeJob>({session, kReadChannel | kDriveOn | kOptimization});
}
int32_t tkr7300_BER_autoRangeChannelQuality(uint32_t session) {
    return runOnce<CBerAutoRangeJob>({session, kReadChannel | kDriveOn | kOptimization});
}

int32_t tkr7300_BER_measureBer(uint32_t session, int16_t seqType, int16_t averages) {
    return measure<CBerSeq>({session, kReadChannel | kDriveOn}, option::kBer, seqType, averages);
}
int32_t tkr7300_BER_setupBer(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle) {
    return setup<CBerSeq>({session, kReadChannel}, handle, option::kBer, seqType, averages);
}
int32_t tkr7300_BER_ber_Q(uint32_t session, double* ber, int32_t* errorBytes, int32_t* sectorsRead,
                          int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::berQ, ber, errorBytes, sectorsRead,
                  sectorsNotCounted);
}
int32_t tkr7300_BER_berEx_Q(uint32_t session, double* ber, int32_t* errorBytes, int32_t* furtherErrors,
                            int32_t* sectorsRead, int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::berExQ, ber, errorBytes, furtherErrors,
                  sectorsRead, sectorsNotCounted);
}

int32_t tkr7300_BER_berDataSize_Q(uint32_t session, int32_t* points) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::berDataSizeQ, points);
}
int32_t tkr7300_BER_berData_Q(uint32_t session, int32_t* errorBytes, int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::berDataQ, errorBytes, sectorsNotCounted);
}
int32_t tkr7300_BER_berDataEx_Q(uint32_t session, int32_t* errorBytes, int32_t* furtherErrors,
                                int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::berDataExQ, errorBytes, furtherErrors,
                  sectorsNotCounted);
}
int32_t tkr7300_BER_sectorErrorCountSize_Q(uint32_t session, int32_t* sectors) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::sectorErrorCountSizeQ, sectors);
}
int32_t tkr7300_BER_sectorErrorCount_Q(uint32_t session, int32_t* errorBytes, int32_t* notCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::sectorErrorCountQ, errorBytes, notCounted);
}
int32_t tkr7300_BER_sectorErrorCountEx_Q(uint32_t session, int32_t* errorBytes, int32_t* furtherErrors,
                                         int32_t* notCounted) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::sectorErrorCountExQ, errorBytes, furtherErrors,
                  notCounted);
}

int32_t tkr7300_BER_errorLengthHistogram_Q(uint32_t session, int32_t* histogram) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::errorLengthHistogramQ, histogram);
}
int32_t tkr7300_BER_errorRawDataSize_Q(uint32_t session, int32_t* errors) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::errorRawDataSizeQ, errors);
}
int32_t tkr7300_BER_errorRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, int32_t* readBytes,
                                   int32_t* writtenBytes) {
    return result({session, kReadChannel}, MeasJobType::ber, &CBerSeq::errorRawDataQ, sectors, positions, readBytes,
                  writtenBytes);
}

int32_t tkr7300_BER_measureChannelQuality(uint32_t session, int16_t seqType) {
    return measure<CBerSeq>({session, kReadChannel | kDriveOn}, option::kChannelQuality, seqType, kOnePoint);
}
int32_t tkr7300_BER_setupChannelQuality(uint32_t session, int16_t seqType, int32_t* handle) {
    return setup<CBerSeq>({session, kReadChannel}, handle, option::kChannelQuality, seqType, kOnePoint);
}
int32_t tkr7300_BER_channelQuality_Q(uint32_t session, double* quality, int32_t* errorBytes, int32_t* sectorsRead,
                                     int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::channelQuality, &CBerSeq::channelQualityQ, quality, errorBytes,
                  sectorsRead, sectorsNotCounted);
}
int32_t tkr7300_BER_channelQualityRawDataSize_Q(uint32_t session, int32_t* sectors) {
    return result({session, kReadChannel}, MeasJobType::channelQuality, &CBerSeq::channelQualityRawDataSizeQ, sectors);
}
int32_t tkr7300_BER_channelQualityRawData_Q(uint32_t session, double* qualities, int32_t* errorBytes) {
    return result({session, kReadChannel}, MeasJobType::channelQuality, &CBerSeq::channelQualityRawDataQ, qualities,
                  errorBytes);
}

int32_t tkr7300_BER_measureTrackProfile(uint32_t session, int16_t seqType, int16_t measFunc, int16_t points,
                                        double range, int16_t averages) {
    return measure<CBerTrackProfileSeq>({session, kReadChannel | kDriveOn}, seqType, measFunc, points, range, averages);
}
int32_t tkr7300_BER_setupTrackProfile(uint32_t session, int16_t seqType, int16_t measFunc, int16_t points, double range,
                                      int16_t averages, int32_t* handle) {
    return setup<CBerTrackProfileSeq>({session, kReadChannel}, handle, seqType, measFunc, points, range, averages);
}
int32_t tkr7300_BER_trackProfileData_Q(uint32_t session, int16_t dataType, double* offsets, double* rates) {
    return result({session, kReadChannel}, MeasJobType::berTrackProfile, &CBerTrackProfileSeq::trackProfileDataQ,
                  dataType, offsets, rates);
}
int32_t tkr7300_BER_trackProfileDataEx_Q(uint32_t session, int16_t dataType, double* offsets, double* rates,
                                         int32_t* errorBytes, int32_t* sectorsRead, int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::berTrackProfile, &CBerTrackProfileSeq::trackProfileDataExQ,
                  dataType, offsets, rates, errorBytes, sectorsRead, sectorsNotCounted);
}
int32_t tkr7300_BER_calculateOtc_Q(uint32_t session, double* otc, double* plusSide, double* minusSide) {
    return result({session, kReadChannel}, MeasJobType::berTrackProfile, &CBerTrackProfileSeq::calculateOtcQ, otc,
                  plusSide, minusSide);
}

int32_t tkr7300_BER_measure747(uint32_t session, int32_t points, const double* offsets) {
    return measure<CBer747Seq>({session, kReadChannel | kDriveOn}, points, offsets);
}
int32_t tkr7300_BER_setup747(uint32_t session, int32_t points, const double* offsets, int32_t* handle) {
    return setup<CBer747Seq>({session, kReadChannel}, handle, points, offsets);
}
int32_t tkr7300_BER_747DataSize_Q(uint32_t session, int32_t* points) {
    clear(points);
    return result({session, kReadChannel}, MeasJobType::ber747, &CBer747Seq::dataSizeQ, points);
}
int32_t tkr7300_BER_747Data_Q(uint32_t session, double* capabilities) {
    return result({session, kReadChannel}, MeasJobType::ber747, &CBer747Seq::data747Q, capabilities);
}

int32_t tkr7300_BER_measureChannelIcRegisterSweep(uint32_t session, int16_t seqType, int32_t address, int32_t msb,
                                                  int32_t lsb, int16_t points, const int32_t* values) {
    return measure<CBerRegisterSweepSeq>({session, kReadChannel | kDriveOn}, seqType, address, msb, lsb, points,
                                         values);
}
int32_t tkr7300_BER_setupChannelIcRegisterSweep(uint32_t session, int16_t seqType, int32_t address, int32_t msb,
                                                int32_t lsb, int16_t points, const int32_t* values, int32_t* handle) {
    return setup<CBerRegisterSweepSeq>({session, kReadChannel}, handle, seqType, address, msb, lsb, points, values);
}
int32_t tkr7300_BER_channelIcRegisterSweepData_Q(uint32_t session, double* qualities, int32_t* errorBytes,
                                                 int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::registerSweep, &RegisterSweep::registerSweepDataQ, qualities,
                  errorBytes, sectorsNotCounted);
}

int32_t tkr7300_BER_measureChannelIcMultipleRegisterSweep(uint32_t session, int16_t seqType, int16_t fields,
                                                          const int32_t* addresses, const int32_t* msbs,
                                                          const int32_t* lsbs, int16_t points, const int32_t* values) {
    return measure<CBerMultipleRegisterSweepSeq>({session, kReadChannel | kDriveOn}, seqType, fields, addresses, msbs,
                                                 lsbs, points, values);
}
int32_t tkr7300_BER_setupChannelIcMultipleRegisterSweep(uint32_t session, int16_t seqType, int16_t fields,
                                                        const int32_t* addresses, const int32_t* msbs,
                                                        const int32_t* lsbs, int16_t points, const int32_t* values,
                                                        int32_t* handle) {
    return setup<CBerMultipleRegisterSweepSeq>({session, kReadChannel}, handle, seqType, fields, addresses, msbs, lsbs,
                                               points, values);
}
int32_t tkr7300_BER_channelIcMultipleRegisterSweepData_Q(uint32_t session, double* qualities, int32_t* errorBytes,
                                                         int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::multipleRegisterSweep, &RegisterSweep::registerSweepDataQ,
                  qualities, errorBytes, sectorsNotCounted);
}

int32_t tkr7300_BER_measureAdjacentTrackSqueeze(uint32_t session, int16_t backType, int16_t backPattern,
                                                double backPosition, int16_t foreType, int16_t forePattern,
                                                int16_t points, const double* offsets, int16_t averages) {
    return measure<CBerAdjacentTrackSqueezeSeq>({session, kReadChannel | kDriveOn}, backType, backPattern, backPosition,
                                                foreType, forePattern, points, offsets, averages);
}
int32_t tkr7300_BER_setupAdjacentTrackSqueeze(uint32_t session, int16_t backType, int16_t backPattern,
                                              double backPosition, int16_t foreType, int16_t forePattern,
                                              int16_t points, const double* offsets, int16_t averages,
                                              int32_t* handle) {
    return setup<CBerAdjacentTrackSqueezeSeq>({session, kReadChannel}, handle, backType, backPattern, backPosition,
                                              foreType, forePattern, points, offsets, averages);
}
int32_t tkr7300_BER_adjacentTrackSqueezeData_Q(uint32_t session, double* rates) {
    return result({session, kReadChannel}, MeasJobType::adjacentTrackSqueeze,
                  &CBerAdjacentTrackSqueezeSeq::squeezeDataQ, rates);
}
int32_t tkr7300_BER_adjacentTrackSqueezeDataEx_Q(uint32_t session, double* rates, int32_t* errorBytes,
                                                 int32_t* sectorsRead, int32_t* sectorsNotCounted) {
    return result({session, kReadChannel}, MeasJobType::adjacentTrackSqueeze,
                  &CBerAdjacentTrackSqueezeSeq::squeezeDataExQ, rates, errorBytes, sectorsRead, sectorsNotCounted);
}

int32_t tkr7300_BER_udsState(uint32_t session, int16_t on) {
    return call({session, kNoLock}, &CTkr7300App::udsState, on);
}
int32_t tkr7300_BER_udsState_Q(uint32_t session, int16_t* on) {
    return ask({session, kNoLock}, on, &CTkr7300App::udsStateQ);
}

int32_t tkr7300_BER_seqSegRegister(uint32_t session, uint32_t segment, int16_t count, const int32_t* addresses,
                                   const int32_t* msbs, const int32_t* lsbs, const int32_t* values) {
    return call({session, kReadChannel}, &Core::segRegParam, segment, count, addresses, msbs, lsbs, values);
}
int32_t tkr7300_BER_seqSegRegisterSweep(uint32_t session, uint32_t segment, int16_t count, const int32_t* addresses,
                                        const int32_t* msbs, const int32_t* lsbs, const int32_t* startValues,
                                        const int32_t* stopValues) {
    return call({session, kReadChannel}, &Core::segSweepRegParam, segment, count, addresses, msbs, lsbs, startValues,
                stopValues);
}
int32_t tkr7300_BER_seqSegRegisterList(uint32_t session, uint32_t segment, int16_t points, int16_t count,
                                       const int32_t* addresses, const int32_t* msbs, const int32_t* lsbs,
                                       const int32_t* values) {
    return call({session, kReadChannel}, &Core::segListRegParam, segment, points, count, addresses, msbs, lsbs, values);
}
int32_t tkr7300_BER_seqSegRegisterPoint_Q(uint32_t session, uint32_t segment, int16_t* elements) {
    return call({session, kReadChannel}, &Core::segRegParamPoinQ, segment, elements);
}
int32_t tkr7300_BER_seqSegRegister_Q(uint32_t session, uint32_t segment, int16_t* count, int32_t* addresses,
                                     int32_t* msbs, int32_t* lsbs, int32_t* values) {
    return call({session, kReadChannel}, &Core::segRegParamQ, segment, count, addresses, msbs, lsbs, values);
}

int32_t tkr7300_BER_seqBaseSegRegister(uint32_t session, uint32_t baseSegment, int16_t count, const int32_t* addresses,
                                       const int32_t* msbs, const int32_t* lsbs, const int32_t* values,
                                       uint16_t absolute) {
    return call({session, kReadChannel}, &Core::prmRegParam, baseSegment, count, addresses, msbs, lsbs, values,
                absolute);
}
int32_t tkr7300_BER_seqBaseSegRegisterPoint_Q(uint32_t session, uint32_t baseSegment, int16_t* elements) {
    return call({session, kReadChannel}, &Core::prmRegParamPoinQ, baseSegment, elements);
}
int32_t tkr7300_BER_seqBaseSegRegister_Q(uint32_t session, uint32_t baseSegment, int16_t* count, int32_t* addresses,
                                         int32_t* msbs, int32_t* lsbs, int32_t* values) {
    return call({session, kReadChannel}, &Core::prmRegParamQ, baseSegment, count, addresses, msbs, lsbs, values);
}
int32_t tkr7300_BER_testRegisterPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* elements) {
    return call({session, kReadChannel}, &Core::testRegParamPoinQ, sequence, segmentId, elements);
}
int32_t tkr7300_BER_testRegister_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* count,
                                   int32_t* addresses, int32_t* msbs, int32_t* lsbs, int32_t* values) {
    return call({session, kReadChannel}, &Core::testRegParamQ, sequence, segmentId, count, addresses, msbs, lsbs,
                values);
}

int32_t tkr7300_BER_errorPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                 int32_t* errors) {
    return call(session, &Core::rawErrPoinQ, sequence, segmentId, baseSegmentId, errors);
}
int32_t tkr7300_BER_error_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                            int32_t* sectors, int32_t* positions, int32_t* readBytes, int32_t* writtenBytes) {
    return report(session, &Core::rawErrQ, sequence, segmentId, baseSegmentId, sectors, positions, readBytes,
                  writtenBytes);
}
int32_t tkr7300_BER_sectorErrorPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                       int32_t sector, int32_t* errors) {
    return call(session, &Core::rawErrSectPoinQ, sequence, segmentId, baseSegmentId, sector, errors);
}
int32_t tkr7300_BER_sectorError_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                  int32_t sector, int32_t* positions, int32_t* readBytes, int32_t* writtenBytes) {
    return report(session, &Core::rawErrSectQ, sequence, segmentId, baseSegmentId, sector, positions, readBytes,
                  writtenBytes);
}
int32_t tkr7300_BER_sectorDataPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                      int32_t sector, int32_t* bytes) {
    return call(session, &Core::rawBertSectUserDataPoinQ, sequence, segmentId, baseSegmentId, sector, bytes);
}
int32_t tkr7300_BER_sectorData_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                 int32_t sector, int32_t* readData, int32_t* patternData) {
    return report(session, &Core::rawBertSectUserDataQ, sequence, segmentId, baseSegmentId, sector, readData,
                  patternData);
}
int32_t tkr7300_BER_errorHistogram_Q(uint32_t session, uint32_t sequence, int32_t* histogram) {
    return reportError(session, &Core::errLengHistQ, sequence, histogram);
}
