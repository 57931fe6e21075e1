/* Sweeps erase, write and measure at each of 1 to 101 values of a list. The session's own setting stays as it is. The
   data query gives a value for each point, in the order of the list.

   measFunc                     dataType
   1 track average amplitude    1 sum, 2 first, 3 second, 4 asymmetry of the pair
   2 pulse width                5 mean, 6 first, 7 second, 8 asymmetry
   3 overwrite                  13 dB
   4 NLTS by the 5th harmonic   14 share of a bit
   5 narrow-band amplitude      15 volts rms

   The functions 3 to 5 need the analyser; without it they end with tkr7300_ERROR_DATA_CORRUPT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Over write currents in amperes. */
int32_t tkr7300_measureWriteCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents);
int32_t tkr7300_setupWriteCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents,
                                       int32_t* handle);
int32_t tkr7300_writeCurrentSweepData_Q(uint32_t session, int16_t dataType, double* values);

/* Over sense stimuli in the unit of the present stimulus mode; a set-up runs only in the mode in which it was made
   (else tkr7300_ERROR_INV_SETUP). The SenseCurrent functions are the same, but for the current mode alone. */
int32_t tkr7300_measureSenseStimulusSweep(uint32_t session, int16_t measFunc, int16_t points, const double* stimuli);
int32_t tkr7300_setupSenseStimulusSweep(uint32_t session, int16_t measFunc, int16_t points, const double* stimuli,
                                        int32_t* handle);
int32_t tkr7300_senseStimulusSweepData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_measureSenseCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents);
int32_t tkr7300_setupSenseCurrentSweep(uint32_t session, int16_t measFunc, int16_t points, const double* currents,
                                       int32_t* handle);
int32_t tkr7300_senseCurrentSweepData_Q(uint32_t session, int16_t dataType, double* values);

/* Over bit rates in bit/s. The analyser follows them, unless the narrow-band frequency is a fixed one. */
int32_t tkr7300_measureChannelBitRateSweep(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates);
int32_t tkr7300_setupChannelBitRateSweep(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                                         int32_t* handle);
int32_t tkr7300_channelBitRateSweepData_Q(uint32_t session, int16_t dataType, double* values);

/* The roll-off writes a transition in each bit, at rates from 4e6 bit/s, and takes the functions 1 and 5. D50 is the
   rate above that of the largest value at which half of it is left, or tkr7300_ERROR_D50_NOT_FOUND. */
int32_t tkr7300_measureRollOff(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates);
int32_t tkr7300_setupRollOff(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                             int32_t* handle);
int32_t tkr7300_rollOffData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_calculateD50_Q(uint32_t session, int16_t dataType, double* bitRate);

/* Both on the optional analyser, which must be there; function 5 only. */
int32_t tkr7300_measureChannelBitRateSweepOptSa(uint32_t session, int16_t measFunc, int16_t points,
                                                const double* bitRates);
int32_t tkr7300_setupChannelBitRateSweepOptSa(uint32_t session, int16_t measFunc, int16_t points,
                                              const double* bitRates, int32_t* handle);
int32_t tkr7300_channelBitRateSweepOptSaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_measureRollOffOptSa(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates);
int32_t tkr7300_setupRollOffOptSa(uint32_t session, int16_t measFunc, int16_t points, const double* bitRates,
                                  int32_t* handle);
int32_t tkr7300_rollOffOptSaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_calculateD50OptSa_Q(uint32_t session, int16_t dataType, double* bitRate);

/* Over the first precompensation delay, -1.9e-9 to 1.9e-9 s; function 4 only. The curve is flat where no data generator
   precompensates. */
int32_t tkr7300_measurePrecompSweep(uint32_t session, int16_t measFunc, int16_t points, const double* delays);
int32_t tkr7300_setupPrecompSweep(uint32_t session, int16_t measFunc, int16_t points, const double* delays,
                                  int32_t* handle);
int32_t tkr7300_precompSweepData_Q(uint32_t session, int16_t dataType, double* values);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
