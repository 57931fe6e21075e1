// The readings that a stand-in was started for. Where a head interface drives the trigger lines it takes one for each
// trigger on its line. Without one it takes them all when somebody waits for the end or asks for results: by then the
// other modules have written the track and moved the head.
#pragma once

#include "rig/signal/trigger_lines.h"

#include <cstddef>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>

namespace rig::standins {

class Readings {
public:
    using Take = std::function<void(std::size_t reading)>;
    /// A reading that needs no trigger uses one that comes, but nobody has to wait for it.
    enum class Need { trigger, noTrigger };

    void start(std::string_view resource, Lines line, std::size_t count, Take take, Need need = Need::trigger) {
        line_ = line;
        needsTriggers_ = need == Need::trigger && isTriggered(resource);
        trigger_.reset();
        taken_ = furtherTriggers_ = 0;
        count_ = count;
        take_ = std::move(take);
    }
    void cancel() {
        count_ = taken_;
        furtherTriggers_ = 0;
    }
    /// The reading at work goes on for so many more triggers.
    void prolong(std::size_t triggers) { furtherTriggers_ = needsTriggers_ ? triggers : 0; }

    bool arePending() const { return taken_ < count_ || furtherTriggers_ > 0; }
    bool awaitTrigger() const { return arePending() && needsTriggers_; }

    void onTrigger(const Trigger& trigger) {
        if (!arePending() || !(trigger.lines & line_)) return;
        trigger_ = trigger;
        if (furtherTriggers_ > 0)
            --furtherTriggers_;
        else
            take_(taken_++);
    }
    /// Where the gate of the reading at work lies.
    Arc gate(double delay, double aperture) const { return trigger_ ? trigger_->gate(delay, aperture) : kMidTurn; }
    Arc restOfTurn() const { return trigger_ ? trigger_->restOfTurn() : kWholeTurn; }
    /// Takes those that wait for no trigger.
    void catchUp() {
        while (arePending() && !needsTriggers_)
            take_(taken_++);
    }

private:
    Lines line_ = 0;
    bool needsTriggers_ = false;
    std::size_t taken_ = 0, count_ = 0, furtherTriggers_ = 0;
    Take take_;
    std::optional<Trigger> trigger_; // the last one
};

} // namespace rig::standins
