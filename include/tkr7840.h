/*
 * Function interface of the spinstand driver: one session drives one K7840 spinstand over the serial
 * line of its motion controller.
 *
 * Every function returns a status, 0 for success. Unless a comment says otherwise lengths are metres,
 * angles are degrees, speeds are rpm, stage counts are encoder counts of 0.1 um, switches are 0 or 1,
 * and texts that come back need room for 256 characters. Calls on one session run one after the other.
 * A setting that the controller refuses is 0xBFFC0D72.
 */
#ifndef TKR7840_H
#define TKR7840_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#ifdef __GNUC__
#pragma GCC visibility push(default)
#endif

/* Session, identification and errors. A reset homes the stage; reset_nohoming only puts the settings back. */
typedef void (*tkr7840_ErrorCallback)(uint32_t session, int32_t status, void* userData);

int32_t tkr7840_init(const char* resource, int16_t idQuery, int16_t reset, uint32_t* session);
int32_t tkr7840_close(uint32_t session);
int32_t tkr7840_reset(uint32_t session);
int32_t tkr7840_reset_nohoming(uint32_t session);
int32_t tkr7840_self_test(uint32_t session, int16_t* result, char* message);
int32_t tkr7840_error_query(uint32_t session, int32_t* status, char* message);
int32_t tkr7840_error_message(uint32_t session, int32_t status, char* message);
int32_t tkr7840_set_error_callback(uint32_t session, tkr7840_ErrorCallback callback, void* userData);
int32_t tkr7840_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t tkr7840_idn_Q(uint32_t session, char* libraryRevision, char* driverRevision, char* firmwareRevision,
                      char* extraText);
int32_t tkr7840_wai(uint32_t session); /* until the settling times have passed */
int32_t tkr7840_spinstandType_Q(uint32_t session, int16_t* type);
int32_t tkr7840_propParamNum_Q(uint32_t session, int32_t property, int32_t* count);
int32_t tkr7840_property(uint32_t session, int32_t property, const double* values);
int32_t tkr7840_property_Q(uint32_t session, int32_t property, double* values);
int32_t tkr7840_sendCommand(uint32_t session, const char* command);
int32_t tkr7840_queryCommand(uint32_t session, const char* command, char* reply);

/* Spindle, disk clamp and the state of the spinstand. */
int32_t tkr7840_spindleMotor(uint32_t session, int16_t on);
int32_t tkr7840_spindleMotor_Q(uint32_t session, int16_t* on);
int32_t tkr7840_spindleDirection(uint32_t session, int16_t direction);
int32_t tkr7840_spindleDirection_Q(uint32_t session, int16_t* direction);
int32_t tkr7840_RPM(uint32_t session, double rpm);
int32_t tkr7840_TargetRPM_Q(uint32_t session, double* rpm);
int32_t tkr7840_RPM_Q(uint32_t session, double* rpm);
int32_t tkr7840_RPMRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7840_spindleAccel(uint32_t session, double acceleration);
int32_t tkr7840_spindleAccel_Q(uint32_t session, double* acceleration);
int32_t tkr7840_spindleAccelRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7840_diskClamp(uint32_t session, int16_t clamp);
int32_t tkr7840_diskClamp_Q(uint32_t session, int16_t* clamped);
int32_t tkr7840_unclampOnStop(uint32_t session, int16_t on);
int32_t tkr7840_unclampOnStop_Q(uint32_t session, int16_t* on);
int32_t tkr7840_interlock_Q(uint32_t session, int16_t* tripped);
int32_t tkr7840_spindleShroud_Q(uint32_t session, int16_t* closed);
int32_t tkr7840_spinstandStatus_Q(uint32_t session, int32_t* statusBits);
int32_t tkr7840_timeOutSpindle(uint32_t session, double milliseconds);
int32_t tkr7840_timeOutSpindle_Q(uint32_t session, double* milliseconds);
int32_t tkr7840_settlingTime(uint32_t session, int32_t kind, double seconds); /* kind 1 head load, 2 stage move */
int32_t tkr7840_settlingTime_Q(uint32_t session, int32_t kind, double* seconds);

