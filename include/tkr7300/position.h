/* Keeping the head where it belongs: track offset compensation, position control and the automatic alignment.

   Position control is an option. It is there when the session that was opened last has a K7161B, a K7163C or K7163D
   and a K7164B. Without it the functions with PositionControl in their names answer tkr7300_ERROR_NO_OPTION for any
   handle. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Track offset compensation follows the drift of the head by a pattern that is written at plus and minus offset from
   a position. Its frequency lies in the range of the bit rate; its aperture is 0.001 to 0.01 s and leaves at least
   0.0015 s of a revolution. With the pattern's state on, measurements keep that part of the track free. */
int32_t tkr7300_trackOffsetCompPattern(uint32_t session, double frequency, double offset, double aperture);
int32_t tkr7300_trackOffsetCompPattern_Q(uint32_t session, double* frequency, double* offset, double* aperture);
int32_t tkr7300_trackOffsetCompPatternPosition(uint32_t session, double position);
int32_t tkr7300_trackOffsetCompPatternPosition_Q(uint32_t session, double* position);
int32_t tkr7300_trackOffsetCompPatternState(uint32_t session, int16_t on);
int32_t tkr7300_trackOffsetCompPatternState_Q(uint32_t session, int16_t* on);

/* The profile across the pattern (1 to 201 points, at first 51 within 3e-6), the revolutions that a correction reads
   (1 to 50), and the correction in force. */
int32_t tkr7300_trackOffsetCompProfile(uint32_t session, int16_t points, double range);
int32_t tkr7300_trackOffsetCompProfile_Q(uint32_t session, int16_t* points, double* range);
int32_t tkr7300_trackOffsetCompRevolution(uint32_t session, int16_t revolutions);
int32_t tkr7300_trackOffsetCompRevolution_Q(uint32_t session, int16_t* revolutions);
int32_t tkr7300_trackOffsetCompValue(uint32_t session, double offset);
int32_t tkr7300_trackOffsetCompValue_Q(uint32_t session, double* offset);

/* Writing the pattern erases its part of the revolution within the profile's range, and measures the profile as the
   reference: from then on the head belongs where it was at that moment. The automatic form first sets the pattern's
   offset to half the width of a burst, where the reader hears both sides best. A correction changes the value by the
   position error, which is positive when the head has moved to higher offsets. Correcting and measuring need a
   reference of the present pattern, position and profile (tkr7300_ERROR_CAL_DATA_CORRUPT), and fail with
   tkr7300_ERROR_CAL_FAILED when the reader does not hear both sides, or hears less than 0.7 of what the reference did
   there: after lowering the sense stimulus, write the pattern again. All wait for their end. */
int32_t tkr7300_writeTrackOffsetCompPattern(uint32_t session);
int32_t tkr7300_trackOffsetCompPatternAuto(uint32_t session);
int32_t tkr7300_executeTrackOffsetComp(uint32_t session);
int32_t tkr7300_measureTrackOffsetPositionError(uint32_t session);
int32_t tkr7300_trackOffsetPositionError_Q(uint32_t session, double* error);

/* Position control reads four marks at the start of each revolution. They carry one of the patterns 0 to 10 or 20 to
   23 and lie a pitch apart (at first 1e-6). Their delays are 0 to 0.005 s, their apertures 1e-6 to 0.005 s. Their
   profile has 2 to 10 points in a range of 0 to 1. */
int32_t tkr7300_positionControlState(uint32_t session, uint16_t on);
int32_t tkr7300_positionControlState_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_positionControlMarkPattern(uint32_t session, int16_t pattern);
int32_t tkr7300_positionControlMarkPattern_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_positionControlMarkPitch(uint32_t session, double pitch);
int32_t tkr7300_positionControlMarkPitch_Q(uint32_t session, double* pitch);
int32_t tkr7300_positionControlMarkGateConfig(uint32_t session, double writeDelay, double writeAperture,
                                              double readDelay, double readAperture);
int32_t tkr7300_positionControlMarkGateConfig_Q(uint32_t session, double* writeDelay, double* writeAperture,
                                                double* readDelay, double* readAperture);
int32_t tkr7300_positionControlMarkProfile(uint32_t session, int16_t points, double range);
int32_t tkr7300_positionControlMarkProfile_Q(uint32_t session, int16_t* points, double* range);

/* The marks are written a pitch above and below the write track offset, and their profile is measured at once, within
   its range (in pitches) of the read track offset. A correction changes the compensation value; it fails like that of
   the track offset compensation, and when the head is outside both that range and half a pitch. The query gives, for
   each point of the profile, the offset, the amplitudes of the upper and the lower marks, and the position error
   signal, which is their ratio in dB. When that tells no position it gives the first three and answers
   tkr7300_ERROR_DATA_CORRUPT.

   At first the marks lie on the compensation pattern: what was written last is right, the other gives false positions
   with status 0. To use both, let the marks' delays begin behind the pattern's aperture, and write the pattern last. */
int32_t tkr7300_writePositionControlMark(uint32_t session);
int32_t tkr7300_executePositionControlComp(uint32_t session);
int32_t tkr7300_positionControlMarkProfileData_Q(uint32_t session, int16_t* points, double* offsets,
                                                 double* upperLevels, double* lowerLevels, double* signals);

/* The automatic alignment works at a radius within the data area, and tunes at 1 to 10 pairs of skews: the first of
   each 3 to 30 degrees, the second -60 to -3. The query needs room for 10. */
int32_t tkr7300_autoAlignmentAssumeRadius(uint32_t session, double radius);
int32_t tkr7300_autoAlignmentAssumeRadius_Q(uint32_t session, double* radius);
int32_t tkr7300_autoAlignmentFineTuneSkew(uint32_t session, int16_t count, const double* positiveSkews,
                                          const double* negativeSkews);
int32_t tkr7300_autoAlignmentFineTuneSkew_Q(uint32_t session, int16_t* count, double* positiveSkews,
                                            double* negativeSkews);

/* Finds the centre of the spindle for the present face, stores it in the spinstand, and leaves the head at that radius
   with skew 0. It needs a K7840 behind its adapter, a cassette, a write, an erase and a sense current, and the head
   near that radius and skew 0: it can walk 6 mm at most. It erases 70 um to either side of the places where it works.
   tkr7300_ERROR_PEAK_NOT_FOUND when it loses its track, or a current is missing. After a failure or an abort the
   calibration is the old one; only when storing fails does the new one stay in force, until the next reset.

   It needs a directory "bin" that it may write to in the installation (K7300_HOME). A success adds a line to
   AutoAlignUp.log or AutoAlignDown.log there (tkr7300_ERROR_FILE_ACCESS when that fails, but the centre is stored); a
   failure writes error.log. */
int32_t tkr7300_autoAlignment(uint32_t session);

/* May be called while the alignment runs, from any thread; the text needs room for 512 bytes. It is "Preprocessing",
   "Rough tune", "Fine tune first step", "Fine tune at skew=0, 10, -10" for each pair, "Storing data", and in the end
   "Finished", "Aborted" or "Error occurred". */
int32_t tkr7300_autoAlignmentCurrentState_Q(uint32_t session, char* state);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
