/* Waveforms from the oscilloscope. Without one these functions, but for the sample clock, answer
   tkr7300_ERROR_NOT_INIT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* A waveform is resampled to at least 4 samples a bit and averaged over at least 3 periods of its pattern. It begins
   a delay after the trigger. Take so many samples a bit that a pulse has two in its width: at 50 Mbit/s, the first 4
   make 5.5 ns of a pulse of 2.0 ns, and 20 read it right. The memory limits the samples of all periods together, with
   20 a bit to 8 periods of the first pattern; the clock of 1 GHz limits the bit rate, with 4 a bit to 250 Mbit/s. */
int32_t tkr7300_waveOverSampleRate(uint32_t session, int32_t samplesPerBit);
int32_t tkr7300_waveOverSampleRate_Q(uint32_t session, int32_t* samplesPerBit);
int32_t tkr7300_waveAverage(uint32_t session, int32_t periods);
int32_t tkr7300_waveAverage_Q(uint32_t session, int32_t* periods);
int32_t tkr7300_waveDelayTime(uint32_t session, double seconds);
int32_t tkr7300_waveDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_sampCloc_Q(uint32_t session, double* frequency);

/* Takes the signal of the selected pattern, after 0 an erase and a write, 1 a write, 2 nothing. With L bits in the
   pattern (twice that for an odd number of transitions), R samples a bit and A periods, the data are L x R x A volts
   and their average is L x R. */
int32_t tkr7300_measureWave(uint32_t session, int16_t seqType);
int32_t tkr7300_setupWave(uint32_t session, int16_t seqType, int32_t* handle);
int32_t tkr7300_waveDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_waveData_Q(uint32_t session, double* volts);
int32_t tkr7300_waveAverageDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_waveAverageData_Q(uint32_t session, double* volts);

/* Analyses of the average (see tracefold.h); one that fails leaves 0 in its outputs. These want a pattern with one
   pulse of each sign. The threshold is a share of the amplitude, 0 to 1; widths and intervals are seconds. */
int32_t tkr7300_waveTaa_Q(uint32_t session, double* taa, double* positive, double* negative, double* asymmetry);
int32_t tkr7300_wavePw_Q(uint32_t session, double threshold, double* width, double* positive, double* negative,
                         double* asymmetry);
int32_t tkr7300_waveBaseline_Q(uint32_t session, double* baseline, double* first, double* second, double* difference);
int32_t tkr7300_waveTimeAsymmetry_Q(uint32_t session, double* asymmetry, double* first, double* second);

/* How alike the periods are. */
int32_t tkr7300_waveAutoCorrelationSnr_Q(uint32_t session, double* decibels);

/* These want a pseudo-random pattern, for which tkr7300_waveAverage must come down from 20 to 10: two curves of L x R
   points, and the transition shift at a position on each. Positions are bits. The shift shows in an echo beside the
   main pulse (at 25.5 with the polynomial 0x89), not at 0. Both methods are made for pulses that are about three bits
   wide; of much shorter ones they can read too much, at half a bit up to twice the shift. */
int32_t tkr7300_waveDipulseExtractionDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_waveDipulseExtraction_Q(uint32_t session, double* x, double* y);
int32_t tkr7300_waveDipulseExtractionNlts_Q(uint32_t session, double position, double* nlts);
int32_t tkr7300_waveCorrelationDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_waveCorrelation_Q(uint32_t session, double* x, double* y);
int32_t tkr7300_waveTimeCorrelationNlts_Q(uint32_t session, double position, double* nlts);

/* Does nothing, and touches none of its arguments. */
int32_t tkr7300_waveTcNlts2_Q(uint32_t session, void* first, void* second, void* third);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
