// What the motion controller keeps as text: its PLC and motion programs, and the definitions of M variables and axes.
// They are stored and listed, not run; the simulated machine does the work of the spinstand's programs by itself.
#pragma once

#include "rig/motion/command.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace rig::motion {

class ProgramMemory {
public:
    /// A command that defines, opens, closes or lists, while `motor` is chosen. False when it is refused.
    bool run(const Command& command, int motor, std::string& answer);

    /// Between OPEN and CLOSE every other line goes into the program.
    bool isOpen() const { return open_.has_value(); }
    /// False for a line that can't be one of a program.
    bool add(const std::string& line);

private:
    struct Program {
        bool isMotion;
        int number;
        auto operator<=>(const Program&) const = default;
    };
    std::string listing(Program program);

    std::map<Program, std::vector<std::string>> programs_;
    std::optional<Program> open_;
    std::map<int, std::string> definitions_; // by M variable
    std::map<int, std::string> axes_;        // by motor
};

} // namespace rig::motion
