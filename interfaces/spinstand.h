// The main interface of a spinstand component, and the ways back to its client. Every other interface is a feature that
// a spinstand may lack. A client goes: Open, Initialize, Advise, SetSensorCallback; its work; Unadvise,
// ReleaseSensorCallback, Close.
#pragma once

#include "interfaces/types.h"

#include <cstdint>
#include <string>
#include <vector>

namespace interfaces {

class ISsEvent;

// clang-format off

/// GetDriveState answers in every state. SeekTrack needs the head on the disk, nearly all others an initialised
/// spinstand. GetFinePosLimit is half the range of the fine positioner.
#define K7300_SPINSTAND_METHODS(METHOD) \
    METHOD(Open, (const std::string&, resource)) \
    METHOD(Close) \
    METHOD(Advise, (ISsEvent*, sink), (std::int32_t*, cookie)) \
    METHOD(Unadvise, (std::int32_t, cookie)) \
    METHOD(Initialize) \
    METHOD(Reset) \
    METHOD(GetDiskSize, (double*, minRadius), (double*, maxRadius)) \
    METHOD(GetSpindleSpeedRange, (std::int32_t*, minRpm), (std::int32_t*, maxRpm)) \
    METHOD(GetLoadTypeList, (std::vector<std::int16_t>*, ids), (std::vector<std::string>*, names)) \
    METHOD(LoadHead) \
    METHOD(UnloadHead) \
    METHOD(SeekTrack, (std::int32_t, track)) \
    METHOD(GetPosition, (std::int32_t*, track), (SsRadiusSkew*, position)) \
    METHOD(Track2RadiusSkew, (std::int32_t, track), (SsRadiusSkew*, position)) \
    METHOD(SelfTest, (std::string*, message), (bool*, passed)) \
    METHOD(GetDataArea, (SsDataArea*, area)) \
    METHOD(SetDataArea, (const SsDataArea*, area)) \
    METHOD(GetSpindleRpm, (std::int32_t*, rpm)) \
    METHOD(SetSpindleRpm, (std::int32_t, rpm)) \
    METHOD(GetStateAtHome, (SsSpindleMode*, mode)) \
    METHOD(SetStateAtHome, (SsSpindleMode, mode)) \
    METHOD(GetLoadType, (std::int16_t*, id)) \
    METHOD(SetLoadType, (std::int16_t, id)) \
    METHOD(GetDriveState, (SsDriveState*, state)) \
    METHOD(GetFinePosLimit, (double*, limit)) \
    METHOD(GetHwRevision, (std::string*, revision)) \
    METHOD(GetFwRevision, (std::string*, revision)) \
    METHOD(GetDrvRevision, (std::string*, revision)) \
    METHOD(GetSerialNum, (std::string*, serial))
K7300_INTERFACE(ISpinstand, "{AC6BD6DC-D3FE-46F8-A82E-ADA730955D46}", K7300_SPINSTAND_METHODS);

/// The client's: it switches the head amplifier off when an unload or a reload begins, and on just before the head is
/// lowered. A failure on SSEVENT_LOAD makes the spinstand give up the load.
#define K7300_SS_EVENT_METHODS(METHOD) \
    METHOD(OnSsEvent, (ISpinstand*, source), (SsEventType, event))
K7300_INTERFACE(ISsEvent, "{CEB8E96C-6BAA-4F16-AE41-6B749EF93768}", K7300_SS_EVENT_METHODS);

/// The client's: what the sensors of its head interface module say.
#define K7300_SS_IF_MOD_SENSOR_CALLBACK_METHODS(METHOD) \
    METHOD(QueryHeadFace, (SsHeadFaceType*, face)) \
    METHOD(QueryHeadLoad, (bool*, loaded))
K7300_INTERFACE(ISsIfModSensorCallback, "{B4BC1112-C596-46FD-A351-5E38BE20D559}", K7300_SS_IF_MOD_SENSOR_CALLBACK_METHODS);

/// For a spinstand that borrows those sensors.
#define K7300_SS_IF_MOD_SENSOR_METHODS(METHOD) \
    METHOD(HasSensorCallback, (bool*, isSet)) \
    METHOD(SetSensorCallback, (ISsIfModSensorCallback*, callback)) \
    METHOD(ReleaseSensorCallback)
K7300_INTERFACE(ISsIfModSensor, "{7AC537DC-C20B-432F-8643-BF4057777CDF}", K7300_SS_IF_MOD_SENSOR_METHODS);

// clang-format on

} // namespace interfaces
