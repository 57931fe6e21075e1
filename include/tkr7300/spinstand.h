/* The spinstand: the head in its cassette, the disk, the drive that the two imitate, and their movements.

   After tkr7300_init, reset or self test, name the head's dimensions and its cassette, describe the disk, and switch
   the drive on; then move from track to track. What needs the head at home, the drive off or the drive on answers
   tkr7300_ERROR_INV_DRIVE_CONDITION otherwise. Queries may be made in any state, but in execution mode 0 they, too,
   abort a measurement that still runs: a display of its progress can't ask them. Spindle speeds are in revolutions a
   minute, skews lie between -60 and 30 degrees, radii between the spinstand's smallest and the edge of the disk. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* The head gimbal assembly and its cassette; the head must be at home. Of the five dimensions the first is the
   head's length and the second the lateral offset of the gap (0 to 0.01); the fifth lies between 0.001 and 0.01, the
   others between 0 and 0.1. A cassette of your own has an offset and an outline of 2 to 256 points (all -1 to 1). From
   point to point X must not fall and Y must not rise. The query needs room for 256. */
int32_t tkr7300_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                             double dimension4, double dimension5);
int32_t tkr7300_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                               double* dimension4, double* dimension5);
int32_t tkr7300_hgaCassette(uint32_t session, const char* name);
int32_t tkr7300_hgaCassette_Q(uint32_t session, char* name);
int32_t tkr7300_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t points,
                                     const double* outlineX, const double* outlineY);
int32_t tkr7300_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* points,
                                       double* outlineX, double* outlineY);

/* With the drive off: the side of the disk (0 up, 1 down), the distance that the cassette keeps from obstacles (0 to
   0.01), the disk (up to 0.13), and its data area of up to 1000000 tracks. Track 0 is the outermost.
   tkr7300_hgaFace is for older spinstands that cannot sense the side. The K7840, the K7849 and all plug-ins and
   components answer tkr7300_ERROR_NSUP_FUNC; the query serves them too. Components refuse tkr7300_diskSize likewise. A
   smaller disk keeps the former data area: while the head must stay over the disk, tracks beyond its edge are refused,
   and so is a load that would end there.

   Give tkr7300_dataArea the pitch of your tracks. Profiles, triple tracks and error rates erase at five offsets, half a
   pitch apart, from one pitch below the track to one above it. A greater pitch leaves strips between them, and the old
   data there are heard; what lies further out stays in any case. The other measurements erase the track alone and hear
   its neighbours: on tracks 0.5 um apart, the transition shift beside an overwrite is 0.045 in place of 0.0052.
   tkr7300_eraseBand before them makes it right. */
int32_t tkr7300_hgaFace(uint32_t session, int16_t face);
int32_t tkr7300_hgaFace_Q(uint32_t session, int16_t* face);
int32_t tkr7300_inhibitMargin(uint32_t session, double margin);
int32_t tkr7300_inhibitMargin_Q(uint32_t session, double* margin);
int32_t tkr7300_diskSize(uint32_t session, double diameter);
int32_t tkr7300_diskSize_Q(uint32_t session, double* diameter);
int32_t tkr7300_dataArea(uint32_t session, double innerRadius, int32_t tracks, double trackPitch);
int32_t tkr7300_dataArea_Q(uint32_t session, double* innerRadius, int32_t* tracks, double* trackPitch);
int32_t tkr7300_dataAreaOuterRadius_Q(uint32_t session, double* outerRadius);

/* With the drive off: how the skew follows the radius, by the arm of the drive or by two places on the disk. */
int32_t tkr7300_driveConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap);
int32_t tkr7300_driveConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap);
int32_t tkr7300_driveConfigRadiusSkew(uint32_t session, double radius1, double skew1, double radius2, double skew2);
int32_t tkr7300_driveConfigRadiusSkew_Q(uint32_t session, double* radius1, double* skew1, double* radius2,
                                        double* skew2);
int32_t tkr7300_trackToRadiusSkew(uint32_t session, int32_t track, double* radius, double* skew);

/* Limits of the moves: whether the head must stay over the disk, and whether it must keep clear of the shroud.
   Without the first, a move does not lift the head before it crosses the disk's edge; a K7840 lowers it at home. */
