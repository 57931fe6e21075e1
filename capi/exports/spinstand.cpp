#include "tkr7300/spinstand.h"

#include "capi/call.h"

using namespace capi;

int32_t tkr7300_hgaDimension(uint32_t session, double dimension1, double dimension2, double dimension3,
                             double dimension4, double dimension5) {
    return call(session, &Core::hgaDimension, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t tkr7300_hgaDimension_Q(uint32_t session, double* dimension1, double* dimension2, double* dimension3,
                               double* dimension4, double* dimension5) {
    return call(session, &Core::hgaDimension_Q, dimension1, dimension2, dimension3, dimension4, dimension5);
}
int32_t tkr7300_hgaCassette(uint32_t session, const char* name) { return call(session, &Core::hgaCassette, name); }
int32_t tkr7300_hgaCassette_Q(uint32_t session, char* name) { return call(session, &Core::hgaCassette_Q, name); }
int32_t tkr7300_hgaCassetteDimension(uint32_t session, double offsetX, double offsetY, int16_t points,
                                     const double* outlineX, const double* outlineY) {
    return call(session, &Core::hgaCassetteDimension, offsetX, offsetY, points, outlineX, outlineY);
}
int32_t tkr7300_hgaCassetteDimension_Q(uint32_t session, double* offsetX, double* offsetY, int16_t* points,
                                       double* outlineX, double* outlineY) {
    return call(session, &Core::hgaCassetteDimension_Q, offsetX, offsetY, points, outlineX, outlineY);
}

int32_t tkr7300_hgaFace(uint32_t session, int16_t face) { return call(session, &Core::hgaFace, face); }
int32_t tkr7300_hgaFace_Q(uint32_t session, int16_t* face) { return call(session, &Core::hgaFace_Q, face); }
int32_t tkr7300_inhibitMargin(uint32_t session, double margin) { return call(session, &Core::inhibitMargin, margin); }
int32_t tkr7300_inhibitMargin_Q(uint32_t session, double* margin) {
    return call(session, &Core::inhibitMargin_Q, margin);
}
int32_t tkr7300_diskSize(uint32_t session, double diameter) { return call(session, &Core::diskSize, diameter); }
int32_t tkr7300_diskSize_Q(uint32_t session, double* diameter) { return call(session, &Core::diskSize_Q, diameter); }
int32_t tkr7300_dataArea(uint32_t session, double innerRadius, int32_t tracks, double trackPitch) {
    return call(session, &CTkr7300Meas::dataArea, innerRadius, tracks, trackPitch);
}
int32_t tkr7300_dataArea_Q(uint32_t session, double* innerRadius, int32_t* tracks, double* trackPitch) {
    return call(session, &Core::dataArea_Q, innerRadius, tracks, trackPitch);
}
int32_t tkr7300_dataAreaOuterRadius_Q(uint32_t session, double* outerRadius) {
    return call(session, &Core::dataAreaOuterRadius_Q, outerRadius);
}

int32_t tkr7300_driveConfigPivot(uint32_t session, double pivotToCenter, double pivotToGap) {
    return call(session, &Core::driveConfigPivot, pivotToCenter, pivotToGap);
}
int32_t tkr7300_driveConfigPivot_Q(uint32_t session, double* pivotToCenter, double* pivotToGap) {
    return call(session, &Core::driveConfigPivot_Q, pivotToCenter, pivotToGap);
}
// The core takes both radii first.
int32_t tkr7300_driveConfigRadiusSkew(uint32_t session, double radius1, double skew1, double radius2, double skew2) {
    return call(session, &Core::driveConfigRadiusSkew, radius1, radius2, skew1, skew2);
}
int32_t tkr7300_driveConfigRadiusSkew_Q(uint32_t session, double* radius1, double* skew1, double* radius2,
                                        double* skew2) {
    return call(session, &Core::driveConfigRadiusSkew_Q, radius1, radius2, skew1, skew2);
}
int32_t tkr7300_trackToRadiusSkew(uint32_t session, int32_t track, double* radius, double* skew) {
    return call(session, &Core::track2RadiusSkew, track, radius, skew);
}

int32_t tkr7300_diskSizeRestriction(uint32_t session, uint16_t on) {
    return call(session, &Core::diskSizeRestriction, on);
}
int32_t tkr7300_diskSizeRestriction_Q(uint32_t session, uint16_t* on) {
    return call(session, &Core::diskSizeRestriction_Q, on);
}
int32_t tkr7300_checkShroudForm(uint32_t session, uint16_t on) { return call(session, &Core::checkShroudForm, on); }
int32_t tkr7300_checkShroudForm_Q(uint32_t session, uint16_t* on) {
    return call(session, &Core::checkShroudForm_Q, on);
}
int32_t tkr7300_shroudForm(uint32_t session, double radius, double edge) {
    return call(session, &Core::shroudForm, radius, edge);
}
int32_t tkr7300_shroudForm_Q(uint32_t session, double* radius, double* edge) {
    return call(session, &Core::shroudForm_Q, radius, edge);
}
int32_t tkr7300_spindleShroud_Q(uint32_t session, uint16_t* isOpen) {
    return call(session, &Core::spindleShroud_Q, isOpen);
}

int32_t tkr7300_driveState(uint32_t session, uint16_t on) { return call(session, &Core::driveState, on); }
int32_t tkr7300_driveState_Q(uint32_t session, uint16_t* on) { return call(session, &Core::driveState_Q, on); }

int32_t tkr7300_motorState(uint32_t session, uint16_t on) { return call(session, &Core::motorState, on); }
int32_t tkr7300_motorState_Q(uint32_t session, uint16_t* on) { return call(session, &Core::motorState_Q, on); }
int32_t tkr7300_motorStateEx(uint32_t session, int16_t state) { return call(session, &Core::motorStateEx, state); }
int32_t tkr7300_spindleSpeed(uint32_t session, int32_t rpm) { return call(session, &Core::spindleSpeed, rpm); }
int32_t tkr7300_spindleSpeed_Q(uint32_t session, int32_t* rpm) { return call(session, &Core::spindleSpeed_Q, rpm); }
int32_t tkr7300_spindleSpeedRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum) {
    return call(session, &Core::spindleSpeedRange_Q, minimum, maximum);
}
int32_t tkr7300_spindleAcceleration(uint32_t session, int32_t acceleration) {
    return call(session, &Core::spindleAcceleration, acceleration);
}
int32_t tkr7300_spindleAcceleration_Q(uint32_t session, int32_t* acceleration) {
    return call(session, &Core::spindleAcceleration_Q, acceleration);
}
int32_t tkr7300_spindleAccelerationRange_Q(uint32_t session, int32_t* minimum, int32_t* maximum) {
    return call(session, &Core::spindleAccelerationRange_Q, minimum, maximum);
}

int32_t tkr7300_headLoad(uint32_t session, uint16_t loaded) { return call(session, &Core::headLoad, loaded); }
int32_t tkr7300_headLoad_Q(uint32_t session, uint16_t* loaded) { return call(session, &Core::headLoad_Q, loaded); }
int32_t tkr7300_headLoadImmediate(uint32_t session, uint16_t loaded) {
    return call(session, &Core::headLoadImmediate, loaded);
}
int32_t tkr7300_homePos(uint32_t session) { return call(session, &Core::homePosition); }
int32_t tkr7300_rampPosition(uint32_t session, int16_t in) { return call(session, &Core::rampPosition, in); }
int32_t tkr7300_rampPosition_Q(uint32_t session, int16_t* in) { return call(session, &Core::rampPosition_Q, in); }

int32_t tkr7300_headLoadType(uint32_t session, int16_t type) { return call(session, &Core::headLoadType, type); }
int32_t tkr7300_headLoadType_Q(uint32_t session, int16_t* type) { return call(session, &Core::headLoadType_Q, type); }
int32_t tkr7300_headLoadTypeList_Q(uint32_t session, int16_t* count, int16_t* types) {
    return call(session, &Core::headLoadTypeList_Q, count, types);
}
int32_t tkr7300_headLoadTypeName_Q(uint32_t session, int16_t type, char* name) {
    return call(session, [&](Core& core) { core.headLoadTypeName_Q(type, name); });
}

int32_t tkr7300_headLoadConfig(uint32_t session, int16_t mode, double radius, int32_t track) {
    return call(session, &Core::headLoadConfig, mode, radius, track);
}
int32_t tkr7300_headLoadConfig_Q(uint32_t session, int16_t* mode, double* radius, int32_t* track) {
    return call(session, &Core::headLoadConfig_Q, mode, radius, track);
}
int32_t tkr7300_headLoadConfigEx(uint32_t session, int32_t loadRpm, double loadRadius, double loadSkew, double radius,
                                 double skew, int32_t unloadRpm, double unloadRadius, double unloadSkew) {
    return call(session, &Core::headLoadConfigEx, loadRpm, loadRadius, loadSkew, radius, skew, unloadRpm, unloadRadius,
                unloadSkew);
}
int32_t tkr7300_headLoadConfigEx_Q(uint32_t session, int32_t* loadRpm, double* loadRadius, double* loadSkew,
                                   double* radius, double* skew, int32_t* unloadRpm, double* unloadRadius,
                                   double* unloadSkew) {
    return call(session, &Core::headLoadConfigEx_Q, loadRpm, loadRadius, loadSkew, radius, skew, unloadRpm,
                unloadRadius, unloadSkew);
}
int32_t tkr7300_headLoadRampConfig(uint32_t session, double speed, double radius, double skew) {
    return call(session, &Core::headLoadRampConfig, speed, radius, skew);
}
int32_t tkr7300_headLoadRampConfig_Q(uint32_t session, double* speed, double* radius, double* skew) {
    return call(session, &Core::headLoadRampConfig_Q, speed, radius, skew);
}

int32_t tkr7300_track(uint32_t session, int32_t track) { return call(session, &Core::track, track); }
int32_t tkr7300_track_Q(uint32_t session, int32_t* track) { return call(session, &Core::track_Q, track); }
int32_t tkr7300_headPosition(uint32_t session, double radius, double skew) {
    return call(session, &Core::headPosition, radius, skew);
}
int32_t tkr7300_headPosition_Q(uint32_t session, double* radius, double* skew) {
    return call(session, &Core::headPosition_Q, radius, skew);
}
int32_t tkr7300_headPositionSpeed(uint32_t session, double speed) {
    return call(session, &Core::headPositionVelocity, speed);
}
int32_t tkr7300_headPositionSpeed_Q(uint32_t session, double* speed) {
    return call(session, &Core::headPositionVelocity_Q, speed);
}
int32_t tkr7300_headPositionSpeedRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::headPositionVelocityRange_Q, minimum, maximum);
}

