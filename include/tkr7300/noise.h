/* Noise and instability of the head: signal-to-noise ratio, popcorn noise, stability, baseline popping and SHNR.

   A write mode is the polarity mode of the data (0 or 1, at first 0), a sense mode that of the stimulus (0 to 2),
   both as far as the instruments have them. Write patterns are those of pattern.h, at first the selected one.

   The signal-to-noise ratio needs the oscilloscope; baseline popping, SHNR and measurement function 5 need the
   analyser. Without it they or their queries answer tkr7300_ERROR_DATA_CORRUPT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The noise amplitude that the signal-to-noise measurement is to expect: 0 to 0.1 V, at first 1e-4. */
int32_t tkr7300_noiseReference(uint32_t session, double amplitude);
int32_t tkr7300_noiseReference_Q(uint32_t session, double* amplitude);

/* The amplitude of the selected pattern (peak to peak) against the rms noise of the erased track, which the
   oscilloscope takes; 1 to 50 averages. The crest factor is the noise's peak over its rms. Data and statistics are as
   in amplitude.h; ratios are dB, but averaged as ratios. The track is left erased. */
int32_t tkr7300_measureSnr(uint32_t session, int16_t averages);
int32_t tkr7300_setupSnr(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_snr_Q(uint32_t session, double* signal, double* noise, double* decibels, double* crestFactor);
int32_t tkr7300_snrDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_snrData_Q(uint32_t session, double* values);
int32_t tkr7300_snrStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum, double* deviation);
int32_t tkr7300_crestFactorDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_crestFactorData_Q(uint32_t session, double* values);
int32_t tkr7300_crestFactorStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                       double* deviation);

/* Popcorn noise: spikes beyond a threshold (0 to 0.1 V) that follow a write. The write takes 1e-5 to 0.01 s, the
   delay 0 to 0.01 s, the read 1e-6 to 0.01 s. Erase the track first, by tkr7300_erase or tkr7300_eraseBand: neither
   form does, and the pulses of old data count as spikes. */
int32_t tkr7300_popcornNoiseConfig(uint32_t session, double threshold, double writeTime, double delay, double readTime);
int32_t tkr7300_popcornNoiseConfig_Q(uint32_t session, double* threshold, double* writeTime, double* delay,
                                     double* readTime);
int32_t tkr7300_popcornNoiseWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_popcornNoiseWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_popcornNoiseWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_popcornNoiseWritePatternConfig_Q(uint32_t session, int16_t* pattern);

/* Writes and listens 1 to 1000000 times; the three times must fit into a revolution and into 0.025 s, with 0.0001 s to
   spare. The histogram has 256 levels and counts, and reaches four thresholds to either side as far as the instrument
   can; the gain follows for that time. The count is that of the samples beyond the threshold which is set when it is
   asked for. It is tkr7300_ERROR_OVERFLOW when samples have reached an end of the histogram within that threshold. */
int32_t tkr7300_measurePopcornNoise(uint32_t session, int32_t count);
int32_t tkr7300_setupPopcornNoise(uint32_t session, int32_t count, int32_t* handle);
int32_t tkr7300_popcornNoise_Q(uint32_t session, int32_t* count);
int32_t tkr7300_popcornNoiseHistogram_Q(uint32_t session, double* levels, int32_t* counts);

/* The same by the dual counter, which must be there: thresholds of 1e-5 to 0.01 V and, as a negative number, of -0.01
   to -1e-5 V, a delay from 1e-7 s, and a hysteresis level of 0 to 2 (at first 1). */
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

int32_t tkr7300_measurePopcornNoiseCt(uint32_t session, int32_t count);
int32_t tkr7300_setupPopcornNoiseCt(uint32_t session, int32_t count, int32_t* handle);
int32_t tkr7300_popcornNoiseCt_Q(uint32_t session, int32_t* positive, int32_t* negative);

/* Writes the selected pattern and samples the signal after it, 1 to 1000000 times, with the drive on. The read delay
   counts from the end of the write; range is the largest amplitude to expect. The call returns when that is done or
   aborted, whatever the execution mode. The query gives the histogram, 256 levels and their counts. */
int32_t tkr7300_execHistSample(uint32_t session, int32_t count, double writeDelay, double writeTime, double readDelay,
                               double readTime, double range, int16_t writeMode, int16_t senseMode, int32_t* sections);
int32_t tkr7300_histSample_Q(uint32_t session, double* levels, int32_t* counts);

/* Stability writes and reads in turn. The two take these shares of each sector: 0.01 to 0.98, together at most 0.99,
   at first 0.4. Sequence type 0 first erases and writes the track up to the index; 2 reads what is there, and other
   writes leave the last 0.0004 s of the revolution blank. */
