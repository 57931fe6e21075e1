/* Noise and instability of the head: signal-to-noise ratio, popcorn noise, stability, baseline popping and SHNR.

   A write mode is the polarity mode of the data (0 or 1, at first 0), a sense mode that of the stimulus (0 to 2),
   both as far as the instruments have them. Write patterns are those of pattern.h, at first the selected one. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The noise amplitude that the signal-to-noise measurement is to expect: 0 to 0.1 V, at first 1e-4. */
int32_t tkr7300_noiseReference(uint32_t session, double amplitude);
int32_t tkr7300_noiseReference_Q(uint32_t session, double* amplitude);

/* Popcorn noise: spikes beyond a threshold (0 to 0.1 V) that follow a write. The write takes 1e-5 to 0.01 s, the
   delay 0 to 0.01 s, the read 1e-6 to 0.01 s. */
int32_t tkr7300_popcornNoiseConfig(uint32_t session, double threshold, double writeTime, double delay, double readTime);
int32_t tkr7300_popcornNoiseConfig_Q(uint32_t session, double* threshold, double* writeTime, double* delay,
                                     double* readTime);
int32_t tkr7300_popcornNoiseWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_popcornNoiseWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_popcornNoiseWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_popcornNoiseWritePatternConfig_Q(uint32_t session, int16_t* pattern);

/* The same by the dual counter, which must be there: thresholds of 1e-5 to 0.01 V on either side, a delay from 1e-7
   s, and a hysteresis level of 0 to 2 (at first 1). */
int32_t tkr7300_popcornNoiseCtConfig(uint32_t session, double positiveThreshold, double negativeThreshold,
                                     double writeTime, double delay, double readTime);
int32_t tkr7300_popcornNoiseCtConfig_Q(uint32_t session, double* positiveThreshold, double* negativeThreshold,
                                       double* writeTime, double* delay, double* readTime);
int32_t tkr7300_popcornNoiseCtWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_popcornNoiseCtWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_popcornNoiseCtWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_popcornNoiseCtWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_popcornNoiseCtHysteresisConfig(uint32_t session, int16_t level);
int32_t tkr7300_popcornNoiseCtHysteresisConfig_Q(uint32_t session, int16_t* level);

/* Writes the selected pattern and samples the signal after it, 1 to 1000000 times; returns when that is done. The
   query gives the histogram, 256 levels and their counts. */
int32_t tkr7300_execHistSample(uint32_t session, int32_t count, double writeDelay, double writeTime, double readDelay,
                               double readTime, double range, int16_t writeMode, int16_t senseMode, int32_t* sections);
int32_t tkr7300_histSample_Q(uint32_t session, double* levels, int32_t* counts);

/* Stability writes and reads in turn. The two take these shares of each sector: 0.01 to 0.98, together at most 0.99,
   at first 0.4. The sequence type is 0 or 2. */
int32_t tkr7300_stabilityConfig(uint32_t session, int16_t senseMode, double writeRatio, double readRatio);
int32_t tkr7300_stabilityConfig_Q(uint32_t session, int16_t* senseMode, double* writeRatio, double* readRatio);
int32_t tkr7300_stabilityWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_stabilityWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_stabilityWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_stabilityWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_stabilitySequenceConfig(uint32_t session, int16_t seqType);
int32_t tkr7300_stabilitySequenceConfig_Q(uint32_t session, int16_t* seqType);

/* The same for the measurement whose times are given in seconds. */
int32_t tkr7300_stabilityAbsSenseModeConfig(uint32_t session, int16_t senseMode);
int32_t tkr7300_stabilityAbsSenseModeConfig_Q(uint32_t session, int16_t* senseMode);
int32_t tkr7300_stabilityAbsWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_stabilityAbsWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_stabilityAbsWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_stabilityAbsWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_stabilityAbsSequenceConfig(uint32_t session, int16_t seqType);
int32_t tkr7300_stabilityAbsSequenceConfig_Q(uint32_t session, int16_t* seqType);

/* Baseline popping is taken at this frequency of the analyser; at first 25 MHz. */
int32_t tkr7300_baselinePoppingConfig(uint32_t session, double frequency);
int32_t tkr7300_baselinePoppingConfig_Q(uint32_t session, double* frequency);

/* SHNR takes the level at a frequency (at first 25 MHz) after a write of 0.001 to 0.01 s and a delay of 0 to 0.01 s,
   for 0.0008 to 0.01 s. */
int32_t tkr7300_shnrConfig(uint32_t session, double frequency, double writeTime, double delay, double readTime);
int32_t tkr7300_shnrConfig_Q(uint32_t session, double* frequency, double* writeTime, double* delay, double* readTime);
int32_t tkr7300_shnrWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_shnrWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_shnrWriteCurrentConfig(uint32_t session, double current);
int32_t tkr7300_shnrWriteCurrentConfig_Q(uint32_t session, double* current);
int32_t tkr7300_shnrWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_shnrWriteModeConfig_Q(uint32_t session, int16_t* writeMode);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
