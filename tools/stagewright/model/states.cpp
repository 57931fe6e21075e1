#include "tools/stagewright/model/states.h"

#include <cstdint>
#include <map>

namespace stagewright {

States Sensor::read(const Device& device, const Report& report) const {
    States states = unknown;
    attempt(report, [&] { states = query(device); });
    return states;
}

namespace sensor {

namespace {

template <typename Get>
Sensor either(Get get, const State& yes, const State& no) {
    return {[=](const Device& device) { return States{static_cast<int>(device.ask(get)) == 1 ? yes : no}; }};
}

template <typename Get>
Sensor oneOf(Get get, const std::map<std::int32_t, States>& known, const States& other) {
    return {[=](const Device& device) {
        const auto found = known.find(device.ask(get));
        return found == known.end() ? other : found->second;
    }};
}

State litIf(bool isSensed, const char* text) { return {isSensed ? text : ""}; }

} // namespace

Sensor driveState() {
    return oneOf(&ISpinstand::GetDriveState,
                 {{SSDRIVE_CLOSED, {State{"CLOSED", Tone::alarm}}},
                  {SSDRIVE_OPEN, {State{"OPEN"}}},
                  {SSDRIVE_UNKNOWN, {State{"UNINITIALIZED", Tone::alarm}}},
                  {SSDRIVE_INITIALIZED, {State{"INITIALIZED"}}},
                  {SSDRIVE_ATHOMEPOS, {State{"AT HOME"}}},
                  {SSDRIVE_SSSTOP, {State{"HOME(OFF)"}}},
                  {SSDRIVE_SSSTANDBY, {State{"HOME(STANDBY)"}}},
                  {SSDRIVE_SSRUN, {State{"HOME(RUN)", Tone::live}}},
                  {SSDRIVE_HEADONDISK, {State{"LOADED", Tone::live}}}},
                 {State{"OTHER", Tone::live}});
}

Sensor spindleState() {
    const State yes = {"Yes"}, no = {"No"};
    Sensor sensor = oneOf(&Svc::get_SpindleState,
                          {{SPINDLESTATE_OFF, {{"OFF"}, yes}},
                           {SPINDLESTATE_STANDBY, {{"STANDBY"}, no}},
                           {SPINDLESTATE_RUN, {{"RUN", Tone::live}, no}},
                           {SPINDLESTATE_UNLOCK, {{"UNLOCK", Tone::alarm}, no}},
                           {SPINDLESTATE_UNKNOWN, {kUnknownState, no}}},
                          States(2));
    sensor.unknown = {kUnknownState, no};
    return sensor;
}

Sensor headLoader() {
    return {[](const Device& device) {
        const bool isLowered = !device.hasHeadLoader() || device.ask(&IHeadLoader::GetHeadLoader);
        return States{State{isLowered ? "Load" : "Unload"}};
    }};
}

Sensor clamp() { return either(&IClamp::GetDiskClamp, {"Clamp On"}, {"Clamp Off"}); }
Sensor motor() { return either(&ISpindle::GetMotorState, {"Motor On", Tone::live}, {"Motor Off"}); }
Sensor interlock() { return either(&IInterlock::GetInterlock, {"FAIL", Tone::alarm}, {"OK"}); }
Sensor emergency() { return either(&Svc::get_SenseEmergency, {"Emergency", Tone::alarm}, {"Normal"}); }
Sensor outerCover() { return either(&Svc::get_SenseOuterCover, {"Open", Tone::alarm}, {"Close"}); }
Sensor vacuum() { return either(&Svc::get_SenseVacuum, {"ON"}, {"OFF"}); }
Sensor spindleSet() { return either(&Svc::get_SenseSpindleSet, {"ON"}, {"OFF"}); }
Sensor lockdown() { return either(&Svc::get_SenseLockdown, {"LOCK"}, {"FREE"}); }
Sensor face() { return either(&IFaceSense::SenseFace, {"DOWN"}, {"UP"}); }
Sensor spindleDirection() { return either(&ISpindle::GetDirection, {"CCW"}, {"CW"}); }
Sensor indexPolarity() { return either(&ISpindleIndex::GetIndexEdge, {"Rising"}, {"Falling"}); }

Sensor stopper() {
    return {[](const Device& device) {
                const auto [isUp, isDown] = device.askAll(&Svc::SenseStopper);
                return States{litIf(isUp, "UP"), litIf(isDown, "DN")};
            },
            States(2, kUnknownState)};
}

Sensor stagePosition() {
    return {[](const Device& device) {
                const auto [isHome, isOuter, isInner] = device.askAll(&Svc::SensePosition);
                return States{litIf(isHome, "HOME"), litIf(isOuter, "OUTER"), litIf(isInner, "INNER")};
            },
            States(3, kUnknownState)};
}

Sensor region() {
    return {[](const Device& device) { return States{State{device.ask(&Svc::get_SenseStagePosRegion)}}; }};
}

Sensor piezoBalance() {
    const State unbalanced = {"Unbalance", Tone::alarm};
    return {either(&Svc::get_PiezoBalanced, {"Balanced"}, unbalanced).query, {unbalanced}};
}

} // namespace sensor

} // namespace stagewright
