/* Driver of the K7161 head interface module, library vmxt7161_32: head position, write current and sense stimulus,
   head amplifier, head resistance, track timing and triggers.
   Every function returns 0 or a negative status. A query writes its results only when it succeeds, unless it says
   otherwise. Times are in seconds, resistances in ohms. Text buffers hold 256 characters where no size is given. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. The identity of the module is checked when idQuery is not 0, and it is reset when reset is not 0. */
int32_t vmxt7161_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t vmxt7161_close(uint32_t session);
int32_t vmxt7161_reset(uint32_t session);

/* Errors: a query takes the oldest recorded one. */
int32_t vmxt7161_error_query(uint32_t session, int32_t* code, char* text);
int32_t vmxt7161_error_message(uint32_t session, int32_t status, char* text);
/* The call-back hears of every recorded error, before the failing function returns; null removes it. */
typedef void (*vmxt7161_ErrorCallback)(uint32_t session, int32_t status, void* userData);
int32_t vmxt7161_set_error_callback(uint32_t session, vmxt7161_ErrorCallback callback, void* userData);

/* Identification and self test. Sub-boards are 0 to 3; 2 is the head amplifier buffer, 3 the head amplifier. */
int32_t vmxt7161_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t vmxt7161_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber);
int32_t vmxt7161_subModuleInfo_Q(uint32_t session, int16_t subBoard, char* partNumber, char* serialNumber,
                                 char* revision, char* name, char* description);
int32_t vmxt7161_self_test(uint32_t session, int16_t* result, char* message);
int32_t vmxt7161_testMode(uint32_t session, int32_t mode);
int32_t vmxt7161_testMode_Q(uint32_t session, int32_t* mode);

/* Sequences: start them, with 0 for a kind that takes no part, wait for their end, abort from another thread.
   The second form repeats them until aborFreeRun; a wait ends with their first pass. */
int32_t vmxt7161_initImmSeq(uint32_t session, uint32_t trigger, uint32_t bnc1, uint32_t bnc2, uint32_t headPosition,
                            uint32_t writeCurrent, uint32_t senseStimulus);
int32_t vmxt7161_initImmSeqFrun(uint32_t session, uint32_t trigger, uint32_t bnc1, uint32_t bnc2, uint32_t headPosition,
                                uint32_t writeCurrent, uint32_t senseStimulus);
int32_t vmxt7161_wai(uint32_t session);
int32_t vmxt7161_abor(uint32_t session);
int32_t vmxt7161_segLoopMode(uint32_t session, uint16_t mode);

/* Free run with immediate values. Selector 0 triggers in each sector, 1 in each revolution. The bits are those of a
   trigger pattern: 0x0001 to 0x0200 the lines of the backplane, 0x8000 the measurement trigger, 0x0400 BNC 1, 0x0800
   BNC 2, 0x1000 write current, 0x2000 sense stimulus, 0x4000 head position. */
int32_t vmxt7161_initFreeRun(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay, double bnc1Width,
                             double bnc2Delay, double bnc2Width, double writeCurrent, double senseCurrent,
                             double headPosition);
int32_t vmxt7161_initFreeRunSensStim(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay,
                                     double bnc1Width, double bnc2Delay, double bnc2Width, double writeCurrent,
                                     int16_t stimulusMode, double stimulus, double headPosition);
int32_t vmxt7161_aborFreeRun(uint32_t session);

