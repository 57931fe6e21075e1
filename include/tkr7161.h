/* Driver of the K7161 head interface module of revision A, library tkr7161_32.
   Every function returns 0 or a negative status. Times are in seconds, resistances in ohms, positions in metres.
   Text buffers hold 256 characters. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session, errors, identification and self test. */
typedef void (*tkr7161_ErrorCallback)(uint32_t session, int32_t status, void* userData);
int32_t tkr7161_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t tkr7161_close(uint32_t session);
int32_t tkr7161_reset(uint32_t session);
int32_t tkr7161_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7161_error_query(uint32_t session, int32_t* code, char* text);
int32_t tkr7161_error_message(uint32_t session, int32_t status, char* text);
int32_t tkr7161_set_error_callback(uint32_t session, tkr7161_ErrorCallback callback, void* userData);
int32_t tkr7161_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t tkr7161_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);

/* Sequences: start them, with 0 for a kind that takes no part, wait for their end, abort from another thread.
   The second form repeats them until aborFreeRun. */
int32_t tkr7161_initImmSeq(uint32_t session, uint32_t trigger, uint32_t writeCurrent, uint32_t senseStimulus,
                           uint32_t headPosition, uint32_t bnc1, uint32_t bnc2);
int32_t tkr7161_initImmSeqFrun(uint32_t session, uint32_t trigger, uint32_t writeCurrent, uint32_t senseStimulus,
                               uint32_t headPosition, uint32_t bnc1, uint32_t bnc2);
int32_t tkr7161_wai(uint32_t session);
int32_t tkr7161_abor(uint32_t session);

/* Free run with immediate values; the arguments are those of vmxt7161. */
int32_t tkr7161_initFreeRun(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay, double bnc1Width,
                            double bnc2Delay, double bnc2Width, double writeCurrent, double senseCurrent,
                            double headPosition);
int32_t tkr7161_initFreeRunSensStim(uint32_t session, int32_t selector, int16_t enable, double bnc1Delay,
                                    double bnc1Width, double bnc2Delay, double bnc2Width, double writeCurrent,
                                    int16_t stimulusMode, double stimulus, double headPosition);
int32_t tkr7161_aborFreeRun(uint32_t session);

/* Write current and sense stimulus: mode 0 current, 1 voltage, 2 power. The bias current is mode 0. */
int32_t tkr7161_currStat(uint32_t session, uint16_t on);
int32_t tkr7161_currStat_Q(uint32_t session, uint16_t* on);
int32_t tkr7161_currRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7161_writCurrImm(uint32_t session, double current);
int32_t tkr7161_writCurrRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7161_biasCurrImm(uint32_t session, double current);
int32_t tkr7161_biasCurrPolWrit(uint32_t session, int16_t polarity);
int32_t tkr7161_biasCurrPolWrit_Q(uint32_t session, int16_t* polarity);
int32_t tkr7161_sensStimImm(uint32_t session, int16_t mode, double value);
int32_t tkr7161_sensStimRange_Q(uint32_t session, int16_t mode, double* minimum, double* maximum);
int32_t tkr7161_sensStimSupp_Q(uint32_t session, int16_t mode, uint16_t* supported, uint16_t* calibrated);
int32_t tkr7161_sensStimPolWrit(uint32_t session, int16_t mode, int16_t polarity);
int32_t tkr7161_sensStimPolWrit_Q(uint32_t session, int16_t mode, int16_t* polarity);
int32_t tkr7161_writDataPolMode(uint32_t session, int16_t mode);
int32_t tkr7161_writDataPolMode_Q(uint32_t session, int16_t* mode);

/* DC resistance: element 1 sense, 3 write. */
int32_t tkr7161_measDCR(uint32_t session, int16_t element, double stimulus, double* resistance);
int32_t tkr7161_measSensDCR(uint32_t session, int16_t mode, double stimulus, double* resistance);
int32_t tkr7161_biasDCRRef(uint32_t session, double resistance);
int32_t tkr7161_biasDCRRef_Q(uint32_t session, double* resistance);
int32_t tkr7161_writDCRRef(uint32_t session, double resistance);
int32_t tkr7161_writDCRRef_Q(uint32_t session, double* resistance);

