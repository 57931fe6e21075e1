// The load types that a spinstand has the parts for, and the one of them that is selected.
#pragma once

#include "spinstand/component/load_sequence.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace spinstand::component {

class CLoadManager {
public:
    struct Entry {
        std::int16_t id;
        const char* name;
        IElemHeadLoader* loader;
        bool overRamp;
    };

    CLoadManager(const Mechanics& mechanics, const Elements& elements);

    const std::vector<Entry>& GetEntries() const { return entries_; }
    const Entry& GetSelected() const { return selected_; }
    void Select(std::int16_t id);

    /// For one load or one unload of the selected type.
    CLoadSequence sequence() const { return {mechanics_, *selected_.loader, selected_.overRamp}; }

    /// Of the last load: true for up. None when a step has failed since, so that no sequence takes a short cut.
    std::optional<bool> lastFace;

private:
    const Mechanics mechanics_;
    std::vector<Entry> entries_;
    Entry selected_;
};

} // namespace spinstand::component
