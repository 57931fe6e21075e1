/* Driver of the K7167 read-channel module, library vmxt7167_32.
   Every function returns 0 or a negative status; a query writes its results only when it succeeds, unless it says
   otherwise. Times are in seconds. Text buffers hold 256 characters where no size is given.
   One thread at a time uses a session, but for abort, wait, error query and close. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. The identity of the module is checked when idQuery is not 0, and it is reset when reset is not 0. */
int32_t vmxt7167_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t vmxt7167_close(uint32_t session);
int32_t vmxt7167_reset(uint32_t session);

/* Errors. The call-back gets each error when it is recorded; a query takes the oldest recorded one. */
typedef void (*vmxt7167_ErrorCallback)(uint32_t session, int32_t status, void* userData);
int32_t vmxt7167_error_query(uint32_t session, int32_t* code, char* text);
int32_t vmxt7167_error_message(uint32_t session, int32_t status, char* text);
int32_t vmxt7167_set_error_callback(uint32_t session, vmxt7167_ErrorCallback callback, void* userData);

/* Identification. The sub-module is the read channel board; the texts hold up to 15, 13, 5, 5 and 11 characters. */
int32_t vmxt7167_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t vmxt7167_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serial);
int32_t vmxt7167_subIdn_Q(uint32_t session, char* chipName, char* prodText3, char* prodText1, char* cpldRevision,
                          char* serialNumber);
int32_t vmxt7167_board_rev_Q(uint32_t session, char* boardRevision);
int32_t vmxt7167_refCloc_Q(uint32_t session, double* frequency);

/* Self test. The result is 0 when every test passed or was skipped, else -1; lines are 32 text buffers. */
int32_t vmxt7167_self_test(uint32_t session, int16_t* result, char* message);
int32_t vmxt7167_self_test_result_Q(uint32_t session, int16_t* total, int16_t* passed, int16_t* failed,
                                    int16_t* skipped, char** lines);

/* Measurement: start a sequence, wait for its end, abort it from another thread. */
int32_t vmxt7167_initImmSeq(uint32_t session, uint32_t sequence);
int32_t vmxt7167_wai(uint32_t session);
int32_t vmxt7167_abor(uint32_t session);

/* Words of the module's processor memory. */
int32_t vmxt7167_dspPoke(uint32_t session, uint32_t address, uint32_t value);
int32_t vmxt7167_dspPeek(uint32_t session, uint32_t address, uint32_t* value);

/* Data segments 0 to 3: pseudo-random (type 1) or a block of bits (type 2), first bit in the top bit of data[0]. */
int32_t vmxt7167_segPran(uint32_t session, int16_t* segment, int32_t coefficient, int32_t initialValue);
int32_t vmxt7167_segPran_Q(uint32_t session, int16_t segment, int32_t* coefficient, int32_t* initialValue);
int32_t vmxt7167_segBloc(uint32_t session, int16_t* segment, int32_t bits, const uint8_t* data);
int32_t vmxt7167_segBloc_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data);
int32_t vmxt7167_segCle(uint32_t session, int16_t segment);
int32_t vmxt7167_segType_Q(uint32_t session, int16_t segment, int16_t* type);
int32_t vmxt7167_segBitData_Q(uint32_t session, int16_t segment, int32_t* bits, uint8_t* data);

/* Board memory, in words of 16 bits, and board registers. */
int32_t vmxt7167_writeRom(uint32_t session, int32_t address, int32_t count, const int32_t* data);
int32_t vmxt7167_readRom(uint32_t session, int32_t address, int32_t count, int32_t* data);
int32_t vmxt7167_romSize_Q(uint32_t session, int32_t* words);
int32_t vmxt7167_writeIo(uint32_t session, int32_t address, int32_t value);
int32_t vmxt7167_readIo(uint32_t session, int32_t address, int32_t* value);

/* Product information of the read channel board; the texts are kept until saveProdInfo stores them on the board. */
int32_t vmxt7167_prodInfo(uint32_t session, const char* text1, const char* text2, const char* text3,
                          const char* serialNumber);
int32_t vmxt7167_prodInfo_Q(uint32_t session, char* text1, char* text2, char* text3, char* serialNumber);
int32_t vmxt7167_chipInfo(uint32_t session, const char* name, const char* description);
int32_t vmxt7167_chipInfo_Q(uint32_t session, char* name, char* description);
int32_t vmxt7167_cpldRev(uint32_t session, const char* revision);
int32_t vmxt7167_cpldRev_Q(uint32_t session, char* revision);
int32_t vmxt7167_saveProdInfo(uint32_t session);