int32_t tkr7300_diskSizeRestriction(uint32_t session, uint16_t on);
int32_t tkr7300_diskSizeRestriction_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_checkShroudForm(uint32_t session, uint16_t on);
int32_t tkr7300_checkShroudForm_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_shroudForm(uint32_t session, double radius, double edge);
int32_t tkr7300_shroudForm_Q(uint32_t session, double* radius, double* edge);
int32_t tkr7300_spindleShroud_Q(uint32_t session, uint16_t* isOpen);

/* The drive. On starts the spindle and loads the head; off unloads and stops. The state follows the spindle;
   after a fault that the drive check has found it is off until the next start. After an interlock only tkr7300_reset
   brings a K7840 back: it still reports the unload that failed, and returns 0 when repeated. */
int32_t tkr7300_driveState(uint32_t session, uint16_t on);
int32_t tkr7300_driveState_Q(uint32_t session, uint16_t* on);

/* The spindle alone. It does not stop under a loaded head, except by tkr7300_motorStateEx: 0 starts, 1 stops and
   releases the disk clamp, 2 stops and keeps the disk clamped. A component starts it only with the head at home. When
   a change of speed fails and the former speed cannot be restored, a loaded head is lifted and the drive goes off. */
int32_t tkr7300_motorState(uint32_t session, uint16_t on);
int32_t tkr7300_motorState_Q(uint32_t session, uint16_t* on);
int32_t tkr7300_motorStateEx(uint32_t session, int16_t state);
int32_t tkr7300_spindleSpeed(uint32_t session, int32_t rpm);
int32_t tkr7300_spindleSpeed_Q(uint32_t session, int32_t* rpm);
int32_t tkr7300_spindleSpeedRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum);
int32_t tkr7300_spindleAcceleration(uint32_t session, int32_t acceleration);
int32_t tkr7300_spindleAcceleration_Q(uint32_t session, int32_t* acceleration);
int32_t tkr7300_spindleAccelerationRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum);

/* The head alone: 1 loads and 0 unloads by the sequence configured below. The immediate form only switches the
   loader. tkr7300_homePos unloads. */
int32_t tkr7300_headLoad(uint32_t session, uint16_t loaded);
int32_t tkr7300_headLoad_Q(uint32_t session, uint16_t* loaded);
int32_t tkr7300_headLoadImmediate(uint32_t session, uint16_t loaded);
int32_t tkr7300_homePos(uint32_t session);
int32_t tkr7300_rampPosition(uint32_t session, int16_t in); /* 1 in, 0 out */
int32_t tkr7300_rampPosition_Q(uint32_t session, int16_t* in);

/* How the head is loaded: 0 "Normal", 1 "Rampload", 4112 "Tilt"; a spinstand component may have other types and names.
   The list of those that the spinstand has needs room for 3, with a component for 128. */
int32_t tkr7300_headLoadType(uint32_t session, int16_t type);
int32_t tkr7300_headLoadType_Q(uint32_t session, int16_t* type);
int32_t tkr7300_headLoadTypeList_Q(uint32_t session, int16_t* count, int16_t* types);
int32_t tkr7300_headLoadTypeName_Q(uint32_t session, int16_t type, char* name);

/* Where the head is loaded: in mode 0 on the turning disk, in mode 1 on the disk at rest. In the long form a speed
   of -1 is the present one and 0 is rest. The short query gives -1 or tkr7300_NOT_A_NUMBER for what it can't
   express. */
int32_t tkr7300_headLoadConfig(uint32_t session, int16_t mode, double radius, int32_t track);
int32_t tkr7300_headLoadConfig_Q(uint32_t session, int16_t* mode, double* radius, int32_t* track);
int32_t tkr7300_headLoadConfigEx(uint32_t session, int32_t loadRpm, double loadRadius, double loadSkew, double radius,
                                 double skew, int32_t unloadRpm, double unloadRadius, double unloadSkew);
int32_t tkr7300_headLoadConfigEx_Q(uint32_t session, int32_t* loadRpm, double* loadRadius, double* loadSkew,
                                   double* radius, double* skew, int32_t* unloadRpm, double* unloadRadius,
                                   double* unloadSkew);
