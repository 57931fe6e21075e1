/* Driver of the K7163 data generator module (VXI), revisions C and D: produces the write data and
 * the write gate. Every function returns a status, 0 for success. Names ending in _Q read a
 * setting or a result. Text outputs hold 256 characters unless a comment says otherwise.
 * One thread at a time uses a session, but for abort, wait, error query and close.
 */
#ifndef VMXT7163_H
#define VMXT7163_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Called with every error that the session records, before the failing function returns. */
typedef void (*vmxt7163_ErrorCallback)(uint32_t session, int32_t status, void* userData);

/* Session, identification and errors */
int32_t vmxt7163_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t vmxt7163_close(uint32_t session);
int32_t vmxt7163_reset(uint32_t session);
int32_t vmxt7163_self_test(uint32_t session, int16_t* result, char* message);
int32_t vmxt7163_error_query(uint32_t session, int32_t* code, char* message);
int32_t vmxt7163_error_message(uint32_t session, int32_t status, char* message);
int32_t vmxt7163_set_error_callback(uint32_t session, vmxt7163_ErrorCallback callback, void* userData);
int32_t vmxt7163_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t vmxt7163_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber);
int32_t vmxt7163_board_rev_Q(uint32_t session, char* boardRevision);

/* Channel bit rate (bit/s) and clocks */
int32_t vmxt7163_chanBitRateImm(uint32_t session, double bitRate);
int32_t vmxt7163_chanBitRate_Q(uint32_t session, double* bitRate);
int32_t vmxt7163_chanBitRateRang_Q(uint32_t session, double* minimum, double* maximum);
int32_t vmxt7163_clocRefSour(uint32_t session, int16_t source);
int32_t vmxt7163_clocRefSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7163_clocOutSour(uint32_t session, int16_t source);
int32_t vmxt7163_clocOutSour_Q(uint32_t session, int16_t* source);

/* Single patterns, periods and lengths in bits. A block pattern is one character "0" or "1" a
 * bit; the query gives as many characters as there are bits, up to 130496, and no terminator. */
int32_t vmxt7163_selPatt(uint32_t session, int16_t pattern);
int32_t vmxt7163_selPatt_Q(uint32_t session, int16_t* pattern);
int32_t vmxt7163_repPatt(uint32_t session, int16_t period);
int32_t vmxt7163_repPatt_Q(uint32_t session, int16_t* period);
int32_t vmxt7163_chirPatt(uint32_t session, int16_t start, int16_t stop);
int32_t vmxt7163_chirPatt_Q(uint32_t session, int16_t* start, int16_t* stop);
int32_t vmxt7163_pranPatt(uint32_t session, int32_t coefficient, int32_t initialValue);
int32_t vmxt7163_pranPatt_Q(uint32_t session, int32_t* coefficient, int32_t* initialValue);
int32_t vmxt7163_blockPatt(uint32_t session, int32_t bitCount, const char* pattern);
int32_t vmxt7163_blockPatt_Q(uint32_t session, int32_t* bitCount, char* pattern);
int32_t vmxt7163_prePatt(uint32_t session, int16_t period, int16_t wordLength);
int32_t vmxt7163_prePatt_Q(uint32_t session, int16_t* period, int16_t* wordLength);
int32_t vmxt7163_preDataPol(uint32_t session, int16_t polarity);
int32_t vmxt7163_preDataPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7163_postDataPol(uint32_t session, int16_t polarity);
int32_t vmxt7163_postDataPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7163_writeDataPolMode(uint32_t session, int16_t mode);
int32_t vmxt7163_writeDataPolMode_Q(uint32_t session, int16_t* mode);

