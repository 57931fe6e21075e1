/* Driver of the K7167 read-channel module of revisions A and B, library tkr7167_32.
   Every function returns 0 or a negative status. Times are in seconds, lengths in read-channel bytes. Text buffers hold
   256 characters. Registers, sector data and their words are 16 bits wide. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session, errors, identification and self test. The sub-module is the read channel board. */
typedef void (*tkr7167_ErrorCallback)(uint32_t session, int32_t status, void* userData);
int32_t tkr7167_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t tkr7167_close(uint32_t session);
int32_t tkr7167_reset(uint32_t session);
int32_t tkr7167_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7167_error_query(uint32_t session, int32_t* code, char* text);
int32_t tkr7167_error_message(uint32_t session, int32_t status, char* text);
int32_t tkr7167_set_error_callback(uint32_t session, tkr7167_ErrorCallback callback, void* userData);
int32_t tkr7167_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t tkr7167_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);
int32_t tkr7167_subIdn_Q(uint32_t session, char* text1, char* text2, char* text3, char* text4, char* text5);

/* Measurement: start a sequence, wait for its end, abort it from another thread. */
int32_t tkr7167_initImmSeq(uint32_t session, uint32_t sequence);
int32_t tkr7167_wai(uint32_t session);
int32_t tkr7167_abor(uint32_t session);
int32_t tkr7167_updateState(uint32_t session);

/* Gates, triggers and clocks (hertz). */
int32_t tkr7167_writGatePol(uint32_t session, int16_t polarity);
int32_t tkr7167_writGatePol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7167_readGatePol(uint32_t session, int16_t polarity);
int32_t tkr7167_readGatePol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7167_trigPol(uint32_t session, int16_t polarity);
int32_t tkr7167_trigPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7167_trigSour(uint32_t session, int16_t source);
int32_t tkr7167_trigSour_Q(uint32_t session, int16_t* source);
int32_t tkr7167_trigDel(uint32_t session, double seconds);
int32_t tkr7167_trigDel_Q(uint32_t session, double* seconds);
int32_t tkr7167_tracGatePer(uint32_t session, double seconds);
int32_t tkr7167_tracGatePer_Q(uint32_t session, double* seconds);
int32_t tkr7167_gateJitter(uint32_t session, double seconds);
int32_t tkr7167_gateJitter_Q(uint32_t session, double* seconds);
int32_t tkr7167_outpFfl(uint32_t session, uint16_t on);
int32_t tkr7167_outpFfl_Q(uint32_t session, uint16_t* on);
int32_t tkr7167_refCloc(uint32_t session, double frequency);
int32_t tkr7167_refCloc_Q(uint32_t session, double* frequency);
int32_t tkr7167_clocSour(uint32_t session, int16_t source);
int32_t tkr7167_clocSour_Q(uint32_t session, int16_t* source);
int32_t tkr7167_userDataRate(uint32_t session, double rate);
int32_t tkr7167_userDataRate_Q(uint32_t session, double* rate);
int32_t tkr7167_inpRang(uint32_t session, double volts);
int32_t tkr7167_inpRang_Q(uint32_t session, double* volts);

/* Data segments: bit patterns in the module, known by their numbers. Packed bits stand eight a byte, most significant
   first, at most 131060 of them. */
int32_t tkr7167_segRep(uint32_t session, int16_t* segment, int16_t period);
int32_t tkr7167_segRep_Q(uint32_t session, int16_t segment, int16_t* period);
int32_t tkr7167_segChir(uint32_t session, int16_t* segment, int16_t start, int16_t stop);
int32_t tkr7167_segChir_Q(uint32_t session, int16_t segment, int16_t* start, int16_t* stop);
int32_t tkr7167_segPran(uint32_t session, int16_t* segment, int32_t coefficient, int32_t initialValue);
int32_t tkr7167_segPran_Q(uint32_t session, int16_t segment, int32_t* coefficient, int32_t* initialValue);
int32_t tkr7167_segBloc(uint32_t session, int16_t* segment, int32_t bits, const uint8_t* data);
int32_t tkr7167_segBloc_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data);
int32_t tkr7167_segErase(uint32_t session, int16_t* segment, int16_t kind);
int32_t tkr7167_segErase_Q(uint32_t session, int16_t segment, int16_t* kind);
int32_t tkr7167_segCle(uint32_t session, int16_t segment);
int32_t tkr7167_segType_Q(uint32_t session, int16_t segment, int16_t* type);
int32_t tkr7167_segBitData_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data);
int32_t tkr7167_erasFreq(uint32_t session, double frequency);
int32_t tkr7167_erasFreq_Q(uint32_t session, double* frequency);