/* Rotation speed (revolutions per minute), sectors and triggers. */
int32_t tkr7161_indTrigCoun(uint32_t session, int32_t rpm);
int32_t tkr7161_indTrigCoun_Q(uint32_t session, int32_t* rpm);
int32_t tkr7161_sectTrigSour(uint32_t session, uint16_t external);
int32_t tkr7161_sectTrigSour_Q(uint32_t session, uint16_t* external);
int32_t tkr7161_inpTrigSectCoun(uint32_t session, int16_t sectors);
int32_t tkr7161_inpTrigSectCoun_Q(uint32_t session, int16_t* sectors);
int32_t tkr7161_outTrigSectCoun(uint32_t session, int16_t sectors);
int32_t tkr7161_outTrigSectCoun_Q(uint32_t session, int16_t* sectors);
int32_t tkr7161_trigDel(uint32_t session, double seconds);
int32_t tkr7161_trigDel_Q(uint32_t session, double* seconds);
int32_t tkr7161_indPol(uint32_t session, int16_t polarity);
int32_t tkr7161_indPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7161_sectPol(uint32_t session, int16_t polarity);
int32_t tkr7161_sectPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7161_outTrigPol(uint32_t session, int16_t polarity);
int32_t tkr7161_outTrigPol_Q(uint32_t session, int16_t* polarity);

/* Fine head positioner and head loader. The calibration has 2 to 11 points of drive voltage and position. */
int32_t tkr7161_headPosFineImm(uint32_t session, double position);
int32_t tkr7161_headPosFineZero(uint32_t session, double position);
int32_t tkr7161_headPosFineZero_Q(uint32_t session, double* position);
int32_t tkr7161_headPosFineCoef(uint32_t session, double coefficient);
int32_t tkr7161_headPosFineCoef_Q(uint32_t session, double* coefficient);
int32_t tkr7161_headPosContPol(uint32_t session, int16_t polarity);
int32_t tkr7161_headPosContPol_Q(uint32_t session, int16_t* polarity);
int32_t tkr7161_calDataPiez(uint32_t session, int16_t count, const double* volts, const double* positions);
int32_t tkr7161_calDataPiez_Q(uint32_t session, int16_t* count, double* volts, double* positions);
int32_t tkr7161_dataPiezCont(uint32_t session, double value1, double value2, double value3);
int32_t tkr7161_dataPiezCont_Q(uint32_t session, double* value1, double* value2, double* value3);
int32_t tkr7161_headLoad(uint32_t session, uint16_t state);
int32_t tkr7161_headLoad_Q(uint32_t session, uint16_t* state);
int32_t tkr7161_headFaceDir_Q(uint32_t session, int16_t* direction);

/* Head amplifier and its buffer. The gain is linear. */
int32_t tkr7161_headAmpInfo_Q(uint32_t session, char* name, int16_t* level, int16_t* polarity, uint16_t* state,
                              double* gain, double* impedance);
int32_t tkr7161_headAmpBufferInfo_Q(uint32_t session, char* name, int16_t* level, int16_t* polarity, uint16_t* state,
                                    double* gain, double* impedance);
int32_t tkr7161_headAmpSerialNumber_Q(uint32_t session, char* serialNumber);
int32_t tkr7161_headAmpBufferSerialNumber_Q(uint32_t session, char* serialNumber);
int32_t tkr7161_headAmpIcName_Q(uint32_t session, char* name, char* description);
int32_t tkr7161_headAmpStatus_Q(uint32_t session, int32_t* status);
int32_t tkr7161_headAmpUpdate(uint32_t session);
int32_t tkr7161_headAmpPropertyInt(uint32_t session, int32_t property, int32_t value);
int32_t tkr7161_headAmpPropertyInt_Q(uint32_t session, int32_t property, int32_t* value);
int32_t tkr7161_headAmpPropertyReal(uint32_t session, int32_t property, double value);
int32_t tkr7161_headAmpPropertyReal_Q(uint32_t session, int32_t property, double* value);
int32_t tkr7161_haReg(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t value);
int32_t tkr7161_haReg_Q(uint32_t session, int16_t reg, int16_t upperBit, int16_t lowerBit, int32_t* value);
int32_t tkr7161_haChannel(uint32_t session, int16_t active, int16_t dummy);
int32_t tkr7161_haChannel_Q(uint32_t session, int16_t* active, int16_t* dummy);
int32_t tkr7161_haChannelRange_Q(uint32_t session, int16_t* minimum, int16_t* maximum);

/* Call-backs; null removes one. The first is called after the head amplifier's information changed, the second is
   asked whether a head cassette is mounted (1) or not (0). */
typedef void (*tkr7161_UpdateHeadAmpCallback)(uint32_t session, int32_t changes, void* userData);
typedef uint16_t (*tkr7161_HeadCassetteHandler)(void* userData);
int32_t tkr7161_set_update_headamp_callback(uint32_t session, tkr7161_UpdateHeadAmpCallback callback, void* userData);
int32_t tkr7161_setHeadCassStatQueryHandler(uint32_t session, tkr7161_HeadCassetteHandler handler, void* userData);