/* Head loader, ramp and TTL lines. Load positions are stage counts. */
int32_t tkr7840_headLoad(uint32_t session, int16_t load);
int32_t tkr7840_headLoad_Q(uint32_t session, int16_t* loaded);
int32_t tkr7840_headLoaderSelect(uint32_t session, int32_t loader); /* 0 head load mechanism, 1 tilt loader */
int32_t tkr7840_headLoaderSelect_Q(uint32_t session, int32_t* loader);
int32_t tkr7840_tiltLoadSupport_Q(uint32_t session, int16_t* supported);
int32_t tkr7840_headFaceDir_Q(uint32_t session, int16_t* direction);
int32_t tkr7840_rampIn(uint32_t session, int16_t in);
int32_t tkr7840_rampIn_Q(uint32_t session, int16_t* in);
int32_t tkr7840_ramploadSupport_Q(uint32_t session, int16_t* supported);
int32_t tkr7840_moveHeadToRampLoadPosition(uint32_t session);
int32_t tkr7840_moveHeadToMediaLoadPosition(uint32_t session);
int32_t tkr7840_rampLoadPosition(uint32_t session, int32_t x, int32_t y);
int32_t tkr7840_rampLoadPosition_Q(uint32_t session, int32_t* x, int32_t* y);
int32_t tkr7840_mediaLoadPosition(uint32_t session, int32_t x, int32_t y);
int32_t tkr7840_mediaLoadPosition_Q(uint32_t session, int32_t* x, int32_t* y);
int32_t tkr7840_storeRamploadData(uint32_t session);
int32_t tkr7840_ttlOutput(uint32_t session, int32_t line, int32_t level);
int32_t tkr7840_ttlOutput_Q(uint32_t session, int32_t line, int32_t* level);
int32_t tkr7840_ttlInput_Q(uint32_t session, int32_t line, int32_t* level);

/* Stage in counts. Modes name the axes: 0 both, 1 X, 2 Y, 3 X before Y, 4 Y before X. */
int32_t tkr7840_XCounter(uint32_t session, double x);
int32_t tkr7840_XCounter_Q(uint32_t session, double* x);
int32_t tkr7840_YCounter(uint32_t session, double y);
int32_t tkr7840_YCounter_Q(uint32_t session, double* y);
int32_t tkr7840_XYCounter(uint32_t session, double x, double y);
int32_t tkr7840_jogX(uint32_t session, double step);
int32_t tkr7840_jogY(uint32_t session, double step);
int32_t tkr7840_homePosDef(uint32_t session, double x, double y);
int32_t tkr7840_homePosDef_Q(uint32_t session, double* x, double* y);
int32_t tkr7840_XBand(uint32_t session, double band);
int32_t tkr7840_XBand_Q(uint32_t session, double* band);
int32_t tkr7840_YBand(uint32_t session, double band);
int32_t tkr7840_YBand_Q(uint32_t session, double* band);
int32_t tkr7840_XSpeed(uint32_t session, double speed);
int32_t tkr7840_XSpeed_Q(uint32_t session, double* speed);
int32_t tkr7840_YSpeed(uint32_t session, double speed);
int32_t tkr7840_YSpeed_Q(uint32_t session, double* speed);
int32_t tkr7840_stageVelocity(uint32_t session, double metresPerSecond);
int32_t tkr7840_stageVelocity_Q(uint32_t session, double* metresPerSecond);
int32_t tkr7840_stageVelocityRange_Q(uint32_t session, double* minimum, double* maximum);
int32_t tkr7840_stageAccelTime(uint32_t session, double seconds);
int32_t tkr7840_stageAccelTime_Q(uint32_t session, double* seconds);
int32_t tkr7840_stageLimitation(uint32_t session, int16_t on);
int32_t tkr7840_stageLimitation_Q(uint32_t session, int16_t* on);
int32_t tkr7840_stageLimitPos(uint32_t session, double xMinimum, double xMaximum, double yMinimum, double yMaximum);
int32_t tkr7840_stageLimitPos_Q(uint32_t session, double* xMinimum, double* xMaximum, double* yMinimum,
                                double* yMaximum);