int32_t tkr7300_readTrackOffset(uint32_t session, double offset) {
    return call(session, &Core::readTrackOffset, offset);
}
int32_t tkr7300_readTrackOffset_Q(uint32_t session, double* offset) {
    return call(session, &Core::readTrackOffsetQ, offset);
}
int32_t tkr7300_writeTrackOffset(uint32_t session, double offset) {
    return call(session, &Core::writeTrackOffset, offset);
}
int32_t tkr7300_writeTrackOffset_Q(uint32_t session, double* offset) {
    return call(session, &Core::writeTrackOffsetQ, offset);
}
int32_t tkr7300_trackOffsetRange_Q(uint32_t session, double* minimum, double* maximum) {
    return call(session, &Core::trackOffsetRangeQ, minimum, maximum);
}
int32_t tkr7300_trackOffsetImmediate(uint32_t session, double offset) {
    return call(session, &Core::trackOffsetImmediate, offset);
}
int32_t tkr7300_trackOffsetUserSettlingTime(uint32_t session, double seconds) {
    return call(session, &Core::trackOffsetUserSettlingTime, seconds);
}
int32_t tkr7300_trackOffsetUserSettlingTime_Q(uint32_t session, double* seconds) {
    return call(session, &Core::trackOffsetUserSettlingTime_Q, seconds);
}