/* Sequences: each step plays one segment of the kind as often as its count says. */
int32_t tkr7161_seqTrig(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                        const uint32_t* intervals, const uint32_t* patterns);
int32_t tkr7161_seqTrig_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* intervals,
                          uint32_t* patterns);
int32_t tkr7161_seqTrigDel(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqHeadPos(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                           const uint32_t* segments);
int32_t tkr7161_seqHeadPos_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqHeadPosDel(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqWritCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t tkr7161_seqWritCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqWritCurrDel(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqBiasCurr(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t tkr7161_seqBiasCurr_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqBiasCurrDel(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqSensStim(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t tkr7161_seqSensStim_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqSensStimDel(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqTrigBNC1(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t tkr7161_seqTrigBNC1_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqTrigBNC1Del(uint32_t session, uint32_t sequence);
int32_t tkr7161_seqTrigBNC2(uint32_t session, uint32_t* sequence, int16_t steps, const int16_t* counts,
                            const uint32_t* segments);
int32_t tkr7161_seqTrigBNC2_Q(uint32_t session, uint32_t sequence, int16_t* steps, int16_t* counts, uint32_t* segments);
int32_t tkr7161_seqTrigBNC2Del(uint32_t session, uint32_t sequence);

/* Segments: lists of values. A sequence in use keeps its segments from being deleted. */
int32_t tkr7161_seqSegTrigInt(uint32_t session, uint32_t* segment, int16_t count, const int32_t* intervals);
int32_t tkr7161_seqSegTrigIntRedef(uint32_t session, uint32_t segment, int16_t count, const int32_t* intervals);
int32_t tkr7161_seqSegTrigInt_Q(uint32_t session, uint32_t segment, int16_t* count, int32_t* intervals);
int32_t tkr7161_seqSegTrigIntDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegTrigPat(uint32_t session, uint32_t* segment, int16_t count, const int16_t* patterns);
int32_t tkr7161_seqSegTrigPatRedef(uint32_t session, uint32_t segment, int16_t count, const int16_t* patterns);
int32_t tkr7161_seqSegTrigPat_Q(uint32_t session, uint32_t segment, int16_t* count, int16_t* patterns);
int32_t tkr7161_seqSegTrigPatDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegHeadPosFine(uint32_t session, uint32_t* segment, int16_t count, const double* positions);
int32_t tkr7161_seqSegHeadPosFineRedef(uint32_t session, uint32_t segment, int16_t count, const double* positions);
int32_t tkr7161_seqSegHeadPosFine_Q(uint32_t session, uint32_t segment, int16_t* count, double* positions);
int32_t tkr7161_seqSegHeadPosFineDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegWritCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents);
int32_t tkr7161_seqSegWritCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents);
int32_t tkr7161_seqSegWritCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents);
int32_t tkr7161_seqSegWritCurrDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegBiasCurr(uint32_t session, uint32_t* segment, int16_t count, const double* currents);
int32_t tkr7161_seqSegBiasCurrRedef(uint32_t session, uint32_t segment, int16_t count, const double* currents);
int32_t tkr7161_seqSegBiasCurr_Q(uint32_t session, uint32_t segment, int16_t* count, double* currents);
int32_t tkr7161_seqSegBiasCurrDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegSensStim(uint32_t session, uint32_t* segment, int16_t mode, int16_t count, const double* values);
int32_t tkr7161_seqSegSensStimRedef(uint32_t session, uint32_t segment, int16_t mode, int16_t count,
                                    const double* values);
int32_t tkr7161_seqSegSensStim_Q(uint32_t session, uint32_t segment, int16_t* mode, int16_t* count, double* values);
int32_t tkr7161_seqSegSensStimDel(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegTrigBNC1(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                               const double* widths);
int32_t tkr7161_seqSegTrigBNC1Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                    const double* widths);
int32_t tkr7161_seqSegTrigBNC1_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths);
int32_t tkr7161_seqSegTrigBNC1Del(uint32_t session, uint32_t segment);
int32_t tkr7161_seqSegTrigBNC2(uint32_t session, uint32_t* segment, int16_t count, const double* delays,
                               const double* widths);
int32_t tkr7161_seqSegTrigBNC2Redef(uint32_t session, uint32_t segment, int16_t count, const double* delays,
                                    const double* widths);
int32_t tkr7161_seqSegTrigBNC2_Q(uint32_t session, uint32_t segment, int16_t* count, double* delays, double* widths);
int32_t tkr7161_seqSegTrigBNC2Del(uint32_t session, uint32_t segment);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
