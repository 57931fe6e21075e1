/* Amplitudes and what is made of them: track average amplitude (TAA), pulse width, baseline, narrow-band amplitude,
   overwrite and polarity. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* What the parametric module is to expect. Amplitudes beyond its range are limited, a width beyond it is refused. */
int32_t tkr7300_taaReference(uint32_t session, double amplitude);
int32_t tkr7300_taaReference_Q(uint32_t session, double* amplitude);
int32_t tkr7300_pwReference(uint32_t session, double width);
int32_t tkr7300_pwReference_Q(uint32_t session, double* width);
int32_t tkr7300_pwReferenceRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300_baselineReference(uint32_t session, double amplitude);
int32_t tkr7300_baselineReference_Q(uint32_t session, double* amplitude);

/* Thresholds are fractions of the peak, 0.2 to 0.8: in mode 1 of the one measured, in mode 2 of the reference. The
   baseline is sampled at a phase of -90 to 90 degrees. */
int32_t tkr7300_pwThreshold(uint32_t session, double threshold, int16_t mode);
int32_t tkr7300_pwThreshold_Q(uint32_t session, double* threshold, int16_t* mode);
int32_t tkr7300_baselinePllThreshold(uint32_t session, double threshold, int16_t mode);
int32_t tkr7300_baselinePllThreshold_Q(uint32_t session, double* threshold, int16_t* mode);
int32_t tkr7300_baselineSamplingPhase(uint32_t session, double phase);
int32_t tkr7300_baselineSamplingPhase_Q(uint32_t session, double* phase);

/* The narrow-band amplitude is the analyser's level at one frequency: in mode 0, as at first, at that of the
   selected pattern; in mode 1 at the one that was set or last worked out. */
int32_t tkr7300_narrowBandTaaFrequencyMode(uint32_t session, int16_t mode);
int32_t tkr7300_narrowBandTaaFrequencyMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_narrowBandTaaFrequency(uint32_t session, double frequency);
int32_t tkr7300_narrowBandTaaFrequency_Q(uint32_t session, double* frequency);
int32_t tkr7300_narrowBandTaaFrequencyRange_Q(uint32_t session, double* minimum, double* maximum);

/* Its band width, at first 10 kHz, is rounded down to 3, 5, 10, 20, 40 or 100 kHz; on the optional analyser to 10,
   30, 100 or 300 kHz, 1 or 3 MHz. The sampling time mode is 0 or 1. */
int32_t tkr7300_narrowBandTaaBandWidth(uint32_t session, double bandWidth);
int32_t tkr7300_narrowBandTaaBandWidth_Q(uint32_t session, double* bandWidth);
int32_t tkr7300_narrowBandTaaOptSaBandWidth(uint32_t session, double bandWidth);
int32_t tkr7300_narrowBandTaaOptSaBandWidth_Q(uint32_t session, double* bandWidth);
int32_t tkr7300_narrowBandTaaSamplingTimeMode(uint32_t session, int16_t mode);
int32_t tkr7300_narrowBandTaaSamplingTimeMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_calibrateNarrowBandTaa(uint32_t session);

/* Overwrite first erases at this distance on both sides: 0 to the largest track offset, at first 5e-8. */
int32_t tkr7300_overwriteEraseOffset(uint32_t session, double offset);
int32_t tkr7300_overwriteEraseOffset_Q(uint32_t session, double* offset);

/* The pattern that shows the polarity. In mode 0, as at first, it is an isolated pulse and a tribit, each in a
   period of the isolated-pulse pattern. Choose mode 1 before you load 1 to 130048 bits of your own, in a format of
   pattern.h. The query's buffer holds the whole pattern and the closing zero. */
int32_t tkr7300_absolutePolarityPatternMode(uint32_t session, int16_t mode);
int32_t tkr7300_absolutePolarityPatternMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_absolutePolarityPattern(uint32_t session, int16_t format, int32_t bits, const char* text);
int32_t tkr7300_absolutePolarityPattern_Q(uint32_t session, int16_t format, int32_t* bits, char* text);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