/* Sector format and write precompensation. */
int32_t tkr7167_sectCoun(uint32_t session, int32_t sectors);
int32_t tkr7167_sectCoun_Q(uint32_t session, int32_t* sectors);
int32_t tkr7167_sectByteCoun_Q(uint32_t session, int32_t* bytes);
int32_t tkr7167_sectDataLeng(uint32_t session, int32_t length);
int32_t tkr7167_sectDataLeng_Q(uint32_t session, int32_t* length);
int32_t tkr7167_sectPrePattLeng(uint32_t session, int32_t length);
int32_t tkr7167_sectPrePattLeng_Q(uint32_t session, int32_t* length);
int32_t tkr7167_tracPrePattLeng(uint32_t session, int32_t length);
int32_t tkr7167_tracPrePattLeng_Q(uint32_t session, int32_t* length);
int32_t tkr7167_gapLeng(uint32_t session, int32_t length);
int32_t tkr7167_gapLeng_Q(uint32_t session, int32_t* length);
int32_t tkr7167_byteLeng_Q(uint32_t session, int16_t* bits);
int32_t tkr7167_prePattRepPer_Q(uint32_t session, int16_t* period);
int32_t tkr7167_writDataMode(uint32_t session, int16_t encoding, uint16_t value1, uint16_t value2);
int32_t tkr7167_writDataMode_Q(uint32_t session, int16_t* encoding, uint16_t* value1, uint16_t* value2);
int32_t tkr7167_precVal(uint32_t session, int16_t pattern, double value);
int32_t tkr7167_precVal_Q(uint32_t session, int16_t pattern, double* value);
int32_t tkr7167_precStat(uint32_t session, uint16_t on);
int32_t tkr7167_precStat_Q(uint32_t session, uint16_t* on);

/* Segments of a sequence: operations, data segments and register fields of the read channel. A step of the second
   register form sets several registers. */
int32_t tkr7167_seqSegOper(uint32_t session, uint32_t* segment, int16_t count, const int16_t* operations);
int32_t tkr7167_seqSegOperRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* operations);
int32_t tkr7167_seqSegOper_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* operations);
int32_t tkr7167_seqSegOperDel(uint32_t session, uint32_t segment);
int32_t tkr7167_seqSegDataSeg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* dataSegments);
int32_t tkr7167_seqSegDataSegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* dataSegments);
int32_t tkr7167_seqSegDataSeg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* dataSegments);
int32_t tkr7167_seqSegDataSegDel(uint32_t session, uint32_t segment);
int32_t tkr7167_seqSegReadChanReg(uint32_t session, uint32_t* segment, int16_t count, const int16_t* addresses,
                                  const int16_t* upperBits, const int16_t* lowerBits, const int16_t* values);
int32_t tkr7167_seqSegReadChanRegRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* addresses,
                                       const int16_t* upperBits, const int16_t* lowerBits, const int16_t* values);
int32_t tkr7167_seqSegReadChanReg_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* addresses,
                                    int16_t* upperBits, int16_t* lowerBits, int16_t* values);
int32_t tkr7167_seqSegReadChanRegDel(uint32_t session, uint32_t segment);
int32_t tkr7167_seqSegReadChanMultReg(uint32_t session, uint32_t* segment, int16_t registers, int16_t count,
                                      const int16_t* addresses, const int16_t* upperBits, const int16_t* lowerBits,
                                      const int16_t* values);
int32_t tkr7167_seqSegReadChanMultRegRedef(uint32_t session, uint32_t segment, int16_t registers, int16_t count,
                                           const int16_t* addresses, const int16_t* upperBits, const int16_t* lowerBits,
                                           const int16_t* values);
int32_t tkr7167_seqSegReadChanMultReg_Q(uint32_t session, uint32_t segment, int16_t* registers, int16_t* count,
                                        int16_t* addresses, int16_t* upperBits, int16_t* lowerBits, int16_t* values);
int32_t tkr7167_seqSegReadChanMultRegDel(uint32_t session, uint32_t segment);

/* Sequences: steps of a count of points and one segment of each kind. */
int32_t tkr7167_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                    const uint32_t* operations, const uint32_t* dataSegments, const uint32_t* readChanRegs);
int32_t tkr7167_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* operations,
                      uint32_t* dataSegments, uint32_t* readChanRegs);
int32_t tkr7167_seqDel(uint32_t session, uint32_t sequence);

/* Results. An array holds one value for each read point, or for each sector in the Sect forms. */
int32_t tkr7167_fetch_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                        int32_t* notCounted);
int32_t tkr7167_fetchSect_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                            int32_t* notCounted);
int32_t tkr7167_fetchChanQual_Q(uint32_t session, int16_t* count, double* quality, int32_t* sectors,
                                int32_t* notCounted);
