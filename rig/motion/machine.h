// The motion controller of a simulated spinstand: its variables, the command lines that it understands, and the
// programs in it that move stage, spindle, clamp and heads when a variable tells them to.
#pragma once

#include "rig/motion/head.h"
#include "rig/motion/mechanics.h"
#include "rig/motion/program_memory.h"
#include "rig/motion/wiring.h"

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace rig::motion {

struct Command;

class Machine {
public:
    Machine(const Wiring& wiring, HeadWatch::Report reportHarm);

    /// Gives a variable another value, as somebody at the machine would: the disk is 65 mm, the shroud is open.
    /// Variables that show a moving part keep the value until release().
    void set(Variable variable, double value);
    void release(Variable variable);
    /// How far beside its target the stage stops, in counts.
    void missTargetBy(double counts) { missBy_ = counts; }
    /// From the next move on the spindle stands so far from where the machine was set up to expect it, in the
    /// directions of the signal model.
    void displaceSpindle(double xMetres, double yMetres);
    /// Puts a disk on the hub that the variables name; without a diameter the one that belongs to this hub.
    void mountDisk(std::optional<double> diameterMetres);
    /// Makes all checksums right.
    void updateChecksums();

    struct Reply {
        bool accepted;
        std::string text;
        Clock::duration after{}; // how long the controller is busy before it answers
    };
    /// One command line without its end. A line that is wrong somewhere changes nothing.
    Reply execute(std::string_view line, Clock::time_point now);

    /// "$$$" makes it deaf and dumb until then.
    Clock::time_point readyAt() const { return readyAt_; }

    /// As of the last execute() or catchUp().
    double value(Variable variable) const;
    Head head() const { return headAt(now_); }
    int restsOnDisk() const { return watch_.rests(); }
    void catchUp(Clock::time_point now);

private:
    using Memory = std::map<Variable, double>; // what is missing is 0
    struct Job {                               // the motion program or the homing under way
        Clock::time_point ends;
        std::function<void()> finish;
    };

    void wire();
    void run(const Command& command, Reply& reply);
    void write(Variable variable, double value);

    void reset(bool clear);
    void moveStage();
    void carryHead() const;
    void watchHeadUntil(Clock::time_point now);
    Head headAt(Clock::time_point time) const;
    bool isLowered(Clock::time_point time) const;
    bool isLoaderEngaged(Clock::time_point time) const;
    void home(int motor);
    void stopAll();
    /// The interlock, a limit switch or an amplifier keeps the stage from moving.
    bool mustStand() const;
    void runSpindle(double rpm);
    double velocityPerRpm() const;
    void followSpindleSwitch();
    int axisOf(int motor) const;
    double position(int motor) const;

    const Wiring& wiring_;
    Memory memory_;
    Memory saved_;
    ProgramMemory programs_;
    ProgramMemory savedPrograms_;
    Memory held_; // set by hand against what a part shows
    std::map<Variable, std::function<double()>> sensors_;
    std::map<Variable, std::function<void(double)>> outputs_;

    Clock::time_point now_{};
    Clock::time_point readyAt_{};
    std::optional<Job> job_;
    int motor_ = 1;   // that "#1" chose
    int program_ = 0; // that "B2" chose

    std::array<Ramp, 2> stage_;
    std::array<bool, 2> hasTarget_{}; // that was given since the last homing or reset
    double missBy_ = 0;
    double spindleX_ = 0, spindleY_ = 0; // metres
    Ramp spindle_;                       // rpm, negative for direction 1
    std::array<Actuator, 2> unlocked_;
    Actuator clamp_;
    Actuator headLoad_;
    Clock::time_point loaderArrives_{};

    double hubRadius_ = 0, diskRadius_ = 0; // metres
    HeadWatch watch_;
};

} // namespace rig::motion