/* Fine head positioner (metres). Its calibration has 2 to 51 points of drive voltage and position. */
int32_t vmxt7161_headPosFineImm(uint32_t session, double position);
int32_t vmxt7161_headPosFineZero(uint32_t session, double position);
int32_t vmxt7161_headPosFineZero_Q(uint32_t session, double* position);
int32_t vmxt7161_headPosFineStat(uint32_t session, uint16_t on);
int32_t vmxt7161_headPosFineStat_Q(uint32_t session, uint16_t* on);
int32_t vmxt7161_headPosFineCoef(uint32_t session, double coefficient);
int32_t vmxt7161_headPosFineCoef_Q(uint32_t session, double* coefficient);
int32_t vmxt7161_headPosFineContPol(uint32_t session, int16_t polarity);
int32_t vmxt7161_headPosFineContPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7161_headPosFineContType_Q(uint32_t session, int16_t* type);
int32_t vmxt7161_headPosFineMoveConfig(uint32_t session, int32_t type, int32_t order, const double* coefficients);
int32_t vmxt7161_headPosFineMoveConfig_Q(uint32_t session, int32_t* type, int32_t* order, double* coefficients);
int32_t vmxt7161_headPosFineUserSettleTime(uint32_t session, double seconds);
int32_t vmxt7161_headPosFineUserSettleTime_Q(uint32_t session, double* seconds);
int32_t vmxt7161_calDataPiezOffset(uint32_t session, uint16_t on);
int32_t vmxt7161_calDataPiez(uint32_t session, int16_t count, const double* volts, const double* positions);
int32_t vmxt7161_dataPiezCont(uint32_t session, double value1, double value2, double value3);
int32_t vmxt7161_dataPiezCont_Q(uint32_t session, double* value1, double* value2, double* value3);
int32_t vmxt7161_headFaceDir_Q(uint32_t session, int16_t* direction);

/* Write current (amperes) and sense stimulus: mode 0 current, 1 voltage, 2 power. After a switch that has failed, the
   currents count as on while they may be. When a failure has switched them off, or the call-back has thrown, starts are
   refused with 0xBFFC0D3E until they are switched again. */
int32_t vmxt7161_currStat(uint32_t session, uint16_t on);
int32_t vmxt7161_currStat_Q(uint32_t session, uint16_t* on);
int32_t vmxt7161_currRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t vmxt7161_writCurrImm(uint32_t session, double current);
int32_t vmxt7161_writCurrRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t vmxt7161_sensCurrImm(uint32_t session, double current);
int32_t vmxt7161_sensCurrPolWrit(uint32_t session, int16_t polarity);
int32_t vmxt7161_sensCurrPolWrit_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7161_sensStimImm(uint32_t session, int16_t mode, double value);
int32_t vmxt7161_sensStimRange_Q(uint32_t session, int16_t mode, double* minimum, double* maximum);
int32_t vmxt7161_sensStimSupp_Q(uint32_t session, int16_t mode, uint16_t* supported, uint16_t* calibrated);
int32_t vmxt7161_sensStimPolWrit(uint32_t session, int16_t mode, int16_t polarity);
int32_t vmxt7161_sensStimPolWrit_Q(uint32_t session, int16_t mode, int16_t* polarity);

/* DC resistance: element 1 write, 2 sense. When a source can't be put back, the currents go off; it is sent before they
   next go on. */
int32_t vmxt7161_measDCR(uint32_t session, int16_t element, double stimulus, double* resistance);
int32_t vmxt7161_measSensDCR(uint32_t session, int16_t mode, double stimulus, double* resistance);
int32_t vmxt7161_writDCRRef(uint32_t session, double resistance);
int32_t vmxt7161_writDCRRef_Q(uint32_t session, double* resistance);
int32_t vmxt7161_sensDCRRef(uint32_t session, double resistance);
int32_t vmxt7161_sensDCRRef_Q(uint32_t session, double* resistance);

/* Track timing, index and measurement trigger. */
int32_t vmxt7161_trackTime(uint32_t session, double seconds);
int32_t vmxt7161_trackTime_Q(uint32_t session, double* seconds);
int32_t vmxt7161_sectCoun(uint32_t session, int16_t sectors);
int32_t vmxt7161_sectCoun_Q(uint32_t session, int16_t* sectors);
int32_t vmxt7161_sectTime(uint32_t session, double seconds);
int32_t vmxt7161_sectTime_Q(uint32_t session, double* seconds);
int32_t vmxt7161_indTrigDel(uint32_t session, double seconds);
int32_t vmxt7161_indTrigDel_Q(uint32_t session, double* seconds);
int32_t vmxt7161_indPol(uint32_t session, int16_t polarity);
int32_t vmxt7161_indPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7161_indSour(uint32_t session, int16_t source);
int32_t vmxt7161_indSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7161_measTrigDest(uint32_t session, int32_t destination);
int32_t vmxt7161_measTrigDest_Q(uint32_t session, int32_t* destination);
int32_t vmxt7161_measTrigDel(uint32_t session, double seconds);
int32_t vmxt7161_measTrigDel_Q(uint32_t session, double* seconds);

