/* Error rates: their measurements with their settings, and the read channel in sequences of your own.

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

/* Write the selected pattern at a track offset, once or 1 to 1024 times. Like the optimisation, they return when they
   have ended, whatever the execution mode, and leave no results to read. */
int32_t tkr7300_BER_write(uint32_t session, double offset);
int32_t tkr7300_BER_writeMultiple(uint32_t session, double offset, int16_t counts);
int32_t tkr7300_BER_setupWriteMultiple(uint32_t session, double offset, int16_t counts, int32_t* handle);

/* Where the board has it: tune the channel's registers to the head (tkr7300_ERROR_INV_SETUP when the categories 3 or 4
   are to be tuned without writing), or find only the range of the channel quality. Both overwrite the track. */
int32_t tkr7300_BER_optimize(uint32_t session);
int32_t tkr7300_BER_autoRangeChannelQuality(uint32_t session);

/* The error rate at 1 to 64 points, which share the byte count. Sequence type 0 erases the band first, 0 and 1 write
   the track and its neighbours for each point, 2 only reads. The rate is error bytes * bits for each wrong byte / the
   bits of the sectors that were counted, or 1 without any. Counts stop at 2147483647. Further errors are the bursts.
   With the compensation pattern of position.h switched on, the head is put back on the track before each write and
   read; type 0 then takes a new reference of the pattern.

   The band does not reach the neighbours that a 747 curve or a squeeze has left, perhaps for the head before. Beside
   them the rate is 3e-6 in place of 1e-6, and the off-track capability half as wide: call tkr7300_eraseBand over them
   first. */
int32_t tkr7300_BER_measureBer(uint32_t session, int16_t seqType, int16_t averages);
int32_t tkr7300_BER_setupBer(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle);
int32_t tkr7300_BER_ber_Q(uint32_t session, double* ber, int32_t* errorBytes, int32_t* sectorsRead,
                          int32_t* sectorsNotCounted);
int32_t tkr7300_BER_berEx_Q(uint32_t session, double* ber, int32_t* errorBytes, int32_t* furtherErrors,
                            int32_t* sectorsRead, int32_t* sectorsNotCounted);

/* Its counts for each point and, with data logging on, for each sector. A Size query gives the length of the arrays. */
int32_t tkr7300_BER_berDataSize_Q(uint32_t session, int32_t* points);
int32_t tkr7300_BER_berData_Q(uint32_t session, int32_t* errorBytes, int32_t* sectorsNotCounted);
int32_t tkr7300_BER_berDataEx_Q(uint32_t session, int32_t* errorBytes, int32_t* furtherErrors,
                                int32_t* sectorsNotCounted);
int32_t tkr7300_BER_sectorErrorCountSize_Q(uint32_t session, int32_t* sectors);
int32_t tkr7300_BER_sectorErrorCount_Q(uint32_t session, int32_t* errorBytes, int32_t* notCounted);
int32_t tkr7300_BER_sectorErrorCountEx_Q(uint32_t session, int32_t* errorBytes, int32_t* furtherErrors,
                                         int32_t* notCounted);

/* How often errors of each of 10 lengths occurred, where the board counts that, and each wrong byte of the last read.
 */
int32_t tkr7300_BER_errorLengthHistogram_Q(uint32_t session, int32_t* histogram);
int32_t tkr7300_BER_errorRawDataSize_Q(uint32_t session, int32_t* errors);
int32_t tkr7300_BER_errorRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, int32_t* readBytes,
                                   int32_t* writtenBytes);

/* The channel's own figure for the quality of the signal, at one point and for each of its sectors; lower is better. */
int32_t tkr7300_BER_measureChannelQuality(uint32_t session, int16_t seqType);
int32_t tkr7300_BER_setupChannelQuality(uint32_t session, int16_t seqType, int32_t* handle);
int32_t tkr7300_BER_channelQuality_Q(uint32_t session, double* quality, int32_t* errorBytes, int32_t* sectorsRead,
                                     int32_t* sectorsNotCounted);
int32_t tkr7300_BER_channelQualityRawDataSize_Q(uint32_t session, int32_t* sectors);
int32_t tkr7300_BER_channelQualityRawData_Q(uint32_t session, double* qualities, int32_t* errorBytes);

/* The error rate at 1 to 201 offsets within a range (above 0) of the read track offset, 1 to 100 times; the track is
   written at offset 0. The measurement function is 11 and the data type 16. The off-track capability is the width in
   which the rate stays at or below its threshold, and the sides are its parts above and below the read track offset:
   tkr7300_ERROR_THRESHOLD_NOT_FOUND unless the profile crosses the threshold twice. The results hold while the read
   track offset stays. */
int32_t tkr7300_BER_measureTrackProfile(uint32_t session, int16_t seqType, int16_t measFunc, int16_t points,
                                        double range, int16_t averages);
int32_t tkr7300_BER_setupTrackProfile(uint32_t session, int16_t seqType, int16_t measFunc, int16_t points, double range,
                                      int16_t averages, int32_t* handle);
