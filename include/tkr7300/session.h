/* Sessions: opening the instruments, errors, identification, and the watch over the drive.

   Every function of the interface takes its session first and returns a status of tkr7300_status.h: 0 is success,
   errors are negative, warnings positive. A function whose name ends in _Q is a query. Lengths are in metres, times
   in seconds, angles in degrees, frequencies in Hz, currents in amperes and amplitudes in volts. Text buffers hold
   256 bytes where no size is given. A null pointer for an argument that is needed is tkr7300_ERROR_INV_PARAMETER.

   Any thread may call any function; the calls of one session run one after the other. A call first aborts a job that
   still runs in the background, unless its description says otherwise. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

#define tkr7300_TEXT_SIZE 256
#define tkr7300_LONG_TEXT_SIZE 512
#define tkr7300_MAX_RESOURCES 10

/* Stands for a value that is not in force or was not measured. */
#define tkr7300_NOT_A_NUMBER 9.91e37

/* The instruments, by the numbers that all functions use for them. */
enum {
    tkr7300_MODULE_HEAD_INTERFACE = 0,
    tkr7300_MODULE_FILTER_MATRIX = 1,
    tkr7300_MODULE_DATA_GENERATOR = 2,
    tkr7300_MODULE_PARAMETRIC = 3,
    tkr7300_MODULE_OSCILLOSCOPE = 4,
    tkr7300_MODULE_ANALYSER = 5,
    tkr7300_MODULE_SPINSTAND = 6,
    tkr7300_MODULE_TRIGGER_LINE = 7, /* no instrument: a line for equipment of your own */
    tkr7300_MODULE_READ_CHANNEL = 8,
    tkr7300_MODULE_DUAL_COUNTER = 9,
    tkr7300_MODULE_OPTIONAL_ANALYSER = 10
};

/* Opens 0 to 10 VISA resources, one of each kind of instrument, as one system. statuses gets an entry for each
   resource, here and in the functions below; after a failure it tells which resource failed. Close a session
   whenever the handle is not 0.

   Only one session of a process may have a K7840: opening another cuts off the first. If that was on another K7840, its
   head stays on the turning disk. */
int32_t tkr7300_init(int16_t count, const char* const* resources, int32_t* statuses, uint32_t* session);

/* Ends the session, also when it reports a failure; here statuses may be null. If the spinstand has not answered a
   drive check within 5 s, the outputs are switched off, and the instruments are closed as soon as it does. */
int32_t tkr7300_close(uint32_t session, int32_t* statuses);

/* 0 when the handle names an open session. Leaves a running job alone. */
int32_t tkr7300opt_checkId(uint32_t session);

/* Both give the settings their defaults and release all sequences, set-ups and results. The self test needs the
   drive off; it gives a result (0: passed) and a message for each resource.

   These stay: the recorded errors and the call-back, tkr7300_systemCalEnable, tkr7300_BER_udsState, and the shroud's
   form and check; after a self test also the mode of the drive check. A spinstand component keeps its speed, its load
   type and its places of load and unload. */
int32_t tkr7300_reset(uint32_t session, int32_t* statuses);
int32_t tkr7300_self_test(uint32_t session, int16_t* results, char** messages, int32_t* statuses);

/* A session keeps its first 2047 errors, then one tkr7300_ERROR_QUEUE_OVERFLOW. The query takes out the oldest, with
   its description and origin; code 0 when there is none. tkr7300_error_message needs no open session. */
int32_t tkr7300_error_query(uint32_t session, int32_t* code, char* message);
int32_t tkr7300_error_message(uint32_t session, int32_t status, char* message);

/* The call-back hears of each error, null removes it. It runs with no lock of the system's held and may call any
   function: on the thread of the failed call, or on one of the session's own for errors of the drive, of jobs in the
   background and of calls inside a job. There tkr7300_error_query leaves a running job alone; other calls abort it as
   usual. Only for a call that fails in an init, close or release handler (app.h) does its thread hold the session. */
typedef void (*tkr7300_ErrorCallback)(uint32_t session, int32_t status, void* userData);
int32_t tkr7300_set_error_callback(uint32_t session, tkr7300_ErrorCallback callback, void* userData);

/* The session checks the spinstand every interval seconds (0 to 60, other numbers are clamped; at first on, 1 s). On
   a fault it aborts the running job, switches the outputs off and records the error. The query leaves a job alone. */
int32_t tkr7300_driveCheckMode(uint32_t session, int16_t on, double interval);
int32_t tkr7300_driveCheckMode_Q(uint32_t session, int16_t* on, double* interval);

/* Identification of the system, and of each resource in the order of tkr7300_init: its model with the hardware
   revision, "K7161B". Each buffer of tkr7300_subIdn_Q holds 512 bytes. */
int32_t tkr7300_revision_query(uint32_t session, char* revision);
int32_t tkr7300_idn_Q(uint32_t session, char* revision, char* serialNumber);
int32_t tkr7300_subIdn_Q(uint32_t session, char** models, char** firmwareRevisions, char** serialNumbers);

/* One instrument, by its module number (not 7). One that is not installed has empty texts and the VISA session 0.
   Sub-modules 0 to 3 belong to the head interface, 4 to 7 to the filter matrix, 8 to the read channel. */
int32_t tkr7300_instrRevision_Q(uint32_t session, int16_t module, char* driverRevision, char* firmwareRevision);
int32_t tkr7300_instrSession_Q(uint32_t session, int16_t module, uint32_t* visaSession);
int32_t tkr7300_subModuleIdn_Q(uint32_t session, int16_t subModule, char* text1, char* text2, char* text3);

/* The functions of the oscilloscope, read channel, dual counter and optional analyser answer tkr7300_ERROR_NOT_INIT
   when their module was not opened. tkr7300_moduleInit lets them through all the same. */
int32_t tkr7300_moduleInit(uint32_t session, int16_t module);

/* Only the head interface has debug flags; other modules ignore them. */
int32_t tkr7300_moduleDebug(uint32_t session, int16_t module, uint32_t flags);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
