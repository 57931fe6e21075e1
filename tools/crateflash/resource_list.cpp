#include "tools/crateflash/resource_list.h"

#include "platform/text.h"
#include "platform/visa/owned.h"

#include <string>

namespace crateflash {

using platform::visa::Owned;

namespace {

std::vector<std::string> findModules(const Owned& manager) {
    char name[VI_FIND_BUFLEN];
    ViUInt32 count = 0;
    const Owned list([&](ViFindList* id) { return viFindRsrc(manager.id(), "VXI?*INSTR", id, &count, name); });
    std::vector<std::string> names = {name};
    while (names.size() < count && viFindNext(list.id(), name) >= VI_SUCCESS)
        names.emplace_back(name);
    return names;
}

VxiRsrcRecord recordOf(const Owned& manager, const std::string& name) {
    const Owned module(manager, name.c_str());
    VxiRsrcRecord record = {.manufacturer = module.attribute16(VI_ATTR_MANF_ID),
                            .model = module.attribute16(VI_ATTR_MODEL_CODE),
                            .slot = static_cast<std::int16_t>(module.attribute16(VI_ATTR_SLOT)),
                            .resource = {}};
    platform::copyText(record.resource, name);
    return record;
}

} // namespace

CVxiRsrcList::CVxiRsrcList() { findModules(Owned(viOpenDefaultRM)); }

std::int32_t CVxiRsrcList::scan() {
    const Owned manager(viOpenDefaultRM);
    const std::vector<std::string> names = findModules(manager);
    records_.clear();
    for (const std::string& name : names) {
        try {
            records_.push_back(recordOf(manager, name));
        } catch (const platform::Failure&) {
            // What does not answer cannot be updated either.
        }
    }
    return static_cast<std::int32_t>(records_.size());
}

std::int32_t CVxiRsrcList::find(std::optional<std::int32_t> manufacturer, std::optional<std::int32_t> model,
                                std::int32_t start) const {
    for (std::int32_t index = start; const VxiRsrcRecord* record = at(index); ++index)
        if ((!manufacturer || manufacturer == record->manufacturer) && (!model || model == record->model)) return index;
    return -1;
}

const VxiRsrcRecord* CVxiRsrcList::at(std::int32_t index) const {
    return index >= 0 && index < std::ssize(records_) ? &records_[static_cast<std::size_t>(index)] : nullptr;
}

} // namespace crateflash
