/* Writing and erasing: the currents, the write path, and the burst. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The write current that the next write uses: at first 0, and within a range that depends on the head amplifier. The
   immediate form applies a current at once. */
int32_t tkr7300_writeCurrent(uint32_t session, double current);
int32_t tkr7300_writeCurrent_Q(uint32_t session, double* current);
int32_t tkr7300_writeCurrentRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300_writeCurrentImmediate(uint32_t session, double current);

/* Erase types 0 and 1 are the two directions of a direct current. Type 2 alternates, at a frequency within the range
   of the bit rate. */
int32_t tkr7300_eraseType(uint32_t session, int16_t type);
int32_t tkr7300_eraseType_Q(uint32_t session, int16_t* type);
int32_t tkr7300_eraseCurrent(uint32_t session, double current);
int32_t tkr7300_eraseCurrent_Q(uint32_t session, double* current);
int32_t tkr7300_eraseAcFrequency(uint32_t session, double frequency);
int32_t tkr7300_eraseAcFrequency_Q(uint32_t session, double* frequency);

/* The outputs of the head interface and the data generator, and the flip-flop that turns each one of the data into a
   reversal of the current. When a failure has left the head without its currents, or the session with the limits or the
   gain of the former head amplifier, measurements answer tkr7300_ERROR_HARD_HAMP until the output is switched again,
   by itself or with the drive. While a failure may have left the head writing, it is moved to no other track. */
int32_t tkr7300_outputState(uint32_t session, uint16_t on);
int32_t tkr7300_outputState_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_outpFlipflop(uint32_t session, uint16_t on);
int32_t tkr7300_outpFlipflop_Q(uint32_t session, uint16_t* on);

/* The data generator: where its data come from (0 its own, 1 external), its reference clock output (0 or 1), and how
   long a skew calibration stays valid (1 or more). */
int32_t tkr7300_writeDataSource(uint32_t session, int16_t source);
int32_t tkr7300_writeDataSource_Q(uint32_t session, int16_t* source);
int32_t tkr7300_dataGenerator_refClockOutput(uint32_t session, int16_t on);
int32_t tkr7300_calSkewValidPeriod(uint32_t session, int32_t period);
int32_t tkr7300_calSkewValidPeriod_Q(uint32_t session, int32_t* period);

/* One revolution of the selected pattern, of the erase pattern, or of both in turn, at an offset within
   tkr7300_trackOffsetRange_Q; or the same 1 to 1000000 times. These and the bands below wait for their end whatever the
   execution mode, and leave no results of an earlier measurement to read. */
int32_t tkr7300_write(uint32_t session, double offset);
int32_t tkr7300_erase(uint32_t session, double offset);
int32_t tkr7300_eraseWrite(uint32_t session, double offset);
int32_t tkr7300_writeMultiple(uint32_t session, double offset, int32_t count);
int32_t tkr7300_setupWriteMultiple(uint32_t session, double offset, int32_t count, int32_t* handle);
int32_t tkr7300_eraseMultiple(uint32_t session, double offset, int32_t count);
int32_t tkr7300_setupEraseMultiple(uint32_t session, double offset, int32_t count, int32_t* handle);

/* Erases a band, from -range to +range (0 to 6e-6) or between two offsets, both ends included, in even steps of at most
   the pitch (5e-8 to 6e-6). */
int32_t tkr7300_eraseBand(uint32_t session, double range, double pitch);
int32_t tkr7300_setupEraseBand(uint32_t session, double range, double pitch, int32_t* handle);
int32_t tkr7300_eraseBandEx(uint32_t session, double start, double stop, double pitch);
int32_t tkr7300_setupEraseBandEx(uint32_t session, double start, double stop, double pitch, int32_t* handle);

/* Erases a band of this whole width (0 to 0.0475) with its middle under the head, as far as the data area goes. The
   head steps across it and comes back. Both names do the same, and follow the execution mode. */
int32_t tkr7300_eraseWideBand(uint32_t session, double range, double pitch);
int32_t tkr7300_eraseWideBand2(uint32_t session, double range, double pitch);

/* A free-running write returns at once and goes on until it is aborted, as by nearly any other call. The second
   function is tkr7300_abort under another name. When the write can't be stopped, the call that aborts it fails and
   the output is switched off; it can be switched on again once the data generator has stopped. */
int32_t tkr7300_initiateFreeRunWrite(uint32_t session);
int32_t tkr7300_abortFreeRunWrite(uint32_t session);

/* Whether multiple writes and erases under position control correct the position; at first 1. These need the option
   that position.h describes. */
int32_t tkr7300_writeMultiplePositionControlState(uint32_t session, int16_t on);
int32_t tkr7300_writeMultiplePositionControlState_Q(uint32_t session, int16_t* on);

/* Write or erase 1 to 1000000 times behind marks that are written around the offset first. The head is located before
   the first block of 1 to 1000 repeats and after each block. The marks' data are those of
   tkr7300_positionControlMarkProfileData_Q. The other two queries give an entry for each time the head was located, one
   more than there were blocks: the two amplitudes and the position error, and the compensation value afterwards. Their
   count stops at 32767, but all entries are written. */
int32_t tkr7300_writeMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval);
int32_t tkr7300_setupWriteMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval,
                                                  int32_t* handle);
int32_t tkr7300_eraseMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval);
int32_t tkr7300_setupEraseMultiplePositionControl(uint32_t session, double offset, int32_t count, int32_t interval,
                                                  int32_t* handle);
int32_t tkr7300_writeMultiplePositionControlMarkData_Q(uint32_t session, int16_t* points, double* offsets,
                                                       double* upperLevels, double* lowerLevels, double* signals);
int32_t tkr7300_writeMultiplePositionControlInfoData_Q(uint32_t session, int16_t* entries, double* upperLevels,
                                                       double* lowerLevels, double* errors);
int32_t tkr7300_writeMultiplePositionControlZeroOffsetData_Q(uint32_t session, int16_t* entries, double* values);

/* A burst: the part of the gate that carries transitions (start and length together 0 to 1e-4 s), their frequency
   (at first 1e8), and the gate in each sector (delay 0 to 0.01 s, aperture 1e-6 to 1e-4 s). */
int32_t tkr7300_burstPatternConfig(uint32_t session, double start, double length);
int32_t tkr7300_burstPatternConfig_Q(uint32_t session, double* start, double* length);
int32_t tkr7300_burstFrequencyConfig(uint32_t session, double frequency);
int32_t tkr7300_burstFrequencyConfig_Q(uint32_t session, double* frequency);
int32_t tkr7300_burstGateConfig(uint32_t session, double gateDelay, double gateAperture);
int32_t tkr7300_burstGateConfig_Q(uint32_t session, double* gateDelay, double* gateAperture);

/* Writes the burst in each of 1 to 128 sectors. With a length of 0, as at first, its transitions go on to the end of
 * the gate. */
int32_t tkr7300_writeBurst(uint32_t session, int16_t sectors, double offset);
int32_t tkr7300_setupWriteBurst(uint32_t session, int16_t sectors, double offset, int32_t* handle);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
