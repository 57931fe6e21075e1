#include "spinstand/component/load_manager.h"

#include <algorithm>

namespace spinstand::component {

CLoadManager::CLoadManager(const Mechanics& mechanics, const Elements& elements)
    : mechanics_(mechanics), entries_{{0, "Normal Load", elements.headLoader.get(), false}}, selected_(entries_[0]) {
    if (elements.hasRamp) entries_.push_back({1, "Ramp Load", elements.headLoader.get(), true});
    if (elements.tiltLoader) entries_.push_back({0x1010, "Tilt Load", elements.tiltLoader.get(), false});
}

void CLoadManager::Select(std::int16_t id) {
    const auto found = std::ranges::find(entries_, id, &Entry::id);
    if (found == entries_.end()) throw CSsErrorInfo(kLoadTypeNotSupported, ".\\LoadManager");
    selected_ = *found;
}

} // namespace spinstand::component
