/* What a spinstand plug-in library of version 1 exports, so that the system drives a spinstand of another maker.
   Every function returns 0, a positive warning or a negative error; errors 0xBFFC0E00 to 0xBFFC0FFF are the plug-in's
   own and vsp_error_message knows their texts. Lengths are in metres, angles in degrees, speeds in revolutions per
   minute. Text buffers hold 256 characters where no size is given.

   A plug-in may leave out the functions under "Optional", but it offers head loading by vsp_headLoad, vsp_headLoad_Q
   and vsp_headPosition, by vsp_headLoadSequence and vsp_headUnloadSequence, or by both; vsp_homePos where there is no
   vsp_headUnloadSequence; and vsp_loadPosition_Q with vsp_loadPosition. */
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

/* Session. vsp_open comes first, vsp_init right after it. */
int32_t vsp_open(const char* resource, uint32_t* session);
int32_t vsp_init(uint32_t session);
int32_t vsp_reset(uint32_t session);
int32_t vsp_close(uint32_t session);

/* Errors, identification and self test. A message has at most 254 characters and may be asked for with session 0;
   the first two texts of the identification have room for 512. */
int32_t vsp_error_query(uint32_t session, int32_t* code, char* text);
int32_t vsp_error_message(uint32_t session, int32_t status, char* text);
int32_t vsp_self_test(uint32_t session, int16_t* result, char* message);
int32_t vsp_revision_query(uint32_t session, char* driverRevision, char* firmwareRevision);
int32_t vsp_idn_Q(uint32_t session, char* text1, char* text2, char* firmwareRevision, char* serialNumber);
int32_t vsp_apiVersion_Q(uint32_t session, int32_t* version);

/* Disk, tracks and head position. No session opens unless the disk's diameter is 0.048, 0.065, 0.095 or 0.13.
   0xBFFC0D83 says that there is no position now. */
int32_t vsp_indexPolarity_Q(uint32_t session, int16_t* positive);
int32_t vsp_diskSize_Q(uint32_t session, double* diskDiameter, double* hubRadius, double* diskRadius);
int32_t vsp_dutType_Q(uint32_t session, int32_t* type);
int32_t vsp_dataArea(uint32_t session, double innerRadius, int32_t tracks, double trackPitch);
int32_t vsp_dataArea_Q(uint32_t session, double* innerRadius, int32_t* tracks, double* trackPitch);
int32_t vsp_track(uint32_t session, int32_t track);
int32_t vsp_track_Q(uint32_t session, int32_t* track);
int32_t vsp_track2RadiusSkew(uint32_t session, int32_t track, double* radius, double* skew);
int32_t vsp_headPosition_Q(uint32_t session, double* radius, double* skew);

/* Spindle */
int32_t vsp_spindleSpeed(uint32_t session, int32_t rpm);
int32_t vsp_spindleSpeed_Q(uint32_t session, int32_t* rpm);
int32_t vsp_spindleSpeedRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum);
int32_t vsp_spindleMotor(uint32_t session, int16_t on);
int32_t vsp_spindleMotor_Q(uint32_t session, int16_t* on);

/* Optional: spindle and disk */
int32_t vsp_spindleShroud_Q(uint32_t session, int16_t* open);
int32_t vsp_spindleAcceleration(uint32_t session, int32_t acceleration);
int32_t vsp_spindleAcceleration_Q(uint32_t session, int32_t* acceleration);
int32_t vsp_spindleAccelerationRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum);
int32_t vsp_diskClamp(uint32_t session, int16_t clamped);
int32_t vsp_diskClamp_Q(uint32_t session, int16_t* clamped);

/* Optional: head position. In spite of its name the resolution is a factor: how far the fine positioner moves for an
   offset of 1 across the track. The system asks for it after each move, and takes 1 without the function. It does not
   use the call-back. */
typedef void (*vsp_ResolutionChangeCallback)(uint32_t session, void* userData);
int32_t vsp_headPosition(uint32_t session, double radius, double skew);
int32_t vsp_homePos(uint32_t session);
int32_t vsp_finePositionResolutionPerBit_Q(uint32_t session, double* resolution);
int32_t vsp_finePositionResolutionPerBitChangeCallback(uint32_t session, vsp_ResolutionChangeCallback callback,
                                                       void* userData);

/* Optional: head loading */
int32_t vsp_headLoad(uint32_t session, int16_t loaded);
int32_t vsp_headLoad_Q(uint32_t session, int16_t* loaded);
int32_t vsp_loadPosition(uint32_t session, double radius, double skew);
int32_t vsp_loadPosition_Q(uint32_t session, double* radius, double* skew);
int32_t vsp_headLoadSequence(uint32_t session);
int32_t vsp_headUnloadSequence(uint32_t session);

/* Optional: geometry of the drive and of the head assembly in its cassette */
int32_t vsp_driveConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap);
int32_t vsp_driveConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap);
int32_t vsp_driveConfigRadiusSkew(uint32_t session, double radius1, double radius2, double skew1, double skew2);
int32_t vsp_driveConfigRadiusSkew_Q(uint32_t session, double* radius1, double* radius2, double* skew1, double* skew2);
int32_t vsp_hgaCassette(uint32_t session, const char* name);
int32_t vsp_hgaCassette_Q(uint32_t session, char* name);
int32_t vsp_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3, double dimension4,
                         double dimension5);
int32_t vsp_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                           double* dimension4, double* dimension5);
int32_t vsp_headFace_Q(uint32_t session, int16_t* up);
int32_t vsp_stackComb(uint32_t session, int16_t value);
int32_t vsp_stackComb_Q(uint32_t session, int16_t* value);
int32_t vsp_dat_indexDelay_Q(uint32_t session, double* seconds);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
