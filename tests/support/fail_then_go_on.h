// "Fail, then go on": plays a scenario undisturbed, and then once for each kind of exchange in each of its steps, with
// that exchange failing. The failed call is made again, as a program would, and the scenario runs to its end. The test
// fails when there was harm, when something hung or crashed, or when the calls returned 0 and yet instruments or
// results do not stand as in the undisturbed run.
//
// Each run is a process of its own, with its own Environment and rig, so a scenario keeps its session in plain
// variables, and the test itself opens nothing. A report names its run; K7300_ONLY_RUN=WORDS plays only the runs whose
// names have these words, and prints their traffic.
#pragma once

#include "rig/instrument.h"
#include "tests/support/environment.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace test {

/// One call of a program; it gives its status.
struct Step {
    std::string name;
    std::function<std::int32_t()> call;
};

/// A number that an instrument holds or a call has answered.
struct Reading {
    std::string name;
    double value;
    double tolerance = 0; // absolute
};

struct Scenario {
    /// Opens and sets up, undisturbed. Switch the drive check off: its traffic belongs to no step.
    std::function<void(Environment&)> prepare;
    /// The instruments whose exchanges fail.
    std::vector<std::string> resources;
    std::vector<Step> steps;
    /// How things stand. It is asked after each step, undisturbed, for as long as every step has ended with 0 at its
    /// first or second try, and gives the same names in the same order in each run. It should look at the rig, or at
    /// what the steps have kept, since a call might mend what it looks at.
    std::function<std::vector<Reading>()> observe;
    /// Closes, undisturbed.
    std::function<void()> finish;
    std::vector<rig::Fault> faults = {rig::Fault::refuse, rig::Fault::lost};
    /// The kind of a command; empty for one that is never to fail. In each step the first command of a kind fails, and
    /// the last one too where its text differs.
    std::function<std::string(std::string_view command)> kindOf = usualKind;
    /// K7300_TIME_SCALE of the runs, which are hundreds and spend their time waiting for the mechanics.
    const char* timeScale = "0.001";

    /// "dsp 200" of a module, "P3=" of the motion controller, else the first word. None for bus accesses, since each
    /// command of a module stands for its own.
    static std::string usualKind(std::string_view command);
};

void failThenGoOn(const Scenario& scenario);

} // namespace test
