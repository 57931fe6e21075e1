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
   reversal of the current. */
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

/* Ends a free-running write. It is tkr7300_abort under another name. */
int32_t tkr7300_abortFreeRunWrite(uint32_t session);

/* Whether multiple writes and erases under position control correct the position; at first 1. These need the option
   that position.h describes. */
int32_t tkr7300_writeMultiplePositionControlState(uint32_t session, int16_t on);
int32_t tkr7300_writeMultiplePositionControlState_Q(uint32_t session, int16_t* on);

/* A burst: the part of the gate that carries transitions (start and length together 0 to 1e-4 s), their frequency
   (at first 1e8), and the gate in each sector (delay 0 to 0.01 s, aperture 1e-6 to 1e-4 s). */
int32_t tkr7300_burstPatternConfig(uint32_t session, double start, double length);
int32_t tkr7300_burstPatternConfig_Q(uint32_t session, double* start, double* length);
int32_t tkr7300_burstFrequencyConfig(uint32_t session, double frequency);
int32_t tkr7300_burstFrequencyConfig_Q(uint32_t session, double* frequency);
int32_t tkr7300_burstGateConfig(uint32_t session, double gateDelay, double gateAperture);
int32_t tkr7300_burstGateConfig_Q(uint32_t session, double* gateDelay, double* gateAperture);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
