// The way of a simulated module through a sequence: its steps in order, and each point of a step. A step is whatever
// the module keeps for it, with its number of `points`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace rig {

/// It keeps the steps, since the host may delete a sequence that is running.
template <typename Step>
class PointWalk {
public:
    struct Point {
        const Step& step;
        std::size_t index; // within its step
    };

    explicit PointWalk(std::vector<Step> steps) : steps_(std::move(steps)) {}

    /// Of all steps together.
    std::int64_t points() const {
        std::int64_t sum = 0;
        for (const Step& step : steps_)
            sum += step.points;
        return sum;
    }

    /// Nothing after the last one.
    std::optional<Point> next() {
        for (; step_ < steps_.size(); ++step_, point_ = 0)
            if (point_ < steps_[step_].points) return Point{steps_[step_], static_cast<std::size_t>(point_++)};
        return std::nullopt;
    }

private:
    std::vector<Step> steps_;
    std::size_t step_ = 0;
    std::int32_t point_ = 0;
};

} // namespace rig
