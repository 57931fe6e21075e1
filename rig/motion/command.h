// The command language of the motion controller: a line holds any number of commands, with or without blanks
// between them ("P10=1P30=1", "&1B2R", "#5J/").
#pragma once

#include "rig/motion/wiring.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rig::motion {

struct Command {
    enum Verb {
        query,
        assign,
        chooseMotor,
        chooseCoordinates,
        chooseProgram,
        runProgram,
        tellPosition,
        jogStop,
        jogForward,
        jogBackward,
        kill,
        openLoop,
        save,
        reset,
        clearAndReset,
        tellDefinition, // "M4->"
        define,
        tellAxis, // "#1->"
        defineAxis,
        openPlc,
        openProgram,
        clearBuffer,
        closeBuffer,
        listPlc,
        listProgram,
        deleteGather,
    } verb;
    Variable variable{'P', 0};
    double number = 0;
    std::string definition = {};
};

/// A line as the controller takes it: in capitals, without its comment and the blanks around it.
std::string normalised(std::string_view line);

/// Of a normalised line; nothing when it holds something that is no command.
std::optional<std::vector<Command>> parse(std::string_view line);

} // namespace rig::motion
