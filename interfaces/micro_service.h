// The service interface of the micro spinstand K7849 ("Vmxt7849.CoDriver"), for set-up, calibration and factory work.
// A client goes: ISpinstand::Open, SvcInit, its work, ISpinstand::Close. The methods work in every drive state and
// never change it; before the first Open those that need the device fail with E_FAIL.
#pragma once

#include "interfaces/types.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace interfaces {

inline constexpr char kMicroSpinstandClass[] = "Vmxt7849.CoDriver";

enum StopperPositionType : std::int32_t { STOPPERPOS_ID = 0, STOPPERPOS_OD = 1 };
enum StageConfigType : std::int32_t {
    STAGECONF_STAGE_TO_SPINDLE = 0,
    STAGECONF_STAGE_TO_REF = 1,
    STAGECONF_OFFSET = 2
};
enum SpindleStateType : std::int32_t {
    SPINDLESTATE_OFF = 0,
    SPINDLESTATE_STANDBY = 1,
    SPINDLESTATE_RUN = 2,
    SPINDLESTATE_UNLOCK = 3,
    SPINDLESTATE_UNKNOWN = -1
};
enum StagePositionType : std::int32_t {
    STAGEPOS_HOME = 0,
    STAGEPOS_OUTER = 1,
    STAGEPOS_INNER = 2,
    STAGEPOS_LOAD = 3,
    STAGEPOS_UNKNOWN = -1
};
enum StageMotorStateType : std::int32_t {
    STAGEMOTOR_OFF = 0,
    STAGEMOTOR_STANDBY = 1,
    STAGEMOTOR_CW = 2,
    STAGEMOTOR_CCW = 3,
    STAGEMOTOR_UNKNOWN = -1
};

/// The value of a property (micro_properties.h). A setter converts it to the property's type: halves round to the even
/// number, true is -1, an empty value 0; a text that is no number, or a number that doesn't fit, is E_FAIL.
using Variant = std::variant<std::monostate, std::int16_t, std::int32_t, double, bool, std::string>;

using Ids = std::vector<std::int16_t>;
using Names = std::vector<std::string>;
using Reals = std::vector<double>;

// clang-format off

/// The session number under which the functions of vmxt7849.h reach the same device while it is open.
#define K7300_CO_DRIVER_METHODS(METHOD) \
    METHOD(get_ViHandle, (std::int32_t*, session))
K7300_INTERFACE(ICoDriver, "{B72C2031-640C-492C-92DA-0A6D8BE48833}", K7300_CO_DRIVER_METHODS);

