/* Error rates: the settings of their measurements, and the read channel in sequences of your own.

   These functions answer tkr7300_ERROR_NOT_INIT without the read channel, unless their description says otherwise.
   Patterns are those of ber.h, from 31 on; positions are track offsets. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Each measurement reads at least so many bytes (1 or more), and a wrong byte counts as so many wrong bits (1 to
   18). Both are 1 at first. */
int32_t tkr7300_BER_berMeasByteCount(uint32_t session, double bytes);
int32_t tkr7300_BER_berMeasByteCount_Q(uint32_t session, double* bytes);
int32_t tkr7300_BER_errorBitPerByte(uint32_t session, double bits);
int32_t tkr7300_BER_errorBitPerByte_Q(uint32_t session, double* bits);

/* The error rate at which the off-track capability is taken, 0 to 1; at first 0.001. */
int32_t tkr7300_BER_otcThreshold(uint32_t session, double threshold);
int32_t tkr7300_BER_otcThreshold_Q(uint32_t session, double* threshold);

/* The error threshold (0 to 1, at first 0) and its mode (0 or 1, at first 1), where the board has one. */
int32_t tkr7300_BER_errorThreshold(uint32_t session, double threshold);
int32_t tkr7300_BER_errorThreshold_Q(uint32_t session, double* threshold);
int32_t tkr7300_BER_errorThresholdMode(uint32_t session, int16_t mode);
int32_t tkr7300_BER_errorThresholdMode_Q(uint32_t session, int16_t* mode);

/* Neighbours that are written before (back) and after (fore) the measured track. Type 0, as at first, is none, 1 a
   track at +position, 2 one at -position, 3 both. */
int32_t tkr7300_BER_adjacentTrackPattern(uint32_t session, int16_t backType, int16_t backPattern, double backPosition,
                                         int16_t foreType, int16_t forePattern, double forePosition);
int32_t tkr7300_BER_adjacentTrackPattern_Q(uint32_t session, int16_t* backType, int16_t* backPattern,
                                           double* backPosition, int16_t* foreType, int16_t* forePattern,
                                           double* forePosition);

/* The 747 curve: the old data beside the track, the pattern of the neighbour that closes in, and the profile at each
   step (1 to 201 points, a range above 0, 1 to 100 averages). */
int32_t tkr7300_BER_747Config(uint32_t session, int16_t oldPattern, double oldPosition, int16_t adjacentPattern,
                              int32_t profilePoints, double profileRange, int16_t profileAverages);
int32_t tkr7300_BER_747Config_Q(uint32_t session, int16_t* oldPattern, double* oldPosition, int16_t* adjacentPattern,
                                int32_t* profilePoints, double* profileRange, int16_t* profileAverages);

/* The optimisation of the channel, where the board has it: which of the categories 0 to 4 take part (at first all),
   and whether it erases and writes (0), writes (1) or only reads (2). */
int32_t tkr7300_BER_optimizeState(uint32_t session, int16_t category, int16_t on);
int32_t tkr7300_BER_optimizeState_Q(uint32_t session, int16_t category, int16_t* on);
int32_t tkr7300_BER_optimizeSequenceConfig(uint32_t session, int16_t seqType);
int32_t tkr7300_BER_optimizeSequenceConfig_Q(uint32_t session, int16_t* seqType);

/* With track offset compensation, the revolutions between two corrections: 1 to 10000, at first 100. Needs no
   module. */
int32_t tkr7300_BER_trackOffsetCompInterval(uint32_t session, int32_t revolutions);
int32_t tkr7300_BER_trackOffsetCompInterval_Q(uint32_t session, int32_t* revolutions);

/* Whether sequences of your own may use the read channel; at first they may. Needs no module and leaves a job alone. */
int32_t tkr7300_BER_udsState(uint32_t session, int16_t on);
int32_t tkr7300_BER_udsState_Q(uint32_t session, int16_t* on);

/* Fields of 1 to 16 channel IC registers as a parameter of a segment: one setting, a sweep, or a list in which each
   of the points has count entries in every array. A Point query gives the length of the arrays that the query after
   it fills, registers times points. */
int32_t tkr7300_BER_seqSegRegister(uint32_t session, uint32_t segment, int16_t count, const int32_t* addresses,
                                   const int32_t* msbs, const int32_t* lsbs, const int32_t* values);
int32_t tkr7300_BER_seqSegRegisterSweep(uint32_t session, uint32_t segment, int16_t count, const int32_t* addresses,
                                        const int32_t* msbs, const int32_t* lsbs, const int32_t* startValues,
                                        const int32_t* stopValues);
int32_t tkr7300_BER_seqSegRegisterList(uint32_t session, uint32_t segment, int16_t points, int16_t count,
                                       const int32_t* addresses, const int32_t* msbs, const int32_t* lsbs,
                                       const int32_t* values);
int32_t tkr7300_BER_seqSegRegisterPoint_Q(uint32_t session, uint32_t segment, int16_t* elements);
int32_t tkr7300_BER_seqSegRegister_Q(uint32_t session, uint32_t segment, int16_t* count, int32_t* addresses,
                                     int32_t* msbs, int32_t* lsbs, int32_t* values);

/* The same for a base segment, and as they come out at each point of a segment in its sequence. */
int32_t tkr7300_BER_seqBaseSegRegister(uint32_t session, uint32_t baseSegment, int16_t count, const int32_t* addresses,
                                       const int32_t* msbs, const int32_t* lsbs, const int32_t* values,
                                       uint16_t absolute);
int32_t tkr7300_BER_seqBaseSegRegisterPoint_Q(uint32_t session, uint32_t baseSegment, int16_t* elements);
int32_t tkr7300_BER_seqBaseSegRegister_Q(uint32_t session, uint32_t baseSegment, int16_t* count, int32_t* addresses,
                                         int32_t* msbs, int32_t* lsbs, int32_t* values);
int32_t tkr7300_BER_testRegisterPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* elements);
int32_t tkr7300_BER_testRegister_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, int16_t* count,
                                   int32_t* addresses, int32_t* msbs, int32_t* lsbs, int32_t* values);

/* What the last error count of a sequence found: each wrong byte of the track or of a sector, all data of a sector,
   and how often errors of each length occurred. A Point query gives the length of the arrays. A status of the
   measurement is returned after they have been filled. These do not ask for the module. */
int32_t tkr7300_BER_errorPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                 int32_t* errors);
int32_t tkr7300_BER_error_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                            int32_t* sectors, int32_t* positions, int32_t* readBytes, int32_t* writtenBytes);
int32_t tkr7300_BER_sectorErrorPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                       int32_t sector, int32_t* errors);
int32_t tkr7300_BER_sectorError_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                  int32_t sector, int32_t* positions, int32_t* readBytes, int32_t* writtenBytes);
int32_t tkr7300_BER_sectorDataPoint_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                      int32_t sector, int32_t* bytes);
int32_t tkr7300_BER_sectorData_Q(uint32_t session, uint32_t sequence, uint32_t segmentId, uint32_t baseSegmentId,
                                 int32_t sector, int32_t* readData, int32_t* patternData);
int32_t tkr7300_BER_errorHistogram_Q(uint32_t session, uint32_t sequence, int32_t* histogram);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