/* Service: memory test, single and free-running operations on a data segment, supply voltages, status light. */
int32_t vmxt7167_memTest(uint32_t session, int16_t selection);
int32_t vmxt7167_memTestResult_Q(uint32_t session, int16_t* result, int32_t* value1, int32_t* value2, int32_t* value3);
int32_t vmxt7167_memTestTimeout(uint32_t session, int32_t seconds);
int32_t vmxt7167_memTestTimeout_Q(uint32_t session, int32_t* seconds);
int32_t vmxt7167_execWrit(uint32_t session, int16_t segment);
int32_t vmxt7167_execRead(uint32_t session, int16_t segment);
int32_t vmxt7167_frunWrit(uint32_t session, int16_t segment);
int32_t vmxt7167_frunRead(uint32_t session, int16_t segment);
int32_t vmxt7167_dcBus_Q(uint32_t session, int16_t bus, double* volts);
int32_t vmxt7167_statLED(uint32_t session, int16_t state);

/* Segments of a sequence, each 1 to 1024 values: operations (1 to 4), data segments (0 to 3), register fields of the
   read channel, delay and aperture of the external write gate. A segment that a sequence uses can't be deleted. */
int32_t vmxt7167_seqSegOper(uint32_t session, uint32_t* handle, int16_t count, const int16_t* operations);
int32_t vmxt7167_seqSegOperRedef(uint32_t session, uint32_t handle, int16_t count, const int16_t* operations);
int32_t vmxt7167_seqSegOper_Q(uint32_t session, uint32_t handle, int16_t* count, int16_t* operations);
int32_t vmxt7167_seqSegOperDel(uint32_t session, uint32_t handle);
int32_t vmxt7167_seqSegDataSeg(uint32_t session, uint32_t* handle, int16_t count, const int16_t* dataSegments);
int32_t vmxt7167_seqSegDataSegRedef(uint32_t session, uint32_t handle, int16_t count, const int16_t* dataSegments);
int32_t vmxt7167_seqSegDataSeg_Q(uint32_t session, uint32_t handle, int16_t* count, int16_t* dataSegments);
int32_t vmxt7167_seqSegDataSegDel(uint32_t session, uint32_t handle);
int32_t vmxt7167_seqSegReadChanReg(uint32_t session, uint32_t* handle, int16_t setting, int16_t count,
                                   const int32_t* addresses, const int32_t* upperBits, const int32_t* lowerBits,
                                   const int32_t* values);
int32_t vmxt7167_seqSegReadChanRegRedef(uint32_t session, uint32_t handle, int16_t setting, int16_t count,
                                        const int32_t* addresses, const int32_t* upperBits, const int32_t* lowerBits,
                                        const int32_t* values);
int32_t vmxt7167_seqSegReadChanReg_Q(uint32_t session, uint32_t handle, int16_t* setting, int16_t* count,
                                     int32_t* addresses, int32_t* upperBits, int32_t* lowerBits, int32_t* values);
int32_t vmxt7167_seqSegReadChanRegDel(uint32_t session, uint32_t handle);
int32_t vmxt7167_seqSegExtWritGateDel(uint32_t session, uint32_t* handle, int16_t count, const double* seconds);
int32_t vmxt7167_seqSegExtWritGateDelRedef(uint32_t session, uint32_t handle, int16_t count, const double* seconds);
int32_t vmxt7167_seqSegExtWritGateDel_Q(uint32_t session, uint32_t handle, int16_t* count, double* seconds);
int32_t vmxt7167_seqSegExtWritGateDelDel(uint32_t session, uint32_t handle);
int32_t vmxt7167_seqSegExtWritGateAper(uint32_t session, uint32_t* handle, int16_t count, const double* seconds);
int32_t vmxt7167_seqSegExtWritGateAperRedef(uint32_t session, uint32_t handle, int16_t count, const double* seconds);
int32_t vmxt7167_seqSegExtWritGateAper_Q(uint32_t session, uint32_t handle, int16_t* count, double* seconds);
int32_t vmxt7167_seqSegExtWritGateAperDel(uint32_t session, uint32_t handle);

/* Sequences: steps of a count of points and one segment of each kind; the counts add up to at most 1024. */
int32_t vmxt7167_seq(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                     const uint32_t* operations, const uint32_t* dataSegments, const uint32_t* readChanRegs,
                     const uint32_t* extWritGateDels, const uint32_t* extWritGateApers);
int32_t vmxt7167_seq_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* operations,
                       uint32_t* dataSegments, uint32_t* readChanRegs, uint32_t* extWritGateDels,
                       uint32_t* extWritGateApers);
int32_t vmxt7167_seqDel(uint32_t session, uint32_t sequence);