/// Getters of settings answer from a copy that SvcInit and the Recall methods fill. Setters take effect at once (but
/// for the three texts and the flag), and only a Save makes them last: Initialize, Reset and SvcReset bring back what
/// is stored. Disk radii and stage distances are millimetres, angles degrees; Stopper2RadiusSkew gives metres. An
/// unknown id or kind is no failure: it changes nothing. A number that the device has no room for is E_INVALIDARG: a
/// DAC value above 255, a time above 65535, either below 0. Nothing here guards the head.
///
/// What each Save and Recall covers:
///     SystemInfo        hardware revision, serial number
///     SpinstandConfig   settings-unknown flag, spinstand type, head face, disk size
///     CustomerConfig    stopper positions, stage configuration
///     SpindleProperty   the spindle properties, speed range
///     PiezoData         piezo serial number, DAC values and loop, calibration, control data
#define K7300_MICRO_SERVICE_METHODS(METHOD) \
    METHOD(GetViSession, (std::int32_t*, session)) \
    METHOD(SvcInit) \
    METHOD(SvcReset) \
    METHOD(SvcStatusQuery, (std::int32_t*, code), (std::string*, message)) \
    METHOD(SvcSelftest, (std::string*, message), (bool*, passed)) \
    METHOD(SetHardwareRevision, (const std::string&, revision)) \
    METHOD(GetHardwareRevision, (std::string*, revision)) \
    METHOD(GetDriverRevision, (std::string*, revision)) \
    METHOD(GetFirmwareRevision, (std::string*, revision)) \
    METHOD(SetSerialNumber, (const std::string&, serial)) \
    METHOD(GetSerialNumber, (std::string*, serial)) \
    METHOD(SetSettingUnknownFlag, (bool, unknown)) \
    METHOD(GetSettingUnknownFlag, (bool*, unknown)) \
    METHOD(GetSpinstandTypeList, (Ids*, ids), (Names*, names)) \
    METHOD(SetSpinstandType, (std::int16_t, type)) \
    METHOD(GetSpinstandType, (std::int16_t*, type)) \
    METHOD(SetHeadFace, (SsHeadFaceType, face)) \
    METHOD(GetHeadFace, (SsHeadFaceType*, face)) \
    METHOD(SetDiskSizeConfig, (double, minRadius), (double, maxRadius)) \
    METHOD(GetDiskSizeConfig, (double*, minRadius), (double*, maxRadius)) \
    METHOD(SetStopperPosition, (StopperPositionType, stopper), (double, angle)) \
    METHOD(GetStopperPosition, (StopperPositionType, stopper), (double*, angle)) \
    METHOD(Stopper2RadiusSkew, (StopperPositionType, stopper), (double*, radius), (double*, skew)) \
    METHOD(SetStageConfiguration, (StageConfigType, kind), (double, value)) \
    METHOD(GetStageConfiguration, (StageConfigType, kind), (double*, value)) \
    METHOD(SetSpindleSpeedRangeConfig, (std::int32_t, minRpm), (std::int32_t, maxRpm)) \
    METHOD(GetSpindleSpeedRangeConfig, (std::int32_t*, minRpm), (std::int32_t*, maxRpm)) \
    METHOD(put_SpindleState, (SpindleStateType, state)) \
    METHOD(get_SpindleState, (SpindleStateType*, state)) \
    METHOD(SetSpindleSpeed, (std::int32_t, rpm)) \
    METHOD(GetSpindleSpeed, (std::int32_t*, rpm)) \
    METHOD(put_Position, (StagePositionType, position)) \
    METHOD(get_Position, (StagePositionType*, position)) \
    METHOD(SensePosition, (bool*, home), (bool*, outer), (bool*, inner)) \
    METHOD(put_HeadLoader, (bool, up)) \
    METHOD(get_HeadLoader, (bool*, up)) \
    METHOD(put_Lockdown, (bool, locked)) \
    METHOD(get_Lockdown, (bool*, locked)) \
    METHOD(get_SenseLockdown, (bool*, locked)) \
    METHOD(put_Stopper, (bool, up)) \
    METHOD(get_Stopper, (bool*, up)) \
    METHOD(SenseStopper, (bool*, up), (bool*, down)) \
    METHOD(put_StageMotor, (StageMotorStateType, state)) \
    METHOD(get_StageMotor, (StageMotorStateType*, state)) \
    METHOD(StageJogControl, (bool, inwards), (std::int32_t, pulses)) \
    METHOD(get_SenseSpindleSet, (bool*, set)) \
    METHOD(get_SenseVacuum, (bool*, ok)) \
    METHOD(get_SenseOuterCover, (bool*, open)) \
    METHOD(get_SenseEmergency, (bool*, on)) \
    METHOD(get_SenseStagePosRegion, (std::string*, region)) \
    METHOD(SetPiezoSerialNumber, (const std::string&, serial)) \
    METHOD(GetPiezoSerialNumber, (std::string*, serial)) \
    METHOD(put_PiezoLoop, (bool, closed)) \
    METHOD(get_PiezoLoop, (bool*, closed)) \
    METHOD(GetPiezoAdjustList, (Ids*, ids), (Names*, names)) \
    METHOD(SetPiezoAdjust, (std::int16_t, id), (std::int32_t, dac)) \
    METHOD(GetPiezoAdjust, (std::int16_t, id), (std::int32_t*, dac)) \
    METHOD(GetPiezoCalCoefList, (Ids*, ids), (Names*, names)) \
    METHOD(SetPiezoCalCoef, (double, voltMin), (double, voltMax), (double, posMin), (double, posMax), \
           (const Reals&, coefficients)) \
    METHOD(GetPiezoCalCoef, (double*, voltMin), (double*, voltMax), (double*, posMin), (double*, posMax), \
           (Reals*, coefficients)) \
    METHOD(GetPiezoCalibrationData, (Reals*, voltages), (Reals*, positions)) \
    METHOD(SetPiezoControlData, (const Reals&, lth), (const Reals&, ta), (const Reals&, ks), (const Reals&, lstep), \
           (const Reals&, tstep)) \
    METHOD(GetPiezoControlData, (Reals*, lth), (Reals*, ta), (Reals*, ks), (Reals*, lstep), (Reals*, tstep)) \
    METHOD(get_PiezoBalanced, (bool*, balanced)) \
    METHOD(GetStagePropertyList, (Ids*, ids), (Names*, names), (Names*, units)) \
    METHOD(GetStagePropertyEnumList, (std::int16_t, id), (Ids*, values), (Names*, names)) \
    METHOD(SetStageProperty, (std::int16_t, id), (const Variant&, value)) \
    METHOD(GetStageProperty, (std::int16_t, id), (Variant*, value)) \
    METHOD(GetBacklashCompenList, (Ids*, ids), (Names*, names)) \
    METHOD(GetBacklashCompen, (std::int16_t, id), (std::int32_t*, pulses)) \
    METHOD(SetBacklashCompen, (std::int16_t, id), (std::int32_t, pulses)) \
    METHOD(GetBacklashCompenDate, (std::string*, date)) \
    METHOD(GetSpindlePropertyList, (Ids*, ids), (Names*, names), (Names*, units)) \
    METHOD(GetSpindlePropertyEnumList, (std::int16_t, id), (Ids*, values), (Names*, names)) \
    METHOD(SetSpindleProperty, (std::int16_t, id), (const Variant&, value)) \
    METHOD(GetSpindleProperty, (std::int16_t, id), (Variant*, value)) \
    METHOD(GetSpindleDriverPropertyList, (Ids*, ids), (Names*, names), (Names*, units)) \
    METHOD(GetSpindleDriverPropertyEnumList, (std::int16_t, id), (Ids*, values), (Names*, names)) \
    METHOD(GetSpindleDriverProperty, (std::int16_t, id), (Variant*, value)) \
    METHOD(GetInternalStatusList, (Ids*, ids), (Names*, names), (Names*, units)) \
    METHOD(GetInternalStatusEnumList, (std::int16_t, id), (Ids*, values), (Names*, names)) \
    METHOD(GetInternalStatus, (std::int16_t, id), (Variant*, value)) \
    METHOD(PeekCpldRegister, (std::uint8_t, address), (std::uint8_t*, value)) \
    METHOD(PokeCpldRegister, (std::uint8_t, address), (std::uint8_t, value)) \
    METHOD(SaveSystemInfo) \
    METHOD(RecallSystemInfo) \
    METHOD(SaveSpinstandConfig) \
    METHOD(RecallSpinstandConfig) \
    METHOD(SaveCustomerConfig) \
    METHOD(RecallCustomerConfig) \
    METHOD(SaveStageProperty) \
    METHOD(RecallStageProperty) \
    METHOD(SaveSpindleProperty) \
    METHOD(RecallSpindleProperty) \
    METHOD(SavePiezoData) \
    METHOD(RecallPiezoData) \
    METHOD(SaveBacklashCompenData) \
    METHOD(RecallBacklashCompenData)
K7300_INTERFACE(IVmxK7849SvcEx, "{F777B082-3EBB-4691-8A1D-A3800998E4A3}", K7300_MICRO_SERVICE_METHODS);

// clang-format on

} // namespace interfaces
