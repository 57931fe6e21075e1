/*
 * Spinstand adapter interface: the flat functions by which the test system reaches whatever spinstand is
 * connected. The dispatcher and every adapter library export all of them.
 *
 * Every function returns a status, 0 for success. Only the session opened last is valid. Lengths are metres,
 * angles degrees, speeds rpm, switches 0 or 1; texts that come back need room for 256 characters.
 */
#ifndef TKR7300SS_H
#define TKR7300SS_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#ifdef __GNUC__
#pragma GCC visibility push(default)
#endif

typedef void (*tkr7300ss_ErrorCallback)(uint32_t session, int32_t status, void* userData);

int32_t tkr7300ss_init(const char* resource, uint16_t idQuery, uint16_t reset, uint32_t* session);
int32_t tkr7300ss_close(uint32_t session);

/* Disk, data area and the geometry of the drive that the spinstand imitates. Track 0 is the outermost. */
int32_t tkr7300ss_diskSize_Q(uint32_t session, double* diskDiameter, double* hubRadius, double* diskRadius);
int32_t tkr7300ss_dataArea(uint32_t session, double startRadius, int32_t trackCount, double trackPitch);
int32_t tkr7300ss_dataArea_Q(uint32_t session, double* startRadius, int32_t* trackCount, double* trackPitch);
int32_t tkr7300ss_odRadius_Q(uint32_t session, double* radius);
int32_t tkr7300ss_skewMode(uint32_t session, int16_t mode); /* accepted, without effect */
int32_t tkr7300ss_skewMode_Q(uint32_t session, int16_t* mode);
int32_t tkr7300ss_drvConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap);
int32_t tkr7300ss_drvConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap);
int32_t tkr7300ss_drvConfigRadiusSkew(uint32_t session, double radius1, double radius2, double skew1, double skew2);
int32_t tkr7300ss_drvConfigRadiusSkew_Q(uint32_t session, double* radius1, double* radius2, double* skew1,
                                        double* skew2);

/* Spindle and head moves. */
int32_t tkr7300ss_rpm(uint32_t session, int16_t direction, double rpm);
int32_t tkr7300ss_rpm_Q(uint32_t session, int16_t* direction, double* rpm);
int32_t tkr7300ss_rpmRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300ss_track(uint32_t session, int32_t track);
int32_t tkr7300ss_track_Q(uint32_t session, int32_t* track);
int32_t tkr7300ss_skewAngle(uint32_t session, double skew);
int32_t tkr7300ss_skewAngle_Q(uint32_t session, double* skew);
int32_t tkr7300ss_diskClamp(uint32_t session, int16_t clamp);
int32_t tkr7300ss_diskClamp_Q(uint32_t session, int16_t* clamped);
int32_t tkr7300ss_motor(uint32_t session, int16_t on);
int32_t tkr7300ss_motor_Q(uint32_t session, int16_t* on);
int32_t tkr7300ss_homePos(uint32_t session);
int32_t tkr7300ss_pos(uint32_t session, double radius, double skew, int16_t lock);
int32_t tkr7300ss_pos_Q(uint32_t session, double* radius, double* skew);
int32_t tkr7300ss_driveFace(uint32_t session, int16_t face);
int32_t tkr7300ss_driveFace_Q(uint32_t session, int16_t* face);

/* Fine positioner and head cassette. The calibration table has up to 11 points, an outline up to 256. */
int32_t tkr7300ss_microPosCalData_Q(uint32_t session, int16_t* count, double* voltages, double* positions);
int32_t tkr7300ss_hgaCassette(uint32_t session, const char* name);
int32_t tkr7300ss_hgaCassette_Q(uint32_t session, char* name);
int32_t tkr7300ss_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                               double dimension4, double dimension5);
int32_t tkr7300ss_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                                 double* dimension4, double* dimension5);
int32_t tkr7300ss_inhibitMargin(uint32_t session, double margin);
int32_t tkr7300ss_inhibitMargin_Q(uint32_t session, double* margin);
int32_t tkr7300ss_microPosContData_Q(uint32_t session, double* first, double* second, double* third);