/* Write gate and buffer board. */
int32_t vmxt7161_writGateSour(uint32_t session, int16_t source);
int32_t vmxt7161_writGateSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7161_bufBdWritDataSour(uint32_t session, int16_t source1, int16_t source2);
int32_t vmxt7161_bufBdWritDataSour_Q(uint32_t session, int16_t* source1, int16_t* source2);
int32_t vmxt7161_bufBdWritDataPolMode(uint32_t session, int16_t mode);
int32_t vmxt7161_bufBdWritDataPolMode_Q(uint32_t session, int16_t* mode);
int32_t vmxt7161_bufBdWritDataFflStat_Q(uint32_t session, uint16_t* state);
int32_t vmxt7161_bufBdDCMonSour(uint32_t session, int16_t source);
int32_t vmxt7161_bufBdDCMonSour_Q(uint32_t session, uint16_t* source);
int32_t vmxt7161_bufBdDcMon_Q(uint32_t session, uint16_t channel, int32_t* adcCount, double* volts);

/* Head amplifier: state, registers (0 to 31, bits 0 to 15), channels and lines. The gain is linear. */
int32_t vmxt7161_headAmpStatus_Q(uint32_t session, int32_t* status);
int32_t vmxt7161_headAmpFaultStat_Q(uint32_t session, uint16_t* faults);
int32_t vmxt7161_headAmpIcName_Q(uint32_t session, char* name, char* description);
int32_t vmxt7161_readGain_Q(uint32_t session, double* gain);
int32_t vmxt7161_inpImp_Q(uint32_t session, double* impedance);
int32_t vmxt7161_haReg(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t value);
int32_t vmxt7161_haReg_Q(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t* value);
int32_t vmxt7161_haChannel(uint32_t session, int16_t active, int16_t dummy);
int32_t vmxt7161_haChannel_Q(uint32_t session, int16_t* active, int16_t* dummy);
int32_t vmxt7161_haChannelRange_Q(uint32_t session, int16_t* minimum, int16_t* maximum);
int32_t vmxt7161_haIoStat(uint32_t session, int16_t line, uint16_t state);
int32_t vmxt7161_haIoStat_Q(uint32_t session, int16_t line, uint16_t* state);
int32_t vmxt7161_haIoSignalName_Q(uint32_t session, int16_t line, char* name);

/* Head amplifier definition, in blocks: 1 board, 2 IC, 3 control, 4 calibration, 5 all. Its files lie in a directory
   of at most 511 characters. */
int32_t vmxt7161_haInfo(uint32_t session, int16_t block, const char* fileName);
int32_t vmxt7161_updateHaInfo(uint32_t session);
int32_t vmxt7161_saveHaInfo(uint32_t session, int16_t block);
int32_t vmxt7161_haInfoStat_Q(uint32_t session, int16_t block, int32_t* status);
int32_t vmxt7161_haInfoFileName_Q(uint32_t session, int16_t block, char* fileName);
int32_t vmxt7161_haInfoFilePath(uint32_t session, const char* directory);
int32_t vmxt7161_haInfoFilePath_Q(uint32_t session, char* directory);

/* Board block. The first form leaves the method of resistance measurement at 0. */
int32_t vmxt7161_haBoardInfo(uint32_t session, int16_t boardType, int16_t activeChannel, int16_t dummyChannel,
                             const char* ioName, uint16_t ioWrite, uint16_t ioState, const char* out0Name,
                             uint16_t out0State, const char* out1Name, uint16_t out1State);
int32_t vmxt7161_haBoardInfo_Q(uint32_t session, int16_t* boardType, int16_t* activeChannel, int16_t* dummyChannel,
                               char* ioName, uint16_t* ioWrite, uint16_t* ioState, char* out0Name, uint16_t* out0State,
                               char* out1Name, uint16_t* out1State);
int32_t vmxt7161_haBoardInfoEx(uint32_t session, int16_t boardType, int16_t activeChannel, int16_t dummyChannel,
                               const char* ioName, uint16_t ioWrite, uint16_t ioState, const char* out0Name,
                               uint16_t out0State, const char* out1Name, uint16_t out1State, int16_t dcrMethod);
