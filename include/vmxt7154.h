/* Driver of the K7154 dual counter module (VXI): counts the pulses of two channels that pass a
 * positive and a negative threshold during a window. Every function returns a status, 0 for
 * success. Names ending in _Q read a setting or a result. Text outputs hold 256 characters.
 */
#ifndef VMXT7154_H
#define VMXT7154_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Called with every error that the session records, before the failing function returns. */
typedef void (*vmxt7154_ErrorCallback)(uint32_t session, int32_t status, void* userData);

/* Session, identification and errors */
int32_t vmxt7154_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t vmxt7154_close(uint32_t session);
int32_t vmxt7154_reset(uint32_t session);
int32_t vmxt7154_self_test(uint32_t session, int16_t* result, char* message);
int32_t vmxt7154_error_query(uint32_t session, int32_t* code, char* message);
int32_t vmxt7154_error_message(uint32_t session, int32_t status, char* message);
int32_t vmxt7154_set_error_callback(uint32_t session, vmxt7154_ErrorCallback callback, void* userData);
int32_t vmxt7154_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t vmxt7154_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                       char* serialNumber);
int32_t vmxt7154_board_rev_Q(uint32_t session, char* boardRevision);

/* Trigger, arm and gate. Sources 0 to 7 are trigger lines, 8 is the one that the polarity
 * belongs to, arm source 9 arms at once. */
int32_t vmxt7154_trigPol(uint32_t session, int16_t polarity);
int32_t vmxt7154_trigPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7154_armPol(uint32_t session, int16_t polarity);
int32_t vmxt7154_armPol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7154_gatePol(uint32_t session, uint16_t polarity);
int32_t vmxt7154_gatePol_Q(uint32_t session, int16_t* polarity);
int32_t vmxt7154_trigSour(uint32_t session, int16_t source);
int32_t vmxt7154_trigSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7154_armSour(uint32_t session, int16_t source);
int32_t vmxt7154_armSour_Q(uint32_t session, int16_t* source);
int32_t vmxt7154_trigCoun(uint32_t session, int32_t count);
int32_t vmxt7154_trigCoun_Q(uint32_t session, int32_t* count);

/* Count window: it opens a delay after the trigger and stays open for the aperture (seconds) */
int32_t vmxt7154_aper(uint32_t session, double seconds);
int32_t vmxt7154_aper_Q(uint32_t session, double* seconds);
int32_t vmxt7154_trigDel(uint32_t session, double seconds);
int32_t vmxt7154_trigDel_Q(uint32_t session, double* seconds);

/* Thresholds in volts at the input, and the comparators' hysteresis (0 to 2) */
int32_t vmxt7154_thr(uint32_t session, double positiveVolts, double negativeVolts);
int32_t vmxt7154_thr_Q(uint32_t session, double* positiveVolts, double* negativeVolts);
int32_t vmxt7154_hyst(uint32_t session, int16_t level);
int32_t vmxt7154_hyst_Q(uint32_t session, int16_t* level);

/* Measurement. A counter that overflowed reads 0x7FFFFFFF. The data are corrupt once another session has started. */
int32_t vmxt7154_initImmSeq(uint32_t session);
int32_t vmxt7154_wai(uint32_t session);
int32_t vmxt7154_abor(uint32_t session);
int32_t vmxt7154_fetch_Q(uint32_t session, int32_t* firstCount, int32_t* secondCount);

/* Service: free run and raw counts. The overflow bits are 8 to 31. */
int32_t vmxt7154_initFrun(uint32_t session);
int32_t vmxt7154_aborFrun(uint32_t session);
int32_t vmxt7154_counData_Q(uint32_t session, int32_t* firstCount, int32_t* secondCount);
int32_t vmxt7154_ovflBit(uint32_t session, int16_t firstCounterBit, int16_t secondCounterBit);
int32_t vmxt7154_ovflBit_Q(uint32_t session, int16_t* firstCounterBit, int16_t* secondCounterBit);

