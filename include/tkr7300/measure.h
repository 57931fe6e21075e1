/* How measurements run, and the automatic configuration.

   A measurement is a job. Its measure function builds and runs it; its setup function only builds it and gives a
   handle, 1 to 500, with which tkr7300_measure runs it as often as you like. Result queries read the job that ran
   last, and answer tkr7300_ERROR_DATA_CORRUPT when that was of another kind or has been released. An aborted job
   ends with 0xBFFF0030, "Aborted".

   tkr7300_ERROR_DATA_CORRUPT, from a job or only from its query, can also mean that the session lacks the instrument
   that measures. Amplitudes, widths, baselines, histograms and marks come from the parametric module; the narrow-band
   amplitude, overwrite, NLTS, partial erasure and spectra from the analyser. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* In mode 1, as at first, a call returns when its job has ended. In mode 0 it returns as soon as the job waits for
   the instruments; a later failure goes to the session's errors. */
int32_t tkr7300_executionMode(uint32_t session, int16_t mode);
int32_t tkr7300_executionMode_Q(uint32_t session, int16_t* mode);

/* These three may be called while a job runs, from any thread. The state is 1 until the job has ended: ask it to
   poll. The wait takes 0 to 4e6 s, or -1 for no limit; when it runs out it gives 0xBFFF0015, which is recorded as an
   error, and the job goes on. Abort returns when the job has ended. */
int32_t tkr7300_executeState_Q(uint32_t session, int16_t* running);
int32_t tkr7300_wai(uint32_t session, double timeout);
int32_t tkr7300_abort(uint32_t session);

/* The status with which the last job ended. Wait first: this call aborts a job that still runs. */
int32_t tkr7300_lastMeasureState_Q(uint32_t session, int32_t* status);

/* Set-ups. Running one needs the drive on. Printing writes its sequence to an open file descriptor. */
int32_t tkr7300_measure(uint32_t session, int32_t handle);
int32_t tkr7300_releaseSetup(uint32_t session, int32_t handle);
int32_t tkr7300_releaseSetupAll(uint32_t session);
int32_t tkr7300_printTestHndl(uint32_t session, int32_t fileDescriptor, int32_t handle);

/* Finds the gain, the isolated-pulse reference (volts, and the width in metres) and the noise level, on a track that it
   writes and erases in the middle of the data area; a spinstand component's head stays where it is. These stay in
   force, all other settings and the head's place are put back. It waits for its end and needs currents that write,
   erase and read. After a failure, such as tkr7300_ERROR_AUTO_CONFIG_FAILED, the outputs are 9.91e37 and the references
   are the old ones, unless it was only the putting back that failed. */
int32_t tkr7300_autoConfig(uint32_t session, double* referenceTaa, double* referenceWidth);

/* The automatic configuration erases a band (range up to the largest track offset, at first 3e-6; pitch 5e-8 to
   6e-6, at first 3e-7) and finds the track by a profile (at first 2e-6 and 101 points; 1 to 201). */
int32_t tkr7300_autoConfigEraseBand(uint32_t session, double range, double pitch);
int32_t tkr7300_autoConfigEraseBand_Q(uint32_t session, double* range, double* pitch);
int32_t tkr7300_autoConfigTrackProfile(uint32_t session, double range, int16_t points);
int32_t tkr7300_autoConfigTrackProfile_Q(uint32_t session, double* range, int16_t* points);

/* This switch, at first off, is only kept: no measurement changes the isolated-pulse reference because of it. The
   alignment leaves it on. */
int32_t tkr7300_isolatedPulseReferenceTaaAuto(uint32_t session, int16_t on);
int32_t tkr7300_isolatedPulseReferenceTaaAuto_Q(uint32_t session, int16_t* on);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