int32_t tkr7300_stabilityConfig(uint32_t session, int16_t senseMode, double writeRatio, double readRatio);
int32_t tkr7300_stabilityConfig_Q(uint32_t session, int16_t* senseMode, double* writeRatio, double* readRatio);
int32_t tkr7300_stabilityWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_stabilityWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_stabilityWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_stabilityWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_stabilitySequenceConfig(uint32_t session, int16_t seqType);
int32_t tkr7300_stabilitySequenceConfig_Q(uint32_t session, int16_t* seqType);

/* Measurement functions 1, 2 and 5, with the data types of sweep.h. Up to 80 sectors (1 for function 5) and 100
   revolutions, at most 1000 reads in all. With the first shares, 37 sectors fit into a revolution at 5400 rpm and 9 at
   20000. The data are a value for each revolution; sectors count from 0, and `Statistic_Q` is over all of them. */
int32_t tkr7300_measureStability(uint32_t session, int16_t measFunc, int16_t sectors, int16_t revolutions);
int32_t tkr7300_setupStability(uint32_t session, int16_t measFunc, int16_t sectors, int16_t revolutions,
                               int32_t* handle);
int32_t tkr7300_stability_Q(uint32_t session, int16_t sector, int16_t dataType, double* mean, double* minimum,
                            double* maximum, double* deviation);
int32_t tkr7300_stabilityData_Q(uint32_t session, int16_t sector, int16_t dataType, double* values);
int32_t tkr7300_stabilityStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                     double* deviation);

/* The same for the measurement whose times are given in seconds. */
int32_t tkr7300_stabilityAbsSenseModeConfig(uint32_t session, int16_t senseMode);
int32_t tkr7300_stabilityAbsSenseModeConfig_Q(uint32_t session, int16_t* senseMode);
int32_t tkr7300_stabilityAbsWritePatternConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_stabilityAbsWritePatternConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_stabilityAbsWriteModeConfig(uint32_t session, int16_t writeMode);
int32_t tkr7300_stabilityAbsWriteModeConfig_Q(uint32_t session, int16_t* writeMode);
int32_t tkr7300_stabilityAbsSequenceConfig(uint32_t session, int16_t seqType);
int32_t tkr7300_stabilityAbsSequenceConfig_Q(uint32_t session, int16_t* seqType);

/* Each time is at most 0.01 s: the write from 1e-6, the read from 5e-6 (0.0008 for function 5). The 1 to 1000 reads
   (100 for function 5) are spread over the most sectors that fit into a revolution and divide their number. */
int32_t tkr7300_measureStabilityAbs(uint32_t session, int16_t measFunc, double writeTime, double delay, double readTime,
                                    int16_t count);
int32_t tkr7300_setupStabilityAbs(uint32_t session, int16_t measFunc, double writeTime, double delay, double readTime,
                                  int16_t count, int32_t* handle);
int32_t tkr7300_stabilityAbsDataSize_Q(uint32_t session, int16_t* sectors, int16_t* revolutions);
int32_t tkr7300_stabilityAbs_Q(uint32_t session, int16_t sector, int16_t dataType, double* mean, double* minimum,
                               double* maximum, double* deviation);
int32_t tkr7300_stabilityAbsData_Q(uint32_t session, int16_t sector, int16_t dataType, double* values);
int32_t tkr7300_stabilityAbsStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                        double* maximum, double* deviation);

/* Baseline popping is taken at this frequency of the analyser; at first 25 MHz. */
int32_t tkr7300_baselinePoppingConfig(uint32_t session, double frequency);
int32_t tkr7300_baselinePoppingConfig_Q(uint32_t session, double* frequency);

/* The level at each of 1 to 101 sense stimuli, as a multiple of that at the session's own. Nothing is written: erase
   the track first, as for popcorn noise. */
int32_t tkr7300_measureBaselinePopping(uint32_t session, int16_t points, const double* stimuli);
int32_t tkr7300_setupBaselinePopping(uint32_t session, int16_t points, const double* stimuli, int32_t* handle);
int32_t tkr7300_baselinePoppingData_Q(uint32_t session, double* ratios);
int32_t tkr7300_baselinePoppingMax_Q(uint32_t session, double* ratio);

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

/* At 1 to 101 sense stimuli and as many track offsets, with 1 to 50 averages; at most 500 reads in all. The reference
   of a stimulus is its level without a write. `shnr_Q` gives the point with the largest ratio, `shnrData_Q` a level and
   a ratio for each offset of one stimulus, counted from 0. Levels are volts rms. Here, too, erase the track
   first. */
int32_t tkr7300_measureShnr(uint32_t session, int16_t stimulusCount, const double* stimuli, int16_t offsetCount,
                            const double* offsets, int16_t averages);
int32_t tkr7300_setupShnr(uint32_t session, int16_t stimulusCount, const double* stimuli, int16_t offsetCount,
                          const double* offsets, int16_t averages, int32_t* handle);
int32_t tkr7300_shnr_Q(uint32_t session, double* level, double* reference, double* decibels);
int32_t tkr7300_shnrData_Q(uint32_t session, int16_t stimulus, double* levels, double* reference, double* decibels);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
