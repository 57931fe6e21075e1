/* Adapter for the system's spectrum analyser: the K7166 module or a GPIB analyser. It measures the level at one
   frequency for each trigger of a sequence, or a swept spectrum. Levels are dBm into 50 ohm, frequencies Hz, times
   seconds. Every function returns 0, a negative error or a positive warning; all but init take the session first. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. A text buffer holds 256 characters. */
int32_t tkr7300sa_init(const char* resource, uint16_t identify, uint16_t reset, uint32_t* session);
int32_t tkr7300sa_close(uint32_t session);
int32_t tkr7300sa_reset(uint32_t session);
int32_t tkr7300sa_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7300sa_error_query(uint32_t session, int32_t* code, char* message);
int32_t tkr7300sa_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7300sa_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
int32_t tkr7300sa_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                        char* serialNumber);
/* Which analyser answers: 1 the GPIB model 7720A, 2 the K7166 module, 3 another one behind an adapter name. */
int32_t tkr7300sa_module_Q(uint32_t session, int16_t* analyser);

/* Device clear (it stops a measurement), time-out of one transfer, end of the operation, error query after each call.
 */
int32_t tkr7300sa_dcl(uint32_t session);
int32_t tkr7300sa_timeOut(uint32_t session, int32_t milliseconds);
int32_t tkr7300sa_timeOut_Q(uint32_t session, int32_t* milliseconds);
int32_t tkr7300sa_opc_Q(uint32_t session, int16_t* complete);
int32_t tkr7300sa_errorQueryDetect(uint32_t session, uint16_t on);
int32_t tkr7300sa_errorQueryDetect_Q(uint32_t session, uint16_t* on);

/* Trigger line 0 to 7, or 8 for the front panel; the gate opens after the delay for the aperture time. */
int32_t tkr7300sa_trigSour(uint32_t session, int16_t line);
int32_t tkr7300sa_delayTime(uint32_t session, double seconds);
int32_t tkr7300sa_delayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300sa_apertureTime(uint32_t session, double seconds);
int32_t tkr7300sa_apertureTime_Q(uint32_t session, double* seconds);
int32_t tkr7300sa_freqRange_Q(uint32_t session, double* minimum, double* maximum);

/* Level measurement. Bandwidth steps 1 to 6: 100, 40, 20, 10, 5 and 3 kHz. Sampling time mode 0 or 1. */
int32_t tkr7300sa_levelMeas(uint32_t session, double frequency, int16_t bandwidthStep, int16_t points);
int32_t tkr7300sa_levelSampTime(uint32_t session, int16_t mode);
int32_t tkr7300sa_levelSampTime_Q(uint32_t session, int16_t* mode);
int32_t tkr7300sa_levelData_Q(uint32_t session, double* levels);
/* The level over the gate of the last point; times in seconds. */
int32_t tkr7300sa_levelRawDataPoinMax_Q(uint32_t session, int16_t* points);
int32_t tkr7300sa_levelRawData_Q(uint32_t session, int16_t* points, double* times, double* levels);
int32_t tkr7300sa_calLevel(uint32_t session);

/* Spectrum. Bandwidth steps 1 to 8: 5, 3 and 1 MHz, 300, 100, 30, 10 and 3 kHz; video bandwidth steps 1 to 6 lie
   below them; gated sweep 1 on, 2 off; detector 1 or 2; sweep points -1 for the analyser's own number, at most 801. */
int32_t tkr7300sa_specBw(uint32_t session, int16_t bandwidthStep, int16_t videoStep, int16_t gatedSweep);
int32_t tkr7300sa_specBw_Q(uint32_t session, int16_t* bandwidthStep, int16_t* videoStep, int16_t* gatedSweep);
int32_t tkr7300sa_specBwRange_Q(uint32_t session, double* minimum, double* maximum, double* videoMinimum,
                                double* videoMaximum);
int32_t tkr7300sa_sweepPoints(uint32_t session, int16_t points);
int32_t tkr7300sa_sweepPoints_Q(uint32_t session, int16_t* points);
int32_t tkr7300sa_sweepTime(uint32_t session, double seconds);
int32_t tkr7300sa_sweepTime_Q(uint32_t session, double* seconds);
int32_t tkr7300sa_sweepTimeAuto(uint32_t session, uint16_t on);
int32_t tkr7300sa_sweepTimeAuto_Q(uint32_t session, uint16_t* on);
int32_t tkr7300sa_specMeas(uint32_t session, double start, double stop, int16_t detector, int16_t sweeps);
int32_t tkr7300sa_specData_Q(uint32_t session, int16_t* points, double* frequencies, double* levels);

/* Both measurements: wait for the end, one status for each point; manual operation from the front panel. */
int32_t tkr7300sa_wai(uint32_t session, int32_t timeoutMilliseconds);
int32_t tkr7300sa_measStat_Q(uint32_t session, int16_t* points, int32_t* statuses);
int32_t tkr7300sa_manualMode(uint32_t session, uint16_t on);
int32_t tkr7300sa_manualMode_Q(uint32_t session, uint16_t* on);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