int32_t vmxt7161_haBoardInfoEx_Q(uint32_t session, int16_t* boardType, int16_t* activeChannel, int16_t* dummyChannel,
                                 char* ioName, uint16_t* ioWrite, uint16_t* ioState, char* out0Name,
                                 uint16_t* out0State, char* out1Name, uint16_t* out1State, int16_t* dcrMethod);

/* Calibration block. A line has up to 5 segments, each with gain and offset, and crossings between them; the gain
   table has up to 8 rows and 4 columns. */
int32_t vmxt7161_haCalInfoWritCurr(uint32_t session, double resistance, int16_t segments, const int32_t* crossings,
                                   const double* gains, const double* offsets, double minimum, double maximum);
int32_t vmxt7161_haCalInfoWritCurr_Q(uint32_t session, double* resistance, int16_t* segments, int32_t* crossings,
                                     double* gains, double* offsets, double* minimum, double* maximum);
int32_t vmxt7161_haCalInfoSensStim(uint32_t session, int16_t mode, double resistance, int16_t segments,
                                   const int32_t* crossings, const double* gains, const double* offsets, double minimum,
                                   double maximum);
int32_t vmxt7161_haCalInfoSensStim_Q(uint32_t session, int16_t mode, double* resistance, int16_t* segments,
                                     int32_t* crossings, double* gains, double* offsets, double* minimum,
                                     double* maximum);
int32_t vmxt7161_haCalInfoGain(uint32_t session, int16_t rows, int16_t columns, const double* impedances,
                               const double* voltageGains, const double* gains);
int32_t vmxt7161_haCalInfoGain_Q(uint32_t session, int16_t* rows, int16_t* columns, double* impedances,
                                 double* voltageGains, double* gains);
int32_t vmxt7161_haCalInfoSensDCR(uint32_t session, double gain, double offset, double resistance);
int32_t vmxt7161_haCalInfoSensDCR_Q(uint32_t session, double* gain, double* offset, double* resistance);
int32_t vmxt7161_calDataOnsGain_Q(uint32_t session, int16_t* count, double* frequencies, double* gains);
int32_t vmxt7161_uhaCstCalInfo(uint32_t session, double c1, double c2, double c3, double c4, double c5, double c6,
                               double c7, double c8, double c9, double c10, double c11, double c12, double c13,
                               double c14, double c15);
int32_t vmxt7161_uhaCstCalInfo_Q(uint32_t session, double* c1, double* c2, double* c3, double* c4, double* c5,
                                 double* c6, double* c7, double* c8, double* c9, double* c10, double* c11, double* c12,
                                 double* c13, double* c14, double* c15);

/* Call-backs; null removes one. The first is called after the head amplifier's information changed, the second is
   asked whether a head cassette is mounted (1) or not (0). */
typedef void (*vmxt7161_UpdateHeadAmpCallback)(uint32_t session, int32_t changes, void* userData);
typedef uint16_t (*vmxt7161_HeadCassetteHandler)(void* userData);
int32_t vmxt7161_set_update_headamp_callback(uint32_t session, vmxt7161_UpdateHeadAmpCallback callback, void* userData);
int32_t vmxt7161_setHeadCassStatQueryHandler(uint32_t session, vmxt7161_HeadCassetteHandler handler, void* userData);
int32_t vmxt7161_cassCheckStat(uint32_t session, uint16_t flag);
int32_t vmxt7161_cassCheckStat_Q(uint32_t session, uint16_t* flag);

/* Sequences: each step plays one segment of the kind as often as its count says. */
int32_t vmxt7161_seqTrig(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                         const uint32_t* intervals, const uint32_t* patterns);
int32_t vmxt7161_seqTrig_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* intervals,
                           uint32_t* patterns);
