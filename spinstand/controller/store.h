// Makes the motion controller remember variables that belong together: all of them, or none.
#pragma once

#include "spinstand/pmac/link.h"

#include <functional>
#include <vector>

namespace spinstand {

class Store {
public:
    explicit Store(CPmacLink& link) : link_(link) {}

    /// Before a variable is changed. False when its former value is known already.
    bool note(Variable variable);
    /// Gives the noted variables their former values.
    void putBack();
    /// Runs `write` and saves. After a failure the former values stand in the controller and in what it has saved.
    void save(const std::function<void()>& write);

private:
    struct Former {
        Variable variable;
        double value;
    };

    CPmacLink& link_;
    std::vector<Former> formers_; // since the last save, in the order of their changes
};

} // namespace spinstand
