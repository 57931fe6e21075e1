/* What the oscilloscope adapter uses of the maker's driver TKR2960_32. Its functions are known by their ordinals, which
   stand beside them; the names are ours. A negative status is a failure. Text buffers hold 256 characters. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef void (*tkr2960_ErrorCallback)(uint32_t session, int32_t status, void* userData);

/* Session, identification and errors. error_message answers for the session 0, too. */
/*  1 */ int32_t tkr2960_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
/*  2 */ int32_t tkr2960_close(uint32_t session);
/*  3 */ int32_t tkr2960_reset(uint32_t session);
/*  4 */ int32_t tkr2960_self_test(uint32_t session, int16_t* result, char* message);
/*  5 */ int32_t tkr2960_error_query(uint32_t session, int32_t* code, char* message);
/*  6 */ int32_t tkr2960_error_message(uint32_t session, int32_t status, char* message);
/*  7 */ int32_t tkr2960_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
/*  8 */ int32_t tkr2960_timeOut(uint32_t session, int32_t milliseconds);
/*  9 */ int32_t tkr2960_timeOut_Q(uint32_t session, int32_t* milliseconds);
/* 10 */ int32_t tkr2960_errorQueryDetect(uint32_t session, uint16_t on);
/* 11 */ int32_t tkr2960_errorQueryDetect_Q(uint32_t session, uint16_t* on);
/* 12 */ int32_t tkr2960_dcl(uint32_t session);
/* 13 */ int32_t tkr2960_opc_Q(uint32_t session, int16_t* complete);
/* 48 */ int32_t tkr2960_set_error_callback(uint32_t session, tkr2960_ErrorCallback callback, void* userData);

/* Acquisition: its type, the percentage that completes it, the passes, the points. */
/* 29 */ int32_t tkr2960_acquire(uint32_t session, int16_t type, int16_t percent, int32_t passes, int32_t points);
/* 30 */ int32_t tkr2960_acquire_Q(uint32_t session, int16_t* type, int16_t* percent, int32_t* passes, int32_t* points);

/* Channel 1 or 2: the whole range and the offset of its middle in volts. */
/* 31 */ int32_t tkr2960_channel(uint32_t session, int16_t channel, double range, double offset, int16_t coupling,
                                 double probe, int16_t filter);
/* 32 */ int32_t tkr2960_channel_Q(uint32_t session, int16_t channel, double* range, double* offset, int16_t* coupling,
                                   double* probe, int16_t* filter);

/* Time base: the time of 500 samples, and that from the trigger to the first one, in seconds. */
/* 35 */ int32_t tkr2960_timebase(uint32_t session, double time, int16_t mode, double delay, int16_t reference,
                                  int16_t sampling);
/* 36 */ int32_t tkr2960_timebase_Q(uint32_t session, double* time, int16_t* mode, double* delay, int16_t* reference,
                                    int16_t* sampling);

/* Digitizing of one channel or both, and a waveform in volts: of a channel (1, 2) or of a memory (3 to 6). */
/* 38 */ int32_t tkr2960_digitize(uint32_t session, uint16_t channel1, uint16_t channel2);
/* 39 */ int32_t tkr2960_wave_Q(uint32_t session, int16_t source, int32_t count, double* data);

/* Trigger on an edge of channel 1 or 2. */
/* 44 */ int32_t tkr2960_triggerEdge(uint32_t session, int16_t source, double level, int16_t rising);
/* 47 */ int32_t tkr2960_trigger_Q(uint32_t session, int16_t* mode, int16_t* source, double* level1, double* level2,
                                   double* externalLevel, int16_t* rising, int16_t* coupling, int16_t* noiseReject,
                                   int16_t* holdOffMode, double* holdOff);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
