/* Triggers and timing: where a revolution begins, how it is divided into sectors, and which line starts which
   instrument. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The index pulse comes from inside (0) or outside (1): one setting under two names. */
int32_t tkr7300_indexTriggerSource(uint32_t session, int16_t source);
int32_t tkr7300_indexTriggerSource_Q(uint32_t session, int16_t* source);
int32_t tkr7300_spinStandInterface_indexTriggerSource(uint32_t session, int16_t source);

/* The main trigger follows the index by the sum of these two delays. Measurements overwrite the first with the delay
   that they need. */
int32_t tkr7300_trigDelayTime(uint32_t session, double seconds);
int32_t tkr7300_trigDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_spinStandInterface_indexTriggerDelay(uint32_t session, double seconds);
int32_t tkr7300_spinStandInterface_indexTriggerDelay_Q(uint32_t session, double* seconds);

/* The delay of the index that the spinstand reports. Unless the mode is 0, every move makes it the second of the
   delays above. */
int32_t tkr7300_spinStand_indexDelay_Q(uint32_t session, double* seconds);
int32_t tkr7300_dat_indexTriggerDelayMode(uint32_t session, uint16_t mode);
int32_t tkr7300_dat_indexTriggerDelayMode_Q(uint32_t session, uint16_t* mode);

/* Whether sector pulses come from the spinstand, and how many of them a revolution has. On a K7161B the two
   settings do nothing, and their queries give 0. */
int32_t tkr7300_sectSourExt(uint32_t session, uint16_t external);
int32_t tkr7300_sectSourExt_Q(uint32_t session, uint16_t* external);
int32_t tkr7300_inpSectCoun(uint32_t session, int16_t count);
int32_t tkr7300_inpSectCoun_Q(uint32_t session, int16_t* count);

/* The longest gate in each of 1 to 80 sectors: (revolution - trigger delay) / sectors - 0.0004 s. */
int32_t tkr7300_triggerGateTime_Q(uint32_t session, int16_t sectors, double* seconds);

/* The trigger line, 0 to 9, of a module. Line 7 is refused where the instruments use it among themselves. Where modules
   share a line, a measurement that would read at a wrong moment answers tkr7300_ERROR_INV_SEQ; tkr7300/sequence.h says
   when. */
int32_t tkr7300_triggerPort(uint32_t session, int16_t module, int16_t line);
int32_t tkr7300_triggerPort_Q(uint32_t session, int16_t module, int16_t* line);

/* One trigger on a line, at the next index; the drive must be on. On the connectors 8 and 9 it is a pulse with this
   delay and aperture (from 1e-6 s), which end within the gate time of one sector. */
int32_t tkr7300_triggerImmediate(uint32_t session, int16_t line, double delay, double aperture);

/* Accepted for the sake of older programs. They keep nothing and write nothing, but abort a running job like any
   call. */
int32_t tkr7300_rbw(uint32_t session, double bandWidth);
int32_t tkr7300_rbw_Q(uint32_t session, double* bandWidth);
int32_t tkr7300_vbw(uint32_t session, double bandWidth);
int32_t tkr7300_vbw_Q(uint32_t session, double* bandWidth);
int32_t tkr7300_acqStat_Q(uint32_t session, void* state);
int32_t tkr7300_writeDelayTime(uint32_t session, double seconds);
int32_t tkr7300_writeDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_readDelayTime(uint32_t session, double seconds);
int32_t tkr7300_readDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_readMRDelayTime(uint32_t session, double seconds);
int32_t tkr7300_readMRDelayTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_writeAperTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_readAperTime_Q(uint32_t session, double* seconds);
int32_t tkr7300_readMRAperTime_Q(uint32_t session, double* seconds);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