int32_t tkr7300_BER_trackProfileData_Q(uint32_t session, int16_t dataType, double* offsets, double* rates);
int32_t tkr7300_BER_trackProfileDataEx_Q(uint32_t session, int16_t dataType, double* offsets, double* rates,
                                         int32_t* errorBytes, int32_t* sectorsRead, int32_t* sectorsNotCounted);
int32_t tkr7300_BER_calculateOtc_Q(uint32_t session, double* otc, double* plusSide, double* minusSide);

/* The 747 curve: the off-track capability with two neighbours at each of 1 to 201 distances, none greater than the one
   before. From the first distance that leaves no capability the curve is 0; when that is the first of all, the
   measurement fails with tkr7300_ERROR_THRESHOLD_NOT_FOUND.

   At first all patterns hold the same data, so that old data and neighbours read as the track and the capability is far
   too large, or is not found: give them data of their own. The measurement's erasures miss the neighbours of an earlier
   run, which make it too small: call tkr7300_eraseBand over all distances first. */
int32_t tkr7300_BER_measure747(uint32_t session, int32_t points, const double* offsets);
int32_t tkr7300_BER_setup747(uint32_t session, int32_t points, const double* offsets, int32_t* handle);
int32_t tkr7300_BER_747DataSize_Q(uint32_t session, int32_t* points);
int32_t tkr7300_BER_747Data_Q(uint32_t session, double* capabilities);

/* The channel quality for each of 1 to 128 values (0 to 0xFFFF) of a register's field. Sequence type 1 writes the track
   for each value, 2 only once. The register is put back afterwards. */
int32_t tkr7300_BER_measureChannelIcRegisterSweep(uint32_t session, int16_t seqType, int32_t address, int32_t msb,
                                                  int32_t lsb, int16_t points, const int32_t* values);
int32_t tkr7300_BER_setupChannelIcRegisterSweep(uint32_t session, int16_t seqType, int32_t address, int32_t msb,
                                                int32_t lsb, int16_t points, const int32_t* values, int32_t* handle);
int32_t tkr7300_BER_channelIcRegisterSweepData_Q(uint32_t session, double* qualities, int32_t* errorBytes,
                                                 int32_t* sectorsNotCounted);

/* The same for 1 to 16 fields that step together, where the board can set so many at once. The values, 500 at most, are
   those of all fields for the first point, then those for the second, and so on. */
int32_t tkr7300_BER_measureChannelIcMultipleRegisterSweep(uint32_t session, int16_t seqType, int16_t fields,
                                                          const int32_t* addresses, const int32_t* msbs,
                                                          const int32_t* lsbs, int16_t points, const int32_t* values);
int32_t tkr7300_BER_setupChannelIcMultipleRegisterSweep(uint32_t session, int16_t seqType, int16_t fields,
                                                        const int32_t* addresses, const int32_t* msbs,
                                                        const int32_t* lsbs, int16_t points, const int32_t* values,
                                                        int32_t* handle);
int32_t tkr7300_BER_channelIcMultipleRegisterSweepData_Q(uint32_t session, double* qualities, int32_t* errorBytes,
                                                         int32_t* sectorsNotCounted);

/* The squeeze erases the band and the places of all its neighbours, writes the back neighbours (type 0 to 3, as above)
   and the track, and then reads the track after writing the fore neighbours (type 1 to 3) at each of 1 to 101
   distances; all this 1 to 64 times. It follows the compensation pattern like the error rate of sequence type 0. */
int32_t tkr7300_BER_measureAdjacentTrackSqueeze(uint32_t session, int16_t backType, int16_t backPattern,
                                                double backPosition, int16_t foreType, int16_t forePattern,
                                                int16_t points, const double* offsets, int16_t averages);
int32_t tkr7300_BER_setupAdjacentTrackSqueeze(uint32_t session, int16_t backType, int16_t backPattern,
                                              double backPosition, int16_t foreType, int16_t forePattern,
                                              int16_t points, const double* offsets, int16_t averages, int32_t* handle);
int32_t tkr7300_BER_adjacentTrackSqueezeData_Q(uint32_t session, double* rates);
int32_t tkr7300_BER_adjacentTrackSqueezeDataEx_Q(uint32_t session, double* rates, int32_t* errorBytes,
                                                 int32_t* sectorsRead, int32_t* sectorsNotCounted);

/* Whether sequences of your own may use the read channel; at first they may. Needs no module and leaves a job alone. */
int32_t tkr7300_BER_udsState(uint32_t session, int16_t on);
int32_t tkr7300_BER_udsState_Q(uint32_t session, int16_t* on);

/* Fields of 1 to 16 channel IC registers as a parameter of a segment: one setting, a sweep, or a list in which each
   of the points has count entries in every array. They reach only a step with relative entries of its own: one of
   address -1 and three zeros follows the segment's; any other is added to them, address and bits as well as value. A
   Point query gives the length of the arrays that the query after it fills, registers times points. */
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

/* What the last read of a sequence found, unless it is a dummy: each wrong byte of the track or of a sector, all data
   of a sector, and how often errors of each length occurred. A Point query gives the length of the arrays; the
   histogram, which only modules of revision A or B keep, has 10 entries. A status of the measurement is returned after
   they have been filled, for the histogram only an error. These do not ask for the module. */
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