int32_t tkr7167_fetchRawChanQual_Q(uint32_t session, int16_t* count, double* quality);
int32_t tkr7167_fetchErrLengHist_Q(uint32_t session, int32_t* histogram);
int32_t tkr7167_fetchRawDataSize_Q(uint32_t session, int32_t* records);
int32_t tkr7167_fetchRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, uint16_t* readWords,
                               uint16_t* writtenWords);
int32_t tkr7167_fetchSectRawDataSize_Q(uint32_t session, int32_t sector, int32_t* records);
int32_t tkr7167_fetchSectRawData_Q(uint32_t session, int32_t sector, int32_t* positions, uint16_t* readWords,
                                   uint16_t* writtenWords);
int32_t tkr7167_fetchSectReadData_Q(uint32_t session, int32_t sector, uint16_t* data);
int32_t tkr7167_sectUserData_Q(uint32_t session, int16_t segment, int32_t sector, uint16_t* data);
int32_t tkr7167_readErrRep(uint32_t session, int32_t repetitions);
int32_t tkr7167_readErrRep_Q(uint32_t session, int32_t* repetitions);
int32_t tkr7167_dataLogMode(uint32_t session, uint16_t mode, uint16_t on);
int32_t tkr7167_dataLogMode_Q(uint32_t session, uint16_t* mode, uint16_t* on);

/* Read channel IC: registers, filter, detector and test signals. */
int32_t tkr7167_readChanIdn_Q(uint32_t session, char* name, int32_t* chipRevision);
int32_t tkr7167_codeRate_Q(uint32_t session, double* rate);
int32_t tkr7167_readChanRegCoun_Q(uint32_t session, int16_t* registers);
int32_t tkr7167_readChanRegAddr_Q(uint32_t session, int16_t* addresses);
int32_t tkr7167_readChanRegBitLeng_Q(uint32_t session, int16_t* bits);
int32_t tkr7167_readChanReg(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t value);
int32_t tkr7167_readChanReg_Q(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t* value);
int32_t tkr7167_readChanMultReg(uint32_t session, int32_t count, const uint16_t* addresses, const uint16_t* values);
int32_t tkr7167_readChanMultReg_Q(uint32_t session, int32_t count, const uint16_t* addresses, uint16_t* values);
int32_t tkr7167_readChanRegSave(uint32_t session, int16_t configuration);
int32_t tkr7167_readChanRegRecall(uint32_t session, int16_t configuration);
int32_t tkr7167_readChanAdaptRegCollect(uint32_t session);
int32_t tkr7167_readChanAdaptRegResume(uint32_t session);
int32_t tkr7167_readChanReset(uint32_t session);
int32_t tkr7167_firTapReset(uint32_t session);
int32_t tkr7167_filtProgFc(uint32_t session, double frequency);
int32_t tkr7167_filtProgFc_Q(uint32_t session, double* frequency);
int32_t tkr7167_filtProgBoost(uint32_t session, double boost);
int32_t tkr7167_filtProgBoost_Q(uint32_t session, double* boost);
int32_t tkr7167_detType(uint32_t session, int16_t type);
int32_t tkr7167_detType_Q(uint32_t session, int16_t* type);
int32_t tkr7167_readChanProp(uint32_t session, int32_t property, const double* values);
int32_t tkr7167_readChanProp_Q(uint32_t session, int32_t property, double* values);
int32_t tkr7167_testSignCoun_Q(uint32_t session, int16_t* count);
int32_t tkr7167_testSignStr_Q(uint32_t session, int16_t index, char* text1, char* text2);
int32_t tkr7167_testSignSel(uint32_t session, int16_t selection);
int32_t tkr7167_testSignSel_Q(uint32_t session, int16_t* selection);

/* Optimisation of the channel. Categories are 0 to 4; a handle names the optimisation of one register segment. */
int32_t tkr7167_chanOptReadChanRegSize_Q(uint32_t session, int16_t category, int16_t* size);
int32_t tkr7167_chanOptReadChanReg_Q(uint32_t session, int16_t category, int16_t index, int16_t* kind, int16_t* value1,
                                     int16_t* value2, int16_t* value3, int16_t* value4, int16_t* values);
int32_t tkr7167_chanOptSeqType_Q(uint32_t session, int16_t category, int16_t* kind);
int32_t tkr7167_chanOptHndlDef(uint32_t session, int16_t category, uint32_t registerSegment, uint32_t* handle);
int32_t tkr7167_chanOptHndlDel(uint32_t session, uint32_t handle);
int32_t tkr7167_initChanOpt(uint32_t session, int16_t count, const int16_t* categories);
int32_t tkr7167_execChanOpt(uint32_t session, uint32_t handle, uint16_t* result);
int32_t tkr7167_initChanQualLevel(uint32_t session);
int32_t tkr7167_adjustChanQualLevel(uint32_t session, double level, uint16_t* result);
int32_t tkr7167_adjChanQualLevel(uint32_t session, uint16_t* result);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