/* Gate and data timing in seconds. An offset moves the data against the gate. */
int32_t vmxt7163_gateDel(uint32_t session, double seconds);
int32_t vmxt7163_gateDel_Q(uint32_t session, double* seconds);
int32_t vmxt7163_gateAper(uint32_t session, double seconds);
int32_t vmxt7163_gateAper_Q(uint32_t session, double* seconds);
int32_t vmxt7163_gateDest(uint32_t session, int16_t destination);
int32_t vmxt7163_gateDest_Q(uint32_t session, int16_t* destination);
int32_t vmxt7163_gateContMode(uint32_t session, int16_t mode);
int32_t vmxt7163_gateContMode_Q(uint32_t session, int16_t* mode);
int32_t vmxt7163_dataDel(uint32_t session, double seconds);
int32_t vmxt7163_dataDel_Q(uint32_t session, double* seconds);
int32_t vmxt7163_dataAper(uint32_t session, double seconds);
int32_t vmxt7163_dataAper_Q(uint32_t session, double* seconds);
int32_t vmxt7163_dataDelOffset(uint32_t session, double seconds);
int32_t vmxt7163_dataDelOffset_Q(uint32_t session, double* seconds);
int32_t vmxt7163_dataAperOffset(uint32_t session, double seconds);
int32_t vmxt7163_dataAperOffset_Q(uint32_t session, double* seconds);

/* Data segments: bit patterns in the module, known by their numbers. Packed bits stand eight a
 * byte, most significant first, at most 130496 of them. */
int32_t vmxt7163_segErase(uint32_t session, int16_t* dataSegment, int16_t polarity);
int32_t vmxt7163_segErase_Q(uint32_t session, int16_t dataSegment, int16_t* polarity);
int32_t vmxt7163_segRep(uint32_t session, int16_t* dataSegment, int16_t period);
int32_t vmxt7163_segRep_Q(uint32_t session, int16_t dataSegment, int16_t* period);
int32_t vmxt7163_segChir(uint32_t session, int16_t* dataSegment, int16_t start, int16_t stop);
int32_t vmxt7163_segChir_Q(uint32_t session, int16_t dataSegment, int16_t* start, int16_t* stop);
int32_t vmxt7163_segPran(uint32_t session, int16_t* dataSegment, int32_t coefficient, int32_t initialValue,
                         int16_t modulation);
int32_t vmxt7163_segPran_Q(uint32_t session, int16_t dataSegment, int32_t* coefficient, int32_t* initialValue,
                           int16_t* modulation);
int32_t vmxt7163_segHarmElim(uint32_t session, int16_t* dataSegment);
int32_t vmxt7163_segBloc(uint32_t session, int16_t* dataSegment, int32_t bitCount, const uint8_t* packedBits);
int32_t vmxt7163_segBloc_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits);
int32_t vmxt7163_segCle(uint32_t session, int16_t dataSegment);
int32_t vmxt7163_segDataSel(uint32_t session, int16_t dataSegment);
int32_t vmxt7163_segDataSel_Q(uint32_t session, int16_t* dataSegment);
int32_t vmxt7163_segType_Q(uint32_t session, int16_t dataSegment, int16_t* kind);
int32_t vmxt7163_segChanBitData_Q(uint32_t session, int16_t dataSegment, int32_t* bitCount, uint8_t* packedBits);

