/* Amplitudes and what is made of them: track average amplitude (TAA), pulse width, baseline, narrow-band amplitude,
   overwrite and polarity.

   Each measurement has a `measure` function that runs it, a `setup` function that keeps it for tkr7300_measure, and
   queries that read its results until another has run (then tkr7300_ERROR_DATA_CORRUPT). It takes one value in each of
   `averages` revolutions: `DataSize_Q` gives their number, `Data_Q` the values, `Statistic_Q` their mean, extremes and
   standard deviation. The sequence type says what comes before the reads: 0 erase and write, 1 write, 2 nothing.
   Amplitudes are volts at the head. A quotient whose divisor was measured as 0 is 9.91e37.

   The narrow-band amplitude, both overwrites, NLTS and partial erasure need the analyser, the others the parametric
   module. Without it a `measure` function may return 0; its queries answer tkr7300_ERROR_DATA_CORRUPT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* What the parametric module is to expect. Amplitudes beyond its range are limited, a width beyond it is refused. In
   measurement mode 0 (head.h) the width is that of the isolated pulse that is expected, whatever was set here. */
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

/* The amplitude of the selected pattern, 1 to 100 averages. Each is a pair, of the positive and the negative pulses.
   Data types: 1 their sum, 2 the first, 3 the second, 4 the asymmetry (first - second) / (first + second). Raw data are
   points along the track; the modulation is their spread, their rise and their fall, as shares of their mean. */
int32_t tkr7300_measureTaa(uint32_t session, int16_t seqType, int16_t averages);
int32_t tkr7300_setupTaa(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle);
int32_t tkr7300_taa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry);
int32_t tkr7300_taaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_taaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_taaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                               double* deviation);
int32_t tkr7300_taaRawDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_taaRawData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_taaRawStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                  double* deviation);
int32_t tkr7300_taaModulation_Q(uint32_t session, double* modulation, double* positive, double* negative);

/* The pulse width in seconds, likewise. Data types: 5 the mean of the pair, 6 the first, 7 the second, 8 the asymmetry.
 */
int32_t tkr7300_measurePw(uint32_t session, int16_t seqType, int16_t averages);
int32_t tkr7300_setupPw(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle);
int32_t tkr7300_pw_Q(uint32_t session, double* width, double* first, double* second, double* asymmetry);
int32_t tkr7300_pwDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_pwData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_pwStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                              double* deviation);
int32_t tkr7300_pwRawDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_pwRawData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_pwRawStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                 double* deviation);

/* The baseline, likewise. Data types: 9 the mean of the pair, 10 the first, 11 the second, 12 their difference. The
   three arrays of the histogram hold 256 bins. */
int32_t tkr7300_measureBaseline(uint32_t session, int16_t seqType, int16_t averages);
int32_t tkr7300_setupBaseline(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle);
int32_t tkr7300_baseline_Q(uint32_t session, double* baseline, double* first, double* second, double* difference);
int32_t tkr7300_baselineDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_baselineData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_baselineStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum, double* maximum,
                                    double* deviation);
int32_t tkr7300_baselineHistogram_Q(uint32_t session, double* levels, int32_t* firstCounts, int32_t* secondCounts);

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

/* Its measurement, 1 to 50 averages, in volts rms. Raw data are the analyser's trace over the time of a revolution;
   only the analyser module has one, the others answer tkr7300_ERROR_NSUP_FUNC. */
int32_t tkr7300_measureNarrowBandTaa(uint32_t session, int16_t seqType, int16_t averages);
int32_t tkr7300_setupNarrowBandTaa(uint32_t session, int16_t seqType, int16_t averages, int32_t* handle);
int32_t tkr7300_narrowBandTaa_Q(uint32_t session, double* amplitude);
int32_t tkr7300_narrowBandTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_narrowBandTaaData_Q(uint32_t session, double* values);
int32_t tkr7300_narrowBandTaaStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                         double* deviation);
int32_t tkr7300_narrowBandTaaRawDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_narrowBandTaaRawData_Q(uint32_t session, double* times, double* amplitudes);
int32_t tkr7300_narrowBandTaaRawStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                            double* deviation);

/* Overwrite first erases at this distance on both sides: 0 to the largest track offset, at first 5e-8. */
int32_t tkr7300_overwriteEraseOffset(uint32_t session, double offset);
int32_t tkr7300_overwriteEraseOffset_Q(uint32_t session, double* offset);

/* What is left of the overwrite's low-frequency pattern under its high-frequency one, in dB; 1 to 25 averages. They are
   averaged as ratios of amplitudes, and the deviation stays such a ratio. */
int32_t tkr7300_measureOverwrite(uint32_t session, int16_t averages);
int32_t tkr7300_setupOverwrite(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_overwrite_Q(uint32_t session, double* decibels);
int32_t tkr7300_overwriteDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_overwriteData_Q(uint32_t session, double* values);
int32_t tkr7300_overwriteStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                     double* deviation);

/* The same where only the middle one of each gapSectors + 1 sectors is written; that must divide the 2 to 80 sectors.
   The analyser also hears the noise of the gaps, so long ones make the result worse, the less so the narrower its band
   width. Raw data are its traces in dBm, before the overwrite and in each revolution, from 0 on, after it. */
int32_t tkr7300_measureSectoredOverwrite(uint32_t session, int16_t sectors, int16_t gapSectors, int16_t averages);
int32_t tkr7300_setupSectoredOverwrite(uint32_t session, int16_t sectors, int16_t gapSectors, int16_t averages,
                                       int32_t* handle);