int32_t vmxt7161_seqTrigDel(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqHeadPos(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t vmxt7161_seqHeadPos_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t vmxt7161_seqHeadPosDel(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqWritCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments);
int32_t vmxt7161_seqWritCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments);
int32_t vmxt7161_seqWritCurrDel(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqSensCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments);
int32_t vmxt7161_seqSensCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments);
int32_t vmxt7161_seqSensCurrDel(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqSensStim(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments);
int32_t vmxt7161_seqSensStim_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments);
int32_t vmxt7161_seqSensStimDel(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqTrigBNC1(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments);
int32_t vmxt7161_seqTrigBNC1_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments);
int32_t vmxt7161_seqTrigBNC1Del(uint32_t session, uint32_t sequence);
int32_t vmxt7161_seqTrigBNC2(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                             const uint32_t* segments);
int32_t vmxt7161_seqTrigBNC2_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts,
                               uint32_t* segments);
int32_t vmxt7161_seqTrigBNC2Del(uint32_t session, uint32_t sequence);

/* Segments: lists of 1 to 1024 values. A sequence in use keeps its segments from being deleted. */
int32_t vmxt7161_seqSegTrigInt(uint32_t session, uint32_t* segment, int16_t count, const int32_t* intervals);
int32_t vmxt7161_seqSegTrigIntRedef(uint32_t session, uint32_t segment, int16_t count, const int32_t* intervals);
int32_t vmxt7161_seqSegTrigInt_Q(uint32_t session, uint32_t segment, int16_t* count, int32_t* intervals);
int32_t vmxt7161_seqSegTrigIntDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegTrigPat(uint32_t session, uint32_t* segment, int16_t count, const int16_t* patterns);
int32_t vmxt7161_seqSegTrigPatRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* patterns);
int32_t vmxt7161_seqSegTrigPat_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* patterns);
int32_t vmxt7161_seqSegTrigPatDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegHeadPosFine(uint32_t session, uint32_t* segment, int16_t count, const double* positions,
                                   const uint32_t* baseSegments);
int32_t vmxt7161_seqSegHeadPosFineRedef(uint32_t session, uint32_t segment, int16_t count, const double* positions,
                                        const uint32_t* baseSegments);
int32_t vmxt7161_seqSegHeadPosFine_Q(uint32_t session, uint32_t segment, int16_t* count, double* positions,
                                     uint32_t* baseSegments);
int32_t vmxt7161_seqSegHeadPosFineDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegWritCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents);
int32_t vmxt7161_seqSegWritCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents);
int32_t vmxt7161_seqSegWritCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents);
int32_t vmxt7161_seqSegWritCurrDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegSensCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents);
int32_t vmxt7161_seqSegSensCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents);
int32_t vmxt7161_seqSegSensCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents);
int32_t vmxt7161_seqSegSensCurrDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegSensStim(uint32_t session, uint32_t* segment, int16_t mode, int16_t count, const double* values);
int32_t vmxt7161_seqSegSensStimRedef(uint32_t session, uint32_t segment, int16_t mode, int16_t count,
                                     const double* values);
int32_t vmxt7161_seqSegSensStim_Q(uint32_t session, uint32_t segment, int16_t* mode, int16_t* count, double* values);
int32_t vmxt7161_seqSegSensStimDel(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegTrigBNC1(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                                const double* widths);
int32_t vmxt7161_seqSegTrigBNC1Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                     const double* widths);
int32_t vmxt7161_seqSegTrigBNC1_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths);
int32_t vmxt7161_seqSegTrigBNC1Del(uint32_t session, uint32_t segment);
int32_t vmxt7161_seqSegTrigBNC2(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                                const double* widths);
int32_t vmxt7161_seqSegTrigBNC2Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                     const double* widths);
int32_t vmxt7161_seqSegTrigBNC2_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths);
int32_t vmxt7161_seqSegTrigBNC2Del(uint32_t session, uint32_t segment);

/* A base segment is one position that the values of head position segments can refer to; a null list refers to none. */
int32_t vmxt7161_seqBaseSegHeadPosFine(uint32_t session, uint32_t* segment, double position);
int32_t vmxt7161_seqBaseSegHeadPosFineRedef(uint32_t session, uint32_t segment, double position);
int32_t vmxt7161_seqBaseSegHeadPosFine_Q(uint32_t session, uint32_t segment, double* position);
int32_t vmxt7161_seqBaseSegHeadPosFineDel(uint32_t session, uint32_t segment);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