/* Sector format; lengths are in read-channel bytes. */
int32_t vmxt7167_sectCoun(uint32_t session, int32_t sectors);
int32_t vmxt7167_sectCoun_Q(uint32_t session, int32_t* sectors);
int32_t vmxt7167_sectPrePattLeng(uint32_t session, int32_t length);
int32_t vmxt7167_sectPrePattLeng_Q(uint32_t session, int32_t* length);
int32_t vmxt7167_sectDataLeng(uint32_t session, int32_t length);
int32_t vmxt7167_sectDataLeng_Q(uint32_t session, int32_t* length);
int32_t vmxt7167_sectByteCoun_Q(uint32_t session, int32_t* bytes);
int32_t vmxt7167_sectStat(uint32_t session, int16_t sector, uint16_t state);
int32_t vmxt7167_sectStat_Q(uint32_t session, int16_t sector, uint16_t* state);

/* Patterns that frame a sector. A read-channel byte has 8 to 32 bits and stands at the low end of its element; the
   user sync pattern starts at bit 31 of its word. Sync patterns have up to 16 bytes. */
int32_t vmxt7167_userSyncPatt(uint32_t session, int16_t position, int16_t bits, uint32_t pattern);
int32_t vmxt7167_userSyncPatt_Q(uint32_t session, int16_t* position, int16_t* bits, uint32_t* pattern);
int32_t vmxt7167_userSyncStat(uint32_t session, uint16_t state);
int32_t vmxt7167_userSyncStat_Q(uint32_t session, uint16_t* state);
int32_t vmxt7167_byteLeng(uint32_t session, int16_t bits);
int32_t vmxt7167_byteLeng_Q(uint32_t session, int16_t* bits);
int32_t vmxt7167_prePatt(uint32_t session, uint32_t pattern);
int32_t vmxt7167_prePatt_Q(uint32_t session, uint32_t* pattern);
int32_t vmxt7167_prePattRepPer_Q(uint32_t session, int16_t* period);
int32_t vmxt7167_firstSyncPatt(uint32_t session, int16_t count, const uint32_t* bytes);
int32_t vmxt7167_firstSyncPatt_Q(uint32_t session, int16_t* count, uint32_t* bytes);
int32_t vmxt7167_syncPatt_Q(uint32_t session, int16_t* count, uint32_t* bytes);
int32_t vmxt7167_updateState(uint32_t session);

/* Triggers and gates. Each point waits for a trigger on the arm line, and from then on for one on the trigger line.
   One trigger does for both where the lines are the same: set both sources. */
int32_t vmxt7167_trigSour(uint32_t session, int16_t source);
int32_t vmxt7167_trigSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7167_armSour(uint32_t session, int16_t source);
int32_t vmxt7167_armSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7167_sectTrigSour(uint32_t session, int16_t source);
int32_t vmxt7167_sectTrigSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7167_sectTrigEnableDelay(uint32_t session, double seconds);
int32_t vmxt7167_sectTrigEnableDelay_Q(uint32_t session, double* seconds);
int32_t vmxt7167_writGateDest(uint32_t session, int16_t destination);
int32_t vmxt7167_writGateDest_Q(uint32_t session, int16_t* destination);
int32_t vmxt7167_gatePer(uint32_t session, double seconds);
int32_t vmxt7167_gatePer_Q(uint32_t session, double* seconds);
int32_t vmxt7167_writGateDel(uint32_t session, double seconds);
int32_t vmxt7167_writGateDel_Q(uint32_t session, double* seconds);
int32_t vmxt7167_writGateAper(uint32_t session, double seconds);
int32_t vmxt7167_writGateAper_Q(uint32_t session, double* seconds);
int32_t vmxt7167_readGateDel(uint32_t session, double seconds);
int32_t vmxt7167_readGateDel_Q(uint32_t session, double* seconds);
int32_t vmxt7167_readGateAper(uint32_t session, double seconds);
int32_t vmxt7167_readGateAper_Q(uint32_t session, double* seconds);
int32_t vmxt7167_syncWind(uint32_t session, double seconds);
int32_t vmxt7167_syncWind_Q(uint32_t session, double* seconds);
int32_t vmxt7167_syncWindMode(uint32_t session, int16_t mode);
int32_t vmxt7167_syncWindMode_Q(uint32_t session, int16_t* mode);
int32_t vmxt7167_outpGateSel(uint32_t session, int16_t mask);
int32_t vmxt7167_outpGateSel_Q(uint32_t session, int16_t* mask);
int32_t vmxt7167_outpGatePol(uint32_t session, int16_t polarity);
int32_t vmxt7167_outpGatePol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7167_inpGatePol(uint32_t session, int16_t polarity);
int32_t vmxt7167_inpGatePol_Q(uint32_t session, int16_t* polarity);

