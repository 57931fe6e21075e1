// The trigger lines of the rig. The head interface of a crate raises them, point by point; an instrument that was
// started takes one reading, or writes one pattern, for each trigger on the line that it listens to. While nobody has
// that head interface open, the lines are not driven and every instrument follows the turning disk by itself.
//
// Locks are taken in this order: the head interface's own, that of the lines, a listener's own, the signal model's.
#pragma once

#include "platform/clock.h"
#include "rig/signal/arc.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

namespace rig {

/// One bit a line, as in the pattern words of the head interface.
using Lines = std::uint16_t;

inline constexpr int kBackplaneLines = 10;
inline constexpr Lines kBnc1 = 0x0400, kBnc2 = 0x0800, kAllLines = 0x0FFF;

/// The line that a module's trigger source names; none for a source that is not on the backplane.
constexpr Lines backplaneLine(std::uint32_t source) {
    return source < kBackplaneLines ? static_cast<Lines>(1u << source) : 0;
}

struct Trigger {
    Lines lines;
    // The part of the revolution that it opens.
    std::int32_t sector = 0, sectors = 1;
    double secondsAfterIndex = 0, secondsOfTurn = 1;
    /// So long after it the data generator has closed its gate, which is what triggers the dual counter's input.
    mutable double secondsToEndOfWrite = 0;

    /// Where the gate lies that it starts.
    Arc gate(double delay, double aperture) const {
        return {(secondsAfterIndex + delay) / secondsOfTurn, aperture / secondsOfTurn};
    }
    Arc writeGate(double delay, double aperture) const {
        secondsToEndOfWrite = delay + aperture;
        return gate(delay, aperture);
    }
    /// From it to the next index.
    Arc restOfTurn() const { return gate(0, secondsOfTurn - secondsAfterIndex); }
};

#pragma GCC visibility push(default)

/// Whether a head interface drives the lines that reach this resource. Those of every crate reach a GPIB instrument.
bool isTriggered(std::string_view resource);

/// Hands the triggers that reach a resource to its instrument. It is made and destroyed without the instrument's lock;
/// when the destructor returns, no call of the handler is running.
class TriggerInput {
public:
    /// Within one trigger the writers come first, so that a reader finds what was written in the same sector.
    enum class Role { writer, reader };
    /// Gives how long the instrument is busy with the trigger; the head interface holds the next one back so long.
    using Handler = std::function<platform::Clock::duration(const Trigger&)>;

    TriggerInput(std::string_view resource, Role role, Handler handler);
    ~TriggerInput();
    TriggerInput(const TriggerInput&) = delete;
    TriggerInput& operator=(const TriggerInput&) = delete;

private:
    friend class TriggerOutput;
    const std::optional<std::uint16_t> crate_; // none for an instrument outside the crates
    const Handler handler_;
};

/// Drives the lines of a crate as long as it lives.
class TriggerOutput {
public:
    explicit TriggerOutput(std::string_view resource);
    ~TriggerOutput();
    TriggerOutput(const TriggerOutput&) = delete;
    TriggerOutput& operator=(const TriggerOutput&) = delete;

    /// Returns when every listener has had the trigger; gives how long the slowest one stays busy.
    platform::Clock::duration raise(const Trigger& trigger) const;

private:
    const std::uint16_t crate_;
};

#pragma GCC visibility pop

} // namespace rig
