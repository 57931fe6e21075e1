// The head of a simulated spinstand as somebody sees it who stands beside the machine, and what would ruin a real one.
#pragma once

#include <functional>
#include <set>
#include <string_view>

namespace rig::motion {

struct Head {
    double x, y;    // metres from the spindle, in the directions of the signal model
    bool isLowered; // also on its way down or up
    bool isOverDisk;
    bool isOnRamp; // the ramp is in, and the stage between the ramp-load and the media-load position
    double rpm;    // of the disk; negative when it turns the wrong way for this head

    [[gnu::visibility("default")]] double radius() const;
};

class HeadWatch {
public:
    using Report = std::function<void(std::string_view harm)>;
    explicit HeadWatch(Report report) : report_(std::move(report)) {}

    /// Two looks at the head, so close that its way between them is straight.
    void see(const Head& before, const Head& after);
    /// Each kind of harm is reported once, until the head is lifted or this is called.
    void beginAnew() { reported_.clear(); }

    /// How often the head has come to lie on a standing disk. A load or unload at rest does so on purpose.
    int rests() const { return rests_; }

private:
    void note(std::string_view harm);

    const Report report_;
    std::set<std::string_view> reported_;
    bool isResting_ = false;
    int rests_ = 0;
};

} // namespace rig::motion