int32_t tkr7840_stageLock(uint32_t session, int16_t lock, int32_t mode);
int32_t tkr7840_stageLock_Q(uint32_t session, int16_t* locked, int32_t mode); /* 2: neither all nor none */
int32_t tkr7840_timeOutXYStage(uint32_t session, double milliseconds);
int32_t tkr7840_timeOutXYStage_Q(uint32_t session, double* milliseconds);

/* Calibration tables of the stage (2 to 6 points) and what the controller keeps over a power-off. A store that
   fails saves nothing and can be repeated; storeRamploadData likewise. After a failure to set a table, set it again:
   until then storeCalData answers 0xBFFC0D51. */
int32_t tkr7840_calDataXStage(uint32_t session, int32_t count, const double* positions, const double* deviations);
int32_t tkr7840_calDataXStage_Q(uint32_t session, int32_t* count, double* positions, double* deviations);
int32_t tkr7840_calDataYStage(uint32_t session, int32_t count, const double* positions, const double* deviations);
int32_t tkr7840_calDataYStage_Q(uint32_t session, int32_t* count, double* positions, double* deviations);
int32_t tkr7840_storeCalData(uint32_t session);
int32_t tkr7840_loadCalData(uint32_t session);

/* Piezo fine positioning. The table has 2 to 11 points; a strategy has up to 10 values, its query writes all 10. */
int32_t tkr7840_calDataPiez(uint32_t session, int32_t count, const double* voltages, const double* positions);
int32_t tkr7840_calDataPiez_Q(uint32_t session, int32_t* count, double* voltages, double* positions);
int32_t tkr7840_dataPiezCont(uint32_t session, double first, double second, double third);
int32_t tkr7840_dataPiezCont_Q(uint32_t session, double* first, double* second, double* third);
int32_t tkr7840_piezoStrategy(uint32_t session, int32_t strategy, int32_t count, const double* values);
int32_t tkr7840_piezoStrategy_Q(uint32_t session, int32_t* strategy, int32_t* count, double* values);
int32_t tkr7840_finePosDir_Q(uint32_t session, int32_t selector, int32_t* direction);

/*
 * Head position and seeks. Radius, skew and the positions read back are those of the head gap; the spindle centre is
 * the origin. XPosition, YPosition and XYPosition set the stage, which stands off by the head's offset in its cassette.
 */
int32_t tkr7840_XPosition(uint32_t session, double x);
int32_t tkr7840_XPosition_Q(uint32_t session, double* x);
int32_t tkr7840_YPosition(uint32_t session, double y);
int32_t tkr7840_YPosition_Q(uint32_t session, double* y);
int32_t tkr7840_XYPosition(uint32_t session, double x, double y);
int32_t tkr7840_homePosition(uint32_t session);
int32_t tkr7840_seekRadius(uint32_t session, double radius);
int32_t tkr7840_seekRadius_Q(uint32_t session, double* radius);
int32_t tkr7840_seekSkewAngle(uint32_t session, double skew);
int32_t tkr7840_seekSkewAngle_Q(uint32_t session, double* skew);
int32_t tkr7840_seekPosition(uint32_t session, double radius, double skew, int16_t lock);
int32_t tkr7840_seekPosition_Q(uint32_t session, double* radius, double* skew);
int32_t tkr7840_seekTrack(uint32_t session, int32_t track);
int32_t tkr7840_seekTrack_Q(uint32_t session, int32_t* track); /* -1: on no track */
int32_t tkr7840_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew);
int32_t tkr7840_driveFace(uint32_t session, int16_t face);
int32_t tkr7840_driveFace_Q(uint32_t session, int16_t* face);
int32_t tkr7840_skewMode(uint32_t session, int32_t mode);    /* accepted, without effect */
int32_t tkr7840_skewMode_Q(uint32_t session, int32_t* mode); /* writes nothing */
int32_t tkr7840_getMicroPos(uint32_t session, double* first, double* second, double* third); /* writes nothing */

/* Calibration of the spindle centre from three stage points (counts) on one circle round it. */
int32_t tkr7840_cal(uint32_t session, double x1, double y1, double x2, double y2, double x3, double y3);
int32_t tkr7840_calData(uint32_t session, double x, double y);
int32_t tkr7840_calData_Q(uint32_t session, double* x, double* y);