int32_t tkr7300_sectoredOverwrite_Q(uint32_t session, double* decibels);
int32_t tkr7300_sectoredOverwriteDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_sectoredOverwriteData_Q(uint32_t session, double* values);
int32_t tkr7300_sectoredOverwriteStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                             double* deviation);
int32_t tkr7300_sectoredOverwriteRawDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_sectoredOverwriteReferenceRawData_Q(uint32_t session, double* levels);
int32_t tkr7300_sectoredOverwriteResidualRawData_Q(uint32_t session, int16_t revolution, double* levels);

/* The non-linear transition shift from the fifth harmonic, in bits; 1 to 25 averages. */
int32_t tkr7300_measureNlts5th(uint32_t session, int16_t averages);
int32_t tkr7300_setupNlts5th(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_nlts5th_Q(uint32_t session, double* shift);
int32_t tkr7300_nlts5thDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_nlts5thData_Q(uint32_t session, double* values);
int32_t tkr7300_nlts5thStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum, double* deviation);

/* How much transitions in neighbouring bits erase each other, 0 for not at all; 1 to 25 averages. */
int32_t tkr7300_measurePartialErasure(uint32_t session, int16_t averages);
int32_t tkr7300_setupPartialErasure(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_partialErasure_Q(uint32_t session, double* erasure);
int32_t tkr7300_partialErasureDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_partialErasureData_Q(uint32_t session, double* values);
int32_t tkr7300_partialErasureStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                          double* deviation);

/* The amplitude of the high-frequency pattern over that of the low-frequency one; 1 to 50 averages. */
int32_t tkr7300_measureResolution(uint32_t session, int16_t averages);
int32_t tkr7300_setupResolution(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_resolution_Q(uint32_t session, double* resolution);
int32_t tkr7300_resolutionDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_resolutionData_Q(uint32_t session, double* values);
int32_t tkr7300_resolutionStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                      double* deviation);

/* The amplitudes of the high-frequency, low-frequency and isolated-pulse patterns and the width of that pulse, in one
   run of 1 to 50 averages. The ratio is the first over the second, or 0. Each has the queries of the TAA or the width.
 */
int32_t tkr7300_measureParametric(uint32_t session, int16_t averages);
int32_t tkr7300_setupParametric(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_parametric_Q(uint32_t session, double* hfTaa, double* lfTaa, double* isolatedPulseTaa, double* width,
                             void* unused, double* ratio);
int32_t tkr7300_parametricHfTaa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry);
int32_t tkr7300_parametricHfTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_parametricHfTaaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_parametricHfTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                           double* maximum, double* deviation);
int32_t tkr7300_parametricLfTaa_Q(uint32_t session, double* taa, double* first, double* second, double* asymmetry);
int32_t tkr7300_parametricLfTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_parametricLfTaaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_parametricLfTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                           double* maximum, double* deviation);
int32_t tkr7300_parametricIsolatedPulseTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                             double* asymmetry);
int32_t tkr7300_parametricIsolatedPulseTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_parametricIsolatedPulseTaaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_parametricIsolatedPulseTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                                      double* maximum, double* deviation);
int32_t tkr7300_parametricPw_Q(uint32_t session, double* width, double* first, double* second, double* asymmetry);
int32_t tkr7300_parametricPwDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_parametricPwData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_parametricPwStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                        double* maximum, double* deviation);

/* The pattern that shows the polarity. In mode 0, as at first, it is an isolated pulse and a tribit, each in a
   period of the isolated-pulse pattern. Choose mode 1 before you load 1 to 130048 bits of your own, in a format of
   pattern.h. The query's buffer holds the whole pattern and the closing zero. */
int32_t tkr7300_absolutePolarityPatternMode(uint32_t session, int16_t mode);
int32_t tkr7300_absolutePolarityPatternMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300_absolutePolarityPattern(uint32_t session, int16_t format, int32_t bits, const char* text);
int32_t tkr7300_absolutePolarityPattern_Q(uint32_t session, int16_t format, int32_t* bits, char* text);

/* Its measurement, 1 to 50 averages. With r1 and r2 for what the two halves of that pattern keep of an isolated
   pulse's, the polarity is (r1 - r2) / (r1 + r2): its sign turns when the head is connected the other way round. */
int32_t tkr7300_measureAbsolutePolarity(uint32_t session, int16_t averages);
int32_t tkr7300_setupAbsolutePolarity(uint32_t session, int16_t averages, int32_t* handle);
int32_t tkr7300_absolutePolarity_Q(uint32_t session, double* polarity, double* isolatedPulseTaa);
int32_t tkr7300_absolutePolarityIsolatedPulseTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                                   double* asymmetry);
int32_t tkr7300_absolutePolarityIsolatedPulseTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_absolutePolarityIsolatedPulseTaaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_absolutePolarityIsolatedPulseTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean,
                                                            double* minimum, double* maximum, double* deviation);
int32_t tkr7300_absolutePolarityTribitTaa_Q(uint32_t session, double* taa, double* first, double* second,
                                            double* asymmetry);
int32_t tkr7300_absolutePolarityTribitTaaDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_absolutePolarityTribitTaaData_Q(uint32_t session, int16_t dataType, double* values);
int32_t tkr7300_absolutePolarityTribitTaaStatistic_Q(uint32_t session, int16_t dataType, double* mean, double* minimum,
                                                     double* maximum, double* deviation);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
