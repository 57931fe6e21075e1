#include "spinstand/controller/store.h"

#include "platform/recovery.h"

#include <algorithm>
#include <utility>

namespace spinstand {

bool Store::note(Variable variable) {
    if (std::ranges::count(formers_, variable, &Former::variable) > 0) return false;
    formers_.push_back({variable, link_.getVariableReal(variable)});
    return true;
}

/// A checksum comes behind its values, so it never vouches for those that could not be put back.
void Store::putBack() {
    for (const auto& [variable, value] : std::exchange(formers_, {}))
        link_.setVariableReal(variable, value);
}

void Store::save(const std::function<void()>& write) {
    bool mayBeSaved = false;
    platform::undoingOnFailure(
        [&] {
            write();
            mayBeSaved = true; // also when no answer comes
            mayBeSaved = link_.commandTolerant("SAVE");
            if (!mayBeSaved) throw Failure{kInvalidAnswer};
        },
        [&] {
            putBack();
            if (mayBeSaved) link_.commandTolerant("SAVE");
        });
    formers_.clear();
}

} // namespace spinstand