/* Geometry of the drive that the spinstand imitates, and its data area. Track 0 is the outermost. */
int32_t tkr7840_driveParamPivot(uint32_t session, double pivotToCenter, double pivotToGap);
int32_t tkr7840_driveParamPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap);
int32_t tkr7840_driveParamAngle(uint32_t session, double radius1, double radius2, double skew1, double skew2);
int32_t tkr7840_driveParamAngle_Q(uint32_t session, double* radius1, double* radius2, double* skew1, double* skew2);
int32_t tkr7840_getPivotToCenter(uint32_t session, double radius1, double skew1, double radius2, double skew2,
                                 double gapOffset, double* distance);
int32_t tkr7840_getPivotToGap(uint32_t session, double radius1, double skew1, double radius2, double skew2,
                              double gapOffset, double* distance);
int32_t tkr7840_seekingParam(uint32_t session, double innerRadius, double spareRadius, int32_t trackCount,
                             double trackPitch, int32_t spareCount);
int32_t tkr7840_seekingParam_Q(uint32_t session, double* innerRadius, double* outerRadius, double* innerSkew,
                               double* outerSkew, double* spareRadius, int32_t* trackCount, double* trackPitch,
                               int32_t* spareCount);
int32_t tkr7840_diskSize_Q(uint32_t session, double* diskDiameter, double* innerLimit, double* outerLimit,
                           double* smallestSkew, double* largestSkew);
int32_t tkr7840_diskSizeLimitation(uint32_t session, int16_t on);
int32_t tkr7840_diskSizeLimitation_Q(uint32_t session, int16_t* on);
int32_t tkr7840_confStat_Q(uint32_t session, int16_t* complete);

/* The cassette that holds the head. Selecting one loads the plug-in that plans every head move; a reset
 * unloads it. A user-defined outline has 2 to 256 points, its query needs room for 256. */
int32_t tkr7840_hgaCassette(uint32_t session, const char* name);
int32_t tkr7840_hgaCassette_Q(uint32_t session, char* name);
int32_t tkr7840_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                             double dimension4, double dimension5);
int32_t tkr7840_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                               double* dimension4, double* dimension5);
int32_t tkr7840_inhibitMargin(uint32_t session, double margin);
int32_t tkr7840_inhibitMargin_Q(uint32_t session, double* margin);
int32_t tkr7840_shroudForm(uint32_t session, double first, double second);
int32_t tkr7840_shroudForm_Q(uint32_t session, double* first, double* second);
int32_t tkr7840_checkShroudForm(uint32_t session, int16_t on);
int32_t tkr7840_checkShroudForm_Q(uint32_t session, int16_t* on);
int32_t tkr7840_hgaCassetteForm(uint32_t session, int16_t count, const double* x, const double* y);
int32_t tkr7840_hgaCassetteForm_Q(uint32_t session, int16_t* count, double* x, double* y);
int32_t tkr7840_hgaCassetteOffset(uint32_t session, double x, double y);
int32_t tkr7840_hgaCassetteOffset_Q(uint32_t session, double* x, double* y);

/* Call-backs for cassette plug-ins only, made from inside a plug-in function. Head positions as above. */
int32_t tkr7840_hcm_diskParam_Q(uint32_t session, double* diskDiameter, double* hubDiameter);
int32_t tkr7840_hcm_margin_Q(uint32_t session, double* margin);
int32_t tkr7840_hcm_HGAInfo_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                              double* dimension4, double* dimension5);
int32_t tkr7840_hcm_shroudForm_Q(uint32_t session, double* first, double* second);
int32_t tkr7840_hcm_checkShroudForm_Q(uint32_t session, int16_t* on);
int32_t tkr7840_hcm_hgaCassetteOffset_Q(uint32_t session, double* x, double* y);
int32_t tkr7840_hcm_hgaCassetteForm_Q(uint32_t session, int16_t* count, double* x, double* y);
int32_t tkr7840_hcm_moveHead(uint32_t session, double x, double y, int32_t mode);

#ifdef __GNUC__
#pragma GCC visibility pop
#endif
#ifdef __cplusplus
}
#endif

#endif
