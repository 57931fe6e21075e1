/* Oscilloscope adapter: the functions through which the test system drives the digitizing
 * oscilloscope module. Every function returns a status, 0 for success. Names ending in _Q read a
 * setting or a result. Text outputs hold 256 characters.
 */
#ifndef TKR7300DSO_H
#define TKR7300DSO_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Called with every error that the session records. */
typedef void (*tkr7300dso_ErrorCallback)(uint32_t session, int32_t status, void* userData);

/* Session, identification and errors */
int32_t tkr7300dso_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t tkr7300dso_close(uint32_t session);
int32_t tkr7300dso_reset(uint32_t session);
int32_t tkr7300dso_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7300dso_error_query(uint32_t session, int32_t* code, char* message);
int32_t tkr7300dso_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7300dso_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
int32_t tkr7300dso_dcl(uint32_t session);
int32_t tkr7300dso_timeOut(uint32_t session, int32_t milliseconds);
int32_t tkr7300dso_timeOut_Q(uint32_t session, int32_t* milliseconds);
int32_t tkr7300dso_opc_Q(uint32_t session, int16_t* complete);
int32_t tkr7300dso_errorQueryDetect(uint32_t session, uint16_t on);
int32_t tkr7300dso_errorQueryDetect_Q(uint32_t session, uint16_t* on);
int32_t tkr7300dso_set_error_callback(uint32_t session, tkr7300dso_ErrorCallback callback, void* userData);

/* Acquisition, channels and trigger: delay and acquisition time in seconds, sample clock in
 * samples a second, ranges, offsets and levels in volts */
int32_t tkr7300dso_acqSetup(uint32_t session, double delay, double sampleClock, double acquisitionTime);
int32_t tkr7300dso_acqSetup_Q(uint32_t session, double* delay, double* sampleClock, double* acquisitionTime);
int32_t tkr7300dso_chanSetup(uint32_t session, int16_t channel, double range, double offset);
int32_t tkr7300dso_chanSetup_Q(uint32_t session, int16_t channel, double* range, double* offset);
int32_t tkr7300dso_trigSetup(uint32_t session, int16_t source, double level, int16_t slope);
int32_t tkr7300dso_trigSetup_Q(uint32_t session, int16_t* source, double* level, int16_t* slope);

/* Digitizing, and the waveform in volts */
int32_t tkr7300dso_dig(uint32_t session, int16_t mode);
int32_t tkr7300dso_wave_Q(uint32_t session, int16_t mode, int32_t count, double* data);

/* Acquisition settings one by one */
int32_t tkr7300dso_acqPoin(uint32_t session, int32_t points);
int32_t tkr7300dso_acqPoin_Q(uint32_t session, int32_t* points);
int32_t tkr7300dso_sampCloc(uint32_t session, double sampleClock);
int32_t tkr7300dso_sampCloc_Q(uint32_t session, double* sampleClock);
int32_t tkr7300dso_delayTime(uint32_t session, double seconds);
int32_t tkr7300dso_delayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300dso_acqTime(uint32_t session, double seconds);
int32_t tkr7300dso_acqTime_Q(uint32_t session, double* seconds);

/* Limits of the settings; they answer without an open session, too */
int32_t tkr7300dso_acqPoinLimit_Q(uint32_t session, int32_t* minimum, int32_t* maximum);
int32_t tkr7300dso_sampClocLimit_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300dso_delayTimeLimit_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300dso_chanRangeLimit_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300dso_chanOffsetLimit_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300dso_trigLevelLimit_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300dso_timeOutLimit_Q(uint32_t session, int32_t* minimum, int32_t* maximum);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
