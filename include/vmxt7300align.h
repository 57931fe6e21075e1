/* The alignment library, `alignment`: finds the centre of the spindle of a K7840 in steps that the caller starts and
   watches. (tkr7300_autoAlignment does all of it in one call.) It opens the instruments itself, so no other session may
   have them.

   A program selects a cassette, sets currents that write and read on the session of instrSession_Q, switches the drive
   on, moves the head to the assumed radius and skew 0, and calls preProcess, tuneStart with 0, wai, tuneStart with 1,
   wai, storeData and postProcess.

   Every function returns 0 or a status of tkr7300.h or tkr7840.h. Lengths are metres, angles degrees, stage counts
   0.1 um; texts need room for 256 bytes. One thread calls at a time, but any may abort, wait and ask for results. Only
   an error call-back must not init, close, abort or wait: it may hold up the very work whose end these await. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

#define vmxt7300align_PROFILE_POINTS 101

/* The last resource with "ASRL" in its name, or else the first, is the spinstand; up to 10 without it are the test
   system. An init closes the session before, also when it then fails to open the instruments. Close stops the tuning
   and always returns 0. Reset takes the assumed radius from the size of the disk again. error_message needs no
   session. */
int32_t vmxt7300align_init(int16_t count, const char* const* resources, uint32_t* session);
int32_t vmxt7300align_close(uint32_t session);
int32_t vmxt7300align_reset(uint32_t session);
int32_t vmxt7300align_error_message(uint32_t session, int32_t status, char* message);

/* The session of tkr7300.h with which it measures. Leave its execution mode at 1. */
int32_t vmxt7300align_instrSession_Q(uint32_t session, uint32_t* testSystem);

/* On turns the spindle the way that the head's face needs and loads the head; when that fails, all is switched off. The
   query gives 1 while anything of that is on. */
int32_t vmxt7300align_driveState(uint32_t session, int16_t on);
int32_t vmxt7300align_driveState_Q(uint32_t session, int16_t* on);
int32_t vmxt7300align_hgaFace_Q(uint32_t session, int16_t* face);

/* As the functions of tkr7840.h. A spindle that takes neither a new speed nor the former, as under an open shroud,
   loses its head: the drive is then off. The calibration is that of the face, and is kept over a power-off by
   storeData. The head is lifted on its way to the disk and home; while the drive is on, it is lowered again over the
   disk. */
int32_t vmxt7300align_spinstandType_Q(uint32_t session, int16_t* type);
int32_t vmxt7300align_spindleRPM(uint32_t session, double rpm);
int32_t vmxt7300align_spindleRPM_Q(uint32_t session, double* rpm);
int32_t vmxt7300align_spindleRPMRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t vmxt7300align_radiusSkew(uint32_t session, double radius, double skew);
int32_t vmxt7300align_radiusSkew_Q(uint32_t session, double* radius, double* skew);
int32_t vmxt7300align_homePosition(uint32_t session);
int32_t vmxt7300align_calData(uint32_t session, double x, double y);
int32_t vmxt7300align_calData_Q(uint32_t session, double* x, double* y);
int32_t vmxt7300align_storeData(uint32_t session);
int32_t vmxt7300align_hgaCassette(uint32_t session, const char* name);
int32_t vmxt7300align_hgaCassette_Q(uint32_t session, char* name);
int32_t vmxt7300align_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                                   double dimension4, double dimension5);
int32_t vmxt7300align_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                     double* dimension4, double* dimension5);
/* The offset and the outline of a cassette of your own; the query needs room for 256 points. */
int32_t vmxt7300align_hgaCassetteDimension(uint32_t session, double x, double y, int16_t count, const double* formX,
                                           const double* formY);
int32_t vmxt7300align_hgaCassetteDimension_Q(uint32_t session, double* x, double* y, int16_t* count, double* formX,
                                             double* formY);

/* Unloads the head, and leaves it so until the next drive-on.
   Directions 0 to 3 are +X, -X, +Y and -Y as the spinstand counts. */
int32_t vmxt7300align_stageJog(uint32_t session, double distance, int16_t direction);
/* These counts rise away from the spindle and to positive skews, on the face of the last drive-on. A head that
   flies stays loaded, so the place must lie on the disk. */
int32_t vmxt7300align_stageCounter(uint32_t session, double x, double y);
int32_t vmxt7300align_stageCounter_Q(uint32_t session, double* x, double* y);

/* The radius at which mode 1 works, on the disk; at first 0.6 times the sum of its inner and outer limit. */
int32_t vmxt7300align_assumRadius(uint32_t session, double radius);
int32_t vmxt7300align_assumRadius_Q(uint32_t session, double* radius);

/* preProcess configures the measurements, erases 70 um to either side and writes the track that the tuning begins
   with. postProcess releases its set-up. */
int32_t vmxt7300align_preProcess(uint32_t session);
int32_t vmxt7300align_postProcess(uint32_t session);

/* Starts tuning in the background: mode 0 walks along the track to skew 0, mode 1 measures the centre and the gap
   between writer and reader and sets the calibration. tkr7300_ERROR_INV_DRIVE_CONDITION while the drive is off,
   after stageJog, or while work is under way. The wait has no limit with 0, and else gives 0xBFFF0015 when it runs out.
   Abort returns when the work has ended; where there has been none, it gives up after 5 s with 0xBFFF0030. */
int32_t vmxt7300align_tuneStart(uint32_t session, int16_t mode);
int32_t vmxt7300align_wai(uint32_t session, int32_t milliseconds);
int32_t vmxt7300align_abort(uint32_t session);

/* 0 while it runs and after a success. tkr7300_ERROR_PEAK_NOT_FOUND when the track was lost; 0xBFFF0030 after an
   abort, and when mode 0 does not arrive. A failure leaves the calibration as far as mode 1 has come. */
int32_t vmxt7300align_sequenceStatus_Q(uint32_t session, int32_t* status);

/* The last profile, from -6e-6 to 6e-6, is given once and only when it shows one track; else valid is 0. */
int32_t vmxt7300align_trackProfileData_Q(uint32_t session, int16_t* valid, double* amplitudes);
int32_t vmxt7300align_peakDetect_Q(uint32_t session, int16_t* found, double* offset, double* level);
/* Where the last step of mode 0 took the stage, as stageCounter_Q tells it. */
int32_t vmxt7300align_estimatePos_Q(uint32_t session, double* x, double* y);
/* From the writer to the reader, across the track and along it. */
int32_t vmxt7300align_readWriteGap_Q(uint32_t session, double* offset, double* gap);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
