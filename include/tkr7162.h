/* Driver of the K7162 filter matrix, which holds up to four plug-in filters (0 to 3), sends the read signal through
   one of them and amplifies it for the instruments at its output ports (1 to 6). Every function returns 0, a
   negative error or a positive warning; all but init take the session first. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. A text buffer holds 256 characters. */
int32_t tkr7162_init(const char* resource, uint16_t identify, uint16_t reset, uint32_t* session);
int32_t tkr7162_close(uint32_t session);
int32_t tkr7162_reset(uint32_t session);
int32_t tkr7162_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7162_error_query(uint32_t session, int32_t* code, char* message);
int32_t tkr7162_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7162_revision_query(uint32_t session, char* driverRevision, char* instrumentRevision);
int32_t tkr7162_idn_Q(uint32_t session, char* hardwareRevision, char* driverRevision, char* firmwareRevision,
                      char* serialNumber);

/* The filter in use, and what each filter is: its state is 1 when it is plugged in, its kind 0 none, 1 through,
   2 fixed low-pass, 3 programmable low-pass; cut-off frequencies in Hz. The text is kept in the filter's memory. */
int32_t tkr7162_filtSel(uint32_t session, int16_t filter);
int32_t tkr7162_filtSel_Q(uint32_t session, int16_t* filter);
int32_t tkr7162_filtStat_Q(uint32_t session, int16_t filter, uint16_t* state);
int32_t tkr7162_filtInfo_Q(uint32_t session, int16_t filter, int16_t* kind, int16_t* poles, int16_t* revision,
                           double* minimumCutoff, double* maximumCutoff, char* name);
int32_t tkr7162_filtStr(uint32_t session, int16_t filter, const char* text);
int32_t tkr7162_filtStr_Q(uint32_t session, int16_t filter, char* text);
int32_t tkr7162_filtProg(uint32_t session, int16_t filter, double cutoff);
int32_t tkr7162_filtProg_Q(uint32_t session, int16_t filter, double* cutoff);

/* Gain as it was set, as the amplifier gives it, and from the input to an output port; all in dB. */
int32_t tkr7162_gain(uint32_t session, int16_t gainDb);
int32_t tkr7162_gain_Q(uint32_t session, int16_t* gainDb);
int32_t tkr7162_gainVal_Q(uint32_t session, double* gainDb);
int32_t tkr7162_outpGainVal_Q(uint32_t session, int16_t port, double* gainDb);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
