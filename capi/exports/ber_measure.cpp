#include "tkr7300/ber_measure.h"

#include "capi/call.h"
#include "capi/meas/settings/rules.h"

using namespace capi;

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
