/* Waveforms from the oscilloscope. Without one these functions, but for the sample clock, answer
   tkr7300_ERROR_NOT_INIT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* A waveform is resampled to at least 4 samples a bit and averaged over at least 3 periods of its pattern. It begins
   a delay after the trigger. */
int32_t tkr7300_waveOverSampleRate(uint32_t session, int32_t samplesPerBit);
int32_t tkr7300_waveOverSampleRate_Q(uint32_t session, int32_t* samplesPerBit);
int32_t tkr7300_waveAverage(uint32_t session, int32_t periods);
int32_t tkr7300_waveAverage_Q(uint32_t session, int32_t* periods);
int32_t tkr7300_waveDelayTime(uint32_t session, double seconds);
int32_t tkr7300_waveDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_sampCloc_Q(uint32_t session, double* frequency);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
