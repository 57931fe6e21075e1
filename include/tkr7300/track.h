/* Across the track: profiles, the micro track, and a track between two neighbours. Positions and ranges are track
   offsets and lie within tkr7300_trackOffsetRange_Q. Measurement function 5 and the micro track need the analyser;
   without it they or their queries answer tkr7300_ERROR_DATA_CORRUPT. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The amplitude at 1 to 201 offsets. Sequence type 0 erases the band around the track and writes it, 1 only writes, 2
   reads what is there. Mode 1 reads in the order of the list, 2 backwards, 3 both ways. Measurement function 1 is the
   TAA with the data types 1 to 4 of amplitude.h, 5 the narrow-band amplitude with data type 15. The query gives a value
   for each offset, in the order of the list: direction 1 is the mean of the scans, 2 the one forwards, 3 the one
   backwards. */
int32_t tkr7300_measureTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc, int16_t points,
                                    const double* offsets);
int32_t tkr7300_setupTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc, int16_t points,
                                  const double* offsets, int32_t* handle);
int32_t tkr7300_trackProfileData_Q(uint32_t session, int16_t direction, int16_t dataType, double* values);

/* The distance and the middle of the two places where that profile has half the height of its peak;
   tkr7300_ERROR_PEAK_NOT_FOUND without them. The third fits a line to each flank, between two fractions of the rise
   from the base level (in volts, or -1 for the lowest value) to the peak. Its offset is by `centre`: 0 between the
   lines at half height, 1 at the highest point, 2 where the lines meet. */
int32_t tkr7300_calculateTrackWidth_Q(uint32_t session, int16_t dataType, double* width);
int32_t tkr7300_calculateReadWriteOffset_Q(uint32_t session, int16_t dataType, double* offset);
int32_t tkr7300_calculateRWOffsetAndWidth_Q(uint32_t session, int16_t dataType, double baseLevel, int16_t centre,
                                            double low, double high, double* offset, double* flankWidth, double* width);

/* Looks for a track in a band of this whole width (0 to 0.0475) with its middle under the head, as far as the data area
   goes, in steps of at most the pitch (6e-8 to 6e-6). The head ends where the reader, at its read offset, hears the
   most: by the TAA, or with the last function by the narrow-band amplitude. */
int32_t tkr7300_searchTrack(uint32_t session, double range, double pitch);
int32_t tkr7300_searchTrack2(uint32_t session, double range, double pitch);
int32_t tkr7300_searchTrack2NarrowBand(uint32_t session, double range, double pitch);

/* Side reading is the amplitude at an offset beside a track, side erase that of the track after a write at the offset;
   both as shares of the track's own, in 1 to 50 averages, with the queries that amplitude.h describes. */
int32_t tkr7300_measureSideReading(uint32_t session, int16_t averages, double offset);
int32_t tkr7300_setupSideReading(uint32_t session, int16_t averages, double offset, int32_t* handle);
int32_t tkr7300_sideReading_Q(uint32_t session, double* share);
int32_t tkr7300_sideReadingDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_sideReadingData_Q(uint32_t session, double* values);
int32_t tkr7300_sideReadingStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                       double* deviation);
int32_t tkr7300_measureSideErase(uint32_t session, int16_t averages, double offset);
int32_t tkr7300_setupSideErase(uint32_t session, int16_t averages, double offset, int32_t* handle);
int32_t tkr7300_sideErase_Q(uint32_t session, double* share);
int32_t tkr7300_sideEraseDataSize_Q(uint32_t session, int32_t* size);
int32_t tkr7300_sideEraseData_Q(uint32_t session, double* values);
int32_t tkr7300_sideEraseStatistic_Q(uint32_t session, double* mean, double* minimum, double* maximum,
                                     double* deviation);

/* A micro track is made by erasing on both sides, from start inwards by steps of at least 1e-9, until ratio of the
   amplitude is left (0.01 to 1, at first 0.1). */
int32_t tkr7300_microTrackConfig(uint32_t session, double start, double step, double ratio);
int32_t tkr7300_microTrackConfig_Q(uint32_t session, double* start, double* step, double* ratio);

/* Makes one at the write offset, and waits for that whatever the execution mode; tkr7300_ERROR_MICRO_TRACK_FAILED when
   the last step leaves too much. */
int32_t tkr7300_createMicroTrack(uint32_t session);

/* The narrow-band profile of a track (sequence type 0 or 1) that is erased after writing: in erase mode 1 at the erase
   position, in mode 2 at plus and minus it. The position of a set-up can be changed, which ends its results. */
int32_t tkr7300_measureMicroTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t eraseMode,
                                         double erasePosition, int16_t points, const double* offsets);
int32_t tkr7300_setupMicroTrackProfile(uint32_t session, int16_t seqType, int16_t mode, int16_t eraseMode,
                                       double erasePosition, int16_t points, const double* offsets, int32_t* handle);
int32_t tkr7300_modifyMicroTrackProfileErasePosition(uint32_t session, int16_t handle, double erasePosition);
int32_t tkr7300_microTrackProfileData_Q(uint32_t session, int16_t direction, double* values);
int32_t tkr7300_microTrackProfileTrackWidth_Q(uint32_t session, double* width);

