#include "tkr7300/sequence.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_createSeq(uint32_t session, int16_t sectors, uint32_t* sequence) {
    return call(session, &Core::createSequence, sectors, sequence);
}
int32_t tkr7300_addSeqSeg(uint32_t session, uint32_t sequence, uint32_t segment, uint32_t* segmentId) {
    return call(session, &Core::addSegment, sequence, segment, segmentId);
}
int32_t tkr7300_setupSeq(uint32_t session, uint32_t sequence) { return call(session, &Core::setupSequence, sequence); }
int32_t tkr7300_executeSeq(uint32_t session, uint32_t sequence) {
    return call({session, kDriveOn}, &CTkr7300Meas::executeSeq, sequence);
}
int32_t tkr7300_freeSeq(uint32_t session, uint32_t sequence) { return call(session, &Core::freeSequence, sequence); }
int32_t tkr7300_deleteSeq(uint32_t session, uint32_t sequence) {
    return call(session, &Core::deleteSequence, sequence);
}
int32_t tkr7300_printSeqHndl(uint32_t session, int32_t fileDescriptor, uint32_t sequence) {
    return call(session, &Core::printSequence, fileDescriptor, sequence);
}

int32_t tkr7300_seqConfiguration(uint32_t session, uint32_t sequence, int16_t item, double value) {
    return call({session, sequenceItem(item)}, &Core::seqConfig, sequence, item, value, tkr7300_ERROR_INV_PARAMETER);
}
int32_t tkr7300_seqConfiguration_Q(uint32_t session, uint32_t sequence, int16_t item, double* value) {
    return call({session, sequenceItem(item)}, &Core::seqConfigQ, sequence, item, value);
}
int32_t tkr7300_seqSaGateConfig(uint32_t session, uint32_t sequence, int16_t mode, double delay, double aperture) {
    return call(session, &Core::seqSaGateConfig, sequence, mode, delay, aperture);
}
int32_t tkr7300_seqSaGateConfig_Q(uint32_t session, uint32_t sequence, int16_t* mode, double* delay, double* aperture) {
    return call(session, &Core::seqSaGateConfigQ, sequence, mode, delay, aperture);
}

int32_t tkr7300_createSeqSeg(uint32_t session, int16_t loops, uint32_t* segment) {
    return call(session, &Core::createSegment, loops, segment);
}
int32_t tkr7300_addSeqBaseSeg(uint32_t session, uint32_t segment, uint32_t baseSegment, uint32_t* baseSegmentId) {
    return call(session, &Core::addPrimitive, segment, baseSegment, baseSegmentId);
}
int32_t tkr7300_deleteSeqSeg(uint32_t session, uint32_t segment) {
    return call(session, &Core::deleteSegment, segment);
}
int32_t tkr7300_seqSegParameterPoint(uint32_t session, uint32_t segment, int16_t loops) {
    return call(session, &Core::segParamPoin, segment, loops);
}
int32_t tkr7300_seqSegParameterPoint_Q(uint32_t session, uint32_t segment, int16_t* loops) {
    return call(session, &Core::segParamPoinQ, segment, loops);
}

int32_t tkr7300_seqSegParameter(uint32_t session, uint32_t segment, int16_t parameter, double value) {
    return call(session, &Core::segParam, segment, parameter, value);
}
int32_t tkr7300_seqSegParameterSweep(uint32_t session, uint32_t segment, int16_t parameter, double start, double stop) {
    return call(session, &Core::segSweepParam, segment, parameter, start, stop);
}
int32_t tkr7300_seqSegParameterList(uint32_t session, uint32_t segment, int16_t parameter, int16_t count,
                                    const double* values) {
    return call(session, &Core::segListParam, segment, parameter, count, values);
}
int32_t tkr7300_seqSegParameter_Q(uint32_t session, uint32_t segment, int16_t parameter, double* values) {
    return call(session, &Core::segParamQ, segment, parameter, values);
}

int32_t tkr7300_createSeqBaseSegMove(uint32_t session, int16_t module, uint32_t* baseSegment) {
    return call(session, &Core::createPrimitiveMove, module, baseSegment);
}
int32_t tkr7300_createSeqBaseSegMoveReadOffset(uint32_t session, int16_t module, uint32_t* baseSegment) {
    return call(session, &Core::createPrimitiveMoveReadOffset, module, baseSegment);
}
int32_t tkr7300_createSeqBaseSegMoveWriteOffset(uint32_t session, int16_t module, uint32_t* baseSegment) {
    return call(session, &Core::createPrimitiveMoveWriteOffset, module, baseSegment);
}
int32_t tkr7300_createSeqBaseSegErase(uint32_t session, uint16_t sectored, int16_t module, uint32_t* baseSegment) {
    return call(session, &Core::createPrimitiveErase, sectored, module, baseSegment);
}
int32_t tkr7300_createSeqBaseSegWrite(uint32_t session, int16_t pattern, uint16_t sectored, int16_t module,
                                      uint32_t* baseSegment) {
    return call({session, sequenceModule(module) | plainPattern(pattern)}, &Core::createPrimitiveWrite, pattern,
                sectored, module, baseSegment);
}
int32_t tkr7300_createSeqBaseSegRead(uint32_t session, int16_t pattern, uint16_t sectored, int16_t module,
                                     int16_t option, uint32_t* baseSegment) {
    return call({session, sequenceModule(module) | plainPattern(pattern)}, &Core::createPrimitiveRead, pattern,
                sectored, module, option, baseSegment);
}
int32_t tkr7300_createSeqBaseSegWriteRead(uint32_t session, uint16_t sectored, int16_t writePattern,
                                          int16_t writeModule, double writeAperture, int16_t readPattern,
                                          int16_t readModule, int16_t readOption, double readAperture,
                                          uint32_t* baseSegment) {
    return call(
        {session, sequenceModule(writeModule) | sequenceModule(readModule) | plainPatterns(writePattern, readPattern)},
        &Core::createPrimitiveWriteRead, sectored, writePattern, writeModule, writeAperture, readPattern, readModule,
        readOption, readAperture, baseSegment);
}
int32_t tkr7300_deleteSeqBaseSeg(uint32_t session, uint32_t baseSegment) {
    return call(session, &Core::deletePrimitive, baseSegment);
}