/* Service: registers (space 1 is A16, 2 is A24; byte offsets) and the status LED (0 to 3) */
int32_t vmxt7154_peek(uint32_t session, uint16_t space, uint32_t offset, uint16_t* value);
int32_t vmxt7154_poke(uint32_t session, uint16_t space, uint32_t offset, uint16_t value);
int32_t vmxt7154_ledStat(uint32_t session, int16_t state);
int32_t vmxt7154_ledStat_Q(uint32_t session, int16_t* state);

/* Service: attenuator (0 to 40 dB), threshold and hysteresis converters, DC voltmeter */
int32_t vmxt7154_attMode(uint32_t session, int16_t followsThresholds);
int32_t vmxt7154_attMode_Q(uint32_t session, int16_t* followsThresholds);
int32_t vmxt7154_att(uint32_t session, int16_t decibels);
int32_t vmxt7154_att_Q(uint32_t session, int16_t* decibels);
int32_t vmxt7154_thrDac(uint32_t session, uint16_t positiveCode, uint16_t negativeCode);
int32_t vmxt7154_thrDac_Q(uint32_t session, uint16_t* positiveCode, uint16_t* negativeCode);
int32_t vmxt7154_thrDacVolt(uint32_t session, double positiveVolts, double negativeVolts);
int32_t vmxt7154_thrDacVolt_Q(uint32_t session, double* positiveVolts, double* negativeVolts);
int32_t vmxt7154_calcThr(uint32_t session, int16_t attenuationDecibels, int16_t hysteresis, uint16_t positiveCode,
                         uint16_t negativeCode, double* positiveVolts, double* negativeVolts);
int32_t vmxt7154_hystProgVolt(uint32_t session, double volts);
int32_t vmxt7154_hystProgVolt_Q(uint32_t session, double* volts);
int32_t vmxt7154_measDCV_Q(uint32_t session, int16_t input, double* volts);

/* Calibration data as a whole: working copy from flash, to flash, erased in flash, defaults */
int32_t vmxt7154_loadCalData(uint32_t session);
int32_t vmxt7154_saveCalData(uint32_t session);
int32_t vmxt7154_eraseCalData(uint32_t session);
int32_t vmxt7154_defaultAllCalData(uint32_t session);
int32_t vmxt7154_flashData(uint32_t session, int16_t sector, int16_t count, const uint32_t* words);
int32_t vmxt7154_flashData_Q(uint32_t session, int16_t sector, int16_t count, uint32_t* words);

/* Calibration data by item. Attenuation tables hold up to 41 entries, the others up to 3. */
int32_t vmxt7154_refGainCalData(uint32_t session, double common, double positivePath, double negativePath);
int32_t vmxt7154_refGainCalData_Q(uint32_t session, double* common, double* positivePath, double* negativePath);
int32_t vmxt7154_defaultRefGainCalData(uint32_t session);
int32_t vmxt7154_attGainCalData(uint32_t session, int32_t count, const int16_t* decibels, const double* positiveGains,
                                const double* negativeGains);
int32_t vmxt7154_attGainCalData_Q(uint32_t session, int32_t* count, int16_t* decibels, double* positiveGains,
                                  double* negativeGains);
int32_t vmxt7154_defaultAttGainCalData(uint32_t session);
int32_t vmxt7154_thrDacOffsCalData(uint32_t session, int32_t count, const int16_t* hysteresis,
                                   const int32_t* positiveOffsets, const int32_t* negativeOffsets);
int32_t vmxt7154_thrDacOffsCalData_Q(uint32_t session, int32_t* count, int16_t* hysteresis, int32_t* positiveOffsets,
                                     int32_t* negativeOffsets);
int32_t vmxt7154_defaultThrDacOffsCalData(uint32_t session);
int32_t vmxt7154_hystCalData(uint32_t session, int32_t count, const int16_t* hysteresis, const double* volts);
int32_t vmxt7154_hystCalData_Q(uint32_t session, int32_t* count, int16_t* hysteresis, double* volts);
int32_t vmxt7154_defaultHystCalData(uint32_t session);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif

#endif