/* With the position-control option, and unless `controlled` is 0, a profile (sequence type 0 or 1) knows where the head
   really was: it writes two marks before the track's data, a mark pitch to either side, and reads them before each
   point. It fails with tkr7300_ERROR_CAL_FAILED when the reader does not hear both. With correction, as in the queries
   above, values are interpolated onto the listed offsets; without, they belong to the corrected offsets. Mark type 101
   gives the amplitudes of the upper mark at each point, 102 those of the lower. The last query gives the reference of
   the two marks, at twice as many offsets as the marks' profile has points. */
int32_t tkr7300_measureTrackProfilePositionControl(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc,
                                                   int16_t points, const double* offsets, int16_t controlled);
int32_t tkr7300_setupTrackProfilePositionControl(uint32_t session, int16_t seqType, int16_t mode, int16_t measFunc,
                                                 int16_t points, const double* offsets, int16_t controlled,
                                                 int32_t* handle);
int32_t tkr7300_trackProfilePositionControlData_Q(uint32_t session, int16_t direction, int16_t dataType,
                                                  int16_t correction, double* values);
int32_t tkr7300_calculateRWOffsetAndWidthPositionControl_Q(uint32_t session, int16_t dataType, double baseLevel,
                                                           int16_t centre, double low, double high, int16_t correction,
                                                           double* offset, double* flankWidth, double* width);
int32_t tkr7300_trackProfileOffsetCorrected_Q(uint32_t session, int32_t unused, double* offsets);
int32_t tkr7300_trackProfilePositionControlMarkData_Q(uint32_t session, int16_t direction, int16_t markType,
                                                      double* levels);
int32_t tkr7300_trackProfilePositionControlPesData_Q(uint32_t session, int16_t* count, double* offsets,
                                                     double* upperLevels, double* lowerLevels);

/* With the position-control option: the gates of the marks that a profile writes. Delays are 0 to 0.005 s, apertures
   1e-6 to 0.005 s. */
int32_t tkr7300_trackProfilePositionControlMarkGateConfig(uint32_t session, double writeDelay, double writeAperture,
                                                          double readDelay, double readAperture);
int32_t tkr7300_trackProfilePositionControlMarkGateConfig_Q(uint32_t session, double* writeDelay, double* writeAperture,
                                                            double* readDelay, double* readAperture);

/* Triple track. The flanks of a profile are fitted between two fractions of its peak (0 to 1), and when mode is not
   0 in a window of at most high - low. The neighbours lie at plus and minus the squeeze position (at first 3e-6) and
   carry a pattern of pattern.h (at first the erase pattern, never -1). The write position for the off-track read
   capability is 0 to 1, at first 0.65. */
int32_t tkr7300_tripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_tripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low);
int32_t tkr7300_tripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_tripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_tripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_tripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);

/* It takes three profiles of 1 to 201 points (sequence type 0 or 1, measurement function 1 or 5, data type 1 or 15): 1
   of the track alone, 2 after its neighbours were written, 3 of two tracks at plus and minus the write position times
   its width, with the middle erased. The first four results are those of profile 1, as above with a base level of 0.
   Then come the share of the peak that profile 2 has kept, half the gap between the inner flanks of profile 3 at their
   feet, and the way from the foot of profile 1 to the squeeze position. A profile is given by rising offset, in shares
   of the peak of profile 1, with the lines of its flanks, or 0 where none fit.

   Its erasures don't reach the tracks that an earlier run has left beside the middle, and profile 1 would hear them:
   call tkr7300_eraseBand over the whole profile first. */
int32_t tkr7300_measureTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                   int16_t points);
int32_t tkr7300_setupTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                 int16_t points, int32_t* handle);
int32_t tkr7300_tripleTrack_Q(uint32_t session, int16_t dataType, int16_t centre, double* width, double* flankWidth,
                              double* offset, double* peak, double* squeezed, double* offTrackCapability,
                              double* clearance);
int32_t tkr7300_tripleTrackProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                     double* leftSlope, double* leftIntercept, double* rightSlope,
                                     double* rightIntercept);

/* With the position-control option: the same with marks, like the profile under position control. Results and lines
   are always those of the corrected profiles. The marks' amplitudes are given by rising offset. */
int32_t tkr7300_measureTripleTrackPositionControl(uint32_t session, int16_t seqType, int16_t measFunc, double start,
                                                  double stop, int16_t points, int16_t controlled);
int32_t tkr7300_setupTripleTrackPositionControl(uint32_t session, int16_t seqType, int16_t measFunc, double start,
                                                double stop, int16_t points, int16_t controlled, int32_t* handle);
int32_t tkr7300_tripleTrackPositionControlProfile_Q(uint32_t session, int16_t dataType, int16_t profileType,
                                                    int16_t correction, double* values, double* leftSlope,
                                                    double* leftIntercept, double* rightSlope, double* rightIntercept);
int32_t tkr7300_tripleTrackPositionControlMarkData_Q(uint32_t session, int16_t markType, int16_t profileType,
                                                     double* levels);

