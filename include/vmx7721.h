/* Driver of the optional GPIB spectrum analyser 7721. It measures the level at one frequency for each trigger of a
   sequence, or a swept spectrum. Levels are dBm into 50 ohm, frequencies Hz, times seconds. Every function returns 0,
   a negative error or a positive warning; all but init take the session first. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. A text buffer holds 256 characters. */
int32_t vmx7721_init(const char* resource, uint16_t identify, uint16_t reset, uint32_t* session);
int32_t vmx7721_close(uint32_t session);
int32_t vmx7721_reset(uint32_t session);
int32_t vmx7721_self_test(uint32_t session, int16_t* result, char* message);
int32_t vmx7721_error_query(uint32_t session, int32_t* code, char* message);
int32_t vmx7721_error_message(uint32_t session, int32_t status, char* message);
int32_t vmx7721_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
int32_t vmx7721_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);

/* Device clear (it stops a measurement), time-out of one transfer, end of the operation, error query after each call.
 */
int32_t vmx7721_dcl(uint32_t session);
int32_t vmx7721_timeOut(uint32_t session, int32_t milliseconds);
int32_t vmx7721_timeOut_Q(uint32_t session, int32_t* milliseconds);
int32_t vmx7721_opc_Q(uint32_t session, int16_t* complete);
int32_t vmx7721_errorQueryDetect(uint32_t session, uint16_t on);
int32_t vmx7721_errorQueryDetect_Q(uint32_t session, uint16_t* on);

/* The gate opens after the delay for the aperture time. */
int32_t vmx7721_delayTime(uint32_t session, double seconds);
int32_t vmx7721_delayTime_Q(uint32_t session, double* seconds);
int32_t vmx7721_apertureTime(uint32_t session, double seconds);
int32_t vmx7721_apertureTime_Q(uint32_t session, double* seconds);

/* Level measurement and spectrum. Bandwidth steps 1 to 6: 3 and 1 MHz, 300, 100, 30 and 10 kHz; video bandwidth
   steps 1 to 6 lie below them; gated sweep 1 on, 2 off; detector 1 or 2. */
int32_t vmx7721_levelMeas(uint32_t session, double frequency, int16_t bandwidthStep, int16_t points);
int32_t vmx7721_levelData_Q(uint32_t session, double* levels);
int32_t vmx7721_specBw(uint32_t session, int16_t bandwidthStep, int16_t videoStep, int16_t gatedSweep);
int32_t vmx7721_specBw_Q(uint32_t session, int16_t* bandwidthStep, int16_t* videoStep, int16_t* gatedSweep);
int32_t vmx7721_specMeas(uint32_t session, double start, double stop, int16_t detector, int16_t sweeps);
int32_t vmx7721_specData_Q(uint32_t session, int16_t* points, double* frequencies, double* levels);
int32_t vmx7721_sweepTime_Q(uint32_t session, double* seconds);
int32_t vmx7721_wai(uint32_t session, int32_t timeoutMilliseconds);
int32_t vmx7721_manualMode(uint32_t session, uint16_t on);
int32_t vmx7721_manualMode_Q(uint32_t session, uint16_t* on);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
