/* Driver of the K7163 data generator module of revisions A and B.
   Every function returns 0 or a negative status. Times are in seconds, bit rates in bit/s. Text buffers hold 256
   characters. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session, errors, identification and self test. */
int32_t tkr7163_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t tkr7163_close(uint32_t session);
int32_t tkr7163_reset(uint32_t session);
int32_t tkr7163_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7163_error_query(uint32_t session, int32_t* code, char* text);
int32_t tkr7163_error_message(uint32_t session, int32_t status, char* text);
int32_t tkr7163_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t tkr7163_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);

/* Installed options. Category 0 is the bit rate: 1 and 4 name its two options. Category 1 is the precompensation:
   0 not installed. */
int32_t tkr7163_opt_Q(uint32_t session, int16_t category, int16_t* option);
int32_t tkr7163_chanBitRateRang_Q(uint32_t session, double* minimum, double* maximum);

/* Write without a sequence: freely, freely with the gates opened by each trigger, or for a number of gates. */
int32_t tkr7163_initFrun(uint32_t session, double bitRate, int16_t dataSegment, double value1, double value2,
                         double value3, double value4);
int32_t tkr7163_aborFrun(uint32_t session);
int32_t tkr7163_initTrigFrun(uint32_t session, double bitRate, int16_t dataSegment, double aperture, double value2,
                             double value3, double value4, double value5, double delay);
int32_t tkr7163_initImm(uint32_t session, int32_t gates, double bitRate, int16_t dataSegment, double aperture,
                        double value2, double value3, double value4, double value5, double delay);
int32_t tkr7163_initCont(uint32_t session, uint16_t on);
int32_t tkr7163_initCont_Q(uint32_t session, uint16_t* on);
int32_t tkr7163_wai(uint32_t session);
int32_t tkr7163_abor(uint32_t session);

/* Clocks. */
int32_t tkr7163_clocRefSour(uint32_t session, int16_t source);
int32_t tkr7163_clocRefSour_Q(uint32_t session, int16_t* source);
int32_t tkr7163_clocRefPortSour(uint32_t session, int16_t source);
int32_t tkr7163_clocDiv(uint32_t session, int16_t divider);
int32_t tkr7163_clocDiv_Q(uint32_t session, int16_t* divider);

/* Data segments: bit patterns in the module, known by their numbers. Packed bits stand eight a byte, most significant
   first, at most 130480 of them. */
int32_t tkr7163_prePatt(uint32_t session, int16_t period, int16_t wordLength);
int32_t tkr7163_prePatt_Q(uint32_t session, int16_t* period, int16_t* wordLength);
int32_t tkr7163_segErase(uint32_t session, int16_t* dataSegment, int16_t polarity);
int32_t tkr7163_segErase_Q(uint32_t session, int16_t dataSegment, int16_t* polarity);
int32_t tkr7163_segRep(uint32_t session, int16_t* dataSegment, int16_t period);
int32_t tkr7163_segRep_Q(uint32_t session, int16_t dataSegment, int16_t* period);
int32_t tkr7163_segChir(uint32_t session, int16_t* dataSegment, int16_t start, int16_t stop);
int32_t tkr7163_segChir_Q(uint32_t session, int16_t dataSegment, int16_t* start, int16_t* stop);
int32_t tkr7163_segPran(uint32_t session, int16_t* dataSegment, int32_t coefficient, int32_t initialValue,
                        int16_t modulation);
int32_t tkr7163_segPran_Q(uint32_t session, int16_t dataSegment, int32_t* coefficient, int32_t* initialValue,
                          int16_t* modulation);
int32_t tkr7163_segHarmElim(uint32_t session, int16_t* dataSegment);
int32_t tkr7163_segBloc(uint32_t session, int16_t* dataSegment, int32_t bitCount, const uint8_t* packedBits);
int32_t tkr7163_segBloc_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits);
int32_t tkr7163_segCle(uint32_t session, int16_t dataSegment);
int32_t tkr7163_segType_Q(uint32_t session, int16_t dataSegment, int16_t* kind);
int32_t tkr7163_segChanBitData_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits);
int32_t tkr7163_segBankBitData_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits);

