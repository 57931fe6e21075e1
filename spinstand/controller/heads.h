// Everything that brings the heads onto the disk and off it: the head-load mechanism, the ramp or tilt loader, the
// stage positions at which heads go on and off, and the free TTL lines of the spinstand.
#pragma once

#include "spinstand/controller/motion_timer.h"
#include "spinstand/controller/safety.h"
#include "spinstand/controller/store.h"

#include <map>

namespace spinstand {

/// Counts.
struct LoadPosition {
    std::int32_t x, y;
};

class Heads {
public:
    Heads(Machine& machine, Safety& safety) : machine_(machine), safety_(safety) {}

    void load(bool on);
    bool isLoaded();

    bool hasRamp();
    bool hasTilt();
    void tilt(bool on);
    bool isTilted();
    void rampIn(bool in);
    bool isRampIn();

    /// The disk side that the heads face, 0 or 1.
    std::size_t face();

    enum class LoadPoint { ramp, media };
    void position(LoadPoint point, std::int32_t x, std::int32_t y);
    LoadPosition position_Q(LoadPoint point);
    /// Throws when the stored positions of the present head face are damaged.
    void checkPositions();
    bool hasRampPositions();
    /// After a failure the stored positions are in force again, and the next call stores the new ones.
    void storePositions();

    void output(std::int32_t line, std::int32_t level);
    std::int32_t output_Q(std::int32_t line);
    std::int32_t input_Q(std::int32_t line);

    Clock::duration settlingTime{};
    CMotionTimer settling;

private:
    enum class Loader : std::int32_t { tilt = 0, ramp = 1 };
    std::int32_t loaderState(Loader loader);
    std::int32_t settledState(Loader loader, Status failure);
    void setLoader(std::int32_t state);
    void awaitLoader(Loader loader, std::int32_t wanted, Status failure);
    bool positionsValid(std::size_t face);
    std::int32_t positionChecksum(const StageAxis& axis, std::size_t face);

    Machine& machine_;
    Safety& safety_;
    Store store_{machine_.link};
    std::map<std::int16_t, std::int32_t> unstored_; // positions, by the number of their P variable
};

} // namespace spinstand