/* Error counting. */
int32_t vmxt7167_burstThr(uint32_t session, int16_t length, int16_t flag);
int32_t vmxt7167_burstThr_Q(uint32_t session, int16_t* length, int16_t* flag);
int32_t vmxt7167_errThr(uint32_t session, double threshold);
int32_t vmxt7167_errThr_Q(uint32_t session, double* threshold);
int32_t vmxt7167_rawDataAccStat(uint32_t session, uint16_t state);
int32_t vmxt7167_rawDataAccStat_Q(uint32_t session, uint16_t* state);
int32_t vmxt7167_readErrRep(uint32_t session, int32_t value);
int32_t vmxt7167_readErrRep_Q(uint32_t session, int32_t* value);

/* Results, one for each read point (or sector, in the Sect forms) of the last measurement, at most 1024. They wait for
   its end. statuses[i] is 0 or the overflow status; sectors[i] counts all sectors read, notCounted[i] those among
   them that did not take part in the count. The arrays are filled also when a status is returned. All results
   are corrupt data once another session has started a measurement after this session's. */
int32_t vmxt7167_fetch_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* sectors,
                         int32_t* notCounted);
int32_t vmxt7167_fetchSect_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* errorBytes, int32_t* reads,
                             int32_t* notCounted);
int32_t vmxt7167_fetchBurst_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* bursts, int32_t* sectors,
                              int32_t* notCounted);
int32_t vmxt7167_fetchSectBurst_Q(uint32_t session, int16_t* count, int32_t* statuses, int32_t* bursts, int32_t* reads,
                                  int32_t* notCounted);
int32_t vmxt7167_fetchChanQual_Q(uint32_t session, int16_t* count, double* quality, int32_t* sectors,
                                 int32_t* notCounted);
int32_t vmxt7167_fetchRawChanQual_Q(uint32_t session, int16_t* count, double* quality);

/* Totals of the last read point. */
int32_t vmxt7167_fetchLast_Q(uint32_t session, int32_t* errorBytes, int32_t* notCounted, int32_t* counted);
int32_t vmxt7167_fetchLastChanQual_Q(uint32_t session, double* quality, int32_t* notCounted, int32_t* counted);
int32_t vmxt7167_fetchLastBurst_Q(uint32_t session, int32_t* bursts, int32_t* notCounted, int32_t* counted);

/* Each wrong read-channel byte of the last read point: its sector, its position in the sector's data, what was read and
   what was written. The arrays hold what the size queries announce. */
int32_t vmxt7167_fetchRawDataSize_Q(uint32_t session, int32_t* records);
int32_t vmxt7167_fetchRawData_Q(uint32_t session, int32_t* sectors, int32_t* positions, int32_t* readBytes,
                                int32_t* writtenBytes);
int32_t vmxt7167_fetchSectRawDataSize_Q(uint32_t session, int32_t sector, int32_t* records);
int32_t vmxt7167_fetchSectRawData_Q(uint32_t session, int32_t sector, int32_t* positions, int32_t* readBytes,
                                    int32_t* writtenBytes);

/* The data of a sector, one read-channel byte in each element, as many as the sector's data length: what a data segment
   writes there, and what was read there last. */
int32_t vmxt7167_sectUserData_Q(uint32_t session, int16_t segment, int32_t sector, int32_t* data);
int32_t vmxt7167_fetchSectReadData_Q(uint32_t session, int32_t sector, int32_t* data);

/* Registers of the read channel IC: fields by their upper and lower bit, or whole registers in one transfer. */
int32_t vmxt7167_readChanReg(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t value);
int32_t vmxt7167_readChanReg_Q(uint32_t session, int32_t address, int32_t upperBit, int32_t lowerBit, int32_t* value);
int32_t vmxt7167_readChanMultReg(uint32_t session, int32_t count, const int32_t* addresses, const int32_t* values);
int32_t vmxt7167_readChanMultReg_Q(uint32_t session, int32_t count, const int32_t* addresses, int32_t* values);
int32_t vmxt7167_readChanIdn_Q(uint32_t session, char* name, int32_t* chipRevision);

/* The read channel definition in use (a file name of up to 31 characters), and the board information that names the
   one to use after a reset. */
int32_t vmxt7167_readChanInfoFileName(uint32_t session, const char* name);
int32_t vmxt7167_readChanInfoFileName_Q(uint32_t session, char* name);
int32_t vmxt7167_readChanInfoFileStat_Q(uint32_t session, uint16_t* loaded);
int32_t vmxt7167_readChanBdInfo(uint32_t session, int32_t romWords, double referenceClock);
int32_t vmxt7167_readChanBdInfo_Q(uint32_t session, int32_t* romWords, double* referenceClock);
int32_t vmxt7167_saveReadChanBdInfo(uint32_t session);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
