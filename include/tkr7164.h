/* Driver of the K7164 parametric module, which measures the read signal of a track: average amplitude (TAA),
   pulse width, baseline and noise, one pair of results for each trigger. Amplitudes are volts at the module's
   input, times are seconds, rates are channel bits in a second. Every function returns 0, a negative error or a
   positive warning; all but init take the session first. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. A text buffer holds 256 characters. */
int32_t tkr7164_init(const char* resource, uint16_t identify, uint16_t reset, uint32_t* session);
int32_t tkr7164_close(uint32_t session);
int32_t tkr7164_reset(uint32_t session);
int32_t tkr7164_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7164_error_query(uint32_t session, int32_t* code, char* message);
int32_t tkr7164_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7164_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
int32_t tkr7164_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);

/* References that the measurements expect: positive and negative peak, highest and lowest baseline, pulse width. */
int32_t tkr7164_taaRef(uint32_t session, double positive, double negative);
int32_t tkr7164_taaRef_Q(uint32_t session, double* positive, double* negative);
int32_t tkr7164_taaRefRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_baseRef(uint32_t session, double positive, double negative);
int32_t tkr7164_baseRef_Q(uint32_t session, double* positive, double* negative);
int32_t tkr7164_baseRefRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_pwRef(uint32_t session, double width);
int32_t tkr7164_pwRef_Q(uint32_t session, double* width);
int32_t tkr7164_pwRefRange_Q(uint32_t session, double* minimum, double* maximum);

/* Thresholds are fractions of the peak: of the one measured (automatic 1) or of the reference (0). */
int32_t tkr7164_pwThr(uint32_t session, double threshold, uint16_t automatic);
int32_t tkr7164_pwThr_Q(uint32_t session, double* threshold, uint16_t* automatic);
int32_t tkr7164_basePllThr(uint32_t session, double threshold, uint16_t automatic);
int32_t tkr7164_basePllThr_Q(uint32_t session, double* threshold, uint16_t* automatic);
int32_t tkr7164_basePllRefSour(uint32_t session, int16_t source);
int32_t tkr7164_basePllRefSour_Q(uint32_t session, int16_t* source);
int32_t tkr7164_baseSampPhas(uint32_t session, double degrees);
int32_t tkr7164_baseSampPhas_Q(uint32_t session, double* degrees);

/* Noise measurements: full scale in volts, centre frequency in Hz. */
int32_t tkr7164_noiseRange(uint32_t session, double range);
int32_t tkr7164_noiseRange_Q(uint32_t session, double* range);
int32_t tkr7164_noiseFreq(uint32_t session, double frequency);
int32_t tkr7164_noiseFreq_Q(uint32_t session, double* frequency);

/* Trigger line 0 to 7; polarity 0 or 1. */
int32_t tkr7164_trigSour(uint32_t session, int16_t line);
int32_t tkr7164_trigSour_Q(uint32_t session, int16_t* line);
int32_t tkr7164_trigPol(uint32_t session, int16_t polarity);
int32_t tkr7164_trigPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7164_gatePol(uint32_t session, int16_t polarity);
int32_t tkr7164_gatePol_Q(uint32_t session, int16_t* polarity);

/* Ranges of the segment values. */
int32_t tkr7164_inpRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_chanBitRateRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_repPerRange_Q(uint32_t session, int16_t* minimum, int16_t* maximum);
int32_t tkr7164_trigDelRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_gateAperRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7164_histAperRange_Q(uint32_t session, double* minimum, double* maximum);

/* Segments: lists of values, one for each trigger. A segment that a sequence uses can't be deleted.
   Measurements (MeasPar): 0 TAA, 1 baseline, 2 pulse width, 16 noise of the peaks, 17 noise of the baseline. */