/* Write precompensation of the bit patterns 1 to 3. */
int32_t tkr7163_prec(uint32_t session, int16_t pattern, int16_t count, const int16_t* values);
int32_t tkr7163_prec_Q(uint32_t session, int16_t pattern, int16_t* count, int16_t* values);

/* Output, gate and trigger. */
int32_t tkr7163_outpStat(uint32_t session, uint16_t on);
int32_t tkr7163_outpStat_Q(uint32_t session, uint16_t* on);
int32_t tkr7163_outp(uint32_t session, int16_t level);
int32_t tkr7163_outp_Q(uint32_t session, int16_t* level);
int32_t tkr7163_outpFfl(uint32_t session, uint16_t on);
int32_t tkr7163_outpFfl_Q(uint32_t session, uint16_t* on);
int32_t tkr7163_dataSour(uint32_t session, int16_t source);
int32_t tkr7163_dataSour_Q(uint32_t session, int16_t* source);
int32_t tkr7163_gatePol(uint32_t session, int16_t polarity);
int32_t tkr7163_gatePol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7163_trigPol(uint32_t session, int16_t polarity);
int32_t tkr7163_trigPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7163_trigSour(uint32_t session, int16_t source);
int32_t tkr7163_trigSour_Q(uint32_t session, int16_t* source);
int32_t tkr7163_measDCV_Q(uint32_t session, int16_t channel, double* volts);

/* Sequence segments: the values that one setting takes point by point. */
int32_t tkr7163_seqSegChanBitRate(uint32_t session, uint32_t* segment, int16_t count, const double* bitRates);
int32_t tkr7163_seqSegChanBitRateRedef(uint32_t session, uint32_t segment, int16_t count, const double* bitRates);
int32_t tkr7163_seqSegChanBitRate_Q(uint32_t session, uint32_t segment, int16_t* count, double* bitRates);
int32_t tkr7163_seqSegChanBitRateDel(uint32_t session, uint32_t segment);
int32_t tkr7163_seqSegDataSeg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* dataSegments);
int32_t tkr7163_seqSegDataSegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* dataSegments);
int32_t tkr7163_seqSegDataSeg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* dataSegments);
int32_t tkr7163_seqSegDataSegDel(uint32_t session, uint32_t segment);
int32_t tkr7163_seqSegAper(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t tkr7163_seqSegAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t tkr7163_seqSegAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t tkr7163_seqSegAperDel(uint32_t session, uint32_t segment);
int32_t tkr7163_seqSegTrigDel(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t tkr7163_seqSegTrigDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t tkr7163_seqSegTrigDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t tkr7163_seqSegTrigDelDel(uint32_t session, uint32_t segment);
int32_t tkr7163_seqSegPrecVal(uint32_t session, uint32_t* segment, int16_t count, const double* values);
int32_t tkr7163_seqSegPrecValRedef(uint32_t session, uint32_t segment, int16_t count, const double* values);
int32_t tkr7163_seqSegPrecVal_Q(uint32_t session, uint32_t segment, int16_t* count, double* values);
int32_t tkr7163_seqSegPrecValDel(uint32_t session, uint32_t segment);

/* Sequences: every step has a number of points and one segment of each kind. The second start repeats the sequence
   until abor. */
int32_t tkr7163_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* points,
                    const uint32_t* bitRateSegments, const uint32_t* dataSegments, const uint32_t* apertureSegments,
                    const uint32_t* prec0Segments, const uint32_t* prec1Segments, const uint32_t* prec2Segments,
                    const uint32_t* prec3Segments, const uint32_t* delaySegments);
int32_t tkr7163_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* points, uint32_t* bitRateSegments,
                      uint32_t* dataSegments, uint32_t* apertureSegments, uint32_t* prec0Segments,
                      uint32_t* prec1Segments, uint32_t* prec2Segments, uint32_t* prec3Segments,
                      uint32_t* delaySegments);
int32_t tkr7163_seqDel(uint32_t session, uint32_t sequence);
int32_t tkr7163_initImmSeq(uint32_t session, uint32_t sequence);
int32_t tkr7163_initImmSeqFrun(uint32_t session, uint32_t sequence);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
