// All functions of the spinstand adapter interface with their export numbers: what an adapter library must have, and
// the export list of the dispatcher and of the adapter alike.
#pragma once

#include "spinstand/statuses.h"

namespace adapters {

inline constexpr platform::Border kAdapterBorder = {.noMemory = spinstand::kOutOfMemory,
                                                    .unexpected = spinstand::kOutOfMemory};

} // namespace adapters

// clang-format off
#define TKR7300SS_FUNCTIONS(F) \
    F(1, init) F(2, close) F(3, diskSize_Q) F(4, dataArea) F(5, dataArea_Q) F(6, odRadius_Q) F(7, skewMode) \
    F(8, skewMode_Q) F(9, drvConfigPivot) F(10, drvConfigPivot_Q) F(11, drvConfigRadiusSkew) \
    F(12, drvConfigRadiusSkew_Q) F(13, rpm) F(14, rpm_Q) F(15, rpmRange_Q) F(16, track) F(17, track_Q) \
    F(18, skewAngle) F(19, skewAngle_Q) F(20, diskClamp) F(21, diskClamp_Q) F(22, motor) F(23, motor_Q) \
    F(24, homePos) F(25, pos) F(26, pos_Q) F(27, driveFace) F(28, driveFace_Q) F(29, microPosCalData_Q) \
    F(30, hgaCassette) F(31, hgaCassette_Q) F(32, hgaDimension) F(33, hgaDimension_Q) F(34, inhibitMargin) \
    F(35, inhibitMargin_Q) F(36, microPosContData_Q) F(37, reset) F(38, self_test) F(39, error_query) \
    F(40, error_message) F(41, set_error_callback) F(42, revision_query) F(43, idn_Q) F(44, headLoad) \
    F(45, headLoad_Q) F(46, spindleShroud_Q) F(47, spinstandStatus_Q) F(48, track2RadiusSkew) \
    F(49, hgaCassetteDimension) F(50, hgaCassetteDimension_Q) F(51, spinstandType_Q) F(52, microPosContCoef_Q) \
    F(53, propParamNum_Q) F(54, property) F(55, property_Q) F(56, instrSession_Q) F(57, spindleAccel) \
    F(58, spindleAccel_Q) F(59, headFaceDir_Q) F(60, spindleAccelRange_Q) F(61, stageVelocity) \
    F(62, stageVelocity_Q) F(63, stageVelocityRange_Q) F(64, diskSizeLimitation) F(65, diskSizeLimitation_Q) \
    F(66, checkShroudForm) F(67, checkShroudForm_Q) F(68, shroudForm) F(69, shroudForm_Q) F(70, ttlOutput) \
    F(71, ttlOutput_Q) F(72, ttlInput_Q) F(73, finePosStrategy_Q) F(74, finePosDir_Q) \
    F(75, moveHeadToRampLoadPosition) F(76, moveHeadToMediaLoadPosition) F(77, ramploadSupport_Q) F(78, wai) \
    F(79, settlingTime) F(80, settlingTime_Q) F(81, headLoaderSelect) F(82, headLoaderSelect_Q) \
    F(83, tiltLoadSupport_Q) F(84, rampIn) F(85, rampIn_Q) F(86, sendCommand) F(87, sendQuery)
// clang-format on

#define TKR7300SS_ORDINAL(number, name) {number, "tkr7300ss_" #name},