int32_t tkr7164_seqSegMeasPar(uint32_t session, uint32_t* segment, int16_t count, const int16_t* measurements);
int32_t tkr7164_seqSegMeasParRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* measurements);
int32_t tkr7164_seqSegMeasPar_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* measurements);
int32_t tkr7164_seqSegMeasParDel(uint32_t session, uint32_t segment);
int32_t tkr7164_seqSegChanBitRate(uint32_t session, uint32_t* segment, int16_t count, const double* rates);
int32_t tkr7164_seqSegChanBitRateRedef(uint32_t session, uint32_t segment, int16_t count, const double* rates);
int32_t tkr7164_seqSegChanBitRate_Q(uint32_t session, uint32_t segment, int16_t* count, double* rates);
int32_t tkr7164_seqSegChanBitRateDel(uint32_t session, uint32_t segment);
int32_t tkr7164_seqSegChanBitRepPer(uint32_t session, uint32_t* segment, int16_t count, const int16_t* bits);
int32_t tkr7164_seqSegChanBitRepPerRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* bits);
int32_t tkr7164_seqSegChanBitRepPer_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* bits);
int32_t tkr7164_seqSegChanBitRepPerDel(uint32_t session, uint32_t segment);
int32_t tkr7164_seqSegAper(uint32_t session, uint32_t* segment, int16_t count, const double* apertures);
int32_t tkr7164_seqSegAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* apertures);
int32_t tkr7164_seqSegAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* apertures);
int32_t tkr7164_seqSegAperDel(uint32_t session, uint32_t segment);
int32_t tkr7164_seqSegTrigDel(uint32_t session, uint32_t* segment, int16_t count, const double* delays);
int32_t tkr7164_seqSegTrigDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* delays);
int32_t tkr7164_seqSegTrigDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays);
int32_t tkr7164_seqSegTrigDelDel(uint32_t session, uint32_t segment);
int32_t tkr7164_seqSegRang(uint32_t session, uint32_t* segment, int16_t count, const double* ranges);
int32_t tkr7164_seqSegRangRedef(uint32_t session, uint32_t segment, int16_t count, const double* ranges);
int32_t tkr7164_seqSegRang_Q(uint32_t session, uint32_t segment, int16_t* count, double* ranges);
int32_t tkr7164_seqSegRangDel(uint32_t session, uint32_t segment);

/* Sequences: `count` steps, each measures points[i] triggers with one segment of every kind. */
int32_t tkr7164_seq(uint32_t session, uint32_t* sequence, int16_t count, const int16_t* points, const uint32_t* measPar,
                    const uint32_t* chanBitRate, const uint32_t* chanBitRepPer, const uint32_t* aper,
                    const uint32_t* trigDel, const uint32_t* rang);
int32_t tkr7164_seq_Q(uint32_t session, uint32_t sequence, int16_t* count, int16_t* points, uint32_t* measPar,
                      uint32_t* chanBitRate, uint32_t* chanBitRepPer, uint32_t* aper, uint32_t* trigDel,
                      uint32_t* rang);
int32_t tkr7164_seqDel(uint32_t session, uint32_t sequence);
/* What a step does with a segment shorter than its points: 0 repeats the last value, 1 starts the segment again. */
int32_t tkr7164_segLoopMode(uint32_t session, uint16_t mode);
/* Parts of each gate that are measured on their own as well, one behind the other and given in seconds; at most 16. */
int32_t tkr7164_subseg(uint32_t session, int16_t count, const double* lengths);
int32_t tkr7164_subseg_Q(uint32_t session, int16_t* count, double* lengths);

/* Measuring. The histogram samples the baseline `samples` times; `range` is its full scale. */
int32_t tkr7164_initImmSeq(uint32_t session, uint32_t sequence);
int32_t tkr7164_initHistSample(uint32_t session, int32_t samples, double triggerDelay, double aperture, double range);
int32_t tkr7164_wai(uint32_t session);
int32_t tkr7164_abor(uint32_t session);

/* Results: one pair and one status for each point of the sequence, for positive and negative pulses. Raw data are
   the pairs along the track at the last point, at most 4096; a histogram has 256 bins. */
int32_t tkr7164_fetch_Q(uint32_t session, int16_t* points, double* positive, double* negative);
int32_t tkr7164_fetchSubseg_Q(uint32_t session, int16_t subsegment, int16_t* points, double* positive,
                              double* negative);
int32_t tkr7164_measStat_Q(uint32_t session, int16_t* points, int32_t* statuses);
int32_t tkr7164_calcStat_Q(uint32_t session, int16_t* points, int32_t* statuses);
int32_t tkr7164_fetchTaaRaw_Q(uint32_t session, int16_t* points, double* positive, double* negative);
int32_t tkr7164_fetchPwRaw_Q(uint32_t session, int16_t* points, double* positive, double* negative);
int32_t tkr7164_fetchBaseHist_Q(uint32_t session, double* volts, int32_t* positiveCounts, int32_t* negativeCounts);
int32_t tkr7164_measDCV_Q(uint32_t session, double* volts);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