int32_t tkr7300_headLoadRampConfig(uint32_t session, double speed, double radius, double skew);
int32_t tkr7300_headLoadRampConfig_Q(uint32_t session, double* speed, double* radius, double* skew);

/* Moves. A track, 0 to the number of tracks, needs the drive on. After a failed reset, or a failed move to or from
   the disk, the head is not at home, and no track is sought, until it has been unloaded or loaded again. A plug-in that
   knows only tracks answers tkr7300_headPosition with tkr7300_ERROR_NSUP_FUNC. */
int32_t tkr7300_track(uint32_t session, int32_t track);
int32_t tkr7300_track_Q(uint32_t session, int32_t* track);
int32_t tkr7300_headPosition(uint32_t session, double radius, double skew);
int32_t tkr7300_headPosition_Q(uint32_t session, double* radius, double* skew);
int32_t tkr7300_headPositionSpeed(uint32_t session, double speed);
int32_t tkr7300_headPositionSpeed_Q(uint32_t session, double* speed);
int32_t tkr7300_headPositionSpeedRange_Q(uint32_t session, double* minimum, double* maximum);

/* Fine offsets from the track's centre, at which measurements read and write. The immediate form moves at once.
   After each fine move the system waits for the settling time, 0 to 1 s. */
int32_t tkr7300_readTrackOffset(uint32_t session, double offset);
int32_t tkr7300_readTrackOffset_Q(uint32_t session, double* offset);
int32_t tkr7300_writeTrackOffset(uint32_t session, double offset);
int32_t tkr7300_writeTrackOffset_Q(uint32_t session, double* offset);
int32_t tkr7300_trackOffsetRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300_trackOffsetImmediate(uint32_t session, double offset);
int32_t tkr7300_trackOffsetUserSettlingTime(uint32_t session, double seconds);
int32_t tkr7300_trackOffsetUserSettlingTime_Q(uint32_t session, double* seconds);

/* The wait after a move of the spinstand, 0 to 120 s. Element 0x00200001 is the head loader, 0x00200002 the stage. */
int32_t tkr7300_settlingTime(uint32_t session, int32_t element, double seconds);
int32_t tkr7300_settlingTime_Q(uint32_t session, int32_t element, double* seconds);

/* The length of track that passes the head in a time; the drive must be on. */
int32_t tkr7300_calculateTimeToLength_Q(uint32_t session, double seconds, double* length);

/* Straight to the spinstand's driver, as far as it has these: a property with as many values as it takes, TTL lines
   (level 0 or 1), and commands of the motion controller. */
int32_t tkr7300_spinStand_property(uint32_t session, int32_t property, const double* values);
int32_t tkr7300_spinStand_property_Q(uint32_t session, int32_t property, double* values);
int32_t tkr7300_spinStand_ttlOutput(uint32_t session, int32_t channel, int32_t level);
int32_t tkr7300_spinStand_ttlOutput_Q(uint32_t session, int32_t channel, int32_t* level);
int32_t tkr7300_spinStand_ttlInput_Q(uint32_t session, int32_t channel, int32_t* level);
int32_t tkr7300_spinStand_sendCommand(uint32_t session, const char* command);
int32_t tkr7300_spinStand_sendQuery(uint32_t session, const char* command, char* reply);

/* The same under other names. */
int32_t tkr7300_spinStandProperty(uint32_t session, int32_t property, const double* values);
int32_t tkr7300_spinStandProperty_Q(uint32_t session, int32_t property, double* values);
int32_t tkr7300_spinStandTtlOutput(uint32_t session, int32_t channel, int32_t level);
int32_t tkr7300_spinStandTtlOutput_Q(uint32_t session, int32_t channel, int32_t* level);
int32_t tkr7300_spinStandTtlInput_Q(uint32_t session, int32_t channel, int32_t* level);

/* The IUnknown of the spinstand's driver component, with a reference that the caller releases. Spinstands that are
   reached through a library answer tkr7300_ERROR_NSUP_FUNC. */
int32_t tkr7300_spinStand_object_Q(uint32_t session, void** object);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