int32_t tkr7300_settlingTime(uint32_t session, int32_t element, double seconds) {
    return call(session, &Core::settlingTime, element, seconds);
}
int32_t tkr7300_settlingTime_Q(uint32_t session, int32_t element, double* seconds) {
    return call(session, &Core::settlingTimeQ, element, seconds);
}

int32_t tkr7300_calculateTimeToLength_Q(uint32_t session, double seconds, double* length) {
    return call(session, &Core::calculateTimeToLengthQ, seconds, length);
}

int32_t tkr7300_spinStand_property(uint32_t session, int32_t property, const double* values) {
    return call(session, &Core::spinStandProperty, property, values);
}
int32_t tkr7300_spinStand_property_Q(uint32_t session, int32_t property, double* values) {
    return call(session, &Core::spinStandProperty_Q, property, values);
}
int32_t tkr7300_spinStand_ttlOutput(uint32_t session, int32_t channel, int32_t level) {
    return call(session, &Core::spinStandTtlOutput, channel, level);
}
int32_t tkr7300_spinStand_ttlOutput_Q(uint32_t session, int32_t channel, int32_t* level) {
    return call(session, &Core::spinStandTtlOutput_Q, channel, level);
}
int32_t tkr7300_spinStand_ttlInput_Q(uint32_t session, int32_t channel, int32_t* level) {
    return call(session, &Core::spinStandTtlInput_Q, channel, level);
}
int32_t tkr7300_spinStand_sendCommand(uint32_t session, const char* command) {
    return call(session, &Core::spinStandSendCommand, command);
}
int32_t tkr7300_spinStand_sendQuery(uint32_t session, const char* command, char* reply) {
    return call(session, &Core::spinStandSendQuery, command, reply);
}

int32_t tkr7300_spinStandProperty(uint32_t session, int32_t property, const double* values) {
    return call(session, &Core::spinStandProperty, property, values);
}
int32_t tkr7300_spinStandProperty_Q(uint32_t session, int32_t property, double* values) {
    return call(session, &Core::spinStandProperty_Q, property, values);
}
int32_t tkr7300_spinStandTtlOutput(uint32_t session, int32_t channel, int32_t level) {
    return call(session, &Core::spinStandTtlOutput, channel, level);
}
int32_t tkr7300_spinStandTtlOutput_Q(uint32_t session, int32_t channel, int32_t* level) {
    return call(session, &Core::spinStandTtlOutput_Q, channel, level);
}
int32_t tkr7300_spinStandTtlInput_Q(uint32_t session, int32_t channel, int32_t* level) {
    return call(session, &Core::spinStandTtlInput_Q, channel, level);
}

int32_t tkr7300_spinStand_object_Q(uint32_t session, void** object) {
    return ask(session, object, [](Core& core) { return answer(core, &Core::spinStandObject_Q); });
}
