/* Waveform library tracefold: turns samples of a read-back signal into amplitudes, widths, ratios and transition
   shifts. Every function takes plain arrays and returns 0 or a negative code; results are written only on success.
   The codes and their texts: tracefold_error_message. All functions may run on several threads at once.

   wave          waveSize samples in the order of acquisition
   writeData     writeDataSize bits of the written pattern, not 0 for a transition
   overSampRate  samples per bit
   Positions and widths are in bits, amplitudes in the unit of the samples. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Errors. The message takes at least 37 characters. The handler is called once for each failure, on the thread of the
   failing call; there is one handler for the process, and null removes it. Setting one returns the one before. */
typedef void (*tracefold_ErrorHandler)(const char* functionName, int32_t code, const char* text);
int32_t tracefold_error_message(int32_t code, char* message);
tracefold_ErrorHandler tracefold_set_error_handler(tracefold_ErrorHandler handler);

/* Preparation. Resampling finds the bit clock of the record by its pattern (sampleRate and bitRate in the same unit)
   and lays overSampRate points on each bit; resultSize is at least writeDataSize * overSampRate. Averaging folds the
   record into one period of aveSize samples. */
int32_t tracefold_resampleWaveform(int32_t waveSize, const double* wave, int32_t writeDataSize,
                                   const int32_t* writeData, double sampleRate, double bitRate, int32_t overSampRate,
                                   int32_t resultSize, double* result);
int32_t tracefold_waveAverage(int32_t waveSize, const double* wave, int32_t aveSize, double* aveData);

/* One period of a pattern with a positive and a negative pulse. The threshold is the fraction of the amplitude, 0 to 1,
   at which a pulse width is taken. */
int32_t tracefold_waveTaa_Q(int32_t waveSize, const double* wave, double* taa, double* taaPlus, double* taaMinus,
                            double* taaAsymmetry);
int32_t tracefold_wavePw_Q(int32_t waveSize, const double* wave, int32_t overSampRate, double threshold, double* pw,
                           double* pwPlus, double* pwMinus, double* pwAsymmetry);
int32_t tracefold_waveBaseLine_Q(int32_t waveSize, const double* wave, double* baseLine, double* baseLine1,
                                 double* baseLine2, double* baseLineDiff);
int32_t tracefold_waveTimAsym_Q(int32_t waveSize, const double* wave, int32_t overSampRate, double* timeAsym,
                                double* timeAsym1, double* timeAsym2);

/* All of the above at once: amplitudes (positive, negative, sum, asymmetry), pulse widths (positive, negative, mean,
   asymmetry), baseline levels (after the positive peak, after the negative peak, mean, difference): 4 values each;
   timing (asymmetry, positive to negative peak, negative to positive peak): 3 values. */
int32_t tracefold_waveParam_Q(int32_t waveSize, const double* wave, int32_t overSampRate, double threshold,
                              double* row0, double* row1, double* row2, double* row3);

/* Signal-to-noise ratio in dB, -200 to 200, of a record that repeats every nCycle samples. */
int32_t tracefold_waveAcSnr_Q(int32_t waveSize, const double* wave, int32_t nCycle, double* snr);

/* Dipulse response of one period, waveSize points, and the transition shift read from it at a bit position. waveSize is
   writeDataSize * overSampRate; a pattern with an odd number of transitions is given twice in a row. */
int32_t tracefold_waveDipulse_Q(int32_t waveSize, const double* wave, int32_t writeDataSize, const int32_t* writeData,
                                int32_t overSampRate, double* dipulseX, double* dipulseY);
int32_t tracefold_waveDeNlts_Q(int32_t waveSize, const double* wave, int32_t writeDataSize, const int32_t* writeData,
                               int32_t overSampRate, double bitPosition, double* nlts);

/* Autocorrelation of one period, waveSize points, and the transition shift read from it at a bit position. */
int32_t tracefold_waveCorrelation_Q(int32_t waveSize, const double* wave, int32_t overSampRate, double* corrX,
                                    double* corrY);
int32_t tracefold_waveTcNlts_Q(int32_t waveSize, const double* wave, int32_t overSampRate, double bitPosition,
                               double* nlts);

/* The same from two periods of a longer record, so that noise doesn't count as signal. The correlation takes at least
   four periods of corrSize samples and returns corrSize points, the shift at least three of patternSize samples. */
int32_t tracefold_waveCorrelation2_Q(int32_t waveSize, const double* wave, int32_t overSampRate, int32_t corrSize,
                                     double* corrX, double* corrY);
int32_t tracefold_waveTcNlts2_Q(int32_t waveSize, const double* wave, int32_t overSampRate, int32_t patternSize,
                                double bitPosition, double* nlts);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
