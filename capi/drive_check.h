// The thread that asks the spinstand at an interval whether all is well, so that a fault is noticed while the program
// makes no call. A spinstand may never answer; so nobody waits for this thread without a limit, and it owns what it
// uses.
#pragma once

#include "capi/meas/common.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <thread>

namespace capi {

class DriveCheck {
public:
    /// All three run on the thread of the check. They own what they use, or hold it weakly.
    struct Steps {
        std::function<void()> check;    // throws the fault
        std::function<void()> makeSafe; // after a fault
        std::function<void(const CTestErrorInfo&)> report;
    };

    DriveCheck();
    DriveCheck(const DriveCheck&) = delete;
    ~DriveCheck() { stop({}); }

    void start(Steps);

    /// The interval is clamped to 0 to 60 s, and begins anew.
    void mode(std::int16_t on, double seconds);
    void modeQ(std::int16_t* on, double* seconds) const;
    void defaultMode();

    /// No check begins until `resume`; one that is under way is given 5 s to end.
    void pause();
    void resume();

    /// Ends the thread, or after 5 s leaves it to end by itself. If it still has to do with the instruments then, the
    /// result is false, and it will call `afterwards` when it is done with them.
    bool stop(std::function<void()> afterwards);

private:
    struct State;

    std::shared_ptr<State> state_;
    std::jthread thread_;
};

} // namespace capi
