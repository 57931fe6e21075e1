// States and sensors of the spinstand in the words that the operator reads. One that can't be read is "UNKNOWN", never
// the harmless answer: the disk may well be turning.
#pragma once

#include "tools/stagewright/model/device.h"
#include "tools/stagewright/model/problems.h"

#include <functional>
#include <string>
#include <vector>

namespace stagewright {

enum class Tone {
    plain,
    live, // something turns or flies
    alarm,
};

struct State {
    std::string text;
    Tone tone = Tone::plain;
};
using States = std::vector<State>;

inline const State kUnknownState = {"UNKNOWN", Tone::alarm};

/// The states that one query tells.
struct Sensor {
    std::function<States(const Device&)> query;
    States unknown = {kUnknownState};

    States read(const Device& device, const Report& report) const;
};

namespace sensor {

Sensor driveState();
Sensor spindleState(); // and whether the disk may be changed
Sensor clamp();
Sensor motor();
Sensor headLoader();
Sensor interlock();
Sensor emergency();
Sensor outerCover();
Sensor vacuum();
Sensor spindleSet();
Sensor lockdown();
Sensor stopper();       // up, down
Sensor stagePosition(); // home, outer, inner
Sensor region();
Sensor piezoBalance();
Sensor face();
Sensor spindleDirection();
Sensor indexPolarity();

} // namespace sensor

} // namespace stagewright