/* Reset, errors and identification. */
int32_t tkr7300ss_reset(uint32_t session);
int32_t tkr7300ss_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7300ss_error_query(uint32_t session, int32_t* status, char* message);
int32_t tkr7300ss_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7300ss_set_error_callback(uint32_t session, tkr7300ss_ErrorCallback callback, void* userData);
int32_t tkr7300ss_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t tkr7300ss_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                        char* extraText);

/* Head load, sensors and conversions. */
int32_t tkr7300ss_headLoad(uint32_t session, int16_t load);
int32_t tkr7300ss_headLoad_Q(uint32_t session, int16_t* loaded);
int32_t tkr7300ss_spindleShroud_Q(uint32_t session, int16_t* open);
int32_t tkr7300ss_spinstandStatus_Q(uint32_t session, int32_t* statusBits);
int32_t tkr7300ss_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew);
int32_t tkr7300ss_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t count, const double* x,
                                       const double* y);
int32_t tkr7300ss_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* count, double* x,
                                         double* y);
int32_t tkr7300ss_spinstandType_Q(uint32_t session, int16_t* type);
int32_t tkr7300ss_microPosContCoef_Q(uint32_t session, double* coefficient);
int32_t tkr7300ss_propParamNum_Q(uint32_t session, int32_t property, int32_t* count);
int32_t tkr7300ss_property(uint32_t session, int32_t property, const double* values);
int32_t tkr7300ss_property_Q(uint32_t session, int32_t property, double* values);
int32_t tkr7300ss_instrSession_Q(uint32_t session, uint32_t* driverSession);

/* Ranges, limits and options. */
int32_t tkr7300ss_spindleAccel(uint32_t session, double acceleration);
int32_t tkr7300ss_spindleAccel_Q(uint32_t session, double* acceleration);
int32_t tkr7300ss_headFaceDir_Q(uint32_t session, int16_t* direction);
int32_t tkr7300ss_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300ss_stageVelocity(uint32_t session, double metresPerSecond);
int32_t tkr7300ss_stageVelocity_Q(uint32_t session, double* metresPerSecond);
int32_t tkr7300ss_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7300ss_diskSizeLimitation(uint32_t session, int16_t on);
int32_t tkr7300ss_diskSizeLimitation_Q(uint32_t session, int16_t* on);
int32_t tkr7300ss_checkShroudForm(uint32_t session, int16_t on);
int32_t tkr7300ss_checkShroudForm_Q(uint32_t session, int16_t* on);
int32_t tkr7300ss_shroudForm(uint32_t session, double first, double second);
int32_t tkr7300ss_shroudForm_Q(uint32_t session, double* first, double* second);
int32_t tkr7300ss_ttlOutput(uint32_t session, int32_t line, int32_t level);
int32_t tkr7300ss_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level);
int32_t tkr7300ss_ttlInput_Q(uint32_t session, int32_t line, int32_t* level);
int32_t tkr7300ss_finePosStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* tenValues);
int32_t tkr7300ss_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction);

/* Ramp and tilt loaders, settling, raw controller commands. */
int32_t tkr7300ss_moveHeadToRampLoadPosition(uint32_t session);
int32_t tkr7300ss_moveHeadToMediaLoadPosition(uint32_t session);
int32_t tkr7300ss_ramploadSupport_Q(uint32_t session, int16_t* supported);
int32_t tkr7300ss_wai(uint32_t session); /* until the settling times have passed */
int32_t tkr7300ss_settlingTime(uint32_t session, int32_t kind, double seconds); /* kind 1 head load, 2 stage move */
int32_t tkr7300ss_settlingTime_Q(uint32_t session, int32_t kind, double* seconds);
int32_t tkr7300ss_headLoaderSelect(uint32_t session, int32_t loader); /* 0 head load mechanism, 1 tilt loader */
int32_t tkr7300ss_headLoaderSelect_Q(uint32_t session, int32_t* loader);
int32_t tkr7300ss_tiltLoadSupport_Q(uint32_t session, int16_t* supported);
int32_t tkr7300ss_rampIn(uint32_t session, int16_t in);
int32_t tkr7300ss_rampIn_Q(uint32_t session, int16_t* in);
int32_t tkr7300ss_sendCommand(uint32_t session, const char* command);
int32_t tkr7300ss_sendQuery(uint32_t session, const char* command, char* reply);

#ifdef __GNUC__
#pragma GCC visibility pop
#endif
#ifdef __cplusplus
}
#endif

#endif