int32_t tkr7300_seqBaseSegGateConfig(uint32_t session, uint32_t baseSegment, int16_t mode, double delay,
                                     double aperture) {
    return call(session, &Core::prmGateConfig, baseSegment, mode, delay, aperture);
}
int32_t tkr7300_seqBaseSegGateConfig_Q(uint32_t session, uint32_t baseSegment, int16_t* mode, double* delay,
                                       double* aperture) {
    return call(session, &Core::prmGateConfigQ, baseSegment, mode, delay, aperture);
}
int32_t tkr7300_seqBaseSegWriteReadGateConfig(uint32_t session, uint32_t baseSegment, int16_t writeMode,
                                              double writeDelay, double writeAperture, int16_t readMode,
                                              double readDelay, double readAperture) {
    return call(session, &Core::prmWriteReadGateConfig, baseSegment, writeMode, writeDelay, writeAperture, readMode,
                readDelay, readAperture);
}
int32_t tkr7300_seqBaseSegWriteReadGateConfig_Q(uint32_t session, uint32_t baseSegment, int16_t* writeMode,
                                                double* writeDelay, double* writeAperture, int16_t* readMode,
                                                double* readDelay, double* readAperture) {
    return call(session, &Core::prmWriteReadGateConfigQ, baseSegment, writeMode, writeDelay, writeAperture, readMode,
                readDelay, readAperture);
}
int32_t tkr7300_seqBaseSegProperty(uint32_t session, uint32_t baseSegment, int16_t property, double value) {
    return call(session, &Core::prmProperty, baseSegment, property, value);
}
int32_t tkr7300_seqBaseSegProperty_Q(uint32_t session, uint32_t baseSegment, int16_t property, double* value) {
    return call(session, &Core::prmPropertyQ, baseSegment, property, value);
}

int32_t tkr7300_seqBaseSegParameter(uint32_t session, uint32_t baseSegment, int16_t parameter, double value,
                                    uint16_t absolute) {
    return call(session, &Core::prmParam, baseSegment, parameter, value, absolute);
}
int32_t tkr7300_seqBaseSegParameterPoint_Q(uint32_t session, uint32_t baseSegment, int16_t sectors, int16_t* points) {
    return call(session, &Core::prmParamPoinQ, baseSegment, sectors, points);
}
int32_t tkr7300_seqBaseSegParameter_Q(uint32_t session, uint32_t baseSegment, int16_t parameter, int16_t sectors,
                                      double* values) {
    return call(session, &Core::prmParamQ, baseSegment, parameter, sectors, values);
}

int32_t tkr7300_testParameterPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* points) {
    return call(session, &Core::testParamPoinQ, sequence, segmentId, points);
}
int32_t tkr7300_testParameter_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t parameter,
                                double* values) {
    return call(session, &Core::testParamQ, sequence, segmentId, parameter, values);
}

int32_t tkr7300_resultPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                              int16_t* loops, int16_t* points, int16_t* valuesPerPoint) {
    return call(session, &Core::prmResultPoinQ, sequence, segmentId, baseSegmentId, loops, points, valuesPerPoint);
}
int32_t tkr7300_result_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                         double* results) {
    return report(session, &Core::prmResultQ, sequence, segmentId, baseSegmentId, results);
}
int32_t tkr7300_measStatus_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                             int32_t* statuses) {
    return report(session, &Core::prmMeasStatQ, sequence, segmentId, baseSegmentId, statuses);
}

int32_t tkr7300_wavePoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                            int32_t* points, int16_t* valuesPerPoint) {
    return call(session, &Core::wavePoinQ, sequence, segmentId, baseSegmentId, points, valuesPerPoint);
}
int32_t tkr7300_wave_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                       double* values) {
    return report(session, &Core::waveQ, sequence, segmentId, baseSegmentId, values);
}

int32_t tkr7300_seqSubsegConfig(uint32_t session, uint32_t sequence, int16_t count, const double* values) {
    return call({session, kPositionControl}, &Core::seqSubsegConfig, sequence, count, arrayOf(count, values));
}
int32_t tkr7300_seqSubsegConfig_Q(uint32_t session, uint32_t sequence, int16_t* count, double* values) {
    return call({session, kPositionControl}, &Core::seqSubsegConfigQ, sequence, count, values);
}
int32_t tkr7300_subsegResult_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                               int16_t subsegment, double* results) {
    return call({session, kPositionControl}, &Core::prmSubsegResultQ, sequence, segmentId, baseSegmentId, subsegment,
                results);
}