/* Sequence segments: the values that one setting takes point by point, at most 1024 */
int32_t vmxt7163_seqSegChanBitRate(uint32_t session, uint32_t* segment, int16_t count, const double* bitRates);
int32_t vmxt7163_seqSegChanBitRateRedef(uint32_t session, uint32_t segment, int16_t count, const double* bitRates);
int32_t vmxt7163_seqSegChanBitRate_Q(uint32_t session, uint32_t segment, int16_t* count, double* bitRates);
int32_t vmxt7163_seqSegChanBitRateDel(uint32_t session, uint32_t segment);
int32_t vmxt7163_seqSegDataSeg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* dataSegments);
int32_t vmxt7163_seqSegDataSegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* dataSegments);
int32_t vmxt7163_seqSegDataSeg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* dataSegments);
int32_t vmxt7163_seqSegDataSegDel(uint32_t session, uint32_t segment);
int32_t vmxt7163_seqSegGateDel(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegGateDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegGateDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t vmxt7163_seqSegGateDelDel(uint32_t session, uint32_t segment);
int32_t vmxt7163_seqSegGateAper(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegGateAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegGateAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t vmxt7163_seqSegGateAperDel(uint32_t session, uint32_t segment);
int32_t vmxt7163_seqSegDataDel(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegDataDelRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegDataDel_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t vmxt7163_seqSegDataDelDel(uint32_t session, uint32_t segment);
int32_t vmxt7163_seqSegDataAper(uint32_t session, uint32_t* segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegDataAperRedef(uint32_t session, uint32_t segment, int16_t count, const double* seconds);
int32_t vmxt7163_seqSegDataAper_Q(uint32_t session, uint32_t segment, int16_t* count, double* seconds);
int32_t vmxt7163_seqSegDataAperDel(uint32_t session, uint32_t segment);

/* Sequences: every step has a number of points and one segment of each kind */
int32_t vmxt7163_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* points,
                     const uint32_t* bitRateSegments, const uint32_t* dataSegments, const uint32_t* gateDelaySegments,
                     const uint32_t* gateApertureSegments, const uint32_t* dataDelaySegments,
                     const uint32_t* dataApertureSegments);
int32_t vmxt7163_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* points, uint32_t* bitRateSegments,
                       uint32_t* dataSegments, uint32_t* gateDelaySegments, uint32_t* gateApertureSegments,
                       uint32_t* dataDelaySegments, uint32_t* dataApertureSegments);
int32_t vmxt7163_seqDel(uint32_t session, uint32_t sequence);
int32_t vmxt7163_segLoopMode(uint32_t session, uint16_t on);
int32_t vmxt7163_segLoopMode_Q(uint32_t session, uint16_t* on);

/* Trigger and output. A trigger count of -1 never ends. */
int32_t vmxt7163_trigSour(uint32_t session, int16_t source);
int32_t vmxt7163_trigSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7163_trigCoun(uint32_t session, int32_t count);
int32_t vmxt7163_trigCoun_Q(uint32_t session, int32_t* count);
int32_t vmxt7163_trigImm(uint32_t session);
int32_t vmxt7163_initCont(uint32_t session, uint16_t on);
int32_t vmxt7163_initCont_Q(uint32_t session, uint16_t* on);
int32_t vmxt7163_initImm(uint32_t session);
int32_t vmxt7163_initImmSeq(uint32_t session, uint32_t sequence);
int32_t vmxt7163_wai(uint32_t session);
int32_t vmxt7163_abor(uint32_t session);
int32_t vmxt7163_initFrun(uint32_t session);
int32_t vmxt7163_aborFrun(uint32_t session);

/* Service: diagnoses */
int32_t vmxt7163_diagPattMem(uint32_t session);
int32_t vmxt7163_diagChanClock(uint32_t session);
int32_t vmxt7163_diagWritGate(uint32_t session);

/* Service: skew calibration */
int32_t vmxt7163_calSkewExec(uint32_t session, double bitRate, int32_t count);
int32_t vmxt7163_calSkewStat(uint32_t session, uint16_t on);
int32_t vmxt7163_calSkewStat_Q(uint32_t session, uint16_t* on);
int32_t vmxt7163_calSkewSour(uint32_t session, int16_t source);
int32_t vmxt7163_calSkewSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7163_calSkewThr(uint32_t session, double threshold);
int32_t vmxt7163_calSkewThr_Q(uint32_t session, double* threshold);
int32_t vmxt7163_calSkewDel(uint32_t session, int32_t delay);
int32_t vmxt7163_calSkewDel_Q(uint32_t session, int32_t* delay);
int32_t vmxt7163_calSkewDelVal(uint32_t session, int32_t value);
int32_t vmxt7163_calSkewDelVal_Q(uint32_t session, int32_t* value);
int32_t vmxt7163_calSkewDelSweRangAuto(uint32_t session, uint16_t on);
int32_t vmxt7163_calSkewDelSweRangAuto_Q(uint32_t session, uint16_t* on);
int32_t vmxt7163_calSkewDelSweRang(uint32_t session, double first, double second);
int32_t vmxt7163_calSkewDelSweRang_Q(uint32_t session, double* first, double* second);
int32_t vmxt7163_calSkewInt(uint32_t session, int32_t interval);
int32_t vmxt7163_calSkewInt_Q(uint32_t session, int32_t* interval);
/* Fills values[firstIndex] to values[lastIndex], of 2048; none when the first index is negative. */
int32_t vmxt7163_calSkewRes_Q(uint32_t session, int16_t* state, int32_t* firstResult, int32_t* secondResult,
                              int32_t* firstIndex, int32_t* lastIndex, uint32_t* values);
/* Fills `count` entries of each array, at most 2048. */
int32_t vmxt7163_calSkewList_Q(uint32_t session, int32_t* state, int32_t* count, double* delays, int32_t* firstValues,
                               int32_t* secondValues);

/* Service: calibration data in flash, and the table of the programmable delay (1024 entries) */
int32_t vmxt7163_writeCalData(uint32_t session);
int32_t vmxt7163_calDataProgDel(uint32_t session, int32_t count, const int32_t* settings, const double* delays);
int32_t vmxt7163_calDataProgDel_Q(uint32_t session, int32_t* count, int32_t* settings, double* delays);
int32_t vmxt7163_calDataProgDelCsum(uint32_t session, uint16_t checksum);

/* Service: clock generator. The divider is 1, 2, 4, 8 or a multiple of 16. */
int32_t vmxt7163_vcoFreq(uint32_t session, double hertz);
int32_t vmxt7163_vcoFreq_Q(uint32_t session, double* hertz);
int32_t vmxt7163_vcoFreqDiv(uint32_t session, int16_t divider);
int32_t vmxt7163_vcoFreqDiv_Q(uint32_t session, int16_t* divider);
int32_t vmxt7163_loadFreq(uint32_t session);

/* Service: monitors, LED, auxiliary port */
int32_t vmxt7163_dcBus_Q(uint32_t session, int16_t channel, double* value);
int32_t vmxt7163_selDcBus(uint32_t session, int16_t channel);
int32_t vmxt7163_selDcBus_Q(uint32_t session, int16_t* channel);
int32_t vmxt7163_dcBusAd_Q(uint32_t session, int16_t* value);
int32_t vmxt7163_temp_Q(uint32_t session, int16_t sensor, double* temperature);
int32_t vmxt7163_skewMonAd_Q(uint32_t session, int16_t channel, int16_t* value);
int32_t vmxt7163_tickCount_Q(uint32_t session, int32_t* ticks);
int32_t vmxt7163_statLED(uint32_t session, int16_t state);
int32_t vmxt7163_outpPortAux(uint32_t session, int16_t value);
int32_t vmxt7163_outpPortAux_Q(uint32_t session, int16_t* value);

/* Service: register window, pattern memory (at most 4096 words a call), DSP memory */
int32_t vmxt7163_parenWrite(uint32_t session, int16_t address, int32_t value);
int32_t vmxt7163_parenRead(uint32_t session, int16_t address, int32_t* value);
int32_t vmxt7163_patMem(uint32_t session, int32_t count, int32_t address, const uint32_t* words);
int32_t vmxt7163_patMem_Q(uint32_t session, int32_t count, int32_t address, uint32_t* words);
int32_t vmxt7163_dspPoke(uint32_t session, uint32_t address, uint32_t value);
int32_t vmxt7163_dspPeek(uint32_t session, uint32_t address, uint32_t* value);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
