// How each spinstand type is wired to its motion controller: which motor does what, which variables its programs
// work with, and what stands in them when the machine was set up. Told by motor, as the controller knows it; which
// stage axis a program calls X or Y is the program's affair.
#pragma once

#include <array>
#include <compare>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace rig::motion {

/// I, P, Q or M with a number from 0 to 1023.
struct Variable {
    char letter;
    int number;
    auto operator<=>(const Variable&) const = default;
};

inline constexpr int kVariables = 1024;

/// "P101"; nothing for what is no variable.
std::optional<Variable> variableNamed(std::string_view name);

struct StageMotor {
    int motor;
    Variable target;      // counts / 10000
    Variable lockRelease; // 1 lets the axis go
    Variable lockSensor;
    std::array<Variable, 2> rampLoad, mediaLoad; // counts, by drive face
};

struct Setting {
    Variable variable;
    double value;
};

/// `checksum` holds 1 plus the whole parts of the others, in 16 bits.
struct ChecksumGroup {
    Variable checksum;
    std::vector<Variable> covers;
};

struct Wiring {
    std::string_view type; // "k"
    std::array<StageMotor, 2> stage;
    int firstAxis; // the axis, 0 or 1, that an even order code moves first
    int moveProgram;
    Variable moveDone;
    Variable moveOrder; // 0 both together, 2 or 4 firstAxis first, 1 or 3 the other one
    Variable homingDone;
    Variable hubSize; // mm

    int spindleMotor;
    Variable countsPerTurn;
    Variable velocityScale;
    Variable velocity; // in the controller's own unit
    Variable averageVelocity;
    Variable acceleration;
    Variable jogSpeed;

    std::vector<Setting> settings;
    std::vector<ChecksumGroup> checksums;
    /// The calibration of drive face 0 and 1, in counts of the two stage motors. As set up it is right.
    std::array<std::array<Variable, 2>, 2> spindleCentre;
    /// How the counts of the other axis than firstAxis run with the head's Y on drive face 0; on face 1 they run the
    /// other way. Those of firstAxis always run against its X.
    double ySign;
};

/// The wiring of type "k", "h", "n" or "g"; null for another.
const Wiring* wiringOf(std::string_view type);

} // namespace rig::motion
