// A place of the stage or of the head. Whoever names one says in which unit.
#pragma once

namespace spinstand {

struct Point {
    double x = 0;
    double y = 0;
    bool operator==(const Point&) const = default;
};

} // namespace spinstand