/* Triple track by signal-to-noise ratio. Beside the three above it has a band that is erased first (pitch 5e-8 to
   6e-6), thresholds for the ratio (0 to 50) and the noise (0 to 1), two noise constants (0 to 10), and a filter (1
   to 31). */
int32_t tkr7300_snrTripleTrackWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_snrTripleTrackWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high, double* low);
int32_t tkr7300_snrTripleTrackPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_snrTripleTrackPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_snrTripleTrackAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_snrTripleTrackEraseBandConfig(uint32_t session, double range, double pitch);
int32_t tkr7300_snrTripleTrackEraseBandConfig_Q(uint32_t session, double* range, double* pitch);
int32_t tkr7300_snrTripleTrackSnrThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackSnrThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNoiseThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant, double niConstant);
int32_t tkr7300_snrTripleTrackNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                    double* niConstant);
int32_t tkr7300_snrTripleTrackFilterConfig(uint32_t session, int16_t on, int16_t factor);
int32_t tkr7300_snrTripleTrackFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor);
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig(uint32_t session, int16_t on);
int32_t tkr7300_snrTripleTrackSectorNormalizeConfig_Q(uint32_t session, int16_t* on);

/* Its second form keeps settings of its own, and two more: what the write position refers to (1 or 2), and an erase
   offset (from 0, at first 5e-8). */
int32_t tkr7300_snrTripleTrackNsWindowConfig(uint32_t session, int16_t mode, double size, double high, double low);
int32_t tkr7300_snrTripleTrackNsWindowConfig_Q(uint32_t session, int16_t* mode, double* size, double* high,
                                               double* low);
int32_t tkr7300_snrTripleTrackNsPositionConfig(uint32_t session, double squeezePosition, double otrcWritePosition);
int32_t tkr7300_snrTripleTrackNsPositionConfig_Q(uint32_t session, double* squeezePosition, double* otrcWritePosition);
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig(uint32_t session, int16_t pattern);
int32_t tkr7300_snrTripleTrackNsAdjacentTrackConfig_Q(uint32_t session, int16_t* pattern);
int32_t tkr7300_snrTripleTrackNsEraseBandConfig(uint32_t session, double range, double pitch);
int32_t tkr7300_snrTripleTrackNsEraseBandConfig_Q(uint32_t session, double* range, double* pitch);
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNsSnrThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig(uint32_t session, double threshold);
int32_t tkr7300_snrTripleTrackNsNoiseThresholdConfig_Q(uint32_t session, double* threshold);
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig(uint32_t session, int16_t mode, double ngConstant,
                                                    double niConstant);
int32_t tkr7300_snrTripleTrackNsNoiseConstantConfig_Q(uint32_t session, int16_t* mode, double* ngConstant,
                                                      double* niConstant);
int32_t tkr7300_snrTripleTrackNsFilterConfig(uint32_t session, int16_t on, int16_t factor);
int32_t tkr7300_snrTripleTrackNsFilterConfig_Q(uint32_t session, int16_t* on, int16_t* factor);
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig(uint32_t session, int16_t base);
int32_t tkr7300_snrTripleTrackNsOtrcWritePositionBaseConfig_Q(uint32_t session, int16_t* base);
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig(uint32_t session, double offset);
int32_t tkr7300_snrTripleTrackNsEraseOffsetConfig_Q(uint32_t session, double* offset);

/* Both forms take the profiles 1 to 3 of the triple track, and give them in volts; the first with measurement function
   1 only. Their seven results are those of the triple track, from these profiles and their own window and positions.
   They measure no noise: the thresholds, noise constants, filter, sector normalisation, base of the write position and
   erase offset are only kept, and the profiles 4 to 10 answer tkr7300_ERROR_DATA_CORRUPT. */
int32_t tkr7300_measureSnrTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                      int16_t points);
int32_t tkr7300_setupSnrTripleTrack(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                    int16_t points, int32_t* handle);
int32_t tkr7300_snrTripleTrack_Q(uint32_t session, int16_t dataType, int16_t centre, double* width, double* flankWidth,
                                 double* offset, double* peak, double* squeezed, double* offTrackCapability,
                                 double* clearance);
int32_t tkr7300_snrTripleTrackProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                        double* leftSlope, double* leftIntercept, double* rightSlope,
                                        double* rightIntercept);
int32_t tkr7300_measureSnrTripleTrackNs(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                        int16_t points);
int32_t tkr7300_setupSnrTripleTrackNs(uint32_t session, int16_t seqType, int16_t measFunc, double start, double stop,
                                      int16_t points, int32_t* handle);
int32_t tkr7300_snrTripleTrackNs_Q(uint32_t session, int16_t dataType, int16_t centre, double* width,
                                   double* flankWidth, double* offset, double* peak, double* squeezed,
                                   double* offTrackCapability, double* clearance);
int32_t tkr7300_snrTripleTrackNsProfile_Q(uint32_t session, int16_t dataType, int16_t profileType, double* values,
                                          double* leftSlope, double* leftIntercept, double* rightSlope,
                                          double* rightIntercept);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
